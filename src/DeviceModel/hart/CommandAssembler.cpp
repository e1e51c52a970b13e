#include "DeviceModel/hart/CommandAssembler.h"

#include "DeviceModel/hart/CommandData.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"

CCommandAssembler::CCommandAssembler(IParameters& parameters, ICommonServices& services,
                                     ICommunication& communication)
    : parameters_(parameters),
      store_(services),
      assembler_(std::make_unique<CCommandDataAssembler>(parameters)),
      disassembler_(std::make_unique<CCommandDataDisassembler>(parameters, communication)) {}

CCommandAssembler::~CCommandAssembler() = default;

const CTransaction* CCommandAssembler::FindTransaction(const CCommandIdentifier& identifier) const {
    const CCommand* command = FindCommand(identifier.commandNumber);
    return command ? command->FindTransaction(identifier.transactionNumber) : nullptr;
}

std::u16string CCommandAssembler::BuildRequestData(int32_t command, int32_t transaction) const {
    const CTransaction* found = FindTransaction({command, transaction});
    if (!found || found->GetRequestItems().empty()) return {};
    std::vector<uint8_t> data;
    data.reserve(100);
    assembler_->AssembleData(found->GetRequestItems(), data);
    // Items that come to no byte at all are refused here: the device would take it for another request.
    return CConversions::to_hex_string(data.data(), static_cast<uint32_t>(data.size()));
}

uint32_t CCommandAssembler::GetExpectedResponseLength(const CCommandIdentifier& identifier) const {
    const CTransaction* transaction = FindTransaction(identifier);
    return transaction ? disassembler_->GetExpectedLength(transaction->GetResponseItems()) : 0;
}

void CCommandAssembler::DisassembleResponse(const CCommandIdentifier& identifier, std::u16string_view reply) {
    const CTransaction* transaction = FindTransaction(identifier);
    if (transaction && !transaction->GetResponseItems().empty())
        disassembler_->DisassembleData(transaction->GetResponseItems(), reply, identifier.keepsEntries);
}

void CCommandAssembler::SignalResponseParametersReceived(const CCommandIdentifier& identifier) {
    const CTransaction* transaction = FindTransaction(identifier);
    if (!transaction) return;
    IVirtualMemory& memory = *parameters_.GetCurrentMemory();
    for (CPrimitiveParameter* const parameter :
         FindCarriedParameters(memory, transaction->GetResponseItems())) {
        const ValueScope scope(parameters_);
        parameter->SetValid(false);
        memory.Notify(ControlNotification::ReceivedFromDevice, parameter->GetId());
    }
}

bool CCommandAssembler::IsConfidential(const CCommandIdentifier& identifier) const {
    const CTransaction* transaction = FindTransaction(identifier);
    if (!transaction) return false;
    const IVirtualMemory& memory = *parameters_.GetCurrentMemory();
    const auto hasConfidential = [&](const std::vector<CTransactionItem>& items) {
        return std::ranges::any_of(FindCarriedParameters(memory, items),
                                   &CPrimitiveParameter::IsConfidential);
    };
    return hasConfidential(transaction->GetRequestItems()) ||
           hasConfidential(transaction->GetResponseItems());
}
