/*
 * Leads the user interface through the DTM's identity check and the reading of its values. The
 * phase goes from Idle, perhaps by way of Expecting, to Running and back: Begin locks the tree and
 * two buttons, End releases them and calls onEnded_. Notifications drive this, while Expect and
 * ExpectNothing cover the time before the first one. Changes reported in between are noted in
 * isOutdated_ and handed to onEnded_.
 */
#include "onlineui/ConsistencyUploaderProxy.h"

#include "foundation/Conversions.h"
#include "ui/Commands.h"

namespace onlineui {

void CConsistencyUploaderProxy::ShowText(std::u16string_view key) {
    controller_.GetStatusArea().SetText(controller_.GetTextResource().GetText(key));
}

void CConsistencyUploaderProxy::Expect() {
    // Checks that have already begun keep their phase and their text.
    if (phase_ != Phase::Idle) return;
    phase_ = Phase::Expecting;
    ShowText(u"ONLINE_CONSISTENCY_LOADING");
}

void CConsistencyUploaderProxy::ExpectNothing() {
    // Running work ends by its own notification, so just an expectation is called off. End leaves
    // the text alone when it gets none, which is why it is cleared here.
    if (phase_ != Phase::Expecting) return;
    controller_.GetStatusArea().SetText({});
    End({});
}

void CConsistencyUploaderProxy::Begin(std::u16string_view textKey) {
    phase_ = Phase::Running;
    controller_.GetToolbarArea().EnableButton(Commands::ShowTree, false);
    controller_.GetToolbarArea().EnableButton(Commands::Print, false);
    controller_.GetNavigationArea().Enable(false);
    CStatusArea& status = controller_.GetStatusArea();
    status.SetProgressRange(100);
    status.SetProgressPos(0);
    status.ShowProgress(true);
    ShowText(textKey);
}

void CConsistencyUploaderProxy::End(std::u16string_view textKey) {
    // Has to come before the callback: the model asks IsIdle there and would hold back its
    // requests otherwise.
    phase_ = Phase::Idle;
    controller_.GetToolbarArea().EnableButton(Commands::ShowTree, true);
    controller_.GetToolbarArea().EnableButton(Commands::Print, true);
    controller_.GetNavigationArea().Enable(true);
    controller_.GetStatusArea().ShowProgress(false);
    if (!textKey.empty()) ShowText(textKey);
    // The flag is reset before the callback runs, so the next run starts without it.
    onEnded_(std::exchange(isOutdated_, false));
}

bool CConsistencyUploaderProxy::OnNotification(ControlNotification kind, const std::u16string& data) {
    switch (kind) {
        case ControlNotification::ConsistencyStarted:
            Begin(u"ONLINE_CONSISTENCY_START");
            return true;
        case ControlNotification::ConsistencyProgress:
            controller_.GetStatusArea().SetProgressPos(CConversions::to_int(data, 10));
            ShowText(u"ONLINE_CONSISTENCY_INPROGRESS");
            return true;
        case ControlNotification::ConsistencyEnded:
            // Without Begin or Expect there is nothing to undo, and End would call onEnded_ for
            // nothing.
            if (IsIdle()) return true;  // all values were there already
            End(data == u"success" ? u"ONLINE_CONSISTENCY_SUCCESS"
                : data == u"error" ? u"ONLINE_CONSISTENCY_FAILURE"
                                   : u"");
            return true;
        case ControlNotification::IdentityCheckStarted:
            isActuatorKnown_ = false;
            Begin(u"ONLINE_CHECKING_IDENTITY_START");
            return true;
        case ControlNotification::IdentityCheckEnded:
            isActuatorKnown_ = true;
            End(data == u"1" ? u"ONLINE_CHECKING_IDENTITY_END" : u"ONLINE_CHECKING_IDENTITY_FAILED");
            return true;
        case ControlNotification::PageChanged:
        case ControlNotification::ValueChanged:
            // Outside Idle the change is noted and kept from the other receivers; one reload at
            // the end stands for all of them. In Idle it is theirs.
            isOutdated_ |= !IsIdle();
            return !IsIdle();
        default:
            return false;
    }
}

}  // namespace onlineui
