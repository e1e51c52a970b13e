// What the user has entered for the data set, until it is applied or discarded.
//
// From the request of a transfer until its end the data set takes no entries. Those that waited are given up
// for it; they are back, as edits, when none succeeds that was asked for.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/BinaryBuffer.h"

class IDeviceModel;
class IVirtualMemory;

class COfflineEdits {
  public:
    explicit COfflineEdits(IDeviceModel& model) : model_(model) {}

    std::u16string Enter(int32_t parameterId, std::u16string_view value);  // returns the error
    void Discard();                                                        // also what was given up
    bool AreWaiting() const;
    // Into the data set, which has to be locked. Returns the parameters; none: a transfer has begun.
    std::vector<int32_t> Apply();
    // The user applies what was given up for a transfer. It doesn't come back then: nobody would count it as
    // his any more. True: he hasn't heard of that yet.
    bool DropGivenUp();

    void BeginTransfer();
    void EndTransfer(bool hasSucceeded);

  private:
    IVirtualMemory& DataSet() const;

    IDeviceModel& model_;

    // In a scope of the values:
    int32_t transfers_ = 0;         // from request to end
    std::vector<int32_t> givenUp_;  // parameters
    CBinaryBuffer givenUpValues_;
    bool isReplacementUntold_ = false;  // the user may still believe that he can apply them
};
