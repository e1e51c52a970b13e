// The base of classes that handle a window's messages.
//
//     class CFdtTextControl : public CWindowImpl {
//         bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override
//         {
//             if (message != WM_KILLFOCUS) return false;  // goes on: to older maps, then to the class
//             ...
//         }
//     };
//     control.Create({u"EDIT", parent, {0, 0, 200, 24}, WS_CHILD | WS_VISIBLE | WS_TABSTOP});
//
// A window that it has created goes with it; one that it has only subclassed stays.
#pragma once

#include <memory>

#include "platform/window/Windows.h"

// A dialog is a child made from a template, in dialog units: 6/4 wide, 13/8 high.
struct DialogTemplate {
    Size units;
    uint32_t style;
    uint32_t exStyle;
};

Rect ToUnits(const Rect& dialogUnits);

namespace window {
class Window;
struct MapLink;
}  // namespace window

class CWindowImpl {
  public:
    CWindowImpl();
    virtual ~CWindowImpl();
    CWindowImpl(const CWindowImpl&) = delete;
    CWindowImpl& operator=(const CWindowImpl&) = delete;

    // The map sees all messages from WM_CREATE or WM_INITDIALOG on.
    HWND Create(const NewWindow& wanted);
    HWND CreateDialog(const DialogTemplate& dialog, HWND parent, std::u16string_view windowClass = u"#32770");
    bool SubclassWindow(HWND window);  // puts the map before those that it has
    void UnsubclassWindow();
    void Destroy();

    operator HWND() const { return window_; }  // None after WM_NCDESTROY

  protected:
    // True: handled, `result` is the answer.
    virtual bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result);
    // Sends a child's notification back to it; false when the message is none, or the child doesn't handle
    // it. The last thing in a parent's map.
    static bool ReflectNotifications(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result);

  private:
    friend class window::Window;
    void Attach(window::Window& window);
    void Forget();

    HWND window_ = HWND::None;
    bool isCreated_ = false;
    std::shared_ptr<window::MapLink> link_;
};
