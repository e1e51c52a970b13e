// The threads that work for the DTM, while they may be calling the frame or a user interface.
//
// The frame may call the DTM back from there. Such a call must not wait for their work: they go on only when
// it returns.
#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

class CWorkingThreads {
  public:
    // The calling thread is one of them.
    class [[nodiscard]] Scope {
      public:
        explicit Scope(CWorkingThreads& threads);
        ~Scope();
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

      private:
        CWorkingThreads& threads_;
        const uint64_t activity_;
    };

    bool IsCalledBack() const;  // is the present call one that they wait for?

  private:
    mutable std::mutex lock_;
    std::vector<uint64_t> activities_;
};
