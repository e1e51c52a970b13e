#include "DeviceModel/parameters/ValueScope.h"

#include <utility>

#include "foundation/Guards.h"

ValueScope::ValueScope(ValueLock& lock) : lock_(lock), hold_(&lock.section_) {
    ++lock_.depth_;
}

ValueScope::~ValueScope() {
    if (--lock_.depth_ > 0) return;
    const auto calls = std::exchange(lock_.afterwards_, {});
    hold_.Unlock();
    for (const auto& call : calls)
        LogErrors(u"", u"ValueScope::~ValueScope", call);
}
