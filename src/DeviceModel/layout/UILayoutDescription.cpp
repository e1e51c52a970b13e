// <UILayoutDescription>
//     <ApplicationArea>
//         <GenericView layoutManager="SingleColumnLayout" viewId="1">
//             <FdtCaptionControl controlId="1" label="Loop test"/>
//             <FdtComboBoxControl controlId="2" label="Level" tag="level" showInstanceDatasetIcon="0">
//                 <ChoiceCollection><Choice caption="4 mA" tag="0"/></ChoiceCollection>
//                 <OverwriteSize controlWidth="180"/>
//             </FdtComboBoxControl>
//         </GenericView>
//     </ApplicationArea>
// </UILayoutDescription>
//
// "autoSizeLables" is written as the controls read it.
#include "DeviceModel/layout/UILayoutDescription.h"

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

namespace {

// The one child of that name, new when there is none yet.
CXmlBuilder Child(const IXMLDOMNodePtr& parent, std::u16string_view name) {
    const IXMLDOMNodePtr child = parent->selectSingleNode(name);
    return child ? CXmlBuilder(child) : CXmlBuilder(parent).AddElement(name);
}

}  // namespace

void CSharedUITags::AddValidator(const IXMLDOMElementPtr& element, bool isFloatingPoint,
                                 std::u16string_view minimum, std::u16string_view maximum) {
    const CXmlBuilder validator = Child(element, u"Validator");
    validator.SetAttribute(u"type", isFloatingPoint ? u"numericRange_double" : u"numericRange");
    validator.SetAttribute(u"min", minimum);
    validator.SetAttribute(u"max", maximum);
}

void CSharedUITags::AddChoice(const IXMLDOMElementPtr& element, std::u16string_view caption,
                              std::u16string_view tag) {
    Child(element, u"ChoiceCollection").AddElement(u"Choice", {{u"caption", caption}, {u"tag", tag}});
}

void CSharedUITags::AddBitEnumerator(const IXMLDOMElementPtr& element, std::u16string_view label,
                                     uint32_t value, std::u16string_view tooltip,
                                     std::u16string_view status) {
    Child(element, u"BitEnumeratorList")
        .AddElement(u"BitEnumerator",
                    {{u"label", label}, {u"value", value}, {u"tooltip", tooltip}, {u"status", status}});
}

CUILayoutDescription::CUILayoutDescription(const IXMLDOMDocument2Ptr& document) : document_(document) {
    root_ = document_->selectSingleNode(u"//UILayoutDescription").As<IXMLDOMElement>();
    if (root_) return;
    root_ = document_->createElement(u"UILayoutDescription");
    document_->appendChild(root_);
}

void CUILayoutDescription::AddView(uint32_t viewId, LayoutManager manager, bool autoSizeLabels,
                                   uint32_t helpContextId) {
    IXMLDOMNodePtr area = document_->selectSingleNode(u"//ApplicationArea");
    if (!area) area = CXmlBuilder(root_).AddElement(u"ApplicationArea").GetElement();
    const CXmlBuilder view = CXmlBuilder(area).AddElement(
        u"GenericView",
        {{u"layoutManager", manager == LayoutManager::None ? u"DummyLayout" : u"SingleColumnLayout"}});
    if (autoSizeLabels) view.SetAttribute(u"autoSizeLables", true);
    if (helpContextId != 0) view.SetAttribute(u"helpContextId", helpContextId);
    view.SetAttribute(u"viewId", viewId);
    view_ = view.GetElement();
}

CXmlBuilder CUILayoutDescription::AddControl(std::u16string_view element,
                                             CXmlBuilder::Attributes attributes) {
    const CXmlBuilder control = CXmlBuilder(view_).AddElement(element, attributes);
    control_ = control.GetElement();
    return control;
}

void CUILayoutDescription::AddText(std::u16string_view element, uint32_t controlId, std::u16string_view tag,
                                   std::u16string_view label, int32_t stringLength,
                                   bool showInstanceDatasetIcon) {
    const CXmlBuilder control =
        AddControl(element, {{u"controlId", controlId}, {u"label", label}, {u"tag", tag}});
    if (stringLength > 0) control.SetAttribute(u"stringLength", stringLength);
    control.SetAttribute(u"showInstanceDatasetIcon", showInstanceDatasetIcon);
}

void CUILayoutDescription::AddTextControl(uint32_t controlId, std::u16string_view tag,
                                          std::u16string_view label, int32_t stringLength,
                                          bool showInstanceDatasetIcon) {
    AddText(u"FdtTextControl", controlId, tag, label, stringLength, showInstanceDatasetIcon);
}

void CUILayoutDescription::AddPackedAsciiControl(uint32_t controlId, std::u16string_view tag,
                                                 std::u16string_view label, int32_t stringLength,
                                                 bool showInstanceDatasetIcon) {
    AddText(u"FdtPackedAsciiControl", controlId, tag, label, stringLength, showInstanceDatasetIcon);
}

void CUILayoutDescription::AddComboBoxControl(uint32_t controlId, std::u16string_view tag,
                                              std::u16string_view label, bool showInstanceDatasetIcon) {
    AddText(u"FdtComboBoxControl", controlId, tag, label, 0, showInstanceDatasetIcon);
    CXmlBuilder(control_).AddElement(u"ChoiceCollection");
}

void CUILayoutDescription::AddBitEnumeratedControl(uint32_t controlId, std::u16string_view tag,
                                                   std::u16string_view label, bool showInstanceDatasetIcon) {
    AddText(u"FdtBitEnumeratedControl", controlId, tag, label, 0, showInstanceDatasetIcon);
    CXmlBuilder(control_).AddElement(u"BitEnumeratorList");
}

void CUILayoutDescription::AddButtonControl(uint32_t controlId, std::u16string_view tag,
                                            std::u16string_view label, uint32_t actionId) {
    AddControl(u"FdtButtonControl",
               {{u"controlId", controlId}, {u"label", label}, {u"tag", tag}, {u"actionId", actionId}});
}

void CUILayoutDescription::AddCaptionControl(uint32_t controlId, std::u16string_view label) {
    AddControl(u"FdtCaptionControl", {{u"controlId", controlId}, {u"label", label}});
}

void CUILayoutDescription::AddStaticTextControl(uint32_t controlId, std::u16string_view tag,
                                                std::u16string_view label) {
    const CXmlBuilder control =
        AddControl(u"FdtStaticTextControl", {{u"controlId", controlId}, {u"label", label}});
    if (!tag.empty()) control.SetAttribute(u"tag", tag);
}

// The control that was added last

void CUILayoutDescription::SetControlSize(int32_t width, int32_t height) {
    if (!control_) return;
    const CXmlBuilder size = CXmlBuilder(control_).AddElement(u"OverwriteSize");
    if (width > 0) size.SetAttribute(u"controlWidth", width);
    if (height > 0) size.SetAttribute(u"controlHeight", height);
}

void CUILayoutDescription::SetLabelLines(int32_t lines) {
    if (control_) CXmlBuilder(control_).AddElement(u"OverwriteLabelLines", {{u"labelLines", lines}});
}

void CUILayoutDescription::SetGroupType(int32_t type) {
    if (control_) CXmlBuilder(control_).SetAttribute(u"groupType", type);
}

bool CUILayoutDescription::AddChoice(std::u16string_view caption, std::u16string_view tag) {
    const std::u16string name = control_ ? control_->nodeName() : u"";
    if (name != u"FdtComboBoxControl" && name != u"FdtOptionControl") return false;
    CSharedUITags::AddChoice(control_, caption, tag);
    return true;
}

bool CUILayoutDescription::AddBitEnumerator(std::u16string_view label, uint32_t value,
                                            std::u16string_view tooltip) {
    if (!control_ || control_->nodeName() != u"FdtBitEnumeratedControl") return false;
    CSharedUITags::AddBitEnumerator(control_, label, value, tooltip, u"ok");
    return true;
}

// Controls for parameters

void CDeviceModelUILayoutDescription::AddNumericControl(uint32_t controlId, std::u16string_view tag,
                                                        std::u16string_view label) {
    AddText(u"FdtNumericControl", controlId, tag, label, 0, false);
}

void CDeviceModelUILayoutDescription::AddDatePickerControl(uint32_t controlId, std::u16string_view tag,
                                                           std::u16string_view label) {
    AddText(u"FdtDatePickerControl", controlId, tag, label, 0, false);
}

void AddParameterControlToLayout(std::u16string_view label, const CPrimitiveParameter& parameter,
                                 CDeviceModelUILayoutDescription& layout, uint32_t controlId) {
    constexpr int32_t kNoLimit = -1;
    const std::u16string tag = CConversions::to_string(parameter.GetId());
    const std::u16string shown =
        label.empty() ? GetLanguageText(parameter.GetLabel()) : std::u16string(label);
    switch (FamilyOf(parameter.GetDataType())) {
        case DataFamily::Integer:
        case DataFamily::Float:
            return layout.AddNumericControl(controlId, tag, shown);
        case DataFamily::Index:
        case DataFamily::Enumeration:
            return layout.AddComboBoxControl(controlId, tag, shown, false);
        case DataFamily::BitEnumeration:
            layout.AddBitEnumeratedControl(controlId, tag, shown, false);
            for (const CPossibleEnumValue& bit :
                 static_cast<const CBitEnumParameter&>(parameter).GetEntries())
                layout.AddBitEnumerator(GetLanguageText(bit.descriptionKey), bit.value,
                                        bit.helpKey.empty() ? u"" : GetLanguageText(bit.helpKey));
            return;
        case DataFamily::Text:
            if (parameter.GetDataType() == DataType::PackedAscii)
                layout.AddPackedAsciiControl(controlId, tag, shown, kNoLimit, false);
            if (parameter.GetDataType() == DataType::Ascii)
                layout.AddTextControl(controlId, tag, shown, kNoLimit, false);
            return;
        case DataFamily::Date:
            return layout.AddDatePickerControl(controlId, tag, shown);
        case DataFamily::Custom:
            return;
    }
}
