/*
 * Takes a transfer from the request, through a queued command, to its end. A request builds a
 * shared Transfer, lists it in transfers_, closes the data set to edits and queues a command whose
 * two callbacks lead to Perform and End. Perform locks the data set and runs the exchange that the
 * Direction names; End takes back what was begun and spreads the result. The steps are written
 * once, and the two constant Direction tables hold what differs between upload and download. The
 * Transfer carries stop request, lock and result between the callbacks.
 */
#include "core/Transfers.h"

#include <algorithm>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>

#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/methods/Operations.h"
#include "DeviceModel/services/ITransferService.h"
#include "core/DeviceWork.h"
#include "core/OfflineEdits.h"
#include "core/RequestQueue.h"
#include "fdt/dtm/DTMBaseImpl.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

struct CTransfers::Direction {
    ControlNotification started, ended;
    std::u16string_view failed;  // what the user interfaces are told
    std::u16string_view lockRefusedKey;
    std::u16string_view failedKey;
    std::u16string_view progressKey;
    void (CTransfers::*exchange)(Transfer& transfer);
    void (CDTMBaseImpl::*tellFrame)(std::u16string_view invokeId, bool success);

    static const Direction upload;
    static const Direction download;
};

constexpr CTransfers::Direction CTransfers::Direction::upload = {
    ControlNotification::UploadStarted,
    ControlNotification::UploadEnded,
    u"Failed",
    u"LOCKING_DATASET_FAILED_UPLOAD_PARAMETERS_NOT_PERFORMED",
    u"UPLOAD_SERVICE_FAILED",
    u"UPLOAD_SERVICE_PROGRESS",
    &CTransfers::Upload,
    &CDTMBaseImpl::SignalUploadFinished};
constexpr CTransfers::Direction CTransfers::Direction::download = {
    ControlNotification::DownloadStarted,
    ControlNotification::DownloadEnded,
    u"Error",
    u"LOCKING_DATASET_FAILED_DOWNLOAD_PARAMETERS_NOT_PERFORMED",
    u"DOWNLOAD_SERVICE_FAILED",
    u"DOWNLOAD_SERVICE_PROGRESS",
    &CTransfers::Download,
    &CDTMBaseImpl::SignalDownloadFinished};

// Owned jointly by the list and both callbacks of the command, so it lives until the last of them
// lets go.
struct CTransfers::Transfer {
    // False both when Perform was never reached, which leaves the optional empty, and when the
    // data set refused the lock.
    bool HasRun() const { return lock && *lock; }
    // Success outweighs a stop: a transfer that was completed although somebody cancelled it ends
    // like any other.
    bool IsCancelled() const { return stop.stop_requested() && !hasSucceeded; }

    const Direction& direction;
    const std::u16string invokeId;
    std::stop_source stop{};
    std::optional<CDataSetLock> lock{};
    bool hasSucceeded = false;
};

bool CTransfers::RequestUpload(std::u16string_view invokeId) {
    // Asked first, so that a refusal leaves nothing to take back: no listed transfer, no
    // notification, no closed data set.
    return model_.GetUploadService()->HandleUnappliedData() && Request(Direction::upload, invokeId);
}

bool CTransfers::RequestDownload(std::u16string_view invokeId) {
    return model_.GetDownloadService()->HandleUnappliedData() && Request(Direction::download, invokeId);
}

// From the beginning on the end of the request opens the data set again, whatever is raised here.
bool CTransfers::Request(const Direction& direction, std::u16string_view invokeId) {
    const auto transfer = std::make_shared<Transfer>(direction, std::u16string(invokeId));
    auto request =
        std::make_unique<CommandRequest>([this, transfer] { Perform(*transfer); },
                                         [this, transfer](bool wasTaken) { End(transfer, wasTaken); },
                                         CommandRequest::Kind::Transfer, invokeId);
    {
        // Listed before the queue gets the request, so that Cancel and AreThereAny know of it from
        // the start.
        const std::scoped_lock hold(lock_);
        transfers_.push_back(transfer);
    }
    edits_.BeginTransfer();
    frame_.GetUIManager().NotifyAllControls(direction.started, u"");
    queue_.Start();
    if (!queue_.PushFront(std::move(request))) return false;
    if (model_.GetOperations()->IsMethodRunning())
        frame_.SignalError(GetLanguageText(u"TRANSFER_WAITS_FOR_METHOD"));
    return true;
}

// One that waits ends at once, and the one in hand as soon as the actuator has answered.
void CTransfers::Cancel(std::u16string_view invokeId) {
    {
        const std::scoped_lock hold(lock_);  // the end of one that isn't there any more is being told
        for (const std::shared_ptr<Transfer>& transfer : transfers_)
            if (transfer->invokeId == invokeId) transfer->stop.request_stop();
    }
    // Outside the lock, because taking a request out may lead straight to End, whose Remove locks
    // lock_ again, and a std::mutex can't be locked twice by one thread. The stop was set before,
    // so End finds the transfer cancelled.
    queue_.Remove(CommandRequest::Kind::Transfer, invokeId);
}

bool CTransfers::AreThereAny() {
    const std::scoped_lock hold(lock_);
    return !transfers_.empty();
}

bool CTransfers::Remove(const std::shared_ptr<Transfer>& transfer) {
    const std::scoped_lock hold(lock_);
    return std::erase(transfers_, transfer) > 0;
}

void CTransfers::Perform(Transfer& transfer) {
    const Direction& direction = transfer.direction;
    // Kept in the Transfer and not in a local, because the data set has to stay locked beyond this
    // method, until End has told everybody.
    transfer.lock.emplace(frame_.GetPersistenceManager());
    if (!transfer.HasRun()) return frame_.SignalError(GetLanguageText(direction.lockRefusedKey));
    frame_.SignalProgress(GetLanguageText(direction.progressKey), 0, true);
    const bool isActuatorThere = device_.CheckActuator();
    // Looked at before the result of the check, so that whoever cancelled meanwhile gets no
    // message about the device.
    if (transfer.IsCancelled()) return;
    if (!isActuatorThere)
        return frame_.SignalError(GetLanguageText(u"ERROR_CONNECTED_DEVICE") + u" " +
                                  model_.GetIdentificationService()->GetErrorText());
    const bool hasRun = LogErrors(frame_.GetDeviceTag(), u"CTransfers::Perform",
                                  [&] { (this->*direction.exchange)(transfer); });
    // Reported here is only an exchange that raised before it succeeded. One that just returned
    // false is told by End, and an error while the values are aligned leaves the transfer a
    // success.
    if (!hasRun && !transfer.hasSucceeded) frame_.SignalError(GetLanguageText(direction.failedKey));
}

void CTransfers::Upload(Transfer& transfer) {
    transfer.hasSucceeded = model_.GetUploadService()->PerformUploadFromDevice(transfer.stop.get_token());
    if (transfer.hasSucceeded) device_.AlignOnlineValues(true);
}

void CTransfers::Download(Transfer& transfer) {
    transfer.hasSucceeded = model_.GetDownloadService()->PerformDownloadToDevice(transfer.stop.get_token());
    if (transfer.hasSucceeded)
        device_.AlignOnlineValues(false);
    else
        device_.ForgetWhatWasSent();
}

void CTransfers::End(const std::shared_ptr<Transfer>& ending, bool wasTaken) {
    Transfer& transfer = *ending;
    const Direction& direction = transfer.direction;
    const auto hideProgress = [&] {
        if (transfer.HasRun()) frame_.SignalProgress(GetLanguageText(direction.progressKey), 100, false);
    };
    // Normally the progress goes before the data set opens again, for a cancelled transfer after
    // it. A stop that arrives between the two checks hides it twice.
    if (!transfer.IsCancelled()) hideProgress();
    if (Remove(ending)) edits_.EndTransfer(transfer.hasSucceeded);
    // Asked again after Remove: Cancel can't find the transfer in the list any more, so this
    // answer holds to the end.
    const bool isCancelled = transfer.IsCancelled();
    if (isCancelled) hideProgress();  // the only sign of the end that the frame gets

    if (transfer.HasRun()) onEnd_(transfer.hasSucceeded);
    bool isPublished = transfer.hasSucceeded;
    if (wasTaken && !isCancelled) {
        const auto tellFrame = [&](bool success) {
            (frame_.*direction.tellFrame)(transfer.invokeId, success);
        };
        // A data set that couldn't be published is none that the frame has.
        isPublished =
            isPublished && LogErrors(frame_.GetDeviceTag(), u"CTransfers::End", [&] { tellFrame(true); });
        // Reached with false also after a success whose publishing raised. The user interfaces
        // then hear the direction's word for failure, "Failed" for an upload and "Error" for a
        // download.
        if (!isPublished) tellFrame(false);
    }
    frame_.GetUIManager().NotifyAllControls(direction.ended, isCancelled   ? u"Canceled"
                                                             : isPublished ? u"Success"
                                                                           : direction.failed);
    // Last, so that the data set stays locked while the others are told. The callbacks may keep
    // the Transfer alive longer, so its destructor would come too late.
    transfer.lock.reset();
}
