// Components with a window of their own, inside a window of their host.
//
//     HWND host = HWND::None;
//     if (SUCCEEDED(CreateControlHost(parent, {0, 0, 443, 320}, WS_VISIBLE,
//     u"QX_Pravant_HART_OnlineUI.UICtrl", &host)))
//         GetHostedControl(host).As<IDtmActiveXControl>()->Init(...);
#pragma once

#include <string_view>

#include "platform/com/Stream.h"
#include "platform/com/Unknown.h"
#include "platform/window/WindowImpl.h"

struct IOleObject : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{00000112-0000-0000-C000-000000000046}"_guid;

    // Makes the control's window, as a child of the host's.
    virtual HRESULT DoVerb(int32_t verb, HWND parent, const Rect& place) = 0;
    virtual HRESULT Close() = 0;
};
inline constexpr int32_t OLEIVERB_INPLACEACTIVATE = -5;

struct IOleInPlaceObject : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{00000113-0000-0000-C000-000000000046}"_guid;

    virtual HRESULT GetWindow(HWND* window) = 0;
    virtual HRESULT SetObjectRects(const Rect& place) = 0;
};

// Makes a window with the control in it, whose own window then exists. It is resized with the host, and
// closed and let go when the host is destroyed. A failure leaves no window.
HRESULT CreateControlHost(HWND parent, const Rect& place, uint32_t style, std::u16string_view progId,
                          HWND* host);
com_ptr<IUnknown> GetHostedControl(HWND host);  // empty: the window is no host

// The control's side: an object whose window is a dialog. It lives as long as one of its handlers runs.
class DialogControl : public ComObject<IOleObject, IOleInPlaceObject, IPersistStreamInit>,
                      public CWindowImpl {
  public:
    explicit DialogControl(const GUID& classId, const DialogTemplate& dialog);

    HRESULT DoVerb(int32_t verb, HWND parent, const Rect& place) override;
    HRESULT Close() override;
    HRESULT GetWindow(HWND* window) override;
    HRESULT SetObjectRects(const Rect& place) override;
    HRESULT GetClassID(GUID* classId) override;
    HRESULT IsDirty() override { return S_FALSE; }
    HRESULT Load(IStream* stream) override;
    HRESULT Save(IStream* stream, int32_t clearDirty) override;
    HRESULT GetSizeMax(uint64_t* bytes) override;
    HRESULT InitNew() override { return S_OK; }

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) final;
    virtual bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) = 0;

  private:
    const GUID classId_;
    const DialogTemplate dialog_;
    Size extent_;  // that it would like to have, in 0.01 mm
};
