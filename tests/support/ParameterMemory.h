// A real parameter memory that remembers the events it sends.
#pragma once

#include <string>
#include <vector>

#include "DeviceModel/parameters/VirtualMemory.h"
#include "foundation/Conversions.h"
#include "support/SilentFrame.h"

// Joins a CVirtualMemory to a sink that writes down its notifications, so a test can add
// parameters and then read which events went out. The constructor registers the object itself as
// the sink before there are parameters. NotifyControl turns each notification into text, and the
// list grows until a test takes it.
class ParameterMemory : private CSilentControlNotifications {
  public:
    ParameterMemory() {
        memory.SetNotificationSink(this);
        memory.AddNotificationTarget(u"control");
    }

    template <class Parameter, class... Arguments>
    Parameter& Add(int32_t id, const Arguments&... arguments) {
        auto parameter = std::make_unique<Parameter>(memory, id, u"", arguments...);
        // Taken before the move empties the pointer; from then on the memory owns the parameter.
        Parameter& added = *parameter;
        memory.AddParameter(std::move(parameter), id);
        return added;
    }

    // "130 4": event 130 of parameter 4. Asking forgets them.
    std::vector<std::u16string> TakeEvents() { return std::exchange(events_, {}); }

    // Declared before memory, whose constructor takes it: members are built in this order.
    CCommonServices services;
    CVirtualMemory memory{nullptr, services, u"OnlineParameters", true};

  private:
    void NotifyControl(std::u16string_view, ControlNotification kind, std::u16string_view payload) override {
        events_.push_back(CConversions::to_string(static_cast<int32_t>(kind)) + u" " +
                          std::u16string(payload));
    }

    std::vector<std::u16string> events_;
};
