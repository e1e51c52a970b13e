#include "DeviceModel/hart/CommunicationOptimizer.h"

#include "DeviceModel/hart/CommandAssembler.h"
#include "DeviceModel/hart/CommandData.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"

std::vector<int32_t> SelectNeededReads(ICommunicationOptimizer& optimizer, const std::vector<int32_t>& ids) {
    std::vector<int32_t> needed;
    for (const int32_t id : ids) {
        if (!optimizer.IsReadNeeded(id)) continue;
        optimizer.MarkParameterRead(id);
        needed.push_back(id);
    }
    return needed;
}

std::vector<int32_t> PlanReads(ICommunication& communication, const std::vector<int32_t>& ids) {
    ICommunicationOptimizer* const optimizer = communication.GetObserver();
    if (!optimizer) return ids;
    const Threading::CScopedLock hold(dynamic_cast<Threading::ILockable*>(&communication));
    optimizer->Clear();
    return SelectNeededReads(*optimizer, ids);
}

CCommunicationOptimizer::CCommunicationOptimizer(const CCommandSelector& selector,
                                                 const CCommandAssembler& assembler,
                                                 const IParameters& parameters,
                                                 ICommandBasedCommunication* communication)
    : selector_(selector), assembler_(assembler), parameters_(parameters), communication_(communication) {}

CCommunicationOptimizer::Reply CCommunicationOptimizer::GetReadReply(int32_t parameterId) const {
    CCommandIdentifier identifier = selector_.GetCommandIdentifierForParameter(parameterId, false);
    if (communication_) identifier = communication_->GetCommandIdentifierForParameterRead(parameterId);
    Reply reply;
    const CTransaction* transaction = assembler_.FindTransaction(identifier);
    if (!transaction) return reply;
    const IVirtualMemory& memory = *parameters_.GetCurrentMemory();
    reply.parameterIds.reserve(transaction->GetResponseItems().size());
    for (const CTransactionItem& item : transaction->GetResponseItems()) {
        if (item.kind == CTransactionItem::Kind::Parameter)
            reply.parameterIds.push_back(item.parameterId);
        else if (const CPrimitiveParameter* element = FindCarriedParameter(memory, item))
            reply.parameterIds.push_back(element->GetId());
        else if (item.kind == CTransactionItem::Kind::Indexed)
            reply.hasUnreachableElement = true;
    }
    return reply;
}

bool CCommunicationOptimizer::IsReadNeeded(int32_t parameterId) {
    try {
        const Reply reply = GetReadReply(parameterId);
        CAutoLock lock(lock_.GetCriticalSection());
        // Its index may select something by the time the reply is here.
        bool needed = reply.hasUnreachableElement;
        for (const uint32_t id : reply.parameterIds)
            needed |= read_.insert(id).second;
        return needed;
    } catch (...) {
        return false;  // nothing reads it; the selector has logged that
    }
}

void CCommunicationOptimizer::MarkParameterRead(int32_t parameterId) {
    try {
        const CParameterBase* parameter = parameters_.GetCurrentMemory()->GetParameter(parameterId);
        if (!parameter || parameter->GetKind() != ParameterKind::Primitive) return;
        CAutoLock lock(lock_.GetCriticalSection());
        read_.insert(parameterId);
    } catch (...) {
        // Unmarked, the worst that follows is one read too many.
    }
}

void CCommunicationOptimizer::ForgetParameter(int32_t parameterId) {
    CAutoLock lock(lock_.GetCriticalSection());
    read_.erase(parameterId);
}

void CCommunicationOptimizer::Clear() {
    CAutoLock lock(lock_.GetCriticalSection());
    read_.clear();
}

void CCommunicationOptimizer::ForgetReadCommand(int32_t parameterId) {
    try {
        const Reply reply = GetReadReply(parameterId);
        CAutoLock lock(lock_.GetCriticalSection());
        for (const uint32_t id : reply.parameterIds)
            read_.erase(id);
    } catch (...) {
        // Without a read command there is nothing to forget.
    }
}
