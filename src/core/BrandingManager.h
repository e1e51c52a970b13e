// What makes this DTM a certain product: its versions, device types, pictures and addresses. They come from
// one file beside the library; DTMInfo.xml shows its form.
//
// Nothing here raises. What the file doesn't have, as a picture or an address, gives an empty answer; what it
// has wrong is logged, too.
#pragma once

#include <string>
#include <string_view>

#include "foundation/DevicePictures.h"
#include "foundation/Location.h"
#include "platform/xml/Dom.h"

class CBrandingManager final : public IDevicePictures {
  public:
    bool Initialize(std::u16string_view fileName);
    void SetDeviceTypeName(std::u16string_view name) { deviceTypeName_ = name; }  // the present one

    // A new document with all device types; null: there is none.
    IXMLDOMNodePtr GetDTMInformation() const;
    IXMLDOMNodePtr GetDeviceIdentInformation(std::u16string_view deviceType,
                                             std::u16string_view protocolId) const;

    // Absolute.
    std::u16string GetCompanyLogoPath() const;
    std::u16string GetAboutFilePath() const;
    std::u16string GetDevicePicturePath(std::u16string_view deviceType) const;
    std::u16string GetDeviceIconPath(std::u16string_view deviceType) const;
    std::u16string GetLargeDevicePicturePath(std::u16string_view deviceType) const override;
    std::u16string GetCompanyHomePageURL() const;

  private:
    IXMLDOMNodePtr FindDeviceType(std::u16string_view name) const;
    std::u16string GetPath(const Location& caller, const IXMLDOMNodePtr& parent,
                           std::u16string_view element) const;

    IXMLDOMNodePtr branding_;  // the DTMBrandingData element; null: there is no usable file
    std::u16string deviceTypeName_;
};
