// Numbers, texts and values in a frame's stream.
//
// Without a stream everything raises NotInitialized. What the stream refuses raises StreamError with the
// HRESULT as detail, and so does a number or value that it delivers only in part; of texts see
// CStringUtilities.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Location.h"
#include "platform/com/Stream.h"
#include "platform/com/Variant.h"

class CStreamWrapper {
  public:
    explicit CStreamWrapper(com_ptr<IStream> stream) : stream_(std::move(stream)) {}
    virtual ~CStreamWrapper() = default;

    void WriteDWORD(uint32_t value);
    uint32_t ReadDWORD();
    void WriteString(std::u16string_view text);
    std::u16string ReadString();
    // Objects, null and texts of more than a megabyte aren't stored: StreamError.
    void WriteVariant(const _variant_t& value);
    _variant_t ReadVariant();

    // The low half of the position: what was written since the start.
    uint32_t GetDataSizeInBytes() const;
    uint32_t StoreSeekPointer();  // returns its low half
    void RestoreSeekPointer();
    void ResetSeekPointer();  // to the start; nothing is cut off
    // Some frames hand a stream over as they have written it: at its end it is read from the start.
    void FindInitialReadPosition();

    // From one position to the other; returns how many bytes arrived there.
    static uint32_t CopyStream(const com_ptr<IStream>& source, const com_ptr<IStream>& target,
                               uint32_t count);

  private:
    IStream& Stream(const Location& caller) const;
    uint64_t Seek(const Location& caller, int64_t offset, uint32_t origin) const;
    void Write(const Location& caller, const void* bytes, uint32_t count);
    void Read(const Location& caller, void* bytes, uint32_t count);

    com_ptr<IStream> stream_;
    uint64_t storedPosition_ = 0;
};
