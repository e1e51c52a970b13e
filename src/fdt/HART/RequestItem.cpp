/*
 * Stores the outcome of a request, either a response or an abort, and matches it to a waiter.
 */
#include "fdt/HART/RequestItem.h"

RequestItem::RequestItem(Kind kind, std::u16string_view invokeId, std::u16string_view request,
                         bool keepRegistered)
    : request_(request), invokeId_(invokeId), kind_(kind), keepRegistered_(keepRegistered) {}

bool RequestItem::Matches(const RequestItem& waiter) const {
    // A waiter with neither id nor kind takes anything. Otherwise one agreement suffices: equal
    // kinds match even when the ids differ.
    if (waiter.invokeId_.empty() && waiter.kind_ == Kind::Unspecified) return true;
    if (!waiter.invokeId_.empty() && waiter.invokeId_ == invokeId_) return true;
    return waiter.kind_ != Kind::Unspecified && waiter.kind_ == kind_;
}

void RequestItem::SetResponse(std::u16string_view response) {
    response_ = response;
    aborted_ = false;
}

void RequestItem::SetAborted() {
    response_.clear();
    aborted_ = true;
}
