// <DeviceModel version="1">
//     <OnlineData>00A1...</OnlineData>     the whole value buffer, in the order in which the parameters
//     <OfflineData>00A1...</OfflineData>   were created
//     <TestData/>                          never used
//     <AdditionalData><Name Name="..."/></AdditionalData>
// </DeviceModel>
#include "DeviceModel/services/PersistenceService.h"

#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

constexpr uint32_t kDataVersion = 1;

void TakeOver(const CBinaryBuffer& values, IVirtualMemory& memory) {
    IParameterBufferAdministration& buffers = *memory.GetBufferAdministration();
    buffers.CopyIn(values);
    buffers.CommitWorkingCopy();
    // The stored values count, also when an updater fails.
    LogErrors(u"", u"CPersistenceService::ReadParameterData", [&] { buffers.UpdateBeneathEdits(true); });
}

}  // namespace

void CPersistenceService::KeepInitialValues() {
    initialOnlineValues_ = *parameters_.GetMemory(MemoryKind::Online)->GetBuffer(false);
    initialOfflineValues_ = OfflineValues();
    storedOfflineValues_ = initialOfflineValues_;
}

void CPersistenceService::RegisterAdditionalData(IPersistence* part, std::u16string_view name) {
    additionalData_.emplace(name, part);
}

IPersistence* CPersistenceService::GetAdditionalData(std::u16string_view name) const {
    const auto found = additionalData_.find(name);
    return found == additionalData_.end() ? nullptr : found->second;
}

const CBinaryBuffer& CPersistenceService::OfflineValues() const {
    return *parameters_.GetMemory(MemoryKind::Offline)->GetBuffer(false);
}

bool CPersistenceService::IsModified() const {
    const ValueScope scope(parameters_);
    const CBinaryBuffer& values = OfflineValues();
    return !values.IsEqual(storedOfflineValues_) ||
           (writtenOfflineValues_ && !values.IsEqual(*writtenOfflineValues_));
}

void CPersistenceService::ResetModified() {
    const ValueScope scope(parameters_);
    storedOfflineValues_ = OfflineValues();
    writtenOfflineValues_.reset();
    parameters_.GetMemory(MemoryKind::Offline)->GetBufferAdministration()->ClearModified();
}

void CPersistenceService::Report(std::u16string_view messageKey, std::u16string_view logText) const {
    if (errorSink_) errorSink_->SignalError(GetLanguageText(messageKey));
    services_.GetLogger()->Log(Severity::Error, logText, u"");
}

std::u16string CPersistenceService::WriteToXML() {
    const Location here = u"CPersistenceService::WriteToXML";
    std::u16string xml;
    CBaseException error = HoldErrors(here, [&] {
        const CXmlBuilder model(u"<?xml version='1.0'?><DeviceModel/>");
        model.SetAttribute(u"version", kDataVersion);
        WriteParameterData(model);
        model.AddElement(u"TestData");
        SaveAdditionalData(model.AddElement(u"AdditionalData"));
        xml = model.GetXML();
    });
    if (error.IsSet()) {
        Report(u"PERSISTENCE_SERVICE_ERROR_SAVING_DATA", u"Error during saving Device Model data.");
        error.Rethrow(here);
    }
    return xml;
}

void CPersistenceService::WriteParameterData(const CXmlBuilder& model) {
    const ValueScope scope(parameters_);
    const auto write = [&](std::u16string_view element, MemoryKind kind) {
        const IXMLDOMElementPtr data = model.AddElement(element).GetElement();
        if (const CBinaryBuffer* values = parameters_.GetMemory(kind)->GetBuffer(false))
            data->putText(values->ToHexString());
    };
    write(u"OnlineData", MemoryKind::Online);
    write(u"OfflineData", MemoryKind::Offline);
    writtenOfflineValues_ = OfflineValues();
}

void CPersistenceService::SaveAdditionalData(const CXmlBuilder& additionalData) const {
    RethrowErrors(u"CPersistenceService::SaveAdditionalData", [&] {
        for (const auto& [name, part] : additionalData_)
            if (part) additionalData.AddElement(name, {{name, part->WriteToXML()}});
    });
}

void CPersistenceService::ReadFromXML(std::u16string_view xml) {
    const CBaseException error = HoldErrors(u"CPersistenceService::ReadFromXML", [&] {
        const IXMLDOMDocument2Ptr document = LoadValidXml(xml);
        const std::u16string version =
            CXMLUtilities::GetAttributeValue(document, u"/DeviceModel", u"version", false);
        if (CConversions::to_ulong(version, 10) != kDataVersion) {
            services_.GetLogger()->Log(
                Severity::Error,
                u"Error during loading Device Model data: data version mismatch or invalid data!", u"");
            if (errorSink_)
                errorSink_->SignalError(GetLanguageText(u"PERSISTENCE_SERVICE_ERROR_DATA_VERSION_MISMATCH"));
            return;
        }
        ReadParameterData(document);
        ReadAdditionalData(document);
    });
    if (error.IsSet())
        Report(u"PERSISTENCE_SERVICE_ERROR_LOADING_DATA", u"Error during loading Device Model data.");
}

// The initial values stay behind the end of a shorter text, from where they come back when it is extended.
// The memory's own would be those of the data set before.
CBinaryBuffer CPersistenceService::ReadValues(const IXMLDOMDocument2Ptr& document,
                                              std::u16string_view element,
                                              const CBinaryBuffer& initialValues) const {
    CBinaryBuffer values = initialValues;
    values.FromHexString(document->selectSingleNode(element)->text());
    return values;
}

void CPersistenceService::ReadParameterData(const IXMLDOMDocument2Ptr& document) {
    const ValueScope scope(parameters_);
    TakeOver(ReadValues(document, u"//OnlineData", initialOnlineValues_),
             *parameters_.GetMemory(MemoryKind::Online));
    TakeOver(ReadValues(document, u"//OfflineData", initialOfflineValues_),
             *parameters_.GetMemory(MemoryKind::Offline));
    ResetModified();
}

void CPersistenceService::ReadAdditionalData(const IXMLDOMDocument2Ptr& document) {
    RethrowErrors(u"CPersistenceService::ReadAdditionalData", [&] {
        for (const auto& [name, part] : additionalData_) {
            const IXMLDOMNodePtr element = part ? document->selectSingleNode(u"//" + name) : nullptr;
            if (element) part->ReadFromXML(CXMLUtilities::GetNodeValue(element, u"//@" + name, false));
        }
    });
}
