/*
 * Keeps a list of the DTMs linked to a channel, with the tag, name and bus information each one
 * reports. Refresh asks the container for the system tags and builds one entry for each, which
 * then talks to its DTM through a short-lived proxy. The container must be set before Refresh and
 * outlive the entries.
 */
#include "fdt/dtm/LinkedDTMs.h"

#include "fdt/HART/BusInformation.h"
#include "fdt/documents/DTMParameterDocument.h"
#include "fdt/dtm/ContainerServices.h"
#include "fdt/dtm/DTMProxy.h"
#include "foundation/Guards.h"
#include "foundation/XMLUtilities.h"

CLinkedDTM::~CLinkedDTM() = default;

bool CLinkedDTM::Initialize(std::u16string_view systemTag, std::unique_ptr<CBusInformation> busInformation,
                            IContainerServices* container) {
    systemTag_ = systemTag;
    busInformation_ = std::move(busInformation);
    container_ = container;
    return ReadFromDTM();
}

bool CLinkedDTM::ReadFromDTM() {
    return LogErrors(u"", u"CLinkedDTM::ReadFromDTM", [&] {
        CDTMParameterDocumentImpl document;
        CDTMProxy(*container_, systemTag_).GetBusInformation(document);
        tag_ = document.GetTag();
        name_ = CXMLUtilities::GetNodeValue(document.GetDocument(),
                                            u"//fdt:DtmDeviceType/fdt:VersionInformation/@name", false);
        document.ReadBusInformation(*busInformation_);
    });
}

void CLinkedDTM::SetBusInformation(std::u16string_view xml) {
    // Parsed into a copy, so that the kept bus information stays as it was if the text is bad or
    // the DTM refuses.
    const std::unique_ptr<CBusInformation> changed = busInformation_->Clone();
    changed->Parse(xml);
    CDTMProxy(*container_, systemTag_).SetBusInformation(*changed);
    // Keeps what the DTM now reports, which may differ from what was sent. A failure here is only
    // logged.
    ReadFromDTM();
}

std::u16string CLinkedDTM::GetBusInformation() const {
    return busInformation_->CreateXML();
}

void CLinkedDTMList::Refresh(std::u16string_view systemTag, std::u16string_view channel,
                             std::u16string_view busCategory) {
    const Location here = u"CLinkedDTMList::Refresh";
    if (!container_) throw CBaseException(here, ErrorCode::NotInitialized);
    // This destroys the entries, so references from GetAt end here.
    Clear();
    for (const std::u16string& linked : container_->GetLinkedDTMs(systemTag, channel)) {
        // Each entry owns its own object. An unknown category raises only once there is a linked
        // DTM.
        auto busInformation = GetUserDefinedBusInfos()->CreateBusInformation(busCategory);
        if (!busInformation)
            throw CBaseException(here, ErrorCode::ProtocolNotSupported, std::u16string(busCategory));
        auto dtm = std::make_unique<CLinkedDTM>();
        if (dtm->Initialize(linked, std::move(busInformation), container_)) dtms_.push_back(std::move(dtm));
    }
}

CLinkedDTM& CLinkedDTMList::GetAt(int32_t index) const {
    if (index < 0 || index >= GetCount())
        throw CBaseException(u"CLinkedDTMList::GetAt", ErrorCode::InvalidIndex);
    return *dtms_[static_cast<size_t>(index)];
}
