// A sequence of bytes that a host stores and hands back.
#pragma once

#include <cstdint>

#include "platform/com/Unknown.h"

struct IStream : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{0000000C-0000-0000-C000-000000000046}"_guid;

    // Both may move fewer bytes than asked and still answer S_OK: look at the count.
    virtual HRESULT Read(void* bytes, uint32_t count, uint32_t* read) = 0;
    virtual HRESULT Write(const void* bytes, uint32_t count, uint32_t* written) = 0;
};

com_ptr<IStream> CreateMemoryStream();  // one position for reading and one for writing
