// What the frame and the user interfaces ask the worker for: transfers, printing, device methods. Whoever
// asks hears of the end in any case, unless the answer was no.
#include "core/DTMCore.h"
#include "fdt/dtm/UserDialog.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

// ---- transfers

HRESULT CDTMCore::UploadRequest(BSTR invokeId, BSTR, VARIANT_BOOL* result) {
    return Answer(u"CDTMCore::UploadRequest", DTMCondition::OnlineParameter, result,
                  [&] { return transfers_.RequestUpload(TextOf(invokeId)); });
}

HRESULT CDTMCore::DownloadRequest(BSTR invokeId, BSTR, VARIANT_BOOL* result) {
    return Answer(u"CDTMCore::DownloadRequest", DTMCondition::OnlineParameter, result,
                  [&] { return transfers_.RequestDownload(TextOf(invokeId)); });
}

HRESULT CDTMCore::CancelAction(BSTR invokeId, VARIANT_BOOL* result) {
    return Answer(u"CDTMCore::CancelAction", {}, result, [&] {
        transfers_.Cancel(TextOf(invokeId));
        return true;
    });
}

// ---- printing

HRESULT CDTMCore::GetDocumentation(BSTR functionCall, BSTR* result) {
    return AnswerText(
        u"CDTMCore::GetDocumentation", DTMCondition::Documentation, result, [&](std::u16string& text) {
            const std::u16string call(TextOf(functionCall));
            CFunctionManagerImpl& functions = Frame().GetFunctionManager();
            functions.CheckFunctionAvailable(functions.GetFunctionId(call), true);
            // From inside a call of the worker: it can't print before that returns.
            const std::u16string_view refusal =
                Frame().GetWorkingThreads().IsCalledBack() ? u"NO_PRINTING_DEVICE_BUSY" : Print(call, text);
            if (refusal.empty()) return;
            Frame().SignalError(GetLanguageText(
                model_.GetOperations()->IsMethodRunning() ? u"NO_PRINTING_METHOD_RUNNING" : refusal));
        });
}

// The calling thread goes on serving its messages, so the frame may ask again meanwhile: each has a text of
// its own. Nobody waits behind a device method, which takes as long as its user does, nor for a device that
// has fallen silent: the worker may have to wait for it even if the printout doesn't need it.
std::u16string_view CDTMCore::Print(const std::u16string& functionCall, std::u16string& text) {
    struct Printed {
        std::u16string text;
        bool hasRun = false;
        Threading::CEvent ended{true, false};
    };
    constexpr uint32_t kStep = 50;  // milliseconds
    const auto printed = std::make_shared<Printed>();
    queue_.Start();
    queue_.PushFront(std::make_unique<CommandRequest>(
        [this, functionCall, printed] {
            printed->hasRun = true;
            ReadOnline([&] { printed->text = work_.Print(functionCall); });
        },
        [printed](bool) { printed->ended.Set(); }, CommandRequest::Kind::Print));
    uint32_t answers = access_.GetAnswerCount();
    for (uint32_t silence = 0; silence < kLongestSilence; silence += kStep) {
        PumpMessages();
        if (model_.GetOperations()->IsMethodRunning()) queue_.Remove(CommandRequest::Kind::Print);
        if (clock_.Wait({&printed->ended.GetHandle(), 1}, kStep) != WAIT_TIMEOUT) {
            text = printed->text;
            return printed->hasRun ? u"" : u"NO_PRINTING_DEVICE_BUSY";
        }
        const uint32_t before = std::exchange(answers, access_.GetAnswerCount());
        if (answers != before) silence = 0;
    }
    queue_.Remove(CommandRequest::Kind::Print);
    return u"NO_PRINTING_DEVICE_SILENT";
}

// ---- device methods

HRESULT CDTMCore::ExecuteMethod(BSTR senderProgId, BSTR methodName, VARIANT_BOOL* started) {
    return Answer(u"CDTMCore::ExecuteMethod", {}, started, [&] {
        const std::u16string control(TextOf(senderProgId)), name(TextOf(methodName));
        const auto hasRun = std::make_shared<bool>(false);
        return queue_.PushBack(std::make_unique<CommandRequest>(
            [this, control, name, hasRun] {
                IOperations& operations = *model_.GetOperations();
                *hasRun = operations.GetMethodByName(name) != nullptr;  // it tells its own end
                operations.ExecuteMethodByName(name, control);
            },
            [this, control, hasRun](bool) {
                if (!*hasRun)
                    Frame().GetUIManager().NotifyControl(control, ControlNotification::MethodEnded, u"");
            },
            CommandRequest::Kind::Method, control));
    });
}

HRESULT CDTMCore::CancelMethod(BSTR, VARIANT_BOOL* done) {
    return Answer(u"CDTMCore::CancelMethod", {}, done, [&] {
        queue_.Remove(CommandRequest::Kind::Method);
        if (IOperations* const operations = model_.GetOperations()) operations->CancelMethod();
        return true;
    });
}

// Nobody answers the pages of its method any more.
void CDTMCore::OnControlClosed(std::u16string_view progId) {
    queue_.Remove(CommandRequest::Kind::Method, progId);
    if (IOperations* const operations = model_.GetOperations()) operations->CancelMethodOf(progId);
}

HRESULT CDTMCore::SetMethodResponse(BSTR response, VARIANT_BOOL* done) {
    return Answer(u"CDTMCore::SetMethodResponse", {}, done, [&] {
        if (IOperations* const operations = model_.GetOperations()) operations->OnResponse(TextOf(response));
        return true;
    });
}

// ---- messages and questions of the user interfaces

HRESULT CDTMCore::ShowMessage(int32_t messageType, BSTR title, BSTR text) {
    Run(u"CDTMCore::ShowMessage", [&] {
        CUserDialog(&Frame()).ShowDialog(static_cast<MessageType>(messageType), TextOf(title), TextOf(text));
    });
    return S_OK;
}

HRESULT CDTMCore::AskQuestion(int32_t messageType, BSTR title, BSTR text, int32_t buttons,
                              int32_t defaultButton, int32_t* answer) {
    if (!answer) return E_POINTER;
    *answer = static_cast<int32_t>(MessageResult::NoButton);
    Run(u"CDTMCore::AskQuestion", [&] {
        *answer = static_cast<int32_t>(CUserDialog(&Frame()).ShowDialog(
            static_cast<MessageType>(messageType), TextOf(title), TextOf(text),
            static_cast<MessageButtons>(buttons), static_cast<DefaultButton>(defaultButton)));
    });
    return S_OK;
}

HRESULT CDTMCore::GetObserveUIParams(BSTR* params) {
    return AnswerText(u"CDTMCore::GetObserveUIParams", {}, params, [&](std::u16string& text) {
        if (IObserveService* const service = model_.GetObserveService()) text = service->GetObserveXML();
    });
}
