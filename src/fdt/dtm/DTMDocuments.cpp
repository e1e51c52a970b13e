// The documents that the frame exchanges with the DTM.
#include "fdt/documents/DTMInformationDocument.h"
#include "fdt/dtm/DTMBase.h"
#include "foundation/Guards.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"

// Answers the frame's requests for functions, information, parameters, channels and ActiveX
// identifiers, and takes changed parameters back. Most requests pass a condition and a lambda to
// AnswerText, and the lambda fills in the text from the managers and documents that impl_ owns.
// Function, information and parameter documents then go through AdaptToFrame, which rewrites them
// if the frame's schemas don't accept them. SetParameters runs the other way: it checks state and
// user level, locks the data set, hands the document to the device's callback and publishes what
// changed. Errors in content are signalled to the frame as messages.
void CDTMBase::SignalError(uint16_t errorCode, const Location& entry) {
    impl_.SignalError(CBaseException(entry, errorCode).GetMessage());
}

// The frame's own schemas tell whether it understands the document. Otherwise it gets an older form.
void CDTMBase::AdaptToFrame(const Location& entry, std::u16string& xml,
                            void (CXMLTagFilterBase::*filter)(std::u16string& xml) const,
                            std::u16string_view logMessage) const {
    const bool isUnderstood = GetXMLLoader()->IsValid(u"", xml, true);
    // The filter rewrites the text in place, and which filter object is used depends on the FDT
    // version set by SetFdtVersion. Text that is already valid stays as it is.
    if (!isUnderstood) (impl_.GetVersionExtender().GetTagFilter().*filter)(xml);
    if (!logMessage.empty()) impl_.Log(LogLevel::LibraryTrace, entry, logMessage, xml);
    // The rewritten text is checked again, after logging, so that the log already holds it if this
    // check fails.
    if (!isUnderstood) GetXMLLoader()->Validate(entry.Text(), xml, true);
}

HRESULT CDTMBase::GetFunctions(BSTR operationState, BSTR* result) {
    const Location here = u"CDTMBase::_GetFunctions";
    return AnswerText(here, DTMCondition::GetFunctions, result, [&](std::u16string& text) {
        text = impl_.GetFunctionManager().GetXML(TextOf(operationState));
        AdaptToFrame(here, text, &CXMLTagFilterBase::FilterFunctionsDocument);
    });
}

HRESULT CDTMBase::GetInformation(BSTR* result) {
    const Location here = u"CDTMBase::_GetInformation";
    return AnswerText(here, DTMCondition::Information, result, [&](std::u16string& text) {
        CDTMInformationDocumentImpl document;
        // The status source is set before the document is filled and its text is taken. The
        // document lives for this one call.
        document.SetDTMStatus(&impl_);
        FillInformationDocument(document);
        text = document.GetXML();
        AdaptToFrame(here, text, &CXMLTagFilterBase::FilterInformationDocument, u"Returned information XML");
    });
}

HRESULT CDTMBase::GetDeviceIdentificationInformation(BSTR deviceType, BSTR protocolId, BSTR* result) {
    const Location here = u"CDTMBase::_GetDeviceIdentificationInformation";
    return AnswerText(here, DTMCondition::Information2, result, [&](std::u16string& text) {
        const std::u16string_view protocol = TextOf(protocolId);
        CDeviceType type(TextOf(deviceType), &impl_);
        // Protocol and device type are checked before the callback is asked. Either refusal
        // signals its own error and leaves the text untouched.
        if (!type.HasProtocol(protocol)) return SignalError(ErrorCode::ProtocolNotSupported, here);
        if (!IsDeviceTypeSupported(type)) return SignalError(ErrorCode::DeviceTypeNotSupported, here);
        text = Callback_GetDeviceIdentificationInformation(type, protocol);
        // The protocol id serves as a file name below the frame's schema path. A missing schema is
        // signalled, but the text filled in above is still returned.
        if (!FileExists(CombinePath(impl_.GetXmlSchemaPath(), protocol)))
            SignalError(ErrorCode::SchemaNotFound, here);
    });
}

HRESULT CDTMBase::GetParameters(BSTR, BSTR* result) {
    const Location here = u"CDTMBase::_GetParameters";
    return AnswerText(here, DTMCondition::Parameter, result, [&](std::u16string& text) {
        text = impl_.GetParameterDocument().GetParameters();
        AdaptToFrame(here, text, &CXMLTagFilterBase::FilterParameterDocument, u"Returned parameter document");
    });
}

HRESULT CDTMBase::SetParameters(BSTR, BSTR parameters, VARIANT_BOOL* result) {
    const Location here = u"CDTMBase::_SetParameters";
    // No condition is passed here. The check runs inside HoldErrors instead, so that a refusal is
    // also signalled to the frame with the other errors below.
    return Answer(here, {}, result, [&] {
        const std::u16string_view xml = TextOf(parameters);
        bool isTaken = false;
        const CBaseException error = HoldErrors(here, [&] {
            impl_.VerifyCondition(DTMCondition::Parameter);
            // An observer may read parameters through GetParameters but not change them.
            if (impl_.GetUserInfo().GetUserLevel() == UserLevel::Observer)
                throw CBaseException(here, ErrorCode::NoPermission);
            CDTMParameterDocumentImpl document;
            document.Initialize(nullptr, xml);
            // Held until the lambda ends, thus also during Publish. If the lock isn't granted,
            // nothing is changed and the answer is false, without the error messages below.
            const CDataSetLock lock(GetPersistenceManager());
            if (!lock) return;
            GetXMLLoader()->CheckNamespace(LoadValidXml(xml), u"x-schema:DTMParameterSchema.xml");
            const bool isChanged = Callback_SetParameterDocument(document);
            isTaken = true;
            // Accepted parameters that change nothing answer true, but neither alter the data set
            // state nor publish.
            if (!isChanged) return;
            // Also tells the user interfaces and marks the data set dirty if the state is new,
            // before Publish runs.
            impl_.SetDataSetState(DataSetState::ValidModified);
            GetPersistenceManager().Publish(true, false);
        });
        if (error.IsSet()) {
            // The frame first gets the specific cause, then the general message that the
            // parameters weren't accepted.
            impl_.SignalError(error.GetMessage());
            SignalError(ErrorCode::ParametersNotAccepted, here);
            LogError(GetDeviceTag(), error);
        }
        return isTaken;
    });
}

HRESULT CDTMBase::GetChannels(IChannelCollection** result) {
    if (!result) return E_POINTER;
    *result = nullptr;
    Run(u"CDTMBase::_GetChannels", [&] {
        // Raises when the call isn't allowed, and the caller's pointer then keeps the null set
        // above. Detach passes the reference on to the caller, who has to release it.
        impl_.VerifyCondition(DTMCondition::GetChannels);
        *result = impl_.GetChannelCollection().Detach();
    });
    return S_OK;
}

HRESULT CDTMBase::GetActiveXGuid(BSTR functionCall, BSTR* result) {
    return AnswerText(u"CDTMBase::_GetActiveXGuid", DTMCondition::ActiveXInformation, result,
                      [&](std::u16string& text) {
                          text = impl_.GetFunctionManager().FindActiveXClassId(TextOf(functionCall));
                      });
}

// Bound to the same condition as GetActiveXGuid; for a function call it looks up the ProgID
// instead of the class id.
HRESULT CDTMBase::GetActiveXProgId(BSTR functionCall, BSTR* result) {
    return AnswerText(u"CDTMBase::_GetActiveXProgId", DTMCondition::ActiveXInformation, result,
                      [&](std::u16string& text) {
                          text = impl_.GetFunctionManager().FindActiveXProgId(TextOf(functionCall));
                      });
}
