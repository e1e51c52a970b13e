/*
 * Reads and edits the information document directly in its XML tree, so there is no second copy of
 * the data to keep in step. A document has to be loaded before the editing methods are used, and
 * the status should be set before versions are read or written, because it decides how many
 * version parts are touched. Device types go in as clones but come out attached to the element in
 * the tree.
 */
#include "fdt/documents/DTMInformationDocument.h"

#include "fdt/documents/DeviceType.h"
#include "fdt/dtm/DTMStatus.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

constexpr std::u16string_view kVersionParts[] = {u"major", u"minor", u"release", u"build"};

}  // namespace

std::u16string CDTMInformationDocumentImpl::GetXML() const {
    if (!document_) throw CBaseException(u"CDTMInformationDocumentImpl::GetXML", ErrorCode::NotInitialized);
    return document_->xml();
}

// FDT 1.2 has no release and no build.
size_t CDTMInformationDocumentImpl::CountVersionParts() const {
    return status_ && status_->GetFdtVersion() >= FdtVersion::Fdt_1_2_1 ? 4 : 2;
}

void CDTMInformationDocumentImpl::SetFdtVersion(const Version& version) {
    RethrowErrors(u"CDTMInformationDocumentImpl::SetFdtVersion", [&] {
        // Under FDT 1.2 the loop ends after major and minor; release and build of the argument are
        // then ignored.
        for (size_t i = 0; i < CountVersionParts(); ++i)
            CXMLUtilities::SetAttributeValue(document_, u"//FDTVersion", kVersionParts[i],
                                             CConversions::to_string(version[i]));
    });
}

CDTMInformationDocumentImpl::Version CDTMInformationDocumentImpl::GetFdtVersion() const {
    return RethrowErrors(u"CDTMInformationDocumentImpl::GetFdtVersion", [&] {
        // Starts as zeros, so the parts that aren't read come back as 0: under FDT 1.2 the result
        // is major, minor, 0, 0.
        Version version{};
        for (size_t i = 0; i < CountVersionParts(); ++i)
            version[i] = CConversions::to_ulong(
                CXMLUtilities::GetAttributeValue(document_, u"//FDTVersion", kVersionParts[i], false), 10);
        return version;
    });
}

void CDTMInformationDocumentImpl::SetVersionInformation(std::u16string_view name, std::u16string_view vendor,
                                                        std::u16string_view version,
                                                        std::u16string_view date) {
    RethrowErrors(u"CDTMInformationDocumentImpl::SetVersionInformation", [&] {
        // A document without this element is left as it is, and no error is raised.
        const IXMLDOMNodePtr found = document_->selectSingleNode(u"//DtmInfo/fdt:VersionInformation");
        if (found)
            CXmlBuilder(found).SetAttributes(
                {{u"name", name}, {u"vendor", vendor}, {u"version", version}, {u"date", date}});
    });
}

void CDTMInformationDocumentImpl::AddSchemaPath(std::u16string_view busCategory, std::u16string_view path) {
    RethrowErrors(u"CDTMInformationDocumentImpl::AddSchemaPath", [&] {
        IXMLDOMNodePtr paths = document_->selectSingleNode(u"//DtmSchemaPaths");
        // The list is made with the first path. It has to stand behind the version elements, so it
        // is moved there after being added.
        if (!paths)
            paths = CXmlBuilder(document_->selectSingleNode(u"//DtmInfo"))
                        .AddElement(u"DtmSchemaPaths")
                        .MoveBehind({u"FDTVersion", u"VersionInformation"})
                        .GetElement();
        CXmlBuilder(paths)
            .AddElement(u"DtmSchemaPath", {{u"fdt:busCategory", busCategory}, {u"fdt:path", path}})
            .MoveToFront();
    });
}

void CDTMInformationDocumentImpl::AddDeviceType(const CDeviceType* deviceType) {
    if (!deviceType) return;
    RethrowErrors(u"CDTMInformationDocumentImpl::AddDeviceType", [&] {
        // GetNode hands out a clone. Later changes to the caller's device type don't reach this
        // document.
        document_->selectSingleNode(u"//DtmDeviceTypes")->appendChild(deviceType->GetNode());
    });
}

int32_t CDTMInformationDocumentImpl::GetDeviceTypeCount() const {
    return RethrowErrors(u"CDTMInformationDocumentImpl::GetDeviceTypeCount",
                         [&] { return document_->selectNodes(u"//fdt:DtmDeviceType")->length(); });
}

bool CDTMInformationDocumentImpl::GetDeviceType(int32_t index, CDeviceType& deviceType) const {
    return RethrowErrors(u"CDTMInformationDocumentImpl::GetDeviceType", [&] {
        const IXMLDOMNodePtr found =
            document_->selectNodes(u"//DtmDeviceTypes/fdt:DtmDeviceType")->item(index);
        // The status goes along, because the device type needs the FDT version for some of its own
        // attributes. `deviceType` is untouched when the index is past the end.
        if (found) deviceType.Attach(found, status_);
        return bool(found);
    });
}

bool CDTMInformationDocumentImpl::ContainsDeviceType(const CDeviceType& deviceType) const {
    CDeviceType listed;
    // There is no count to check: GetDeviceType returns false behind the last entry, which ends
    // the loop. Both id and name must match, so two types that share an id but differ in name
    // count as different.
    for (int32_t i = 0; GetDeviceType(i, listed); ++i)
        if (listed.GetDtmDevTypeID() == deviceType.GetDtmDevTypeID() &&
            listed.GetVerInfo_Name() == deviceType.GetVerInfo_Name())
            return true;
    return false;
}
