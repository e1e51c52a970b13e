// What the user has entered for the device, until it is written or discarded.
//
// All of it is for one actuator: when another one answers, it is given up. From "Apply" until the end of the
// writing nothing is entered or discarded, so what is written is what the user has applied.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class CBinaryBuffer;
class CPrimitiveParameter;
class CStringObject;
class IDeviceModel;
class IVirtualMemory;

class COnlineEdits {
  public:
    // `dtmName` follows a tag that is entered, and is as before when that is dropped. The frame has to hear
    // of it then.
    COnlineEdits(IDeviceModel& model, CStringObject& dtmName, std::function<void()> onNameRestored)
        : model_(model), dtmName_(dtmName), onNameRestored_(std::move(onNameRestored)) {}

    std::u16string Enter(int32_t parameterId, std::u16string_view value);  // returns the error
    void Discard();
    std::u16string GiveUp();  // also what is being written. Returns a line for each, with its value

    bool BeginWriting();  // the user has applied them. False: they are being written already
    void EndWriting();    // what hasn't been written is still there
    bool AreBeingWritten() const;
    std::vector<CPrimitiveParameter*> Get() const;  // that the user sees; others follow from them

  private:
    IVirtualMemory& Memory() const;
    const CPrimitiveParameter& Tag() const;
    void KeepOverUnknownValue(const CPrimitiveParameter& parameter, const CBinaryBuffer& before);
    void Drop();

    IDeviceModel& model_;
    CStringObject& dtmName_;
    const std::function<void()> onNameRestored_;

    // In a scope of the values:
    std::u16string formerName_;  // before a tag was entered
    bool areBeingWritten_ = false;
};
