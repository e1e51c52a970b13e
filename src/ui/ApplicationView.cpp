/*
 * Holds the controls of a page in the order of their layout, hands them the values that arrive as
 * XML, and sums up their states for the controller. A page is built by Create, then AddControl for
 * each control, then Arrange, which needs the window and all the controls. The tabbed view keeps
 * one page per tab: values, focus and scrolling go to the page that is shown, while states and
 * enabling take in all of them. Message handlers hold their own view, because what they call may
 * let go of it.
 */
#include "ui/ApplicationView.h"

#include <algorithm>

#include "foundation/Guards.h"
#include "foundation/XmlBuilder.h"
#include "platform/window/Panes.h"
#include "ui/UIController.h"
#include "ui/XmlHelpers.h"

using window::ScrollView;
using window::TabControl;

namespace {

// Both kinds of view are made from this. WS_EX_CONTROLPARENT lets the search for the next tab stop
// go down into the page's children.
constexpr DialogTemplate kPage = {{230, 131}, WS_CHILD, WS_EX_CONTROLPARENT};

int32_t GetRight(const IFdtControl& control) {
    return control.GetPosition().x + control.GetSize().width;
}

bool IsStop(HWND window) {
    return IsWindowVisible(window) && IsWindowEnabled(window);
}

}  // namespace

// ---- one page

CGenericApplicationView::CGenericApplicationView(int32_t viewId, std::u16string shape,
                                                 CUIController& controller)
    : viewId_(viewId), shape_(std::move(shape)), controller_(controller) {}

// Members are torn down after this body. With the flag set, OnControlStateChanged no longer calls
// the controller.
CGenericApplicationView::~CGenericApplicationView() {
    isRetired_ = true;
}

void CGenericApplicationView::Create(HWND parent) {
    CreateDialog(kPage, parent, u"ScrollView");
}

void CGenericApplicationView::AddControl(std::unique_ptr<IFdtControl> control) {
    if (!control) return;
    // The id is claimed with a null first. If it is taken, neither the map nor order_ changes, and
    // the control dies with the parameter.
    const auto [place, isNew] = controls_.try_emplace(control->GetControlId(), nullptr);
    if (!isNew) return;
    // Must come before the move, which leaves control null. The pointer stays good as long as
    // controls_ owns the control, and nothing here takes one out.
    order_.push_back(control.get());
    place->second = std::move(control);
}

void CGenericApplicationView::Arrange() {
    // The global function does the layout; the member of the same name would hide it without the
    // colons. The content size is set last, from its result, and tells how far the page can
    // scroll.
    const Arrangement arrangement = ::Arrange(layoutManager_, order_);
    if (arrangement.divider)
        divider_.Create({u"STATIC", *this, *arrangement.divider, WS_CHILD | WS_VISIBLE | SS_ETCHEDVERT});
    As<ScrollView>(*this)->SetContentSize(arrangement.content);
}

// The highest state may stay the same, as while a value is missing, and yet there is an edit more to apply.
void CGenericApplicationView::OnControlStateChanged() {
    state_ = ControlState::Normal;
    for (IFdtControl* const control : order_) {
        // A semantic error counts only where the user has an entry. A control that is neither
        // modified nor invalid but in SemanticError leaves the page at Normal.
        const bool isEntry = control->IsModified() || control->IsInvalid();
        if (isEntry || control->GetState() != ControlState::SemanticError)
            state_ = std::max(state_, control->GetState());
    }
    if (!isRetired_) controller_.RefreshViewState();
}

void CGenericApplicationView::SetControlData(std::u16string_view viewData) {
    const IXMLDOMDocument2Ptr document = LoadXmlDocument(viewData);
    // Text that can't be loaded leaves all the values as they were.
    if (!document) return;
    // A page may show a value twice: as the device and as the data set has it. Alone comes only the device's.
    const bool isFromDevice = document->documentElement()->nodeName() == u"ControlData";
    std::multimap<std::u16string, IXMLDOMNodePtr> byTag;  // equal ones in the order of their controls
    const IXMLDOMNodeListPtr elements = document->selectNodes(u"//ControlData");
    for (int32_t i = 0; i < elements->length(); ++i)
        byTag.emplace(SelectNodeValue(elements->item(i), u"./@tag"), elements->item(i));
    for (IFdtControl* const control : order_) {
        const auto [element, end] = byTag.equal_range(control->GetTag());
        // When the device's value comes alone, a control that shows the data set's is passed over,
        // and the element stays for the next control with that tag.
        if (element == end || (isFromDevice && control->GetShowInstanceDatasetIcon())) continue;
        LogErrors({}, u"CApplicationViewBase::SetControlData",
                  [&, &data = element->second] { control->SetControlData(data); });
        // Each control uses up one element, but the last one of a tag stays. With elements A and B
        // for one tag, the first control gets A, the second B, and a third B again. The erasing
        // has to wait until the control has read its data, which is a reference into the map.
        if (std::next(element) != end) byTag.erase(element);
    }
    ReachAllUnits();
}

// They come with the values, and may be longer than there was room for.
void CGenericApplicationView::ReachAllUnits() {
    const auto page = As<ScrollView>(*this);
    Size content = page->GetContentSize();
    for (const IFdtControl* const control : order_)
        content.width = std::max(content.width, GetRight(*control) + page->GetOffset().x);
    if (content != page->GetContentSize()) page->SetContentSize(content);
}

std::u16string CGenericApplicationView::BuildControlList() const {
    const CXmlBuilder list(u"<ListOfControls/>", {{u"id", viewId_}});
    // Controls without a tag are left out, as SetControlData couldn't match values to them by tag.
    // A page with none that has one still gives the element with its id.
    for (const IFdtControl* const control : order_)
        if (!control->GetTag().empty())
            list.AddElement(u"Control",
                            {{u"tag", control->GetTag()},
                             {u"showInstanceDatasetIcon", control->GetShowInstanceDatasetIcon()}});
    return list.GetXML();
}

void CGenericApplicationView::UpdateControlsEnabledState() {
    for (IFdtControl* const control : order_)
        control->UpdateEnabledState();
}

bool CGenericApplicationView::HasInvalidControls() const {
    return std::ranges::any_of(order_, &IFdtControl::IsInvalid);
}

bool CGenericApplicationView::HasModifiedValidControls() const {
    // Modified alone isn't enough: an entry in SemanticError is left out, while the other states
    // count.
    return std::ranges::any_of(order_, [](const IFdtControl* control) {
        return control->IsModified() && control->GetState() != ControlState::SemanticError;
    });
}

const IFdtControl* CGenericApplicationView::FindControl(HWND inside) const {
    const auto found = std::ranges::find_if(order_, [&](const IFdtControl* control) {
        const HWND input = control->GetInputWindow();
        // Both tests are needed, as IsChild is false for a window and itself. The second one finds
        // a control by a window nested in its input, such as the edit field of a combo box.
        return input == inside || IsChild(input, inside);
    });
    return found == order_.end() ? nullptr : *found;
}

// A number says little without its unit.
void CGenericApplicationView::Reveal(HWND inside) {
    // Windows elsewhere, and the page itself, don't scroll it.
    if (!IsChild(*this, inside)) return;
    const Rect onScreen = GetWindowRect(inside);
    const Point corner = ScreenToClient(*this, onScreen.TopLeft());
    Rect shown = {corner.x, corner.y, onScreen.width, onScreen.height};
    // Stretched to the control's right edge, never narrowed: an input at x = 100 that is 80 wide,
    // in a control that ends at 210, is shown with a width of 110.
    if (const IFdtControl* const control = FindControl(inside))
        shown.width = std::max(shown.width, GetRight(*control) - corner.x);
    constexpr int32_t kRoom = 2;  // else a screen that rounds may cut off the frame of what has the focus
    // Shrinking by a negative amount grows the rectangle.
    As<ScrollView>(*this)->Reveal(shown.Shrunk(-kRoom));
}

std::u16string CGenericApplicationView::GetFocusedTag() const {
    const IFdtControl* const control = FindControl(GetFocus());
    return control ? control->GetTag() : u"";
}

void CGenericApplicationView::FocusTag(std::u16string_view tag) {
    const auto found = std::ranges::find(order_, tag, &IFdtControl::GetTag);
    // An empty tag would match the first control that has none, so it is refused. Of several with
    // the same tag, the first in the layout gets the focus.
    if (found != order_.end() && !tag.empty()) SetFocus((*found)->GetInputWindow());
}

Point CGenericApplicationView::GetScrollPosition() const {
    return As<ScrollView>(*this)->GetOffset();
}

void CGenericApplicationView::SetScrollPosition(Point position) {
    As<ScrollView>(*this)->ScrollTo(position);
}

void CGenericApplicationView::Retire() {
    // Set before the dialogs are released, so that a state change this sets off doesn't reach the
    // controller any more.
    isRetired_ = true;
    std::ranges::for_each(order_, &IFdtControl::ReleaseDialog);
}

bool CGenericApplicationView::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam,
                                                   LRESULT& result) {
    // Keeps the page alive until this returns, even if a handler makes its owner drop it. Unlike
    // shared_from_this, this gives null instead of throwing when no shared pointer owns the page.
    const auto held = weak_from_this().lock();
    if (message == WM_SETFOCUS && !isRetired_) {
        // The page itself has nothing to type into: the focus goes back to where it was, or to the first
        // field.
        const HWND before{static_cast<uint64_t>(wParam)};
        // wParam is the window that loses the focus. It is remembered only if it lies in this
        // page; otherwise the older one stays. If that has been hidden or disabled since, the
        // first tab stop is taken.
        if (IsChild(*this, before)) lastFocus_ = before;
        SetFocus(IsStop(lastFocus_) ? lastFocus_ : GetNextDlgTabItem(*this, HWND::None, false));
        return true;
    }
    return ReflectNotifications(message, wParam, lParam, result);
}

// ---- pages behind tabs

CGenericTabbedApplicationView::CGenericTabbedApplicationView(int32_t viewId, std::u16string shape,
                                                             CUIController& controller)
    : viewId_(viewId), shape_(std::move(shape)), controller_(controller) {}

void CGenericTabbedApplicationView::Create(HWND parent) {
    // The dialog comes first, as it is the parent of the tab control and gives it its size. Both
    // must exist before AddPage.
    CreateDialog(kPage, parent);
    tabs_.Create({u"SysTabControl32", *this, GetClientRect(*this), WS_CHILD | WS_VISIBLE | WS_TABSTOP});
}

void CGenericTabbedApplicationView::AddPage(std::u16string_view label,
                                            std::shared_ptr<CGenericApplicationView> page) {
    // Tab and page are added together, so a tab's index is also its page's index in pages_.
    // GetPage relies on that.
    As<TabControl>(tabs_)->Add(label);
    pages_.push_back(std::move(page));
    ShowPage();
}

CGenericApplicationView* CGenericTabbedApplicationView::GetPage() const {
    // A selection of -1 turns into the largest size_t, fails the test below and gives null, as
    // does a tab whose page isn't in pages_ yet.
    const auto index = static_cast<size_t>(As<TabControl>(tabs_)->GetCurSel());
    return index < pages_.size() ? pages_[index].get() : nullptr;
}

void CGenericTabbedApplicationView::ShowPage() {
    constexpr int32_t kBorder = 3;
    constexpr int32_t kTop = TabControl::kRowHeight + 5;
    const Rect client = GetClientRect(tabs_);
    for (const auto& page : pages_) {
        // Hidden pages are sized, too, so they fit once their tab is chosen. A client width of 200
        // leaves 194; one of 4 leaves 0, not -2.
        MoveWindow(*page, {kBorder, kTop, std::max(client.width - 2 * kBorder, 0),
                           std::max(client.height - kTop - kBorder, 0)});
        ShowWindow(*page, page.get() == GetPage());
    }
}

void CGenericTabbedApplicationView::SetControlData(std::u16string_view viewData) {
    if (CGenericApplicationView* const page = GetPage()) page->SetControlData(viewData);
}

std::u16string CGenericTabbedApplicationView::BuildControlList() const {
    const CGenericApplicationView* const page = GetPage();
    // Without a page the list still carries the view's id, with no controls in it.
    return page ? page->BuildControlList() : CXmlBuilder(u"<ListOfControls/>", {{u"id", viewId_}}).GetXML();
}

void CGenericTabbedApplicationView::UpdateControlsEnabledState() {
    for (const auto& page : pages_)
        page->UpdateControlsEnabledState();
}

ControlState CGenericTabbedApplicationView::GetState() const {
    ControlState highest = ControlState::Normal;
    // Hidden pages count as well, so an entry behind another tab still shows in the state.
    for (const auto& page : pages_)
        highest = std::max(highest, page->GetState());
    return highest;
}

bool CGenericTabbedApplicationView::HasInvalidControls() const {
    return std::ranges::any_of(pages_, [](const auto& page) { return page->HasInvalidControls(); });
}

bool CGenericTabbedApplicationView::HasModifiedValidControls() const {
    return std::ranges::any_of(pages_, [](const auto& page) { return page->HasModifiedValidControls(); });
}

void CGenericTabbedApplicationView::Reveal(HWND inside) {
    if (CGenericApplicationView* const page = GetPage()) page->Reveal(inside);
}

std::u16string CGenericTabbedApplicationView::GetFocusedTag() const {
    const CGenericApplicationView* const page = GetPage();
    return page ? page->GetFocusedTag() : u"";
}

void CGenericTabbedApplicationView::FocusTag(std::u16string_view tag) {
    if (CGenericApplicationView* const page = GetPage()) page->FocusTag(tag);
}

Point CGenericTabbedApplicationView::GetScrollPosition() const {
    const CGenericApplicationView* const page = GetPage();
    return page ? page->GetScrollPosition() : Point();
}

void CGenericTabbedApplicationView::SetScrollPosition(Point position) {
    if (CGenericApplicationView* const page = GetPage()) page->SetScrollPosition(position);
}

void CGenericTabbedApplicationView::OnActivate() {
    CGenericApplicationView* const shown = GetPage();
    // The others give up their dialogs before the shown page brings up its own.
    for (const auto& page : pages_)
        if (page.get() != shown) page->OnDeactivate();
    if (shown) shown->OnActivate();
}

void CGenericTabbedApplicationView::OnDeactivate() {
    for (const auto& page : pages_)
        page->OnDeactivate();
}

void CGenericTabbedApplicationView::Retire() {
    for (const auto& page : pages_)
        page->Retire();
}

bool CGenericTabbedApplicationView::ProcessWindowMessage(uint32_t message, WPARAM, LPARAM lParam, LRESULT&) {
    const auto held = weak_from_this().lock();
    if (message == WM_SIZE) {
        // The tab control first: ShowPage measures it to size the pages.
        MoveWindow(tabs_, GetClientRect(*this));
        ShowPage();
        return true;
    }
    if (message == WM_SETFOCUS) {
        // The page then passes the focus on to one of its fields in its own handler.
        SetFocus(GetPage() ? HWND(*GetPage()) : HWND(tabs_));
        return true;
    }
    // lParam points to an NMHDR only with WM_NOTIFY, so the message has to be tested first.
    if (message != WM_NOTIFY || reinterpret_cast<const NMHDR*>(lParam)->code != TCN_SELCHANGE) return false;
    // Asked before ShowPage, since hiding the old page may move the focus. If the tabs themselves
    // have it, it stays there, and the user can go on through them by key.
    const bool wasInPage = IsChild(*this, GetFocus()) && GetFocus() != HWND(tabs_);
    ShowPage();
    OnActivate();
    if (wasInPage) SetFocus(*this);  // goes on to the new one
    CViewActivatedEvent activated{viewId_};
    // Comes last, when the new page is shown and active, so whoever handles the event finds
    // GetPage up to date.
    controller_.FireEvent(activated);
    return true;
}
