#include "DeviceModel/methods/BuiltInPages.h"

#include <algorithm>

#include "DeviceModel/layout/ParameterDescription.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Format.h"

namespace {

// Buttons of one group stand side by side.
constexpr int32_t kButtons = 1;
constexpr int32_t kButtonsBesideList = 2;

int32_t CountLines(std::u16string_view text) {
    return 1 + static_cast<int32_t>(std::ranges::count(text, u'\n'));
}

constexpr int32_t kMaxValueAge = 10;  // seconds

// How the control shows the value, but always to be changed: what is read-only elsewhere may be asked for
// here.
void DescribeValue(const CParameterBase& parameter, const CXmlBuilder& data, std::u16string_view label) {
    CParameterDescriptionBuilder builder(nullptr, kMaxValueAge);
    FillParameterControlData(parameter, builder, data.GetElement(), false);
    data.GetElement()->removeAttribute(u"enabled");
    data.SetAttribute(u"modified", false);
    data.SetAttribute(u"label", label);
}

// Commands take it from the main buffer.
bool Enter(CParameterBase& parameter, std::u16string_view text) {
    auto* const primitive = dynamic_cast<CPrimitiveParameter*>(&parameter);
    std::u16string unused;
    return primitive && primitive->ApplyEngineeringValue(text, unused);
}

}  // namespace

CBuiltInAcknowledge::CBuiltInAcknowledge(std::u16string_view captionKey, std::u16string_view prompt,
                                         CBuiltInEmbedVarBase values)
    : CMessagePage(captionKey, prompt, std::move(values)) {
    const std::u16string text = GetMessage();
    AddStaticText(600, std::max(100, 16 * CountLines(text)), text);
    AddOkButton(3, kButtons);
    AddCancelButton(4, kButtons);
    GetResponse().SetAttribute(u"clicked", u"ok");
}

CBuiltInPutMessage::CBuiltInPutMessage(std::u16string_view captionKey, std::u16string_view prompt,
                                       CBuiltInEmbedVarBase values)
    : CMessagePage(captionKey, prompt, std::move(values)) {
    AddStaticText(400, 100, GetMessage());
    AddOkButton(3, kButtons);
    GetResponse().SetAttribute(u"clicked", u"ok");
}

CBuiltInDisplayStatus::CBuiltInDisplayStatus(std::u16string_view captionKey, std::u16string_view text)
    : CBuiltInUIBase(captionKey) {
    AddStaticText(400, 100, text);
    AddOkButton(3, kButtons);
    GetResponse().SetAttribute(u"clicked", u"ok");
}

CBuiltInDelay::CBuiltInDelay(std::u16string_view captionKey, int32_t seconds, std::u16string_view prompt,
                             CBuiltInEmbedVarBase values)
    : CMessagePage(captionKey, prompt, std::move(values)), secondsLeft_(seconds) {
    const std::u16string text = ComposeText();
    AddStaticText(400, std::max(100, 20 * CountLines(text)), text);
    AddCancelButton(5, kButtons);
    GetResponse().SetAttribute(u"clicked", u"cancel");
    GetResponse().AddElement(u"Value");
}

std::u16string CBuiltInDelay::ComposeText() const {
    return GetMessage() + u"\n" +
           text::Format(GetLanguageText(u"METHOD_DELAY"), static_cast<uint32_t>(secondsLeft_));
}

std::u16string CBuiltInDelay::Tick() {
    --secondsLeft_;
    return ComposeText();
}

CBuiltInDisplayDynamics::CBuiltInDisplayDynamics(std::u16string_view captionKey, std::u16string_view prompt,
                                                 CBuiltInEmbedVarBase values)
    : CMessagePage(captionKey, prompt, std::move(values)) {
    const std::u16string text = GetMessage();
    AddStaticText(400, 20 * CountLines(text), text);
    AddOkButton(5, kButtons);
    GetResponse().SetAttribute(u"clicked", u"ok");
}

std::u16string CBuiltInDisplayDynamics::Tick() {
    return GetMessage(true);
}

CBuiltInSelectFromList::CBuiltInSelectFromList(std::u16string_view captionKey, std::u16string_view prompt,
                                               CBuiltInEmbedVarBase values, std::u16string_view options)
    : CMessagePage(captionKey, prompt, std::move(values)) {
    const std::u16string text = GetMessage();
    AddList(2, text, options);
    GetLayout().SetLabelLines(2 * CountLines(text));
    AddOkButton(3, kButtons);
    AddCancelButton(4, kButtons);
}

int32_t CBuiltInSelectFromList::GetSelection() const {
    return static_cast<int32_t>(CConversions::to_ulong(GetResponseValue(), 10));
}

CBuiltInSelectFromListAndDisplayDynamics::CBuiltInSelectFromListAndDisplayDynamics(
    std::u16string_view captionKey, std::u16string_view prompt, CBuiltInEmbedVarBase values,
    std::u16string_view options)
    : CBuiltInSelectFromList(captionKey, prompt, std::move(values)) {
    const std::u16string text = GetMessage();
    AddList(3, text, options);
    GetLayout().SetLabelLines(std::max(4, CountLines(text)));
    GetLayout().SetControlSize(180, 0);
    AddOkButton(4, kButtonsBesideList);
    AddCancelButton(5, kButtonsBesideList);
}

std::u16string CBuiltInSelectFromListAndDisplayDynamics::Tick() {
    return GetMessage(true);
}

void CBuiltInSelectFromListAndDisplayDynamics::ShowText(std::u16string_view text) {
    CBuiltInSelectFromList::ShowText(text);
    GetData().GetElement()->removeAttribute(u"value");  // the user's choice stays
}

CBuiltInGetDevVarValue::CBuiltInGetDevVarValue(std::u16string_view captionKey, std::u16string_view prompt,
                                               CBuiltInEmbedVarBase values, IVirtualMemory& memory,
                                               int32_t parameterId)
    : CMessagePage(captionKey, prompt, std::move(values)),
      parameter_(*memory.GetPrimitiveParameter(parameterId)) {
    const std::u16string text = GetMessage();
    const ValueScope scope(memory);
    AddParameterControlToLayout(text, parameter_, GetLayout(), 3);
    GetLayout().SetLabelLines(2 * CountLines(text));
    AddOkButton(4, kButtons);
    AddCancelButton(5, kButtons);
    DescribeValue(parameter_, GetData(), prompt);
    AddResponse(u"ok", CConversions::to_string(parameterId), parameter_.GetDisplayValue());
}

bool CBuiltInGetDevVarValue::TakeEntry() const {
    return Enter(parameter_, GetResponseValue());
}

CBuiltInGetLocalVarValue::CBuiltInGetLocalVarValue(std::u16string_view captionKey, std::u16string_view prompt,
                                                   CBuiltInEmbedVarBase values,
                                                   const ILocalVariableAccess& variables,
                                                   std::u16string_view name)
    : CMessagePage(captionKey, prompt, std::move(values)), variable_(variables.GetParameter(name)) {
    const std::u16string text = GetMessage();
    const std::u16string tag = CConversions::to_string(variable_ ? variable_->GetId() : 0);
    if (variable_ && variable_->GetValueWrapper()->IsNumeric())
        GetLayout().AddNumericControl(3, tag, text);
    else if (variable_)
        GetLayout().AddTextControl(3, tag, text, -1, false);
    GetLayout().SetLabelLines(2 * CountLines(text));
    AddOkButton(4, kButtons);
    AddCancelButton(5, kButtons);
    if (variable_) DescribeValue(*variable_, GetData(), text);
    AddResponse(u"ok", tag, variable_ ? variable_->GetDisplayValue() : u"");
}

bool CBuiltInGetLocalVarValue::TakeEntry() const {
    return variable_ && Enter(*variable_, GetResponseValue());
}
