#include "foundation/Exceptions.h"

#include "foundation/DefaultErrorTexts.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "platform/com/Classes.h"
#include "platform/text/Text.h"

IBaseExceptionAdapter::IBaseExceptionAdapter() = default;
IBaseExceptionAdapter::IBaseExceptionAdapter(const IBaseExceptionAdapter&) = default;
IBaseExceptionAdapter& IBaseExceptionAdapter::operator=(const IBaseExceptionAdapter&) = default;
IBaseExceptionAdapter::~IBaseExceptionAdapter() = default;

std::u16string FormatComError(const _com_error& error) {
    return u"Report:\nDescription: " + error.Description() + u"\nError Message: " + error.ErrorMessage() +
           u"\nSource: " + error.Source() + u"\n";
}

CBaseException::CBaseException(const Location& location, uint16_t code, std::u16string detail)
    : location_(location.Text()), detail_(std::move(detail)), code_(code), isSet_(true) {}

CBaseException::CBaseException(const Location& location, std::u16string message, std::u16string detail)
    : location_(location.Text()), detail_(std::move(detail)), message_(std::move(message)), isSet_(true) {}

CBaseException::CBaseException(const Location& location, const _com_error& caught)
    : CBaseException(location, ErrorCode::ComError, FormatComError(caught)) {}

CBaseException::CBaseException(const Location& location, const std::exception& caught)
    : CBaseException(location, ErrorCode::StandardException, text::FromUtf8(caught.what())) {}

CBaseException::CBaseException(const Location& location, const CBaseException& caught)
    : CBaseException(caught) {
    AddLocation(location);
}

CBaseException::CBaseException(const Location& location, const IBaseExceptionAdapter& caught)
    : detail_(caught.GetDetail()), code_(caught.GetErrorCode()), isSet_(true) {
    AddLocation(location);
}

std::u16string CBaseException::GetMessage() const {
    if (code_ == ErrorCode::NotSpecified) return message_;
    const std::u16string key = GetErrorTextKey();
    const CLanguageSupport& language = *GetLanguageSupport();
    return language.HasText(key) ? language.GetText(key) : GetDefaultErrorTexts()->GetText(code_);
}

void CBaseException::Rethrow(const Location& location) {
    AddLocation(location);
    throw CBaseException(*this);
}

std::u16string CBaseException::GetErrorTextKey() const {
    return GetLanguageSupport()->GetErrorTextKey(code_);
}

void CBaseException::AddLocation(const Location& location) {
    location_ = location.Text() + u"\n" + location_;
}

std::u16string CBaseException::Format(std::u16string_view pattern) const {
    std::u16string text = CStringUtilities::ReplaceFirst(pattern, u"%m", GetMessage());
    text = CStringUtilities::ReplaceFirst(text, u"%d", detail_);
    return CStringUtilities::ReplaceFirst(text, u"%s", location_);
}

HRESULT CBaseException::SetErrorInfo(const GUID& classId, const GUID& interfaceId) const {
    ::SetErrorInfo(ErrorInfo{interfaceId, ProgIDFromCLSID(classId).value_or(u""), GetMessage()});
    return Hresult(0x80040000 | code_);
}

TextException::TextException(std::u16string_view text) : text_(text::ToUtf8(text)) {}
