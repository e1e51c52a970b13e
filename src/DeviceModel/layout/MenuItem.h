// One menu of a user interface: an entry of its navigation area, and the view with the menu's elements.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/IndexPath.h"

struct MenuElement {
    enum class Kind : int32_t {
        Parameter = 1,
        MethodButton = 2,
        Caption = 3,
        StaticText = 4,
        IndexedParameter = 5,
        Image = 6,
        FloatBar = 7,
        ColumnBreak = 8,  // what follows goes to the right column
        RowBreak = 9,     // what follows starts a new row in the left column
        CustomDialog = 10,
        HiddenParameter = 11,  // no control: there to be found
    };

    Kind kind = Kind::Parameter;
    int32_t id = 0;            // of the parameter or the custom dialog; 0 for the others
    std::u16string text = {};  // method name, caption, static text or image path
    bool visible = true;
    bool readOnly = false;
    std::vector<IndexEntry> indexPath = {};  // from `id` to the parameter
    bool horizontal = true;
    bool autoSize = false;       // as wide as the longest text that the parameter holds
    int32_t controlWidth = -1;   // -1: the usual one
    int32_t helpContextId = -1;  // -1: none
    bool showInstanceDatasetIcon = false;
    int32_t bitMask = 0;  // the one bit that is shown; 0: all
};

class IMenuItem {
  public:
    virtual ~IMenuItem() = default;
    virtual int32_t GetId() const = 0;
    virtual IMenuItem* GetParent() const = 0;  // null: the root of a tree
    virtual std::u16string GetLabel() const = 0;
    virtual void SetLabel(std::u16string_view label) = 0;
    virtual bool IsVisible() const = 0;
    virtual void SetVisible(bool visible) = 0;

    // The roles that see the menu, a bit each. Adding returns the bits given.
    virtual int32_t AddAccessBits(int32_t bits) = 0;
    virtual int32_t GetAccessBits() const = 0;

    virtual void AddChild(std::unique_ptr<IMenuItem> child) = 0;
    virtual int32_t GetChildCount() const = 0;
    virtual IMenuItem* GetChild(int32_t index) const = 0;      // null beyond either end, as the next
    virtual MenuElement* AddElement(MenuElement element) = 0;  // null: this menu has no elements of its own
    virtual int32_t GetElementCount() const = 0;
    virtual MenuElement* GetElement(int32_t index) const = 0;
    virtual MenuElement* FindElement(int32_t id) const = 0;  // the first one; null: none has the id

    virtual void SetTwoColumns(bool on) = 0;
    virtual bool GetTwoColumns() const = 0;
    virtual void SetVerticalDivider(bool on) = 0;
    virtual bool HasVerticalDivider() const = 0;
    virtual void SetHelpContextId(int32_t id) = 0;
    virtual int32_t GetHelpContextId() const = 0;  // -1: none
};

class CMenuItemBase : public IMenuItem {
  public:
    CMenuItemBase(int32_t id, IMenuItem* parent, std::u16string_view label, bool visible)
        : id_(id), parent_(parent), label_(label), visible_(visible) {}

    int32_t GetId() const override { return id_; }
    IMenuItem* GetParent() const override { return parent_; }
    std::u16string GetLabel() const override { return label_; }
    void SetLabel(std::u16string_view label) override { label_ = label; }
    bool IsVisible() const override { return visible_; }
    void SetVisible(bool visible) override { visible_ = visible; }
    int32_t AddAccessBits(int32_t bits) override;
    int32_t GetAccessBits() const override { return accessBits_; }

    void AddChild(std::unique_ptr<IMenuItem> child) override { children_.push_back(std::move(child)); }
    int32_t GetChildCount() const override { return static_cast<int32_t>(children_.size()); }
    IMenuItem* GetChild(int32_t index) const override;
    MenuElement* AddElement(MenuElement element) override;
    int32_t GetElementCount() const override { return static_cast<int32_t>(elements_.size()); }
    MenuElement* GetElement(int32_t index) const override;
    MenuElement* FindElement(int32_t id) const override;

    void SetTwoColumns(bool on) override { twoColumns_ = on; }
    bool GetTwoColumns() const override { return twoColumns_; }
    void SetVerticalDivider(bool on) override { verticalDivider_ = on; }
    bool HasVerticalDivider() const override { return verticalDivider_; }
    void SetHelpContextId(int32_t id) override { helpContextId_ = id; }
    int32_t GetHelpContextId() const override { return helpContextId_; }

  private:
    int32_t id_;
    IMenuItem* parent_;
    std::u16string label_;
    bool visible_;
    int32_t accessBits_ = 0;
    std::vector<std::unique_ptr<IMenuItem>> children_;
    std::vector<std::unique_ptr<MenuElement>> elements_;
    bool twoColumns_ = false;
    bool verticalDivider_ = true;
    int32_t helpContextId_ = -1;
};

// Its pages are shown as tabs. They aren't sub-menus: the navigation area doesn't list them.
class CTabContainerMenuItem final : public CMenuItemBase {
  public:
    using CMenuItemBase::CMenuItemBase;
    MenuElement* AddElement(MenuElement) override { return nullptr; }
    void AddTab(std::unique_ptr<IMenuItem> tab) { tabs_.push_back(std::move(tab)); }
    const std::vector<std::unique_ptr<IMenuItem>>& GetTabs() const { return tabs_; }

  private:
    std::vector<std::unique_ptr<IMenuItem>> tabs_;
};
