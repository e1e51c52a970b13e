#include "DeviceModel/layout/MenuView.h"

#include <algorithm>

#include "DeviceModel/layout/MenuItem.h"
#include "DeviceModel/layout/ParameterDescription.h"
#include "DeviceModel/layout/UILayoutDescription.h"
#include "DeviceModel/methods/Method.h"
#include "DeviceModel/methods/Operations.h"
#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ImageParameter.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/StringParameter.h"
#include "foundation/DevicePictures.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"

namespace {

constexpr int32_t kNone = -1;  // no width, no help

CParameterBase& GetParameter(const IVirtualMemory& memory, int32_t id) {
    CParameterBase* const parameter = memory.GetParameter(id);
    if (!parameter) throw std::invalid_argument("A menu refers to a parameter that doesn't exist");
    return *parameter;
}

const CParameterBase& Resolve(const IVirtualMemory& memory, const MenuElement& element) {
    if (element.kind != MenuElement::Kind::IndexedParameter) return GetParameter(memory, element.id);
    const CParameterBase* const parameter = ResolveIndexedParameter(memory, element.id, element.indexPath);
    if (!parameter) throw std::invalid_argument("A menu refers to an element that doesn't exist");
    return *parameter;
}

std::u16string KeyInBraces(std::u16string_view key) {
    return u"{" + std::u16string(key) + u"}";
}

}  // namespace

MenuState GetMenuState(const IMenuItem& menu, const CParameterDescriptionBuilder& values) {
    MenuState state;
    bool isModified = false;
    bool hasSemanticError = false;
    bool isMissing = false;
    for (int32_t index = 0; index < menu.GetElementCount(); ++index) {
        const MenuElement& element = *menu.GetElement(index);
        const bool counts = element.kind == MenuElement::Kind::Parameter ||
                            element.kind == MenuElement::Kind::IndexedParameter;
        if (!counts || !element.visible || element.id == 0) continue;
        const ParameterState parameter =
            GetParameterState(&GetParameter(*values.GetParameterStore(), element.id), values);
        isModified |= parameter.isChanged;
        if (!parameter.isAvailable && !parameter.isChanged) {
            isMissing = true;
        } else if (parameter.hasSemanticError) {
            hasSemanticError = true;
            state.errorText = parameter.errorText;
        }
    }
    if (isModified)
        state.status = hasSemanticError ? DataStatus::ModifiedWithSemanticError : DataStatus::Modified;
    else if (isMissing)
        state.status = DataStatus::NotAvailable;
    else if (hasSemanticError)
        state.status = DataStatus::SemanticError;
    return state;
}

// Where the next control of a view goes. In a view of two columns each control says so.
class CMenuView::Column {
  public:
    Column(const CXmlBuilder& view, bool isOneOfTwo) : view_(view), isOneOfTwo_(isOneOfTwo) {}

    CXmlBuilder Add(std::u16string_view control, CXmlBuilder::Attributes attributes = {}) const {
        return view_.AddElement(control, attributes);
    }
    void Place(const CXmlBuilder& control) const {
        if (isOneOfTwo_) control.AddElement(u"Location", {{u"newRow", startsRow_}, {u"column", isRight_}});
    }

    void StartRow() {
        startsRow_ = true;
        isRight_ = false;
    }
    void GoRight() { isRight_ = true; }
    void GoOn() { startsRow_ = false; }

  private:
    const CXmlBuilder& view_;
    bool isOneOfTwo_;
    bool startsRow_ = true;
    bool isRight_ = false;
};

void CMenuView::AddTo(const CXmlBuilder& parent, const IMenuItem& menu) const {
    if (const auto* container = dynamic_cast<const CTabContainerMenuItem*>(&menu)) {
        if (container->GetTabs().empty()) return;
        const CXmlBuilder tabs = parent.AddElement(u"TabbedContainer", {{u"viewId", menu.GetId()}});
        for (const std::unique_ptr<IMenuItem>& tab : container->GetTabs())
            if (tab->IsVisible()) AddTo(tabs, *tab);
        return;
    }
    const bool hasTwoColumns = menu.GetTwoColumns();
    const CXmlBuilder view = parent.AddElement(
        u"GenericView", {{u"viewId", menu.GetId()},
                         {u"label", menu.GetLabel()},
                         {u"layoutManager", hasTwoColumns ? u"DoubleColumnLayout" : u"SingleColumnLayout"}});
    if (hasTwoColumns) view.SetAttribute(u"verticalDivider", menu.HasVerticalDivider());
    if (menu.GetHelpContextId() >= 0) view.SetAttribute(u"helpContextId", menu.GetHelpContextId());

    using enum MenuElement::Kind;
    Column column(view, hasTwoColumns);
    const int32_t count = menu.GetElementCount();
    for (int32_t index = 0; index < count; ++index) {
        const MenuElement& element = *menu.GetElement(index);
        if (!element.visible) continue;
        if (element.kind == ColumnBreak) {
            column.GoRight();
        } else if (element.kind == RowBreak) {
            column.StartRow();
        } else {
            AddElement(column, element);
            column.GoOn();
        }
    }
    // Otherwise there would be nothing to look at.
    if (count == 0 || (count == 1 && menu.GetElement(0)->kind == Caption)) AddDevicePicture(column);
}

void CMenuView::AddElement(const Column& column, const MenuElement& element) const {
    using enum MenuElement::Kind;
    switch (element.kind) {
        case Parameter:
        case IndexedParameter:
            return AddParameter(column, element, Resolve(memory_, element));
        case FloatBar:
            if (dynamic_cast<const CNumericParameter*>(&GetParameter(memory_, element.id)))
                column.Place(column.Add(u"FdtFloatBarControl",
                                        {{u"tag", element.id},
                                         {u"horizontalBar", element.horizontal},
                                         {u"showInstanceDatasetIcon", element.showInstanceDatasetIcon}}));
            return;
        case MethodButton:
            return AddMethodButton(column, element);
        case Caption:
            return column.Place(column.Add(u"FdtCaptionControl", {{u"label", element.text}}));
        case StaticText:
            return column.Place(column.Add(u"FdtStaticTextControl",
                                           {{u"label", element.text}, {u"staticText", element.text}}));
        case Image:
            return column.Place(
                column.Add(u"FdtImageControl", {{u"tag", u""}, {u"imagePath", element.text}}));
        case CustomDialog:
            column.Add(u"FdtCustomDialogControl", {{u"tag", element.id}});
            return;
        case ColumnBreak:
        case RowBreak:
        case HiddenParameter:
            return;
    }
}

void CMenuView::AddDevicePicture(const Column& column) const {
    if (!pictures_) return;
    column.Place(column.Add(u"FdtImageControl",
                            {{u"tag", u""}, {u"imagePath", pictures_->GetLargeDevicePicturePath(u"")}}));
}

void CMenuView::AddMethodButton(const Column& column, const MenuElement& element) const {
    const IMethod* const method = operations_ ? operations_->GetMethodByName(element.text) : nullptr;
    if (!method || !method->IsVisible()) return;
    const bool hasLabel = method->HasIcon() || method->HasButtonText();
    const CXmlBuilder button =
        column.Add(hasLabel ? u"FdtLabelButtonControl" : u"FdtButtonControl", {{u"tag", element.text}});
    if (method->HasIcon()) button.SetAttribute(u"icon", MakeAbsolutePath(GetLanguageText(method->GetIcon())));
    if (method->HasButtonText()) button.SetAttribute(u"buttonText", GetLanguageText(method->GetButtonText()));
    button.SetAttribute(u"actionId", method->GetId());
    column.Place(button);
}

void CMenuView::AddParameter(const Column& column, const MenuElement& element,
                             const CParameterBase& parameter) const {
    if (const auto* image = dynamic_cast<const CImageParameter*>(&parameter))
        column.Place(column.Add(u"FdtImageControl",
                                {{u"tag", image->GetId()},
                                 {u"imagePath", MakeAbsolutePath(GetLanguageText(image->GetImagePath()))}}));
    const auto* const primitive = dynamic_cast<const CPrimitiveParameter*>(&parameter);
    if (primitive && primitive->IsVisible()) AddPrimitive(column, element, *primitive);
}

namespace {

// The order in which the attributes of the kinds of controls stand.

void AddHelp(const CXmlBuilder& control, const MenuElement& element) {
    if (element.helpContextId != kNone) control.SetAttribute(u"helpContextID", element.helpContextId);
}

void AddNumber(const CXmlBuilder& control, const MenuElement& element, const CNumericParameter& number) {
    if (element.readOnly) control.SetAttribute(u"enabled", false);
    AddHelp(control, element);
    control.SetAttribute(u"showInstanceDatasetIcon", element.showInstanceDatasetIcon);
    const std::u16string& format = number.GetNumericOptions().GetEditFormat();
    if (!format.empty()) control.SetAttribute(u"editFormat", format);
}

void AddOptions(const CXmlBuilder& control, const MenuElement& element, const CEnumParameter& choice) {
    AddHelp(control, element);
    control.SetAttribute(u"enabled", !element.readOnly);
    control.SetAttribute(u"showInstanceDatasetIcon", element.showInstanceDatasetIcon);
    control.SetAttribute(u"horizontal", choice.IsHorizontal());
    control.SetAttribute(u"itemsEachLine", static_cast<uint32_t>(choice.GetOptionsPerLine()));
    for (const CPossibleEnumValue& entry : choice.GetEntries())
        CSharedUITags::AddChoice(control.GetElement(), GetLanguageText(entry.descriptionKey),
                                 CXmlBuilder::Value(entry.value).Text());
}

void AddBits(const CXmlBuilder& control, const MenuElement& element, const CBitEnumParameter& bits) {
    AddHelp(control, element);
    if (element.readOnly) control.SetAttribute(u"enabled", false);
    control.SetAttribute(u"showInstanceDatasetIcon", element.showInstanceDatasetIcon);
    const CXmlBuilder list = control.AddElement(u"BitEnumeratorList");
    for (const CPossibleEnumValue& bit : bits.GetEntries()) {
        if (element.bitMask != 0 && bit.value != static_cast<uint32_t>(element.bitMask)) continue;
        const CXmlBuilder enumerator = list.AddElement(
            u"BitEnumerator", {{u"label", KeyInBraces(bit.descriptionKey)}, {u"value", bit.value}});
        if (!bit.helpKey.empty()) enumerator.SetAttribute(u"tooltip", KeyInBraces(bit.helpKey));
        enumerator.SetAttribute(u"status", u"ok");
    }
}

void AddOther(const CXmlBuilder& control, const MenuElement& element, const CPrimitiveParameter& parameter) {
    if (element.controlWidth != kNone)
        control.AddElement(u"OverwriteSize", {{u"controlWidth", element.controlWidth}});
    AddHelp(control, element);
    const auto* const text = dynamic_cast<const CStringParameter*>(&parameter);
    if (element.autoSize && text) {
        control.SetAttribute(u"autoSize", true);
        control.SetAttribute(u"stringLength", text->GetLength());
    }
    if (element.readOnly) control.SetAttribute(u"enabled", false);
    control.SetAttribute(u"showInstanceDatasetIcon", element.showInstanceDatasetIcon);
}

std::u16string_view GetBitControl(const CBitEnumParameter& bits) {
    switch (bits.GetDisplayStyle()) {
        case 1:
            return u"FdtLEDControl";
        case 2:
            return u"FdtLEDControl2";
        default:
            return u"FdtBitEnumeratedControl";
    }
}

std::u16string_view GetTextControl(const CPrimitiveParameter& parameter) {
    return parameter.GetDataType() == DataType::PackedAscii ? u"FdtPackedAsciiControl" : u"FdtTextControl";
}

}  // namespace

void CMenuView::AddPrimitive(const Column& column, const MenuElement& element,
                             const CPrimitiveParameter& parameter) const {
    constexpr int32_t kOptionButtons = 2;  // display styles of an enumeration
    constexpr int32_t kPlainText = 3;
    const auto add = [&](std::u16string_view control) {
        return column.Add(control, {{u"tag", parameter.GetId()}});
    };
    const auto finish = [&](const CXmlBuilder& control) {
        if (parameter.IsConfidential()) control.SetAttribute(u"isPassword", true);
        column.Place(control);
    };
    const auto addOther = [&](std::u16string_view name) {
        const CXmlBuilder control = add(name);
        AddOther(control, element, parameter);
        finish(control);
    };
    switch (FamilyOf(parameter.GetDataType())) {
        case DataFamily::Integer:
        case DataFamily::Float: {
            const CXmlBuilder control = add(u"FdtNumericControl");
            AddNumber(control, element, static_cast<const CNumericParameter&>(parameter));
            return finish(control);
        }
        case DataFamily::Enumeration: {
            const auto& choice = static_cast<const CEnumParameter&>(parameter);
            if (choice.GetDisplayStyle() == kOptionButtons) {
                const CXmlBuilder control = add(u"FdtOptionControl");
                AddOptions(control, element, choice);
                return finish(control);
            }
            const bool isShownOnly = parameter.GetHandling() == Handling::Read || element.readOnly ||
                                     choice.GetDisplayStyle() == kPlainText;
            return addOther(isShownOnly ? u"FdtEnumTextControl" : u"FdtCustomComboBoxControl");
        }
        case DataFamily::BitEnumeration: {
            const auto& bits = static_cast<const CBitEnumParameter&>(parameter);
            const CXmlBuilder control =
                element.bitMask == 0
                    ? add(GetBitControl(bits))
                    : column.Add(u"FdtBitControl", {{u"bitMask", static_cast<uint32_t>(element.bitMask)},
                                                    {u"tag", parameter.GetId()}});
            AddBits(control, element, bits);
            return finish(control);
        }
        case DataFamily::Index:
            return addOther(u"FdtCustomComboBoxControl");
        case DataFamily::Text:
            return addOther(GetTextControl(parameter));
        case DataFamily::Date:
            return addOther(u"FdtDatePickerControl");
        case DataFamily::Custom:
            return;
    }
}
