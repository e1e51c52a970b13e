// Events, mutexes, threads and the plain wait. A handle is shared: it closes when its last copy goes.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string_view>

// Re-entrant for the thread that owns it.
using CRITICAL_SECTION = std::recursive_mutex;

class WaitObject;
using HANDLE = std::shared_ptr<WaitObject>;  // null: there is none; waits on it fail

inline constexpr uint32_t INFINITE = 0xFFFFFFFF;
inline constexpr uint32_t WAIT_OBJECT_0 = 0;
inline constexpr uint32_t WAIT_ABANDONED_0 = 0x80;
inline constexpr uint32_t WAIT_TIMEOUT = 258;
inline constexpr uint32_t WAIT_FAILED = 0xFFFFFFFF;

// Handles made under the same non-empty name are the same object, within the process.
HANDLE CreateEvent(bool manualReset, bool initialState, std::u16string_view name = {});
bool SetEvent(const HANDLE& event);
bool ResetEvent(const HANDLE& event);

HANDLE CreateMutex(bool initialOwner, std::u16string_view name = {});  // recursive, owned by a thread
bool ReleaseMutex(const HANDLE& mutex);                                // false: the caller doesn't own it

// Starts a thread; null when that fails. The handle is signalled when the thread has ended. Nobody has to
// wait for it.
HANDLE CreateThread(std::function<uint32_t()> body, uint32_t* threadId = nullptr);
std::optional<uint32_t> GetExitCode(const HANDLE& thread);  // what the body returned; none: it still runs
uint32_t GetCurrentThreadId();

// The plain wait, for at most 64 handles: it serves nothing. For "any", the lowest signalled index is
// reported and only that one is consumed; "all" consumes all at once or none. A mutex whose owner ended
// without releasing it gives WAIT_ABANDONED_0 + index.
uint32_t WaitForMultipleObjects(uint32_t count, const HANDLE* handles, bool waitAll, uint32_t milliseconds);
uint32_t WaitForSingleObject(const HANDLE& handle, uint32_t milliseconds);
