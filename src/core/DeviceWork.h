// What the DTM does with its device, on its worker: the values that a user interface shows and changes
// online, and printing. The frame and the user interfaces hear of it.
//
// It knows which device has been accepted, on which connection. No setting goes to a device whose identity
// hasn't been accepted since the connection was made.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CDTMBaseImpl;
class CHartAccessSynchron;
class COnlineEdits;
class CPrimitiveParameter;
class CRequestQueue;
class CTransferRemarks;
class IDeviceModel;
class IVirtualMemory;
class Location;
enum class MemoryKind;

class CDeviceWork {
  public:
    CDeviceWork(CDTMBaseImpl& frame, IDeviceModel& model, CHartAccessSynchron& access,
                const CRequestQueue& queue, COnlineEdits& edits)
        : frame_(frame), model_(model), access_(access), queue_(queue), edits_(edits) {}

    // For a transfer, before the exchange. False: the identification service knows why; nobody has been told.
    bool CheckActuator();
    // And after it.
    void AlignOnlineValues(bool isWholeDataSet);
    void ForgetWhatWasSent();  // by a download that has failed

    // For the online user interface; without communication they do nothing.
    void ReadAllOnline();
    void ReadParameter(int32_t id);
    void ReadSilently(int32_t id);  // only from a device that is connected; nobody hears why it failed
    void WriteParameter(int32_t id);
    void ExecuteCommand(std::u16string_view command);  // a CommandIdentifier document
    void ExecutePreEditAction(MemoryKind memoryKind, std::u16string_view listOfControls);
    void ExecutePostEditAction(MemoryKind memoryKind, int32_t parameterId);

    // Writes the edits that the user has applied. Those that don't reach their actuator stay edits, until
    // another one answers.
    void ApplyModifedOnlineParameters();

    std::u16string Print(std::u16string_view functionCall);
    void CloseConnection();

    // Whose identity was accepted, and what the online values say, holds for one connection.
    void ForgetDevice();
    void OnConnectionEnded();      // as that, but a refused device stays refused
    bool IsIdentityCheckNeeded();  // a refusal counts as told then

  private:
    enum class Identity { Unknown, Accepted, Refused };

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
    void TakeTransferredValues(bool isWholeDataSet);
    // What was entered for another one is given up then, and returned for the user to read.
    [[nodiscard]] std::u16string OnActuatorKnown(uint32_t serialNumber);
    void TellGivenUp(const std::u16string& edits);
    void ForgetFormerActuator();
    void WriteAppliedEdits();
    bool WriteAppliedEdit(CPrimitiveParameter& edit, CTransferRemarks& remarks);  // false: it stays one
    void StayKnown(const std::vector<CPrimitiveParameter*>& values);
    bool HasUserLeft() const;  // the online settings
    void TellRemarks(const CTransferRemarks& remarks, bool areAllWritten);
    IVirtualMemory& OnlineMemory() const;

    CDTMBaseImpl& frame_;
    IDeviceModel& model_;
    CHartAccessSynchron& access_;
    const CRequestQueue& queue_;
    COnlineEdits& edits_;
    std::optional<uint32_t> actuator_;  // the last one that was there, by its serial number
    std::atomic<Identity> identity_ = Identity::Unknown;
    std::atomic<uint32_t> acceptedConnection_ = 0;
    // Reading all online values failed on it. Until somebody asks for them all again, each is read by itself.
    uint32_t incompleteConnection_ = 0;
};
