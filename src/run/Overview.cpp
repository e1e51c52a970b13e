#include "run/Overview.h"

#include <algorithm>
#include <map>
#include <vector>

#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DtmSpecific/TransferLists.h"
#include "run/Console.h"
#include "run/ParameterText.h"

namespace {

using Catalogue::ParameterId;

constexpr ParameterId kIdentity[] = {
    u"tag",
    u"longTag",
    u"descriptor",
    u"message",
    u"date",
    u"polling_address",
    u"manufacturer_id",
    u"private_label_distributor",
    u"device_type",
    u"device_id",
    u"actuator_number",
    u"final_assembly_number",
    u"manufacture_date",
    u"software_version",
    u"universal_revision",
    u"transmitter_revision",
    u"software_revision",
    u"hardware_revision",
    u"device_profile",
    u"physical_signaling_code",
    u"device_flags",
    u"request_preambles",
    u"response_preambles",
    u"max_num_device_variables",
};

template <class Group>
bool Contains(const Group& group, int32_t id) {
    return std::ranges::find(group, id, [](int32_t each) { return each; }) != std::end(group);
}

// Parts of other values, and what tells nothing about the actuator.
constexpr ParameterId kLeftOut[] = {u"actuator_position_01percent_of_opening",
                                    u"actuator_position_01percent_of_opening2",
                                    u"analog_signal",
                                    u"empty",
                                    u"response_code",
                                    u"ActuatorUnits",
                                    u"stroke_unit"};

constexpr size_t kIndent = 2, kValueColumn = 36, kListColumn = 8;
constexpr size_t kMany = 4;

void PrintRow(Console& console, const ParameterText& text) {
    const size_t column = std::min(kValueColumn, console.GetWidth() / 2);
    std::u16string line = std::u16string(kIndent, u' ') + text.label;
    line.resize(std::max(line.size() + 1, column), u' ');
    console.Print(line + text.GetValueAndUnit(), column);
}

template <class Group>
void PrintGroup(Console& console, std::u16string_view title, const IVirtualMemory& memory,
                const Group& group) {
    console.Print();
    console.Print(title);
    for (const int32_t id : group)
        if (const ParameterText text(*memory.GetPrimitiveParameter(id)); !text.label.empty())
            PrintRow(console, text);
}

// Most of the state are indications that say the same. Those are told in one go, the rare ones first.
void PrintState(Console& console, const IVirtualMemory& memory, const std::vector<int32_t>& group) {
    std::map<std::u16string, std::vector<int32_t>> indications;
    for (const int32_t id : group) {
        const CPrimitiveParameter* parameter = memory.GetPrimitiveParameter(id);
        if (dynamic_cast<const CEnumeratedParameter*>(parameter))
            indications[ParameterText(*parameter).value].push_back(id);
    }
    std::erase_if(indications, [](const auto& each) { return each.second.size() < kMany; });

    std::vector<int32_t> others = group;
    std::multimap<size_t, std::u16string> lines;
    for (const auto& [value, ids] : indications) {
        std::u16string line = std::u16string(kIndent, u' ') + value;
        line.resize(std::max(line.size() + 1, kListColumn), u' ');
        for (const int32_t id : ids) {
            std::erase(others, id);
            line += ParameterText(*memory.GetPrimitiveParameter(id)).label + (id == ids.back() ? u"" : u"; ");
        }
        lines.emplace(ids.size(), line);
    }
    PrintGroup(console, u"State", memory, others);
    for (const auto& [size, line] : lines)
        console.Print(line, kListColumn);
}

}  // namespace

void PrintOverview(Console& console, const IVirtualMemory& memory) {
    std::vector<int32_t> state;
    for (const int32_t id : UploadedParameters)
        if (!Contains(DownloadedParameters, id) && !Contains(kIdentity, id) && !Contains(kLeftOut, id))
            state.push_back(id);
    PrintGroup(console, u"Settings", memory, DownloadedParameters);
    PrintState(console, memory, state);
    PrintGroup(console, u"Identity", memory, kIdentity);
}
