// What the DTM asks of the frame.
#include <memory>

#include "contracts/DtmParameter.h"
#include "fdt/dtm/DTMBaseImpl.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/MessageDecoupler.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"

// ---- user interfaces and dialogs

bool CDTMBaseImpl::OpenActiveXRequest(std::u16string_view functionCall) {
    // Both strings are owned out here, so the pointers from GetBSTR stay valid for the whole call
    // into the frame.
    const _bstr_t systemTag = GetSystemTag(), call(functionCall);
    Reply reply;
    LogErrors(GetDeviceTag(), u"CDTMBaseImpl::OpenActiveXRequest", [&] {
        VerifyCondition(OutgoingCall::ActiveX);
        if (const auto frame = AskContainer<IFdtActiveX>())
            reply.hr = frame->OpenActiveXControlRequest(systemTag.GetBSTR(), call.GetBSTR(), &reply.value);
    });
    return reply.IsYes();
}

bool CDTMBaseImpl::CloseActiveXRequest(std::u16string_view invokeId, bool decouple) {
    const Location here = u"CDTMBaseImpl::CloseActiveXRequest";
    bool closed = false;
    LogErrors(GetDeviceTag(), here, [&] {
        VerifyCondition(OutgoingCall::ActiveX);
        if (decoupler_ && decouple) {  // comes back here from IDecoupledMessages::OnMessage, with the text
            // A window message carries only pointer-sized values and is handled after this call
            // has returned, when invokeId may be gone. So a copy on the heap travels in WPARAM.
            auto text = std::make_unique<std::u16string>(invokeId);
            closed = PostMessage(decoupler_->GetWindow(), CMessageDecoupler::DecoupledMessage,
                                 reinterpret_cast<WPARAM>(text.get()), 0);
            // Whoever handles the message owns the text from here on. It is let go only once the
            // message is queued: if PostMessage fails, the unique_ptr still frees it. True means
            // on this path that the request was queued, not that the frame has closed anything.
            if (closed) static_cast<void>(text.release());
            return;
        }
        const auto frame = AskContainer<IFdtActiveX>();
        if (!frame) return;
        Reply reply;
        reply.hr = frame->CloseActiveXControlRequest(_bstr_t(invokeId).GetBSTR(), &reply.value);
        closed = reply.IsYes();
        if (!closed)
            Log(LogLevel::Warning, here, u"IFdtActiveX::CloseActiveXControlRequest failed!",
                CConversions::to_string(reply.hr));
    });
    return closed;
}

std::u16string CDTMBaseImpl::UserDialog(std::u16string_view userMessage) {
    const Location here = u"CDTMBaseImpl::UserDialog";
    const _bstr_t systemTag = GetSystemTag(), message(userMessage);
    _bstr_t answer;
    LogErrors(GetDeviceTag(), here, [&] {
        VerifyCondition(OutgoingCall::Dialog);
        const auto frame = AskContainer<IFdtDialog>();
        // Only a successful answer leaves early. A frame without IFdtDialog and a call that failed
        // both go on to the warning below.
        if (frame &&
            SUCCEEDED(frame->UserDialog(systemTag.GetBSTR(), message.GetBSTR(), answer.GetAddress())))
            return;
        // A call that failed may have left something in the answer. Emptied, it makes the caller
        // see an empty text for a failure.
        answer = {};
        Log(LogLevel::Warning, here, u"UserDialog failed!");
    });
    return answer;
}

// ---- the data set

template <class Method>
bool CDTMBaseImpl::AskForDataSet(const Location& caller, OutgoingCall condition, const Method& method) const {
    // Locking and unlocking have the same signature in IFdtContainer, so the caller hands in the
    // member to call. An error on the way is logged here, and the caller gets just the yes or no
    // taken from the reply.
    Reply reply;
    LogErrors(GetDeviceTag(), caller, [&] {
        VerifyCondition(condition);
        if (const com_ptr<IFdtContainer> frame = GetContainer())
            reply.hr = ((*frame).*method)(_bstr_t(GetSystemTag()).GetBSTR(), &reply.value);
    });
    return reply.IsYes();
}

bool CDTMBaseImpl::LockDataSet() {
    const Location here = u"CDTMBaseImpl::LockDataSet";
    const bool locked = AskForDataSet(here, OutgoingCall::LockDataSet, &IFdtContainer::LockDataSet);
    if (locked)
        Log(LogLevel::LibraryTrace, here, u"DataSet was successfully locked", GetSystemTag());
    else
        Log(LogLevel::Warning, here, u"Cannot lock DTM dataset");
    return locked;
}

bool CDTMBaseImpl::UnlockDataSet() {
    const Location here = u"CDTMBaseImpl::UnlockDataSet";
    const bool unlocked = AskForDataSet(here, OutgoingCall::UnlockDataSet, &IFdtContainer::UnlockDataSet);
    if (unlocked)
        Log(LogLevel::LibraryTrace, here, u"DataSet was successfully unlocked", GetSystemTag());
    else
        Log(LogLevel::Warning, here, u"UnlockDataSet failed!");
    return unlocked;
}

// ---- the other DTMs

namespace {

// Takes the attribute from DtmSystemTag elements at any depth, so nested children are listed flat
// along with the direct ones. Without a match the list is empty; duplicates stay in.
std::vector<std::u16string> ReadSystemTags(const IXMLDOMDocument2Ptr& nodes) {
    std::vector<std::u16string> systemTags;
    const IXMLDOMNodeListPtr found = nodes->selectNodes(u"//DtmSystemTag/@systemTag");
    while (const IXMLDOMNodePtr tag = found->nextNode())
        systemTags.push_back(tag->text());
    return systemTags;
}

}  // namespace

com_ptr<IUnknown> CDTMBaseImpl::GetDTMForSystemTag(std::u16string_view systemTag) {
    const Location here = u"CDTMBaseImpl::GetDTMForSystemTag";
    Log(LogLevel::LibraryTrace, here, u"");
    // Stays null on each failure, so callers must test the result. One that isn't null is borrowed
    // from the frame and has to be given back through ReleaseDTMForSystemTag with the same tag.
    com_ptr<IUnknown> dtm;
    static_cast<void>(HoldErrors(here, [&] {  // a DTM that can't be had isn't an error by itself
        VerifyCondition(OutgoingCall::Topology);
        const auto frame = AskContainer<IFdtTopology>();
        if (!frame) return;
        com_ptr<IUnknown> found;
        // A call that succeeds but hands out no object counts as not found too.
        if (FAILED(frame->GetDTMForSystemTag(_bstr_t(systemTag).GetBSTR(), found.Receive())) || !found)
            return Log(LogLevel::Warning, here, u"SystemTag not found!");
        // Counted only once the frame has really handed out a DTM, so a failed request needs no
        // release.
        ++borrowedDTMs_;
        dtm = std::move(found);
    }));
    return dtm;
}

bool CDTMBaseImpl::ReleaseDTMForSystemTag(std::u16string_view systemTag) {
    const Location here = u"CDTMBaseImpl::ReleaseDTMForSystemTag";
    Log(LogLevel::LibraryTrace, here, u"");
    Reply reply;
    static_cast<void>(HoldErrors(here, [&] {
        VerifyCondition(OutgoingCall::Topology);
        if (const auto frame = AskContainer<IFdtTopology>())
            reply.hr = frame->ReleaseDTMForSystemTag(_bstr_t(systemTag).GetBSTR(), &reply.value);
    }));
    // The count follows the frame's answer, not the request: after two DTMs were borrowed, one
    // confirmed release leaves 1, while a refused one leaves 2.
    if (reply.IsYes())
        --borrowedDTMs_;
    else
        Log(LogLevel::Warning, here, u"ReleaseDTMForSystemTag failed!");
    return reply.IsYes();
}

bool CDTMBaseImpl::IsProtocolRequired(std::u16string_view systemTag, std::u16string_view protocolId) {
    const Location here = u"CDTMBaseImpl::IsProtocolRequired";
    // Borrowed just for this question. Without a DTM there is nothing to give back, so the early
    // return below needs no release.
    const com_ptr<IUnknown> dtm = GetDTMForSystemTag(systemTag);
    if (!dtm) return false;
    bool isRequired = false;
    LogErrors(GetDeviceTag(), here, [&] {
        const auto parameter = dtm.As<IDtmParameter>();
        _bstr_t parameters;
        // Leaves the lambda only, with the answer still false; the release at the end is reached
        // all the same.
        if (!parameter ||
            FAILED(parameter->GetParameters(_bstr_t(u"FDT").GetBSTR(), parameters.GetAddress())))
            return;
        const std::u16string protocols = CDeviceType(parameters.view(), this).ExtractRequiredProtocols();
        const IXMLDOMNodeListPtr ids =
            LoadValidXml(protocols)->selectNodes(u"//fdt:BusCategory/@busCategory");
        Log(LogLevel::LibraryTrace, here, u"Required protocols of the child DTM", protocols);
        // One match among the categories is enough, and a later one that differs doesn't take it
        // back.
        while (const IXMLDOMNodePtr id = ids->nextNode())
            if (CStringUtilities::IsEqual(id->text(), protocolId, true)) isRequired = true;
    });
    // Outside the lambda on purpose: LogErrors keeps an error from leaving this method, so the DTM
    // is also given back when its parameters can't be read.
    ReleaseDTMForSystemTag(systemTag);
    return isRequired;
}

std::vector<std::u16string> CDTMBaseImpl::GetLinkedDTMs(std::u16string_view systemTag,
                                                        std::u16string_view channel) {
    const Location here = u"CDTMBaseImpl::GetLinkedDTMs";
    // Failures are logged and leave this empty, so the caller can't tell them from a channel
    // without children. GetChildren raises instead.
    std::vector<std::u16string> systemTags;
    LogErrors(GetDeviceTag(), here, [&] {
        const auto frame = AskContainer<IFdtTopology>();
        VerifyCondition(OutgoingCall::Topology);
        if (!frame)
            return Log(LogLevel::Warning, here, u"Container application does not suppoert IFdtTopology");
        _bstr_t nodes;
        if (FAILED(frame->GetChildNodes(_bstr_t(systemTag).GetBSTR(), _bstr_t(channel).GetBSTR(),
                                        nodes.GetAddress())))
            return Log(LogLevel::Warning, here, u"IFdtContainer::GetChildNodes failed!");
        systemTags = ReadSystemTags(LoadValidXml(nodes.view()));
    });
    return systemTags;
}

com_ptr<IFdtTopology> CDTMBaseImpl::GetTopology() const {
    // Nothing is caught in this method: callers get either a usable pointer or an exception, and
    // need no null check.
    VerifyCondition(OutgoingCall::Topology);
    const auto frame = AskContainer<IFdtTopology>();
    if (!frame)
        throw CBaseException(u"CDTMBaseImpl::GetTopology", ErrorCode::InterfaceNotSupported, u"IFdtTopology");
    return frame;
}

std::u16string CDTMBaseImpl::GetChannelPath(std::u16string_view channelName) const {
    com_ptr<IFdtChannel> channel;
    // The frame is asked with channel paths, while callers know names, so the name is looked up in
    // the DTM's own channels first. A lookup that succeeds without a channel counts as not found.
    if (FAILED(channels_->Item(channelName, channel.Receive())) || !channel)
        throw CBaseException(u"CDTMBaseImpl::FindChannelByName", ErrorCode::ChannelNotFound);
    _bstr_t path;
    CheckHresult(channel->GetChannelPath(path.GetAddress()));
    return path;
}

namespace {

// Marked noreturn, so the code after a call may rely on the request having succeeded.
[[noreturn]] void RaiseRefusal(const Location& caller, std::u16string_view method, HRESULT hr) {
    throw CBaseException(caller, ErrorCode::RefusedByFrame,
                         std::u16string(method) + u" hr=" + CConversions::to_string(hr));
}

}  // namespace

std::vector<std::u16string> CDTMBaseImpl::GetChildren(std::u16string_view channelName) {
    const Location here = u"CDTMBaseImpl::GetChildren";
    return RethrowErrors(here, [&] {
        // The topology and the path are both fetched before the frame is asked. If either raises,
        // no request has gone out.
        const com_ptr<IFdtTopology> frame = GetTopology();
        const _bstr_t path = GetChannelPath(channelName);
        _bstr_t nodes;
        const HRESULT hr =
            frame->GetChildNodes(_bstr_t(GetSystemTag()).GetBSTR(), path.GetBSTR(), nodes.GetAddress());
        if (FAILED(hr)) RaiseRefusal(here, u"IFdtTopology::GetChildren", hr);
        return ReadSystemTags(LoadXml(nodes.view()));
    });
}

void CDTMBaseImpl::DeleteChild(std::u16string_view channelName, std::u16string_view systemTag) {
    const Location here = u"CDTMBaseImpl::DeleteChild";
    RethrowErrors(here, [&] {
        const com_ptr<IFdtTopology> frame = GetTopology();
        const _bstr_t path = GetChannelPath(channelName);
        // Starts as false, so a frame that returns success without setting it counts as having
        // refused.
        VARIANT_BOOL deleted = VARIANT_FALSE;
        const HRESULT hr = frame->DeleteChild(_bstr_t(systemTag).GetBSTR(), path.GetBSTR(), &deleted);
        // The frame can refuse in two ways, by a failing hr or by a success with VARIANT_FALSE. In
        // the second case the message shows a successful hr.
        if (FAILED(hr) || !deleted) RaiseRefusal(here, u"IFdtTopology::DeleteChild", hr);
    });
}

std::u16string CDTMBaseImpl::CreateChild(std::u16string_view channelName, std::u16string_view description) {
    const Location here = u"CDTMBaseImpl::CreateChild";
    // The return type is spelled out because the lambda returns a _bstr_t, which has to become a
    // std::u16string before the local goes away.
    return RethrowErrors(here, [&]() -> std::u16string {
        const com_ptr<IFdtTopology> frame = GetTopology();
        const _bstr_t path = GetChannelPath(channelName);
        _bstr_t systemTag;
        const HRESULT hr =
            frame->CreateChild(_bstr_t(description).GetBSTR(), path.GetBSTR(), systemTag.GetAddress());
        // Without a tag the new child couldn't be addressed later, by DeleteChild for one, so an
        // empty tag is a refusal even when hr reports success.
        if (FAILED(hr) || systemTag.length() == 0) RaiseRefusal(here, u"IFdtTopology::CreateChild", hr);
        return systemTag;
    });
}
