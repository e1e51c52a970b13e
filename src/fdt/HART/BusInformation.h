// Where a device sits on its parent's bus, as the `BusInformation` element of FDT parameter documents tells
// it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/Location.h"
#include "foundation/Persistence.h"
#include "foundation/XmlBuilder.h"
#include "platform/xml/Dom.h"

class CBusInformation : public IPersistence {
  public:
    void Check(std::u16string_view xml) const override { Clone()->Parse(xml); }
    void ReadFromXML(std::u16string_view xml) override;
    std::u16string WriteToXML() override { return CreateXML(); }
    bool IsModified() const override { return modified_.Get(); }
    void ResetModified() override { modified_ = false; }

    // Takes the values out of a document that has the element somewhere; one without it empties them. A text
    // that can't be read raises and changes nothing.
    virtual void Parse(std::u16string_view xml) = 0;
    virtual std::u16string CreateXML() const = 0;
    virtual bool IsEqual(const CBusInformation& other) const = 0;  // never raises
    virtual std::unique_ptr<CBusInformation> Clone() const = 0;    // counts as modified
    virtual IXMLDOMNodePtr GetClonedNode() const = 0;              // the element, to be inserted elsewhere

  protected:
    // The element with its one child, which carries the attributes and the access rights.
    std::u16string BuildXML(std::u16string_view child, CXmlBuilder::Attributes attributes) const;
    IXMLDOMNodePtr BuildNode(const Location& caller) const;
    void ReadAccessRights(const IXMLDOMNodePtr& child);

    SharedValue<bool> modified_ = true;

  private:
    SharedValue<std::u16string> readAccess_;  // empty: not said
    SharedValue<std::u16string> writeAccess_;
};

// HART: the polling address.
class CSlaveAddressInfo final : public CBusInformation {
  public:
    void Check(std::u16string_view xml) const override;
    void Parse(std::u16string_view xml) override;
    std::u16string CreateXML() const override;
    bool IsEqual(const CBusInformation& other) const override;
    std::unique_ptr<CBusInformation> Clone() const override;
    IXMLDOMNodePtr GetClonedNode() const override;

    void SetSlaveAddress(int32_t address);
    uint8_t GetSlaveAddress() const;  // raises StandardException unless there is one below 256

  private:
    SharedValue<std::u16string> slaveAddress_;
};

// Profibus: the bus address and the device's part of the master's configuration.
class CMasterSlaveBusInfo final : public CBusInformation {
  public:
    void Parse(std::u16string_view xml) override;
    std::u16string CreateXML() const override;
    bool IsEqual(const CBusInformation& other) const override;
    std::unique_ptr<CBusInformation> Clone() const override;
    IXMLDOMNodePtr GetClonedNode() const override;

    uint8_t GetBusAddress() const;  // raises StandardException unless there is one below 256

  private:
    SharedValue<std::u16string> busAddress_;
    SharedValue<std::u16string> busMasterConfigurationPart_;
};

// Makes the bus information that belongs to a bus category.
class CUserDefinedBusInfos {
  public:
    // Null when the category is unknown.
    std::unique_ptr<CBusInformation> CreateBusInformation(std::u16string_view busCategory) const;
};

CUserDefinedBusInfos* GetUserDefinedBusInfos();
