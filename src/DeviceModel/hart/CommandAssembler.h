// Turns parameter values into the data bytes of a request, and the data bytes of a reply into parameter
// values.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "DeviceModel/hart/Command.h"
#include "DeviceModel/hart/CommandSelector.h"

class CCommandDataAssembler;
class CCommandDataDisassembler;
class ICommunication;
class IParameters;

class CCommandAssembler {
  public:
    // The communication service's optimiser hears of every parameter that a reply brought.
    CCommandAssembler(IParameters& parameters, ICommonServices& services, ICommunication& communication);
    virtual ~CCommandAssembler();

    void AddCommand(std::unique_ptr<CCommand> command, int32_t number) {
        store_.AddCommand(std::move(command), number);
    }
    CCommand* FindCommand(int32_t number) const { return store_.FindCommand(number); }
    // Null: not in the table.
    const CTransaction* FindTransaction(const CCommandIdentifier& identifier) const;

    // Hexadecimal; empty without items.
    std::u16string BuildRequestData(int32_t command, int32_t transaction) const;
    uint32_t GetExpectedResponseLength(const CCommandIdentifier& identifier) const;
    void DisassembleResponse(const CCommandIdentifier& identifier, std::u16string_view reply);
    // The reply didn't bring them: their values show as not available until the next one does.
    void SignalResponseParametersReceived(const CCommandIdentifier& identifier);
    // Whether the transaction carries a value that must not reach the log, in either direction.
    bool IsConfidential(const CCommandIdentifier& identifier) const;

  private:
    IParameters& parameters_;
    CCommandStore store_;
    std::unique_ptr<CCommandDataAssembler> assembler_;
    std::unique_ptr<CCommandDataDisassembler> disassembler_;
};
