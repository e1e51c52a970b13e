/*
 * Carries out what the user does on the pages of a device and guards changes that the DTM hasn't
 * yet been told to apply. An event goes to the method proxy first and, if that doesn't claim it,
 * through Dispatch to the handlers here. A value is written to the DTM and the page then refreshed
 * from there; the handlers answer by filling in the event. Leaving a view commits pending input,
 * may ask the user, and then applies or discards. The flags for reloading, applying, own changes
 * and confirmed closing link these steps, so the order in which they are set matters.
 */
#include "ui/EditModel.h"

#include <algorithm>

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XmlBuilder.h"
#include "ui/XmlHelpers.h"
#include "ui/areas/ResourceIcons.h"

namespace {

// Pruning cuts the history down to this many, but doesn't begin before it has fewestStaleViews_
// entries.
constexpr size_t kViewsKept = 5;

}  // namespace

bool CEditModelBase::HandleEvent(const UIEvent& event) {
    return methods_.FilterEvent(event) || Dispatch(event, *this);
}

// The data set must be locked in either case. While a method shows a page the user level doesn't
// count: even an observer may fill it in, until it is answered.
bool CEditModelBase::IsEditable() const {
    const bool mayEdit = methods_.HasPage() ? !methods_.IsAnswered() : !IsObserver();
    return controller_.IsDataSetLocked() && mayEdit && !isApplying_;
}

void CEditModelBase::OnViewSelected() {
    controller_.GetStatusArea().SetModificationState(controller_.GetHighestState());
}

// ---- what surrounds the pages

void CEditModelBase::SetupAreas(EditSource source) {
    SetupActionButtons();
    controller_.GetStatusArea().SetEditSource(source);
    LoadIdentificationData();
    SetupToolbar();
}

void CEditModelBase::SetupActionButtons() {
    CActionArea& buttons = controller_.GetActionArea();
    buttons.AddButton(Commands::Ok, GetText(u"BUTTON_LABEL_OK"));
    buttons.AddButton(Commands::Cancel, GetText(u"BUTTON_LABEL_CANCEL"));
    buttons.AddButton(Commands::Apply, GetText(u"BUTTON_LABEL_APPLY"));
    EnableOkAndApply(false);
}

void CEditModelBase::EnableOkAndApply(bool enable) {
    // For an observer a request to enable turns into one to disable.
    enable &= !IsObserver();
    controller_.GetActionArea().EnableButton(Commands::Apply, enable);
    controller_.GetActionArea().EnableButton(Commands::Ok, enable);
}

void CEditModelBase::SetupToolbar() {
    CToolbarArea& toolbar = controller_.GetToolbarArea();
    toolbar.AddCheckButton(Commands::ShowTree, GetResourceIcon(IconId::NavigationTree),
                           GetText(u"TOOLBAR_SHOW_NAV_TREE"), !controller_.IsNavigationHidden());
    toolbar.AddButton(Commands::Print, GetResourceIcon(IconId::Print), GetText(u"TOOLBAR_PRINT_UI"));
}

void CEditModelBase::LoadIdentificationData() {
    CIdentificationArea& header = controller_.GetIdentificationArea();
    header.SetLogo(dtm_.GetItem(u"CompanyLogoPath"), dtm_.GetItem(u"CompanyHomePageURL"));
    header.SetDevicePicture(dtm_.GetItem(u"DeviceImagePath"));
    header.SetLine(1, dtm_.GetItem(u"DeviceCategory"));
    header.SetLine(2, dtm_.GetItem(u"Manufacturer"));
}

void CEditModelBase::ReloadUserInterface() {
    if (methods_.OnNotification(ControlNotification::ValueChanged, {})) return;
    // The steps below remove and activate views; with this flag set OnViewChanging lets them pass
    // without a question.
    const CAutoFlag reloading(isReloading_);
    const PaintLock paintLock(GetParent(controller_.GetHostWindow()));
    const int32_t viewId = controller_.GetActiveViewId();
    // Shape, focus and scroll position have to be read before the layout calls below, which may
    // replace the view they belong to.
    const std::u16string shape = controller_.GetActiveView() ? controller_.GetActiveView()->GetShape() : u"";
    // Focus in the tree doesn't count, so the rebuilt page won't pull it away from there.
    const bool hadFocus = IsChild(controller_.GetHostWindow(), GetFocus()) && !HasFocusInTree();
    const std::u16string tag =
        controller_.GetActiveView() ? controller_.GetActiveView()->GetFocusedTag() : u"";
    const Point scroll =
        controller_.GetActiveView() ? controller_.GetActiveView()->GetScrollPosition() : Point();

    controller_.RemoveOtherViews(viewId);
    controller_.SetLayout(dtm_.GetLayout());
    // With a negative id no view was active, and neither branch activates one.
    if (viewId >= 0 && controller_.GetNavigationArea().HasView(viewId)) {
        controller_.SetLayout(dtm_.GetLayoutOfView(viewId));
        const IApplicationView* const view = controller_.GetView(viewId);
        // The page has kept its shape and is still the active one: fresh values are enough, and
        // scroll position and focus stay untouched.
        if (view && view->GetShape() == shape && controller_.GetActiveViewId() == viewId)
            return RefreshActiveView();
        controller_.ActivateView(viewId);
        if (IApplicationView* const rebuilt = controller_.GetActiveView()) {
            rebuilt->SetScrollPosition(scroll);
            if (hadFocus) rebuilt->FocusTag(tag);
        }
    } else if (const auto root = controller_.GetNavigationArea().FindEntryByTag(u"RootItem");
               root && viewId >= 0) {
        // The view shown before is no longer in the tree, so the root entry takes its place.
        controller_.ActivateView(*root);
    }
}

bool CEditModelBase::HasFocusInTree() const {
    return GetFocus() == HWND(controller_.GetNavigationArea());
}

// ---- values

bool CEditModelBase::SetValue(CValueEvent& event) {
    // False leaves the event unhandled, with `failed` still unset; nothing has reached the DTM.
    if (!event.valid || !dtm_.HasParameterAccess()) return false;
    const bool hadOwnChanges = hasOwnChanges_;
    hasOwnChanges_ |= !event.applyImmediately;  // the user may leave the page inside the call
    const bool isTaken = LogErrors({}, u"CEditModel::SetValue", [&] {
        const auto parameterId = CConversions::to_ulong(event.tag, 10);
        if (event.applyImmediately)
            dtm_.Manage(EditCode::ApplyValue, CXmlBuilder(u"<ApplyData/>", {{u"parameterId", parameterId},
                                                                            {u"newValue", event.value}})
                                                  .GetXML());
        else
            event.message = dtm_.SetValue(static_cast<int32_t>(parameterId), event.value);
    });
    // A call that raised gets a general text; a refusal keeps the reason the DTM gave. Both count
    // as handled.
    event.failed = !isTaken || !event.message.empty();
    if (!isTaken) event.message = controller_.GetTextResource().GetUiText(UiTexts::UnknownValidationError);
    if (event.failed) {
        // Takes back only the mark set for this value. Earlier changes keep it (true & true), a
        // first refused entry loses it (true & false), and if the changes were applied or
        // discarded inside the call it stays cleared (false & true).
        hasOwnChanges_ &= hadOwnChanges;
        return true;
    }
    isClosingConfirmed_ = false;
    OnValueSet(event);
    RefreshActiveView();
    return true;
}

// ---- commands

bool CEditModelBase::ApplyChanges() {
    // One who has become an observer may still be asked about earlier entries.
    if (!IsObserver() && LogErrors({}, u"CEditModel::ApplyChanges", [&] { dtm_.Manage(EditCode::Apply); })) {
        // Cleared only once the call has gone through; after a failure the changes still count as
        // own ones.
        hasOwnChanges_ = false;
        return true;
    }
    controller_.GetStatusArea().SetText(GetText(u"applyModifiedParameters_failed"));
    return false;
}

// An error from the DTM passes on to the caller, and the changes then still count.
void CEditModelBase::DiscardChanges() {
    dtm_.Manage(EditCode::Discard);
    hasOwnChanges_ = false;
}

void CEditModelBase::RequestClose() {
    // Set before the call, so that it already holds if closing is begun from inside it.
    isClosingConfirmed_ = true;
    dtm_.RequestClose();
}

bool CEditModelBase::OnAction(CActionEvent& event) {
    switch (event.actionId) {
        case Commands::ShowTree:
            controller_.HideNavigationArea(!event.isPressed);
            return true;
        case Commands::Print:
            dtm_.Print();
            return true;
        case Commands::Ok:
        case Commands::Cancel:
        case Commands::Apply:
            return HandleAction(event);
        default:
            // Any other id belongs to a button in a view, whose value names the method.
            methods_.StartMethod(event.value);
            return true;
    }
}

// ---- from view to view

bool CEditModelBase::OnViewRequest(CViewRequestEvent& event) {
    if (dtm_.HasParameterAccess()) controller_.SetLayout(dtm_.GetLayoutOfView(event.viewId));
    return true;
}

bool CEditModelBase::OnViewActivated(CViewActivatedEvent& event) {
    // Each id stands in the history once: with 3, 1, 2 in it, activating 2 gives 2, 3, 1.
    std::erase(viewHistory_, event.viewId);
    viewHistory_.push_front(event.viewId);
    // With a threshold of 8, seven views all stay; the eighth makes the loop remove the three
    // oldest. The view just activated is in front and so is never removed.
    if (std::ssize(viewHistory_) >= fewestStaleViews_)
        for (; viewHistory_.size() > kViewsKept; viewHistory_.pop_back())
            controller_.RemoveView(viewHistory_.back());
    RefreshActiveView(true);
    RefreshMarks();
    return true;
}

// Any page may have edits that wait, also one that isn't open any more, or hasn't been yet.
void CEditModelBase::RefreshMarks() {
    const IXMLDOMDocument2Ptr layout =
        dtm_.HasParameterAccess() ? LoadXmlDocument(dtm_.GetLayout()) : nullptr;
    // Without a layout the tree keeps the marks it has.
    if (layout) controller_.GetNavigationArea().SetDataStatus(layout->selectNodes(u"//Entry"));
    controller_.RefreshViewState();
}

bool CEditModelBase::OnViewChanging(CViewChangingEvent& event) {
    if (isReloading_) return true;
    event.allow = false;  // also when a question can't be asked, or its answer not be followed
    // Has to come before the view is judged, so that an entry committed here counts in MayLeave.
    controller_.CommitInput();
    const IApplicationView* const view = controller_.GetActiveView();
    event.allow = !view || MayLeave(*view);
    return true;
}

bool CEditModelBase::MayLeave(const IApplicationView& view) {
    if (AreChangesGivenUp()) return true;
    const bool isInvalid = view.HasInvalidControls();
    const bool isModified = view.HasModifiedValidControls() && MayDiscard();
    // Valid edits alone don't hold the user back when nobody can be asked or a transfer is
    // running; they go on waiting in the DTM. Invalid entries do: without somebody to ask, the
    // answer is Cancel, Settle returns false and the view stays.
    if (!isInvalid && (!isModified || !dtm_.CanAsk() || isApplying_)) return true;
    if (!Settle(AskAboutChanges(isInvalid, isModified, DefaultButton::No))) return false;
    EnableOkAndApply(false);
    controller_.RemoveOtherViews(-1);  // all marks are outdated; a view is built again when it is chosen
    return true;
}

// A button that wasn't offered is no answer: some frames know only OK.
MessageResult CEditModelBase::AskAboutChanges(bool areInvalid, bool areModified,
                                              DefaultButton defaultButton) {
    using enum MessageResult;
    const std::u16string title = GetText(u"CUSTOM_MSGBOX_TITLE");
    if (!areInvalid) {
        const MessageResult answer = dtm_.Ask(title, GetText(u"CUSTOM_VIEW_CHANGE_MESSAGE"),
                                              MessageButtons::YesNoCancel, defaultButton, No);
        return answer == Yes || answer == No || answer == Cancel ? answer : NoButton;
    }
    const std::u16string text =
        GetText(areModified ? u"CUSTOM_VIEW_CHANGE_WITH_INVALID_PARAMETER_MESSAGE"
                            : u"CUSTOM_VIEW_CHANGE_WITH_INVALID_PARAMETER_MESSAGE_ONLY");
    const MessageResult answer =
        dtm_.Ask(title, text, MessageButtons::OkCancel, DefaultButton::Cancel, Cancel);
    // Invalid entries can't be applied, so OK means giving the changes up: it becomes No, which
    // Settle turns into a discard.
    return answer == Ok ? No : answer == Cancel ? Cancel : NoButton;
}

// Yes settles the matter only if applying worked. No settles it even where MayDiscard forbids the
// discard; the edits then stay in the DTM. Cancel and NoButton change nothing.
bool CEditModelBase::Settle(MessageResult answer) {
    if (answer == MessageResult::Yes) return ApplyChanges();
    if (answer == MessageResult::No && MayDiscard()) DiscardChanges();
    return answer == MessageResult::No;
}
