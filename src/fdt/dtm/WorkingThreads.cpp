#include "fdt/dtm/WorkingThreads.h"

#include <algorithm>

#include "platform/com/Apartment.h"

CWorkingThreads::Scope::Scope(CWorkingThreads& threads)
    : threads_(threads), activity_(CoGetCurrentActivity()) {
    const std::scoped_lock hold(threads_.lock_);
    threads_.activities_.push_back(activity_);
}

CWorkingThreads::Scope::~Scope() {
    const std::scoped_lock hold(threads_.lock_);
    threads_.activities_.erase(std::ranges::find(threads_.activities_, activity_));
}

bool CWorkingThreads::IsCalledBack() const {
    const std::scoped_lock hold(lock_);
    return std::ranges::any_of(activities_, CoHoldsUpActivity);
}
