/*
 * Shows combo boxes and trees with Qt's widgets while the window's own control keeps the state.
 * What the user does is queued as a call on the control with Append, and the widget waits.
 * ShowClass then compares the widget with the control and changes what differs. The widget classes
 * here override what Qt would do at once, such as opening a list or selecting a row, and keep a
 * second way in for the view: Open, Close and Apply.
 */
#include "platform/window/Lists.h"

#include "screen/View.h"

namespace screen {

namespace {

using window::ComboBox;
using window::HTREEITEM;
using window::TreeItem;
using window::TreeView;

// ---- drop-down lists

class DropDownList final : public QComboBox {
  public:
    using QComboBox::QComboBox;
    // This and onClose have to be set before the list is used, as calling an empty function
    // throws.
    std::function<void()> onOpen;
    std::function<void()> onClose;

    bool IsOpen() const { return isOpen_; }
    void Open() {
        // A hidden field can't open its list. It then stays marked as closed, so the next
        // ShowClass sees the difference and tries again.
        isOpen_ = isVisible();
        // Named with its class, the call goes past the override below, which would just wish
        // again.
        if (isOpen_) QComboBox::showPopup();
    }
    void Close() {
        isOpen_ = false;
        QComboBox::hidePopup();
    }

    // Only wishes of the user, unless the field goes.
    void showPopup() override { onOpen(); }
    // Qt calls this after a pick, a click elsewhere or Escape. The list stays open until the
    // control agrees and ShowClass calls Close. A field that is hidden or disabled closes its list
    // at once.
    void hidePopup() override { isVisible() && isEnabled() ? onClose() : Close(); }

  private:
    bool isOpen_ = false;
};

class ComboBoxView final : public ViewOf<ComboBox, DropDownList> {
  public:
    explicit ComboBoxView(QWidget* pane) : ViewOf(pane) {
        widget.onOpen = [this] { Append<ComboBox>([](ComboBox& box) { box.Open(); }); };
        widget.setItemDelegate(new QStyledItemDelegate(&widget));
        // Qt closes the list before it tells what was picked.
        widget.onClose = [this] {
            // Picking row 2 first queues this call, then activated stores 2, and when the call
            // runs it finds the 2 and picks it. After Escape nothing is stored, so it finds -1 and
            // cancels. The exchange puts -1 back, or the next Escape would pick row 2 again.
            Append<ComboBox>([picked = picked_](ComboBox& box) {
                const int32_t index = std::exchange(*picked, -1);
                index < 0 ? box.Cancel() : box.Pick(index);
            });
        };
        // Qt emits this for choices of the user, not for setCurrentIndex, so what ShowClass sets
        // doesn't come back as a pick.
        QObject::connect(&widget, &QComboBox::activated, [this](int index) { *picked_ = index; });
    }

  protected:
    void ShowColors(const ControlColors& colors) override {
        View::ShowColors(colors, QPalette::Button, QPalette::ButtonText);
    }

    // The order matters: filling the list changes Qt's current item, so the selection is set after
    // it, and the list opens once its items and selection are right.
    void ShowClass(ComboBox& shown) override {
        // Filled anew only if the items differ, since clearing would lose the selection and the
        // mark each time.
        if (items_ != shown.GetItems()) {
            items_ = shown.GetItems();
            widget.clear();
            for (const std::u16string& item : items_)
                widget.addItem(ToQt(item));
            for (int i = 0; i < widget.count(); ++i)
                widget.setItemData(i, QSize(0, ToPixels(ComboBox::kFieldHeight)), Qt::SizeHintRole);
        }
        if (widget.currentIndex() != shown.GetCurSel()) widget.setCurrentIndex(shown.GetCurSel());
        if (shown.IsDroppedDown() != widget.IsOpen()) shown.IsDroppedDown() ? Open(shown) : widget.Close();
        if (widget.IsOpen() && marked_ != shown.GetMarked()) {
            marked_ = shown.GetMarked();
            widget.view()->setCurrentIndex(widget.model()->index(marked_, 0));
        }
    }

  private:
    void Open(const ComboBox& shown) {
        // Whole rows, and at least one: were a row 20 units high, a list of 100 would show 5, and
        // one of 15 would get 1 instead of 0.
        widget.setMaxVisibleItems(std::max(shown.GetListHeight() / ComboBox::kFieldHeight, 1));
        const ControlColors& colors = shown.GetListColors();
        // Starts empty, so a colour the control doesn't set remains the usual one.
        QPalette palette;
        if (colors.background) palette.setColor(QPalette::Base, ToQt(*colors.background));
        if (colors.text) palette.setColor(QPalette::Text, ToQt(*colors.text));
        widget.view()->setPalette(palette);
        // Noted before opening, so ShowClass moves the mark only when it changes from here on.
        marked_ = shown.GetMarked();
        widget.Open();
    }

    std::vector<std::u16string> items_;
    int32_t marked_ = -1;
    // Shared with the queued calls, which may run after the view is gone. -1 means that nothing
    // was picked.
    const std::shared_ptr<int32_t> picked_ = std::make_shared<int32_t>(-1);
};

// ---- trees

constexpr int kHandle = Qt::UserRole;

// An index that isn't valid, as below the last row, has no data and gives the handle 0.
HTREEITEM HandleOf(const QModelIndex& index) {
    return HTREEITEM{index.data(kHandle).toULongLong()};
}

// The window decides what is selected: the user only wishes.
class Wishes final : public QItemSelectionModel {
  public:
    using QItemSelectionModel::QItemSelectionModel;
    std::function<void(HTREEITEM item)> onWish;

    // The view's way past the overrides below. NoUpdate keeps Qt's setCurrentIndex from calling
    // select, which does nothing here, so the selection is made by a call of its own. An invalid
    // index clears it.
    void Apply(const QModelIndex& index) {
        QItemSelectionModel::setCurrentIndex(index, NoUpdate);
        QItemSelectionModel::select(QItemSelection(index, index), ClearAndSelect);
    }

    void setCurrentIndex(const QModelIndex& index, SelectionFlags) override {
        // A right click must not move the selection. It gets to the control through ClickRight
        // instead.
        const bool isForMenu = QGuiApplication::mouseButtons().testFlag(Qt::RightButton);
        if (index.isValid() && !isForMenu) onWish(HandleOf(index));
    }
    // Qt's view also selects through these on clicks and drags. Left empty, they keep the
    // highlight where the control wants it.
    void select(const QModelIndex&, SelectionFlags) override {}
    void select(const QItemSelection&, SelectionFlags) override {}
};

class TreeWidgetView final : public ViewOf<TreeView, QTreeWidget> {
  public:
    explicit TreeWidgetView(QWidget* pane) : ViewOf(pane) {
        widget.setHeaderHidden(true);
        widget.setFrameShape(QFrame::NoFrame);
        widget.setUniformRowHeights(true);
        widget.setIndentation(ToPixels(16));
        widget.setIconSize({ToPixels(16), ToPixels(16)});
        auto* const wishes = new Wishes(widget.model(), &widget);
        wishes->onWish = [this](HTREEITEM item) {
            Append<TreeView>([=](TreeView& tree) { tree.Pick(item); });
        };
        // A view doesn't delete the selection model it had before, so that has to be done here.
        // The new one belongs to the widget.
        delete widget.selectionModel();
        widget.setSelectionModel(wishes);
        wishes_ = wishes;
        const auto noteExpanded = [this](const QModelIndex& index, bool isExpanded) {
            // The handle is read now, as the row may have moved or gone by the time the call runs.
            // Qt also emits these signals when ShowItem expands a row, so Expand is called with
            // states that came from the tree itself too.
            Append<TreeView>([=, item = HandleOf(index)](TreeView& tree) { tree.Expand(item, isExpanded); });
        };
        QObject::connect(&widget, &QTreeView::expanded,
                         [=](const QModelIndex& index) { noteExpanded(index, true); });
        QObject::connect(&widget, &QTreeView::collapsed,
                         [=](const QModelIndex& index) { noteExpanded(index, false); });
    }

    // If all rows fit, the scroll bar's maximum is 0, and Input sends the wheel to the window
    // instead.
    bool ScrollsItself() const override { return widget.verticalScrollBar()->maximum() > 0; }

    // What is cut can at least be read here.
    void ShowTip(QPoint at) override {
        const QModelIndex index = widget.indexAt(widget.viewport()->mapFromGlobal(at));
        const QString text = index.data().toString();
        // A text of 200 pixels in a row of 150 is shown whole. Beside the rows both widths are 0,
        // and the usual tip is asked for.
        if (widget.fontMetrics().horizontalAdvance(text) > widget.visualRect(index).width())
            return QToolTip::showText(at, ToTip(FromQt(text)), &widget);
        View::ShowTip(at);
    }

    void ClickRight(QPoint at) override {
        const HTREEITEM item = HandleOf(widget.indexAt(widget.viewport()->mapFromGlobal(at)));
        Append<TreeView>([=](TreeView& tree) { tree.ClickRight(item); });
    }

  protected:
    void ShowColors(const ControlColors& colors) override {
        View::ShowColors(colors, QPalette::Base, QPalette::Text);
    }

    void ShowClass(TreeView& shown) override {
        // Before the selection, for two reasons: a new item is in items_ only after this, and Qt
        // may move its current row when rows are removed, which the comparison below then puts
        // right.
        ShowItems(shown, *widget.invisibleRootItem(), shown.GetRoots());
        const auto selected = items_.find(shown.GetSelection());
        const QModelIndex index =
            selected == items_.end() ? QModelIndex() : widget.indexFromItem(selected->second);
        // Without this each refresh would scroll back to the selected row after the user has
        // scrolled away.
        if (index == wishes_->currentIndex()) return;
        wishes_->Apply(index);
        widget.scrollTo(index);
    }

  private:
    // Handles only grow, so both sides are in the same order.
    void ShowItems(const TreeView& shown, QTreeWidgetItem& parent, const std::vector<HTREEITEM>& items) {
        // Walks both sides at once, which needs ascending handles. With rows 1, 3, 5 and items 1,
        // 4, 5, row 1 stays, 3 is removed as it is less than 4, 4 is inserted before 5, and 5
        // stays. Rows that are kept don't lose their scroll position or expansion.
        int row = 0;
        for (const HTREEITEM item : items) {
            while (row < parent.childCount() && HandleAt(parent, row) < item)
                Remove(parent, row);
            // The count is checked first, as HandleAt needs a row that exists.
            if (row == parent.childCount() || HandleAt(parent, row) != item) {
                auto* const added = new QTreeWidgetItem;
                added->setData(0, kHandle, static_cast<qulonglong>(item));
                added->setSizeHint(0, {0, ToPixels(TreeView::kRowHeight)});
                parent.insertChild(row, added);
                items_[item] = added;
            }
            ShowItem(shown, *parent.child(row++), *shown.GetItem(item));
        }
        // What is left over comes after the last item and is gone from the tree.
        while (row < parent.childCount())
            Remove(parent, row);
    }

    void ShowItem(const TreeView& shown, QTreeWidgetItem& row, const TreeItem& item) {
        const QString text = ToQt(item.text);
        if (text != row.text(0)) row.setText(0, text);
        const Icon icon = shown.GetImages() ? shown.GetImages()->GetAt(item.image) : Icon();
        // A new row gets an empty entry here, so one without an icon is left alone. The icon is
        // compared in this form because ToQt makes a new QIcon each time.
        if (Icon& shownIcon = icons_[&row]; icon != shownIcon) {
            shownIcon = icon;
            row.setIcon(0, ToQt(icon));
        }
        ShowItems(shown, row, item.children);
        // Works only for a row that is already in the widget, which is why ShowItems inserts
        // before it calls this.
        if (row.isExpanded() != item.isExpanded) row.setExpanded(item.isExpanded);
    }

    static HTREEITEM HandleAt(const QTreeWidgetItem& parent, int row) {
        return HTREEITEM{parent.child(row)->data(0, kHandle).toULongLong()};
    }

    void Remove(QTreeWidgetItem& parent, int row) {
        QTreeWidgetItem* const removed = parent.child(row);
        // Deleting a row also deletes the rows below it, so these go first, each with its entries.
        // Otherwise the maps would keep dead pointers, and a new row at the same address would
        // seem to have its icon already. Each delete takes the row out of its parent, which ends
        // the loop.
        while (removed->childCount() > 0)
            Remove(*removed, 0);
        items_.erase(HandleAt(parent, row));
        icons_.erase(removed);
        delete removed;
    }

    Wishes* wishes_ = nullptr;
    std::map<HTREEITEM, QTreeWidgetItem*> items_;
    std::map<const QTreeWidgetItem*, Icon> icons_;
};

}  // namespace

// The names are compared exactly, with upper and lower case.
const std::map<std::u16string_view, ViewMaker> kLists = {
    {u"COMBOBOX", MakeOne<ComboBoxView>},
    {u"SysTreeView32", MakeOne<TreeWidgetView>},
};

}  // namespace screen
