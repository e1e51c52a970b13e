// What takes long is a request: the DTM's worker handles one after the other, the front one next. None
// overtakes what the user has applied: whoever prints or transfers afterwards means it to be there. Nor does
// that overtake a transfer, which would replace it, or one transfer another.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/WorkerQueue.h"

class CDTMBaseImpl;

class CommandRequest {
  public:
    // By which requests are taken back.
    enum class Kind { Other, Read, Write, Apply, Method, Print, Transfer, Publish };

    // The end comes once, however it comes about: the work is done or has failed, or the queue has refused
    // the request or given it up. `wasTaken` is false for a refused one only.
    using End = std::function<void(bool wasTaken)>;

    explicit CommandRequest(std::function<void()> work, End end = nullptr, Kind kind = Kind::Other,
                            std::u16string_view key = {})
        : work_(std::move(work)), end_(std::move(end)), kind_(kind), key_(key) {}
    ~CommandRequest() { Finish(); }
    CommandRequest(const CommandRequest&) = delete;
    CommandRequest& operator=(const CommandRequest&) = delete;

  private:
    friend class CRequestQueue;
    void Finish();

    const std::function<void()> work_;
    End end_;
    const Kind kind_;
    const std::u16string key_;  // of the user interface that asked
    bool wasTaken_ = false;
};

class CRequestQueue {
  public:
    explicit CRequestQueue(CDTMBaseImpl& frame) : frame_(frame) {}

    void Start();  // the worker, unless it runs or the queue is shut
    // False: the queue is shut or has no worker, and the request has come to its end.
    bool PushFront(std::unique_ptr<CommandRequest> request);
    bool PushBack(std::unique_ptr<CommandRequest> request);
    // Takes back those that wait: of all user interfaces, or of the one with the key.
    void Remove(CommandRequest::Kind kind, std::optional<std::u16string_view> key = {});

    void SetLimit(uint32_t limit) { limit_ = limit; }  // of those that user interfaces may queue
    bool IsFull() const { return queue_.GetSize() >= limit_; }

    // Takes back what waits, except what the user has applied and what is to be published, and takes nothing
    // more until it is opened again, except by PushLast.
    void Shut();
    void Open();
    bool IsShut() const { return isShut_; }
    bool PushLast(std::unique_ptr<CommandRequest> request);
    void Stop();  // the worker; waits for the request in hand, and serves calls and messages meanwhile

  private:
    using Queue = Threading::CWorkerQueue<CRequestQueue, CommandRequest>;
    template <class Insert>
    bool Push(std::unique_ptr<CommandRequest> request, bool isLast, const Insert& insert);
    void ProcessRequest(CommandRequest* request);

    CDTMBaseImpl& frame_;
    std::atomic<uint32_t> limit_ = 20;
    Threading::CCriticalSection gateLock_;  // no request slips in while the queue is being shut
    std::atomic<bool> isShut_ = false;
    Queue queue_{Threading::ComMode::Apartment};
};
