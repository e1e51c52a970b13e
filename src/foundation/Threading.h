// Locks, events and waits. CAutoLock and CScopedLock hold them; nothing else enters or leaves a lock.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/com/LogicalMutex.h"
#include "platform/threads/Handles.h"

// Holds a critical section for its scope, or until Unlock.
class CAutoLock {
  public:
    explicit CAutoLock(CRITICAL_SECTION* section);  // null: there is nothing to hold
    ~CAutoLock();
    CAutoLock(const CAutoLock&) = delete;
    CAutoLock& operator=(const CAutoLock&) = delete;
    void Unlock();

  private:
    CRITICAL_SECTION* section_;
};

namespace Threading {

class CCriticalSection {
  public:
    virtual ~CCriticalSection() = default;
    CRITICAL_SECTION* GetCriticalSection() const { return &section_; }

  private:
    mutable CRITICAL_SECTION section_;
};

class ILockable {
  public:
    virtual ~ILockable() = default;
    virtual void Lock() = 0;
    virtual void Unlock() = 0;
};

class CScopedLock {
  public:
    explicit CScopedLock(ILockable* lockable);  // null: there is nothing to hold
    virtual ~CScopedLock();
    CScopedLock(const CScopedLock&) = delete;
    CScopedLock& operator=(const CScopedLock&) = delete;
    void Unlock();

  private:
    ILockable* lockable_;
};

class CEvent {
  public:
    CEvent(bool manualReset, bool initialState, std::u16string_view name = {});
    virtual ~CEvent() = default;
    bool Set();
    bool Reset();
    const HANDLE& GetHandle() const { return handle_; }

  private:
    HANDLE handle_;
};

class CMutex {
  public:
    explicit CMutex(bool initialOwner, std::u16string_view name = {});
    virtual ~CMutex() = default;
    bool Wait(uint32_t milliseconds);  // true: it is ours, also when its last owner died with it
    void Release();

  private:
    HANDLE handle_;
};

// A started thread, copied freely; Close gives up this copy's handle.
class ThreadInfo {
  public:
    ThreadInfo() = default;
    ThreadInfo(HANDLE handle, uint32_t id) : handle_(std::move(handle)), id_(id) {}
    virtual ~ThreadInfo() = default;
    ThreadInfo(const ThreadInfo&) = default;
    ThreadInfo& operator=(const ThreadInfo&) = default;

    bool IsValid() const { return handle_ != nullptr; }
    void Close();
    const HANDLE& GetHandle() const { return handle_; }
    uint32_t GetId() const { return id_; }

  private:
    HANDLE handle_;
    uint32_t id_ = 0;
};

// A lock to hold while others are called. Only one thread at a time works inside.
//
// While it is held, those enter for whom the innermost holder has to wait anyway:
//   - whom it has called, on whatever thread and at whatever depth;
//   - a call that is served in the middle of its work, or of the work of those, and whom that one calls.
// Whoever enters is the innermost holder until it leaves. Everyone else waits, serving the calls of other
// apartments, and is judged anew each time somebody leaves, in the order of arrival.
//
// So a holder that calls others, or waits and serves calls, first leaves the data as they may find it. The
// lock knows of calls, not of other reasons to wait: who holds it must not wait for an event, a thread or
// another lock whose owner needs this one.
class CLogicalThreadLock : public ILockable {
  public:
    void Lock() override;
    void Unlock() override;  // in the call that locked

  private:
    const HANDLE mutex_ = CreateLogicalMutex();
};

}  // namespace Threading

// Dispatches what is queued for the calling thread, but drops keyboard and mouse input. What comes meanwhile
// waits for the next time: a message may post itself again and again.
void PumpMessages();

// Waits that keep the thread's messages flowing.
uint32_t WaitForMultipleObjectsPumpingMessages(uint32_t count, const HANDLE* handles, bool waitAll,
                                               uint32_t milliseconds);
// True: the object was signalled in time.
bool WaitForSingleObjectPumpingMessages(const HANDLE& handle, uint32_t milliseconds);

// The same two by their short names.
uint32_t WaitForObjectsPumpingMessages(uint32_t count, const HANDLE* handles, bool waitAll,
                                       uint32_t milliseconds);
bool WaitForObjectPumpingMessages(const HANDLE& handle, uint32_t milliseconds);
