// <ExportedVariables>
//     <fdt:DtmVariables name="DTM Variables">
//         <fdt:DtmVariable name="opening_torque_setting_var">
//             <fdt:Value>
//                 <fdt:Variant dataType="int" byteLength="1"><fdt:NumberData number="70"/></fdt:Variant>
//             </fdt:Value>
//             <fdt:Unit>...</fdt:Unit>                    only with a unit
//             <fdt:Ranges>...</fdt:Ranges>                only of a limited number
//             <fdt:StatusInformation readAccess="1" writeAccess="0">
//                 <fdt:EnumeratorEntry index="0" name=""/>
//             </fdt:StatusInformation>
//         </fdt:DtmVariable>
//     </fdt:DtmVariables>
// </ExportedVariables>
#include "DeviceModel/services/ExportService.h"

#include <algorithm>

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "fdt/documents/DTMParameterDocument.h"
#include "foundation/Conversions.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

// How a type appears in the document, and where its value is read from.
struct ExportedType {
    DataType type;
    int32_t fdtType;  // as in DataTypeToString
    std::u16string_view path;
    std::u16string_view attribute;
    std::u16string_view failure;  // in the log
};
constexpr std::u16string_view kNumber = u".//fdt:NumberData";
constexpr std::u16string_view kChoice =
    u".//fdt:Value/fdt:Variant/fdt:EnumeratorVariable/fdt:Variable/fdt:EnumeratorEntry";
constexpr std::u16string_view kBits =
    u".//fdt:Value/fdt:Variant/fdt:BitEnumeratorVariable/fdt:BitVariable/fdt:EnumeratorEntry";
constexpr std::u16string_view kString = u".//fdt:Value/fdt:Variant/fdt:StringData";
constexpr std::u16string_view kTime = u".//fdt:Value/fdt:Variant/fdt:TimeData";

constexpr std::u16string_view kNumberFailed = u"Error setting numeric parameter";
constexpr std::u16string_view kBitsFailed = u"Error setting bit enum parameter";
constexpr std::u16string_view kStringFailed = u"Error setting string parameter";

constexpr ExportedType kTypes[] = {
    {DataType::UInt8, 4, kNumber, u"number", kNumberFailed},
    {DataType::UInt16, 4, kNumber, u"number", kNumberFailed},
    {DataType::UInt24, 4, kNumber, u"number", kNumberFailed},
    {DataType::UInt32, 4, kNumber, u"number", kNumberFailed},
    {DataType::Int8, 4, kNumber, u"number", kNumberFailed},
    {DataType::Int16, 4, kNumber, u"number", kNumberFailed},
    {DataType::Int24, 4, kNumber, u"number", kNumberFailed},
    {DataType::Int32, 4, kNumber, u"number", kNumberFailed},
    {DataType::Float, 2, kNumber, u"number", kNumberFailed},
    {DataType::Double, 3, kNumber, u"number", kNumberFailed},
    {DataType::Enum8, 6, kChoice, u"index", u"Error setting enum parameter"},
    {DataType::BitEnum8, 7, kBits, u"index", kBitsFailed},
    {DataType::BitEnum16, 7, kBits, u"index", kBitsFailed},
    {DataType::BitEnum32, 7, kBits, u"index", kBitsFailed},
    {DataType::PackedAscii, 10, kString, u"string", kStringFailed},
    {DataType::Ascii, 9, kString, u"string", kStringFailed},
    {DataType::Date, 14, kTime, u"time", u"Error setting date parameter"},
};

const ExportedType* FindType(DataType type) {  // null: it isn't exported
    const auto found = std::ranges::find(kTypes, type, &ExportedType::type);
    return found == std::end(kTypes) ? nullptr : found;
}

// Writing

void AddEntries(const CXmlBuilder& variant, std::u16string_view name, std::u16string_view current,
                const CEnumeratedParameter& parameter, std::u16string_view description) {
    const CXmlBuilder variable = variant.AddElement(name);
    variable.AddElement(current).AddElement(
        u"fdt:EnumeratorEntry", {{u"index", parameter.GetDisplayValue()}, {u"name", description}});
    const CXmlBuilder entries = variable.AddElement(u"fdt:EnumeratorEntries");
    for (const CPossibleEnumValue& entry : parameter.GetEntries())
        entries.AddElement(u"fdt:EnumeratorEntry",
                           {{u"index", entry.value}, {u"name", entry.descriptionKey}});
}

void AddValue(const CXmlBuilder& variable, const CPrimitiveParameter& parameter, const ExportedType& type) {
    const CXmlBuilder variant =
        variable.AddElement(u"fdt:Value")
            .AddElement(u"fdt:Variant", {{u"dataType", DataTypeToString(type.fdtType)},
                                         {u"byteLength", parameter.GetSize()}});
    if (const auto* number = dynamic_cast<const CNumericParameter*>(&parameter)) {
        std::u16string unused;
        const bool isValid = number->ValidateNumeric(unused);
        variant.AddElement(u"fdt:NumberData", {{u"number", isValid ? number->GetDisplayValue() : u"0"}});
        if (!isValid) variable.SetAttribute(u"statusFlag", u"invalid");
    } else if (const auto* choice = dynamic_cast<const CEnumParameter*>(&parameter)) {
        AddEntries(variant, u"fdt:EnumeratorVariable", u"fdt:Variable", *choice,
                   choice->GetSelectedDescription());
    } else if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter)) {
        AddEntries(variant, u"fdt:BitEnumeratorVariable", u"fdt:BitVariable", *bits,
                   bits->GetDescriptionForMask(bits->GetValueWrapper()->GetUInt()));
    } else {
        const bool isTime = type.path == kTime;
        variant.AddElement(isTime ? u"fdt:TimeData" : u"fdt:StringData",
                           {{type.attribute, parameter.GetDisplayValue()}});
    }
}

void AddRange(const CXmlBuilder& variable, const CNumericParameter& number) {
    const CXmlBuilder range = variable.AddElement(u"fdt:Ranges").AddElement(u"fdt:Range");
    range.AddElement(u"fdt:LowerRange")
        .AddElement(u"fdt:NumberData", {{u"number", number.GetMinValueText()}});
    range.AddElement(u"fdt:UpperRange")
        .AddElement(u"fdt:NumberData", {{u"number", number.GetMaxValueText()}});
}

// Joins the list when it is complete.
void AddVariable(const CXmlBuilder& list, const CPrimitiveParameter& parameter, const ExportedType& type) {
    const CXmlBuilder variable(list.GetElement()->ownerDocument()->createElement(u"fdt:DtmVariable"));
    variable.SetAttribute(u"name", parameter.GetName());
    AddValue(variable, parameter, type);
    if (!parameter.IsValid()) variable.SetAttribute(u"statusFlag", u"invalid");  // the device didn't send it
    const std::u16string unit = parameter.GetUnit();
    if (!unit.empty())
        variable.AddElement(u"fdt:Unit")
            .AddElement(u"fdt:EnumeratorVariable")
            .AddElement(u"fdt:Variable")
            .AddElement(u"fdt:EnumeratorEntry", {{u"index", u"1"}, {u"name", unit}});
    const auto* const number = dynamic_cast<const CNumericParameter*>(&parameter);
    if (number && number->HasRestrictingRange()) AddRange(variable, *number);
    variable.AddElement(u"fdt:StatusInformation", {{u"readAccess", u"1"}, {u"writeAccess", u"0"}})
        .AddElement(u"fdt:EnumeratorEntry", {{u"index", u"0"}, {u"name", u""}});
    list.GetElement()->appendChild(variable.GetElement());
}

}  // namespace

bool CHARTExportService::AddExportedParameter(int32_t parameterId) {
    if (std::ranges::find(exported_, parameterId) != exported_.end()) return false;
    exported_.push_back(parameterId);
    return true;
}

void CHARTExportService::WriteExportedVariables(const CDTMParameterDocumentImpl& document) {
    const CBaseException error = HoldErrors(u"CHARTExportService::WriteExportedVariables", [&] {
        if (const IXMLDOMDocument2Ptr xml = document.GetDocument()) WriteVariables(xml);
    });
    if (error.IsSet())
        services_.GetLogger()->Log(Severity::Error, u"Error during export variables in parameter document.",
                                   error.GetDetail());
}

void CHARTExportService::WriteVariables(const IXMLDOMDocument2Ptr& document) const {
    if (const IXMLDOMNodePtr before = document->selectSingleNode(u"//ExportedVariables"))
        CXMLUtilities::RemoveXMLElement(before);
    if (exported_.empty()) return;
    const CXmlBuilder list = CXmlBuilder(document->selectSingleNode(u"/FDT/DtmDevice"))
                                 .AddElement(u"ExportedVariables")
                                 .AddElement(u"fdt:DtmVariables", {{u"name", u"DTM Variables"}});
    const ValueScope scope(parameters_);
    const IVirtualMemory& dataSet = *parameters_.GetMemory(MemoryKind::Offline);
    for (const int32_t id : exported_) {
        const auto* const parameter = dynamic_cast<const CPrimitiveParameter*>(dataSet.GetParameter(id));
        // A secret isn't told, and an older data set can lack a value.
        if (!parameter || parameter->IsConfidential() || parameter->GetValueWrapper()->IsMissing()) continue;
        if (const ExportedType* const type = FindType(parameter->GetDataType()))
            AddVariable(list, *parameter, *type);
    }
}

// Reading

void CHARTExportService::ReadExportedParameters(const CDTMParameterDocumentImpl& document) {
    const Location here = u"CHARTExportService::ReadExportedParameters";
    CBaseException error = HoldErrors(here, [&] {
        const IXMLDOMDocument2Ptr xml = document.GetDocument();
        if (!xml || !xml->selectSingleNode(u"//ExportedVariables")) return;
        const ValueScope scope(parameters_);
        const IXMLDOMNodeListPtr variables = xml->selectNodes(u".//fdt:DtmVariable");
        std::u16string reason;
        while (const IXMLDOMNodePtr variable = variables->nextNode())
            if (!ReadExportedVariable(variable, reason)) throw CBaseException(here, reason, {});
    });
    if (!error.IsSet()) return;
    LogError(u"", error);
    error.Rethrow(here);
}

bool CHARTExportService::ReadExportedVariable(const IXMLDOMNodePtr& variable, std::u16string& error) const {
    try {
        const IXMLDOMNodePtr access = variable->selectSingleNode(u"./fdt:StatusInformation/@writeAccess");
        if (access && !CConversions::to_bool(access->text())) return true;

        const std::u16string name = CXMLUtilities::GetAttributeValue(variable, u"", u"name", true);
        const INameLookup& lookup = *services_.GetLookup();
        if (!lookup.HasName(name)) {
            error = GetLanguageText(u"EXPORT_SERVICE_UNKNOWN_PARAM") + u" " + name;
            return false;
        }
        CPrimitiveParameter& parameter =
            *parameters_.GetMemory(MemoryKind::Offline)->GetPrimitiveParameter(lookup.GetIDForName(name));
        const Handling handling = parameter.GetHandling();
        // What the user couldn't change either is passed over.
        if (!access && handling != Handling::Write && handling != Handling::ReadWrite) return true;

        const ExportedType* const type = FindType(parameter.GetDataType());
        if (!type) return false;
        const std::u16string text =
            CXMLUtilities::GetAttributeValue(variable, type->path, type->attribute, type->path != kNumber);
        if (parameter.ApplyEngineeringValue(text, error)) return true;
        services_.GetLogger()->Log(Severity::Error, type->failure, error);
    } catch (const CBaseException& failure) {
        error = GetLanguageText(u"EXPORT_SERVICE_ERROR_SETTING_PARAM") + u" " + failure.GetDetail();
    } catch (...) {
        LogCurrentException(u"", u"CHARTExportService::ReadExportedVariable");
        error = GetLanguageText(u"EXPORT_SERVICE_ERROR_SETTING_PARAM_UNKNOWN_REASON");
    }
    return false;
}
