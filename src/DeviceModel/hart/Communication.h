// Reading and writing device parameters, and the commands that do it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "DeviceModel/hart/CommandSelector.h"
#include "fdt/HART/DataExchangeStatus.h"

class CCommandAssembler;
class CExchangeReport;
class ICommunicationOptimizer;

struct CCommunicationRequest {
    enum class Kind : int32_t { Read = 0, Write = 1, Command = 2 };

    CCommunicationRequest(Kind requestKind, int32_t id) : kind(requestKind), parameterId(id) {}
    CCommunicationRequest(Kind requestKind, std::u16string_view text) : kind(requestKind), command(text) {}

    Kind kind;
    std::u16string command;  // a `CommandIdentifier` document
    int32_t parameterId = 0;
};

class ICommunication {
  public:
    virtual ~ICommunication() = default;
    virtual void ReadParameter(int32_t parameterId) = 0;
    // False: the device didn't take the value; user or log were told why. A failed transfer raises.
    virtual bool WriteParameter(int32_t parameterId, bool readBackDependents) = 0;
    // False: the device didn't take the value of a write or didn't carry out the command, and user or log
    // were told why; or the request names nothing to do.
    virtual bool HandleCommunicationRequest(const CCommunicationRequest& request) = 0;
    // The optimizer: knows what the present pass has read already. Null: every read is sent.
    virtual ICommunicationOptimizer* GetObserver() const = 0;
    virtual void SetObserver(std::unique_ptr<ICommunicationOptimizer> observer) = 0;
    virtual CExchangeReport& GetReport() = 0;
};

class ICommandBasedCommunication {
  public:
    virtual ~ICommandBasedCommunication() = default;
    virtual CCommandAssembler* GetCommandAssembler() = 0;
    virtual CCommandSelector* GetCommandSelector() = 0;
    virtual void ExecuteReadCommand(const CCommandIdentifier& identifier) = 0;
    // False: the device refused it.
    virtual bool ExecuteWriteCommand(const CCommandIdentifier& identifier) = 0;
    virtual CCommandIdentifier GetCommandIdentifierForParameterRead(int32_t parameterId) = 0;
    virtual CCommandIdentifier GetCommandIdentifierForParameterWrite(int32_t parameterId) = 0;
};

class IHARTCommunication {
  public:
    virtual ~IHARTCommunication() = default;
    // One checked transaction: values stored, status analysed, a busy device asked again. Raises when it
    // fails.
    virtual CDataExchangeStatus ExecuteCommand(const CCommandIdentifier& identifier) = 0;
    virtual void SetResponseCodeHandlingSuppressed(bool suppressed) = 0;
    // Without length check, busy handling and status analysis; returns the reply's data.
    virtual std::u16string ExecuteCommandUnchecked(const CCommandIdentifier& identifier,
                                                   CDataExchangeStatus& status) = 0;
    virtual void SetCommand48Supported(bool supported) = 0;
    virtual bool IsCommand48Supported() const = 0;
};
