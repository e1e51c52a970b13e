// A dialog of outside code that stands in a view as if it were a control. Nothing here makes one: whoever
// opens it registers it with CUIController::AddWindowObject, and layouts name it by its id.
#pragma once

#include <string>

#include "contracts/ControlNotification.h"
#include "platform/window/Windows.h"

class IApplicationView;

class IWindowObject {
  public:
    virtual ~IWindowObject() = default;
    virtual HWND GetWindow() const = 0;
    virtual bool IsOpen() const = 0;
    virtual void Show() = 0;
    virtual void Hide() = 0;
    virtual void UpdateUI(ControlNotification kind,
                          const std::u16string& data) = 0;  // whatever the DTM tells
    // Its window is a child of the view's from now on. Called again whenever the view is shown.
    virtual void AttachToView(IApplicationView& view) = 0;
    virtual void SetParentWindow(HWND window) = 0;  // instead of the view's, which is about to go
};
