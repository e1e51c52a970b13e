// Executes the commands of a HART device: request from the parameters, one exchange, reply into the
// parameters. A busy device is asked again, and what its response code says reaches the user.
#pragma once

#include <atomic>

#include "DeviceModel/hart/CommunicationService.h"
#include "foundation/Threading.h"
#include "platform/threads/Clock.h"

class CHartAccessSynchron;
class CPrimitiveParameter;
class IDTMStatus;

class CHARTCommunicationService : public CCommunicationService,
                                  public IHARTCommunication,
                                  public Threading::ILockable {
  public:
    CHARTCommunicationService(IParameters& parameters, ICommonServices& services,
                              IDTMNotification* notification, IContainerServices* containerServices,
                              IControlNotifications* uiManager, const Clock& clock = SystemClock());

    // Takes the access to the device from a `CHartBaseLibraryInterfaces`. Without it nothing is ever sent,
    // and every command counts as done.
    void SetBaseLibraryInterfaces(const CBaseLibraryInterfaces& interfaces) override;

    CDataExchangeStatus ExecuteCommand(const CCommandIdentifier& identifier) override;
    std::u16string ExecuteCommandUnchecked(const CCommandIdentifier& identifier,
                                           CDataExchangeStatus& status) override;
    void SetResponseCodeHandlingSuppressed(bool suppressed) override {
        isResponseCodeHandlingSuppressed_ = suppressed;
    }
    void SetCommand48Supported(bool supported) override { isCommand48Supported_ = supported; }
    bool IsCommand48Supported() const override { return isCommand48Supported_; }

    bool WriteParameter(int32_t parameterId, bool readBackDependents) override;
    void ExecuteReadCommand(const CCommandIdentifier& identifier) override;
    bool ExecuteWriteCommand(const CCommandIdentifier& identifier) override;
    CCommandIdentifier GetCommandIdentifierForParameterRead(int32_t parameterId) override;
    CCommandIdentifier GetCommandIdentifierForParameterWrite(int32_t parameterId) override;
    bool HandleCommunicationRequest(const CCommunicationRequest& request) override;
    void ForgetDeviceStatus();  // it hasn't answered, to whomever

    // No reply is stored while it is held: who plans a read, queues it and records that does so in one step.
    void Lock() override { lock_.Lock(); }
    void Unlock() override { lock_.Unlock(); }

  private:
    class CommunicatingScope;

    void PrepareWrite(int32_t parameterId, const CCommandIdentifier& identifier) override;

    std::u16string BuildRequest(const CCommandIdentifier& identifier);
    std::u16string Exchange(const CCommandIdentifier& identifier, std::u16string_view request,
                            uint32_t accessWait, CDataExchangeStatus& status);
    CDataExchangeStatus ExecuteOnce(const CCommandIdentifier& identifier);
    void CheckAndStoreReply(const CCommandIdentifier& identifier, CDataExchangeStatus& status,
                            std::u16string_view reply);
    void StoreReply(const CCommandIdentifier& identifier, std::u16string_view reply);
    void StoreDeviceStatus(uint8_t deviceStatus);
    void SignalNothingReceived(const CCommandIdentifier& identifier);

    CDataExchangeStatus HandleBusy(CDataExchangeStatus status, const CCommandIdentifier& identifier);
    void AnalyseDataExchangeStatus(const CDataExchangeStatus& status, const CCommandIdentifier& identifier);
    void AnalyseResponseCode(uint8_t code, const CCommandIdentifier& identifier);
    const CHARTResponseCode* FindResponseCode(const CCommandIdentifier& identifier, uint8_t code) const;

    const CTransaction& GetTransaction(const CCommandIdentifier& identifier, const Location& caller) const;
    // What became of a command that somebody waits for. Whatever they say no to has been told to the user.
    bool IsAnswered(const CDataExchangeStatus& status, const CCommandIdentifier& identifier);
    bool IsCarriedOut(const CDataExchangeStatus& status, const CCommandIdentifier& identifier);
    void RequireAnswer(const CDataExchangeStatus& status, const CCommandIdentifier& identifier,
                       const Location& caller);

    std::vector<CPrimitiveParameter*> FindValues(const CCommandIdentifier& identifier) const;  // it carries
    bool IsQuestion(const CCommandIdentifier& identifier) const;
    std::u16string DescribeValues(const CCommandIdentifier& identifier) const;
    std::u16string DescribeBusy(const CCommandIdentifier& identifier) const;
    void TellAnswer(const CCommandIdentifier& identifier, ResponseType type, std::u16string_view answer);

    CCommandIdentifier SelectCommand(int32_t parameterId, bool write, const Location& caller);
    void ApplyRequestParameterPreset(const CCommandIdentifier& identifier);
    void SetParameterValue(const CCommandIdentifier::Preset& preset);

    const Clock& clock_;
    CHartAccessSynchron* hartAccess_ = nullptr;
    IDTMStatus* dtmStatus_ = nullptr;
    std::atomic<bool> isResponseCodeHandlingSuppressed_ = false;
    std::atomic<bool> isCommand48Supported_ = true;
    // Held while a request is built and while a reply is stored. That tells the DTM about new values, which
    // may call the frame; the frame's thread may be waiting for this lock, so its wait serves calls.
    Threading::CLogicalThreadLock lock_;
};
