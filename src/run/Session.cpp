/*
 * Puts the provider, the HART access and the device model together for one frame, and runs the
 * work with the device as jobs on one worker. Upload, Download and Disconnect give a closure to
 * Do, which queues it through Start and pumps messages until Handle has set the job's event.
 * Results come back in locals that the closure holds by reference, so the caller must not leave
 * before the job has ended.
 */
#include "run/Session.h"

#include "foundation/Guards.h"

namespace {

constexpr char16_t kInvokeId[] = u"transfer";  // there is only one at a time

}  // namespace

Session::Session(CConsoleFrame& frame, uint8_t pollingAddress, const Clock& clock) : model_(clock) {
    provider_.Initialize(&frame, &frame);
    access_.SetProvider(&provider_);
    access_.SetConnectionParameters(frame.GetDeviceTag(), pollingAddress, u"");

    auto interfaces = std::make_unique<CHartBaseLibraryInterfaces>();
    interfaces->dtmBase = &frame;
    interfaces->uiManager = &frame;
    interfaces->containerServices = &frame;
    interfaces->dtmStatus = &frame;
    interfaces->persistenceManager = &frame;
    interfaces->hartAccess = &access_;
    model_.InitializeForDTM(std::move(interfaces), {});
    worker_.Start(this, &Session::Handle);
}

Session::~Session() {
    // The provider ends first, so that a job that still waits for the device comes to its end;
    // otherwise Stop could wait for it.
    provider_.Uninitialize();
    worker_.Stop(true);
}

bool Session::Upload() {
    IUploadService& upload = *model_.GetUploadService();
    // Asked on the caller's thread before a job is queued; false ends the upload with the device
    // untouched.
    if (!upload.HandleUnappliedData()) return false;
    upload.SetInvokeId(kInvokeId);
    bool succeeded = false, aborted;
    Do([&] { succeeded = upload.PerformUploadFromDevice(kInvokeId, aborted); });
    return succeeded;
}

bool Session::Download() {
    IDownloadService& download = *model_.GetDownloadService();
    if (!download.HandleUnappliedData()) return false;
    download.SetInvokeId(kInvokeId);
    bool succeeded = false, aborted;
    Do([&] { succeeded = download.PerformDownloadToDevice(kInvokeId, aborted); });
    return succeeded;
}

void Session::Disconnect() {
    Do([this] {
        if (!access_.IsConnected()) return;
        // If the orderly way raises an error, that is logged and the connection is aborted
        // instead.
        if (!LogErrors(u"", u"Session::Disconnect", [this] { access_.Disconnect(); })) access_.Abort();
    });
}

HANDLE Session::Start(std::function<void()> work) {
    const HANDLE done = CreateEvent(true, false);
    worker_.PushBack(std::make_unique<Job>(std::move(work), done));
    return done;
}

void Session::Do(std::function<void()> work) {
    // A plain wait would block what the job needs from this thread, which serves the frame and the
    // user meanwhile.
    WaitForSingleObjectPumpingMessages(Start(std::move(work)), INFINITE);
}

void Session::Handle(Job* job) {
    const auto start = std::chrono::steady_clock::now();
    LogErrors(u"", u"Session::Handle", job->work);
    workingTime_ = workingTime_.load() + (std::chrono::steady_clock::now() - start);
    // Comes last, after errors are logged and the time is counted. An exception that got past
    // LogErrors would leave Do waiting forever.
    SetEvent(job->done);
}
