/*
 * Puts pages before the user and blocks the running method until the page is answered, runs out or
 * is cancelled. Each page function builds its page on the stack and hands it to ShowPageAndWait,
 * which registers it, posts its XML and calls Refresh whenever a period passes without an event.
 * Answers arrive through DeliverResponse, possibly on another thread; pageLock_ guards the
 * registered page, and answered_ wakes the waiting loop. BeginRun has to come first, because
 * entries and assignments go through the memory and variables of the run.
 */
#include "DeviceModel/methods/BuiltInLibrary.h"

#include <span>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/methods/BuiltInPages.h"
#include "DeviceModel/methods/MethodEnvironment.h"
#include "DeviceModel/methods/MethodExceptions.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/ControlNotifications.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Numbers.h"

// The caption is copied, but the environment is only referred to and must outlive the library.
CBuiltInLibraryBase::CBuiltInLibraryBase(std::u16string_view caption, const CMethodEnvironment& environment)
    : caption_(caption), environment_(environment) {}

bool CBuiltInLibraryBase::IsCancelled() const {
    // A timeout of 0 only polls the event, so this never blocks.
    return WaitForSingleObject(environment_.cancelled, 0) == WAIT_OBJECT_0;
}

// Pages

// It takes answers for its scope.
class CBuiltInLibraryBase::PageOnShow {
  public:
    PageOnShow(CBuiltInLibraryBase& library, CBuiltInUIBase& page) : library_(library) {
        const std::lock_guard lock(library_.pageLock_);
        library_.page_ = &page;
    }
    // Runs on exceptions too. Page and event are cleared under one lock, so a late answer finds no
    // page and a signal left over can't end the next one.
    ~PageOnShow() {
        const std::lock_guard lock(library_.pageLock_);
        library_.page_ = nullptr;
        library_.answered_.Reset();
    }
    PageOnShow(const PageOnShow&) = delete;
    PageOnShow& operator=(const PageOnShow&) = delete;

  private:
    CBuiltInLibraryBase& library_;
};

void CBuiltInLibraryBase::DeliverResponse(std::u16string_view answer) {
    const std::lock_guard lock(pageLock_);
    // The event is set only if a page is on show and takes the answer; the lock keeps that page
    // alive meanwhile, as its owner can't unregister it.
    if (page_ && page_->SetResponse(answer)) answered_.Set();
}

void CBuiltInLibraryBase::Post(ControlNotification kind, std::u16string_view page) const {
    IControlNotifications* const controls = environment_.interfaces.uiManager;
    if (!controls) return;
    // Without a key the page is broadcast as MethodPage, whatever kind was asked for.
    if (run_.controlKey.empty())
        controls->NotifyAllControls(ControlNotification::MethodPage, page);
    else
        controls->NotifyControl(run_.controlKey, kind, page);
}

void CBuiltInLibraryBase::ShowPageAndWait(CBuiltInUIBase& page) {
    // Registered before it is posted, so that an answer given at once already finds its page.
    const PageOnShow onShow(*this, page);
    Post(ControlNotification::MethodPage, page.GetXml());

    const HANDLE events[] = {answered_.GetHandle(), environment_.cancelled};
    enum : uint32_t { kAnswered, kCancelled };
    // Only a countdown in an abort method ignores the cancel. The wait then covers just the first
    // handle, so the order of the handles must match the enum below.
    const bool heedsCancel = !run_.isAbortMethod || !page.IsCountdown();
    const std::span<const HANDLE> ending = std::span(events).first(heedsCancel ? 2 : 1);
    // A page that runs out returns normally, just like one that was answered.
    while (!page.HasRunOut()) {
        switch (environment_.clock.Wait(ending, page.GetPeriod())) {
            case kAnswered: {
                // The lock ends with this block, before onShow is destroyed and takes the same
                // mutex, which isn't recursive. That holds for the throw as well.
                const std::lock_guard lock(pageLock_);
                // An answer that doesn't end the page leaves only the switch; the loop goes on
                // waiting.
                if (!page.IsEndedBy(page.GetAnswer())) break;
                if (page.GetAnswer() == CBuiltInUIBase::Answer::Cancel) throw cancel_exception();
                return;
            }
            case kCancelled:
                throw cancel_exception();
            default:
                Refresh(page);
        }
    }
}

void CBuiltInLibraryBase::Refresh(CBuiltInUIBase& page) {
    std::u16string text;
    // Tick may take as long as the device does, so it runs without the lock and DeliverResponse
    // isn't held up. A failed read ends the page with an abort exception.
    if (!LogErrors(u"", u"CBuiltInLibraryBase::Refresh", [&] { text = page.Tick(); }))
        throw CBuiltInAbortException{CBuiltInAbortException::Code::Failure, u"Failed to read the parameter."};
    if (page.HasRunOut()) return;
    std::u16string xml;
    {
        const std::lock_guard lock(pageLock_);
        // The user was faster than the device: the answer is looked at next, and nothing may change it.
        if (WaitForSingleObject(answered_.GetHandle(), 0) == WAIT_OBJECT_0) {
            // The check above has used up the signal; without setting it again the next wait would
            // miss the answer.
            answered_.Set();
            return;
        }
        page.ShowText(text);
        xml = page.GetXml();
    }
    // Posted after the lock is released: a receiver that answers from within the call would
    // otherwise block on pageLock_.
    Post(page.GetRefreshKind(), xml);
}

CBuiltInEmbedVarBase CBuiltInLibraryBase::Embed(VariableIds variables) const {
    return {environment_, run_.localVariables, variables};
}

void CBuiltInLibraryBase::Acknowledge(std::u16string_view prompt, VariableIds variables) {
    CBuiltInAcknowledge page(caption_, prompt, Embed(variables));
    ShowPageAndWait(page);
}

void CBuiltInLibraryBase::PutMessage(std::u16string_view prompt, VariableIds variables) {
    CBuiltInPutMessage page(caption_, prompt, Embed(variables));
    ShowPageAndWait(page);
}

void CBuiltInLibraryBase::Delay(int32_t seconds, std::u16string_view prompt, VariableIds variables) {
    CBuiltInDelay page(caption_, seconds, prompt, Embed(variables));
    ShowPageAndWait(page);
}

int32_t CBuiltInLibraryBase::SelectFromList(std::u16string_view prompt, VariableIds variables,
                                            std::u16string_view options) {
    CBuiltInSelectFromList page(caption_, prompt, Embed(variables), options);
    ShowPageAndWait(page);
    // No lock is needed: the page is no longer registered, so DeliverResponse can't reach it.
    return page.GetSelection();
}

void CBuiltInLibraryBase::DisplayDynamics(std::u16string_view prompt, VariableIds variables) {
    CBuiltInDisplayDynamics page(caption_, prompt, Embed(variables));
    ShowPageAndWait(page);
}

int32_t CBuiltInLibraryBase::SelectFromListAndDisplayDynamics(std::u16string_view prompt,
                                                              VariableIds variables,
                                                              std::u16string_view options) {
    CBuiltInSelectFromListAndDisplayDynamics page(caption_, prompt, Embed(variables), options);
    ShowPageAndWait(page);
    return page.GetSelection();
}

CBuiltInLibraryBase::Entry CBuiltInLibraryBase::GetDevVarValue(std::u16string_view prompt,
                                                               VariableIds variables, int32_t parameterId) {
    CBuiltInGetDevVarValue page(caption_, prompt, Embed(variables), *run_.workingMemory, parameterId);
    ShowPageAndWait(page);
    // The entry is taken over only after the page has ended with an answer that isn't a cancel; a
    // cancel has thrown before this.
    return page.TakeEntry() ? Entry::Accepted : Entry::Refused;
}

CBuiltInLibraryBase::Entry CBuiltInLibraryBase::GetLocalVarValue(std::u16string_view prompt,
                                                                 VariableIds variables,
                                                                 std::u16string_view name) {
    // Needs the variables of a run, so it is valid only between BeginRun and EndRun.
    CBuiltInGetLocalVarValue page(caption_, prompt, Embed(variables), *run_.localVariables, name);
    ShowPageAndWait(page);
    return page.TakeEntry() ? Entry::Accepted : Entry::Refused;
}

bool CBuiltInLibraryBase::AssignValue(int32_t parameterId, float value) {
    const ValueScope scope(*run_.workingMemory);
    CParameterBase* const parameter = run_.workingMemory->GetParameter(parameterId);
    // A null parameter stays null through the cast, so it gives false just like one that isn't
    // numeric.
    auto* const number = dynamic_cast<CNumericParameter*>(parameter) ? parameter->GetValueWrapper() : nullptr;
    if (!number) return false;
    const int32_t whole = text::TruncateToInt32(value);
    switch (number->GetType()) {
        case DataType::UInt8:
            number->SetUChar(static_cast<uint8_t>(whole));
            break;
        case DataType::UInt16:
            number->SetUShort(static_cast<uint16_t>(whole));
            break;
        case DataType::UInt24:
        case DataType::UInt32:
            // Goes through 64 bits because the upper half of the unsigned range doesn't fit
            // int32_t: 3000000000 is above its maximum of 2147483647.
            number->SetUInt(static_cast<uint32_t>(text::TruncateToInt64(value)));
            break;
        case DataType::Int8:
            number->SetChar(static_cast<int8_t>(whole));
            break;
        case DataType::Int16:
            number->SetShort(static_cast<int16_t>(whole));
            break;
        case DataType::Int24:
        case DataType::Int32:
            number->SetInt(whole);
            break;
        case DataType::Float:
            number->SetFloat(value);
            break;
        default:
            number->SetDouble(value);
    }
    number->CopyWorkingToMain();  // commands take it from there, and it isn't the user's unapplied edit
    return true;
}
