#include "core/RequestQueue.h"

#include "fdt/dtm/DTMBaseImpl.h"
#include "foundation/Guards.h"

void CommandRequest::Finish() {
    if (const End end = std::exchange(end_, nullptr))
        LogErrors(u"", u"CommandRequest::Finish", [&] { end(wasTaken_); });
}

void CRequestQueue::Start() {
    const CAutoLock gate(gateLock_.GetCriticalSection());
    if (!isShut_ && !queue_.IsStarted()) queue_.Start(this, &CRequestQueue::ProcessRequest);
}

template <class Insert>
bool CRequestQueue::Push(std::unique_ptr<CommandRequest> request, bool isLast, const Insert& insert) {
    const CAutoLock gate(gateLock_.GetCriticalSection());
    if (isShut_ && !isLast) return false;
    request->wasTaken_ = true;
    if (insert(request)) return true;
    request->wasTaken_ = false;
    return false;
}

bool CRequestQueue::PushFront(std::unique_ptr<CommandRequest> request) {
    using Kind = CommandRequest::Kind;
    struct Predicate final : Threading::CPredicateBase<CommandRequest> {
        explicit Predicate(Kind ofNewOne) : kind(ofNewOne) {}
        bool operator()(CommandRequest* other) override {
            return other->kind_ == Kind::Apply ||
                   (other->kind_ == Kind::Transfer && (kind == Kind::Apply || kind == Kind::Transfer));
        }
        const Kind kind;
    } staysAhead(request->kind_);
    return Push(std::move(request), false, [&](auto& item) { return queue_.PushFront(item, staysAhead); });
}

bool CRequestQueue::PushBack(std::unique_ptr<CommandRequest> request) {
    return Push(std::move(request), false, [this](auto& item) { return queue_.PushBack(item); });
}

bool CRequestQueue::PushLast(std::unique_ptr<CommandRequest> request) {
    return Push(std::move(request), true, [this](auto& item) { return queue_.PushBack(item); });
}

void CRequestQueue::Remove(CommandRequest::Kind kind, std::optional<std::u16string_view> key) {
    struct Predicate final : Threading::CPredicateBase<CommandRequest> {
        Predicate(CommandRequest::Kind ofKind, std::optional<std::u16string_view> withKey)
            : kind(ofKind), key(withKey) {}
        bool operator()(CommandRequest* request) override {
            return request->kind_ == kind && (!key || request->key_ == *key);
        }
        const CommandRequest::Kind kind;
        const std::optional<std::u16string_view> key;
    };
    Predicate isWanted(kind, key);
    queue_.RemoveIf(isWanted);
}

void CRequestQueue::Shut() {
    {
        const CAutoLock gate(gateLock_.GetCriticalSection());
        isShut_ = true;
    }
    struct Predicate final : Threading::CPredicateBase<CommandRequest> {
        bool operator()(CommandRequest* request) override {
            return request->kind_ != CommandRequest::Kind::Apply &&
                   request->kind_ != CommandRequest::Kind::Publish;
        }
    } isGivenUp;
    queue_.RemoveIf(isGivenUp);
}

void CRequestQueue::Open() {
    isShut_ = false;
}

void CRequestQueue::Stop() {
    queue_.Stop(true);
}

void CRequestQueue::ProcessRequest(CommandRequest* request) {
    const CWorkingThreads::Scope working(frame_.GetWorkingThreads());
    LogErrors(frame_.GetDeviceTag(), u"CRequestQueue::ProcessRequest", request->work_);
    request->Finish();
}
