// <ControlData tag="21" name="actuator_position_var" label="Actuator position" value="12.5" unit="%"
//              dynamic="0" available="1" modified="0" parameterID="21" tooltip="..." refreshing="1"
//              handling="ParameterHandlingRead" enabled="0" visible="1" valueType="EFloat" min="0"
//              max="100">
//     <Validator type="numericRange_double" min="0" max="100"/>
// </ControlData>
//
// Enumerations have a ChoiceCollection and a selectedIndex, bit enumerations a BitEnumeratorList, texts a
// stringLength. The first attributes are always there, "enabled" only as "0".
#include "DeviceModel/layout/ParameterDescription.h"

#include "DeviceModel/layout/UILayoutDescription.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/Collection.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ImageParameter.h"
#include "DeviceModel/parameters/IndexParameter.h"
#include "DeviceModel/parameters/StringParameter.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"

namespace {

constexpr std::u16string_view kNothing = u"<ControlData />";
constexpr std::u16string_view kTemplate =
    u"<ControlData tag='' name='' label='' value='' unit='' dynamic='0' available='1' enabled='1' "
    u"modified='0'/>";

struct TypeName {
    DataType type;
    std::u16string_view name;
};
constexpr TypeName kTypeNames[] = {
    {DataType::UInt8, u"EUInt8"},
    {DataType::UInt16, u"EUInt16"},
    {DataType::UInt24, u"EUInt24"},
    {DataType::UInt32, u"EUInt32"},
    {DataType::Int8, u"EInt8"},
    {DataType::Int16, u"EInt16"},
    {DataType::Int24, u"EInt24"},
    {DataType::Int32, u"EInt32"},
    {DataType::Index8, u"EIndex8"},
    {DataType::Index16, u"EIndex16"},
    {DataType::Index24, u"EIndex24"},
    {DataType::Index32, u"EIndex32"},
    {DataType::Float, u"EFloat"},
    {DataType::Double, u"EDouble"},
    {DataType::Enum8, u"EEnum8"},
    {DataType::Enum16, u"EEnum16"},
    {DataType::Enum24, u"EEnum24"},
    {DataType::Enum32, u"EEnum32"},
    {DataType::BitEnum8, u"EBitEnum8"},
    {DataType::BitEnum16, u"EBitEnum16"},
    {DataType::BitEnum24, u"EBitEnum24"},
    {DataType::BitEnum32, u"EBitEnum32"},
    {DataType::PackedAscii, u"EPackedAscii"},
    {DataType::Ascii, u"EAscii"},
    {DataType::BitString, u"EBitString"},
    {DataType::OctetString, u"EOctetString"},
    {DataType::Date, u"EDate"},
};

std::u16string_view GetTypeName(DataType type) {
    const auto found = std::ranges::find(kTypeNames, type, &TypeName::type);
    return found == std::end(kTypeNames) ? u"EUnknownValueType" : found->name;
}

std::u16string_view GetHandlingName(Handling handling) {
    switch (handling) {
        case Handling::Read:
            return u"ParameterHandlingRead";
        case Handling::Write:
            return u"ParameterHandlingWrite";
        case Handling::ReadWrite:
            return u"ParameterHandlingBoth";
        default:
            return u"ParameterHandlingNone";
    }
}

// Of a bit, by its status class.
std::u16string_view GetStatusName(int32_t statusClass) {
    constexpr std::u16string_view names[] = {u"ok",
                                             u"warning",
                                             u"error",
                                             u"normal",
                                             u"maintenance_required",
                                             u"out_of_specification",
                                             u"function_check",
                                             u"failure"};
    return names[statusClass >= 0 && statusClass < std::ssize(names) ? statusClass : 0];
}

std::u16string TextOrNothing(std::u16string_view key) {
    return key.empty() ? std::u16string() : GetLanguageText(key);
}

// An older data set can lack the value. All else of the parameter is shown nevertheless.
template <class Read>
auto ReadOrNothing(Read&& read) -> decltype(read()) {
    try {
        return read();
    } catch (const MissingValue&) {
        return {};
    }
}

// What the parameter's type needs

void DescribeNumber(const CNumericParameter& number, const CXmlBuilder& data, bool withValidators) {
    const std::u16string minimum = number.GetMinValueText();
    const std::u16string maximum = number.GetMaxValueText();
    data.SetAttribute(u"min", minimum);
    data.SetAttribute(u"max", maximum);
    const CNumericOptions& options = number.GetNumericOptions();
    const std::u16string& format =
        options.GetEditFormat().empty() ? options.GetDisplayFormat() : options.GetEditFormat();
    if (!format.empty()) data.SetAttribute(u"editFormat", format);
    if (!withValidators) return;
    const bool hasDecimals = FamilyOf(number.GetDataType()) == DataFamily::Float ||
                             options.GetDisplayFormat().find(u'f') != std::u16string::npos;
    CSharedUITags::AddValidator(data.GetElement(), hasDecimals, minimum, maximum);
}

void DescribeChoices(const CEnumParameter& choice, const CXmlBuilder& data) {
    for (const CPossibleEnumValue& entry : choice.GetEntries())
        CSharedUITags::AddChoice(data.GetElement(), GetLanguageText(entry.descriptionKey),
                                 CConversions::to_string(entry.value));
    data.SetAttribute(u"selectedIndex", ReadOrNothing([&] { return choice.GetSelectedIndex(); }));
}

void DescribeIndex(const CPrimitiveParameter& index, const CXmlBuilder& data) {
    const int32_t arrayId = dynamic_cast<const IIndexParameter&>(index).GetIndexArrayId();
    if (const auto* array = dynamic_cast<const CHARTIndexArray*>(index.GetMemory().LookupParameter(arrayId)))
        for (const ArrayElement& element : array->GetElements())
            CSharedUITags::AddChoice(data.GetElement(), GetLanguageText(element.labelKey),
                                     CConversions::to_string(static_cast<uint32_t>(element.index)));
    data.SetAttribute(u"selectedIndex", ReadOrNothing([&] { return index.GetValueWrapper()->GetUInt(); }));
}

void DescribeBits(const CBitEnumParameter& bits, const CXmlBuilder& data) {
    for (const CPossibleEnumValue& bit : bits.GetEntries())
        CSharedUITags::AddBitEnumerator(data.GetElement(), GetLanguageText(bit.descriptionKey), bit.value,
                                        TextOrNothing(bit.helpKey), GetStatusName(bit.statusClass));
}

void DescribeType(const CPrimitiveParameter& parameter, CParameterDescriptionBuilder& builder,
                  const CXmlBuilder& data, bool withValidators) {
    switch (FamilyOf(parameter.GetDataType())) {
        case DataFamily::Integer:
        case DataFamily::Float:
            return DescribeNumber(static_cast<const CNumericParameter&>(parameter), data, withValidators);
        case DataFamily::Index:
            return DescribeIndex(parameter, data);
        case DataFamily::Enumeration:
            return DescribeChoices(static_cast<const CEnumParameter&>(parameter), data);
        case DataFamily::BitEnumeration:
            return DescribeBits(static_cast<const CBitEnumParameter&>(parameter), data);
        case DataFamily::Text: {
            const uint32_t length = static_cast<const CStringParameter&>(parameter).GetLength();
            const bool isHexadecimal = parameter.GetDataType() == DataType::OctetString;
            return data.SetAttribute(u"stringLength", isHexadecimal ? 2 * length : length);
        }
        case DataFamily::Date:
            return;
        case DataFamily::Custom:
            return builder.AddCustomAttributes(parameter, data.GetElement());
    }
}

void DescribePrimitive(const CPrimitiveParameter& parameter, CParameterDescriptionBuilder& builder,
                       const CXmlBuilder& data, bool withValidators) {
    data.SetAttribute(u"tag", parameter.GetId());
    data.SetAttribute(u"parameterID", parameter.GetId());
    data.SetAttribute(u"name", parameter.GetName());
    data.SetAttribute(u"label", TextOrNothing(parameter.GetLabel()));
    data.SetAttribute(u"value", ReadOrNothing([&] { return parameter.GetDisplayValue(); }));
    data.SetAttribute(u"unit", ReadOrNothing([&] { return parameter.GetUnit(); }));
    if (!parameter.GetHelp().empty()) data.SetAttribute(u"tooltip", GetLanguageText(parameter.GetHelp()));
    data.SetAttribute(u"modified", !parameter.GetValueWrapper()->EqualsWorkingCopy());

    const IVirtualMemory* const store = builder.GetParameterStore();
    if (parameter.IsRefreshing() && store && store->IsOnline()) data.SetAttribute(u"refreshing", true);
    std::u16string error;
    if (!parameter.Validate(error) && !error.empty()) data.SetAttribute(u"semanticError", error);
    const Handling handling = parameter.GetHandling();
    data.SetAttribute(u"handling", GetHandlingName(handling));
    if (handling == Handling::Read) data.SetAttribute(u"enabled", false);
    data.SetAttribute(u"visible", parameter.IsVisible());
    data.SetAttribute(u"valueType", GetTypeName(parameter.GetDataType()));
    if (parameter.IsOpenBreakoutSetting()) data.SetAttribute(u"openBreakoutSetting", true);
    DescribeType(parameter, builder, data, withValidators);
}

bool IsValueOutdated(const CParameterBase& parameter, const CParameterDescriptionBuilder& builder) {
    return !parameter.IsComputed() &&
           CParameterBase::CurrentTimeStamp() - parameter.GetTimeStamp() > builder.GetMaxValueAge();
}

}  // namespace

void FillParameterControlData(const CParameterBase& parameter, CParameterDescriptionBuilder& builder,
                              const IXMLDOMElementPtr& controlData, bool withValidators) {
    const CXmlBuilder data(controlData);
    if (const auto* primitive = dynamic_cast<const CPrimitiveParameter*>(&parameter)) {
        DescribePrimitive(*primitive, builder, data, withValidators);
    } else if (const auto* image = dynamic_cast<const CImageParameter*>(&parameter)) {
        data.SetAttribute(u"tag", image->GetId());
        data.SetAttribute(u"imagePath", MakeAbsolutePath(GetLanguageText(image->GetImagePath())));
    }
}

ParameterState GetParameterState(const CParameterBase* parameter,
                                 const CParameterDescriptionBuilder& builder) {
    ParameterState state;
    const IVirtualMemory* const store = builder.GetParameterStore();
    if (!parameter || !store) return state;
    const bool isOnline = store->IsOnline();
    if (parameter->IsCommunicated() && isOnline && IsValueOutdated(*parameter, builder))
        state.isAvailable = false;
    const auto* primitive = dynamic_cast<const CPrimitiveParameter*>(parameter);
    if (!primitive || !primitive->IsVisible()) return state;
    if (primitive->GetValueWrapper()->IsMissing()) {
        state.isAvailable = !isOnline;  // else nobody could enter it
        return state;
    }
    // In the data set the user can give a setting its value himself.
    if (!primitive->IsValid() && (isOnline || !primitive->IsSetting())) state.isAvailable = false;
    if (primitive->GetHandling() == Handling::Write) state.isAvailable = true;

    state.isOutdated = !state.isAvailable && primitive->IsValid() && parameter->GetTimeStamp() != 0 &&
                       primitive->IsSetting();
    if (primitive->GetSource()) {
        const ParameterState source = GetParameterState(primitive->GetSource(), builder);
        state.isAvailable = source.isAvailable;
        state.isOutdated = source.isOutdated;
    }

    const auto* number = dynamic_cast<const CNumericParameter*>(primitive);
    state.hasSemanticError =
        !(number ? number->ValidateNumeric(state.errorText) : primitive->Validate(state.errorText));
    state.isChanged = !primitive->GetValueWrapper()->EqualsWorkingCopy();
    return state;
}

std::u16string CParameterDescriptionBuilder::GetParameterDescription(uint32_t parameterId, bool enabled) {
    std::u16string description(kNothing);
    if (!store_) return description;
    const ValueScope scope(*store_);
    const CParameterBase* const parameter = store_->GetParameter(static_cast<int32_t>(parameterId));
    if (!parameter) return description;
    LogErrors(u"", u"CParameterDescriptionBuilder::GetParameterDescription", [&] {
        const CXmlBuilder data(kTemplate);
        FillParameterControlData(*parameter, *this, data.GetElement(), true);
        const ParameterState state = GetParameterState(parameter, *this);
        data.SetAttribute(u"available", state.isAvailable);
        if (state.isOutdated) data.SetAttribute(u"outdated", true);
        if (state.hasSemanticError) data.SetAttribute(u"semanticError", state.errorText);
        if (!enabled) data.SetAttribute(u"enabled", false);
        if (data.GetElement()->getAttribute(u"enabled").ToText() == u"1")
            data.GetElement()->removeAttribute(u"enabled");
        description = data.GetElement()->xml();
    });
    return description;
}

std::u16string CParameterDescriptionBuilder::GetParameterDescription(uint32_t parameterId,
                                                                     ParameterCategory& category) {
    category = GetCategory(parameterId);
    return GetParameterDescription(parameterId, true);
}

ParameterCategory CParameterDescriptionBuilder::GetCategory(uint32_t parameterId) {
    const CParameterBase* const parameter =
        store_ ? store_->GetParameter(static_cast<int32_t>(parameterId)) : nullptr;
    if (!parameter || parameter->GetKind() > ParameterKind::Collection) return ParameterCategory::Other;
    const auto* primitive = dynamic_cast<const CPrimitiveParameter*>(parameter);
    if (!primitive) return ParameterCategory::NotPrimitive;
    switch (FamilyOf(primitive->GetDataType())) {
        case DataFamily::Integer:
        case DataFamily::Float:
            return ParameterCategory::Numeric;
        case DataFamily::Text:
            return ParameterCategory::String;
        case DataFamily::Index:
        case DataFamily::Enumeration:
            return ParameterCategory::Enumeration;
        case DataFamily::BitEnumeration:
            return ParameterCategory::BitEnumeration;
        case DataFamily::Date:
            return ParameterCategory::DateAndTime;
        case DataFamily::Custom:
            break;
    }
    return GetCustomCategory(*primitive);
}
