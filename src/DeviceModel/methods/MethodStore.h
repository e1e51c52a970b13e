// All methods of the device by id. Filled once while the device model is set up, then only read.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "DeviceModel/methods/Method.h"

class ICommonServices;

class CMethodStore {
  public:
    // Without services neither names are registered nor misses logged.
    explicit CMethodStore(ICommonServices* services) : services_(services) {}

    // The later method of an id wins; the other one lives on, since others may still point to it.
    void AddMethod(int32_t id, std::unique_ptr<IMethod> method);
    IMethod* GetMethod(int32_t id) const;  // null after logging the miss

  private:
    void Report(std::u16string_view format, int32_t id) const;

    ICommonServices* services_;
    std::map<int32_t, std::unique_ptr<IMethod>> methods_;
    std::vector<std::unique_ptr<IMethod>> replaced_;
};
