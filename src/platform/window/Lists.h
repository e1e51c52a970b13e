// Choices: "COMBOBOX", a drop-down list, and "SysTreeView32".
#pragma once

#include <map>

#include "platform/window/Window.h"

namespace window {

class ComboBox final : public Window {
  public:
    static constexpr int32_t kFieldHeight = 18;

    void Clear();
    int32_t Add(std::u16string_view text);  // gives its index
    const std::vector<std::u16string>& GetItems() const { return items_; }
    int32_t GetCurSel() const { return selected_; }  // -1: none
    void SetCurSel(int32_t index);
    bool IsDroppedDown() const { return isDroppedDown_; }
    void Close();
    int32_t GetListHeight() const { return listHeight_; }  // the height given to the window in CBN_DROPDOWN
    int32_t GetMarked() const { return marked_; }          // in the open list, to be picked by Enter
    const ControlColors& GetListColors() const { return listColors_; }

    // By the user.
    void Open();
    void Pick(int32_t index);  // on the closed field, too
    void Cancel();             // closes the list without a choice

    bool TakesFocusByClick() const override { return true; }
    void ClickAt(Point) override { Open(); }
    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    uint32_t GetColorMessage() const override { return WM_CTLCOLOREDIT; }
    Rect AdjustPlace(const Rect& wanted) override;

  private:
    bool HandleKey(uint32_t key);
    void GoTo(int32_t index);  // marks it in the open list, picks it on the closed field
    void GoToLetter(char16_t letter);

    std::vector<std::u16string> items_;
    int32_t selected_ = -1;
    bool isDroppedDown_ = false;
    bool isOpening_ = false;
    int32_t marked_ = -1;
    ControlColors listColors_;
    int32_t listHeight_ = 7 * kFieldHeight;
};

// Grows with every item: lookups go by it. None: no item, or above all.
enum class HTREEITEM : uint64_t { None = 0 };

struct TreeItem {
    std::u16string text;
    int32_t image = -1;  // of the tree's image list
    HTREEITEM parent = HTREEITEM::None;
    std::vector<HTREEITEM> children;
    bool isExpanded = false;
};

struct TreeNotification : NMHDR {
    HTREEITEM oldItem = HTREEITEM::None;
    HTREEITEM newItem = HTREEITEM::None;
};

class TreeView final : public Window {
  public:
    static constexpr int32_t kRowHeight = 22;

    HTREEITEM InsertItem(std::u16string_view text, HTREEITEM parent, int32_t image = -1);
    void DeleteItem(HTREEITEM item);  // with all below it
    void DeleteAllItems();
    const TreeItem* GetItem(HTREEITEM item) const;  // null: there is none
    const std::vector<HTREEITEM>& GetRoots() const { return roots_; }
    void SetItemImage(HTREEITEM item, int32_t image);
    void SetImages(std::shared_ptr<const ImageList> images);  // null: none are shown
    const ImageList* GetImages() const { return images_.get(); }
    void Expand(HTREEITEM item, bool expand);
    HTREEITEM GetSelection() const { return selected_; }
    // TVN_SELCHANGING comes before every change; its answer true refuses it.
    bool Select(HTREEITEM item);
    // What the user last hit with the mouse; for the menu key the selected one.
    HTREEITEM GetHit() const { return hit_; }

    // By the user.
    void Pick(HTREEITEM item);  // the tree has the focus afterwards
    void ClickRight(HTREEITEM item);

    bool TakesFocusByClick() const override { return true; }
    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;

  private:
    bool HandleKey(uint32_t key);
    std::vector<HTREEITEM> GetRows() const;  // what could be seen if the tree were high enough
    void AppendRows(const std::vector<HTREEITEM>& items, std::vector<HTREEITEM>& rows) const;
    void Remove(HTREEITEM item);

    std::map<HTREEITEM, TreeItem> items_;
    std::vector<HTREEITEM> roots_;
    uint64_t last_ = 0;
    HTREEITEM selected_ = HTREEITEM::None;
    HTREEITEM hit_ = HTREEITEM::None;
    std::shared_ptr<const ImageList> images_;
};

}  // namespace window
