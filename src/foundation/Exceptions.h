// The one exception type of the system, and the door through which outside code throws its own into it.
#pragma once

#include <cstdint>
#include <exception>
#include <new>
#include <string>
#include <string_view>

#include "foundation/Location.h"
#include "platform/com/Error.h"

// Exceptions of code outside the library, which derives them from this class: so all of it is exported. Every
// guard takes over their code and detail.
class __attribute__((visibility("default"))) IBaseExceptionAdapter {
  public:
    IBaseExceptionAdapter();
    IBaseExceptionAdapter(const IBaseExceptionAdapter&);
    IBaseExceptionAdapter& operator=(const IBaseExceptionAdapter&);
    virtual ~IBaseExceptionAdapter();
    virtual uint16_t GetErrorCode() const = 0;
    virtual std::u16string GetLocation() const = 0;
    virtual std::u16string GetDetail() const = 0;
};

// "Report:", description, error message and source, a line each.
std::u16string FormatComError(const _com_error& error);

// The error codes that callers name. Their texts, and those of the other codes, are in DefaultErrorTexts.cpp.
namespace ErrorCode {
inline constexpr uint16_t NotSpecified = 512;
inline constexpr uint16_t InvalidIndex = 513;
inline constexpr uint16_t OutOfMemory = 515;
inline constexpr uint16_t Unknown = 516;
inline constexpr uint16_t InvalidStateTransition = 518;
inline constexpr uint16_t LanguageNotSupported = 520;
inline constexpr uint16_t StreamError = 522;
inline constexpr uint16_t InvalidKey = 523;
inline constexpr uint16_t ItemNotFound = 524;
inline constexpr uint16_t RejectedByStateMachine = 525;
inline constexpr uint16_t InvalidXml = 526;
inline constexpr uint16_t NotInitialized = 528;
inline constexpr uint16_t FunctionNotFound = 530;
inline constexpr uint16_t ComCreationFailed = 534;
inline constexpr uint16_t InvalidProgId = 535;
inline constexpr uint16_t NoProtocols = 536;
inline constexpr uint16_t OpenViews = 537;
inline constexpr uint16_t Busy = 538;
inline constexpr uint16_t DtmNotFound = 539;
inline constexpr uint16_t InterfaceNotSupported = 540;
inline constexpr uint16_t ParametersNotAccepted = 541;
inline constexpr uint16_t MissingAttribute = 545;
inline constexpr uint16_t GitRegistrationFailed = 548;
inline constexpr uint16_t ComError = 549;
inline constexpr uint16_t StandardException = 550;
inline constexpr uint16_t InvalidArgument = 551;
inline constexpr uint16_t ProtocolNotSupported = 557;
inline constexpr uint16_t InvalidXPath = 558;
inline constexpr uint16_t InvalidTag = 559;
inline constexpr uint16_t LockRefused = 561;
inline constexpr uint16_t UnlockRefused = 562;
inline constexpr uint16_t ChannelParametersNotAccepted = 569;
inline constexpr uint16_t MissingFile = 572;
inline constexpr uint16_t SchemaNotFound = 574;
inline constexpr uint16_t DeviceTypeNotSupported = 575;
inline constexpr uint16_t ChannelProtected = 577;
inline constexpr uint16_t ChannelNotFound = 582;
inline constexpr uint16_t RefusedByFrame = 583;
inline constexpr uint16_t NoPermission = 585;
}  // namespace ErrorCode

class CBaseException {
  public:
    CBaseException() = default;  // "no error yet": IsSet is false
    CBaseException(const Location& location, uint16_t code, std::u16string detail = {});
    // With a message of its own, for which there is no code: it is NotSpecified.
    CBaseException(const Location& location, std::u16string message, std::u16string detail);
    CBaseException(const Location& location, const _com_error& caught);
    CBaseException(const Location& location, const std::exception& caught);
    CBaseException(const Location& location, const CBaseException& caught);
    CBaseException(const Location& location, const IBaseExceptionAdapter& caught);
    CBaseException(const CBaseException&) = default;
    CBaseException& operator=(const CBaseException&) = default;
    virtual ~CBaseException() = default;

    // The thrower's message while the code is NotSpecified, else the code's text in the current language.
    virtual std::u16string GetMessage() const;
    [[noreturn]] virtual void Rethrow(const Location& location);  // throws a copy with the location in front

    bool IsSet() const { return isSet_; }
    uint16_t GetErrorCode() const { return code_; }
    const std::u16string& GetLocation() const { return location_; }  // newest entry first, a line each
    const std::u16string& GetDetail() const { return detail_; }
    void SetDetail(std::u16string detail) { detail_ = std::move(detail); }
    std::u16string GetErrorTextKey() const;
    void AddLocation(const Location& location);

    // Replaces the first "%m" by the message, then the first "%d" by the detail, then the first "%s" by the
    // location.
    std::u16string Format(std::u16string_view pattern) const;

    // Publishes the exception as the thread's COM error information; returns 0x80040000 | code.
    HRESULT SetErrorInfo(const GUID& classId, const GUID& interfaceId) const;

  private:
    std::u16string location_;
    std::u16string detail_;
    std::u16string message_;
    uint16_t code_ = ErrorCode::NotSpecified;
    bool isSet_ = false;
};

// Standard exceptions that carry a text where the standard ones can't.
class TextException : public std::exception {
  public:
    explicit TextException(std::string text) : text_(std::move(text)) {}
    explicit TextException(std::u16string_view text);
    const char* what() const noexcept override { return text_.c_str(); }

  private:
    std::string text_;
};

class MemoryException : public std::bad_alloc {
  public:
    explicit MemoryException(const char* text) : text_(text) {}  // a literal: nothing is allocated now
    const char* what() const noexcept override { return text_; }

  private:
    const char* text_;
};
