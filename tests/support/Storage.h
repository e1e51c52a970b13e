// What a frame stores a data set in: bytes that it hands back, all or a few at a time, or a disk that is full
// after so many.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/com/Stream.h"

// Keeps a stream's bytes in a string, with one position that reading, writing and seeking share.
// Tests shape it through the room given at the start, the cap on each transfer and a hook on the
// first write. Short transfers still return S_OK, so the caller has to look at the count. The
// functions after the class build the bytes of a stored data set to fill it with or to compare.
class Storage final : public ComObject<IStream> {
  public:
    explicit Storage(std::string bytes = {}, size_t room = SIZE_MAX)
        : bytes_(std::move(bytes)), room_(room) {}

    const std::string& Bytes() const { return bytes_; }

    uint32_t atOnce = UINT32_MAX;
    // Taken out before it is called, so a write from inside the hook doesn't call it again.
    std::function<void()> onFirstWrite;

    // The position is clamped because copy throws beyond the end; there it reads 0 bytes instead.
    HRESULT Read(void* bytes, uint32_t count, uint32_t* read) override {
        *read = static_cast<uint32_t>(bytes_.copy(static_cast<char*>(bytes), std::min(count, atOnce),
                                                  std::min(position_, bytes_.size())));
        position_ += *read;
        return S_OK;
    }
    // Room counts from the start of the stream: with room 10 at position 8, writing 5 bytes stores
    // 2.
    HRESULT Write(const void* bytes, uint32_t count, uint32_t* written) override {
        if (onFirstWrite) std::exchange(onFirstWrite, nullptr)();
        *written = static_cast<uint32_t>(
            std::min<size_t>(std::min(count, atOnce), room_ - std::min(room_, position_)));
        // Grown first, as replace throws if the position lies beyond the end; a gap left by Seek
        // is filled with zeros.
        bytes_.resize(std::max(bytes_.size(), position_ + *written));
        bytes_.replace(position_, *written, static_cast<const char*>(bytes), *written);
        position_ += *written;
        return S_OK;
    }
    HRESULT Seek(int64_t offset, uint32_t origin, uint64_t* position) override {
        const size_t from = origin == STREAM_SEEK_SET   ? 0
                            : origin == STREAM_SEEK_CUR ? position_
                                                        : bytes_.size();
        // A negative offset wraps around as size_t, and the sum wraps back: 10 and -4 give 6.
        position_ = from + static_cast<size_t>(offset);
        if (position) *position = position_;
        return S_OK;
    }

  private:
    std::string bytes_;
    size_t room_;
    size_t position_ = 0;
};

// What a stored data set is made of.
inline std::string U32(uint32_t value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}
// The length in front counts bytes, not characters: "ab" gives a 4 and then 4 bytes.
inline std::string Text(std::u16string_view text) {
    const auto bytes = static_cast<uint32_t>(text.size() * sizeof(char16_t));
    return U32(bytes) + std::string(reinterpret_cast<const char*>(text.data()), bytes);
}
inline std::string Header(uint32_t version, uint32_t count) {
    return Text(u"786733B6-1A38-4008-8279-35199C31106C") + U32(version) + U32(count);
}
