/*
 * Ties the control in the frame's window to the DTM and to the edit model that decides. Init
 * connects and registers, then has the user interface built. Notifications are delivered at once,
 * or queued while the controller is busy; when it becomes free, a posted message takes them up one
 * by one. PrepareToRelease gives everything up again, but only if the edit model, asked first,
 * lets it. Busy scopes around the longer steps keep notifications and requests to close from
 * cutting in.
 */
#include "ui/FdtActiveXImpl.h"

#include <algorithm>

#include "foundation/Guards.h"
#include "ui/XmlHelpers.h"

namespace {

constexpr uint32_t WM_UI_QUEUED_UPDATE = 0x901F;

constexpr std::u16string_view kFunctionCallSchema = u"x-schema:DTMFunctionCallSchema.xml";

// WS_EX_CONTROLPARENT lets the Tab key move on into the windows nested in this one.
DialogTemplate MakeDialog(Size units) {
    return {units, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT};
}

// Only dialogs of outside code may want them.
bool IsForOthers(ControlNotification kind) {
    return kind == ControlNotification::CommunicationError || kind == ControlNotification::ResponseCode ||
           kind == ControlNotification::ObservedParametersChanged;
}

// Of equal ones only the latest matters.
bool IsRepeatable(ControlNotification kind) {
    return kind == ControlNotification::DTMInfo || kind == ControlNotification::ReceivedFromDevice ||
           kind == ControlNotification::AttributeChanged || kind == ControlNotification::ValueChanged ||
           kind == ControlNotification::NavigationChanged;
}

}  // namespace

CFdtActiveXImpl::CFdtActiveXImpl(const Kind& kind)
    : ExtendedObject(kind.classId, MakeDialog(kind.dialogUnits)),
      kind_(kind),
      dtm_(kind.progId, kind.uiKind),
      controller_(texts_, [this] { OnFree(); }) {}

// ---- the frame

HRESULT CFdtActiveXImpl::Init(BSTR invokeId, BSTR functionCall, IUnknown* dtm, VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    // A call meant for another schema, or without a DTM, is no error: it returns S_OK with a false
    // result.
    if (!dtm || TextOf(functionCall).find(kFunctionCallSchema) == std::u16string_view::npos) return S_OK;
    // Keeps the object alive should the frame release it during one of the calls below.
    const com_ptr<IDtmActiveXControl> self(this);
    // Notifications that come while connecting and building wait in the queue. Declared after
    // `self`, it ends first, while the object is still held.
    const CUIController::Busy busy(controller_);
    const bool isConnected = LogErrors({}, u"CFdtActiveXImpl::Init", [&] {
        dtm_.Connect(dtm, TextOf(invokeId));
        texts_.SetInfoServices(dtm_.GetInfoServices());
        texts_.SetBaseServices(dtm_.GetBaseServices());
        bool isDataSetLocked = false;
        if (dtm_.Register(this, isDataSetLocked)) *result = VARIANT_TRUE;
        controller_.SetDataSetLocked(isDataSetLocked);
    });
    if (!isConnected) return E_FAIL;
    // Guarded on its own: a failure to build is logged, but the connection stands and the result
    // remains as registering left it.
    LogErrors({}, u"CFdtActiveXImpl::Start", [&] { Start(); });
    return S_OK;
}

void CFdtActiveXImpl::Start() {
    const PaintLock paintLock(*this);
    RefreshHeader();
    editModel_ = kind_.makeEditModel(controller_, dtm_);
    // The model is made known before it builds anything, so that events raised on the way, as by
    // SelectFirst, can reach it.
    controller_.SetEditModel(editModel_.get());
    editModel_->Start();
    controller_.GetNavigationArea().SelectFirst();
    SetFocus(controller_.GetNavigationArea());
}

void CFdtActiveXImpl::RefreshHeader() {
    LogErrors({}, u"CFdtActiveXImpl::RefreshHeader", [&] {
        const IXMLDOMDocument2Ptr info = LoadXmlDocument(dtm_.GetDtmInfo());
        if (!info) return;
        CIdentificationArea& header = controller_.GetIdentificationArea();
        header.SetLine(0, texts_.GetTextOrKey(SelectNodeValue(info, u"//@name")));
        if (const auto description = SelectNodeValue(info, u"//@deviceDescription"); !description.empty())
            header.SetLine(1, texts_.GetTextOrKey(description));
        controller_.OnDtmInfo(info);
        controller_.GetStatusArea().OnDtmInfo(info);
    });
}

void CFdtActiveXImpl::OnDtmInfo(const std::u16string& changes) {
    const IXMLDOMDocument2Ptr info = LoadXmlDocument(changes);
    if (!info) return;
    if (SelectNodeValue(info, u"//@languageChanged") == u"1") RefreshHeader();
    controller_.OnDtmInfo(info);
}

// UpdateUI calls this before it queues anything, so the status shown and the news of a lost
// connection don't wait for a busy user interface. A notification without a state says nothing
// about the connection and isn't taken as a loss.
void CFdtActiveXImpl::ShowStatus(const std::u16string& changes) {
    const IXMLDOMDocument2Ptr info = LoadXmlDocument(changes);
    if (!info) return;
    controller_.GetStatusArea().OnDtmInfo(info);
    const std::u16string state = SelectNodeValue(info, u"//@state");
    const bool isLost = !state.empty() && state != u"Online";
    if (isLost && editModel_ && controller_.IsBusy()) editModel_->OnConnectionLost();
}

bool CFdtActiveXImpl::IsDtmReleased() const {
    return SelectNodeValue(LoadXmlDocument(dtm_.GetDtmInfo()), u"//@state") == u"Zombie";
}

HRESULT CFdtActiveXImpl::PrepareToRelease(VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    const com_ptr<IDtmActiveXControl> self(this);
    if (controller_.IsBusy()) {
        // If it is busy with the question asked below, that answer decides and nothing is noted.
        // If it is busy with something else, OnFree asks the DTM later to close.
        wantsToClose_ = !isAskedToClose_;
        return S_OK;
    }
    controller_.CommitInput();
    // What waits may be the end of a method.
    while (!queue_.empty())
        ProcessQueuedUpdate();

    // While the question is open, notifications are queued and a second request to close is turned
    // away above.
    const CUIController::Busy busy(controller_);
    isAskedToClose_ = true;
    bool mayClose = !editModel_;  // a question that can't be asked is no consent
    if (editModel_)
        LogErrors({}, u"CFdtActiveXImpl::PrepareToRelease", [&] {
            mayClose = editModel_->CanClose() || IsDtmReleased();  // then nobody was there to ask
        });
    isAskedToClose_ = false;
    if (!mayClose) return S_OK;
    if (editModel_) {
        // Consent has been given, so an error here is only logged and doesn't stop the release. It
        // has to run while the DTM is still connected.
        LogErrors({}, u"CFdtActiveXImpl::PrepareToRelease", [&] { editModel_->Shutdown(); });
        // The controller was given a bare pointer, so it must let go before the model is destroyed
        // in the next step.
        controller_.SetEditModel(nullptr);
        editModel_ = nullptr;
        dtm_.Unregister(controller_.IsDataSetLocked());
    }
    queue_.clear();
    texts_.SetInfoServices(nullptr);
    texts_.SetBaseServices(nullptr);
    // Comes last, as Shutdown, Unregister and the texts need the connection until then.
    dtm_.Connect(nullptr, {});
    *result = VARIANT_TRUE;
    return S_OK;
}

// ---- the DTM

HRESULT CFdtActiveXImpl::UpdateUI(int32_t kind, const _variant_t& payload) {
    UpdateUIInfo update{static_cast<ControlNotification>(kind), {}};
    // Dropped unread when there is no such dialog.
    if (IsForOthers(update.kind) && !controller_.HasWindowObjects()) return S_OK;
    const com_ptr<IDtmActiveXControl> self(this);
    const bool isRead = LogErrors({}, u"CFdtActiveXImpl::UpdateUI", [&] {
        update.data = payload.ToText();
        if (update.kind == ControlNotification::DTMInfo) ShowStatus(update.data);
    });
    if (!isRead) return E_FAIL;
    // Even when nothing is busy, waiting updates go first, so that the order is kept.
    if (queue_.empty() && !controller_.IsBusy()) return Deliver(update);
    // The new one goes to the end: value change, navigation change and the same value change again
    // leave navigation change, value change.
    if (IsRepeatable(update.kind)) std::erase(queue_, update);
    queue_.push_back(std::move(update));
    return S_OK;
}

HRESULT CFdtActiveXImpl::Deliver(const UpdateUIInfo& update) {
    const CUIController::Busy busy(controller_);
    const bool isTaken = LogErrors({}, u"CFdtActiveXImpl::UpdateUI", [&] {
        if (update.kind == ControlNotification::DTMInfo) OnDtmInfo(update.data);
        if (editModel_) editModel_->InternalUpdateUI(update.kind, update.data);
    });
    // The window objects are told even if the edit model failed.
    controller_.UpdateWindowObjects(update.kind, update.data);
    return isTaken ? S_OK : E_FAIL;
}

void CFdtActiveXImpl::ProcessQueuedUpdate() {
    if (queue_.empty() || controller_.IsBusy()) return;
    // Taken out before delivery, which may itself change the queue.
    const UpdateUIInfo update = std::move(queue_.front());
    queue_.pop_front();
    Deliver(update);
}

void CFdtActiveXImpl::OnFree() {
    // Posted, not sent, so the update is handled after the current call has returned. Each message
    // delivers one; the end of its Busy scope posts for the next, so three updates take three
    // messages.
    if (!queue_.empty()) PostMessage(*this, WM_UI_QUEUED_UPDATE, 0, 0);
    // Reset before the call, so that becoming free again inside it doesn't ask twice.
    if (std::exchange(wantsToClose_, false))
        LogErrors({}, u"CFdtActiveXImpl::PrepareToRelease", [&] { dtm_.RequestClose(); });
}

// ---- the window

bool CFdtActiveXImpl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    switch (message) {
        case WM_INITDIALOG:
            controller_.CreateWindows(*this);
            controller_.PlaceWindows(GetClientRect(*this).GetSize());
            return true;
        case WM_SIZE:
            controller_.PlaceWindows(GetClientRect(*this).GetSize());
            return true;
        case WM_DESTROY:
            controller_.RemoveAllWindowObjects();
            return false;
        case WM_HELP:
            LogErrors({}, u"CFdtActiveXImpl::ShowHelp",
                      [&] { dtm_.ShowHelp(static_cast<uint32_t>(lParam)); });
            result = 1;  // nobody above is asked
            return true;
        case WM_UI_QUEUED_UPDATE:
            ProcessQueuedUpdate();
            return true;
        default:
            return ReflectNotifications(message, wParam, lParam, result);
    }
}
