#include "foundation/Threading.h"

#include "foundation/Exceptions.h"
#include "platform/com/Apartment.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Queue.h"

CAutoLock::CAutoLock(CRITICAL_SECTION* section) : section_(section) {
    if (section_) section_->lock();
}

CAutoLock::~CAutoLock() {
    Unlock();
}

void CAutoLock::Unlock() {
    if (auto* held = std::exchange(section_, nullptr)) held->unlock();
}

namespace Threading {

CScopedLock::CScopedLock(ILockable* lockable) : lockable_(lockable) {
    if (lockable_) lockable_->Lock();
}

CScopedLock::~CScopedLock() {
    Unlock();
}

void CScopedLock::Unlock() {
    if (auto* held = std::exchange(lockable_, nullptr)) held->Unlock();
}

CEvent::CEvent(bool manualReset, bool initialState, std::u16string_view name)
    : handle_(CreateEvent(manualReset, initialState, name)) {}

bool CEvent::Set() {
    return SetEvent(handle_);
}

bool CEvent::Reset() {
    return ResetEvent(handle_);
}

CMutex::CMutex(bool initialOwner, std::u16string_view name) : handle_(CreateMutex(initialOwner, name)) {}

bool CMutex::Wait(uint32_t milliseconds) {
    const uint32_t result = WaitForSingleObject(handle_, milliseconds);
    return result == WAIT_OBJECT_0 || result == WAIT_ABANDONED_0;
}

void CMutex::Release() {
    ReleaseMutex(handle_);
}

void ThreadInfo::Close() {
    handle_ = nullptr;
    id_ = 0;
}

void CLogicalThreadLock::Lock() {
    uint32_t index = 0;
    if (FAILED(CoWaitForMultipleHandles(INFINITE, &mutex_, 1, &index)))
        throw TextException("::WaitForEvent failed!");
}

void CLogicalThreadLock::Unlock() {
    ReleaseLogicalMutex(mutex_);
}

}  // namespace Threading

void PumpMessages() {
    const uint64_t end = GetQueueEnd();
    for (MSG message; PeekMessage(message, end);)
        if (!message.input) DispatchMessage(message);
}

uint32_t WaitForMultipleObjectsPumpingMessages(uint32_t count, const HANDLE* handles, bool waitAll,
                                               uint32_t milliseconds) {
    const uint32_t start = SystemClock().GetTickCount();
    uint32_t remaining = milliseconds;
    while (true) {
        const uint32_t result = MsgWaitForMultipleObjects(count, handles, waitAll, remaining);
        if (result != count) return result;
        PumpMessages();
        if (milliseconds == INFINITE) continue;
        const uint32_t elapsed = SystemClock().GetTickCount() - start;
        if (elapsed >= milliseconds) return WAIT_TIMEOUT;
        remaining = milliseconds - elapsed;
    }
}

uint32_t WaitForObjectsPumpingMessages(uint32_t count, const HANDLE* handles, bool waitAll,
                                       uint32_t milliseconds) {
    return WaitForMultipleObjectsPumpingMessages(count, handles, waitAll, milliseconds);
}

bool WaitForSingleObjectPumpingMessages(const HANDLE& handle, uint32_t milliseconds) {
    return WaitForMultipleObjectsPumpingMessages(1, &handle, false, milliseconds) == WAIT_OBJECT_0;
}

bool WaitForObjectPumpingMessages(const HANDLE& handle, uint32_t milliseconds) {
    return WaitForSingleObjectPumpingMessages(handle, milliseconds);
}
