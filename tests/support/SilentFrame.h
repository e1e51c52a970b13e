// For whoever stands in for the frame, or for the DTM's ways to it: what isn't overridden does nothing, and
// no request is accepted.
#pragma once

#include "fdt/dtm/ContainerServices.h"
#include "fdt/dtm/DataSetPublisher.h"
#include "foundation/ControlNotifications.h"
#include "support/SilentDTMNotification.h"

// Stands in for three interfaces on the frame's side, each in a class of its own that shares
// nothing with the others. A test derives from the one it needs and overrides the calls that
// matter to it. Otherwise requests get false, lookups get an empty result, and notifications
// vanish.
class CSilentContainerServices : public IContainerServices {
  public:
    std::u16string UserDialog(std::u16string_view) override { return {}; }
    bool OpenActiveXRequest(std::u16string_view) override { return false; }
    bool CloseActiveXRequest(std::u16string_view, bool) override { return false; }
    // Refused by default: code that must hold the lock before it writes needs an override that
    // returns true.
    bool LockDataSet() override { return false; }
    bool UnlockDataSet() override { return false; }
    // Null stands for "no such DTM", so a caller under test goes down its not-found path.
    com_ptr<IUnknown> GetDTMForSystemTag(std::u16string_view) override { return nullptr; }
    bool ReleaseDTMForSystemTag(std::u16string_view) override { return false; }
    std::vector<std::u16string> GetLinkedDTMs(std::u16string_view, std::u16string_view) override {
        return {};
    }
    bool IsProtocolRequired(std::u16string_view, std::u16string_view) override { return false; }
    std::vector<std::u16string> GetChildren(std::u16string_view) override { return {}; }
    void DeleteChild(std::u16string_view, std::u16string_view) override {}
    std::u16string CreateChild(std::u16string_view, std::u16string_view) override { return {}; }
};

class CSilentControlNotifications : public IControlNotifications {
  public:
    void NotifyControl(std::u16string_view, ControlNotification, std::u16string_view) override {}
    void NotifyAllControls(ControlNotification, std::u16string_view) override {}
};

// Changes reported here leave no trace; override to count them.
class CSilentDataSetPublisher : public IDataSetPublisher {
  public:
    void SetDirty() override {}
    void Publish(bool, bool) override {}
};
