/*
 * Builds the XML that is printed for a function id, from what was registered under that id. A
 * registered text is returned as it stands and wins over a documentation of the same id. Otherwise
 * GetDocumentation fills a CDocumentation, either from the sections with offline values, or
 * through LayoutPrinter from the menus and views of a user interface. Both ways end in
 * PrintParameter and run inside PrintWithoutEdits. For an online user interface the values are
 * read from the actuator first, and if that doesn't fully succeed, a remark goes in ahead of them.
 */
#include "DeviceModel/services/DocumentationService.h"

#include <algorithm>
#include <set>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/ParameterNames.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/services/IUIService.h"
#include "fdt/documents/DeviceType.h"
#include "fdt/documents/Documentation.h"
#include "fdt/documents/FunctionManager.h"
#include "fdt/documents/UserInfo.h"
#include "fdt/dtm/DTMStateMachine.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/ProgressTicker.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Format.h"

namespace {

// Not every DTM brings what printing needs.
template <class Service>
const Service& Require(const Service* service) {
    // The calls run, directly or further up, within HoldErrors or LogErrors, so a missing service
    // ends the one request and not more.
    if (!service) throw CBaseException(u"CDocumentationService", ErrorCode::NotInitialized);
    return *service;
}

// Moves on for its scope, since nobody knows how long it will take.
class ProgressDisplay {
  public:
    explicit ProgressDisplay(IDTMNotification& frame) {
        if (ticker_->Start(&frame, nullptr, true))
            ticker_->RunProgress(1500, int32_t{1},
                                 GetLanguageText(u"DOCUMENTATION_PREPARE_DOCUMENTATION_PROGRESS_TITLE"));
    }
    // Runs also when Start returned false, and when an exception leaves the scope.
    ~ProgressDisplay() { ticker_->StopProgress(true); }
    ProgressDisplay(const ProgressDisplay&) = delete;
    ProgressDisplay& operator=(const ProgressDisplay&) = delete;

  private:
    const std::unique_ptr<CProgressTicker> ticker_ = CProgressTicker::Create();
};

// Takes two steps: from the id to its function call, without an operation phase and with a default
// application id, and from that call to the ProgId of the control.
std::u16string GetControlProgId(const CFunctionManagerImpl& functions, int32_t id) {
    return functions.FindActiveXProgId(
        functions.GetFunctionCall(id, false, OperationPhase::None, ApplicationId()));
}

// Else there is only an initial value, or in the data set one that the last upload didn't bring. Online the
// last one that came will do: the frame is told when reading fails.
bool IsKnown(const CPrimitiveParameter& parameter) {
    // A parameter with a source is as well known as that source; the recursion follows the sources
    // to the last one.
    if (parameter.GetSource()) return IsKnown(*parameter.GetSource());
    if (!parameter.GetMemory().IsOnline()) return parameter.IsValid();
    // Time stamp 0 counts as not told yet. IsValid isn't asked here, unlike offline.
    return !parameter.IsCommunicated() || parameter.IsComputed() || parameter.GetTimeStamp() != 0;
}

// The order of the checks matters: a missing value prints as nothing, and an unknown one as the
// text for unknown even if it is confidential. The stars thus also tell that there is a value.
std::u16string GetPrintedValue(const CPrimitiveParameter& parameter) {
    if (parameter.GetValueWrapper()->IsMissing()) return {};  // from an older data set
    if (!IsKnown(parameter)) return GetLanguageText(u"UNKNOWN_VALUE");
    return parameter.IsConfidential() ? u"***" : GetReadableValue(parameter);
}

// Neither the actuator nor the data set has what is typed and not applied yet.
void PrintWithoutEdits(IVirtualMemory& memory, const std::function<void()>& print) {
    IParameterBufferAdministration& buffers = *memory.GetBufferAdministration();
    const ValueScope scope(memory);
    // If the comparison returns false, there is nothing to set aside: print runs directly, and its
    // exceptions pass straight to the caller.
    if (!buffers.CompareWorkingCopy()) return print();
    CBaseException error;
    buffers.ChangeBeneathEdits([&] {
        // Held here so that no exception passes through ChangeBeneathEdits, and thrown again once
        // that has returned. Callers see a failure in the same way on both paths.
        error = HoldErrors(u"PrintWithoutEdits", [&] {  // the edits come back in any case
            // Has to come before print, so that what the updaters set follows from the values
            // beneath the edits.
            memory.RunUpdaters(true);
            print();
        });
    });
    if (error.IsSet()) throw error;
}

}  // namespace

// Prints a user interface: a list for each menu, with the values of its view and the lists of the menus in
// it.
class CDocumentationService::LayoutPrinter {
  public:
    // The service and the document are held by reference and must outlive the printer. The memory
    // is chosen once, by the kind of user interface, and serves for reading as well as printing.
    LayoutPrinter(const CDocumentationService& service, CDocumentation& document, MemoryKind userInterface,
                  std::u16string progId)
        : service_(service),
          document_(document),
          userInterface_(userInterface),
          progId_(std::move(progId)),
          memory_(*service.parameters_.GetMemory(userInterface)) {}

    // False: the actuator hasn't told all of it, and some of it may be older.
    bool ReadFromDevice() const {
        // known grows over all rounds, while ids has just the new ones of a round. Example: the
        // first round finds 5 and 7 and reads them; if that makes a menu with 9 appear, the second
        // reads 9 alone; the third finds nothing new and ends the loop. As an id gets in once, a
        // refused parameter isn't asked for again and can't keep the loop going.
        std::set<int32_t> known;
        std::vector<int32_t> ids;
        do {
            ids.clear();
            for (const Menu& menu : GetMenus())
                AddUnknown(menu, known, ids);
            // What was read may bring other menus.
        } while (!ids.empty() && Read(ids));
        const ValueScope scope(memory_);
        // If ids isn't empty here, the loop ended because Read returned false, so the result is
        // false without a look at the values.
        return ids.empty() && std::ranges::all_of(known, [this](int32_t id) {  // one may have been refused
                   return memory_.GetPrimitiveParameter(id)->IsValid();
               });
    }

    // Does the data set have anything that only an actuator knows? What didn't come is marked. Former
    // versions marked nothing: there only a text tells, such as the serial number, that is no initial value.
    bool HasDeviceData() const {
        std::set<int32_t> known;
        std::vector<int32_t> ids;
        for (const Menu& menu : GetMenus())
            AddUnknown(menu, known, ids);
        const ValueScope scope(memory_);
        std::vector<const CPrimitiveParameter*> told;  // by the actuator only
        for (const int32_t id : ids) {
            const CPrimitiveParameter* const parameter = memory_.GetPrimitiveParameter(id);
            if (!parameter->IsSetting()) told.push_back(parameter);
        }
        // A single invalid value proves that marks are in use, and then a valid number counts as
        // told. Example: of three numbers one is invalid, so the other two are device data. If all
        // three are valid, hasMarks is false and just a text that isn't empty counts. With nothing
        // in told the result is false.
        const bool hasMarks = !std::ranges::all_of(told, &CPrimitiveParameter::IsValid);
        return std::ranges::any_of(told, [&](const CPrimitiveParameter* parameter) {
            const bool isText = FamilyOf(parameter->GetDataType()) == DataFamily::Text;
            return parameter->IsValid() && (isText ? !parameter->GetDisplayValue().empty() : hasMarks);
        });
    }

    void Print() const {
        // The menus are fetched anew inside PrintWithoutEdits, so that they and the printed values
        // come from the same state. A list fetched earlier might be that of the edits, or of the
        // time before the last reading.
        PrintWithoutEdits(memory_, [this] {
            for (const Menu& menu : GetMenus())
                Print(menu);
        });
    }

  private:
    // One Entry of the navigation area. Its inner entries are held by value, so the whole tree is
    // a snapshot that doesn't follow later changes of the layout.
    struct Menu {
        std::u16string label;
        std::vector<int32_t> parameters;  // that its view shows, in its order
        std::vector<Menu> menus;
    };

    std::vector<Menu> GetMenus() const {
        const ValueScope scope(service_.parameters_);
        // The query matches the entries directly beneath NavigationArea; deeper ones are reached
        // by the overload below, level by level. Otherwise an inner menu would be printed twice.
        return GetMenus(LoadXml(service_.uiService_->GetLayoutDescription(GetUser(), progId_, userInterface_))
                            ->selectNodes(u"//NavigationArea/Entry"));
    }

    std::vector<Menu> GetMenus(const IXMLDOMNodeListPtr& entries) const {
        std::vector<Menu> menus;
        while (const IXMLDOMNodePtr entry = entries->nextNode())
            menus.push_back({CXMLUtilities::GetAttributeValue(entry, u"", u"label", false),
                             GetParameters(entry), GetMenus(entry->selectNodes(u"./Entry"))});
        // The inner menus have been through this step already, so empty branches vanish from the
        // bottom up. Example: a menu has no values and a single inner menu without values; the
        // inner call drops that one, and then the outer menu is empty, too, and goes.
        std::erase_if(menus, [](const Menu& menu) { return menu.parameters.empty() && menu.menus.empty(); });
        return menus;
    }

    std::vector<int32_t> GetParameters(const IXMLDOMNodePtr& entry) const {
        const std::u16string idText =
            CXMLUtilities::GetAttributeValue(entry, u"", u"assignedApplicationViewId", false);
        // An entry without the attribute is looked up as view 0, just like one that names 0.
        const uint32_t id = idText.empty() ? 0 : CConversions::to_ulong(idText, 10);
        const std::u16string query = text::Format(u"//ApplicationArea/*[@viewId='%u']", id);
        IXMLDOMNodePtr view =
            LoadXml(service_.uiService_->GetLayoutDescriptionForView(GetUser(), progId_, userInterface_, id))
                ->selectSingleNode(query);
        if (!view) view = entry->ownerDocument()->selectSingleNode(query);  // a layout file has all of them
        // This isn't caught on the way up through GetMenus, so one entry with an unknown view ends
        // the building of the whole documentation.
        if (!view)
            throw CBaseException(u"CDocumentationService::LayoutPrinter::GetParameters",
                                 ErrorCode::InvalidArgument, text::Format(u"There is no view %u.", id));
        std::vector<int32_t> parameters;
        // Takes the tags of the view's direct children and of those one level deeper in a
        // GenericView. Tags nested further down aren't found.
        const IXMLDOMNodeListPtr tags = view->selectNodes(u"./*/@tag | ./GenericView/*/@tag");
        while (const IXMLDOMNodePtr tag = tags->nextNode()) {
            // The try stands inside the loop so that a tag that is no number costs only itself: of
            // "12", "Start" and "14", 12 and 14 remain.
            try {
                parameters.push_back(static_cast<int32_t>(CConversions::to_ulong(tag->text(), 10)));
            } catch (const std::exception&) {
                // The button of a method has nothing to print.
            }
        }
        return parameters;
    }

    const CUserInfo& GetUser() const { return Require(service_.interfaces_.userInfo); }

    void AddUnknown(const Menu& menu, std::set<int32_t>& known, std::vector<int32_t>& ids) const {
        for (const int32_t id : menu.parameters) {
            const auto* const parameter =
                dynamic_cast<const CPrimitiveParameter*>(memory_.LookupParameter(id));
            // The insertion stands last, so known takes just communicated primitive parameters,
            // which ReadFromDevice and HasDeviceData rely on when they fetch them by id. It
            // succeeds at the first sight of an id, so a parameter that two views show gets into
            // ids once.
            if (parameter && parameter->IsCommunicated() && known.insert(id).second) ids.push_back(id);
        }
        for (const Menu& inner : menu.menus)
            AddUnknown(inner, known, ids);
    }

    bool Read(const std::vector<int32_t>& ids) const {
        const CBaseLibraryInterfaces& interfaces = service_.interfaces_;
        // Without a communication state nothing is tried, and the false ends the loop in
        // ReadFromDevice.
        if (!CDTMStateMachine::IsCommunicationState(Require(interfaces.dtmStatus).GetState())) return false;
        // Not null here, since GetDocumentation checks the pointer before it calls ReadFromDevice.
        ICommunication& communication = *service_.communication_;
        return LogErrors(u"", u"CDocumentationService::UploadParametersForOnlinePrinting", [&] {
            // An exception ends the round and makes the result false. A parameter refused without
            // one doesn't stop the others; ReadFromDevice finds it at the end by IsValid.
            for (const int32_t id : PlanReads(communication, ids))
                communication.ReadParameter(id);
        });
    }

    void Print(const Menu& menu) const {
        // Opened before and closed after the inner menus, so that the nesting of the lists follows
        // that of the menus. Push and pop must stay paired, or later lists would land at the wrong
        // level.
        document_.PushVariableList(menu.label);
        for (const int32_t id : menu.parameters)
            service_.PrintParameter(id, memory_, document_);
        for (const Menu& inner : menu.menus)
            Print(inner);
        document_.PopVariableList();
    }

    const CDocumentationService& service_;
    CDocumentation& document_;
    const MemoryKind userInterface_;
    const std::u16string progId_;
    IVirtualMemory& memory_;
};

void CDocumentationService::LogError(std::u16string_view message, std::u16string_view detail) const {
    services_.GetLogger()->Log(Severity::Error, message, detail);
}

// Registration

CDMDocumentation* CDocumentationService::Find(int32_t id) {
    // The pointer leads into a std::map and so stays good while other documentations are added.
    const auto found = documentations_.find(id);
    return found == documentations_.end() ? nullptr : &found->second;
}

// Null for an unknown documentation as well as for an unknown section; who has to tell these apart
// must also ask Find.
CDocumentSection* CDocumentationService::FindSection(int32_t documentationId, int32_t sectionId) {
    CDMDocumentation* const documentation = Find(documentationId);
    return documentation ? documentation->FindSection(sectionId) : nullptr;
}

bool CDocumentationService::RegisterFunctionDocumentation(int32_t id, std::u16string_view xml) {
    // emplace leaves an existing text alone: a second registration of the id returns false, and
    // the first text stays until it is unregistered.
    return texts_.emplace(id, xml).second;
}

bool CDocumentationService::AddDocumentation(int32_t id, std::u16string_view title,
                                             std::u16string_view defaultSection) {
    return documentations_.try_emplace(id, title, defaultSection).second;
}

bool CDocumentationService::AddDocumentation(int32_t id, MemoryKind userInterface, std::u16string_view title,
                                             std::u16string_view defaultSection) {
    // Checked before userInterfaces_ is touched. Otherwise a refused registration would turn an
    // existing documentation with sections into one that prints views.
    if (!AddDocumentation(id, title, defaultSection)) return false;
    userInterfaces_[id] = userInterface;
    return true;
}

bool CDocumentationService::AddSection(int32_t sectionId, std::u16string_view name, int32_t documentationId) {
    CDMDocumentation* const documentation = Find(documentationId);
    return documentation && documentation->AddSection(sectionId, name);
}

bool CDocumentationService::RemoveSection(int32_t sectionId, int32_t documentationId) {
    CDMDocumentation* const documentation = Find(documentationId);
    return documentation && documentation->RemoveSection(sectionId);
}

bool CDocumentationService::AddParameterToSection(int32_t parameterId, int32_t documentationId,
                                                  int32_t sectionId) {
    if (CDocumentSection* const section = FindSection(documentationId, sectionId))
        section->parameters.push_back(parameterId);
    // Tells whether the documentation exists. With an unknown section the result is still true,
    // though nothing was added.
    return Find(documentationId) != nullptr;
}

bool CDocumentationService::RemoveParameterFromSection(int32_t parameterId, int32_t documentationId,
                                                       int32_t sectionId) {
    CDocumentSection* const section = FindSection(documentationId, sectionId);
    // Takes out each occurrence of the parameter. The result below tells whether the section
    // exists, not whether the parameter stood in it.
    if (section) section->RemoveParameter(parameterId);
    return section != nullptr;
}

void CDocumentationService::SetDefaultSectionName(std::u16string_view name, int32_t documentationId) {
    // Section 0 can have been removed like any other; then nothing happens.
    if (CDocumentSection* const section = FindSection(documentationId, 0)) section->name = name;
}

// Printing

void CDocumentationService::RequestPrinting(int32_t functionId) {
    // If the check throws, SignalPrint isn't reached. The caller gets no exception; the failure is
    // logged.
    const CBaseException error = HoldErrors(u"CDocumentationService::RequestPrinting", [&] {
        Require(interfaces_.functionManager).CheckFunctionAvailable(functionId, true);
        interfaces_.dtmBase->SignalPrint(functionId, true);
    });
    if (error.IsSet()) LogError(u"Error requesting printing.", error.GetDetail());
}

std::u16string CDocumentationService::GetDocumentationForFunctionCall(std::u16string_view functionCall,
                                                                      bool online) {
    int32_t id = 0;
    const CBaseException error = HoldErrors(u"CDocumentationService::GetDocumentationForFunctionCall", [&] {
        id = Require(interfaces_.functionManager).GetFunctionId(functionCall);
    });
    // After a failure id may still be 0, which could be a registered id, so it mustn't be looked
    // up then.
    return error.IsSet() ? std::u16string() : GetDocumentation(id, online);
}

std::u16string CDocumentationService::GetRegisteredText(const std::u16string& xml) const {
    // Loading the text serves the log alone: one that fails is returned all the same.
    if (HoldErrors(u"CDocumentationService::GetDocumentation", [&] { LoadValidXml(xml); }).IsSet())
        LogError(u"Failed to validate user documentation XML");
    return xml;
}

std::u16string CDocumentationService::GetDocumentation(int32_t id, bool online) {
    const auto text = texts_.find(id);
    if (text != texts_.end()) return GetRegisteredText(text->second);
    const CDMDocumentation* const documentation = Find(id);
    // An id without any registration gives an empty text and no signal, unlike a documentation
    // whose building fails.
    if (!documentation) return {};

    // Assigned as the last step of the building, so after a failure it is empty and nothing half
    // done gets out.
    std::u16string xml;
    const bool isBuilt = LogErrors(u"", u"CDocumentationService::GetDocumentation", [&] {
        const CDeviceType& version = Require(interfaces_.deviceType);
        std::u16string title = documentation->GetTitle();
        // With the name "Drive" and the version "2.1" the title becomes "Drive 2.1".
        if (title.empty()) title = version.GetVerInfo_Name() + u" " + version.GetVerInfo_Version();
        CDocumentation document;
        const auto userInterface = userInterfaces_.find(id);
        const std::vector<CDocumentSection>& sections = documentation->GetSections();
        // A single section needs no list of its own.
        const bool isPlain = userInterface == userInterfaces_.end() && sections.size() == 1;
        // The name of a single section goes in here, and PrintSections then opens no list for it.
        // Both conditions have to agree, or the name would appear twice or get lost.
        document.Initialize(title, version.GetVerInfo_Name(), version.GetVerInfo_Vendor(),
                            version.GetVerInfo_Version(), version.GetVerInfo_Date(false),
                            isPlain ? sections.front().name : u"");
        if (userInterface == userInterfaces_.end()) {
            PrintSections(*documentation, document);
        } else {
            // Lives to the end of this block and so covers the reading as well as the printing.
            const ProgressDisplay progress(*interfaces_.dtmBase);
            const LayoutPrinter printer(*this, document, userInterface->second,
                                        GetControlProgId(Require(interfaces_.functionManager), id));
            // Whoever reads it takes it for the actuator's present state, also long after the printing.
            std::u16string remark;
            if (userInterface->second == MemoryKind::Offline) {
                if (!printer.HasDeviceData()) remark = GetLanguageText(u"PRINTED_DEFAULTS");
            } else if (!(online && communication_ && printer.ReadFromDevice())) {
                // Reached if online is false, if there is no communication, or if the reading was
                // incomplete. The printing still goes on, with the values that are there.
                remark = GetLanguageText(u"ERROR_UPLOAD_PRINT");
                interfaces_.dtmBase->SignalError(remark);
            }
            // Has to come before Print so that the remark stands ahead of the lists it is about.
            if (!remark.empty())
                document.AddDocumentVariable(GetLanguageText(u"PRINTED_REMARK"), remark, StatusFlag::Warning);
            printer.Print();
        }
        xml = document.GetXML();
    });
    if (!isBuilt)
        interfaces_.dtmBase->SignalError(GetLanguageText(u"DOCUMENTATION_SERVICE_CONSTRUCTING_ERROR"));
    return xml;
}

void CDocumentationService::PrintSections(const CDMDocumentation& documentation,
                                          CDocumentation& document) const {
    // Sections print the data set, whatever the caller gave as online.
    IVirtualMemory& memory = *parameters_.GetMemory(MemoryKind::Offline);
    const std::vector<CDocumentSection>& sections = documentation.GetSections();
    PrintWithoutEdits(memory, [&] {
        for (const CDocumentSection& section : sections) {
            const bool hasList = sections.size() > 1;
            // An unnamed section 0 is headed "General"; any other unnamed section keeps its empty
            // name.
            const bool isGeneral = section.id == 0 && section.name.empty();
            if (hasList) document.PushVariableList(isGeneral ? u"General" : section.name);
            for (const int32_t id : section.parameters)
                PrintParameter(id, memory, document);
            if (hasList) document.PopVariableList();
        }
    });
}

void CDocumentationService::PrintParameter(int32_t parameterId, const IVirtualMemory& memory,
                                           CDocumentation& document) const {
    const auto* const parameter =
        dynamic_cast<const CPrimitiveParameter*>(memory.LookupParameter(parameterId));
    // Ids that lead to no primitive parameter and invisible parameters leave no trace in the
    // document, and no error either.
    if (!parameter || !parameter->IsVisible()) return;
    // Errors are held for each parameter, so one that fails is logged and the next ones are still
    // printed.
    const CBaseException error = HoldErrors(u"CDocumentationService::InsertDocumentVariable", [&] {
        document.AddDocumentVariable(GetLanguageText(parameter->GetLabel()), GetPrintedValue(*parameter),
                                     StatusFlag::None);
        // Neither AddUnit nor AddRange names a parameter, so they have to follow the
        // AddDocumentVariable of the same one directly.
        if (IsKnown(*parameter)) document.AddUnit(GetReadableUnit(*parameter));
        const DataFamily family = FamilyOf(parameter->GetDataType());
        if (family != DataFamily::Integer && family != DataFamily::Float) return;
        // The cast isn't checked at run time; it rests on the test of the family just above.
        const auto* const number = static_cast<const CNumericParameter*>(parameter);
        if (number->HasRestrictingRange() && !number->HasUnrestrictedRange())
            document.AddRange(number->GetMinValueText(), number->GetMaxValueText());
    });
    if (error.IsSet())
        LogError(
            u"CDocumentationService::InsertDocumentVariable - failed to create <DocumentVariable> for "
            u"Parameter");
}
