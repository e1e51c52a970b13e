// How the DTM gets its communication, and how it lets go of that and of itself. The frame may ask at the
// worst of moments: with a silent device, in the middle of a transfer, with a method's page open.
#include "core/DTMCore.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/ProgressTicker.h"

namespace {

constexpr uint32_t kBetweenCancels = 100;  // milliseconds

}  // namespace

bool CDTMCore::OnSetCommunication() {
    if (isClosing_) return false;
    work_.ForgetDevice();
    provider_.Initialize(&Frame(), &Frame());
    provider_.GetResponseBuffer()->SetDispatchMessageOnWait(settings_.dispatchMessagesOnWait);
    access_.SetProvider(&provider_);
    access_.SetConnectionParameters(GetDeviceTag(), address_.GetSlaveAddress(), u"");
    ResetReadOptimizer();
    queue_.Start();
    return true;
}

// Only its user can end it well, but not while it waits for an answer that doesn't come.
bool CDTMCore::IsHeldByMethod() {
    const IOperations* const operations = model_.GetOperations();
    if (!operations || !operations->IsMethodRunning() || operations->CanClose()) return false;
    if (access_.GetSilence() >= kLongestSilence) return false;
    Frame().SignalError(GetLanguageText(u"METHOD_CANNOT_CANCEL"));
    return true;
}

// Ends the worker, whatever it is doing. What waits is given up; the connection is closed, by the device if
// it answers in time.
void CDTMCore::EndWork() {
    queue_.Shut();
    Threading::CEvent closed(true, false);
    const auto close = [this] {
        if (provider_.IsConnected()) work_.CloseConnection();
    };
    queue_.PushLast(std::make_unique<CommandRequest>(close, [&](bool) { closed.Set(); }));
    const uint32_t start = clock_.GetTickCount();
    do {
        PumpMessages();  // the frame's windows go on living
        // Again and again: a method may just be starting.
        IOperations* const operations = model_.GetOperations();
        if (operations && operations->IsMethodRunning()) operations->CancelMethod();
        // Sends away whoever waits for the device, and whoever comes later.
        if (clock_.GetTickCount() - start >= kLongestSilence) provider_.Uninitialize();
    } while (clock_.Wait({&closed.GetHandle(), 1}, kBetweenCancels) == WAIT_TIMEOUT);
    provider_.Uninitialize();
    queue_.Stop();
}

bool CDTMCore::OnPrepareToReleaseCommunication(bool& completesLater) {
    if (release_ == ReleaseState::Ready) return true;
    completesLater = true;
    if (release_ == ReleaseState::UnderWay) return true;
    if (IsHeldByMethod()) return false;
    release_ = ReleaseState::UnderWay;
    queue_.Shut();
    // The thread keeps the DTM, whose last reference may only go on this one.
    auto self = std::make_shared<com::PassedInterface>();
    CheckHresult(self->Put(static_cast<IDTMCore*>(this), IUnknown::iid));
    const HANDLE thread = CreateThread([this, self]() mutable {
        CoInitialize();
        ReleaseCommunicationLater();
        self.reset();
        CoUninitialize();
        return 0u;
    });
    if (thread) return true;
    release_ = ReleaseState::None;
    queue_.Open();
    return false;
}

void CDTMCore::ReleaseCommunicationLater() {
    LogErrors(GetDeviceTag(), u"CDTMCore::ReleaseCommunicationLater", [&] {
        const std::unique_ptr<CProgressTicker> progress = CProgressTicker::Create();
        progress->Start(&Frame(), nullptr, true);
        progress->RunProgress(500, 10, GetLanguageText(u"DTMCOREIMPL_SHUTDOWN_THREAD"));
        EndWork();
        progress->StopProgress(true);
        progress->Stop();
    });
    release_ = ReleaseState::Ready;
    Frame().SignalPreparedToReleaseCommunication();
}

bool CDTMCore::OnReleaseCommunication() {
    if (release_ == ReleaseState::UnderWay) return false;
    if (release_ == ReleaseState::None) provider_.Uninitialize();  // the frame didn't ask us to prepare
    release_ = ReleaseState::None;
    queue_.Open();
    return true;
}

bool CDTMCore::OnPrepareToRelease() {
    // Inside a call of the worker its end would never come.
    if (Frame().GetWorkingThreads().IsCalledBack() || IsHeldByMethod()) return false;
    if (isClosing_.exchange(true)) return false;  // asked again while the first one serves messages
    EndWork();
    // Nobody applies them any more, and the DTM isn't saved under a name that its device doesn't have.
    if (model_.GetUIService()) DiscardModifiedParameters(MemoryKind::Online);
    return true;
}
