// Builds the menus of the user interfaces: a tree for each control, described from top to bottom.
//
//     builder.AddUIControl(u"QX_Pravant_HART_OnlineUI.UICtrl", false);
//     builder.BeginMenu(1005000, u"Online menu: root_menu", u"{online_root_menu_Label}", true, -1);
//     builder.AddCaption(u"{online_root_menu_Label}", true);
//     builder.EndMenu();
#pragma once

#include "DeviceModel/layout/MenuItem.h"

class CPrimitiveParameter;
enum class MemoryKind;

class IMenuBuilder {
  public:
    virtual ~IMenuBuilder() = default;
    virtual void AddUIControl(std::u16string_view progId, bool hideNavigation) = 0;

    // Whatever is added goes into the menu that was begun last and isn't ended yet. Without an id the menu
    // gets one of its own, and GetMenuItem doesn't find it.
    virtual void BeginMenu(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                           int32_t helpContextId) = 0;
    virtual void BeginMenu(std::u16string_view label, std::u16string_view name, bool visible) = 0;
    virtual void BeginTabContainer(int32_t id, std::u16string_view name, std::u16string_view label,
                                   bool visible, int32_t helpContextId) = 0;
    virtual void BeginTabContainer(std::u16string_view label, std::u16string_view name, bool visible) = 0;
    virtual void BeginTab(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                          int32_t helpContextId) = 0;  // nothing happens outside a tab container
    virtual void BeginTab(std::u16string_view label, std::u16string_view name, bool visible) = 0;
    virtual void EndMenu() = 0;

    virtual void AddParameter(int32_t parameterId, bool visible, bool readOnly, bool autoSize,
                              int32_t helpContextId, int32_t controlWidth, bool showInstanceDatasetIcon) = 0;
    virtual void AddParameter(int32_t parameterId, int32_t bitMask, bool visible, bool readOnly,
                              bool autoSize, int32_t helpContextId, int32_t controlWidth,
                              bool showInstanceDatasetIcon) = 0;
    virtual void AddHiddenParameter(int32_t parameterId, bool visible, bool readOnly, bool autoSize,
                                    int32_t helpContextId, int32_t controlWidth,
                                    bool showInstanceDatasetIcon) = 0;
    virtual void AddIndexedParameter(int32_t startId, const std::vector<IndexEntry>& path, bool visible,
                                     bool readOnly, bool showInstanceDatasetIcon) = 0;
    virtual void AddFloatBar(int32_t parameterId, bool horizontal, bool visible,
                             bool showInstanceDatasetIcon) = 0;
    virtual void AddMethodButton(std::u16string_view methodName, bool visible) = 0;
    virtual void AddCaption(std::u16string_view text, bool visible) = 0;
    virtual void AddCaption(int32_t id, std::u16string_view text, bool visible) = 0;
    virtual void AddStaticText(std::u16string_view text, bool visible) = 0;
    virtual void AddImage(std::u16string_view path) = 0;
    virtual void AddCustomDialog(int32_t id) = 0;
    virtual void AddColumnBreak() = 0;
    virtual void AddRowBreak() = 0;
    virtual void SetVerticalDivider(bool on) = 0;
    virtual void AddAccessBits(int32_t bits) = 0;

    // Null: there is none.
    virtual IMenuItem* GetMenuItem(int32_t id) const = 0;
    virtual IMenuItem* FindMenuItem(int32_t accessMask, std::u16string_view progId,
                                    std::u16string_view name) const = 0;
    virtual MenuElement* GetElement(int32_t id) const = 0;
    virtual CPrimitiveParameter* GetPrimitiveParameter(MemoryKind memoryKind, int32_t parameterId) const = 0;
};
