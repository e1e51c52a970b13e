/*
 * Keeps a copy of each registered request under its invoke id until it is answered, aborted or
 * forgotten. Answers and aborts pass the item on to the response buffer, where a waiting thread
 * picks it up. One lock guards the map throughout.
 */
#include "fdt/HART/PendingRequests.h"

#include "fdt/HART/ResponseBuffer.h"

void CPendingRequests::Register(const RequestItem& request) {
    const CAutoLock lock(lock_.GetCriticalSection());
    // Registering an id again replaces the earlier request.
    requests_[request.GetInvokeId()] = std::make_unique<RequestItem>(request);
}

bool CPendingRequests::Contains(std::u16string_view invokeId) const {
    const CAutoLock lock(lock_.GetCriticalSection());
    return requests_.contains(invokeId);
}

bool CPendingRequests::IsKeepRegistered(std::u16string_view invokeId) const {
    const CAutoLock lock(lock_.GetCriticalSection());
    const auto found = requests_.find(invokeId);
    return found != requests_.end() && found->second->IsKeepRegistered();
}

void CPendingRequests::Answer(std::u16string_view invokeId, std::optional<std::u16string_view> response) {
    const CAutoLock lock(lock_.GetCriticalSection());
    const auto found = requests_.find(invokeId);
    if (found == requests_.end()) return;
    std::unique_ptr<RequestItem> request;
    // A request that stays registered sends out a copy, so that further answers under the same id
    // still find it.
    if (found->second->IsKeepRegistered())
        request = std::make_unique<RequestItem>(*found->second);
    else
        request = std::move(requests_.extract(found).mapped());
    if (response)
        request->SetResponse(*response);
    else
        request->SetAborted();
    answers_.AddResponse(std::move(request));
}

void CPendingRequests::AbortAll() {
    const CAutoLock lock(lock_.GetCriticalSection());
    for (auto& [invokeId, request] : requests_) {
        request->SetAborted();
        // This leaves null pointers in the map; the lock is held until it is cleared, so nobody
        // meets them.
        answers_.AddResponse(std::move(request));
    }
    requests_.clear();
}

std::optional<RequestItem::Kind> CPendingRequests::Forget(std::u16string_view invokeId) {
    std::optional<RequestItem::Kind> forgotten;
    {
        const CAutoLock lock(lock_.GetCriticalSection());
        if (const auto found = requests_.find(invokeId); found != requests_.end()) {
            forgotten = found->second->GetKind();
            requests_.erase(found);
        }
    }
    // Must follow the removal: an answer arriving between the two steps is then ignored, not left
    // in the buffer.
    answers_.DropResponse(invokeId);
    return forgotten;
}
