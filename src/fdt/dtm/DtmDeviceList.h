// The devices below a channel, in a document of the frame that the channel fills with their addresses.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/xml/Dom.h"

class CDtmDeviceList {
  public:
    virtual ~CDtmDeviceList() = default;
    void LoadXML(std::u16string_view xml);  // after a failure there is none
    std::u16string GetXML() const;          // with all changes to the devices; raises NotInitialized
    void Clear();

    const std::vector<IXMLDOMNodePtr>& GetDevices() const { return devices_; }  // as the document has them

  private:
    IXMLDOMDocument2Ptr document_;
    std::vector<IXMLDOMNodePtr> devices_;
};
