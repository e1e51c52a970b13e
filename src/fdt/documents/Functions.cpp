/*
 * Decides whether a function of the DTM can be started now and which label it shows, and has the
 * frame open the control behind an ActiveX function.
 */
#include "fdt/documents/Functions.h"

#include "fdt/dtm/DTMStateMachine.h"
#include "fdt/dtm/FunctionControls.h"
#include "foundation/DTMNotification.h"
#include "foundation/LanguageSupport.h"

bool CFunctionBase::IsEnabled(OperationPhase) const {
    if (availability_ == Availability::Always) return true;
    // Online wants a communication state, Offline any other one. Both read the status, so
    // SetDTMStatus has to come before the first question.
    return CDTMStateMachine::IsCommunicationState(status_->GetState()) ==
           (availability_ == Availability::Online);
}

std::u16string CFunctionBase::GetLabel() const {
    return GetLanguageSupport()->HasText(labelKey_) ? GetLanguageText(labelKey_) : labelKey_;
}

bool CFunctionActiveX::IsEnabled(OperationPhase phase) const {
    return CFunctionBase::IsEnabled(phase) && !controls_->IsControlRegistered(progId_, GetId());
}

void CFunctionActiveX::Execute(std::u16string_view invokeId, IDTMNotification* notification) {
    const bool opened = controls_->OpenActiveXRequest(*this);
    if (notification) notification->SignalFunctionFinished(invokeId, opened);
}
