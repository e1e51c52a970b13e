/*
 * Draws two simple controls, a lamp and a number display, and makes windows that host them.
 * CreateGauge first sees that both ids are registered, then lets the host make whatever control
 * stands under the id asked for. Callers reach it only through ILamp or INumberDisplay, since it
 * may be somebody else's. In our own, the setters store a value and invalidate the window, and
 * WM_PAINT draws everything afresh from those fields.
 */
#include "ui/controls/Gauges.h"

#include <utility>

#include "platform/com/Classes.h"
#include "platform/text/Format.h"

namespace {

constexpr DialogTemplate kWindow = {{}, WS_CHILD | WS_VISIBLE, 0};

class CLamp final : public ExtendedObject<DialogControl, ILamp> {
  public:
    static constexpr GUID classId = "{C789AEC1-04F1-4B16-AFF9-D5E6667D38F5}"_guid;
    CLamp() : ExtendedObject(classId, kWindow) {}

    HRESULT SetLit(bool isLit) override {
        if (std::exchange(isLit_, isLit) != isLit) InvalidateRect(*this);
        return S_OK;
    }
    HRESULT SetColor(COLORREF color) override {
        if (std::exchange(color_, color) != color) InvalidateRect(*this);
        return S_OK;
    }

  protected:
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) override {
        if (message != WM_PAINT) return false;
        // The shift comes before the mask, which clears the bits that slide from one channel into
        // the next lower one: 0x00FF00 becomes 0x003FC0, then 0x003F00.
        const COLORREF dark = color_ >> 2 & 0x3F3F3F;  // a quarter of each channel
        const Rect client = GetClientRect(*this);
        Painter& painter = Painter::From(wParam);
        painter.FillRound(client.Shrunk(2), GetSysColor(COLOR_BTNSHADOW));
        // Goes over the disc above and is one smaller, so that a thin rim of shadow stays visible.
        painter.FillRound(client.Shrunk(3), isLit_ ? color_ : dark);
        return true;
    }

  private:
    bool isLit_ = false;
    COLORREF color_ = RGB(0, 255, 0);
};

class CNumberDisplay final : public ExtendedObject<DialogControl, INumberDisplay> {
  public:
    static constexpr GUID classId = "{D1BE3A10-1817-46BD-80F5-6918AAE72701}"_guid;
    CNumberDisplay() : ExtendedObject(classId, kWindow) {}

    HRESULT SetDecimals(int32_t count) override {
        if (std::exchange(decimals_, count) != count) InvalidateRect(*this);
        return S_OK;
    }
    HRESULT SetValue(double value) override {
        if (std::exchange(value_, value) != value) InvalidateRect(*this);
        return S_OK;
    }

  protected:
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) override {
        if (message != WM_PAINT) return false;
        constexpr int32_t kMargin = 6;
        // Builds the format for the second call: with 2 decimals it is "%.2f", and 3.14159 shows
        // as 3.14.
        const std::u16string format = text::Format(u"%%.%df", decimals_);
        const Rect client = GetClientRect(*this);
        Painter& painter = Painter::From(wParam);
        painter.Fill(client, RGB(0, 0, 0));
        painter.Text(text::Format(format, value_), {kMargin, 0, client.width - 2 * kMargin, client.height},
                     {.height = -14, .weight = 700}, RGB(0, 255, 0), TextAlign::Right);
        return true;
    }

  private:
    int32_t decimals_ = 0;
    double value_ = 0;
};

template <class Gauge>
void Register(std::u16string_view progId) {
    // An id that already leads to a class stays untouched, so CreateGauge can call this each time.
    if (CLSIDFromProgID(progId)) return;
    RegisterClass(Gauge::classId, [](const GUID& iid, void** object) {
        return MakeObject<Gauge>()->QueryInterface(iid, object);
    });
    SetClassesRootValue(std::u16string(progId) + u"\\CLSID", StringFromGUID(Gauge::classId));
}

}  // namespace

HWND CreateGauge(HWND parent, const Rect& place, std::u16string_view progId) {
    Register<CLamp>(ILamp::progId);
    Register<CNumberDisplay>(INumberDisplay::progId);
    HWND host = HWND::None;
    CheckHresult(CreateControlHost(parent, place, WS_VISIBLE, progId, &host));
    return host;
}
