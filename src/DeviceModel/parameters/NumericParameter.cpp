/*
 * Converts between the raw number in the value wrapper and the engineering value that people read
 * and type, and checks typed numbers against the type and the ranges. Text from a user is parsed,
 * converted to raw, checked and only then stored; display goes the other way, through
 * ToEngineering and FormatValue. Ranges are held in raw units. The typed classes at the end read
 * and write the wrapper directly, without scaling or range check.
 */
#include "DeviceModel/parameters/NumericParameter.h"

#include <cmath>

#include "DeviceModel/parameters/IVirtualMemory.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"
#include "platform/text/Text.h"

void CNumericOptions::SetDisplayFormat(std::u16string_view format) {
    // FormatValue searches for small conversion letters only, so "%X" has to become "%x" to be
    // recognised.
    displayFormat_ = text::ToLower(format);
}

CNumericParameter::CNumericParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                                     DataType dataType, std::unique_ptr<CNumericValueWrapper> value)
    : CPrimitiveParameter(memory, id, name, dataType), type_(value->GetNumericType()) {
    SetKeepsByteOrder(false);
    SetValueWrapper(std::move(value));
}

void CNumericParameter::ReplaceRanges(std::vector<CNumericRange> ranges) {
    ranges_ = std::move(ranges);
    NotifyAttributeChanged();
}

void CNumericParameter::SetRangeMin(double minimum, uint32_t index) {
    // Without ranges the index is ignored and the new range is open at the top. An index past the
    // end changes nothing.
    if (ranges_.empty())
        AddRange(minimum, CNumericRange::Highest);
    else if (index < ranges_.size())
        ranges_[index].minimum = minimum;
    NotifyAttributeChanged();
}

void CNumericParameter::SetRangeMax(double maximum, uint32_t index) {
    // Creates no range, unlike SetRangeMin, so on an empty list the minimum has to be set first.
    if (index < ranges_.size()) ranges_[index].maximum = maximum;
    NotifyAttributeChanged();
}

bool CNumericParameter::IsInRange(double rawValue) const {
    constexpr double kTolerance = 0.00001;
    if (ranges_.empty()) return true;
    // One matching range is enough: with 0 to 10 and 20 to 30, 15 is refused and 25 accepted. The
    // tolerance absorbs rounding from the conversion, so 10.000005 still passes. NaN matches no
    // range.
    return std::ranges::any_of(ranges_, [rawValue](const CNumericRange& range) {
        return (rawValue >= range.minimum || std::fabs(range.minimum - rawValue) <= kTolerance) &&
               (rawValue <= range.maximum || std::fabs(rawValue - range.maximum) <= kTolerance);
    });
}

bool CNumericParameter::IsValueInRange() const {
    return IsInRange(GetNumber().GetDouble());
}

bool CNumericParameter::HasUnrestrictedRange() const {
    return ranges_.size() == 1 && ranges_[0].minimum == type_.minimum && ranges_[0].maximum == type_.maximum;
}

bool CNumericParameter::HasRestrictingRange() const {
    // Compares with the limits of double, not those of the type. A range equal to the limits of a
    // narrower type therefore counts as restricting here, while HasUnrestrictedRange is true for
    // it.
    return std::ranges::any_of(ranges_, [](const CNumericRange& range) {
        return range.minimum != CNumericRange::Lowest || range.maximum != CNumericRange::Highest;
    });
}

void CNumericParameter::SetDisplayFormat(std::u16string_view format) {
    options_.SetDisplayFormat(format);
    NotifyAttributeChanged();
}

void CNumericParameter::SetEditFormat(std::u16string_view format) {
    options_.SetEditFormat(format);
    NotifyAttributeChanged();
}

void CNumericParameter::SetScalingFactor(double factor) {
    scalingFactor_ = factor;
    NotifyAttributeChanged();
}

void CNumericParameter::SetOffset(double offset) {
    offset_ = offset;
    NotifyAttributeChanged();
}

void CNumericParameter::SetDefaultValue(double engineeringValue) {
    defaultValue_ = engineeringValue;
    NotifyAttributeChanged();
}

// The catalogue's own values aren't held against its ranges.
void CNumericParameter::ApplyDefaultValue() {
    const double number = ToNumber(defaultValue_);
    // A default that the type can't hold leaves the current value untouched.
    if (type_.Holds(number)) GetNumber().SetNumber(number);
}

double CNumericParameter::ToEngineering() const {
    return (GetNumber().GetDouble() + offset_) * scalingFactor_;
}

double CNumericParameter::FromEngineering(double engineeringValue) const {
    // Inverse of ToEngineering. With offset 10 and factor 0.5, raw 40 shows as 25, and 25 / 0.5 -
    // 10 gives 40 again. The factor must not be 0.
    return engineeringValue / scalingFactor_ - offset_;
}

// The first conversion letter that the display format has decides as what the value is printed.
std::u16string CNumericParameter::FormatValue(double engineeringValue) const {
    const std::u16string& format = options_.GetDisplayFormat();
    // The search starts behind the first character, normally the percent sign; an empty format has
    // no letter.
    const auto has = [&format](char16_t letter) { return format.find(letter, 1) != format.npos; };
    const int32_t whole = text::TruncateToInt32(engineeringValue);
    // Goes through 64 bits because an unsigned 32-bit value such as 4000000000 doesn't fit into
    // int32_t.
    const auto unsignedWhole = static_cast<uint32_t>(text::TruncateToInt64(engineeringValue));

    if (type_.IsFloatingPoint()) {
        // Two decimals up to a magnitude of 1e9, beyond that the shorter %G form. A small negative
        // such as -0.001 would print as "-0.00", so the sign is dropped.
        if (format.empty() || has(u'g')) {
            if (std::fabs(engineeringValue) > 1e9) return text::Format(u"%G", engineeringValue);
            const std::u16string result = text::Format(u"%01.2f", engineeringValue);
            return result == u"-0.00" ? u"0.00" : result;
        }
        if (has(u'f')) return text::Format(format, engineeringValue);
        if (has(u'd')) return text::Format(format, whole);
        if (has(u'u')) return text::Format(format, unsignedWhole);
        if (has(u'x')) return text::Format(format, whole);
        return text::Format(format, engineeringValue);
    }

    if (has(u'f')) return text::Format(format, engineeringValue);
    // Relies on the order of DataType: the signed and the index types have to stay at or above
    // Int8.
    const bool isSigned = GetDataType() >= DataType::Int8;  // so are the index types
    const bool printsUnsigned = has(u'u') && !has(u'd') && !has(u'x');
    const std::u16string_view integerFormat = format.empty() ? u"%d" : std::u16string_view(format);
    return isSigned && !printsUnsigned ? text::Format(integerFormat, whole)
                                       : text::Format(integerFormat, unsignedWhole);
}

std::u16string CNumericParameter::GetDisplayValue() const {
    const double value = ToEngineering();
    if (type_.IsFloatingPoint()) {
        // NaN and infinity get fixed markers before FormatValue would try to turn them into whole
        // numbers.
        if (std::isnan(value)) return u"-/-";
        if (std::isinf(value)) return value > 0 ? u">>>" : u"<<<";
    }
    return FormatValue(value);
}

bool CNumericParameter::SetFromEngineeringValue(std::u16string_view text, std::u16string& error) {
    double engineeringValue = 0.0;
    try {
        engineeringValue = CConversions::to_double(text);
    } catch (const std::exception&) {
        error = GetFormatErrorText();
        return false;
    }
    const double number = ToNumber(engineeringValue);
    const bool isHeld = type_.Holds(number);
    // The 24-bit types leave by exception here, before the range check, so callers need to handle
    // that besides a false result.
    if (!isHeld && type_.size == 3) GetNumber().RaiseOutOfRange();
    // The range check sees the unrounded number: with factor 1, offset 0 and a maximum of 100, an
    // integer parameter refuses 100.4 although it rounds to 100.
    if (isHeld && IsInRange(FromEngineering(engineeringValue))) {
        GetNumber().SetNumber(number);
        return true;
    }
    error = GetRangeErrorText();
    return false;
}

// As the type keeps it.
double CNumericParameter::ToNumber(double engineeringValue) const {
    const double rawValue = FromEngineering(engineeringValue);
    // Rounding makes up for inexact division: 0.3 / 0.1 comes out just below 3, and truncation
    // would store 2.
    return type_.IsFloatingPoint() ? rawValue : std::round(rawValue);
}

bool CNumericParameter::ValidateNumeric(std::u16string& error) const {
    const double value = GetNumber().GetDouble();
    // Tested separately because IsInRange accepts everything when there are no ranges.
    const bool isNumber =
        !std::isnan(value) && !(type_.form == NumericType::Form::Float && std::isinf(value));
    if (isNumber && IsInRange(value)) return Validate(error);
    error = GetRangeErrorText();
    return false;
}

std::u16string CNumericParameter::GetMinValueText() const {
    const CNumericRange* range = GetFirstRange();
    // An end still at Lowest counts as not set, and the type's limit is shown instead.
    // GetMaxValueText treats Highest the same way.
    return range && range->minimum != CNumericRange::Lowest ? FormatValue(range->minimum * scalingFactor_)
                                                            : GetTypeLimitText(type_.minimum);
}

std::u16string CNumericParameter::GetMaxValueText() const {
    const CNumericRange* range = GetFirstRange();
    return range && range->maximum != CNumericRange::Highest ? FormatValue(range->maximum * scalingFactor_)
                                                             : GetTypeLimitText(type_.maximum);
}

std::u16string CNumericParameter::GetTypeLimitText(double limit) const {
    const bool isIndex = GetDataType() != type_.code;  // its limits are those of the array it selects from
    return isIndex ? u"" : CConversions::to_string(limit);
}

std::u16string CNumericParameter::GetRangeErrorText() const {
    // Only the first range is named in the message, even when several were tried.
    const CNumericRange range =
        GetFirstRange() ? *GetFirstRange() : CNumericRange{type_.minimum, type_.maximum};
    return text::Format(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE"),
                        range.minimum * scalingFactor_, range.maximum * scalingFactor_);
}

std::u16string CNumericParameter::GetFormatErrorText() const {
    return GetLanguageText(u"EDMERROR_INVALID_NUMBER_FORMAT");
}

void CUInt8Parameter::OnEditDiscarded() {
    // Takes the value that is current after the discard as the one to return to, unless it is
    // missing.
    if (IsOpenBreakoutSetting() && !GetValueWrapper()->IsMissing()) SaveRestoreValue(GetValue());
}

void CUInt8Parameter::SaveRestoreValue(uint8_t value) {
    // The no-limit mark is skipped so that the last real limit survives: after 80 and then 101,
    // the restore value is still 80.
    if (value != kNoLimit) restoreValue_ = value;
}

CUInt16Parameter& CUInt16Parameter::SetValue(uint16_t value) {
    GetValueWrapper()->SetUShort(value);
    return *this;
}

int32_t CUInt16Parameter::DivideBy(int32_t divisor) const {
    if (divisor == 0) throw std::invalid_argument("Division by zero");
    // The unsigned value is widened to int before dividing, so a negative divisor works: 7 / -2
    // gives -3.
    return GetValue() / divisor;
}

CInt8Parameter& CInt8Parameter::SetValue(int8_t value) {
    GetValueWrapper()->SetChar(value);
    return *this;
}

CInt16Parameter& CInt16Parameter::SetValue(int16_t value) {
    GetValueWrapper()->SetShort(value);
    return *this;
}

void CInt16Parameter::Increment() {
    // The sum is computed as int, so 32767 + 1 doesn't overflow; the cast then makes it -32768.
    SetValue(static_cast<int16_t>(GetValue() + 1));
}

CInt32Parameter& CInt32Parameter::SetValue(int32_t value) {
    GetValueWrapper()->SetInt(value);
    return *this;
}

CFloatParameter& CFloatParameter::SetValue(float value) {
    GetValueWrapper()->SetFloat(value);
    return *this;
}

CDoubleParameter& CDoubleParameter::SetValue(double value) {
    // Takes the raw number; an engineering value has to pass through FromEngineering first.
    GetValueWrapper()->SetDouble(value);
    return *this;
}
