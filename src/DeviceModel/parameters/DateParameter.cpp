/*
 * Keeps a date as three bytes in the parameter memory and converts it to and from year-month-day
 * text. A table of fields gives each part its byte offset, base and range, and Get and Set work
 * from it for all three. Typed text runs from the parameter to SetString, which parses and checks
 * the whole date before Set writes it byte by byte.
 */
#include "DeviceModel/parameters/DateParameter.h"

#include <stdexcept>

#include "DeviceModel/parameters/ByteValueWrapper.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"
#include "platform/text/Text.h"

namespace {

// Stored date:
//   u8  day
//   u8  month
//   u8  year - 1900
struct Field {
    uint32_t offset;
    int32_t base;  // the number that is stored as 0
    // The limits apply to the number itself, not to the stored byte.
    int32_t first;
    int32_t last;
    const char16_t* errorKey;
};

constexpr Field kDay = {0, 0, 1, 31, u"DATETIME_PARAMETER_INVALID_FORMAT_DAYOFMONTH"};
constexpr Field kMonth = {1, 0, 1, 12, u"DATETIME_PARAMETER_INVALID_FORMAT_MONTH"};
// One byte holds 0 to 255, hence 1900 to 2155: 2024 is stored as 124.
constexpr Field kYear = {2, 1900, 1900, 2155, u"DATETIME_PARAMETER_INVALID_FORMAT_YEAR"};

void Check(const Field& field, int32_t number) {
    if (number < field.first || number > field.last)
        throw std::range_error(text::ToUtf8(GetLanguageText(field.errorKey)));
}

[[noreturn]] void ThrowInvalidFormat() {
    throw TextException(GetLanguageText(u"DATEPARAMETER_INVALID_DATE_FORMAT"));
}

// Both take what they read from the front of the text.
int32_t TakeNumber(std::u16string_view& text, size_t digits) {
    while (!text.empty() && CStringUtilities::IsWhiteSpace(text.front()))
        text.remove_prefix(1);
    const auto number = text::ParseInt32(text.substr(0, digits), 10);
    if (number.length == 0) ThrowInvalidFormat();
    // Takes away just the characters that were parsed, so a number may be shorter than its digit
    // limit.
    text.remove_prefix(number.length);
    return number.value;
}

void TakeDash(std::u16string_view& text) {
    if (!text.starts_with(u'-')) ThrowInvalidFormat();
    text.remove_prefix(1);
}

}  // namespace

class CDateParameter::CDateValueWrapper final : public CByteValueWrapper {
  public:
    // The base class reserves three zero bytes, which read as 1900-00-00.
    CDateValueWrapper(IVirtualMemory& memory, int32_t parameterId)
        : CByteValueWrapper(DataType::Date, memory, parameterId, 3) {}

    std::u16string ToString(uint16_t) const override {
        return text::Format(u"%04d-%02d-%02d", Get(kYear), Get(kMonth), Get(kDay));
    }

    void SetString(std::u16string_view text, uint16_t) override {
        const int32_t year = TakeNumber(text, 4);
        TakeDash(text);
        const int32_t month = TakeNumber(text, 2);
        TakeDash(text);
        const int32_t day = TakeNumber(text, 2);  // whatever follows is ignored
        // All of them first: a refused date changes nothing.
        Check(kDay, day);
        Check(kMonth, month);
        Check(kYear, year);
        // Spans all three fields; each Set opens a scope of its own inside this one.
        const ValueScope scope(GetMemory());
        Set(kDay, day);
        Set(kMonth, month);
        Set(kYear, year);
    }

    void SetDay(uint8_t day, uint16_t) override { Set(kDay, day); }
    uint8_t GetDay(uint16_t) const override { return static_cast<uint8_t>(Get(kDay)); }
    void SetMonth(uint8_t month, uint16_t) override { Set(kMonth, month); }
    uint8_t GetMonth(uint16_t) const override { return static_cast<uint8_t>(Get(kMonth)); }
    void SetYear(int16_t year, uint16_t) override { Set(kYear, year); }
    int16_t GetYear(uint16_t) const override { return static_cast<int16_t>(Get(kYear)); }

  private:
    int32_t Get(const Field& field) const { return Read()[field.offset] + field.base; }

    void Set(const Field& field, int32_t number) {
        Check(field, number);
        const ValueScope scope(GetMemory());
        // AddIfMissing comes first: when it returns true, the byte is written and reported even if
        // it equals the number already. Otherwise an unchanged field is neither written nor
        // reported, so going from 2000-01-01 to 2000-02-01 notifies once.
        if (!AddIfMissing() && number == Get(field)) return;
        const uint8_t byte = static_cast<uint8_t>(number - field.base);
        Write({&byte, 1}, field.offset);
        GetMemory().NotifyValueChanged(GetParameterId());
    }
};

CDateParameter::CDateParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name)
    : CPrimitiveParameter(memory, id, name, DataType::Date) {
    SetValueWrapper(std::make_unique<CDateValueWrapper>(memory, id));
}

void CDateParameter::ApplyDefaultValue() {
    // Set checks each field by itself, so the order of the three doesn't matter.
    GetValueWrapper()->SetMonth(1);
    GetValueWrapper()->SetYear(2000);
    GetValueWrapper()->SetDay(1);
}

std::u16string CDateParameter::GetDisplayValue() const {
    return GetValueWrapper()->ToString();
}

bool CDateParameter::SetFromEngineeringValue(std::u16string_view text, std::u16string& error) {
    try {
        GetValueWrapper()->SetString(text);
        return true;
    } catch (...) {
        // One text stands for every failure, also for the more exact messages that Check raises.
        error = GetLanguageText(u"DATEPARAMETER_INVALID_DATE_FORMAT");
        return false;
    }
}
