/*
 * Shows the DTM's entries as a tree in which each entry leads to a view, and lets the user switch
 * views by selecting. entries_ holds the view id, tag and state for each tree item and is rebuilt
 * together with the tree, so the two must stay in step. A selection goes to the controller as an
 * event first and activates the view only if it is allowed. States come from the views or from the
 * data status, rise from children to parents and appear as icons once ShowStates has named their
 * source.
 */
#include "ui/areas/NavigationArea.h"

#include <algorithm>

#include "ui/UIController.h"
#include "ui/XmlHelpers.h"
#include "ui/areas/ResourceIcons.h"

using window::HTREEITEM;
using window::TreeView;

namespace {

constexpr uint32_t kCollapse = 100;
constexpr uint32_t kExpand = 101;

// The DTM's numbers for a view's values.
constexpr std::u16string_view kModified = u"3";
// Counts as edited just like kModified; the error makes no difference to the tree.
constexpr std::u16string_view kModifiedWithError = u"7";

// "-1" is read as 4294967295 and becomes -1 again through the cast, the id that stands for no
// view. A missing attribute gives 0 instead.
int32_t ReadViewId(const IXMLDOMNodePtr& entry) {
    return static_cast<int32_t>(StringToULong(SelectNodeValue(entry, u"./@assignedApplicationViewId")));
}

// By the number of the state.
std::shared_ptr<const ImageList> MakeStateIcons() {
    const auto icons = std::make_shared<ImageList>();
    // RefreshState uses the state's number as the index into this list, so the order here has to
    // follow ControlState.
    for (const int32_t id : {IconId::Normal, IconId::Refreshing, IconId::InstanceDataSet,
                             IconId::NotAvailable, IconId::Modified, IconId::SemanticError})
        icons->Add(GetResourceIcon(id));
    return icons;
}

}  // namespace

void CNavigationArea::Create(HWND parent) {
    CWindowImpl::Create({u"SysTreeView32",
                         parent,
                         {},
                         WS_CHILD | WS_VISIBLE | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES |
                             TVS_LINESATROOT | TVS_SHOWSELALWAYS});
}

// The focus can't stay in a disabled tree, but comes back when nobody has taken it meanwhile.
void CNavigationArea::Enable(bool enable) {
    // Looks at the focus only on the step from enabled to disabled. A second call with false would
    // otherwise find the focus gone and forget that the tree had it.
    if (!enable && IsWindowEnabled(*this)) hadFocus_ = GetFocus() == HWND(*this);
    EnableWindow(*this, enable);
    const bool isUnused = GetFocus() == HWND::None || IsChild(GetFocus(), *this);
    // The memory is cleared on enabling even if the focus isn't taken back, so an old one can't
    // steal the focus later.
    if (enable && std::exchange(hadFocus_, false) && isUnused) SetFocus(*this);
}

void CNavigationArea::ShowStates(StateSource source) {
    stateSource_ = source;
    // The icons have to be in place before the states are shown through them.
    As<TreeView>(*this)->SetImages(MakeStateIcons());
    RefreshStates();
}

void CNavigationArea::RefreshStates() {
    // Until ShowStates is called there are no icons to set.
    if (!stateSource_) return;
    const auto tree = As<TreeView>(*this);
    for (const HTREEITEM root : tree->GetRoots())
        RefreshState(root);
}

void CNavigationArea::SetDataStatus(const IXMLDOMNodeListPtr& entries) {
    for (int32_t i = 0; i < entries->length(); ++i) {
        // An entry whose view isn't in the tree finds nothing and is skipped. Tree entries that
        // the list doesn't mention keep their mark.
        const auto known = entries_.find(FindItem(ReadViewId(entries->item(i))));
        const std::u16string status = SelectNodeValue(entries->item(i), u"./@dataStatus");
        if (known != entries_.end())
            known->second.hasEdits = status == kModified || status == kModifiedWithError;
    }
    RefreshStates();
}

// The state without regard to children. If views are not the source, or the view doesn't exist
// yet, the mark from SetDataStatus decides.
ControlState CNavigationArea::GetOwnState(const TreeItemInfo& entry) const {
    const IApplicationView* const view =
        stateSource_ == StateSource::Views ? controller_.GetView(entry.viewId) : nullptr;
    if (view) return view->GetState();
    return entry.hasEdits ? ControlState::Modified : ControlState::Normal;
}

// Visits the children first and takes the highest state of the whole branch, so a normal entry
// above a modified one shows as modified. This relies on ControlState being ordered by weight.
ControlState CNavigationArea::RefreshState(HTREEITEM item) {
    const auto tree = As<TreeView>(*this);
    const auto entry = entries_.find(item);
    if (entry == entries_.end()) return ControlState::Normal;
    ControlState state = GetOwnState(entry->second);
    for (const HTREEITEM child : tree->GetItem(item)->children)
        state = std::max(state, RefreshState(child));
    tree->SetItemImage(item, static_cast<int32_t>(state));
    // Kept for GetHighestRootState, which then needs no second walk.
    return entry->second.state = state;
}

// Looking at the roots is enough, since each already carries the highest state below it. The
// answer is as old as the last RefreshStates.
ControlState CNavigationArea::GetHighestRootState() const {
    ControlState highest = ControlState::Normal;
    const auto tree = As<TreeView>(*this);
    for (const HTREEITEM root : tree->GetRoots())
        highest = std::max(highest, entries_.at(root).state);
    return highest;
}

void CNavigationArea::SetEntries(const IXMLDOMNodeListPtr& entries) {
    const auto tree = As<TreeView>(*this);
    // The selected view has to be noted before the items go, because their handles mean nothing
    // afterwards. The view id survives the rebuild.
    const auto selected = entries_.find(tree->GetSelection());
    const bool wasSelected = selected != entries_.end();
    const int32_t viewId = wasSelected ? selected->second.viewId : -1;
    tree->DeleteAllItems();
    entries_.clear();
    for (int32_t i = 0; i < entries->length(); ++i)
        AddEntry(entries->item(i), HTREEITEM::None);
    RefreshStates();
    ExpandAll(true);
    // Restores the selection by view, or falls back on another entry if that fails. If nothing was
    // selected before, nothing is selected here.
    if (wasSelected && !SelectView(viewId)) SelectFirst();
}

void CNavigationArea::AddEntry(const IXMLDOMNodePtr& entry, HTREEITEM parent) {
    const HTREEITEM item = As<TreeView>(*this)->InsertItem(SelectNodeValue(entry, u"./@label"), parent, 0);
    // Marks from SetDataStatus are not carried over; after a rebuild they have to be set again.
    entries_[item] = {ReadViewId(entry), SelectNodeValue(entry, u"./@tag")};
    const IXMLDOMNodeListPtr children = entry->selectNodes(u"./Entry");
    // The item must be inserted before its children, which need its handle as their parent.
    for (int32_t i = 0; i < children->length(); ++i)
        AddEntry(children->item(i), item);
}

void CNavigationArea::ExpandAll(bool expand) {
    // entries_ covers all levels, so no walk through the tree is needed.
    for (const auto& [item, entry] : entries_)
        As<TreeView>(*this)->Expand(item, expand);
}

HTREEITEM CNavigationArea::FindItem(int32_t viewId) const {
    const auto found =
        std::ranges::find_if(entries_, [&](const auto& entry) { return entry.second.viewId == viewId; });
    return found == entries_.end() ? HTREEITEM::None : found->first;
}

// False if no entry has this view, and also if the tree doesn't carry out the selection.
bool CNavigationArea::SelectView(int32_t viewId) {
    const HTREEITEM item = FindItem(viewId);
    return item != HTREEITEM::None && As<TreeView>(*this)->Select(item);
}

void CNavigationArea::SelectFirst() {
    const auto tree = As<TreeView>(*this);
    // Asks for the entry's own state, not the stored one: a parent that is merely marked because
    // of a child would otherwise be chosen in its place.
    const auto edited = std::ranges::find_if(
        entries_, [&](const auto& entry) { return GetOwnState(entry.second) == ControlState::Modified; });
    if (edited != entries_.end())
        tree->Select(edited->first);
    else if (!tree->GetRoots().empty())
        tree->Select(tree->GetRoots().front());
}

std::optional<int32_t> CNavigationArea::FindEntryByTag(std::u16string_view tag) const {
    const auto found =
        std::ranges::find_if(entries_, [&](const auto& entry) { return entry.second.tag == tag; });
    return found == entries_.end() ? std::nullopt : std::optional(found->second.viewId);
}

// Runs before the tree changes its selection. Returning false keeps the old entry selected, and
// the view stays too because ActivateView is not reached. An entry with view id -1 can be selected
// without any view being activated.
bool CNavigationArea::OnSelectionChanging(const window::TreeNotification& change) {
    const auto viewOf = [&](HTREEITEM item) {
        const auto entry = entries_.find(item);
        return entry == entries_.end() ? -1 : entry->second.viewId;
    };
    CViewChangingEvent event{viewOf(change.oldItem), viewOf(change.newItem)};
    controller_.FireEvent(event);
    if (!event.allow) return false;
    if (event.newViewId != -1) controller_.ActivateView(event.newViewId);
    return true;
}

void CNavigationArea::OpenMenu() {
    const auto tree = As<TreeView>(*this);
    // A right click selects the entry under the pointer even where there is no menu.
    if (tree->GetHit() != HTREEITEM::None) tree->Select(tree->GetHit());
    if (!hasMenu_) return;
    // Keeps the controller busy while the menu is open, so waiting notifications can't rebuild the
    // tree beneath it. It ends with this scope.
    const CUIController::Busy busy(controller_);
    const ITextResource& texts = controller_.GetTextResource();
    TrackPopupMenu(
        *this, {{kCollapse, texts.GetUiText(UiTexts::Collapse)}, {kExpand, texts.GetUiText(UiTexts::Expand)}},
        GetCursorPos());
}

bool CNavigationArea::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    if (message == WM_COMMAND) {
        // Comes from the menu of OpenMenu: any command other than kExpand collapses the tree.
        ExpandAll(wParam == kExpand);
        return true;
    }
    if (message != OCM_NOTIFY) return false;
    const NMHDR& notification = *reinterpret_cast<const NMHDR*>(lParam);
    // For TVN_SELCHANGING a result of 1 forbids the change and 0 lets it happen, the reverse of
    // what OnSelectionChanging returns.
    if (notification.code == TVN_SELCHANGING)
        result = OnSelectionChanging(static_cast<const window::TreeNotification&>(notification)) ? 0 : 1;
    if (notification.code == NM_RCLICK) OpenMenu();
    return true;
}
