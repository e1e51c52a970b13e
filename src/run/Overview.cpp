#include "run/Overview.h"

#include <algorithm>
#include <span>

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

void PrintGroup(Console& console, std::u16string_view title, const IVirtualMemory& memory, const std::vector<int32_t>& ids) {
    constexpr size_t kIndent = 2, kValueColumn = 36;
    console.Print();
    console.Print(title);
    for (const int32_t id : ids) {
        const ParameterText text(*memory.GetPrimitiveParameter(id));
        if (text.label.empty()) continue;
        std::u16string line = std::u16string(kIndent, u' ') + text.label;
        line.resize(std::max(line.size() + 1, kValueColumn), u' ');
        console.Print(line + text.GetValueAndUnit(), kValueColumn);
    }
}

}  // namespace

void PrintOverview(Console& console, const IVirtualMemory& memory) {
    std::vector<int32_t> state;
    for (const int32_t id : UploadedParameters)
        if (!Contains(DownloadedParameters, id) && !Contains(kIdentity, id)) state.push_back(id);
    PrintGroup(console, u"Settings", memory, {std::begin(DownloadedParameters), std::end(DownloadedParameters)});
    PrintGroup(console, u"State", memory, state);
    PrintGroup(console, u"Identity", memory, {std::begin(kIdentity), std::end(kIdentity)});
}
