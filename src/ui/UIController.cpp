/*
 * Holds the window of a user interface together: the areas around the splitter, the views in its
 * right pane and the dialogs of outside code. A layout fills the navigation area and makes views;
 * ActivateView puts one of them into the pane, and events go to the edit model through Handle.
 * Work that may call back runs under a Busy, so that notifications wait until it is done. Views
 * and dialogs are kept by id and leave their map before their windows are destroyed.
 */
#include "ui/UIController.h"

#include <algorithm>

#include "foundation/Guards.h"
#include "platform/window/Panes.h"
#include "ui/EditModel.h"
#include "ui/LayoutDescriptionParser.h"
#include "ui/XmlHelpers.h"

using window::Splitter;

namespace {

constexpr double kShareOfTree = 0.25;

}  // namespace

CUIController::CUIController(const ITextResource& texts, std::function<void()> onFree)
    : texts_(texts), onFree_(std::move(onFree)) {}

CUIController::~CUIController() = default;

// ---- windows

void CUIController::CreateWindows(HWND control) {
    splitter_.Create(
        {u"Splitter", control, {}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT | WS_EX_CLIENTEDGE});
    // The tree is pane 0 for good; pane 1 belongs to the active view.
    navigation_.Create(splitter_);
    As<Splitter>(splitter_)->SetPane(0, navigation_);
    status_.Create(control);
    toolbar_.Create(control);
    identification_.Create(control);
    action_.Create(control);
    // Last, because MoveFocus needs all these windows.
    tabHook_ = std::make_unique<MessageHook>([this](MSG& message) { MoveFocus(message); });
}

// From top to bottom: header, toolbar, splitter, buttons, status bar. When there is no room for all, the last
// ones keep theirs.
void CUIController::PlaceWindows(Size client) {
    int32_t rest = client.height;
    const auto take = [&](HWND area) {
        // The height is remembered from the first time. Measured anew, an area once squeezed to 0
        // would never get its height back.
        const int32_t full = heights_.try_emplace(area, GetPlace(area).height).first->second;
        const int32_t height = GetStyle(area) & WS_VISIBLE ? std::min(full, rest) : 0;
        rest -= height;
        return height;
    };
    // The order of these calls is the order of precedence. With a client height of 100 and areas
    // of 20, 30, 40 and 50, the header gets the remaining 10 and the splitter nothing.
    const int32_t status = take(status_);
    const int32_t toolbar = take(toolbar_);
    const int32_t action = take(action_);
    const int32_t identification = take(identification_);
    int32_t top = 0;
    const auto place = [&](HWND area, int32_t height) {
        MoveWindow(area, {0, top, client.width, height});
        top += height;
    };
    // To be asked before the splitter is placed. Only the first placing sets the share of the
    // tree; later ones leave the position alone.
    const bool isFirst = GetPlace(splitter_).width == 0;
    place(identification_, identification);
    place(toolbar_, toolbar);
    place(splitter_, rest);
    place(action_, action);
    place(status_, status);
    if (isFirst) As<Splitter>(splitter_)->SetPosition(static_cast<int32_t>(kShareOfTree * client.width));
}

void CUIController::HideArea(HWND area, bool hide) {
    // PlaceWindows goes by visibility, so this comes first.
    ShowWindow(area, !hide);
    const HWND control = GetParent(splitter_);
    PlaceWindows(GetClientRect(control).GetSize());
}

void CUIController::HideNavigationArea(bool hide) {
    ShowWindow(navigation_, !hide);
    As<Splitter>(splitter_)->ShowOnly(hide ? std::optional<size_t>(1) : std::nullopt);
    toolbar_.CheckButton(Commands::ShowTree, !hide);
}

bool CUIController::IsNavigationHidden() const {
    return As<Splitter>(splitter_)->GetOnlyPane().has_value();
}

// Tab goes round in each of these, and on to the next at the end.
std::vector<HWND> CUIController::GetTabGroups() const {
    const IApplicationView* const view = GetActiveView();
    std::vector<HWND> groups = {navigation_, view ? view->GetWindow() : HWND::None, action_, identification_};
    // A group counts only if Tab can stop in it. The search may return a window that is no tab
    // stop, hence the look at its style. Without an active view its place is HWND::None, which
    // isn't visible and drops out as well.
    std::erase_if(groups, [](HWND group) {
        const HWND stop = GetNextDlgTabItem(group, HWND::None, false);
        return !IsWindowVisible(group) || !IsWindowEnabled(stop) || !(GetStyle(stop) & WS_TABSTOP);
    });
    return groups;
}

// Within a group the dialog handling moves the focus; at its edge the focus goes to the next
// group, round and round. Ctrl+Tab is left to others.
void CUIController::MoveFocus(MSG& message) {
    if (message.message != WM_KEYDOWN || message.wParam != VK_TAB || IsKeyPressed(VK_CONTROL)) return;
    const std::vector<HWND> groups = GetTabGroups();
    const auto group = std::ranges::find_if(
        groups, [&](HWND one) { return one == message.window || IsChild(one, message.window); });
    const bool isInNone = group == groups.end();  // as when a page went that had the focus
    const HWND control = GetParent(splitter_);
    // Without a group of its own, the key is taken only if it was meant for this control.
    if (isInNone && (groups.empty() || (message.window != control && !IsChild(control, message.window))))
        return;

    const bool backwards = IsKeyPressed(VK_SHIFT);
    // Searching from nowhere against the direction of travel finds the last stop of the group:
    // going forward that is its last control, going backwards its first.
    if (isInNone || message.window == GetNextDlgTabItem(*group, HWND::None, !backwards)) {  // the last one
        const size_t count = groups.size();
        // Outside all groups, the start is chosen so that the step below leads to the first group,
        // or backwards to the last. With three groups, forward is (2 + 1) % 3 = 0 and backwards (0
        // + 2) % 3 = 2.
        const size_t index =
            isInNone ? (backwards ? 0 : count - 1) : static_cast<size_t>(group - groups.begin());
        const HWND next = groups[(index + (backwards ? count - 1 : 1)) % count];
        EnterWindow(GetNextDlgTabItem(next, HWND::None, backwards));
    } else if (!IsDialogMessage(*group, message)) {
        return;
    }
    // The key has done its work; as WM_NULL it does nothing further in the message loop.
    message.message = 0;
    if (IApplicationView* const view = GetActiveView()) view->Reveal(GetFocus());
}

// ---- events

bool CUIController::Handle(const UIEvent& event) {
    if (!editModel_) return false;
    const Busy busy(*this);
    bool isHandled = false;
    // If the edit model throws, the event counts as not handled.
    LogErrors({}, u"CUIController::FireEvent", [&] { isHandled = editModel_->HandleEvent(event); });
    return isHandled;
}

// ---- views

void CUIController::SetLayout(std::u16string_view layout) {
    const IXMLDOMDocument2Ptr document = LoadXmlDocument(layout);
    if (!document) return;
    const Busy busy(*this);
    if (const IXMLDOMNodePtr area = document->selectSingleNode(u"//NavigationArea")) {
        const IXMLDOMNodeListPtr entries = area->selectNodes(u"./Entry");
        std::u16string shape = GetLayoutShape(area);
        // The tree is filled again only when its shape has changed, but the status of the entries
        // is always brought up to date. An area without entries leaves the tree as it is.
        if (entries->length() > 0 && shape != entries_) {
            entries_ = std::move(shape);
            navigation_.SetEntries(entries);
        }
        if (entries->length() > 0) navigation_.SetDataStatus(area->selectNodes(u".//Entry"));
        // The flag is set by the first layout with a navigation area, whether it hides the tree or
        // not. Later ones can't undo what the user has chosen since.
        if (!std::exchange(hasLayout_, true) && SelectNodeValue(area, u"./@hide") == u"1")
            HideNavigationArea(true);
    }
    BuildViews(document, *this);
}

void CUIController::AddView(std::shared_ptr<IApplicationView> view) {
    const int32_t viewId = view->GetViewId();
    RemoveView(viewId);
    views_[viewId] = std::move(view);
}

// It goes out of reach first: its controls lose the focus while it ends, but nobody hears of it. Its windows
// go at once, though a field of it may still be at work.
void CUIController::RemoveView(int32_t viewId) {
    const auto view = views_.extract(viewId);
    if (view.empty()) return;
    const auto splitter = As<Splitter>(splitter_);
    // The splitter lets go of the window before it is destroyed.
    if (splitter->GetPane(1) == view.mapped()->GetWindow()) splitter->SetPane(1, HWND::None);
    view.mapped()->Retire();
    DestroyWindow(view.mapped()->GetWindow());
}

void CUIController::RemoveOtherViews(int32_t viewId) {
    // The ids are collected first, since RemoveView changes the map that is being walked.
    std::vector<int32_t> others;
    for (const auto& [id, view] : views_)
        if (id != viewId) others.push_back(id);
    std::ranges::for_each(others, [&](int32_t id) { RemoveView(id); });
}

IApplicationView* CUIController::GetView(int32_t viewId) const {
    const auto found = views_.find(viewId);
    return found == views_.end() ? nullptr : found->second.get();
}

void CUIController::ActivateView(int32_t viewId) {
    const Busy busy(*this);
    // A view that isn't there yet is asked for, and whoever handles the request may add it; hence
    // the second look. If there is still none, the present view stays.
    if (!GetView(viewId)) {
        CViewRequestEvent request{viewId};
        FireEvent(request);
    }
    IApplicationView* const view = GetView(viewId);
    if (!view) return;
    // GetActiveView still means the old view here. Activating the same view again doesn't
    // deactivate it.
    if (IApplicationView* const before = GetActiveView(); before && before != view) before->OnDeactivate();
    const auto splitter = As<Splitter>(splitter_);
    const HWND window = view->GetWindow();
    if (const HWND shown = splitter->GetPane(1); shown != window) ShowWindow(shown, false);
    splitter->SetPane(1, window);
    splitter->PlacePanes();
    ShowWindow(window, true);
    // Set before the calls below, so that whoever asks during them already finds the new view
    // active.
    activeViewId_ = viewId;
    view->OnActivate();
    CViewActivatedEvent activated{viewId};
    FireEvent(activated);
}

void CUIController::CommitInput() {
    const IApplicationView* const view = GetActiveView();
    // Taking the focus from a field makes it deliver its value. Nothing happens if the focus is
    // elsewhere.
    if (view && IsChild(view->GetWindow(), GetFocus())) SetFocus(view->GetWindow());
}

void CUIController::SetViewControlData(int32_t viewId, std::u16string_view viewData) {
    if (IApplicationView* const view = GetView(viewId)) view->SetControlData(viewData);
}

void CUIController::RefreshAllViews() {
    // No view may be removed from within this call, as the map itself is being walked.
    for (const auto& [id, view] : views_)
        view->UpdateControlsEnabledState();
}

void CUIController::RefreshViewState() {
    navigation_.RefreshStates();
    if (editModel_) editModel_->OnViewSelected();
}

// A page that was left before its values came doesn't count as not available.
ControlState CUIController::GetHighestState() const {
    ControlState highest = navigation_.GetHighestRootState();
    for (const auto& [id, view] : views_)
        if (view->GetState() != ControlState::NotAvailable || id == activeViewId_)
            highest = std::max(highest, view->GetState());
    return highest;
}

// ---- dialogs of outside code

bool CUIController::AddWindowObject(uint32_t id, std::shared_ptr<IWindowObject> object) {
    // The first object with an id stays; a null one or a second with the same id gives false.
    return object && windowObjects_.try_emplace(id, std::move(object)).second;
}

// It goes out of reach first: its controls may ask for it while it ends.
void CUIController::RemoveWindowObject(uint32_t id) {
    const auto object = windowObjects_.extract(id);
    if (object.empty()) return;
    LogErrors({}, u"CUIController::RemoveWindowObject", [&] {
        if (object.mapped()->IsOpen()) object.mapped()->Hide();
        DestroyWindow(object.mapped()->GetWindow());
    });
}

void CUIController::RemoveAllWindowObjects() {
    // It starts from the beginning each time, because ending one may remove others. Each round
    // takes one out, so the loop ends.
    while (!windowObjects_.empty())
        RemoveWindowObject(windowObjects_.begin()->first);
}

std::shared_ptr<IWindowObject> CUIController::GetWindowObject(uint32_t id) const {
    const auto found = windowObjects_.find(id);
    return found == windowObjects_.end() ? nullptr : found->second;
}

void CUIController::UpdateWindowObjects(ControlNotification kind, const std::u16string& data) {
    // The copy also keeps each object alive until its call has returned.
    const auto objects = windowObjects_;  // any of them may go meanwhile
    for (const auto& [id, object] : objects)
        LogErrors({}, u"CUIController::UpdateWindowObjects", [&] { object->UpdateUI(kind, data); });
}

// ---- the DTM's state

bool CUIController::IsEditable() const {
    // Without an edit model nothing is locked.
    return !editModel_ || editModel_->IsEditable();
}

void CUIController::OnDtmInfo(const IXMLDOMNodePtr& info) {
    // An attribute that is missing leaves the earlier value in force.
    if (const auto value = SelectNodeValue(info, u"//@isPrivateDialogEnabled"); !value.empty())
        isPrivateDialogEnabled_ = value == u"1";
    if (const auto level = SelectNodeValue(info, u"//@userLevel"); !level.empty() && level != userLevel_) {
        // Stored before the refresh, so that whatever asks for the level meanwhile gets the new
        // one. An unchanged level costs no refresh.
        userLevel_ = level;
        RefreshAllViews();
        RefreshViewState();
    }
}
