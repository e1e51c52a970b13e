// The device model's part of the stored data set: the values of both memories, and further parts that
// register here.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "DeviceModel/parameters/BinaryBuffer.h"
#include "foundation/Persistence.h"
#include "platform/xml/Dom.h"

class CXmlBuilder;
class ICommonServices;
class IDTMNotification;
class IParameters;

class IPersistenceService {
  public:
    virtual ~IPersistenceService() = default;
    virtual IPersistence* GetPersistence() = 0;
    // The first part of a name stays.
    virtual void RegisterAdditionalData(IPersistence* part, std::u16string_view name) = 0;
    virtual IPersistence* GetAdditionalData(std::u16string_view name) const = 0;  // null: none of that name
};

class CPersistenceService : public IPersistenceService, public IPersistence {
  public:
    CPersistenceService(ICommonServices& services, IParameters& parameters, IDTMNotification* errorSink)
        : services_(services), parameters_(parameters), errorSink_(errorSink) {}

    // Once the memories are filled: what their parameters start with that an older data set lacks.
    void KeepInitialValues();

    IPersistence* GetPersistence() override { return this; }
    void RegisterAdditionalData(IPersistence* part, std::u16string_view name) override;
    IPersistence* GetAdditionalData(std::u16string_view name) const override;

    // A text that can't be loaded is reported, not raised; what was loaded before the fault stays loaded.
    void ReadFromXML(std::u16string_view xml) override;
    // Reports a failure and raises it: an empty text would replace the stored values.
    std::u16string WriteToXML() override;
    // Whether the offline values differ from what was stored, however they came to. Looking at a device
    // changes only online ones, and no project.
    bool IsModified() const override;
    void ResetModified() override;

  private:
    const CBinaryBuffer& OfflineValues() const;
    void WriteParameterData(const CXmlBuilder& model);
    void SaveAdditionalData(const CXmlBuilder& additionalData) const;
    void ReadParameterData(const IXMLDOMDocument2Ptr& document);
    CBinaryBuffer ReadValues(const IXMLDOMDocument2Ptr& document, std::u16string_view element,
                             const CBinaryBuffer& initialValues) const;
    void ReadAdditionalData(const IXMLDOMDocument2Ptr& document);
    void Report(std::u16string_view messageKey, std::u16string_view logText) const;

    ICommonServices& services_;
    IParameters& parameters_;
    IDTMNotification* errorSink_;
    CBinaryBuffer initialOnlineValues_;
    CBinaryBuffer initialOfflineValues_;
    CBinaryBuffer storedOfflineValues_;                  // as they were when the mark was reset
    std::optional<CBinaryBuffer> writtenOfflineValues_;  // as text since then, maybe with later changes
    std::map<std::u16string, IPersistence*, std::less<>> additionalData_;
};
