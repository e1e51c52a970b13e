// How interfaces report failures: an HRESULT, and for whoever asks a description kept per thread.
#pragma once

#include <optional>
#include <string>

#include "platform/com/Types.h"

struct ErrorInfo {
    GUID interfaceId;
    std::u16string source;  // as a rule a ProgID
    std::u16string description;
};

void SetErrorInfo(std::optional<ErrorInfo> info);  // of the calling thread
std::optional<ErrorInfo> GetErrorInfo();           // fetches and clears it

// Thrown by every wrapped call that fails. Not a std::exception: handlers tell the two apart.
class _com_error {
  public:
    explicit _com_error(HRESULT hr, std::optional<ErrorInfo> info = std::nullopt);

    HRESULT Error() const { return hr_; }
    std::u16string Description() const;  // empty without error info, as is the source
    std::u16string Source() const;
    std::u16string ErrorMessage() const;

  private:
    HRESULT hr_;
    std::optional<ErrorInfo> info_;
};

// Raises _com_error, with the thread's error info, when the call failed.
void CheckHresult(HRESULT hr);
