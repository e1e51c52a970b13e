/*
 * Passes changes of the DTM's state on to its user interfaces and to the frame. Initialize
 * registers a trigger for each of five states, and the tracker then calls OnStateChanged. That
 * tells the controls first and then the frame, through IDtmEvents for FDT 1.2 or IDtmEvents2
 * otherwise. Errors while telling the frame are logged and don't reach the tracker. Terminate
 * takes the triggers back.
 */
#include "fdt/dtm/OnlineStateObserver.h"

#include "fdt/dtm/DTMBaseImpl.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

using enum DTMState;

std::u16string_view GetFdtStateName(DTMState state) {
    switch (state) {
        case Online:
            return u"online";
        case GoingOnline:
            return u"goingOnline";
        case GoingOffline:
            return u"goingOffline";
        case CommunicationSet:
            return u"communicationSet";
        default:
            return u"";
    }
}

}  // namespace

void COnlineStateObserver::Initialize(CStateTracker& tracker) {
    tracker_ = &tracker;
    for (const DTMState state : {Online, CommunicationSet, GoingOffline, GoingOnline, Configured})
        triggers_.push_back(tracker.AddStateTrigger(state, this));
}

void COnlineStateObserver::Terminate() {
    // The list is emptied before the first trigger is removed, so a second call finds nothing to
    // do. Without Initialize it is empty as well, and the null tracker isn't touched.
    for (const uint32_t trigger : std::exchange(triggers_, {}))
        tracker_->RemoveTrigger(trigger);
}

void COnlineStateObserver::OnStateChanged(DTMState oldState, DTMState newState, std::u16string_view reason) {
    const CWorkingThreads::Scope working(dtm_.GetWorkingThreads());
    // The user interfaces first: the frame may end the connection on the spot, and that is to be their last
    // word.
    const bool isAborted = newState == CommunicationSet && !reason.empty();
    // A reason on the way to CommunicationSet marks a connection that broke: the controls then get
    // "Aborted" instead of the state's text.
    dtm_.TellControls(u"state", isAborted ? u"Aborted" : CDTMStateMachine::GetStateText(newState));
    // Steps into or out of Configured reach only the controls.
    if (oldState != Configured && newState != Configured) {
        if (dtm_.GetFdtVersion() == FdtVersion::Fdt_1_2)
            UseIDtmEvents(oldState, newState);
        else
            UseIDtmEvents2(oldState, newState, reason);
    }
}

// FDT 1.2 knows only whether there is a connection.
void COnlineStateObserver::UseIDtmEvents(DTMState oldState, DTMState newState) const {
    // GoingOnline to Online reports true; Online straight to CommunicationSet, a lost connection,
    // reports false. GoingOnline to CommunicationSet, an attempt that failed, matches neither, and
    // the frame hears nothing, as it was never told of a connection.
    const bool isOnline = oldState == GoingOnline && newState == Online;
    const bool isOffline = (oldState == GoingOffline || oldState == Online) && newState == CommunicationSet;
    if (!isOnline && !isOffline) return;
    const Location here = u"COnlineStateObserver::UseIDtmEvents";
    LogErrors(dtm_.GetDeviceTag(), here, [&] {
        const auto events = dtm_.AskContainer<IDtmEvents>();
        const _bstr_t systemTag = dtm_.GetSystemTag();
        const HRESULT hr = events ? events->OnOnlineStateChanged(systemTag.GetBSTR(),
                                                                 isOnline ? VARIANT_TRUE : VARIANT_FALSE)
                                  : E_FAIL;
        if (FAILED(hr)) dtm_.Log(LogLevel::Error, here, u"Failed!", CConversions::to_string(hr));
    });
}

void COnlineStateObserver::UseIDtmEvents2(DTMState oldState, DTMState newState,
                                          std::u16string_view reason) const {
    const Location here = u"COnlineStateObserver::UseIDtmEvents2";
    LogErrors(dtm_.GetDeviceTag(), here, [&] {
        // Stays a failure if the frame lacks IDtmEvents2, so that case is logged like a failed
        // call.
        HRESULT hr = E_FAIL;
        if (const auto events = dtm_.AskContainer<IDtmEvents2>()) {
            const _bstr_t systemTag = dtm_.GetSystemTag();
            const _bstr_t transition = MakeTransitionDocument(oldState, newState, reason);
            hr = events->OnStateTransition(systemTag.GetBSTR(), transition.GetBSTR());
        }
        if (FAILED(hr)) dtm_.Log(LogLevel::Error, here, u"Failed!", CConversions::to_string(hr));
    });
}

// What ended the connection goes along, when the reason tells it as an FDT communication error.
std::u16string COnlineStateObserver::MakeTransitionDocument(DTMState oldState, DTMState newState,
                                                            std::u16string_view reason) const {
    const Location here = u"COnlineStateObserver::MakeTransitionDocument";
    IXMLDOMNodePtr error;
    // A reason may be plain text. If it can't be loaded as XML, that is logged, error stays null
    // and the transition goes out without it.
    if (!reason.empty())
        LogErrors(dtm_.GetDeviceTag(), here,
                  [&] { error = LoadXml(reason)->selectSingleNode(u"//fdt:CommunicationError"); });
    const CXmlBuilder transition =
        CXmlBuilder::FdtDocument(u"x-schema:DTMStateSchema.xml").AddElement(u"DtmStateTransition");
    // Online to CommunicationSet, for example, gives "online" here and "communicationSet" below.
    transition.AddElement(u"PreviousState", {{u"fdt:dtmStateMachine", GetFdtStateName(oldState)}});
    transition.AddElement(u"CurrentState", {{u"fdt:dtmStateMachine", GetFdtStateName(newState)}});
    if (error) CXMLUtilities::AppendChild(transition.GetElement(), error, true, false);
    const std::u16string xml = transition.GetXML();
    dtm_.Log(LogLevel::LibraryTrace, here, xml, u"");
    return xml;
}
