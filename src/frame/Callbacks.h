// What a channel needs to answer from another thread and still go cleanly: calls out that can be shut off,
// and a thread that ends with its owner. Both wait for what is running, and serve the calls of other
// apartments meanwhile; they don't wait for code that has called them, directly or through other apartments.
#pragma once

#include <functional>
#include <list>
#include <memory>
#include <mutex>

#include "platform/com/Types.h"
#include "platform/threads/Handles.h"

// Code that runs at this moment, and a handle that tells its end.
class RunningCode {
  public:
    explicit RunningCode(HANDLE ended);  // on the thread that runs it
    void SignalEnd() const { SetEvent(ended_); }
    void WaitForEnd() const;

  private:
    GUID logicalThread_;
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

// Does one piece of work after the other on a thread of its own, which starts with the first.
class WorkThread {
  public:
    WorkThread();
    ~WorkThread() { Stop(); }
    void Post(std::function<void()> work);
    void Stop();  // what hasn't begun is dropped

  private:
    struct State;
    static void Run(State& state);

    const std::shared_ptr<State> state_;  // the thread's too, since it may end after its owner
};
