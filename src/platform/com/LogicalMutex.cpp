#include "platform/com/LogicalMutex.h"

#include "platform/threads/Thread.h"

namespace {

// Each owner but the first holds up the one before it, so only the last one can go on. Who holds up whom is
// settled when a call begins: those who wait have to be judged anew only when an owner leaves.
class LogicalMutex final : public WaitObject {
  public:
    bool IsSignalled(const threads::Thread& waiting) const override {
        return owners_.empty() || waiting.activity->HoldsUp(owners_.back());
    }
    bool Take(threads::Thread& waiting) override {
        owners_.push_back(waiting.activity->GetNumber());
        return false;
    }
    bool Release(const threads::Thread& releasing) {
        if (owners_.empty() || owners_.back() != releasing.activity->GetNumber()) return false;
        owners_.pop_back();
        return true;
    }

  private:
    std::vector<uint64_t> owners_;
};

}  // namespace

HANDLE CreateLogicalMutex() {
    return std::make_shared<LogicalMutex>();
}

bool ReleaseLogicalMutex(const HANDLE& handle) {
    LogicalMutex* const mutex = dynamic_cast<LogicalMutex*>(handle.get());
    if (!mutex) return false;
    const threads::Thread& thread = threads::CurrentThread();
    const std::lock_guard lock(threads::stateLock);
    if (!mutex->Release(thread)) return false;
    threads::SettleWaits();
    return true;
}
