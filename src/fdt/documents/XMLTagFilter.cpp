/*
 * Takes the XML text of a document, parses it, removes or replaces the parts that FDT 1.2 doesn't
 * know, and writes the text back. RewriteDocument is the frame around each of the three filters:
 * it loads the text, runs the steps of the filter on the DOM and stores the result last. The steps
 * make their removals and replacements through a Rewriter, which guards and logs each one by
 * itself, so one failure doesn't stop the rest. FilterDeviceType is shared by the parameter
 * document and the information document, as both carry device types.
 */
#include "fdt/documents/XMLTagFilter.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "fdt/dtm/DTMStatus.h"
#include "foundation/Guards.h"
#include "foundation/Logger.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Format.h"

namespace {

// Classifications of a device type that came with FDT 1.2.1.
// clang-format off
constexpr std::u16string_view kNewClassifications[] = {
    u"universal", u"analyser", u"remoteIO", u"analogCombinedIO", u"digitalCombinedIO", u"recorder",
    u"controller", u"angle", u"limitSwitch", u"converter", u"motor", u"switchboard", u"circuitBreaker",
    u"powerMonitoring", u"distributionPanel", u"contactor", u"protectionStarter", u"softStarter", u"drive",
    u"axisControl", u"motorControlCenter", u"controlValve", u"electrical", u"density", u"quality",
    u"speedOrRotaryFrequency", u"radiation", u"weightMass", u"distanceOrPositionPresence", u"pushButton",
    u"joystick", u"keypad", u"pilotLight", u"stackLight", u"display", u"combinedButtonsAndLights",
    u"operatorStation", u"generalInput", u"generalOutput", u"combinedInputOutput", u"relay", u"timer",
    u"scanner", u"programmableController",
};
// clang-format on
static_assert(std::size(kNewClassifications) == 44);

// Purposes of a function that came with FDT 1.2.1.
constexpr std::u16string_view kNewApplicationIds[] = {u"fdtIdentify", u"fdtCalibration", u"fdtMainOperation",
                                                      u"fdtNetworkManagement"};

bool IsOneOf(std::span<const std::u16string_view> texts, std::u16string_view text) {
    return std::ranges::find(texts, text) != texts.end();
}

template <class Action>
void ForEach(const IXMLDOMNodePtr& node, std::u16string_view query, const Action& action) {
    // A query without a match gives an empty list, so the action isn't called at all.
    const IXMLDOMNodeListPtr found = node->selectNodes(query);
    while (const IXMLDOMNodePtr each = found->nextNode())
        action(each);
}

// Changes one document. Every change is logged; one that fails is logged as an error, and the others go on.
class Rewriter {
  public:
    // The tag and the document name are copied, as each log entry needs them.
    Rewriter(const IDTMStatus& status, std::u16string_view documentName)
        : deviceTag_(status.GetDeviceTag()), document_(documentName) {}

    void RemoveAttribute(const IXMLDOMNodePtr& element, std::u16string_view name,
                         LogLevel level = LogLevel::Info) const {
        Change(u"CXMLTagFilterBase::RemoveXMLAttribute", level, [&] {
            CXMLUtilities::RemoveXMLAttribute(element, name);
            return text::Format(u"Removed attribute \"%s\" from node \"%s\" in %s", name, element->nodeName(),
                                document_);
        });
    }
    void Remove(const IXMLDOMNodePtr& node, LogLevel level = LogLevel::Info) const {
        Change(u"CXMLTagFilterBase::RemoveXMLElement", level, [&] {
            CXMLUtilities::RemoveXMLElement(node);
            return text::Format(u"Removed element \"%s\" from %s", node->nodeName(), document_);
        });
    }
    // The old node is still needed after the exchange, for its name in the log. The level is
    // Warning because a replacement changes what the frame gets to see.
    void Replace(const IXMLDOMNodePtr& old, const IXMLDOMNodePtr& replacement) const {
        Change(u"CXMLTagFilterBase::ReplaceXMLElement", LogLevel::Warning, [&] {
            CXMLUtilities::ReplaceXMLElement(old, replacement);
            return text::Format(u"Replaced element \"%s\" with \"%s\" from %s", old->nodeName(),
                                replacement->nodeName(), document_);
        });
    }

    void RemoveFirst(const IXMLDOMNodePtr& node, std::u16string_view query) const {
        // A document without a match is normal here and leaves no trace in the log.
        if (const IXMLDOMNodePtr found = node->selectSingleNode(query)) Remove(found);
    }
    void RemoveAll(const IXMLDOMNodePtr& node, std::u16string_view query) const {
        ForEach(node, query, [&](const IXMLDOMNodePtr& found) { Remove(found); });
    }
    void RemoveAllButFirst(const IXMLDOMNodePtr& node, std::u16string_view query) const {
        const IXMLDOMNodeListPtr found = node->selectNodes(query);
        // Fetching the first node and dropping it is what keeps it. Of three matches the second
        // and third are removed; with one match or none the loop ends at once.
        found->nextNode();
        while (const IXMLDOMNodePtr each = found->nextNode())
            Remove(each, LogLevel::Warning);
    }

  private:
    template <class Action>
    void Change(const Location& here, LogLevel level, const Action& action) const {
        // The action makes the change and returns the text for the log. It runs before Log is
        // called, as its argument, so a change that raises never gets an entry that says it was
        // made; LogErrors reports the error instead and the caller goes on.
        LogErrors(deviceTag_, here, [&] { GetLogger()->Log(level, deviceTag_, here.Text(), action(), u""); });
    }

    const std::u16string deviceTag_;
    const std::u16string document_;
};

// Works on one fdt:DtmDeviceType element. The queries begin with a dot, so that they stay below
// this element and don't touch other device types of the same document.
void FilterDeviceType(const IXMLDOMNodePtr& deviceType, const IDTMStatus& status) {
    const Rewriter rewriter(status, u"fdt:DtmDeviceType");
    rewriter.RemoveAttribute(deviceType, u"deviceTypeInformationPath");
    // Only a classification that FDT 1.2 doesn't have is taken away. With \"drive\" the attribute
    // goes, while a value that isn't in the list stays.
    if (IsOneOf(kNewClassifications,
                CXMLUtilities::GetAttributeValue(deviceType, u"", u"classificationId", false)))
        rewriter.RemoveAttribute(deviceType, u"classificationId");
    rewriter.RemoveAttribute(deviceType, u"dtmDevTypeID");
    rewriter.RemoveAttribute(deviceType, u"dtmDevTypeIDVersion");
    rewriter.RemoveAll(deviceType, u".//fdt:BusCategories/fdt:BusCategory/fdt:PhysicalLayer");

    // One icon may stay: one for every state, if there is such a one.
    const IXMLDOMNodePtr forAll =
        deviceType->selectSingleNode(u".//fdt:DeviceIcon[not(@deviceGraphicState)]");
    // Without an icon for every state the first one in the document is chosen. For two icons that
    // both have a deviceGraphicState, the first stays and loses that attribute in the next step,
    // and the second is removed. Without any icon this is null and nothing happens.
    const IXMLDOMNodePtr kept = forAll ? forAll : deviceType->selectSingleNode(u".//fdt:DeviceIcon");
    if (kept && !forAll) rewriter.RemoveAttribute(kept, u"deviceGraphicState");
    ForEach(deviceType, u".//fdt:DeviceIcon", [&](const IXMLDOMNodePtr& icon) {
        // Compares nodes, not contents: an icon that equals the kept one in all its attributes is
        // removed as well.
        if (icon != kept) rewriter.Remove(icon);
    });

    rewriter.RemoveFirst(deviceType, u".//fdt:DtmDocuments");
    rewriter.RemoveAll(deviceType, u".//fdt:DeviceBitmap");
    rewriter.RemoveFirst(deviceType, u".//fdt:ClassificationIds");
    rewriter.RemoveFirst(deviceType, u".//fdt:DataSetFormats");
    // The first match in document order is removed. A DeviceTypeVariants element comes before the
    // variants inside it and takes them along.
    rewriter.RemoveFirst(deviceType, u"(.//fdt:DeviceTypeVariants|.//fdt:DeviceTypeVariant)");
}

bool IsNewPurpose(const IXMLDOMNodePtr& applicationId) {
    // An element without an ApplicationId gives null here and counts as not new.
    return applicationId && IsOneOf(kNewApplicationIds, CXMLUtilities::GetAttributeValue(
                                                            applicationId, u"", u"applicationId", false));
}

void RenameAttribute(const Rewriter& rewriter, const IXMLDOMNodePtr& element, std::u16string_view oldName,
                     std::u16string_view newName) {
    const IXMLDOMNodePtr attribute = element->selectSingleNode(u"./@" + std::u16string(oldName));
    if (!attribute) return;
    // The value is copied to the new name before the old attribute goes. When the old one is
    // missing, the new one isn't added either.
    CXMLUtilities::SetAttributeValue(element, u"", newName, attribute->text());
    rewriter.RemoveAttribute(element, oldName, LogLevel::Warning);
}

// A standard function for a new purpose, or a group of them, becomes an ordinary one with the purpose as
// label.
void ReplaceStandardFunctions(const Rewriter& rewriter, const IXMLDOMNodePtr& document,
                              std::u16string_view query, std::u16string_view newName) {
    // For example, a StandardFunction with the ApplicationId fdtCalibration and
    // printableStandardFunction='1' becomes a Function with label='fdtCalibration' and
    // printable='1', without the ApplicationId.
    ForEach(document, query, [&](const IXMLDOMNodePtr& standard) {
        if (!IsNewPurpose(standard->selectSingleNode(u"./appId:ApplicationId"))) return;
        // The steps below work on the copy. The original stays in the document until the finished
        // copy takes its place at the end.
        const IXMLDOMNodePtr ordinary = CXMLUtilities::CloneNode(standard, newName);
        const IXMLDOMNodePtr purpose = ordinary->selectSingleNode(u"./appId:ApplicationId");
        // The label has to be read from the purpose before the purpose is removed from the copy.
        CXMLUtilities::SetAttributeValue(
            ordinary, u"", u"label", CXMLUtilities::GetAttributeValue(purpose, u"", u"applicationId", true));
        rewriter.Remove(purpose, LogLevel::Warning);
        RenameAttribute(rewriter, ordinary, u"printableStandardFunction", u"printable");
        RenameAttribute(rewriter, ordinary, u"resizableStandardFunction", u"resizable");
        rewriter.Replace(standard, ordinary);
    });
}

template <class Steps>
void RewriteDocument(const Location& here, const IDTMStatus& status, std::u16string_view name,
                     std::u16string& xml, const Steps& steps) {
    // The text is assigned last. If loading or one of the steps raises, the error is logged and
    // the caller's xml is still the one it passed in.
    LogErrors(status.GetDeviceTag(), here, [&] {
        const IXMLDOMDocument2Ptr document = LoadXml(xml);
        steps(document, Rewriter(status, name));
        xml = document->xml();
    });
}

}  // namespace

void CXMLTagFilter_1_2::FilterParameterDocument(std::u16string& xml) const {
    RewriteDocument(
        u"CXMLTagFilter_1_2::FilterParameterDocument", status_, u"ParameterDocument", xml,
        [&](const IXMLDOMNodePtr& document, const Rewriter& rewriter) {
            rewriter.RemoveAttribute(document->selectSingleNode(u"//FDT"), u"fdt:modifiedInDevice");
            if (const IXMLDOMNodePtr deviceType = document->selectSingleNode(u"//FDT/fdt:DtmDeviceType"))
                FilterDeviceType(deviceType, status_);
            rewriter.RemoveAll(document, u"//fdt:ChannelInformation");
            // Counts over the whole document: the first BusInformation below a DtmDevice stays.
            // The loop that follows then only cleans what is left.
            rewriter.RemoveAllButFirst(document, u"//DtmDevice/BusInformation");
            ForEach(document, u"//BusInformation", [&](const IXMLDOMNodePtr& busInformation) {
                rewriter.RemoveAttribute(busInformation, u"fdt:busCategory");
                rewriter.RemoveFirst(busInformation, u"fdt:BusRedundancy");
                // The three names share one query, so one element of them stays in total and not
                // one of each. With a SlaveAddress followed by a UserDefinedBus, the
                // UserDefinedBus goes.
                rewriter.RemoveAllButFirst(busInformation, u"(SlaveAddress|MasterSlaveBus|UserDefinedBus)");
            });
            rewriter.RemoveAll(document, u"//fdt:SemanticInformation");
            rewriter.RemoveAll(document, u"(//fdt:LowerRawValue|//fdt:UpperRawValue)");
            // Only the string and time values go. The LowerRange and UpperRange elements stay,
            // with any other kind of value in them.
            rewriter.RemoveAll(document,
                               u"(//fdt:LowerRange/fdt:StringData|//fdt:LowerRange/fdt:TimeData"
                               u"|//fdt:UpperRange/fdt:StringData|//fdt:UpperRange/fdt:TimeData)");
        });
}

void CXMLTagFilter_1_2::FilterInformationDocument(std::u16string& xml) const {
    RewriteDocument(u"CXMLTagFilter_1_2::FilterInformationDocument", status_, u"InformationDocument", xml,
                    [&](const IXMLDOMNodePtr& document, const Rewriter& rewriter) {
                        rewriter.RemoveFirst(document, u"//DtmSchemaPaths");
                        const IXMLDOMNodePtr version = document->selectSingleNode(u"//FDTVersion");
                        rewriter.RemoveAttribute(version, u"release");
                        rewriter.RemoveAttribute(version, u"build");
                        // The information document can list several device types, and each is
                        // filtered on its own.
                        ForEach(
                            document, u"//DtmDeviceTypes/fdt:DtmDeviceType",
                            [&](const IXMLDOMNodePtr& deviceType) { FilterDeviceType(deviceType, status_); });
                    });
}

void CXMLTagFilter_1_2::FilterFunctionsDocument(std::u16string& xml) const {
    RewriteDocument(
        u"CXMLTagFilter_1_2::FilterFunctionsDocument", status_, u"FunctionsDocument", xml,
        [&](const IXMLDOMNodePtr& document, const Rewriter& rewriter) {
            rewriter.RemoveAttribute(document->selectSingleNode(u"//FDT"), u"defaultFunctionId");
            // Has to come before the replacements, so that a group that is copied below no longer
            // carries a moduleId.
            ForEach(document, u"(//Functions|//StandardFunctions)",
                    [&](const IXMLDOMNodePtr& group) { rewriter.RemoveAttribute(group, u"moduleId"); });
            // Groups come first. The second query is run anew on the changed document, so it also
            // finds the standard functions inside a group that has just become Functions.
            ReplaceStandardFunctions(rewriter, document, u"//StandardFunctions", u"Functions");
            ReplaceStandardFunctions(rewriter, document, u"//StandardFunction", u"Function");
            // An ordinary function can name several purposes. Only the new ones are taken from its
            // list; the function itself stays, with its other purposes.
            ForEach(document, u"//Function/appId:FDTApplicationIds/appId:ApplicationId",
                    [&](const IXMLDOMNodePtr& id) {
                        if (IsNewPurpose(id)) rewriter.Remove(id, LogLevel::Warning);
                    });
        });
}
