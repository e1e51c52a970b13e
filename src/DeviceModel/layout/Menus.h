// The menu trees of all user interfaces. They are described once, while the device model is set up;
// afterwards only labels, visibility and access change.
#pragma once

#include <map>
#include <optional>

#include "DeviceModel/layout/IMenuBuilder.h"

class ICommonServices;
class IParameters;

class CMenus : public IMenuBuilder {
  public:
    struct UIControlEntry {
        std::u16string progId;
        bool hideNavigation;
        std::unique_ptr<CMenuItemBase> root;
    };
    static constexpr int32_t RootId = 999999;
    static constexpr int32_t AllRoles = 63;

    CMenus(IParameters& parameters, ICommonServices& services)
        : parameters_(parameters), services_(services) {}

    void AddUIControl(std::u16string_view progId, bool hideNavigation) override;
    void BeginMenu(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                   int32_t helpContextId) override;
    void BeginMenu(std::u16string_view label, std::u16string_view name, bool visible) override;
    void BeginTabContainer(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                           int32_t helpContextId) override;
    void BeginTabContainer(std::u16string_view label, std::u16string_view name, bool visible) override;
    void BeginTab(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                  int32_t helpContextId) override;
    void BeginTab(std::u16string_view label, std::u16string_view name, bool visible) override;
    void EndMenu() override;

    void AddParameter(int32_t parameterId, bool visible, bool readOnly, bool autoSize, int32_t helpContextId,
                      int32_t controlWidth, bool showInstanceDatasetIcon) override;
    void AddParameter(int32_t parameterId, int32_t bitMask, bool visible, bool readOnly, bool autoSize,
                      int32_t helpContextId, int32_t controlWidth, bool showInstanceDatasetIcon) override;
    void AddHiddenParameter(int32_t parameterId, bool visible, bool readOnly, bool autoSize,
                            int32_t helpContextId, int32_t controlWidth,
                            bool showInstanceDatasetIcon) override;
    void AddIndexedParameter(int32_t startId, const std::vector<IndexEntry>& path, bool visible,
                             bool readOnly, bool showInstanceDatasetIcon) override;
    void AddFloatBar(int32_t parameterId, bool horizontal, bool visible,
                     bool showInstanceDatasetIcon) override;
    void AddMethodButton(std::u16string_view methodName, bool visible) override;
    void AddCaption(std::u16string_view text, bool visible) override;
    void AddCaption(int32_t id, std::u16string_view text, bool visible) override;
    void AddStaticText(std::u16string_view text, bool visible) override;
    void AddImage(std::u16string_view path) override;
    void AddCustomDialog(int32_t id) override;
    void AddColumnBreak() override;
    void AddRowBreak() override;
    void SetVerticalDivider(bool on) override;
    void AddAccessBits(int32_t bits) override;

    IMenuItem* GetMenuItem(int32_t id) const override;
    IMenuItem* FindMenuItem(int32_t accessMask, std::u16string_view progId,
                            std::u16string_view name) const override;
    MenuElement* GetElement(int32_t id) const override;
    CPrimitiveParameter* GetPrimitiveParameter(MemoryKind memoryKind, int32_t parameterId) const override;

  protected:
    const UIControlEntry* FindUIControl(
        std::u16string_view progId) const;  // the first one; null: there is none
    // The first one from here down that has the id and is for one of the roles. Tabs aren't searched.
    static IMenuItem* FindMenu(IMenuItem& item, int32_t accessMask, int32_t id);

  private:
    enum class Type { Menu, TabContainer, Tab };
    void Begin(Type type, std::optional<int32_t> id, std::u16string_view name, std::u16string_view label,
               bool visible, int32_t helpContextId);
    void Add(MenuElement element);

    IParameters& parameters_;
    ICommonServices& services_;
    std::vector<UIControlEntry> controls_;
    IMenuItem* current_ = nullptr;  // what is added goes in here
    int32_t lastId_ = 1000000;      // of menus without an id of their own
    std::map<int32_t, IMenuItem*> items_;
    std::map<int32_t, MenuElement*> elements_;
};
