// What a DTM knows of its device, as a document that frames and parent DTMs read and change.
#pragma once

#include "platform/com/Bstr.h"
#include "platform/com/Unknown.h"

struct IDtmParameter : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D147D-387B-11D4-86E1-00E0987270B9}"_guid;

    // Every path means the whole document.
    virtual HRESULT GetParameters(BSTR parameterPath, BSTR* result) = 0;
    virtual HRESULT SetParameters(BSTR parameterPath, BSTR parameters, VARIANT_BOOL* result) = 0;
};
