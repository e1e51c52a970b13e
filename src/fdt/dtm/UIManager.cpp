/*
 * Keeps the list of open ActiveX controls, sends them notifications and asks the frame to open or
 * close them. A control enters by RegisterControl and leaves by UnregisterControl; in between, the
 * list holds a cookie of the Global Interface Table for it. Notifications are queued under
 * controlsLock_, which guards controls_ and transfers_, and handed over later by
 * DeliverNotification, which doesn't take that lock. At the end Shutdown asks the frame to close
 * what is open, and Terminate drops what is left. Once isClosing_ is set, QueueNotification
 * discards what it gets.
 */
#include "fdt/dtm/UIManager.h"

#include <algorithm>
#include <optional>

#include "fdt/documents/Functions.h"
#include "fdt/dtm/ContainerServices.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/GIT.h"
#include "foundation/Guards.h"
#include "foundation/InvokeDecoupler.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

constexpr std::u16string_view kOfOneFunction = u"=FunctionId";

void Trace(const Location& location, std::u16string_view message) {
    GetLogger()->Log(LogLevel::LibraryTrace, u"", location.Text(), message, u"");
}

class CCloseActiveXRequest final : public IDecoupledFunctionObject {
  public:
    CCloseActiveXRequest(IContainerServices& container, std::u16string_view invokeId, IUnknown* dtm)
        : container_(container), invokeId_(invokeId) {
        CheckHresult(dtm_.Put(dtm, IUnknown::iid));
    }
    // On the DTM's own thread. When that is over, so are the DTM and its services.
    void Invoke() override {
        dtm_.Call([this](IUnknown&) {
            container_.CloseActiveXRequest(invokeId_, false);
            return S_OK;
        });
    }

  private:
    IContainerServices& container_;
    // A copy, because the request may run after the caller's text is gone.
    const std::u16string invokeId_;
    com::PassedInterface dtm_;  // whose services these are
};

}  // namespace

void CUIManager::Initialize(IContainerServices* container, IDTMNotification* notification,
                            CWorkingThreads* threads, IUnknown* dtm) {
    container_ = container;
    notification_ = notification;
    threads_ = threads;
    dtm_ = dtm;
    notifications_.Start(this, &CUIManager::DeliverNotification);
}

// ---- the controls

void CUIManager::RegisterControl(std::u16string_view progId, std::u16string_view invokeId,
                                 IDtmActiveXControl* control) {
    if (!container_) return;  // nobody would let go of it
    // The cookie stays 0 for a registration without a control interface.
    Control entry{0, std::u16string(invokeId), std::u16string(progId)};
    if (control)
        entry.cookie = RethrowErrors(u"CUIManager::RegisterControl", [&] {
            return GetGIT()->RegisterInterface(control, IDtmActiveXControl::iid);
        });
    {
        const CAutoLock lock(controlsLock_.GetCriticalSection());
        controls_.push_back(std::move(entry));
        // A control that opens during a transfer has missed its start. Adding and telling it share
        // one hold of the lock that NotifyAllControls takes too, so it hears either this or the
        // broadcast of a start, not both.
        if (!transfers_.empty()) QueueNotification(controls_.back(), transfers_.back(), u"");
    }
    notification_->SignalFunctionChanged();
}

std::u16string CUIManager::UnregisterControl(std::u16string_view invokeId) {
    std::list<Control> removed;
    std::u16string notifiedAs;
    {
        const CAutoLock lock(controlsLock_.GetCriticalSection());
        const auto found = std::ranges::find_if(controls_, [&](const Control& control) {
            return CStringUtilities::IsEqual(control.invokeId, invokeId, true);
        });
        if (found == controls_.end()) return {};
        // Asked while the entry is still in the list. NotifyControl reaches only the first control
        // of a ProgID, so the name is returned just for that one; a second control of the same
        // name, or one for a single function, gives an empty text.
        if (FindControl(found->progId, -1) == &*found) notifiedAs = found->progId;
        removed.splice(removed.end(), controls_, found);
    }
    // Has to follow the removal: with the entry out of the list, nothing new can be queued for
    // this control.
    RemoveNotifications(removed.front().cookie);
    DestroyControl(removed.front());
    if (!isClosing_) notification_->SignalFunctionChanged();
    return notifiedAs;
}

// A delivery that is under way comes to its end first, unless the control takes long over it or is closing
// from inside it.
void CUIManager::DestroyControl(const Control& control) {
    notifications_.Pause(!delivery_.IsCalledBack());
    LogErrors(u"", u"CUIManager::DestroyControl", [&] { GetGIT()->RevokeInterface(control.cookie); });
    notifications_.Resume();
    notification_->SingalApplicationClosed(control.invokeId);
    Trace(u"CUIManager::DestroyControl", u"ActiveX is released");
}

void CUIManager::Terminate() {
    // Set before the queue is stopped, so that later notifications are dropped instead of queued.
    isClosing_ = true;
    container_ = nullptr;
    notifications_.Stop(true);
    std::list<Control> left;
    {
        const CAutoLock lock(controlsLock_.GetCriticalSection());
        // Taken out under the lock but revoked outside it: letting go of a control can run foreign
        // code that comes back here.
        left.swap(controls_);
    }
    for (const Control& control : left)
        GetGIT()->RevokeInterface(control.cookie);
}

bool CUIManager::HasRegisteredControls() const {
    const CAutoLock lock(controlsLock_.GetCriticalSection());
    return !controls_.empty();
}

// The caller must hold controlsLock_ for as long as it uses the pointer. A control whose name ends
// in =FunctionId belongs to one function: "A.B" with 7 finds "A.B.7=FunctionId". Others match by
// ProgID whatever the function is; -1 is passed where no function is meant.
const CUIManager::Control* CUIManager::FindControl(std::u16string_view progId, int32_t functionId) const {
    const std::u16string ofFunction =
        std::u16string(progId) + u"." + CConversions::to_string(functionId) + std::u16string(kOfOneFunction);
    const auto found = std::ranges::find_if(controls_, [&](const Control& control) {
        return control.progId == (control.progId.ends_with(kOfOneFunction) ? ofFunction : progId);
    });
    return found == controls_.end() ? nullptr : &*found;
}

bool CUIManager::IsControlRegistered(std::u16string_view progId, int32_t functionId) const {
    const CAutoLock lock(controlsLock_.GetCriticalSection());
    return FindControl(progId, functionId) != nullptr;
}

// ---- notifications

void CUIManager::NotifyControl(std::u16string_view progId, ControlNotification kind,
                               std::u16string_view payload) {
    const CAutoLock lock(controlsLock_.GetCriticalSection());
    if (const Control* const control = FindControl(progId, -1)) QueueNotification(*control, kind, payload);
}

void CUIManager::NotifyAllControls(ControlNotification kind, std::u16string_view payload) {
    using enum ControlNotification;
    const CAutoLock lock(controlsLock_.GetCriticalSection());
    const auto tell = [&](ControlNotification what, std::u16string_view text) {
        for (const Control& control : controls_)
            QueueNotification(control, what, text);
    };
    if (kind == UploadStarted || kind == DownloadStarted) transfers_.push_back(kind);
    tell(kind, payload);
    if (kind != UploadEnded && kind != DownloadEnded) return;
    // Ends the oldest transfer of that kind; an end without a start takes nothing out of the list.
    const auto ended = std::ranges::find(transfers_, kind == UploadEnded ? UploadStarted : DownloadStarted);
    if (ended != transfers_.end()) transfers_.erase(ended);
    // If an upload starts, then a download, and the download ends, the controls hear DownloadEnded
    // and then UploadStarted again.
    if (!transfers_.empty()) tell(transfers_.back(), u"");  // the next one
}

void CUIManager::QueueNotification(const Control& control, ControlNotification kind,
                                   std::u16string_view payload) {
    if (isClosing_) return;
    notifications_.PushBack(
        std::make_unique<Notification>(Notification{control.cookie, kind, std::u16string(payload)}));
}

void CUIManager::DeliverNotification(Notification* notification) {
    LogErrors(u"", u"CUIManager::DeliverNotification", [&] {
        // delivery_ marks this call, so that DestroyControl, when reached from inside UpdateUI,
        // doesn't wait for the delivery it is part of.
        const CWorkingThreads::Scope working(*threads_), delivering(delivery_);
        // The table gives a pointer that is valid in the apartment of the calling thread. A
        // control without IUpdateUI is passed over.
        const auto control = GetGIT()->GetInterface<IDtmActiveXControl>(notification->cookie);
        if (const auto receiver = control.As<IUpdateUI>())
            receiver->UpdateUI(static_cast<int32_t>(notification->kind), notification->payload);
    });
}

// With the last control, everything that is queued has nobody left to hear it.
void CUIManager::RemoveNotifications(uint32_t cookie) {
    struct Predicate final : Threading::CPredicateBase<Notification> {
        explicit Predicate(std::optional<uint32_t> wanted) : cookie(wanted) {}
        bool operator()(Notification* item) override { return !cookie || item->cookie == *cookie; }
        const std::optional<uint32_t> cookie;
    };
    const CAutoLock lock(controlsLock_.GetCriticalSection());
    Predicate isVoid(controls_.empty() ? std::nullopt : std::optional(cookie));
    notifications_.RemoveIf(isVoid);
}

// ---- what the frame is asked for

bool CUIManager::OpenActiveXRequest(const IFunction& function) {
    bool opened = false;
    LogErrors(u"", u"CUIManager::OpenActiveXRequest", [&] {
        const CXmlBuilder call(
            u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMFunctionCallSchema.xml'"
            u" xmlns:func='x-schema:DTMFunctionsSchema.xml' xmlns:appId='x-schema:FDTApplicationIdSchema.xml'"
            u" xmlns:ops='xschema:FDTOperationPhaseSchema.xml'/>");
        call.AddElement(u"FDTFunctionCall", {{u"func:functionId", function.GetId()}});
        opened = container_ && container_->OpenActiveXRequest(call.GetXML());
    });
    return opened;
}

bool CUIManager::CloseRequest(std::u16string_view invokeId) {
    return container_ &&
           CInvokeDecoupler().Invoke(std::make_unique<CCloseActiveXRequest>(*container_, invokeId, dtm_));
}

void CUIManager::CloseAll() {
    std::vector<std::u16string> invokeIds;
    {
        // The ids are copied because closing can lead back into UnregisterControl, which would
        // change the list during the loop.
        const CAutoLock lock(controlsLock_.GetCriticalSection());
        for (const Control& control : controls_)
            invokeIds.push_back(control.invokeId);
    }
    if (invokeIds.empty()) return Trace(u"CUIManager::CloseAll", u"No ActiveX control is left open!");
    for (const std::u16string& invokeId : invokeIds)
        container_->CloseActiveXRequest(invokeId, false);
    // The controls get about 100 ms to unregister, with messages pumped because closing may need
    // this thread. The unsigned difference stays right when the tick count wraps. What is left
    // afterwards stays in the list for Terminate.
    const uint32_t start = SystemClock().GetTickCount();
    while (HasRegisteredControls() && SystemClock().GetTickCount() - start < 100) {
        PumpMessages();
        SystemClock().Sleep(10);
    }
}

void CUIManager::Shutdown() {
    // Only the first call gets past here, and none after Terminate. UnregisterControl still works
    // from now on, but no longer signals changed functions.
    if (isClosing_.exchange(true)) return;
    notifications_.Stop(true);
    CloseAll();
}
