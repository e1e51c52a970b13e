// Where the thread that sent a request meets the thread that brings its answer. One thread waits at a time;
// answers that nobody waits for stay until they are asked for, dropped or flushed.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <string_view>

#include "fdt/HART/RequestItem.h"
#include "foundation/Threading.h"

enum class WaitResult;

class CResponseBuffer {
  public:
    virtual ~CResponseBuffer() = default;

    void Enable(bool enabled);               // false: whoever waits is sent away, and answers are dropped
    void SetDispatchMessageOnWait(bool on);  // the waiting thread serves its window messages too

    bool AddResponse(std::unique_ptr<RequestItem> answer);  // false: it was dropped
    // Fills `answer` with the first one that matches it. `isStillExpected` is asked once this thread would
    // get the answer directly: false sends it away at once unless the answer is there.
    WaitResult Wait(RequestItem& answer, uint32_t milliseconds,
                    const std::function<bool()>& isStillExpected = nullptr);
    void Flush();
    void DropResponse(std::u16string_view invokeId);  // the oldest one

  private:
    struct Waiter {
        RequestItem& answer;
        std::optional<WaitResult> result{};
    };
    class Place;

    bool TakeMatchingResponse(RequestItem& wanted);
    void EndWait(WaitResult result);
    bool Block(uint32_t milliseconds, bool dispatchMessages) const;

    Threading::CCriticalSection lock_;  // over everything below; nobody is called while it is held
    std::list<std::unique_ptr<RequestItem>> answers_;  // oldest first
    bool enabled_ = true;
    bool dispatchMessages_ = false;
    Waiter* waiter_ = nullptr;
    Threading::CEvent ended_{true, false};  // the waiter has its result
};
