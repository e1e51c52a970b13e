// Notifications to the open user-interface controls. They are queued: nobody is called before this returns.
#pragma once

#include <cstdint>
#include <string_view>

class IControlNotifications {
  public:
    virtual ~IControlNotifications() = default;
    virtual void NotifyControl(std::u16string_view key, int32_t kind, std::u16string_view payload) = 0;
    virtual void NotifyAllControls(int32_t kind, std::u16string_view payload) = 0;
};
