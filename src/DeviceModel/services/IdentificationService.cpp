#include "DeviceModel/services/IdentificationService.h"

#include "DeviceModel/hart/AutoHARTAccessRelease.h"
#include "DeviceModel/hart/BusyDevice.h"
#include "fdt/HART/ConnectionScope.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "foundation/BinaryData.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

namespace {

constexpr uint32_t kAccessWait = 10000;  // milliseconds
constexpr uint8_t kReadUniqueIdentifier = 0;
constexpr std::array<uint32_t, 3> kIdentityPositions = {1, 2, 5};  // in the reply's data
constexpr uint32_t kSerialNumber = 9;                              // three bytes

}  // namespace

CHARTIdentificationService::CHARTIdentificationService(CHartAccessSynchron& access, const Clock& clock)
    : access_(access), clock_(clock), errorText_(GetLanguageText(u"ERROR_IDENTIFICATION")) {}

bool CHARTIdentificationService::IsExpectedDeviceTypeConnected() {
    errorText_ = GetLanguageText(u"ERROR_IDENTIFICATION");
    const bool isCutOff = CConnectionScope::IsCutOff(access_);
    bool isExpected = false;
    const CBaseException error =
        HoldErrors(u"CHARTIdentificationService::IsExpectedDeviceTypeConnected", [&] {
            const CAutoHARTAccessRelease access(access_, kAccessWait);
            if (!access_.IsConnected()) access_.Connect();
            if (!access_.IsConnected()) errorText_ = GetLanguageText(u"CANNOT_CONNECT_TO_DEVICE");
            isExpected = CheckCommand0Response(PerformDataExchange());
        });
    if (error.IsSet()) {
        errorText_ = GetLanguageText(isCutOff ? u"DEVICE_COMMUNICATION_ERROR" : u"CANNOT_CONNECT_TO_DEVICE");
        LogError(u"", error);
    }
    return isExpected;
}

std::u16string CHARTIdentificationService::PerformDataExchange() {
    std::u16string reply;
    const auto ask = [&] {
        CDataExchangeStatus status;
        reply = access_.DataExchange(kReadUniqueIdentifier, status, u"");
        return status;
    };
    CDataExchangeStatus status = ask();
    RepeatWhileBusy(status, clock_, ask);
    deviceStatus_ = status.deviceStatus;
    return reply;  // with data it identifies the device, whatever else the device reports
}

bool CHARTIdentificationService::CheckCommand0Response(std::u16string_view reply) {
    if (reply.empty() || !expected_) return false;
    CBinaryData data;
    data.SetFromHexString(reply, false);
    Identity found{};
    for (size_t i = 0; i < found.size(); ++i)
        found[i] = *data[kIdentityPositions[i]];
    serialNumber_ = 0;
    for (uint32_t i = kSerialNumber; i < std::min(kSerialNumber + 3, data.GetSize()); ++i)
        serialNumber_ = serialNumber_ << 8 | *data[i];
    if (found == *expected_) return true;

    const Identity& expected = *expected_;
    errorText_ = text::Format(GetLanguageText(u"ERROR_MISMATCH_COMMAND_0"), expected[0], expected[1],
                              expected[2], found[0], found[1], found[2]);
    return false;
}
