#include "DtmSpecific/ParameterInitializerSplitted.h"

#include "DeviceModel/parameters/ParameterFactory.h"
#include "DtmSpecific/GuardedInitialization.h"
#include "DtmSpecific/ParameterCatalogue.h"
#include "DtmSpecific/Updaters.h"
#include "foundation/LanguageSupport.h"

using namespace Catalogue;

namespace {

// A stored data set is nothing but the values in the order of definition: these sizes can't change any more.
constexpr uint32_t SizeOf(const auto& table) {
    uint32_t size = 0;
    for (const auto& row : table)
        size += row.type.size;
    return size;
}
static_assert(SizeOf(ActuatorSettings) == 93);
static_assert(SizeOf(ActuatorStatus) == 118);
static_assert(SizeOf(CodeTables) == 36);
static_assert(SizeOf(HartVariables) == 157);

consteval bool AreUnique(auto column) {
    auto all = NamedParameters;
    std::ranges::sort(all, {}, column);
    return std::ranges::adjacent_find(all, {}, column) == all.end();
}
static_assert(AreUnique(&NamedParameter::id));
static_assert(AreUnique(&NamedParameter::name));
static_assert(std::ranges::all_of(ParameterTexts, [](const TextRow& row) { return HasParameter(row.id); }));

void Fill(CNumericParameter& parameter, const ParameterRow& row) {
    if (row.initial) parameter.SetDefaultValue(*row.initial);
    if (row.type.format) parameter.GetNumericOptions().SetDisplayFormat(row.type.format);
    parameter.ApplyDefaultValue();
    if (row.values.range) {
        parameter.SetRangeMin(row.values.range->minimum);
        parameter.SetRangeMax(row.values.range->maximum);
    }
    parameter.SetScalingFactor(row.type.factor);
}

template <class EnumeratedParameter>
void Fill(EnumeratedParameter& parameter, const ParameterRow& row) {
    AddEntries(parameter, row.values);
    if (row.initial) parameter.SetDefaultValue(static_cast<uint32_t>(*row.initial));
    parameter.ApplyDefaultValue();
}

void Fill(CStringParameter& parameter, const ParameterRow& row) {
    if (!row.extras.hasDefaultText) return;
    parameter.SetDefaultValue(GetLanguageText(std::u16string(row.name) + u"_Default"));
    parameter.ApplyDefaultValue();
}

CPrimitiveParameter& Create(CParameterFactory factory, const ParameterRow& row) {
    const Type& type = row.type;
    if (type.code == DataType::Date) return *factory.CreateDateParameter(row.id, row.name);
    if (type.code == DataType::Index8)
        return *factory.CreateIndexParameter(row.id, row.name, type.size, type.detail);
    if (CNumericParameter* number = factory.CreateNumericParameter(row.id, row.name, type.code)) {
        Fill(*number, row);
        return *number;
    }
    if (CEnumParameter* choice = factory.CreateEnumParameter(row.id, row.name, type.code)) {
        Fill(*choice, row);
        return *choice;
    }
    if (CBitEnumParameter* bits = factory.CreateBitEnumParameter(row.id, row.name, type.code)) {
        Fill(*bits, row);
        return *bits;
    }
    CStringParameter* text =
        factory.CreateStringParameter(row.id, row.name, type.code, static_cast<uint32_t>(type.detail));
    Fill(*text, row);
    return *text;
}

void Define(const CParameterFactory& factory, const ParameterRow& row, const TextKey& label,
            const TextKey& help) {
    CPrimitiveParameter& parameter = Create(factory, row);
    const std::u16string& name = parameter.GetName();
    parameter.SetLabel(GetKey(label, name + u"_Label"));
    parameter.SetHelp(GetKey(help, name + u"_Help", parameter.GetLabel()));
    parameter.SetUnit(GetKey(row.unit, name + u"_ConstantUnit"));
    parameter.SetRefreshing(row.access.isLive);
    parameter.SetHandling(row.access.handling);
    parameter.SetConfidential(row.extras.isConfidential);
    parameter.SetOpenBreakoutSetting(row.extras.isOpenBreakoutSetting);
    parameter.SetCommunicated(row.extras.isCommunicated);
    parameter.SetComputed(row.extras.isComputed);
    parameter.SetSpare(row.extras.isSpare);
    parameter.SetUpdaterOrder(row.extras.updaterOrder);
}

void Define(const CParameterFactory& factory, const ParameterRow& row) {
    const auto texts = std::ranges::find(ParameterTexts, row.id, &TextRow::id);
    if (texts == std::end(ParameterTexts))
        Define(factory, row, ByName, ByName);
    else
        Define(factory, row, texts->label, texts->help);
}

void Define(const CParameterFactory& factory, const CodeTableRow& row) {
    Define(factory, {row.id, row.name, row.type, NoAccess, row.values}, None, None);
}

void DefineGroups(CParameterFactory factory) {
    CStandardCollectionParameter* collection = nullptr;
    for (const PlaceRow& row : Collections) {
        if (!collection || collection->GetId() != row.groupId)
            collection = factory.CreateStandardCollection(row.groupId, row.groupName);
        if (row.refersTo >= FirstCollection)
            collection->AddCollectionMember(row.place, row.refersTo, IndexEntry(), row.label, row.help);
        else
            collection->AddMember(row.place, row.refersTo, row.label, row.help);
    }
    CHARTIndexArray* array = nullptr;
    for (const PlaceRow& row : IndexArrays) {
        if (!array || array->GetId() != row.groupId)
            array = factory.CreateHARTIndexArray(row.groupId, row.groupName);
        array->AddElement(row.place, row.refersTo, IndexEntry(), row.label, row.help);
    }
}

void EnableChangeNotifications(const IVirtualMemory& memory) {
    // All but these, which have always been silent.
    constexpr ParameterId silent[] = {u"actuator_type", u"SIL_position", u"SIL_relay", u"dummy",
                                      u"actuator_stopped"};
    for (const int32_t id : memory.GetParameterIds())
        if (id < FirstCollection && std::ranges::find(silent, id) == std::end(silent))
            memory.GetParameter(id)->EnableChangeNotification(true);
}

}  // namespace

void CParameterInitializerSplitted::Initialize() {
    InitializeGuarded(u"CParameterInitializerSplitted::Initialize", [this] {
        IVirtualMemory& memory = GetMemory();
        // A method's own memory has no device status.
        if (auto* status =
                dynamic_cast<CBitEnumParameter*>(memory.LookupParameter(StandardHartParameter::DeviceStatus)))
            status->SetDisplayStyle(1);  // LEDs

        const CParameterFactory factory(memory, GetCommonServices());
        ForEachTable([&factory](const auto& table) {
            for (const auto& row : table)
                Define(factory, row);
        });
        AddUpdaters(memory, GetOperations());
        DefineGroups(factory);
        EnableChangeNotifications(memory);
    });
}
