// One device type that a DTM supports: a handle on its `fdt:DtmDeviceType` element. It copies nothing. Reads
// and changes go to the element itself, which other handles and documents may share.
//
// Without an element, whatever needs one raises NotInitialized. What is missing in the element reads as an
// empty text, unless a comment says otherwise.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/FdtEnumTexts.h"
#include "foundation/Location.h"
#include "foundation/Persistence.h"
#include "foundation/XmlBuilder.h"
#include "platform/xml/Dom.h"

class IDTMStatus;

// A document, web page or program that comes with a device type.
struct DtmDocument {
    enum class Kind { File, Url, Program };

    Kind kind = Kind::File;
    std::u16string label;
    std::u16string location;
    std::u16string parameters;  // of a program
};

enum class ProtocolUse { Supported, Required, Both };

class CDeviceType : public IPersistence {
  public:
    CDeviceType() = default;
    // Counts as modified. The status may be null.
    CDeviceType(std::u16string_view xml, const IDTMStatus* status);

    // Takes the first device type that the document holds. One without any raises InvalidXml and changes
    // nothing.
    void ReadFromXML(std::u16string_view xml) override;
    std::u16string WriteToXML() override;  // the element alone
    bool IsModified() const override { return modified_; }
    void ResetModified() override { modified_ = false; }

    void Attach(const IXMLDOMNodePtr& element, const IDTMStatus* status);
    void CopyTo(CDeviceType& target) const { target = *this; }  // both share the element then
    bool IsEqual(const CDeviceType& other) const;  // the order of attributes and children is free
    IXMLDOMNodePtr GetNode() const;                // a copy, to be inserted elsewhere
    const IXMLDOMElementPtr& GetElement() const { return element_; }  // null: there is none

    std::u16string GetVerInfo_Name() const;  // raises InvalidXPath when it is missing
    std::u16string GetVerInfo_Vendor() const;
    std::u16string GetVerInfo_Version() const;
    // As it stands there, or as the user writes dates; then anything but YYYY-MM-DD raises _com_error.
    std::u16string GetVerInfo_Date(bool localized) const;
    void SetVersionInfo(std::u16string_view name, std::u16string_view vendor, std::u16string_view version,
                        std::u16string_view date);

    // The numbers raise a standard exception when they are missing or none.
    uint32_t GetManufacturerId() const;
    uint32_t GetDeviceTypeId() const;
    void SetDeviceTypeId(uint32_t id);
    std::u16string GetSubDeviceType() const;
    void SetSubDeviceType(std::u16string_view type);
    std::u16string GetDtmDevTypeID() const;
    void SetDtmDevTypeID(std::u16string_view id);
    uint32_t GetDtmDevTypeIDVersion() const;
    void SetDtmDevTypeIDVersion(int32_t version);

    std::u16string GetDeviceTypeInformation() const;
    std::u16string GetDeviceTypeInformationPath() const;
    void SetDeviceTypeInformationFromString(std::u16string_view information);
    // The text of a file, and from FDT 1.2.1 on its path. A missing file is logged and changes nothing.
    void SetDeviceTypeInformationFromFile(std::u16string_view path);

    // Documents of the protocols; both raise NoProtocols when there are none. A bus category that doesn't say
    // how the DTM uses it counts as required, and says so afterwards.
    std::u16string ExtractSupportedProtocols() const;
    std::u16string ExtractRequiredProtocols();
    bool HasProtocol(std::u16string_view busCategory) const;
    void AddBusCategory(std::u16string_view busCategory, std::u16string_view name, ProtocolUse use);

    // New icons, bitmaps, documents and bus categories come before the others.
    std::u16string GetDeviceIcon(DeviceGraphicState state) const;  // a single icon without state serves all
    void AddDeviceIcon(DeviceGraphicState state, std::u16string_view path);  // there is one without state
    std::u16string GetDeviceBitmap(DeviceGraphicState state) const;
    void AddDeviceBitmap(DeviceGraphicState state, std::u16string_view path);

    // False: there is none of the classification. Language 0 means any; so does every other one while no
    // document names its language.
    bool GetDtmDocument(DocumentClassification classification, uint32_t language,
                        DtmDocument& document) const;
    void AddDtmDocument(DocumentClassification classification, uint32_t language,
                        const DtmDocument& document);

    std::u16string GetCurrentDataSetFormat() const;
    void AddCurrentDataSetFormat(std::u16string_view id, std::u16string_view description);  // there is one
    void AddSupportedDataSetFormat(std::u16string_view id, LevelOfSupport level,
                                   std::u16string_view description);

  private:
    // What every operation begins with; `caller` is told in the error when there is no element.
    const IXMLDOMElementPtr& Element(const Location& caller) const;
    IXMLDOMNodeListPtr Select(const Location& caller, std::u16string_view query) const;
    std::u16string Read(const Location& caller, std::u16string_view xpath) const;
    uint32_t ReadNumber(const Location& caller, std::u16string_view xpath) const;
    void Write(const Location& caller, std::u16string_view attribute, const CXmlBuilder::Value& value);

    // `name` without prefix. A new child stands where the schema wants it, in front of others of its name.
    CXmlBuilder AddChild(std::u16string_view name, CXmlBuilder::Attributes attributes = {});
    CXmlBuilder FindOrAddChild(std::u16string_view name);

    IXMLDOMElementPtr element_;
    const IDTMStatus* status_ = nullptr;  // of the DTM
    bool modified_ = true;
};
