#include "platform/window/Lists.h"

#include <algorithm>

#include "platform/text/Text.h"
#include "platform/window/Desktop.h"

namespace window {

// ---- drop-down lists

void ComboBox::Clear() {
    items_.clear();
    selected_ = -1;
    Touch();
}

int32_t ComboBox::Add(std::u16string_view text) {
    items_.emplace_back(text);
    Touch();
    return static_cast<int32_t>(items_.size()) - 1;
}

void ComboBox::SetCurSel(int32_t index) {
    selected_ = index >= 0 && index < std::ssize(items_) ? index : -1;
    Touch();
}

void ComboBox::Close() {
    isDroppedDown_ = false;
    Touch();
}

Rect ComboBox::AdjustPlace(const Rect& wanted) {
    if (!isOpening_) return wanted;
    listHeight_ = wanted.height;
    return {wanted.x, wanted.y, wanted.width, GetPlace().height};
}

void ComboBox::Open() {
    if (isDroppedDown_ || isOpening_) return;
    isOpening_ = true;
    Notify(CBN_DROPDOWN);
    isOpening_ = false;
    if (!IsUsable()) return;
    ControlColors colors;
    Send(WM_CTLCOLORLISTBOX, reinterpret_cast<WPARAM>(&colors), static_cast<LPARAM>(GetHandle()));
    if (GetHandle() == HWND::None) return;
    if (colors.background && !colors.text) colors.text = ReadableOn(*colors.background);
    listColors_ = colors;
    isDroppedDown_ = true;
    marked_ = selected_;
    Touch();
    if (GetDesktop()->GetFocus() != GetHandle()) Cancel();  // nothing else would ever close it
}

void ComboBox::Pick(int32_t index) {
    if (index < 0 || index >= std::ssize(items_)) return;
    const bool wasOpen = std::exchange(isDroppedDown_, false);
    const bool isAnother = std::exchange(selected_, index) != index;
    Touch();
    if (!Notify(CBN_SELENDOK)) return;
    if (isAnother && !Notify(CBN_SELCHANGE)) return;
    if (wasOpen) Notify(CBN_CLOSEUP);
}

void ComboBox::Cancel() {
    if (!std::exchange(isDroppedDown_, false)) return;
    Touch();
    Notify(CBN_CLOSEUP);
}

bool ComboBox::HandleKey(uint32_t key) {
    const bool opens = ::IsKeyPressed(VK_MENU) && (key == VK_DOWN || key == VK_UP);
    if (key == VK_F4 || opens) {
        isDroppedDown_ ? Cancel() : Open();
        return true;
    }
    if (isDroppedDown_ && (key == VK_ESCAPE || key == VK_RETURN)) {
        key == VK_RETURN&& marked_ >= 0 ? Pick(marked_) : Cancel();
        return true;
    }
    constexpr int32_t kPage = 7;
    const int32_t last = static_cast<int32_t>(items_.size()) - 1;
    const int32_t from = isDroppedDown_ ? marked_ : selected_;
    const std::map<uint32_t, int32_t> targets = {
        {VK_UP, from - 1},       {VK_DOWN, from + 1}, {VK_PRIOR, from - kPage},
        {VK_NEXT, from + kPage}, {VK_HOME, 0},        {VK_END, last}};
    const auto target = targets.find(key);
    if (target == targets.end() || last < 0) return false;
    GoTo(std::clamp(target->second, 0, last));
    return true;
}

void ComboBox::GoTo(int32_t index) {
    if (isDroppedDown_) {
        marked_ = index;
        Touch();
    } else if (index != selected_) {
        Pick(index);
    }
}

void ComboBox::GoToLetter(char16_t letter) {
    const auto count = static_cast<int32_t>(items_.size());
    for (int32_t distance = 1; distance <= count; ++distance) {
        const int32_t index = ((isDroppedDown_ ? marked_ : selected_) + distance) % count;
        const std::u16string& item = items_[static_cast<size_t>(index)];
        if (!item.empty() && text::ToLower(item.front()) == text::ToLower(letter)) return GoTo(index);
    }
}

LRESULT ComboBox::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_KEYDOWN && HandleKey(static_cast<uint32_t>(wParam))) return 0;
    if (message == WM_CHAR && wParam > ' ') GoToLetter(static_cast<char16_t>(wParam));
    if (message == WM_KILLFOCUS) {
        Cancel();
        if (GetHandle() != HWND::None) Notify(CBN_KILLFOCUS);
        return 0;
    }
    return GetHandle() == HWND::None ? 0 : Window::HandleMessage(message, wParam, lParam);
}

std::string ComboBox::DescribeState() const {
    return (selected_ < 0 ? "" : text::ToUtf8(items_[static_cast<size_t>(selected_)])) +
           (isDroppedDown_ ? " open" : "");
}

// ---- trees

HTREEITEM TreeView::InsertItem(std::u16string_view text, HTREEITEM parent, int32_t image) {
    const auto above = items_.find(parent);
    if (parent != HTREEITEM::None && above == items_.end()) return HTREEITEM::None;
    const HTREEITEM item{++last_};
    (above == items_.end() ? roots_ : above->second.children).push_back(item);
    items_[item] = {std::u16string(text), image, parent, {}, false};
    Touch();
    return item;
}

const TreeItem* TreeView::GetItem(HTREEITEM item) const {
    const auto found = items_.find(item);
    return found == items_.end() ? nullptr : &found->second;
}

void TreeView::Remove(HTREEITEM item) {
    const auto found = items_.find(item);
    if (found == items_.end()) return;
    for (const HTREEITEM child : found->second.children)
        Remove(child);
    items_.erase(found);
    if (selected_ == item) selected_ = HTREEITEM::None;
    if (hit_ == item) hit_ = HTREEITEM::None;
}

void TreeView::DeleteItem(HTREEITEM item) {
    const TreeItem* const found = GetItem(item);
    if (!found) return;
    const auto above = items_.find(found->parent);
    std::erase(above == items_.end() ? roots_ : above->second.children, item);
    Remove(item);
    Touch();
}

void TreeView::DeleteAllItems() {
    items_.clear();
    roots_.clear();
    selected_ = hit_ = HTREEITEM::None;
    Touch();
}

void TreeView::SetItemImage(HTREEITEM item, int32_t image) {
    const auto found = items_.find(item);
    if (found == items_.end() || found->second.image == image) return;
    found->second.image = image;
    Touch();
}

void TreeView::SetImages(std::shared_ptr<const ImageList> images) {
    images_ = std::move(images);
    Touch();
}

void TreeView::Expand(HTREEITEM item, bool expand) {
    const auto found = items_.find(item);
    if (found == items_.end() || found->second.isExpanded == expand) return;
    found->second.isExpanded = expand;
    Touch();
}

bool TreeView::Select(HTREEITEM item) {
    if (item == selected_) return true;
    if (item != HTREEITEM::None && !GetItem(item)) return false;
    TreeNotification notification;
    notification.oldItem = selected_;
    notification.newItem = item;
    const bool isRefused = NotifyWith(notification, TVN_SELCHANGING) != 0;
    Touch();
    const bool isOutdated = selected_ != notification.oldItem || (item != HTREEITEM::None && !GetItem(item));
    if (isRefused || isOutdated || GetHandle() == HWND::None) return false;
    selected_ = item;
    for (const TreeItem* found = GetItem(item); found; found = GetItem(found->parent))
        Expand(found->parent, true);
    return true;
}

void TreeView::Pick(HTREEITEM item) {
    if (Select(item) && GetHandle() != HWND::None) GetDesktop()->SetFocus(GetHandle());
}

void TreeView::ClickRight(HTREEITEM item) {
    hit_ = item;
    NMHDR notification;
    NotifyWith(notification, NM_RCLICK);
}

void TreeView::AppendRows(const std::vector<HTREEITEM>& items, std::vector<HTREEITEM>& rows) const {
    for (const HTREEITEM item : items) {
        rows.push_back(item);
        const TreeItem& found = items_.at(item);
        if (found.isExpanded) AppendRows(found.children, rows);
    }
}

std::vector<HTREEITEM> TreeView::GetRows() const {
    std::vector<HTREEITEM> rows;
    AppendRows(roots_, rows);
    return rows;
}

bool TreeView::HandleKey(uint32_t key) {
    const TreeItem* const current = GetItem(selected_);
    if (key == VK_APPS || (::IsKeyPressed(VK_SHIFT) && key == 0x79 /* F10 */)) {
        ClickRight(selected_);
        return true;
    }
    if (current && (key == VK_LEFT || key == VK_RIGHT) && !current->children.empty() &&
        current->isExpanded == (key == VK_LEFT)) {
        Expand(selected_, key == VK_RIGHT);
        return true;
    }
    if (current && key == VK_LEFT) {
        if (current->parent != HTREEITEM::None) Pick(current->parent);
        return true;
    }
    if (current && key == VK_RIGHT && current->children.empty()) return true;
    const std::vector<HTREEITEM> rows = GetRows();
    if (rows.empty()) return false;
    const auto last = static_cast<int32_t>(rows.size()) - 1;
    HTREEITEM seen = selected_;  // or what it is hidden in
    while (GetItem(seen) && std::ranges::find(rows, seen) == rows.end())
        seen = GetItem(seen)->parent;
    const auto row = static_cast<int32_t>(std::ranges::find(rows, seen) - rows.begin());
    constexpr int32_t kPage = 10;
    const std::map<uint32_t, int32_t> targets = {{VK_UP, row - 1},       {VK_DOWN, row > last ? 0 : row + 1},
                                                 {VK_RIGHT, row + 1},    {VK_PRIOR, row - kPage},
                                                 {VK_NEXT, row + kPage}, {VK_HOME, 0},
                                                 {VK_END, last}};
    const auto target = targets.find(key);
    if (target == targets.end()) return false;
    Pick(rows[static_cast<size_t>(std::clamp(target->second, 0, last))]);
    return true;
}

LRESULT TreeView::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_KEYDOWN && HandleKey(static_cast<uint32_t>(wParam))) return 0;
    return Window::HandleMessage(message, wParam, lParam);
}

std::string TreeView::DescribeState() const {
    std::string rows;
    for (const HTREEITEM item : GetRows()) {
        int32_t depth = 0;
        for (const TreeItem* above = GetItem(item); above; above = GetItem(above->parent))
            ++depth;
        rows += "\n" + std::string(static_cast<size_t>(2 * depth), ' ') + (item == selected_ ? "> " : "- ") +
                text::ToUtf8(items_.at(item).text);
    }
    return rows;
}

}  // namespace window
