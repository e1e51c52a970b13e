// Locks, events and waits. CAutoLock and CScopedLock hold them; nothing else enters or leaves a lock.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/com/Types.h"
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

// What the lock below asks of the platform.
class COsAbstraction {
  public:
    virtual ~COsAbstraction() = default;
    virtual HRESULT GetCurrentLogicalThreadId(GUID* id) const;
    virtual HRESULT WaitServingCalls(const HANDLE& handle) const;
};

// Re-entrant for one logical thread: whoever the holder calls may come back in, on whatever thread. Waiting
// serves the calls of other apartments; a call that is served in the middle of the holder's own work may
// enter too, since the holder can't go on before it.
class CLogicalThreadLock : public ILockable {
  public:
    CLogicalThreadLock();
    explicit CLogicalThreadLock(const COsAbstraction& os);
    void Lock() override;
    void Unlock() override;

  private:
    bool MayEnter(const GUID& caller) const;
    void Acquire(const GUID& caller);

    const COsAbstraction& os_;
    CCriticalSection guard_;  // over the fields below; never held while waiting
    CEvent wake_;
    GUID owner_;
    int32_t pending_ = 0;  // callers that have arrived and not yet acquired
    int32_t depth_ = 0;    // 0: free
};

}  // namespace Threading

Threading::COsAbstraction* GetOsAbstraction();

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
