/*
 * Holds a number together with a list of entries that describe its values, and sets it from typed
 * text or from a default. Text is parsed by the width of the value, put to Accepts, which a
 * derived type can decide, and only then stored through the value wrapper. Descriptions, helps and
 * the selected index all rest on FindEntry's search by value.
 */
#include "DeviceModel/parameters/EnumParameter.h"

#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

namespace {

constexpr char16_t kUnknownValue[] = u"UNKNOWN_VALUE";

uint32_t ParseUnsigned(std::u16string_view text, uint32_t size) {
    switch (size) {
        case 1:
            return CConversions::to_byte(text, 10);
        case 2:
            return CConversions::to_ushort(text, 10);
        // Values of 3 and of 4 bytes both come here.
        default:
            return CConversions::to_ulong(text, 10);
    }
}

}  // namespace

CEnumeratedParameter::CEnumeratedParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                                           DataType dataType, std::unique_ptr<CNumericValueWrapper> value)
    : CPrimitiveParameter(memory, id, name, dataType) {
    SetKeepsByteOrder(false);
    SetValueWrapper(std::move(value));
}

void CEnumeratedParameter::ApplyDefaultValue() {
    // With neither of the two, as for an enumeration without entries, the value stays as it is.
    const std::optional<uint32_t> value = defaultValue_ ? defaultValue_ : GetInitialValue();
    // Cuts the number to the width of the value: for 1 byte the mask is UINT32_MAX >> 24 = 0xFF,
    // so 0x1FF is stored as 0xFF. The size must be 1 to 4, or the shift is out of range.
    if (value) GetValueWrapper()->SetUInt(*value & UINT32_MAX >> (32 - 8 * GetSize()));
}

std::u16string CEnumeratedParameter::GetDisplayValue() const {
    return GetValueWrapper()->ToString();
}

bool CEnumeratedParameter::SetFromEngineeringValue(std::u16string_view text, std::u16string& error) {
    if (text.empty()) {
        error = GetLanguageText(u"ENUMPARAMETER_EMPTY_STRING");
        return false;
    }
    try {
        const uint32_t value = ParseUnsigned(text, GetSize());
        if (!Accepts(value)) {
            error = GetLanguageText(u"ENUMPARAMETER_VALUE_NOT_DEFINED");
            return false;
        }
        GetValueWrapper()->SetUInt(value);
        return true;
    } catch (...) {
        // Errors of the conversion and of SetUInt both end here.
        error = GetLanguageText(u"ENUMPARAMETER_INVALID_VALUE");
        return false;
    }
}

const CPossibleEnumValue* CEnumeratedParameter::FindEntry(uint32_t value) const {
    const auto entry = std::ranges::find(entries_, value, &CPossibleEnumValue::value);
    return entry == entries_.end() ? nullptr : &*entry;
}

std::u16string CEnumeratedParameter::GetDescriptionKey(uint32_t value) const {
    const CPossibleEnumValue* entry = FindEntry(value);
    return entry ? entry->descriptionKey : kUnknownValue;
}

std::u16string CEnumeratedParameter::GetHelpKey(uint32_t value) const {
    const CPossibleEnumValue* entry = FindEntry(value);
    return entry ? entry->helpKey : kUnknownValue;
}

void CEnumParameter::AddEnumValue(uint32_t value, std::u16string descriptionKey, std::u16string helpKey) {
    AddEntry({value, std::move(descriptionKey), std::move(helpKey)});
}

std::optional<uint32_t> CEnumParameter::GetValueAt(uint32_t index) const {
    if (index >= GetEntryCount()) return std::nullopt;
    return GetEntries()[index].value;
}

std::u16string CEnumParameter::GetSelectedDescription() const {
    return GetDescriptionForValue(GetValueWrapper()->GetUInt());
}

std::u16string CEnumParameter::GetSelectedHelp() const {
    return GetHelpForValue(GetValueWrapper()->GetUInt());
}

uint32_t CEnumParameter::GetSelectedIndex() const {
    const CPossibleEnumValue* entry = FindEntry(GetValueWrapper()->GetUInt());
    // The index is the entry's distance from the start of the list: with entries 10, 20 and 30,
    // the value 30 gives 2. A value without an entry gives 0, the same as the first entry.
    return entry ? static_cast<uint32_t>(entry - GetEntries().data()) : 0;
}

std::optional<uint32_t> CEnumParameter::GetInitialValue() const {
    // The first entry is the default; an empty list has none.
    return GetValueAt(0);
}

CEnum8Parameter& CEnum8Parameter::SetValue(uint8_t value) {
    GetValueWrapper()->SetUChar(value);
    return *this;
}

bool CEnum8Parameter::SetFromEngineeringValue(std::u16string_view text, std::u16string& error) {
    if (!CEnumParameter::SetFromEngineeringValue(text, error)) return false;
    // Refused text has returned above and leaves the origin alone.
    if (GetValueWrapper()->EqualsWorkingCopy()) SetValueOrigin(ValueOrigin::User);
    return true;
}
