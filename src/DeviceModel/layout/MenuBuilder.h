// The service of user interfaces that are described by menus: turns the menu trees into layouts.
#pragma once

#include "DeviceModel/layout/Menus.h"
#include "DeviceModel/services/UIService.h"

class CMenuBuilder final : public CUIServiceBase, public CMenus {
  public:
    CMenuBuilder(IParameters& parameters, ICommonServices& services, IOperations* operations)
        : CUIServiceBase(parameters, services, operations), CMenus(parameters, services) {}

    // The navigation area of a control, with every menu that the user may see, and the state of its values.
    // What is in a menu's view is asked for when that is selected.
    std::u16string GetLayoutDescription(const CUserInfo& user, std::u16string_view uiProgId,
                                        MemoryKind memoryKind) override;
    std::u16string GetLayoutDescriptionForView(const CUserInfo& user, std::u16string_view uiProgId,
                                               MemoryKind memoryKind, uint32_t viewId) override;
    // The state of every menu anew, for the user of the latest layout.
    std::u16string GetNavigationDescription(MemoryKind memoryKind, std::u16string_view uiProgId);

  private:
    int32_t accessMask_ = 0;  // of that user; guarded by the lock of the values
};
