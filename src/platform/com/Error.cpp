#include "platform/com/Error.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "platform/text/Format.h"

namespace {

struct Message {
    HRESULT hr;
    const char16_t* text;
};

constexpr Message kMessages[] = {
    {E_NOTIMPL, u"Not implemented"},
    {E_NOINTERFACE, u"The object doesn't support this interface"},
    {E_POINTER, u"Invalid pointer"},
    {E_FAIL, u"Unspecified error"},
    {E_UNEXPECTED, u"Unexpected failure"},
    {E_OUTOFMEMORY, u"Out of memory"},
    {E_INVALIDARG, u"Invalid argument"},
    {DISP_E_TYPEMISMATCH, u"Type mismatch"},
    {REGDB_E_CLASSNOTREG, u"Class not registered"},
    {CLASS_E_NOAGGREGATION, u"The class can't be part of another object"},
    {CO_E_NOTINITIALIZED, u"The thread hasn't initialised COM"},
    {RPC_E_CHANGED_MODE, u"The thread has already chosen another threading mode"},
    {RPC_E_DISCONNECTED, u"The object's thread has ended"},
};

thread_local std::optional<ErrorInfo> threadErrorInfo;

}  // namespace

void SetErrorInfo(std::optional<ErrorInfo> info) {
    threadErrorInfo = std::move(info);
}

std::optional<ErrorInfo> GetErrorInfo() {
    return std::exchange(threadErrorInfo, std::nullopt);
}

_com_error::_com_error(HRESULT hr, std::optional<ErrorInfo> info) : hr_(hr), info_(std::move(info)) {}

std::u16string _com_error::Description() const {
    return info_ ? info_->description : std::u16string();
}

std::u16string _com_error::Source() const {
    return info_ ? info_->source : std::u16string();
}

std::u16string _com_error::ErrorMessage() const {
    const auto known = std::ranges::find(kMessages, hr_, &Message::hr);
    return known != std::end(kMessages) ? known->text : text::Format(u"Unknown error 0x%08X", hr_);
}

void CheckHresult(HRESULT hr) {
    if (FAILED(hr)) throw _com_error(hr, GetErrorInfo());
}
