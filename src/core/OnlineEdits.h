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
class IDeviceModel;
class IVirtualMemory;

class COnlineEdits {
  public:
    // `onTagDropped`: the device keeps the name that it has told.
    COnlineEdits(IDeviceModel& model, std::function<void()> onTagDropped)
        : model_(model), onTagDropped_(std::move(onTagDropped)) {}

    std::u16string Enter(int32_t parameterId, std::u16string_view value);  // returns the error
    void Discard();
    std::u16string GiveUp();  // also what is being written. Returns a line for each, with its value

    bool BeginWriting();  // the user has applied them. False: they are being written already
    void EndWriting();    // what hasn't been written is still there
    bool AreBeingWritten() const;
    std::vector<CPrimitiveParameter*> Get() const;  // that the user sees; others follow from them

  private:
    IVirtualMemory& Memory() const;
    void KeepOverUnknownValue(const CPrimitiveParameter& parameter, const CBinaryBuffer& before);
    void Drop();

    IDeviceModel& model_;
    const std::function<void()> onTagDropped_;
    bool areBeingWritten_ = false;  // in a scope of the values
};
