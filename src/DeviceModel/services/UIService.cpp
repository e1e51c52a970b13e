#include "DeviceModel/services/UIService.h"

#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Format.h"

namespace {

constexpr int32_t kMaxValueAge = 10;  // seconds

}  // namespace

CUIServiceBase::CUIServiceBase(IParameters& parameters, ICommonServices& services, IOperations* operations)
    : parameters_(parameters),
      services_(services),
      operations_(operations),
      maxValueAge_(kMaxValueAge),
      descriptionBuilder_(
          std::make_unique<CParameterDescriptionBuilder>(parameters.GetCurrentMemory(), kMaxValueAge)),
      instanceBuilder_(parameters.GetMemory(MemoryKind::Offline), kMaxValueAge),
      viewBuilder_(parameters.GetCurrentMemory(), *descriptionBuilder_, instanceBuilder_, operations) {}

CUIServiceBase::~CUIServiceBase() = default;

void CUIServiceBase::LogError(std::u16string_view message, std::u16string_view detail) const {
    services_.GetLogger()->Log(Severity::Error, message, detail);
}

void CUIServiceBase::SetDescriptionOption(int32_t seconds) {
    const ValueScope scope(parameters_);
    maxValueAge_ = seconds;
    descriptionBuilder_->SetMaxValueAge(seconds);
}

void CUIServiceBase::SetCustomDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) {
    if (!builder)
        throw CBaseException(u"CUIServiceBase::SetCustomDescriptionBuilder", ErrorCode::InvalidArgument);
    const ValueScope scope(parameters_);
    viewBuilder_.SetParameterDescriptionBuilder(builder.get());
    descriptionBuilder_ = std::move(builder);
}

void CUIServiceBase::SetBrandingManager(const IDevicePictures* pictures) {
    const ValueScope scope(parameters_);
    pictures_ = pictures;
}

// Descriptions

std::u16string CUIServiceBase::GetViewData(MemoryKind memoryKind, std::u16string_view listOfControls) {
    const ValueScope scope(parameters_);
    viewBuilder_.SetParameterStore(parameters_.GetMemory(memoryKind));
    return viewBuilder_.GetViewData(listOfControls);
}

std::u16string CUIServiceBase::GetViewData(const CUserInfo& user, std::u16string_view uiProgId,
                                           MemoryKind memoryKind, uint32_t viewId) {
    const ValueScope scope(parameters_);
    const std::u16string layout = GetLayoutDescriptionForView(user, uiProgId, memoryKind, viewId);
    viewBuilder_.SetParameterStore(parameters_.GetMemory(memoryKind));
    return viewBuilder_.GetViewData(layout, viewId);
}

std::u16string CUIServiceBase::GetParameterDescription(MemoryKind memoryKind, int32_t parameterId) {
    const ValueScope scope(parameters_);
    descriptionBuilder_->SetParameterStore(parameters_.GetMemory(memoryKind));
    return descriptionBuilder_->GetParameterDescription(parameterId, true);
}

std::u16string CUIServiceBase::GetParameterDescription(MemoryKind memoryKind, int32_t parameterId,
                                                       ParameterCategory& category) {
    const ValueScope scope(parameters_);
    auto* const builder = dynamic_cast<ICustomParameterDescriptionBuilder*>(descriptionBuilder_.get());
    if (!builder) {
        LogError(
            u"Error in CUIServiceBase::GetParameterDescription - there is no custom parameter description "
            u"builder available");
        category = ParameterCategory::NotPrimitive;
        return u"<ControlData />";
    }
    builder->SetParameterStore(parameters_.GetMemory(memoryKind));
    return builder->GetParameterDescription(parameterId, category);
}

// What the user does

std::u16string CUIServiceBase::SetEngineeringValue(MemoryKind memoryKind, int32_t parameterId,
                                                   std::u16string_view value) {
    std::u16string error;
    const auto fail = [&](std::u16string_view key) {
        LogCurrentException(u"", u"CUIServiceBase::SetEngineeringValue");
        error = GetLanguageText(key);
    };
    try {
        const ValueScope scope(parameters_);
        CParameterBase* const parameter = parameters_.GetMemory(memoryKind)->GetParameter(parameterId);
        if (!parameter) {
            error = GetLanguageText(u"UISERVICE_NONEXISTENT_PARAM");
            LogError(error, text::Format(u"ParameterID: %d", parameterId));
        } else if (!parameter->SetFromEngineeringValue(value, error) && error.empty()) {
            error = GetLanguageText(u"UISERVICE_UNKNOWN_FAIL");
        }
    } catch (const std::invalid_argument&) {
        fail(u"UISERVICE_NONEXISTENT_VIEW");
    } catch (...) {
        fail(u"UISERVICE_UNKNOWN_ERROR");
    }
    return error;
}

void CUIServiceBase::ExecutePreEditActions(MemoryKind memoryKind, std::u16string_view layout,
                                           uint32_t viewId) {
    LogErrors(u"", u"CUIServiceBase::ExecutePreEditActions", [&] {
        const IXMLDOMNodePtr view = LoadXml(layout)->selectSingleNode(
            text::Format(u"//UILayoutDescription/ApplicationArea/GenericView[@viewId='%u']", viewId));
        if (!view) return;
        const IXMLDOMNodeListPtr tags = view->selectNodes(u"./*/@tag");
        while (const IXMLDOMNodePtr tag = tags->nextNode())
            ExecutePreEditAction(memoryKind, tag->text());
    });
}

void CUIServiceBase::ExecutePreEditActions(MemoryKind memoryKind, std::u16string_view listOfControls) {
    LogErrors(u"", u"CUIServiceBase::ExecutePreEditActions", [&] {
        const IXMLDOMNodeListPtr controls =
            LoadValidXml(listOfControls)->selectNodes(u"/ListOfControls/Control");
        while (const IXMLDOMNodePtr control = controls->nextNode())
            ExecutePreEditAction(memoryKind, CXMLUtilities::GetAttributeValue(control, u"", u"tag", false));
    });
}

void CUIServiceBase::ExecutePreEditAction(MemoryKind memoryKind, std::u16string_view tag) const {
    try {
        const int32_t id = CConversions::to_long(tag, 10);
        if (const auto* parameter = dynamic_cast<const CPrimitiveParameter*>(
                parameters_.GetMemory(memoryKind)->LookupParameter(id)))
            parameter->ExecutePreEditAction();
    } catch (const std::exception&) {
        // The tag of a method's button.
    }
}

bool CUIServiceBase::ExecutePostEditAction(MemoryKind memoryKind, int32_t parameterId) {
    const auto* const primitive = dynamic_cast<const CPrimitiveParameter*>(
        parameters_.GetMemory(memoryKind)->GetParameter(parameterId));
    return primitive && CPrimitiveParameter::ExecutePostEditAction(*primitive);
}

// The layout from a file

CUIService::CUIService(IParameters& parameters, ICommonServices& services, IOperations* operations,
                       IDTMNotification* notification, std::u16string_view layoutFile)
    : CUIServiceBase(parameters, services, operations) {
    auto builder = std::make_unique<CLayoutBuilder>();
    const CBaseException error =
        HoldErrors(u"CUIService::CUIService", [&] { builder->Initialize(layoutFile); });
    if (!error.IsSet()) {
        layoutBuilder_ = std::move(builder);
        return;
    }
    LogError(error.GetMessage(), error.GetDetail());
    if (notification) notification->SignalError(GetLanguageText(u"UISERVICE_NO_LAYOUT"));
}

std::u16string CUIService::GetLayoutDescription(const CUserInfo&, std::u16string_view uiProgId, MemoryKind) {
    const ValueScope scope(GetParameters());  // one thread at a time reads the file's document
    if (layoutBuilder_) return layoutBuilder_->GetLayout(uiProgId);
    LogError(u"Error in CUIService::GetLayoutDescription - there is no layout builder available");
    return u"<UILayoutDescription />";
}
