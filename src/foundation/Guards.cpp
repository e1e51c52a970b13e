#include "foundation/Guards.h"

#include "foundation/Conversions.h"
#include "foundation/Logger.h"
#include "platform/com/Bstr.h"

CaughtException DescribeCurrentException(const Location& location) {
    try {
        throw;
    } catch (const CBaseException& caught) {
        return {CBaseException(location, caught), caught.GetLocation(), std::nullopt};
    } catch (const _com_error& caught) {
        return {CBaseException(location, caught), location.Text(), u"COM exception"};
    } catch (const _bstr_t& caught) {
        return {CBaseException(location, caught.str(), u""), location.Text(), caught.str()};
    } catch (const std::exception& caught) {
        return {CBaseException(location, caught), location.Text(), u"C++ Exception"};
    } catch (const IBaseExceptionAdapter& caught) {
        return {CBaseException(location, caught), caught.GetLocation(),
                u"IBaseExceptionAdapter Exception, ErrorCode=" +
                    CConversions::to_string(uint32_t{caught.GetErrorCode()})};
    } catch (...) {
        return {CBaseException(location, ErrorCode::Unknown), location.Text(), u"Unhandled Exception"};
    }
}

void LogCurrentException(std::u16string_view context, const Location& location) {
    const CaughtException caught = DescribeCurrentException(location);
    GetLogger()->Log(LogLevel::Error, context, caught.location,
                     caught.text ? *caught.text : caught.converted.GetMessage(),
                     caught.converted.GetDetail());
}

void LogError(std::u16string_view context, const CBaseException& error) {
    GetLogger()->Log(LogLevel::Error, context, error.GetLocation(), error.GetMessage(), error.GetDetail());
}
