// The two gauges that pages host: a round lamp, and a display for a number.
#pragma once

#include "platform/window/Hosting.h"

struct ILamp : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{0A36234F-2E5E-11D3-85BF-00105AC8B715}"_guid;
    static constexpr std::u16string_view progId = u"isDigitalLibrary.iLedRoundX";

    virtual HRESULT SetColor(COLORREF color) = 0;
    virtual HRESULT SetLit(bool isLit) = 0;
};

struct INumberDisplay : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{C5412DA6-2E2F-11D3-85BF-00105AC8B715}"_guid;
    static constexpr std::u16string_view progId = u"isAnalogLibrary.iAnalogDisplayX";

    virtual HRESULT SetDecimals(int32_t count) = 0;
    virtual HRESULT SetValue(double value) = 0;
};

// Makes a window that hosts one: what somebody has registered under its id, else our own. GetHostedControl
// gives its interface.
HWND CreateGauge(HWND parent, const Rect& place, std::u16string_view progId);
