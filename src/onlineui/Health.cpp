#include "onlineui/Health.h"

#include <algorithm>

#include "foundation/Conversions.h"
#include "ui/XmlHelpers.h"

namespace onlineui {

namespace {

constexpr uint32_t kMoreStatus = 0x10;

// What the status byte says; the first row that fits counts.
constexpr struct {
    uint32_t bits;
    DeviceHealth status;
} kStatusRows[] = {
    {0x80, DeviceHealth::Failure},           // malfunction
    {0x08, DeviceHealth::FunctionalCheck},   // loop current fixed
    {0x07, DeviceHealth::OffSpecification},  // loop current saturated, a variable out of limits
    {kMoreStatus, DeviceHealth::MaintenanceRequired},
};

}  // namespace

std::optional<uint32_t> CHealth::ReadValue(std::u16string_view id) const {
    const IXMLDOMDocument2Ptr value = LoadXmlDocument(dtm_.Describe(CConversions::to_long(id, 10)));
    if (!value || SelectNodeValue(value, u"/ControlData/@available") != u"1") return std::nullopt;
    return StringToULong(SelectNodeValue(value, u"/ControlData/@value"));
}

// Every reply has the status byte, few have the fault. One that both told of has gone when the byte says so,
// which may be newer than the fault that is heard of. So a fault counts alone only when it comes again.
DeviceHealth CHealth::Read(std::u16string_view newValueId) {
    const std::optional<uint32_t> bits = ReadValue(kStatusByte);
    if (!bits) return DeviceHealth::Unknown;
    if (newValueId == kFaultSignaling) {
        const bool isLonely = !(*bits & kMoreStatus) && ReadValue(kFaultSignaling) == 1u;
        lonelyFaults_ = isLonely ? lonelyFaults_ + 1 : 0;
    }
    const auto fitting = std::ranges::find_if(kStatusRows, [&](const auto& row) { return *bits & row.bits; });
    if (fitting != std::end(kStatusRows)) return fitting->status;
    return lonelyFaults_ > 1 ? DeviceHealth::MaintenanceRequired : DeviceHealth::Ok;
}

}  // namespace onlineui
