// Moves one parameter at a time between the device and the current parameter memory: decides whether it
// travels, picks the command that carries it and runs the device methods bound to what the command carries.
// Every failure goes to the log, to the frame and to the caller. How a command is executed is left to the
// derived class.
#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "DeviceModel/hart/Command.h"
#include "DeviceModel/hart/CommandAssembler.h"
#include "DeviceModel/hart/CommandSelector.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/hart/ExchangeReport.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "foundation/Exceptions.h"

class CBaseLibraryInterfaces;
class IContainerServices;
class IControlNotifications;
class IDTMNotification;
class IOperations;
class IParameterAction;
class IVirtualMemory;

// Ends an operation early without making an error of it: a device method around the transfer has failed, and
// the log has that already. As it isn't set, guards that hold errors take it for none.
class CQuietEnd : public CBaseException {
  public:
    explicit CQuietEnd(bool transferred) : transferred_(transferred) {}
    bool IsTransferred() const { return transferred_; }  // the device had its command before

  private:
    bool transferred_;
};

class CCommunicationService : public ICommunication, public ICommandBasedCommunication {
  public:
    CCommunicationService(IParameters& parameters, ICommonServices& services, IDTMNotification* notification,
                          IContainerServices* containerServices, IControlNotifications* uiManager);

    void ReadParameter(int32_t parameterId) override;
    bool WriteParameter(int32_t parameterId, bool readBackDependents) override;
    bool HandleCommunicationRequest(const CCommunicationRequest& request) override;
    ICommunicationOptimizer* GetObserver() const override { return observer_.get(); }
    void SetObserver(std::unique_ptr<ICommunicationOptimizer> observer) override;
    CExchangeReport& GetReport() override { return report_; }
    virtual void SetBaseLibraryInterfaces(const CBaseLibraryInterfaces& interfaces) = 0;
    virtual void SetOperations(IOperations* operations) { operations_ = operations; }

    CCommandAssembler* GetCommandAssembler() override { return &assembler_; }
    CCommandSelector* GetCommandSelector() override { return &selector_; }
    CCommandIdentifier GetCommandIdentifierForParameterRead(int32_t parameterId) override;
    CCommandIdentifier GetCommandIdentifierForParameterWrite(int32_t parameterId) override;

  protected:
    // The device methods around a transfer. The first also reads the units of what the reply will bring.
    void ExecutePossiblePreReadActions(const CTransaction& transaction);
    void ExecutePossiblePostReadActions(const CTransaction& transaction);
    void ExecutePossiblePreWriteActions(const CTransaction& transaction);
    void ExecutePossiblePostWriteActions(const CTransaction& transaction);

    // Before the command is sent for the parameter, which shares it with others.
    virtual void PrepareWrite(int32_t /*parameterId*/, const CCommandIdentifier& /*identifier*/) {}

    void SetIsCommunicating(bool communicating);  // tells the controls when it changes; never raises
    [[noreturn]] void SignalSyncronizerCommunicationError(const CBaseException& failure);
    void ForgetWhatWasRead();

    void Log(Severity severity, std::u16string_view message, std::u16string_view detail = {});
    IVirtualMemory& GetCurrentMemory() const;

    IParameters& parameters_;
    ICommonServices& services_;
    IControlNotifications* const uiManager_;
    CExchangeReport report_;
    CCommandSelector selector_;
    CCommandAssembler assembler_;

  private:
    using Items = std::vector<CTransactionItem>;
    using Action = int32_t (IParameterAction::*)() const;  // gives the method's id

    bool IsRead(int32_t parameterId) const;
    bool IsWritten(int32_t parameterId) const;
    void ReadUnitParameters(const Items& items);
    void ReadDependentParameters(int32_t parameterId);
    void ExecuteActions(const Items& items, Action action, bool transferred);
    bool ExecuteItemAction(const CTransactionItem& item, Action action);
    bool ExecuteAction(int32_t parameterId, Action action);
    std::u16string DescribeFailure(int32_t parameterId, std::u16string_view key) const;

    IOperations* operations_ = nullptr;  // null: no device methods run
    std::unique_ptr<ICommunicationOptimizer> observer_;
    std::atomic<bool> isCommunicating_ = false;
    std::atomic<bool> isReadingBackDependents_ = false;
};
