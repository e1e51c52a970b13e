// Does one piece of work after the other on a thread of its own, which starts with the first. Stopping waits
// for the piece that is running, as a com::CallGate does.
#pragma once

#include <functional>
#include <memory>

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
