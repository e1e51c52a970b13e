#include "platform/com/Stream.h"

#include <algorithm>
#include <exception>
#include <vector>

namespace {

class MemoryStream final : public ComObject<IStream> {
  public:
    HRESULT Read(void* bytes, uint32_t count, uint32_t* read) override {
        if (read) *read = 0;
        if (!bytes && count) return E_POINTER;
        const size_t start = std::min<uint64_t>(position_, bytes_.size());
        const size_t available = std::min<size_t>(count, bytes_.size() - start);
        std::copy_n(bytes_.data() + start, available, static_cast<uint8_t*>(bytes));
        position_ += available;
        if (read) *read = static_cast<uint32_t>(available);
        return S_OK;
    }

    HRESULT Write(const void* bytes, uint32_t count, uint32_t* written) override {
        if (written) *written = 0;
        if (!bytes && count) return E_POINTER;
        if (count == 0) return S_OK;
        try {
            if (position_ + count > bytes_.size()) bytes_.resize(position_ + count);
        } catch (const std::exception&) {  // too long, or no memory left
            return E_OUTOFMEMORY;
        }
        std::copy_n(static_cast<const uint8_t*>(bytes), count, bytes_.data() + position_);
        position_ += count;
        if (written) *written = count;
        return S_OK;
    }

    HRESULT Seek(int64_t offset, uint32_t origin, uint64_t* position) override {
        if (origin > STREAM_SEEK_END) return E_INVALIDARG;
        const uint64_t from = origin == STREAM_SEEK_SET   ? 0
                              : origin == STREAM_SEEK_CUR ? position_
                                                          : bytes_.size();
        int64_t target;
        if (__builtin_add_overflow(static_cast<int64_t>(from), offset, &target) || target < 0)
            return E_INVALIDARG;
        position_ = static_cast<uint64_t>(target);
        if (position) *position = position_;
        return S_OK;
    }

  private:
    std::vector<uint8_t> bytes_;
    uint64_t position_ = 0;  // at most INT64_MAX; may lie past the end
};

// `step` moves some of the bytes, from a place on.
template <class Step>
HRESULT MoveAll(uint32_t count, uint32_t& moved, const Step& step) {
    moved = 0;
    while (moved < count) {
        uint32_t now = 0;
        const HRESULT hr = step(moved, count - moved, &now);
        if (hr != S_OK) return hr;
        if (now == 0 || now > count - moved) return S_FALSE;
        moved += now;
    }
    return S_OK;
}

}  // namespace

com_ptr<IStream> CreateMemoryStream() {
    return MakeObject<MemoryStream>();
}

HRESULT ReadAll(IStream& stream, void* bytes, uint32_t count, uint32_t& moved) {
    return MoveAll(count, moved, [&](uint32_t place, uint32_t left, uint32_t* now) {
        return stream.Read(static_cast<uint8_t*>(bytes) + place, left, now);
    });
}

HRESULT WriteAll(IStream& stream, const void* bytes, uint32_t count, uint32_t& moved) {
    return MoveAll(count, moved, [&](uint32_t place, uint32_t left, uint32_t* now) {
        return stream.Write(static_cast<const uint8_t*>(bytes) + place, left, now);
    });
}
