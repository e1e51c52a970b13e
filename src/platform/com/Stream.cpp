#include "platform/com/Stream.h"

#include <algorithm>
#include <new>
#include <vector>

namespace {

class MemoryStream final : public ComObject<IStream> {
  public:
    HRESULT Read(void* bytes, uint32_t count, uint32_t* read) override {
        if (read) *read = 0;
        if (!bytes && count) return E_POINTER;
        const size_t available = std::min<size_t>(count, bytes_.size() - position_);
        std::copy_n(bytes_.begin() + static_cast<ptrdiff_t>(position_), available,
                    static_cast<uint8_t*>(bytes));
        position_ += available;
        if (read) *read = static_cast<uint32_t>(available);
        return S_OK;
    }

    HRESULT Write(const void* bytes, uint32_t count, uint32_t* written) override {
        if (written) *written = 0;
        if (!bytes && count) return E_POINTER;
        try {
            const auto* first = static_cast<const uint8_t*>(bytes);
            bytes_.insert(bytes_.end(), first, first + count);
        } catch (const std::bad_alloc&) {
            return E_OUTOFMEMORY;
        }
        if (written) *written = count;
        return S_OK;
    }

  private:
    std::vector<uint8_t> bytes_;  // writing always appends
    size_t position_ = 0;         // of reading
};

}  // namespace

com_ptr<IStream> CreateMemoryStream() {
    return MakeObject<MemoryStream>();
}
