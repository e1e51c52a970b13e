/*
 * Reads and edits a single fdt:DtmDeviceType element, which comes either from parsed text or from
 * a node of another document. The public accessors first go through Element, which raises
 * NotInitialized until ReadFromXML or Attach has supplied one. Values are read from the tree on
 * each call and nothing is cached, while setters write to the tree and then leave modified_ set.
 * New child elements pass through AddChild, which places them in schema order. The optional status
 * matters where an attribute depends on the FDT version.
 */
#include "fdt/documents/DeviceType.h"

#include <algorithm>
#include <iterator>

#include "fdt/dtm/DTMStatus.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLComparer.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/files/Files.h"
#include "platform/text/Dates.h"
#include "platform/text/Text.h"

namespace {

// The lists of a device type, in the order that its schema asks for.
constexpr std::u16string_view kChildren[] = {
    u"VersionInformation", u"SupportedLanguages", u"BusCategories",     u"DeviceIcon",
    u"DtmDocuments",       u"DeviceBitmap",       u"ClassificationIds", u"DataSetFormats",
};

// Ties a document kind to the element that marks it and to the attribute with its location. File
// and Program both use the attribute `file`, so it is the element that tells them apart.
struct DocumentKind {
    DtmDocument::Kind kind;
    std::u16string_view element;
    std::u16string_view location;
};
constexpr DocumentKind kDocumentKinds[] = {
    {DtmDocument::Kind::File, u"fdt:DocumentFile", u"file"},
    {DtmDocument::Kind::Url, u"fdt:DocumentUrl", u"url"},
    {DtmDocument::Kind::Program, u"fdt:DocumentExe", u"file"},
};

std::u16string Get(const IXMLDOMNodePtr& element, std::u16string_view attribute) {
    return CXMLUtilities::GetAttributeValue(element, u"", attribute, false);
}

// Of these bus categories, in this order.
std::u16string MakeProtocolsDocument(const Location& caller,
                                     std::initializer_list<IXMLDOMNodeListPtr> busCategories) {
    const CXmlBuilder list =
        CXmlBuilder::FdtDocument(u"x-schema:DTMProtocolsSchema.xml").AddElement(u"fdt:BusCategories");
    // Categories are cloned because appending the node itself would take it out of the device
    // type. Each list is read from its current position to its end, so a caller who has already
    // walked one must reset it first.
    for (const IXMLDOMNodeListPtr& found : busCategories)
        while (const IXMLDOMNodePtr busCategory = found->nextNode())
            list.GetElement()->appendChild(busCategory->cloneNode(true));
    // Protocol documents are never returned empty: without any category the caller gets
    // NoProtocols, reported under its own location.
    if (!list.GetElement()->firstChild()) throw CBaseException(caller, ErrorCode::NoProtocols);
    return list.GetXML();
}

// The path of the first one for the state.
std::u16string FindPath(const IXMLDOMNodeListPtr& pictures, DeviceGraphicState state) {
    const std::u16string wanted = DeviceGraphicStateToString(state);
    // The state must match exactly. An entry without a state isn't a fallback here, and without a
    // match the path is empty.
    while (const IXMLDOMNodePtr picture = pictures->nextNode())
        if (Get(picture, u"deviceGraphicState") == wanted) return Get(picture, u"path");
    return {};
}

}  // namespace

CDeviceType::CDeviceType(std::u16string_view xml, const IDTMStatus* status) : status_(status) {
    ReadFromXML(xml);
    // Has to follow ReadFromXML, which clears the mark. A device type built from text therefore
    // starts as modified, whereas one that is read again or attached later does not.
    modified_ = true;
}

const IXMLDOMElementPtr& CDeviceType::Element(const Location& caller) const {
    // The one place that guards against a missing element. It takes the caller's location so that
    // the error names the public method and not this helper.
    if (!element_) throw CBaseException(caller, ErrorCode::NotInitialized);
    return element_;
}

std::u16string CDeviceType::Read(const Location& caller, std::u16string_view xpath) const {
    return CXMLUtilities::GetNodeValue(Element(caller), xpath, false);
}

uint32_t CDeviceType::ReadNumber(const Location& caller, std::u16string_view xpath) const {
    return CConversions::to_ulong(Read(caller, xpath), 10);
}

void CDeviceType::Write(const Location& caller, std::u16string_view attribute,
                        const CXmlBuilder::Value& value) {
    // Raises before modified_ is touched if there is no element, so a failed write doesn't mark
    // the device type as changed.
    CXmlBuilder(Element(caller)).SetAttribute(attribute, value);
    modified_ = true;
}

// Uses element_ without a check, so callers go through Element first. `name` is given without the
// prefix and should be an entry of kChildren: an unknown one would be treated as coming behind the
// whole list.
CXmlBuilder CDeviceType::AddChild(std::u16string_view name, CXmlBuilder::Attributes attributes) {
    modified_ = true;
    // The entries in front of `name` in kChildren are those the new element must follow. For
    // BusCategories these are VersionInformation and SupportedLanguages.
    return CXmlBuilder(element_)
        .AddElement(u"fdt:" + std::u16string(name), attributes)
        .MoveBehind({std::begin(kChildren), std::ranges::find(kChildren, name)});
}

// For elements that occur once and collect entries, such as BusCategories. Icons and bitmaps
// repeat and go to AddChild directly. When the element already exists modified_ isn't set here, so
// callers set it themselves.
CXmlBuilder CDeviceType::FindOrAddChild(std::u16string_view name) {
    const IXMLDOMNodePtr existing = element_->selectSingleNode(u"./fdt:" + std::u16string(name));
    return existing ? CXmlBuilder(existing) : AddChild(name);
}

IXMLDOMNodeListPtr CDeviceType::Select(const Location& caller, std::u16string_view query) const {
    // Queries run from the element and should start with "." or a child name. A leading "//" would
    // search the whole document, and for an attached device type that includes its neighbours.
    return Element(caller)->selectNodes(query);
}

// ---- the element

void CDeviceType::ReadFromXML(std::u16string_view xml) {
    const Location here = u"CDeviceType::ReadFromXML";
    GetLogger()->Log(LogLevel::LibraryTrace, u"", here.Text(), u"", u"");
    RethrowErrors(here, [&] {
        // The element may stand anywhere in the text, so a complete FDT document will do as well
        // as a bare element; the first one found is taken.
        const IXMLDOMNodePtr element = LoadXml(xml)->selectSingleNode(u"//fdt:DtmDeviceType");
        if (!element) throw CBaseException(here, ErrorCode::InvalidXml);
        // Assigned after the search has succeeded, so text that can't be used leaves the former
        // element in place.
        element_ = element.As<IXMLDOMElement>();
        modified_ = false;
    });
}

std::u16string CDeviceType::WriteToXML() {
    // Returns the text of the element and leaves modified_ as it is.
    return Element(u"CDeviceType::WriteToXML")->xml();
}

void CDeviceType::Attach(const IXMLDOMNodePtr& element, const IDTMStatus* status) {
    // No clone is made: the element stays part of its document, and every setter called from now
    // on changes that document too.
    element_ = element.As<IXMLDOMElement>();
    status_ = status;
    modified_ = false;
}

bool CDeviceType::IsEqual(const CDeviceType& other) const {
    // The XML alone decides; status_ and modified_ play no part.
    return CXMLComparer().Compare(element_, other.element_);
}

IXMLDOMNodePtr CDeviceType::GetNode() const {
    // A deep clone, so the receiver can insert it into a tree of its own without moving this
    // element.
    return Element(u"CDeviceType::GetNode")->cloneNode(true);
}

// ---- who made it

std::u16string CDeviceType::GetVerInfo_Name() const {
    return CXMLUtilities::GetNodeValue(Element(u"CDeviceType::GetVerInfo_Name"),
                                       u"fdt:VersionInformation/@name", true);
}

std::u16string CDeviceType::GetVerInfo_Vendor() const {
    return Read(u"CDeviceType::GetVerInfo_Vendor", u"fdt:VersionInformation/@vendor");
}

std::u16string CDeviceType::GetVerInfo_Version() const {
    return Read(u"CDeviceType::GetVerInfo_Version", u"fdt:VersionInformation/@version");
}

std::u16string CDeviceType::GetVerInfo_Date(bool localized) const {
    const std::u16string date = Read(u"CDeviceType::GetVerInfo_Date", u"fdt:VersionInformation/@date");
    // The stored text is returned unchecked. Only the localized form needs a date that can be
    // converted, and it raises a type mismatch otherwise.
    if (!localized) return date;
    if (auto users = text::ToUserDate(date)) return *users;
    throw _com_error(DISP_E_TYPEMISMATCH);
}

void CDeviceType::SetVersionInfo(std::u16string_view name, std::u16string_view vendor,
                                 std::u16string_view version, std::u16string_view date) {
    // Called for its check alone, because FindOrAddChild uses element_ directly.
    Element(u"CDeviceType::SetVersionInfo");
    FindOrAddChild(u"VersionInformation")
        .SetAttributes({{u"name", name}, {u"vendor", vendor}, {u"version", version}, {u"date", date}});
    // Needed even though AddChild sets the mark, since an existing VersionInformation doesn't pass
    // through AddChild.
    modified_ = true;
}

uint32_t CDeviceType::GetManufacturerId() const {
    return ReadNumber(u"CDeviceType::GetManufacturerId", u"@manufacturerId");
}

uint32_t CDeviceType::GetDeviceTypeId() const {
    return ReadNumber(u"CDeviceType::GetDeviceTypeId", u"@deviceTypeId");
}

void CDeviceType::SetDeviceTypeId(uint32_t id) {
    Write(u"CDeviceType::SetDeviceTypeId", u"deviceTypeId", id);
}

std::u16string CDeviceType::GetSubDeviceType() const {
    return Read(u"CDeviceType::GetSubDeviceType", u"@subDeviceType");
}

void CDeviceType::SetSubDeviceType(std::u16string_view type) {
    Write(u"CDeviceType::SetSubDeviceType", u"subDeviceType", type);
}

std::u16string CDeviceType::GetDtmDevTypeID() const {
    return Read(u"CDeviceType::GetDtmDevTypeID", u"@dtmDevTypeID");
}

void CDeviceType::SetDtmDevTypeID(std::u16string_view id) {
    Write(u"CDeviceType::SetDtmDevTypeID", u"dtmDevTypeID", id);
}

uint32_t CDeviceType::GetDtmDevTypeIDVersion() const {
    return ReadNumber(u"CDeviceType::GetDtmDevTypeIDVersion", u"@dtmDevTypeIDVersion");
}

void CDeviceType::SetDtmDevTypeIDVersion(int32_t version) {
    Write(u"CDeviceType::SetDtmDevTypeIDVersion", u"dtmDevTypeIDVersion", version);
}

// ---- further information

std::u16string CDeviceType::GetDeviceTypeInformation() const {
    return Read(u"CDeviceType::GetDeviceTypeInformation", u"@deviceTypeInformation");
}

std::u16string CDeviceType::GetDeviceTypeInformationPath() const {
    return Read(u"CDeviceType::GetDeviceTypeInformationPath", u"@deviceTypeInformationPath");
}

void CDeviceType::SetDeviceTypeInformationFromString(std::u16string_view information) {
    Write(u"CDeviceType::SetDeviceTypeInformationFromString", u"deviceTypeInformation", information);
}

void CDeviceType::SetDeviceTypeInformationFromFile(std::u16string_view path) {
    const Location here = u"CDeviceType::SetDeviceTypeInformationFromFile";
    // Stands outside the guard below so that a missing element is raised to the caller, while
    // trouble with the file is logged.
    Element(here);
    LogErrors(u"", here, [&] {
        const files::FileContent file = files::ReadFile(path);
        if (file.error != files::ERROR_SUCCESS)
            throw CBaseException(here, ErrorCode::MissingFile, std::u16string(path));
        // An empty file leaves the former information in place, though the path below may still be
        // written. The content is taken as UTF-8.
        if (!file.bytes.empty()) Write(here, u"deviceTypeInformation", text::FromUtf8(file.bytes));
        // Without a status the version counts as older, and no path is written.
        if (status_ && status_->GetFdtVersion() >= FdtVersion::Fdt_1_2_1)
            Write(here, u"deviceTypeInformationPath", path);
    });
}

// ---- protocols

std::u16string CDeviceType::ExtractSupportedProtocols() const {
    const Location here = u"CDeviceType::ExtractSupportedProtocols";
    // A category with entries for both uses appears in this document and in that of the required
    // protocols.
    return MakeProtocolsDocument(
        here,
        {Select(here, u".//fdt:BusCategory[fdt:CommunicationTypeEntry/@communicationType='supported']")});
}

// Also changes the element: a category that doesn't state its use is given an entry that says
// "required". On a second call these are found by the first query, since they are no longer
// unspecified.
std::u16string CDeviceType::ExtractRequiredProtocols() {
    const Location here = u"CDeviceType::ExtractRequiredProtocols";
    const auto required =
        Select(here, u".//fdt:BusCategory[fdt:CommunicationTypeEntry/@communicationType='required']");
    const auto unspecified = Select(here, u".//fdt:BusCategory[not(fdt:CommunicationTypeEntry)]");
    while (const IXMLDOMNodePtr busCategory = unspecified->nextNode())
        CXmlBuilder(busCategory)
            .AddElement(u"fdt:CommunicationTypeEntry", {{u"communicationType", u"required"}})
            .MoveToFront();
    // The loop above has read the list to its end. Without the reset MakeProtocolsDocument would
    // get no nodes from it, and the categories just completed would be missing.
    unspecified->reset();
    std::u16string protocols = MakeProtocolsDocument(here, {required, unspecified});
    // Checked before it is returned, unlike the document of the supported protocols.
    GetXMLLoader()->Validate(here.Text(), protocols, true);
    return protocols;
}

bool CDeviceType::HasProtocol(std::u16string_view busCategory) const {
    // Looks at the ids alone; whether a category is supported or required makes no difference.
    const auto ids = Select(u"CDeviceType::HasProtocol", u".//fdt:BusCategory/@busCategory");
    while (const IXMLDOMNodePtr id = ids->nextNode())
        if (CStringUtilities::IsEqual(id->text(), busCategory, true)) return true;
    return false;
}

void CDeviceType::AddBusCategory(std::u16string_view busCategory, std::u16string_view name, ProtocolUse use) {
    Element(u"CDeviceType::AddBusCategory");
    const CXmlBuilder added =
        FindOrAddChild(u"BusCategories").AddElement(u"fdt:BusCategory", {{u"busCategory", busCategory}});
    // The latest category comes first. An empty name leaves its attribute out altogether.
    added.MoveToFront();
    if (!name.empty()) added.SetAttribute(u"busCategoryName", name);
    const auto addUse = [&](std::u16string_view type) {
        added.AddElement(u"fdt:CommunicationTypeEntry", {{u"communicationType", type}});
    };
    // Each test excludes the opposite use, so a value that is neither Required nor Supported gets
    // both entries, "supported" before "required".
    if (use != ProtocolUse::Required) addUse(u"supported");
    if (use != ProtocolUse::Supported) addUse(u"required");
    modified_ = true;
}

// ---- pictures and documents

std::u16string CDeviceType::GetDeviceIcon(DeviceGraphicState state) const {
    const auto icons = Select(u"CDeviceType::GetDeviceIcon", u".//fdt:DeviceIcon");
    // A single icon without a state serves for every state. As soon as there are two icons, or the
    // only one names a state, the state has to match.
    if (icons->length() == 1 && Get(icons->item(0), u"deviceGraphicState").empty())
        return Get(icons->item(0), u"path");
    return FindPath(icons, state);
}

void CDeviceType::AddDeviceIcon(DeviceGraphicState state, std::u16string_view path) {
    const auto& element = Element(u"CDeviceType::AddDeviceIcon");
    // An icon without a state is replaced in place, so repeated calls with None change its path
    // and don't add another. With any other state a new element is added.
    const IXMLDOMNodePtr existing =
        state == DeviceGraphicState::None
            ? element->selectSingleNode(u".//fdt:DeviceIcon[not(@deviceGraphicState)]")
            : nullptr;
    const CXmlBuilder icon = existing ? CXmlBuilder(existing) : AddChild(u"DeviceIcon");
    if (state != DeviceGraphicState::None)
        icon.SetAttribute(u"deviceGraphicState", DeviceGraphicStateToString(state));
    icon.SetAttribute(u"path", path);
    modified_ = true;
}

std::u16string CDeviceType::GetDeviceBitmap(DeviceGraphicState state) const {
    return FindPath(Select(u"CDeviceType::GetDeviceBitmap", u".//fdt:DeviceBitmap"), state);
}

void CDeviceType::AddDeviceBitmap(DeviceGraphicState state, std::u16string_view path) {
    Element(u"CDeviceType::AddDeviceBitmap");
    // Unlike an icon, a bitmap gets its state written even for None. AddChild sets modified_, so
    // nothing is left to do here.
    AddChild(u"DeviceBitmap", {{u"deviceGraphicState", DeviceGraphicStateToString(state)}, {u"path", path}});
}

bool CDeviceType::GetDtmDocument(DocumentClassification classification, uint32_t language,
                                 DtmDocument& document) const {
    const auto& element = Element(u"CDeviceType::GetDtmDocument");
    std::u16string query = u".//fdt:DtmDocument[@documentClassification='" +
                           DocumentClassificationToString(classification) + u"'";
    // The language narrows the search only if some document names one; otherwise the condition
    // would exclude them all. Language 0 asks for no particular one. With 1033 the query gains "
    // and @documentLanguageId='1033'", and a document without a language no longer matches once
    // another has one.
    if (language != 0 && element->selectSingleNode(u".//fdt:DtmDocument[@documentLanguageId]"))
        query += u" and @documentLanguageId='" + CConversions::to_string(language) + u"'";
    const IXMLDOMNodePtr found = element->selectSingleNode(query + u"]");
    if (!found) return false;

    // Set before the place is known, so `document` may have a new label even when false is
    // returned.
    document.label = Get(found, u"label");
    // The table order decides if several places exist: a file comes before a URL, and a URL before
    // a program.
    for (const DocumentKind& kind : kDocumentKinds) {
        const IXMLDOMNodePtr place = found->selectSingleNode(kind.element);
        if (!place) continue;
        document.kind = kind.kind;
        document.location = Get(place, kind.location);
        document.parameters = Get(place, u"parameters");
        return true;
    }
    return false;
}

void CDeviceType::AddDtmDocument(DocumentClassification classification, uint32_t language,
                                 const DtmDocument& document) {
    Element(u"CDeviceType::AddDtmDocument");
    const CXmlBuilder added =
        FindOrAddChild(u"DtmDocuments")
            .AddElement(u"fdt:DtmDocument",
                        {{u"label", document.label},
                         {u"documentClassification", DocumentClassificationToString(classification)},
                         {u"documentLanguageId", language}});
    added.MoveToFront();
    // The result is used without comparing it with the end of the table, so a new Kind needs its
    // row in kDocumentKinds before it can be passed here.
    const DocumentKind& kind = *std::ranges::find(kDocumentKinds, document.kind, &DocumentKind::kind);
    const CXmlBuilder place = added.AddElement(kind.element, {{kind.location, document.location}});
    // The other kinds are written without this attribute.
    if (document.kind == DtmDocument::Kind::Program) place.SetAttribute(u"parameters", document.parameters);
    modified_ = true;
}

// ---- data-set formats

std::u16string CDeviceType::GetCurrentDataSetFormat() const {
    return Read(u"CDeviceType::GetCurrentDataSetFormat", u".//fdt:DataSetFormats/fdt:Current/@dataSetID");
}

void CDeviceType::AddCurrentDataSetFormat(std::u16string_view id, std::u16string_view description) {
    const auto& element = Element(u"CDeviceType::AddCurrentDataSetFormat");
    // The existing element is reused, so that repeated calls keep one current format and just
    // replace its id.
    const IXMLDOMNodePtr existing = element->selectSingleNode(u".//fdt:DataSetFormats/fdt:Current");
    const CXmlBuilder current =
        existing ? CXmlBuilder(existing) : FindOrAddChild(u"DataSetFormats").AddElement(u"fdt:Current");
    // The current format stands ahead of the supported ones, including those that are already in
    // the list.
    current.MoveToFront();
    current.SetAttribute(u"dataSetID", id);
    // An existing element is written even with an empty description, or the old one would stay
    // beside the new id. A new element simply does without the attribute.
    if (existing || !description.empty()) current.SetAttribute(u"description", description);
    modified_ = true;
}

void CDeviceType::AddSupportedDataSetFormat(std::u16string_view id, LevelOfSupport level,
                                            std::u16string_view description) {
    const Location here = u"CDeviceType::AddSupportedDataSetFormat";
    const IXMLDOMNodePtr formats = Element(here)->selectSingleNode(u".//fdt:DataSetFormats");
    // The list is created by AddCurrentDataSetFormat and not here, which fixes the order of the
    // calls. Without it the format is dropped with a log entry, and the caller sees no error.
    if (!formats) {
        GetLogger()->Log(LogLevel::Error, u"", here.Text(),
                         u"You should call CDeviceType::AddCurrentDataSetFormat first.", u"");
        return;
    }
    // Stays behind the entries already there, so the current format keeps its place at the front.
    CXmlBuilder(formats).AddElement(u"fdt:Supported", {{u"dataSetID", id},
                                                       {u"levelOfSupport", LevelOfSupportToString(level)},
                                                       {u"description", description}});
    modified_ = true;
}
