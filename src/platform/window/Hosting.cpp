#include "platform/window/Hosting.h"

#include "platform/com/Classes.h"
#include "platform/window/Panes.h"

using window::ControlHost;

namespace {

constexpr int32_t kHimetricPerInch = 2540;
constexpr int32_t kUnitsPerInch = 96;

int32_t ToHimetric(int32_t units) {
    return (units * kHimetricPerInch + kUnitsPerInch / 2) / kUnitsPerInch;
}

}  // namespace

HRESULT CreateControlHost(HWND parent, const Rect& place, uint32_t style, std::u16string_view progId,
                          HWND* host) {
    *host = HWND::None;
    const std::optional<GUID> classId = CLSIDFromProgID(progId);
    if (!classId) return REGDB_E_CLASSNOTREG;
    com_ptr<IOleObject> control;
    if (const HRESULT hr = CoCreateInstance(*classId, IOleObject::iid, control.Receive()); FAILED(hr))
        return hr;
    const HWND created = CreateWindow({u"ControlHost", parent, place, style | WS_CHILD, WS_EX_CONTROLPARENT});
    if (created == HWND::None) return E_FAIL;
    const HRESULT hr = As<ControlHost>(created)->Open(control);
    if (FAILED(hr))
        DestroyWindow(created);
    else
        *host = created;
    return hr;
}

com_ptr<IUnknown> GetHostedControl(HWND host) {
    return As<ControlHost>(host)->GetControl();
}

namespace window {

HRESULT ControlHost::Open(const com_ptr<IOleObject>& control) {
    control_ = control;
    return control->DoVerb(OLEIVERB_INPLACEACTIVATE, GetHandle(),
                           {0, 0, GetPlace().width, GetPlace().height});
}

com_ptr<IUnknown> ControlHost::GetControl() const {
    return control_;
}

void ControlHost::OnResized() {
    if (const auto placed = control_.As<IOleInPlaceObject>())
        placed->SetObjectRects({0, 0, GetPlace().width, GetPlace().height});
}

LRESULT ControlHost::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DESTROY)
        if (const com_ptr<IOleObject> control = std::exchange(control_, nullptr)) control->Close();
    return Window::HandleMessage(message, wParam, lParam);
}

}  // namespace window

DialogControl::DialogControl(const GUID& classId, const DialogTemplate& dialog)
    : classId_(classId), dialog_(dialog) {
    const Size size = ToUnits({0, 0, dialog.units.width, dialog.units.height}).GetSize();
    extent_ = {ToHimetric(size.width), ToHimetric(size.height)};
}

HRESULT DialogControl::DoVerb(int32_t verb, HWND parent, const Rect& place) {
    if (verb != OLEIVERB_INPLACEACTIVATE) return E_NOTIMPL;
    if (CreateDialog(dialog_, parent) == HWND::None) return E_FAIL;
    return SetObjectRects(place);
}

HRESULT DialogControl::Close() {
    const com_ptr<IOleObject> self(this);
    Destroy();
    return S_OK;
}

HRESULT DialogControl::GetWindow(HWND* window) {
    *window = *this;
    return *window == HWND::None ? E_FAIL : S_OK;
}

HRESULT DialogControl::SetObjectRects(const Rect& place) {
    MoveWindow(*this, place);
    return S_OK;
}

HRESULT DialogControl::GetClassID(GUID* classId) {
    *classId = classId_;
    return S_OK;
}

// u32 width, u32 height in 0.01 mm
HRESULT DialogControl::Load(IStream* stream) {
    Size extent;
    uint32_t read = 0;
    const HRESULT hr = ReadAll(*stream, &extent, sizeof extent, read);
    if (SUCCEEDED(hr)) extent_ = extent;
    return hr;
}

HRESULT DialogControl::Save(IStream* stream, int32_t) {
    uint32_t written = 0;
    return WriteAll(*stream, &extent_, sizeof extent_, written);
}

HRESULT DialogControl::GetSizeMax(uint64_t* bytes) {
    *bytes = sizeof extent_;
    return S_OK;
}

bool DialogControl::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    const com_ptr<IOleObject> self(this);
    return HandleMessage(message, wParam, lParam, result);
}
