// A DTM's side that faces the frame, and a frame that lives on a thread of its own, as it does for all the
// threads of a DTM but one. The frame answers as the test has told it.
#pragma once

#include <algorithm>
#include <functional>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "fdt/dtm/ChannelDictionary.h"
#include "fdt/dtm/DTMBaseImpl.h"
#include "fdt/dtm/DTMOwner.h"
#include "platform/text/Text.h"
#include "support/ApartmentThread.h"
#include "support/SilentDTMBaseCallback.h"

// Calls as texts: "OnUploadFinished 7 -1".
class CallList {
  public:
    // Each value follows a space, so an empty last value still leaves its space: an empty
    // parameter gives "OnParameterChanged FV-101 ". The text is built before the lock is taken,
    // which then covers nothing but the push.
    template <class... Values>
    HRESULT Add(std::string_view name, const Values&... values) {
        std::string call(name);
        ((call += " " + ToText(values)), ...);
        const std::scoped_lock hold(lock_);
        calls_.push_back(std::move(call));
        return S_OK;
    }
    // Hands over the calls and leaves the list empty, so each expectation sees just what came
    // since the Take before it.
    std::vector<std::string> Take() {
        const std::scoped_lock hold(lock_);
        return std::exchange(calls_, {});
    }

  private:
    static std::string ToText(BSTR value) { return text::ToUtf8(TextOf(value)); }
    static std::string ToText(std::u16string_view value) { return text::ToUtf8(value); }
    // Takes VARIANT_BOOL and int16_t too, which widen to int32_t. Hence VARIANT_TRUE reads "-1" in
    // the expected texts and VARIANT_FALSE "0".
    static std::string ToText(int32_t number) { return std::to_string(number); }

    // Guards calls_, since the frame adds on its own thread while the test takes on another.
    std::mutex lock_;
    std::vector<std::string> calls_;
};

// One set of answers serves all methods of a frame. The out values are filled in even when hr is a
// failure, so a test can see whether the caller looks at hr before it uses them.
struct FrameAnswer {
    HRESULT hr = S_OK;
    VARIANT_BOOL agrees = VARIANT_TRUE;
    std::u16string text = {};
    com_ptr<IUnknown> dtm = {};    // the one behind every system tag
    // QueryInterface refuses these, which makes a frame that doesn't offer them, although the
    // class implements them all.
    std::vector<GUID> lacks = {};  // interfaces
};

class TestFrame final
    : public ComObject<IFdtContainer, IDtmEvents, IDtmEvents2, IDtmScanEvents, IDtmAuditTrailEvents,
                       IFdtActiveX, IFdtDialog, IFdtTopology, IExplorerViewServices> {
  public:
    explicit TestFrame(FrameAnswer answer = {}) : answer_(std::move(answer)) {}

    CallList calls;
    // Runs after the call is in the list and before the frame answers, so the DTM that made the
    // call is still waiting for its result.
    std::function<void(std::string_view name)> onCall;  // inside it

    // The refusal has to come before the base class is asked, as that would find every interface
    // in the list of bases. The out pointer is cleared, as COM demands of a failed query.
    HRESULT QueryInterface(const GUID& id, void** object) override {
        if (std::ranges::count(answer_.lacks, id) == 0) return ComObject::QueryInterface(id, object);
        *object = nullptr;
        return E_NOINTERFACE;
    }

    HRESULT GetXMLSchemaPath(BSTR*) override { return E_NOTIMPL; }
    HRESULT LockDataSet(BSTR dtm, VARIANT_BOOL* yes) override { return Agree(yes, "LockDataSet", dtm); }
    HRESULT UnlockDataSet(BSTR dtm, VARIANT_BOOL* yes) override { return Agree(yes, "UnlockDataSet", dtm); }
    HRESULT SaveRequest(BSTR dtm, VARIANT_BOOL* yes) override { return Agree(yes, "SaveRequest", dtm); }

    HRESULT OnApplicationClosed(BSTR id) override { return Hear("OnApplicationClosed", id); }
    HRESULT OnDownloadFinished(BSTR id, VARIANT_BOOL success) override {
        return Hear("OnDownloadFinished", id, success);
    }
    HRESULT OnErrorMessage(BSTR dtm, BSTR message) override { return Hear("OnErrorMessage", dtm, message); }
    HRESULT OnFunctionChanged(BSTR dtm) override { return Hear("OnFunctionChanged", dtm); }
    HRESULT OnInvokedFunctionFinished(BSTR id, VARIANT_BOOL success) override {
        return Hear("OnInvokedFunctionFinished", id, success);
    }
    HRESULT OnOnlineStateChanged(BSTR dtm, VARIANT_BOOL online) override {
        return Hear("OnOnlineStateChanged", dtm, online);
    }
    HRESULT OnParameterChanged(BSTR dtm, BSTR parameter) override {
        return Hear("OnParameterChanged", dtm, parameter);
    }
    HRESULT OnPreparedToRelease(BSTR dtm) override { return Hear("OnPreparedToRelease", dtm); }
    HRESULT OnPreparedToReleaseCommunication(BSTR dtm) override {
        return Hear("OnPreparedToReleaseCommunication", dtm);
    }
    HRESULT OnPrint(BSTR dtm, BSTR call) override { return Hear("OnPrint", dtm, call); }
    HRESULT OnProgress(BSTR dtm, BSTR title, int16_t percent, VARIANT_BOOL show) override {
        return Hear("OnProgress", dtm, title, percent, show);
    }
    HRESULT OnScanResponse(BSTR id, BSTR response) override { return Hear("OnScanResponse", id, response); }
    HRESULT OnUploadFinished(BSTR id, VARIANT_BOOL success) override {
        return Hear("OnUploadFinished", id, success);
    }
    HRESULT OnStateTransition(BSTR dtm, BSTR transition) override {
        return Hear("OnStateTransition", dtm, transition);
    }

    HRESULT OnStartTransaction(BSTR dtm, VARIANT_BOOL* yes) override {
        return Agree(yes, "OnStartTransaction", dtm);
    }
    HRESULT OnAuditTrailEvent(BSTR dtm, BSTR event) override { return Hear("OnAuditTrailEvent", dtm, event); }
    HRESULT OnEndTransaction(BSTR dtm, VARIANT_BOOL* yes) override {
        return Agree(yes, "OnEndTransaction", dtm);
    }

    HRESULT OpenActiveXControlRequest(BSTR dtm, BSTR call, VARIANT_BOOL* yes) override {
        return Agree(yes, "OpenActiveXControlRequest", dtm, call);
    }
    HRESULT CloseActiveXControlRequest(BSTR id, VARIANT_BOOL* yes) override {
        return Agree(yes, "CloseActiveXControlRequest", id);
    }
    HRESULT UserDialog(BSTR dtm, BSTR message, BSTR* answer) override {
        return Give(answer, "UserDialog", dtm, message);
    }

    HRESULT GetChildNodes(BSTR dtm, BSTR channel, BSTR* nodes) override {
        return Give(nodes, "GetChildNodes", dtm, channel);
    }
    HRESULT CreateChild(BSTR description, BSTR channel, BSTR* dtm) override {
        return Give(dtm, "CreateChild", description, channel);
    }
    HRESULT DeleteChild(BSTR dtm, BSTR channel, VARIANT_BOOL* yes) override {
        return Agree(yes, "DeleteChild", dtm, channel);
    }
    // The copy of the pointer adds a reference and Detach passes it to the caller, who must
    // release it. The frame keeps its own, so it can answer any number of times. Without a dtm in
    // the answer the caller gets null together with hr.
    HRESULT GetDTMForSystemTag(BSTR dtm, IUnknown** found) override {
        *found = com_ptr(answer_.dtm).Detach();
        return Hear("GetDTMForSystemTag", dtm);
    }
    HRESULT ReleaseDTMForSystemTag(BSTR dtm, VARIANT_BOOL* yes) override {
        return Agree(yes, "ReleaseDTMForSystemTag", dtm);
    }

    HRESULT Method1(BSTR first, BSTR second) override { return Hear("Method1", first, second); }
    HRESULT Method2(BSTR first, BSTR second) override { return Hear("Method2", first, second); }
    HRESULT Method3(BSTR first, BSTR second) override { return Hear("Method3", first, second); }
    HRESULT Method4(BSTR first, BSTR second) override { return Hear("Method4", first, second); }

  private:
    // All recorded methods end here: the call is noted first, then the hook runs, then the told hr
    // goes back. A hook that calls the DTM again therefore finds the outer call ahead of its own
    // in the list.
    template <class... Values>
    HRESULT Hear(std::string_view name, const Values&... values) {
        calls.Add(name, values...);
        if (onCall) onCall(name);
        return answer_.hr;
    }
    // Answers with a flag. It writes agrees unchanged, so a test can also send a value that is
    // neither VARIANT_TRUE nor VARIANT_FALSE.
    template <class... Values>
    HRESULT Agree(VARIANT_BOOL* yes, std::string_view name, const Values&... values) {
        *yes = answer_.agrees;
        return Hear(name, values...);
    }
    // Answers with a text. Detach gives the new string to the caller, who has to free it.
    template <class... Values>
    HRESULT Give(BSTR* text, std::string_view name, const Values&... values) {
        *text = _bstr_t(answer_.text).Detach();
        return Hear(name, values...);
    }

    // Fixed for the life of the frame, so any thread may read it without a lock. For other
    // answers, a test lets the DTM meet another frame.
    const FrameAnswer answer_;
};

// A user interface. It lives where it is made.
class TestControl final : public ComObject<IDtmActiveXControl, IUpdateUI> {
  public:
    explicit TestControl(bool hasUpdateUI = true) : hasUpdateUI_(hasUpdateUI) {}
    ~TestControl() override {
        if (onEnd) onEnd();
    }

    // Updates as "kind payload", such as "1 <DTMInfo state='Online' />".
    CallList heard;
    std::function<void(const TestControl& control)> onUpdate;  // inside the call
    std::function<void()> onEnd;
    HRESULT result = S_OK;

    // Without hasUpdateUI just IUpdateUI is refused. The control can still be registered, but it
    // can't be told of updates.
    HRESULT QueryInterface(const GUID& id, void** object) override {
        if (hasUpdateUI_ || id != IUpdateUI::iid) return ComObject::QueryInterface(id, object);
        *object = nullptr;
        return E_NOINTERFACE;
    }
    HRESULT Init(BSTR, BSTR, IUnknown*, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT PrepareToRelease(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT UpdateUI(int32_t kind, const _variant_t& payload) override {
        heard.Add(std::to_string(kind), payload.ToText());
        if (onUpdate) onUpdate(*this);
        return result;
    }

  private:
    const bool hasUpdateUI_;
};

// Plays the owner that a CDTMBaseImpl needs. Nearly all the owner's getters lead back to dtm
// itself, and the callback is the silent one, so what a test sees comes from the frame side alone.
class FrameSide : private IDTMOwner, private CSilentDTMBaseCallback {
  public:
    // Initialize runs on the frame's thread, while the tests mostly call dtm from their own. That
    // makes their calls cross from one thread to the other. The tag set here is the "FV-101" in
    // the recorded calls.
    FrameSide() {
        frameThread.Do([&] {
            const com_ptr<IChannelCollection> channels = MakeObject<CChannelDictionary>();
            dtm.Initialize(*this, channels.Get(), channels);  // which stand for the DTM's object, too
        });
        dtm.SetSystemTag(u"FV-101");
        Meet();
    }
    // Terminate has to run while the frame's thread still takes work, so it comes before any
    // member goes. It also runs after a test that has already called Terminate itself.
    ~FrameSide() {
        frameThread.Do([&] { dtm.Terminate(); });
    }

    // The DTM gets another frame.
    void Meet(FrameAnswer answer = {}) {
        // The frame is made on its own thread and replaces the former one there. The new one
        // starts with an empty list, so calls that the old one recorded have to be taken before
        // this.
        frameThread.Do([&] {
            frame = MakeObject<TestFrame>(std::move(answer));
            dtm.SetContainer(frame.Get());
        });
    }

    com_ptr<TestControl> Open(std::u16string_view progId, std::u16string_view invokeId,
                              bool hasUpdateUI = true) {
        // Made and registered on the frame's thread, where it then lives. The test keeps the
        // pointer to read what the control has heard.
        com_ptr<TestControl> control;
        frameThread.Do([&] {
            control = MakeObject<TestControl>(hasUpdateUI);
            controls.RegisterControl(progId, invokeId, control.Get());
        });
        return control;
    }

    // The order of these members matters. Being first, the thread is destroyed last, after the DTM
    // and the frame that use it, and controls refers into dtm, so it has to follow it.
    ApartmentThread frameThread;
    com_ptr<TestFrame> frame;
    CDTMBaseImpl dtm{*this};
    CUIManager& controls = dtm.GetUIManager();

  private:
    IDTMBaseCallback& GetCallback() override { return *this; }
    IDTMStatus& GetStatus() override { return dtm; }
    IDTMNotification& GetNotification() override { return dtm; }
    IContainerServices& GetContainerServices() override { return dtm; }
    CPersistenceManager& GetPersistenceManager() override { return dtm.GetPersistenceManager(); }
    CDeviceType& GetDeviceType() override { return dtm.GetDeviceType(); }
    com_ptr<IChannelCollection> GetChannelCollection() override { return dtm.GetChannelCollection(); }
    void LockPublishUnlockSequence() override {}
};
