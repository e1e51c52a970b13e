// What the user has entered for the device, until it is written or discarded.
//
// Each entry is for the actuator that was there then, or for the first one that answers, and no other one
// gets it. Those that have been applied are written in any case, whatever is entered or discarded meanwhile.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/BinaryBuffer.h"

class CPrimitiveParameter;
class IDeviceModel;
class IVirtualMemory;
enum class ValueOrigin;

class COnlineEdits {
  public:
    explicit COnlineEdits(IDeviceModel& model) : model_(model) {}

    std::u16string Enter(int32_t parameterId, std::u16string_view value);  // returns the error
    void Discard();
    void Apply();                // they wait to be written, with those that wait already
    void EndApply();             // of one of these; what none of them has written isn't written any more
    bool AreAllApplied() const;  // there are some, and each waits to be written

    bool SetActuator(uint32_t serialNumber);  // true: it isn't the former one
    std::vector<CPrimitiveParameter*> GetApplied() const;
    bool IsForAnotherActuator(const CPrimitiveParameter& edit) const;

    // An applied edit is the online value while it is being written. What has been entered since stays over
    // it.
    struct Former {
        std::vector<uint8_t> value;
        ValueOrigin origin{};
    };
    Former MakeValue(CPrimitiveParameter& edit);
    void TakeBack(CPrimitiveParameter& edit, const Former& former);  // it is an edit again

  private:
    using Actuator = std::optional<uint32_t>;  // its serial number

    IVirtualMemory& Memory() const;
    void KeepOverUnknownValue(const CPrimitiveParameter& parameter, const CBinaryBuffer& before);

    IDeviceModel& model_;

    // In a scope of the values:
    Actuator actuator_;                    // the last one
    std::map<int32_t, Actuator> entered_;  // by parameter: for whom
    std::map<int32_t, Actuator> applied_;  // likewise: one may be entered anew meanwhile, for somebody else
    CBinaryBuffer appliedValues_;
    int32_t applies_ = 0;  // that haven't ended
};
