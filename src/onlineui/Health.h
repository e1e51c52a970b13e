// How the actuator is, by what its replies have told the DTM. Ask anew whenever one of these values has come.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "ui/DtmServices.h"
#include "ui/areas/StatusArea.h"

namespace onlineui {

class CHealth {
  public:
    static constexpr std::u16string_view kStatusByte = u"0";  // parameters; every reply has this one
    static constexpr std::u16string_view kFaultSignaling = u"49";

    explicit CHealth(const CDtmServices& dtm) : dtm_(dtm) {}

    static bool IsToldBy(std::u16string_view id) { return id == kStatusByte || id == kFaultSignaling; }
    DeviceHealth Read(std::u16string_view newValueId);  // Unknown: there is no status byte
    void OnConnectionChanged() { lonelyFaults_ = 0; }   // another actuator may be there

  private:
    std::optional<uint32_t> ReadValue(std::u16string_view id) const;

    const CDtmServices& dtm_;
    uint32_t lonelyFaults_ = 0;  // how often "Actuator fault" came although the status byte said nothing
};

}  // namespace onlineui
