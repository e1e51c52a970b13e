#include "fdt/dtm/DTMProxy.h"

#include "contracts/DtmParameter.h"
#include "fdt/HART/BusInformation.h"
#include "fdt/documents/DTMParameterDocument.h"
#include "fdt/dtm/ContainerServices.h"
#include "foundation/Guards.h"

namespace {
constexpr std::u16string_view kWholeDocument = u"FDT";
}

com_ptr<IUnknown> CDTMProxy::LoadDTM() {
    if (!dtm_) dtm_ = container_.GetDTMForSystemTag(systemTag_);
    if (!dtm_) throw CBaseException(u"CDTMProxy::LoadDTM", ErrorCode::DtmNotFound);
    return dtm_;
}

void CDTMProxy::Release() {
    if (!dtm_) return;
    container_.ReleaseDTMForSystemTag(systemTag_);
    dtm_ = nullptr;
}

com_ptr<IDtmParameter> CDTMProxy::GetParameterInterface(const Location& caller) {
    if (auto parameters = LoadDTM().As<IDtmParameter>()) return parameters;
    throw CBaseException(caller, ErrorCode::InterfaceNotSupported, u"IDtmParameter");
}

void CDTMProxy::GetBusInformation(CDTMParameterDocumentImpl& document) {
    _bstr_t xml;
    CheckHresult(GetParameterInterface(u"CDTMProxy::GetBusInformation")
                     ->GetParameters(_bstr_t(kWholeDocument).GetBSTR(), xml.GetAddress()));
    document.LoadTemplate(xml.view());
}

void CDTMProxy::SetParameterDocument(const CDTMParameterDocumentImpl& document) {
    const Location here = u"CDTMProxy::SetParameterDocument";
    VARIANT_BOOL isAccepted = VARIANT_FALSE;
    const HRESULT hr = GetParameterInterface(here)->SetParameters(
        _bstr_t(kWholeDocument).GetBSTR(), _bstr_t(document.GetXML()).GetBSTR(), &isAccepted);
    if (FAILED(hr) || isAccepted != VARIANT_TRUE)
        throw CBaseException(here, ErrorCode::ParametersNotAccepted);
}

void CDTMProxy::SetBusInformation(const CBusInformation& busInformation) {
    const Location here = u"CDTMProxy::SetBusInformation";
    RethrowErrors(here, [&] {
        CDTMParameterDocumentImpl document;
        GetBusInformation(document);
        document.SetBusInformation(busInformation);
        SetParameterDocument(document);

        GetBusInformation(document);
        const std::unique_ptr<CBusInformation> reported = busInformation.Clone();
        document.ReadBusInformation(*reported);
        if (!reported->IsEqual(busInformation)) throw CBaseException(here, ErrorCode::ParametersNotAccepted);
    });
}
