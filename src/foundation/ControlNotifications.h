// Notifications to the open user-interface controls. They are queued: nobody is called before this returns.
#pragma once

#include <string_view>

#include "contracts/ControlNotification.h"

class IControlNotifications {
  public:
    virtual ~IControlNotifications() = default;
    virtual void NotifyControl(std::u16string_view key, ControlNotification kind,
                               std::u16string_view payload) = 0;
    virtual void NotifyAllControls(ControlNotification kind, std::u16string_view payload) = 0;
};
