/*
 * Keeps functions in two places joined by their id: an element in the XML document and an object
 * in a map. Adding a function creates both. GetXML writes the objects' present state into the
 * elements, and later checks read the elements, not the objects, so what may run is what the frame
 * was last shown. A function call from the frame is a document too; its id leads to a command
 * object or to the callback. Initialize has to come first, since it creates the document and
 * stores the pointers that the rest uses.
 */
#include "fdt/documents/FunctionManager.h"

#include "fdt/dtm/DTMBaseCallback.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/com/Classes.h"

namespace {

// The namespace is checked before the attribute is read, because the query would find it on
// whatever element carries it.
OperationPhase ReadOperationPhase(std::u16string_view xml) {
    return RethrowErrors(u"CFunctionManagerImpl::GetOperationPhase", [&] {
        const IXMLDOMDocument2Ptr document = LoadXml(xml);
        GetXMLLoader()->CheckNamespace(document, u"x-schema:FDTOperationPhaseSchema.xml");
        return OperationPhaseFromString(CXMLUtilities::GetNodeValue(document, u"//@operationPhase", false));
    });
}

std::u16string SelectFunction(int32_t id) {
    return u"//*[@functionId='" + CConversions::to_string(id) + u"']";
}

// The counterpart of GetFunctionId, which looks for the attribute under the same prefixed name;
// change both together. Without a purpose the ApplicationId element is left out.
std::u16string BuildFunctionCall(int32_t id, OperationPhase phase, ApplicationId purpose) {
    const CXmlBuilder root(
        u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMFunctionCallSchema.xml'"
        u" xmlns:func='x-schema:DTMFunctionsSchema.xml' xmlns:appId='x-schema:FDTApplicationIdSchema.xml'"
        u" xmlns:ops='x-schema:FDTOperationPhaseSchema.xml'/>");
    const CXmlBuilder call =
        root.AddElement(u"FDTFunctionCall",
                        {{u"func:functionId", id}, {u"ops:operationPhase", OperationPhaseToString(phase)}});
    if (purpose != ApplicationId::None)
        call.AddElement(u"appId:ApplicationId", {{u"applicationId", ApplicationIdToString(purpose)}});
    return root.GetXML();
}

}  // namespace

// The pointers are kept but not owned, so their targets have to outlive this object. Functions
// receive the status and the controls while they are added, which is why this can't be made up for
// later.
void CFunctionManagerImpl::Initialize(IDTMStatus* status, IDTMNotification* notification,
                                      IFunctionControls* controls, IDTMBaseCallback* callback) {
    status_ = status;
    notification_ = notification;
    controls_ = controls;
    callback_ = callback;
    document_ = LoadXml(
        u"<FDT xmlns='x-schema:DTMFunctionsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'"
        u" xmlns:appId='x-schema:FDTApplicationIdSchema.xml'>"
        u"<Functions label='{dtmFunctions}' fdt:name='' help=''/></FDT>");
}

// ---- what there is

CFunctionBase& CFunctionManagerImpl::AddFunction(int32_t id, std::u16string_view labelKey,
                                                 Availability availability, bool printable) {
    // The id serves as name and the label stays empty until UpdateFunctionStatus puts in what the
    // function object supplies.
    AddElement(u"Function", {{u"fdt:name", id},
                             {u"help", u""},
                             {u"printable", printable},
                             {u"label", u""},
                             {u"hasGUI", false},
                             {u"functionId", id}});
    return Add(std::make_unique<CFunctionBase>(id), availability, labelKey);
}

CFunctionActiveX& CFunctionManagerImpl::AddActiveXFunction(int32_t id, std::u16string_view labelKey,
                                                           std::u16string_view progId,
                                                           Availability availability, bool printable) {
    // The program id isn't written to the document; only the function object knows it, and
    // FindActiveXProgId asks there.
    AddElement(u"Function", {{u"fdt:name", id},
                             {u"help", u""},
                             {u"printable", printable},
                             {u"label", u""},
                             {u"hasGUI", true},
                             {u"resizable", true},
                             {u"functionId", id}});
    return Add(std::make_unique<CFunctionActiveX>(id, progId, controls_), availability, labelKey);
}

CFunctionActiveX& CFunctionManagerImpl::AddStandardFunction(int32_t id, ApplicationId purpose,
                                                            std::u16string_view progId,
                                                            Availability availability, bool printable) {
    // A standard function is told by its purpose and gets neither a label attribute nor a label
    // key. Its printable flag has a name of its own, so CheckFunctionAvailable looks for both
    // names.
    AddElement(
        u"StandardFunction",
        {{u"fdt:name", id}, {u"help", u""}, {u"printableStandardFunction", printable}, {u"functionId", id}},
        purpose);
    return Add(std::make_unique<CFunctionActiveX>(id, progId, controls_), availability, {});
}

void CFunctionManagerImpl::AddElement(std::u16string_view name, CXmlBuilder::Attributes attributes,
                                      ApplicationId purpose) {
    const CXmlBuilder function =
        CXmlBuilder(document_->selectSingleNode(u"//Functions")).AddElement(name, attributes);
    // Everything starts switched off, so no added function passes the check for execution before
    // GetXML has written its real state.
    function.AddElement(u"Status", {{u"toggle", false},
                                    {u"checked", false},
                                    {u"hidden", false},
                                    {u"enabled", false},
                                    {u"separator", false}});
    if (purpose != ApplicationId::None)
        function.AddElement(u"appId:ApplicationId", {{u"applicationId", ApplicationIdToString(purpose)}});
}

// The reference is taken before the pointer moves into the map and stays valid, because the object
// itself doesn't move. Registering comes first so that the function has its DTM status before its
// mode and label are set.
template <class Function>
Function& CFunctionManagerImpl::Add(std::unique_ptr<Function> function, Availability availability,
                                    std::u16string_view labelKey) {
    Function& added = *function;
    RegisterFunction(std::move(function));
    added.SetMode(availability);
    added.SetLabel(labelKey);
    return added;
}

void CFunctionManagerImpl::RegisterFunction(std::unique_ptr<IFunction> function) {
    if (FindFunction(function->GetId()))
        throw CBaseException(u"CFunctionManagerImpl::RegisterFunction", ErrorCode::InvalidKey);
    // Other implementations of IFunction don't get the status from here.
    if (auto* const known = dynamic_cast<CFunctionBase*>(function.get())) known->SetDTMStatus(status_);
    // std::move alone doesn't empty the pointer, so the id can still be read in this statement;
    // ownership passes only with the assignment.
    functions_[function->GetId()] = std::move(function);
}

IFunction* CFunctionManagerImpl::FindFunction(int32_t id) const {
    const auto found = functions_.find(id);
    return found == functions_.end() ? nullptr : found->second.get();
}

void CFunctionManagerImpl::SetDefaultFunctionId(int32_t id) {
    CXMLUtilities::SetAttributeValue(document_, u"//FDT", u"defaultFunctionId", CConversions::to_string(id));
}

// ---- what the frame sees of it

std::u16string CFunctionManagerImpl::GetXML(std::u16string_view operationPhase) {
    const Location here = u"CFunctionManagerImpl::GetXML";
    return RethrowErrors(here, [&] {
        if (!document_) throw CBaseException(here, ErrorCode::NotInitialized);
        const OperationPhase phase = ReadOperationPhase(operationPhase);
        // The callback comes after the update, so it sees the current state and its changes aren't
        // overwritten. They stay in the document, and the availability checks go by them too.
        UpdateFunctionStatus(phase);
        if (callback_) callback_->AdaptFunctionsDocument(document_, phase);
        return document_->xml();
    });
}

// Elements whose id has no registered object keep what they have. An object without one in the
// document is passed over, as its selection is empty.
void CFunctionManagerImpl::UpdateFunctionStatus(OperationPhase phase) {
    for (const auto& [id, function] : functions_) {
        const IXMLDOMNodeListPtr elements = document_->selectNodes(SelectFunction(id));
        while (const IXMLDOMNodePtr element = elements->nextNode()) {
            // A true flag has to end up as the text 1, since CheckFunctionAvailable compares with
            // exactly that.
            const auto set = [&](std::u16string_view xpath, const CXmlBuilder::Value& value) {
                CXMLUtilities::SetNodeValue(element, xpath, value.Text());
            };
            set(u"Status/@enabled", function->IsEnabled(phase));
            set(u"Status/@visible", function->IsVisible());
            set(u"Status/@checked", function->IsChecked());
            // Label and name are replaced only if the function has its own; otherwise those in the
            // document remain.
            if (function->HasLabel()) set(u"./@label", function->GetLabel());
            if (function->HasName()) set(u"./@fdt:name", function->GetName());
        }
    }
}

void CFunctionManagerImpl::CheckFunctionAvailable(int32_t id, bool forPrinting) const {
    const Location here = u"CFunctionManagerImpl::CheckFunctionAvailable";
    // Starts as false, so a lookup cut short by an error counts as not available, just like an id
    // without an element.
    bool available = false;
    LogErrors(u"", here, [&] {
        const IXMLDOMNodePtr element = document_->selectSingleNode(SelectFunction(id));
        const auto isOn = [&](std::u16string_view xpath) {
            return element && CXMLUtilities::GetNodeValue(element, xpath, false) == u"1";
        };
        // Printing doesn't depend on the enabled flag: a function that is switched off can still
        // be printable.
        available = forPrinting ? isOn(u"./@printable") || isOn(u"./@printableStandardFunction")
                                : isOn(u"./Status/@enabled");
    });
    if (!available) throw CBaseException(here, ErrorCode::FunctionNotFound, CConversions::to_string(id));
}

// ---- what the frame asks for

int32_t CFunctionManagerImpl::GetFunctionId(std::u16string_view functionCall) const {
    return RethrowErrors(u"CFunctionManagerImpl::GetFunctionId", [&] {
        const IXMLDOMDocument2Ptr document = LoadValidXml(functionCall);
        GetXMLLoader()->CheckNamespace(document, u"x-schema:DTMFunctionCallSchema.xml");
        const IXMLDOMNodePtr id = document->selectSingleNode(u"//@func:functionId");
        // A call without an id yields 0, which the callers then look up like any other id.
        return id ? CConversions::to_long(id->text(), 10) : 0;
    });
}

void CFunctionManagerImpl::ExecuteFunction(std::u16string_view invokeId, std::u16string_view functionCall) {
    const Location here = u"CFunctionManagerImpl::ExecuteFunction";
    const int32_t id = GetFunctionId(functionCall);
    CheckFunctionAvailable(id, false);
    // May be null when the document has an element that no object was registered for. Both casts
    // below then give null as well, and the callback gets the call.
    IFunction* const function = FindFunction(id);
    // Functions with a control are refused even when they are offered; the frame gets their
    // control through FindActiveXProgId or FindActiveXClassId.
    if (dynamic_cast<IFunctionActiveXInfo*>(function))
        throw CBaseException(here, ErrorCode::FunctionNotFound,
                             CConversions::to_string(id) + u" (is user interface!)");
    // The command is handed the notification, and nothing is signalled here for it.
    if (auto* const command = dynamic_cast<IFunctionCommand*>(function))
        return command->Execute(invokeId, notification_);

    // Whatever happens, the frame hears of the end.
    bool handled = false, succeeded = false;
    // The error is held back so that the signal below goes out before it is thrown on. If the
    // callback throws before it sets `handled`, the frame is told of a failure first, and then the
    // caller gets the error.
    const CBaseException error = HoldErrors(here, [&] {
        if (callback_) succeeded = callback_->OnExecuteFunction(id, invokeId, handled);
    });
    // A callback that sets `handled` takes over the signal. Without a callback both flags stay
    // false, so the function ends as failed.
    if (!handled) notification_->SignalFunctionFinished(invokeId, succeeded);
    if (error.IsSet()) throw error;
}

std::u16string CFunctionManagerImpl::FindActiveXProgId(std::u16string_view functionCall) const {
    const auto* const function =
        dynamic_cast<IFunctionActiveXInfo*>(FindFunction(GetFunctionId(functionCall)));
    // Covers an unknown id and a function without a control alike.
    if (!function)
        throw CBaseException(u"CFunctionManagerImpl::FindActiveXProgId", ErrorCode::FunctionNotFound,
                             std::u16string(functionCall));
    return function->GetProgId();
}

std::u16string CFunctionManagerImpl::FindActiveXClassId(std::u16string_view functionCall) const {
    const std::u16string progId = FindActiveXProgId(functionCall);
    const std::optional<GUID> classId = CLSIDFromProgID(progId);
    if (!classId)
        throw CBaseException(u"CFunctionManagerImpl::FindActiveXClassId", ErrorCode::InvalidProgId, progId);
    // The text has 38 characters, a brace at each end; the 36 between them are 32 digits and 4
    // hyphens.
    return StringFromGUID(*classId).substr(1, 36);
}

std::u16string CFunctionManagerImpl::GetFunctionCall(int32_t id, bool check, OperationPhase phase,
                                                     ApplicationId purpose) const {
    // The phase isn't part of the check: it only goes into the call, while the check goes by the
    // phase of the last GetXML.
    if (check) CheckFunctionAvailable(id, false);
    return BuildFunctionCall(id, phase, purpose);
}

std::u16string CFunctionManagerImpl::GetPrintFunctionCall(int32_t id, bool check, OperationPhase phase,
                                                          ApplicationId purpose) const {
    // The resulting document is the same as from GetFunctionCall; only the check differs, asking
    // for printable instead of enabled.
    if (check) CheckFunctionAvailable(id, true);
    return BuildFunctionCall(id, phase, purpose);
}
