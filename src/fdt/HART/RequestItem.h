// One request that waits for its answer, or the template that a waiting thread matches answers against.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The buffer assigns the whole answer over the waiter's template, so copying has to carry every
// field. A default-constructed item has no id and no kind, and as a template it matches anything.
class RequestItem {
  public:
    enum class Kind : int32_t { Connect = 0, Disconnect = 1, Transaction = 2, Unspecified = 3 };

    RequestItem() = default;
    RequestItem(Kind kind, std::u16string_view invokeId, std::u16string_view request, bool keepRegistered);
    RequestItem(const RequestItem&) = default;
    RequestItem& operator=(const RequestItem&) = default;
    virtual ~RequestItem() = default;

    // Called on the answer with the template as argument; the two roles are not interchangeable,
    // since only the waiter's empty fields act as wildcards.
    bool Matches(const RequestItem& waiter) const;
    void SetResponse(std::u16string_view response);
    void SetAborted();  // it ends without an answer
    void SetInvokeId(std::u16string_view invokeId) { invokeId_ = invokeId; }

    Kind GetKind() const { return kind_; }
    bool IsKeepRegistered() const { return keepRegistered_; }
    bool IsAborted() const { return aborted_; }
    const std::u16string& GetResponse() const { return response_; }
    const std::u16string& GetInvokeId() const { return invokeId_; }

  private:
    std::u16string request_;
    std::u16string response_;
    std::u16string invokeId_;
    bool aborted_ = false;
    Kind kind_ = Kind::Unspecified;
    // When true, CPendingRequests::Answer leaves the request in place for further answers.
    bool keepRegistered_ = false;
};
