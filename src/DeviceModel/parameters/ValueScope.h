// Reading and writing the parameters' values while other threads may do so, too.
//
//     const ValueScope scope(parameters);  // the registry or one of its memories
//     if (speed.GetUInt() > limit.GetUInt()) speed.SetUInt(limit.GetUInt());
//
// Until the scope ends, nobody else reads or writes a value, nor what updaters change: labels, handling,
// visibility, entries. Scopes may be nested. Whatever changes values has one of its own, so a single write
// needs none around it; reads do, and so does all that belongs together.
//
// Updaters run inside. Observers are told after the outermost scope has let go, each change once and in
// order, also when an exception ended it: they may call the frame, whose thread may be waiting for the
// values. What an observer reads in a scope of its own is therefore never half of a change.
//
// Keep scopes short. Never talk to the device, the user or the frame in one; notifications to the controls
// are only queued and may be sent.
#pragma once

#include <functional>
#include <vector>

#include "foundation/Threading.h"

// Guards the values of one registry, or of a memory that stands alone. Only a scope can hold it.
class ValueLock {
  private:
    friend class ValueScope;
    CRITICAL_SECTION section_;
    int depth_ = 0;  // scopes that the holder has open
    std::vector<std::function<void()>> afterwards_;
};

class [[nodiscard]] ValueScope {
  public:
    explicit ValueScope(const auto& values) : ValueScope(values.GetLock()) {}
    ~ValueScope();
    ValueScope(const ValueScope&) = delete;
    ValueScope& operator=(const ValueScope&) = delete;

    // Runs the call once the outermost scope has let go. What it raises is logged.
    void Afterwards(std::function<void()> call) const { lock_.afterwards_.push_back(std::move(call)); }

  private:
    explicit ValueScope(ValueLock& lock);

    ValueLock& lock_;
    CAutoLock hold_;
};
