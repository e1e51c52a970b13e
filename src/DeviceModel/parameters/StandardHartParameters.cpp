#include "DeviceModel/parameters/StandardHartParameters.h"

#include "DeviceModel/parameters/ParameterFactory.h"
#include "foundation/Conversions.h"

namespace {

constexpr uint32_t kPollingAddresses = 16;
constexpr uint32_t kTagLength = 8;
constexpr int32_t kShownAsCheckBoxes = 3;

constexpr int32_t kOk = 0;
constexpr int32_t kWarning = 1;
constexpr int32_t kError = 2;

// The field device status byte of every reply.
constexpr struct {
    uint32_t mask;
    std::u16string_view descriptionKey;
    int32_t statusClass;
} kStatusBits[] = {
    {0x01, u"PV_out_of_limits", kWarning},           {0x02, u"Non_PV_out_of_limits", kWarning},
    {0x04, u"PV_analog_output_saturated", kWarning}, {0x08, u"PV_analog_output_fixed", kWarning},
    {0x10, u"more_status_available", kOk},           {0x20, u"cold_start", kOk},
    {0x40, u"configuration_changed", kOk},           {0x80, u"device_malfunction", kError},
};

}  // namespace

void CStandardHartParameterInitializer::Initialize() {
    using namespace StandardHartParameter;
    CParameterFactory factory(GetMemory(), GetCommonServices());

    CEnumParameter& address =
        *factory.CreateEnumParameter(PollingAddress, u"polling_address", DataType::Enum8);
    address.SetLabel(u"STANDARD_HART_ADDRESS_LABEL");
    address.SetHelp(u"STANDARD_HART_ADDRESS_HELP");
    for (uint32_t value = 0; value < kPollingAddresses; ++value)
        address.AddEnumValue(value, u"DIGIT_" + CConversions::to_string(value), u"");

    CStringParameter& tag = *factory.CreateStringParameter(Tag, u"tag", DataType::PackedAscii, kTagLength);
    tag.SetLabel(u"STANDARD_HART_TAG_LABEL");
    tag.SetHelp(u"STANDARD_HART_TAG_HELP");

    CBitEnumParameter& status =
        *factory.CreateBitEnumParameter(DeviceStatus, u"device_status", DataType::BitEnum8);
    status.SetDisplayStyle(kShownAsCheckBoxes);
    for (const auto& bit : kStatusBits)
        status.AddBitEnumValue(bit.mask, std::u16string(bit.descriptionKey), u"", bit.statusClass);
    status.SetLabel(u"STANDARD_HART_DEVICE_STATUS_LABEL");
    status.SetHelp(u"FIELD_DEVICE_STATUS_HELP");
    status.SetHandling(Handling::Read);
    status.SetRefreshing(true);
}
