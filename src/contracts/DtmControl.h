// A user interface of the DTM, as the frame starts and ends it and the DTM notifies it.
#pragma once

#include "platform/com/Bstr.h"
#include "platform/com/Unknown.h"
#include "platform/com/Variant.h"

struct IDtmActiveXControl : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1486-387B-11D4-86E1-00E0987270B9}"_guid;

    // The control registers with the DTM under the invoke id. VARIANT_FALSE: it couldn't.
    virtual HRESULT Init(BSTR invokeId, BSTR functionCall, IUnknown* dtm, VARIANT_BOOL* result) = 0;
    virtual HRESULT PrepareToRelease(VARIANT_BOOL* result) = 0;  // VARIANT_FALSE: not now
};

// The DTM calls it from a thread of its own.
struct IUpdateUI : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{B8464836-297A-4AD8-9862-E5A5B78FBB18}"_guid;

    virtual HRESULT UpdateUI(int32_t kind, const _variant_t& payload) = 0;  // see ControlNotification.h
};
