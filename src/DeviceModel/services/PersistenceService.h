// The device model's part of the stored data set: the values of both memories, and further parts that
// register here.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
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

    // Both report a text that they can't read, raise, and take nothing of it. Online values that can't be
    // read cost only themselves.
    void Check(std::u16string_view xml) const override;
    void ReadFromXML(std::u16string_view xml) override;
    // Reports a failure and raises it: an empty text would replace the stored values.
    std::u16string WriteToXML() override;
    // Whether the offline data differs from what was stored, however it came to. Looking at a device
    // changes only online ones, and no project.
    bool IsModified() const override;
    void ResetModified() override;

  private:
    struct OfflineData {
        CBinaryBuffer values;
        std::set<int32_t> unknown;  // parameters that the device didn't send: older values lie in their place

        bool IsEqual(const OfflineData& other) const {
            return values.IsEqual(other.values) && unknown == other.unknown;
        }
    };
    OfflineData GetOfflineData() const;
    void WriteParameterData(const CXmlBuilder& model);
    void SaveAdditionalData(const CXmlBuilder& additionalData) const;
    struct Stored {
        IXMLDOMDocument2Ptr model;
        OfflineData offline;
    };
    Stored Read(std::u16string_view xml) const;
    static IXMLDOMDocument2Ptr LoadModel(std::u16string_view xml);
    static CBinaryBuffer ReadValues(const IXMLDOMDocument2Ptr& model, std::u16string_view element,
                                    const CBinaryBuffer& initialValues);
    static std::set<int32_t> ReadUnknown(const IXMLDOMDocument2Ptr& model);
    void ForEachAdditionalPart(
        const IXMLDOMDocument2Ptr& model,
        const std::function<void(IPersistence& part, std::u16string_view text)>& use) const;
    void Report(std::u16string_view messageKey, std::u16string_view logText) const;

    ICommonServices& services_;
    IParameters& parameters_;
    IDTMNotification* errorSink_;
    CBinaryBuffer initialOnlineValues_;
    CBinaryBuffer initialOfflineValues_;
    OfflineData storedOfflineData_;                  // as it was when the mark was reset
    std::optional<OfflineData> writtenOfflineData_;  // as text since then, maybe with later changes
    std::map<std::u16string, IPersistence*, std::less<>> additionalData_;
};
