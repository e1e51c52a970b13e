// What the DTM does with its device, on its worker: transfers, the values that a user interface shows and
// changes online, and printing. The frame and the user interfaces hear of it.
//
// No setting goes to a device whose identity hasn't been accepted since the connection was made, and no entry
// to another one than it was made for.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/BinaryBuffer.h"

class CDTMBaseImpl;
class CHartAccessSynchron;
class CPrimitiveParameter;
class CRequestQueue;
class CTransferRemarks;
class IDeviceModel;
class IDownloadService;
class ITransferService;
class IVirtualMemory;
class Location;
enum class MemoryKind;

class CDeviceWork {
  public:
    CDeviceWork(CDTMBaseImpl& frame, IDeviceModel& model, CHartAccessSynchron& access,
                const CRequestQueue& queue)
        : frame_(frame), model_(model), access_(access), queue_(queue) {}

    // From the request of a transfer until its end is told.
    void ExpectTransfer(std::u16string_view invokeId);
    void CancelTransfer(std::u16string_view invokeId);
    void ForgetTransfer(std::u16string_view invokeId);
    bool IsTransferring();

    // The end goes to the frame under the request's invoke id.
    void Upload(std::u16string_view invokeId);
    void Download(std::u16string_view invokeId);
    void TellUploadFailed(std::u16string_view invokeId, bool wasTaken);  // of one that never ran
    void TellDownloadFailed(std::u16string_view invokeId, bool wasTaken);

    // Edits of the data set that a transfer replaces. They are back when none succeeds that was asked for.
    bool SetEditsAside(ITransferService& transfer);  // false: the user wants to keep them
    void EndSettingAside(bool areDropped);
    bool WereEditsReplaced();  // and nobody has asked since

    // For the online user interface; without communication they do nothing.
    void ReadAllOnline();
    void ReadParameter(int32_t id);
    void ReadSilently(int32_t id);  // only from a device that is connected; nobody hears why it failed
    void WriteParameter(int32_t id);
    void ExecuteCommand(std::u16string_view command);  // a CommandIdentifier document
    void ExecutePreEditAction(MemoryKind memoryKind, std::u16string_view listOfControls);
    void ExecutePostEditAction(MemoryKind memoryKind, int32_t parameterId);

    // What the user enters online. Each entry is for the actuator that is there then, or for the first one
    // that answers. Applied edits are written in any case; those that don't reach their actuator stay edits.
    std::u16string EnterOnline(int32_t parameterId, std::u16string_view value);  // returns the error
    void DiscardOnlineEdits();
    void TakeOnlineEdits();               // the user applies them; any thread
    void ApplyModifedOnlineParameters();  // writes those that were taken
    void LeaveOnlineEdits();              // they won't be written

    std::u16string Print(std::u16string_view functionCall);
    void CloseConnection();

    // Whose identity was accepted, and what the online values say, holds for one connection.
    void ForgetDevice();
    void OnConnectionEnded();      // as that, but a refused device stays refused
    bool IsIdentityCheckNeeded();  // a refusal counts as told then

  private:
    enum class Identity { Unknown, Accepted, Refused };
    struct Transfer;

    template <class Perform, class Finished>
    void Run(const Transfer& transfer, std::u16string_view invokeId, const Perform& perform,
             const Finished& finished);
    template <class Finished>
    void TellNeverRan(const Transfer& transfer, std::u16string_view invokeId, bool wasTaken,
                      const Finished& finished);
    void OnTransferred(const Transfer& transfer);
    void AlignOnlineMemory(bool isWholeDataSet);
    void ForgetWhatWasSent(const IDownloadService& download);
    void ForgetRefusal();
    bool CheckDeviceIdentity(bool tellsUser = true);
    void PrepareOnlineAccess();
    void CompareWithDataSet();
    bool IsAccepted() const { return identity_ == Identity::Accepted; }
    bool HasAcceptedDevice();  // still
    template <class Work>
    void DoOnline(const Location& caller, const Work& work);  // with the accepted device
    template <class Action>
    void ExecuteEditAction(const Action& action, std::u16string_view disconnectedKey);
    void OnActuatorKnown(uint32_t serialNumber);
    void ForgetFormerActuator();
    void KeepEntryOverUnknownValue(const CPrimitiveParameter& parameter, const CBinaryBuffer& before);
    std::vector<CPrimitiveParameter*> GetAppliedEdits() const;
    bool IsForAnotherActuator(const CPrimitiveParameter& edit) const;
    void WriteAppliedEdits();
    bool WriteAppliedEdit(CPrimitiveParameter& edit, CTransferRemarks& remarks);  // false: it stays one
    void StayKnown(const std::vector<CPrimitiveParameter*>& values);
    bool HasUserLeft() const;  // the online settings
    void TellRemarks(const CTransferRemarks& remarks, bool areAllWritten);
    IVirtualMemory& OnlineMemory() const;
    IVirtualMemory& DataSet() const;

    CDTMBaseImpl& frame_;
    IDeviceModel& model_;
    CHartAccessSynchron& access_;
    const CRequestQueue& queue_;
    std::atomic<Identity> identity_ = Identity::Unknown;
    std::atomic<uint32_t> acceptedConnection_ = 0;
    // Reading all online values failed on it. Until somebody asks for them all again, each is read by itself.
    uint32_t incompleteConnection_ = 0;

    // In a scope of the values:
    std::optional<uint32_t> actuator_;                       // the serial number of the last one accepted
    std::map<int32_t, std::optional<uint32_t>> enteredFor_;  // parameters and actuators
    std::map<int32_t, std::optional<uint32_t>> appliedFor_;  // of those that wait to be written
    CBinaryBuffer appliedValues_;
    int32_t appliesThatWait_ = 0;    // each takes along what the one before it hasn't written
    std::vector<int32_t> setAside_;  // parameters of the data set
    CBinaryBuffer setAsideValues_;
    bool wereEditsReplaced_ = false;

    std::mutex transfersLock_;
    std::map<std::u16string, bool, std::less<>> transfers_;  // by invoke id; true: it is cancelled
};
