// Calls out that can be shut off: whoever closes the gate knows that none runs any more.
//
// Waiting for what is running serves the calls of other apartments. It doesn't wait for code that has called
// the waiting thread, directly or through other apartments: that can't end before.
#pragma once

#include <functional>
#include <list>
#include <mutex>

#include "platform/threads/Handles.h"

namespace com {

// Code that runs at this moment, and a handle that tells its end.
class RunningCode {
  public:
    explicit RunningCode(HANDLE ended);  // on the thread that runs it
    void SignalEnd() const { SetEvent(ended_); }
    void WaitForEnd() const;

  private:
    uint64_t activity_;
    HANDLE ended_;
};

// Lets calls through until it is closed. When Close returns, none runs any more.
class CallGate {
  public:
    void Pass(const std::function<void()>& call) { Pass(call, false); }
    void PassLast(const std::function<void()>& call) { Pass(call, true); }  // closes it for all others
    void Close();
    bool IsClosed() const;

  private:
    void Pass(const std::function<void()>& call, bool isLast);

    mutable std::mutex lock_;
    bool isClosed_ = false;
    std::list<RunningCode> calls_;
};

}  // namespace com
