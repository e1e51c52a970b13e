// The user interfaces that are open on this DTM. Each registers itself and hears of what happens until it
// unregisters.
//
// Notifications are queued and delivered by a thread of their own, in order: nobody waits for a user
// interface. No lock is held while the frame or a control is called.
#pragma once

#include <atomic>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "contracts/DtmControl.h"
#include "fdt/dtm/FunctionControls.h"
#include "fdt/dtm/WorkingThreads.h"
#include "foundation/ControlNotifications.h"
#include "foundation/WorkerQueue.h"

class IContainerServices;
class IDTMNotification;

class CUIManager final : public IControlNotifications, public IFunctionControls {
  public:
    // `dtm` is the object that the services belong to.
    void Initialize(IContainerServices* container, IDTMNotification* notification, CWorkingThreads* threads,
                    IUnknown* dtm);

    // Several controls may have the same ProgID or invoke id.
    void RegisterControl(std::u16string_view progId, std::u16string_view invokeId,
                         IDtmActiveXControl* control);
    // The first of this id; letter case is ignored. Returns the ProgID by which it alone was notified, as the
    // first that has it.
    std::u16string UnregisterControl(std::u16string_view invokeId);
    bool HasRegisteredControls() const;
    // A control that serves one function only has registered as "<ProgID>.<function id>=FunctionId".
    bool IsControlRegistered(std::u16string_view progId, int32_t functionId) const override;

    void NotifyControl(std::u16string_view progId, ControlNotification kind,
                       std::u16string_view payload) override;
    void NotifyAllControls(ControlNotification kind, std::u16string_view payload) override;

    bool OpenActiveXRequest(const IFunction& function) override;
    // The frame closes the control later, from outside this call. False: there is no frame to ask.
    bool CloseRequest(std::u16string_view invokeId);

    // Delivers what is queued, then has the frame close all controls. From now on there are no notifications.
    void Shutdown();
    void Terminate();  // lets go of the controls that are left; they and the DTM hold each other

  private:
    struct Control {
        uint32_t cookie = 0;  // in the interface table; 0: it has brought no interface
        std::u16string invokeId;
        std::u16string progId;
    };
    struct Notification {
        uint32_t cookie;
        ControlNotification kind;
        std::u16string payload;
    };

    const Control* FindControl(std::u16string_view progId, int32_t functionId) const;
    void QueueNotification(const Control& control, ControlNotification kind, std::u16string_view payload);
    void DeliverNotification(Notification* notification);
    void RemoveNotifications(uint32_t cookie);
    void DestroyControl(const Control& control);
    void CloseAll();

    IContainerServices* container_ = nullptr;  // null again when the DTM has been released
    IDTMNotification* notification_ = nullptr;
    CWorkingThreads* threads_ = nullptr;
    IUnknown* dtm_ = nullptr;

    Threading::CCriticalSection controlsLock_;    // taken before the queue's
    std::list<Control> controls_;                 // in the order of their registration
    std::vector<ControlNotification> transfers_;  // have started: who opens meanwhile hears it, too
    std::atomic<bool> isClosing_ = false;
    CWorkingThreads delivery_;  // the one that is under way
    Threading::CWorkerQueue<CUIManager, Notification> notifications_{Threading::ComMode::Apartment};
};
