#include "DeviceModel/hart/Command.h"

#include "DeviceModel/parameters/CommonServices.h"
#include "foundation/Location.h"
#include "foundation/Logger.h"
#include "platform/text/Format.h"

namespace {

template <class Key, class Value>
Value* Find(const std::map<Key, std::unique_ptr<Value>>& table, Key key) {
    const auto entry = table.find(key);
    return entry == table.end() ? nullptr : entry->second.get();
}

CTransactionItem ValueItem(int32_t parameterId, uint32_t bitMask, int32_t index, int32_t byteCount) {
    CTransactionItem item;
    item.parameterId = parameterId;
    item.index = index;
    item.bitMask = bitMask;
    item.byteCount = byteCount;
    return item;
}

// Commands share the lookup with parameters; the offset keeps their ids apart.
int32_t LookupId(int32_t commandNumber) {
    return commandNumber < 29999 ? commandNumber + 30000 : commandNumber;
}

}  // namespace

CHARTResponseCode::CHARTResponseCode(int32_t code, ResponseType type, std::u16string_view nameKey,
                                     std::u16string_view descriptionKey)
    : type_(type), code_(code), nameKey_(nameKey), descriptionKey_(descriptionKey) {}

const CHARTResponseCode* CHARTTransaction::FindResponseCode(int32_t code) const {
    return Find(responseCodes_, code);
}

CTransaction* CCommand::FindTransaction(int32_t number) const {
    return Find(transactions_, number);
}

CTransaction* CCommand::TransactionToFill(int32_t number) const {
    CTransaction* transaction = FindTransaction(number);
    if (!transaction)
        GetLogger()->Log(
            LogLevel::Error, {}, Location(u"CCommand::TransactionToFill").Text(),
            text::Format(u"Command %s has no transaction %d: an item was dropped", name_, number), {});
    return transaction;
}

void CCommand::AddRequestItem(int32_t parameterId, int32_t transaction, uint32_t bitMask, int32_t index,
                              int32_t byteCount) {
    if (CTransaction* target = TransactionToFill(transaction))
        target->AddRequestItem(ValueItem(parameterId, bitMask, index, byteCount));
}

void CCommand::AddResponseItem(int32_t parameterId, int32_t transaction, uint32_t bitMask, int32_t index,
                               int32_t byteCount) {
    if (CTransaction* target = TransactionToFill(transaction))
        target->AddResponseItem(ValueItem(parameterId, bitMask, index, byteCount));
}

void CCommand::AddIndexedResponseItem(int32_t parameterId, std::vector<IndexEntry> path, int32_t transaction,
                                      uint32_t bitMask, int32_t index, int32_t byteCount) {
    CTransaction* target = TransactionToFill(transaction);
    if (!target) return;
    CTransactionItem item = ValueItem(parameterId, bitMask, index, byteCount);
    item.kind = CTransactionItem::Kind::Indexed;
    item.path = std::move(path);
    target->AddResponseItem(std::move(item));
}

void CCommand::AddResponseConstant(uint8_t constant, int32_t transaction) {
    CTransaction* target = TransactionToFill(transaction);
    if (!target) return;
    CTransactionItem item;
    item.kind = CTransactionItem::Kind::Constant;
    item.constant = constant;
    target->AddResponseItem(std::move(item));
}

CHARTCommand::CHARTCommand(int32_t number)
    : CCommand(text::Format(u"%u", static_cast<uint32_t>(number))), number_(number) {
    AddTransaction(0);
}

int32_t CHARTCommand::AddTransaction(int32_t number) {
    if (number == 0) number = nextTransaction_++;
    transactions_[number] = std::make_unique<CHARTTransaction>(number);
    return number;
}

void CHARTCommand::AddResponseCode(std::unique_ptr<CHARTResponseCode> code) {
    const int32_t value = code->GetCode();
    responseCodes_[value] = std::move(code);
}

const CHARTResponseCode* CHARTCommand::FindResponseCode(int32_t code) const {
    return Find(responseCodes_, code);
}

void CCommandStore::AddCommand(std::unique_ptr<CCommand> command, int32_t number) {
    const auto [entry, added] = commands_.try_emplace(number, std::move(command));
    if (!added) return;
    const std::u16string& name = entry->second->GetName();
    INameLookup* lookup = services_.GetLookup();
    if (!lookup->HasName(name)) lookup->AddName(LookupId(number), name);
}

CCommand* CCommandStore::FindCommand(int32_t number) const {
    return Find(commands_, number);
}

void CCommandStore::RemoveCommand(int32_t number) {
    const auto entry = commands_.find(number);
    if (entry == commands_.end()) return;
    INameLookup* lookup = services_.GetLookup();
    if (lookup->HasName(entry->second->GetName())) lookup->RemoveName(entry->second->GetName());
    commands_.erase(entry);
}
