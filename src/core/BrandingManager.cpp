/*
 * Loads the branding file once and answers questions about it from the element kept in branding_.
 * Initialize has to come first; until it has succeeded, the queries find no element and give empty
 * answers. The paths go through GetPath, which looks up a child element and makes its path
 * attribute absolute. What belongs to one device type is found through FindDeviceType first.
 */
#include "core/BrandingManager.h"

#include "foundation/Guards.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

bool CBrandingManager::Initialize(std::u16string_view fileName) {
    LogErrors(u"", u"CBrandingManager::Initialize", [&] {
        // If loading raises, the assignment doesn't take place, and the test of branding_ below
        // tells the caller.
        branding_ = GetXMLLoader()
                        ->LoadFromFile(MakeAbsolutePath(fileName), false, GetFdtNamespaceManager())
                        ->selectSingleNode(u"/DTMBrandingData");
    });
    return bool(branding_);
}

IXMLDOMNodePtr CBrandingManager::GetDTMInformation() const {
    IXMLDOMNodePtr information;
    if (!branding_) return information;
    LogErrors(u"", u"CBrandingManager::GetDTMInformation", [&] {
        // A deep copy, because the device types are appended to it below. Without it each call
        // would add them to branding_ once more.
        information = branding_->selectSingleNode(u"DTMInformationXML/FDT")->cloneNode(true);
        const IXMLDOMNodePtr known = information->selectSingleNode(u"./DtmInfo/DtmDeviceTypes");
        // An existing DtmDeviceTypes is added to; otherwise a new one is made under DtmInfo.
        const CXmlBuilder types =
            known ? CXmlBuilder(known)
                  : CXmlBuilder(information->selectSingleNode(u"./DtmInfo")).AddElement(u"DtmDeviceTypes");
        const IXMLDOMNodeListPtr supported =
            branding_->selectNodes(u"SupportedDeviceTypes/DeviceType/DeviceTypeInfoXML/fdt:DtmDeviceType");
        while (const IXMLDOMNodePtr type = supported->nextNode())
            CXMLUtilities::AppendChild(types.GetElement(), type, true, false);
    });
    return information;
}

// Names come from outside: they are compared here and never become part of a query.
IXMLDOMNodePtr CBrandingManager::FindDeviceType(std::u16string_view name) const {
    // Compares the name exactly, case included, and returns the first device type that has it.
    // Null if there is none, which GetPath takes as a parent without a picture.
    if (!branding_) return nullptr;
    const IXMLDOMNodeListPtr types = branding_->selectNodes(u"SupportedDeviceTypes/DeviceType");
    while (const IXMLDOMNodePtr type = types->nextNode())
        if (CXMLUtilities::GetAttributeValue(type, u"", u"name", false) == name) return type;
    return nullptr;
}

IXMLDOMNodePtr CBrandingManager::GetDeviceIdentInformation(std::u16string_view deviceType,
                                                           std::u16string_view protocolId) const {
    IXMLDOMNodePtr information;
    LogErrors(u"", u"CBrandingManager::GetDeviceIdentInformation", [&] {
        const IXMLDOMNodePtr type = FindDeviceType(deviceType);
        if (!type) return;
        const IXMLDOMNodeListPtr found = type->selectNodes(u"DTMDeviceIdentInfoXML");
        // The loop doesn't stop at a match, so of several entries for one protocol the last one
        // counts.
        while (const IXMLDOMNodePtr entry = found->nextNode()) {
            const std::u16string id = CXMLUtilities::GetAttributeValue(entry, u"", u"protocolId", false);
            if (CStringUtilities::IsEqual(id, protocolId, true))
                information = entry->selectSingleNode(u"./FDT");
        }
    });
    return information;
}

// The caller's name is passed in so that the log shows the public method and not this helper. A
// missing parent or element isn't an error: the path stays empty.
std::u16string CBrandingManager::GetPath(const Location& caller, const IXMLDOMNodePtr& parent,
                                         std::u16string_view element) const {
    std::u16string path;
    LogErrors(u"", caller, [&] {
        const IXMLDOMNodePtr picture = parent ? parent->selectSingleNode(element) : nullptr;
        if (picture) path = MakeAbsolutePath(CXMLUtilities::GetAttributeValue(picture, u"", u"path", true));
    });
    return path;
}

std::u16string CBrandingManager::GetCompanyLogoPath() const {
    return GetPath(u"CBrandingManager::GetCompanyLogoPath", branding_, u"CompanyLogo");
}

std::u16string CBrandingManager::GetAboutFilePath() const {
    return GetPath(u"CBrandingManager::GetAboutFilePath", branding_, u"AboutFile");
}

std::u16string CBrandingManager::GetDevicePicturePath(std::u16string_view deviceType) const {
    return GetPath(u"CBrandingManager::GetDevicePicturePath", FindDeviceType(deviceType), u"DevicePicture");
}

std::u16string CBrandingManager::GetDeviceIconPath(std::u16string_view deviceType) const {
    return GetPath(u"CBrandingManager::GetDeviceIconPath", FindDeviceType(deviceType), u"DeviceIcon");
}

std::u16string CBrandingManager::GetLargeDevicePicturePath(std::u16string_view deviceType) const {
    // An empty argument stands for the present device type. If that isn't set either, the first
    // LargeDevicePicture anywhere in the file is taken. A name that is given but unknown has no
    // such fallback and gives an empty path.
    const std::u16string_view name = deviceType.empty() ? deviceTypeName_ : deviceType;
    return GetPath(u"CBrandingManager::GetLargeDevicePicturePath",
                   name.empty() ? branding_ : FindDeviceType(name),
                   name.empty() ? u".//LargeDevicePicture" : u"LargeDevicePicture");
}

std::u16string CBrandingManager::GetCompanyHomePageURL() const {
    std::u16string address;
    if (branding_)
        LogErrors(u"", u"CBrandingManager::GetCompanyHomePageURL", [&] {
            address = CXMLUtilities::GetAttributeValue(branding_, u"CompanyLogo", u"homePage", false);
        });
    return address;
}
