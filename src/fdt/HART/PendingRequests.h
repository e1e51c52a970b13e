// The requests that have been sent and not answered yet, by invoke id.
//
// An answered or aborted one goes to the response buffer in the same step that takes it out here: whoever
// waits for it finds it in one of the two.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "fdt/HART/RequestItem.h"
#include "foundation/Threading.h"

class CResponseBuffer;

class CPendingRequests {
  public:
    explicit CPendingRequests(CResponseBuffer& answers) : answers_(answers) {}

    void Register(const RequestItem& request);
    bool Contains(std::u16string_view invokeId) const;
    bool IsKeepRegistered(std::u16string_view invokeId) const;

    // Without a response the request counts as aborted. An unknown one is ignored.
    void Answer(std::u16string_view invokeId, std::optional<std::u16string_view> response);
    void AbortAll();
    // Nobody will ask for it any more: its answer goes too, in case that has come. Returns what kind of
    // request it was, if it was still pending.
    std::optional<RequestItem::Kind> Forget(std::u16string_view invokeId);

  private:
    Threading::CCriticalSection lock_;  // the buffer's own is taken inside it
    std::map<std::u16string, std::unique_ptr<RequestItem>, std::less<>> requests_;
    CResponseBuffer& answers_;
};
