// A sequence of bytes that a host stores and hands back.
#pragma once

#include <cstdint>

#include "platform/com/Unknown.h"

inline constexpr uint32_t STREAM_SEEK_SET = 0;  // from the start
inline constexpr uint32_t STREAM_SEEK_CUR = 1;  // from the position
inline constexpr uint32_t STREAM_SEEK_END = 2;

// Reading and writing go on from one position.
struct IStream : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{0000000C-0000-0000-C000-000000000046}"_guid;

    // Both may move fewer bytes than asked and still answer S_OK: look at the count.
    virtual HRESULT Read(void* bytes, uint32_t count, uint32_t* read) = 0;
    virtual HRESULT Write(const void* bytes, uint32_t count, uint32_t* written) = 0;
    // Past the end is allowed, before the start isn't. The new position may go unasked (null).
    virtual HRESULT Seek(int64_t offset, uint32_t origin, uint64_t* position) = 0;
};

// Both go on until everything has moved. S_FALSE: the stream has ended before, or takes no more.
HRESULT ReadAll(IStream& stream, void* bytes, uint32_t count, uint32_t& moved);
HRESULT WriteAll(IStream& stream, const void* bytes, uint32_t count, uint32_t& moved);

com_ptr<IStream> CreateMemoryStream();

// An object that its host stores in a stream and loads again, or starts anew.
struct IPersistStreamInit : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{7FD52380-4E07-101B-AE2D-08002B2EC713}"_guid;

    virtual HRESULT GetClassID(GUID* classId) = 0;
    virtual HRESULT IsDirty() = 0;  // S_OK: yes, S_FALSE: no
    virtual HRESULT Load(IStream* stream) = 0;
    virtual HRESULT Save(IStream* stream, int32_t clearDirty) = 0;
    virtual HRESULT GetSizeMax(uint64_t* bytes) = 0;
    virtual HRESULT InitNew() = 0;
};
