/*
 * Runs the user interface for a DTM's stored data set. Notifications arrive in InternalUpdateUI:
 * methods_ gets them first, and what it leaves reloads or refreshes the views. While
 * isTransferring_ is set, editing and commands are off, and reloads for changed values wait until
 * the transfer ends. The user's commands go through HandleAction, which applies or discards the
 * entries and asks for closing; CanClose decides whether the window may go and asks the user about
 * changes.
 */
#include "offlineui/EditModel.h"

#include <algorithm>

#include "foundation/Guards.h"
#include "ui/XmlHelpers.h"

namespace offlineui {

namespace {

constexpr int32_t kFewestStaleViews = 7;

}  // namespace

CEditModel::CEditModel(CUIController& controller, CDtmServices& dtm)
    : CEditModelBase(controller, dtm, kFewestStaleViews) {
    // A running method may keep notifications to itself; isOutdated tells that a reload was missed
    // meanwhile, and it is made up for here.
    methods_.onEnded = [this](bool isOutdated) {
        if (isOutdated) ReloadUserInterface();
        controller_.RefreshViewState();
    };
}

void CEditModel::Start() {
    controller_.GetNavigationArea().ShowStates(CNavigationArea::StateSource::Views);
    SetupAreas(GetEditSource());
    if (dtm_.HasParameterAccess()) controller_.SetLayout(dtm_.GetLayout());
    controller_.RefreshViewState();
}

EditSource CEditModel::GetEditSource() const {
    return controller_.IsDataSetLocked() ? EditSource::DataSet : EditSource::DataSetLocked;
}

// Kinds that break out of the switch end with a refresh of the view state; those that return have
// changed nothing here.
void CEditModel::InternalUpdateUI(ControlNotification kind, const std::u16string& data) {
    if (methods_.OnNotification(kind, data)) return;
    switch (kind) {
        case ControlNotification::DTMInfo:
            if (SelectNodeValue(LoadXmlDocument(data), u"/DTMInfo/@languageChanged") != u"1") return;
            SetupAreas(GetEditSource());
            ReloadUserInterface();
            break;
        case ControlNotification::PageChanged:
        case ControlNotification::ValueChanged:
            // During a transfer one reload at its end stands for all these changes.
            if (!isTransferring_) ReloadUserInterface();
            break;
        case ControlNotification::NavigationChanged:
            break;
        case ControlNotification::DownloadStarted:
        case ControlNotification::UploadStarted:
            // Set before the views are refreshed, since IsEditable depends on it.
            isTransferring_ = true;
            controller_.RefreshAllViews();
            break;
        case ControlNotification::DownloadEnded:
        case ControlNotification::UploadEnded:
            isTransferring_ = false;
            controller_.RefreshAllViews();
            ReloadUserInterface();
            break;
        default:
            return;
    }
    controller_.RefreshViewState();
}

// The argument goes unused: the values come from the data set, so there is nothing to request from
// an actuator.
void CEditModel::RefreshActiveView(bool) {
    RefreshView(controller_.GetActiveView());
}

// The tree marks the page before, too, and the entry may have changed what that one shows.
void CEditModel::OnValueSet(const CValueEvent&) {
    if (viewHistory_.size() > 1) RefreshView(controller_.GetView(viewHistory_[1]));
}

void CEditModel::RefreshView(const IApplicationView* view) {
    // Null is let through, as there may be no such view.
    if (view && dtm_.HasParameterAccess())
        controller_.SetViewControlData(view->GetViewId(), dtm_.GetViewData(view->BuildControlList()));
}

// ---- commands

bool CEditModel::IsEditable() const {
    return CEditModelBase::IsEditable() && !isTransferring_;
}

bool CEditModel::IsModified() const {
    // An entry can be marked in the tree or still be known to its view alone; either counts.
    const auto& views = controller_.GetViews();
    return controller_.GetNavigationArea().GetHighestRootState() == ControlState::Modified ||
           std::ranges::any_of(views,
                               [](const auto& view) { return view.second->HasModifiedValidControls(); });
}

void CEditModel::EnableCommands(bool enable) {
    controller_.GetActionArea().EnableAll(enable);
    controller_.GetToolbarArea().EnableButton(Commands::ShowTree, enable);
    controller_.GetToolbarArea().EnableButton(Commands::Print, enable);
}

void CEditModel::OnViewSelected() {
    CEditModelBase::OnViewSelected();
    if (methods_.IsMethodRunning()) return;
    // EnableCommands switches the whole action area, so EnableOkAndApply has to follow it, to take
    // OK and Apply back where nothing is modified. During a transfer they stay off.
    EnableCommands(!isTransferring_);
    if (!isTransferring_)
        EnableOkAndApply(controller_.GetNavigationArea().GetHighestRootState() == ControlState::Modified);
}

bool CEditModel::ApplyChanges() {
    // The refreshes run after a failure, too, so that page and tree show how things stand after
    // the attempt.
    const bool isApplied = CEditModelBase::ApplyChanges();
    RefreshActiveView();
    RefreshMarks();
    return isApplied;
}

// Cancel discards and asks for closing, OK asks for it if ApplyChanges succeeded, and Apply leaves
// the window open either way. While a method runs, OK and Apply end with a message instead.
bool CEditModel::HandleAction(const CActionEvent& event) {
    if (event.actionId == Commands::Cancel) {
        if (hasOwnChanges_) DiscardChanges();
    } else if (methods_.IsMethodRunning()) {
        dtm_.ShowMessage(MessageType::Information, GetText(u"OFFLINEUI_MSGBOX_TITLE"),
                         GetText(event.actionId == Commands::Ok ? u"OFFLINEUI_CANNOT_APPLY_CLOSE_UI"
                                                                : u"OFFLINEUI_CANNOT_APPLY_DATA"));
        return true;
    } else {
        if (!ApplyChanges() || event.actionId == Commands::Apply) return true;
    }
    RequestClose();
    return true;
}

// The order matters: a running method refuses even a confirmed closing, invalid entries are left
// to MayLeave, and the question about changes comes last.
bool CEditModel::CanClose() {
    if (methods_.IsMethodRunning()) {
        dtm_.ShowMessage(MessageType::Information, GetText(u"OFFLINEUI_MSGBOX_TITLE"),
                         GetText(u"OFFLINEUI_CANNOT_CLOSE_UI"));
        return false;
    }
    if (isClosingConfirmed_) return true;
    const IApplicationView* const view = controller_.GetActiveView();
    if (view && view->HasInvalidControls()) return MayLeave(*view);
    if (!hasOwnChanges_) return true;
    // Changes given up for a transfer, or none that are still marked, count as a No without a box,
    // and are discarded below. Settle decides about the other answers.
    const MessageResult answer = IsModified() && !AreChangesGivenUp()
                                     ? AskAboutChanges(false, true, DefaultButton::No)
                                     : MessageResult::No;
    if (answer != MessageResult::No) return Settle(answer);
    // Also what was given up for a transfer: nobody would count it as his when it came back.
    LogErrors({}, u"CEditModel::CanClose", [&] { DiscardChanges(); });
    return true;
}

}  // namespace offlineui
