// Counts what keeps the library in use.
#pragma once

#include <atomic>
#include <cstdint>

class ModuleLock {
  public:
    ModuleLock() { ++count_; }
    ~ModuleLock() { --count_; }
    ModuleLock(const ModuleLock&) = delete;
    ModuleLock& operator=(const ModuleLock&) = delete;

    static bool IsInUse() { return count_ > 0; }
    static void Change(int32_t difference) { count_ += difference; }  // for hosts that count themselves

  private:
    static inline std::atomic<int32_t> count_ = 0;
};
