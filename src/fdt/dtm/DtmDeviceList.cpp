#include "fdt/dtm/DtmDeviceList.h"

#include "foundation/Exceptions.h"
#include "foundation/XMLLoader.h"

void CDtmDeviceList::Clear() {
    devices_.clear();
    document_ = nullptr;
}

void CDtmDeviceList::LoadXML(std::u16string_view xml) {
    Clear();
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"devList", u"x-schema:DTMDeviceListSchema.xml");
    document_ = LoadValidXml(xml, namespaces);
    const IXMLDOMNodeListPtr devices =
        document_->selectNodes(u"/FDT/DeviceList/Device|/devList:FDT/devList:DeviceList/devList:Device");
    while (const IXMLDOMNodePtr device = devices->nextNode())
        devices_.push_back(device);
}

std::u16string CDtmDeviceList::GetXML() const {
    if (!document_) throw CBaseException(u"CDtmDeviceList::GetXML", ErrorCode::NotInitialized);
    return document_->xml();
}
