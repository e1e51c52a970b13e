// A value that any thread may read and replace. Every copy is a value of its own.
#pragma once

#include <mutex>
#include <utility>

template <class Value>
class SharedValue {
  public:
    SharedValue() = default;
    SharedValue(Value value) : value_(std::move(value)) {}
    SharedValue(const SharedValue& other) : value_(other.Get()) {}
    SharedValue& operator=(const SharedValue& other) { return *this = other.Get(); }
    SharedValue& operator=(Value value) {
        const std::scoped_lock hold(lock_);
        value_ = std::move(value);
        return *this;
    }

    Value Get() const {
        const std::scoped_lock hold(lock_);
        return value_;
    }

  private:
    mutable std::mutex lock_;
    Value value_{};
};
