// The menus of the user interfaces, as far as the parameters' updaters switch them.
#pragma once

#include <cstdint>

class IMenuItem {
  public:
    virtual ~IMenuItem() = default;
    virtual void SetVisible(bool visible) = 0;
};

class IMenuBuilder {
  public:
    virtual ~IMenuBuilder() = default;
    virtual IMenuItem* GetMenuItem(int32_t id) const = 0;  // null: there is none with that id
};
