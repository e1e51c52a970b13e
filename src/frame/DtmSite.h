// The place of one DTM in a frame application: what the frame does for it, and how it leads it through its
// life. The counterpart that a plant's engineering tool would be.
//
//     RegisterServers(folder);                                        // once in a process
//     const auto site = MakeObject<DtmSite>(u"FV-101", schemaFolder);
//     site->StartNew();
//     site->SetCommunication(channel.Get());
//     site->Upload();
//     site->ReleaseCommunication();
//     site->ReleaseDtm();
//
// All of it happens on one thread, which is an apartment and goes on dispatching whenever it waits. So the
// DTM's calls come in between: they are recorded and answered, and the program acts on them afterwards.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "contracts/Dtm.h"
#include "contracts/DtmControl.h"
#include "platform/com/Stream.h"
#include "platform/threads/Queue.h"

class ControlWindow;

struct DtmEvent {
    std::string name;     // of the call, such as "OnUploadFinished"
    std::u16string text;  // an invoke id, a message or a title
    int32_t value = 0;    // VARIANT_TRUE or VARIANT_FALSE, or percent; -1: the progress isn't shown any more
};

struct DtmFunction {
    int32_t id = 0;
    std::u16string label;     // empty: the purpose tells
    std::u16string purpose;   // an FDT application id, such as "fdtOnlineParameterize"
    bool isEnabled = false;   // now
    bool hasControl = false;  // one is registered
};

class DtmSite final : public ComObject<IFdtContainer, IDtmEvents, IFdtDialog, IFdtActiveX> {
  public:
    static constexpr uint32_t kPatience = 60'000;  // milliseconds

    DtmSite(std::u16string_view systemTag, std::u16string_view schemaFolder)
        : systemTag_(systemTag), schemaFolder_(schemaFolder) {}

    // The DTM's life. False: it refused, or didn't answer in time.
    bool StartNew();
    bool StartStored(std::string_view dataSet);
    bool SetCommunication(IFdtCommunication* channel);
    bool ReleaseCommunication(uint32_t patience = kPatience);
    // Closes the user interfaces first. Afterwards the frame holds no reference to the DTM any more.
    bool ReleaseDtm(uint32_t patience = kPatience);
    // One step of the above alone, at any time; false: the DTM refuses.
    bool Ask(HRESULT (IDtm::*step)(VARIANT_BOOL* result));
    void DropDtm() { dtm_ = nullptr; }
    void AllowDialogs();  // the DTM may open windows of its own, as for its help

    // The end comes as an event with the invoke id. False: the DTM refuses.
    using TransferRequest = HRESULT (IDtmOnlineParameter::*)(BSTR invokeId, BSTR parameter,
                                                             VARIANT_BOOL* result);
    bool Request(TransferRequest transfer, std::u16string_view invokeId);
    bool Cancel(std::u16string_view invokeId);  // true: its end isn't told any more
    // Each waits for the end.
    bool Upload(uint32_t patience = kPatience);
    bool Download(uint32_t patience = kPatience);
    void ShowHelp();
    bool HasNewDataSet();         // nothing but defaults
    uint8_t GetPollingAddress();  // where the DTM looks for its device; 0: one that is alone on its line
    bool SetPollingAddress(uint8_t address);  // only without communication
    std::u16string Print(int32_t functionId);
    static int32_t GetFunctionId(std::u16string_view functionCall);
    std::vector<DtmFunction> GetFunctions();  // that a user may see

    // A user interface, by the function that it belongs to; empty: it couldn't be opened.
    com_ptr<IDtmActiveXControl> OpenControl(int32_t functionId);
    bool CloseControl(std::u16string_view invokeId);  // false: it refuses
    bool CloseControls();
    struct OpenedControl {
        std::u16string invokeId;
        int32_t functionId = 0;
        com_ptr<IDtmActiveXControl> control = nullptr;
        std::shared_ptr<ControlWindow> window = nullptr;  // null: it has none
        HWND GetWindow() const;
    };
    const std::vector<OpenedControl>& GetControls() const { return controls_; }  // the latest at the end
    // The window of the one opened last; None: it has none.
    HWND GetControlWindow() const;

    const com_ptr<IDtm>& GetDtm() const { return dtm_; }
    // What the DTM last had saved, byte for byte.
    const std::string& GetDataSet() const { return dataSet_; }

    // What the DTM has told, oldest first; progress isn't kept.
    std::vector<DtmEvent> events;
    std::function<void(const DtmEvent& event)> onEvent;  // inside the DTM's call, for progress too
    // The button, such as "buttonOk", for an FDT user message. Without it, or with an empty one, the one that
    // the message proposes.
    std::function<std::u16string(std::u16string_view userMessage)> onUserDialog;
    HWND controlParent = HWND::None;   // of the controls' windows; None: they stand on the desktop
    std::function<void()> onControls;  // one has been opened or closed
    // The DTM or the user wants a control closed. Without it that happens at once, inside their call.
    std::function<void(const std::u16string& invokeId)> onCloseRequest;
    std::function<void()> onLock;  // the DTM asks for the data set and waits for the answer
    bool grantsDataSet = true;
    bool savesDataSet = true;
    std::function<bool(const std::string& dataSet)> keep;  // where it lasts; false: that failed
    int32_t locks = 0;                                     // of the data set, that the DTM holds

    bool HasEvent(std::string_view name, std::u16string_view text = {}) const;
    static void Dispatch();  // what has come for the frame's thread
    // Dispatches until it is true. False: the time is over.
    static bool WaitUntil(const std::function<bool()>& isTrue, uint32_t patience = kPatience);

    // What the DTM calls.
    HRESULT GetXMLSchemaPath(BSTR* result) override;
    HRESULT LockDataSet(BSTR systemTag, VARIANT_BOOL* result) override;
    HRESULT UnlockDataSet(BSTR systemTag, VARIANT_BOOL* result) override;
    HRESULT SaveRequest(BSTR systemTag, VARIANT_BOOL* result) override;
    HRESULT OnApplicationClosed(BSTR invokeId) override;
    HRESULT OnDownloadFinished(BSTR invokeId, VARIANT_BOOL success) override;
    HRESULT OnErrorMessage(BSTR systemTag, BSTR message) override;
    HRESULT OnFunctionChanged(BSTR systemTag) override;
    HRESULT OnInvokedFunctionFinished(BSTR invokeId, VARIANT_BOOL success) override;
    HRESULT OnOnlineStateChanged(BSTR systemTag, VARIANT_BOOL online) override;
    HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) override;
    HRESULT OnPreparedToRelease(BSTR systemTag) override;
    HRESULT OnPreparedToReleaseCommunication(BSTR systemTag) override;
    HRESULT OnPrint(BSTR systemTag, BSTR functionCall) override;
    HRESULT OnProgress(BSTR systemTag, BSTR title, int16_t percent, VARIANT_BOOL show) override;
    HRESULT OnScanResponse(BSTR invokeId, BSTR response) override;
    HRESULT OnUploadFinished(BSTR invokeId, VARIANT_BOOL success) override;
    HRESULT UserDialog(BSTR systemTag, BSTR userMessage, BSTR* answer) override;
    HRESULT OpenActiveXControlRequest(BSTR systemTag, BSTR functionCall, VARIANT_BOOL* result) override;
    HRESULT CloseActiveXControlRequest(BSTR invokeId, VARIANT_BOOL* result) override;

  private:
    void Forget(std::u16string_view invokeId);
    bool Create();
    bool Configure();
    bool Transfer(TransferRequest request, std::string_view finished, uint32_t patience);
    std::u16string FindParameter(std::u16string_view query);
    _bstr_t GetControlClass(const _bstr_t& functionCall);
    com_ptr<IDtmActiveXControl> OpenControlFor(const _bstr_t& functionCall);
    HRESULT Record(std::string_view name, BSTR text = nullptr, int32_t value = 0);

    const std::u16string systemTag_;
    const std::u16string schemaFolder_;
    com_ptr<IDtm> dtm_;
    std::string dataSet_;
    std::vector<OpenedControl> controls_;
    int32_t lastInvokeId_ = 0;
};
