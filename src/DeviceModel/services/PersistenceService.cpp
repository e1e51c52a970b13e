// <DeviceModel version="1">
//     <OnlineData>00A1...</OnlineData>     the whole value buffer, in the order in which the parameters
//     <OfflineData>00A1...</OfflineData>   were created; unknown="115 126" names those that the device didn't
//                                          send: what lies in their place is older
//     <TestData/>                          never used
//     <AdditionalData><Name Name="..."/></AdditionalData>
// </DeviceModel>
#include "DeviceModel/services/PersistenceService.h"

#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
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
    storedOfflineData_ = GetOfflineData();
    initialOfflineValues_ = storedOfflineData_.values;
}

void CPersistenceService::RegisterAdditionalData(IPersistence* part, std::u16string_view name) {
    additionalData_.emplace(name, part);
}

IPersistence* CPersistenceService::GetAdditionalData(std::u16string_view name) const {
    const auto found = additionalData_.find(name);
    return found == additionalData_.end() ? nullptr : found->second;
}

CPersistenceService::OfflineData CPersistenceService::GetOfflineData() const {
    const IVirtualMemory& memory = *parameters_.GetMemory(MemoryKind::Offline);
    OfflineData data = {*memory.GetBuffer(false), {}};
    for (const CPrimitiveParameter* const value : GetValues(memory))
        if (!value->IsValid()) data.unknown.insert(value->GetId());
    return data;
}

bool CPersistenceService::IsModified() const {
    const ValueScope scope(parameters_);
    const OfflineData data = GetOfflineData();
    return !data.IsEqual(storedOfflineData_) || (writtenOfflineData_ && !data.IsEqual(*writtenOfflineData_));
}

void CPersistenceService::ResetModified() {
    const ValueScope scope(parameters_);
    storedOfflineData_ = GetOfflineData();
    writtenOfflineData_.reset();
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
        const CXmlBuilder data = model.AddElement(element);
        if (const CBinaryBuffer* values = parameters_.GetMemory(kind)->GetBuffer(false))
            data.GetElement()->putText(values->ToHexString());
        return data;
    };
    write(u"OnlineData", MemoryKind::Online);
    const CXmlBuilder offline = write(u"OfflineData", MemoryKind::Offline);
    writtenOfflineData_ = GetOfflineData();
    std::u16string unknown;
    for (const int32_t id : writtenOfflineData_->unknown)
        unknown += (unknown.empty() ? u"" : u" ") + CConversions::to_string(id);
    if (!unknown.empty()) offline.SetAttribute(u"unknown", unknown);
}

void CPersistenceService::SaveAdditionalData(const CXmlBuilder& additionalData) const {
    RethrowErrors(u"CPersistenceService::SaveAdditionalData", [&] {
        for (const auto& [name, part] : additionalData_)
            if (part) additionalData.AddElement(name, {{name, part->WriteToXML()}});
    });
}

// Among the online values there may be what XML can't have. Then the document counts without them.
IXMLDOMDocument2Ptr CPersistenceService::LoadModel(std::u16string_view xml) {
    IXMLDOMDocument2Ptr model;
    const CBaseException error =
        HoldErrors(u"CPersistenceService::LoadModel", [&] { model = LoadValidXml(xml); });
    if (!error.IsSet()) return model;
    constexpr std::u16string_view start = u"<OnlineData>", end = u"</OnlineData>";
    const size_t from = xml.find(start), to = xml.find(end);
    if (from == xml.npos || to == xml.npos || to < from) throw error;
    return LoadValidXml(std::u16string(xml.substr(0, from)).append(xml.substr(to + end.size())));
}

CPersistenceService::Stored CPersistenceService::Read(std::u16string_view xml) const {
    const Location here = u"CPersistenceService::Read";
    std::u16string_view messageKey = u"PERSISTENCE_SERVICE_ERROR_LOADING_DATA";
    std::u16string_view logText = u"Error during loading Device Model data.";
    Stored stored;
    CBaseException error = HoldErrors(here, [&] {
        stored.model = LoadModel(xml);
        const std::u16string version =
            CXMLUtilities::GetAttributeValue(stored.model, u"/DeviceModel", u"version", false);
        if (CConversions::to_ulong(version, 10) != kDataVersion) {
            messageKey = u"PERSISTENCE_SERVICE_ERROR_DATA_VERSION_MISMATCH";
            logText = u"Error during loading Device Model data: data version mismatch or invalid data!";
            throw CBaseException(here, ErrorCode::InvalidArgument, version);
        }
        stored.offline = {ReadValues(stored.model, u"//OfflineData", initialOfflineValues_),
                          ReadUnknown(stored.model)};
    });
    if (!error.IsSet()) return stored;
    Report(messageKey, logText);
    error.Rethrow(here);
}

// The initial values stay behind the end of a shorter text, from where they come back when it is extended.
// The memory's own would be those of the data set before.
CBinaryBuffer CPersistenceService::ReadValues(const IXMLDOMDocument2Ptr& model, std::u16string_view element,
                                              const CBinaryBuffer& initialValues) {
    CBinaryBuffer values = initialValues;
    values.FromHexString(model->selectSingleNode(element)->text());
    return values;
}

std::set<int32_t> CPersistenceService::ReadUnknown(const IXMLDOMDocument2Ptr& model) {
    const std::u16string text = CXMLUtilities::GetAttributeValue(model, u"//OfflineData", u"unknown", false);
    std::set<int32_t> ids;
    if (text.empty()) return ids;
    for (const std::u16string& id : CStringUtilities::Split(text, u" "))
        ids.insert(CConversions::to_int(id, 10));
    return ids;
}

void CPersistenceService::Check(std::u16string_view xml) const {
    ForEachAdditionalPart(Read(xml).model,
                          [](IPersistence& part, std::u16string_view text) { part.Check(text); });
}

void CPersistenceService::ReadFromXML(std::u16string_view xml) {
    const Stored stored = Read(xml);
    CBinaryBuffer onlineValues = initialOnlineValues_;
    // The device has them, too.
    LogErrors(u"", u"CPersistenceService::ReadFromXML",
              [&] { onlineValues = ReadValues(stored.model, u"//OnlineData", initialOnlineValues_); });
    {
        const ValueScope scope(parameters_);
        TakeOver(onlineValues, *parameters_.GetMemory(MemoryKind::Online));
        IVirtualMemory& dataSet = *parameters_.GetMemory(MemoryKind::Offline);
        for (CPrimitiveParameter* const value : GetValues(dataSet))
            value->SetValid(!stored.offline.unknown.contains(value->GetId()));
        TakeOver(stored.offline.values, dataSet);
        ResetModified();
    }
    ForEachAdditionalPart(stored.model,
                          [](IPersistence& part, std::u16string_view text) { part.ReadFromXML(text); });
}

void CPersistenceService::ForEachAdditionalPart(
    const IXMLDOMDocument2Ptr& model,
    const std::function<void(IPersistence& part, std::u16string_view text)>& use) const {
    for (const auto& [name, part] : additionalData_) {
        const IXMLDOMNodePtr element = part ? model->selectSingleNode(u"//" + name) : nullptr;
        if (element) use(*part, CXMLUtilities::GetNodeValue(element, u"//@" + name, false));
    }
}
