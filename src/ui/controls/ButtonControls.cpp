#include "ui/controls/ButtonControls.h"

#include <algorithm>

#include "foundation/Conversions.h"
#include "foundation/Paths.h"
#include "platform/text/Numbers.h"

using window::Button;

namespace {

constexpr int32_t kSpacing = 10;
constexpr int32_t kButtonHeight = 16;
constexpr Size kPushButton = {180, 24};

}  // namespace

bool CChoiceButton::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    if (message == OCM_CTLCOLORSTATIC) {
        ControlColors::From(wParam).text = GetSysColor(COLOR_WINDOWTEXT);
        return true;
    }
    if (message != OCM_COMMAND || HIWORD(wParam) != BN_CLICKED) return false;
    onClick_();
    return true;
}

// ---- groups

CButtonGroupControl::CButtonGroupControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtControlBase(element, view) {
    CreateLabel(element, GetLabelPlace(element));
    CreateStateIcon({view.GetLabelWidth(), 0});
}

Point CButtonGroupControl::GetFirstPlace() const {
    return {GetPlace(stateIcon_).Right() + kSpacing, 0};
}

void CButtonGroupControl::AddButton(const Rect& place, uint32_t style, std::u16string_view text) {
    const size_t index = buttons_.size();
    buttons_.push_back(std::make_unique<CChoiceButton>([this, index] { OnClick(index); }));
    buttons_.back()->Create({u"BUTTON", GetView(), place, WS_CHILD | WS_VISIBLE | style, 0, 0, text});
    AddWindow(*buttons_.back());
}

HWND CButtonGroupControl::GetInputWindow() const {
    const auto stop = std::ranges::find_if(
        buttons_, [](const auto& button) { return (GetStyle(*button) & WS_TABSTOP) != 0; });
    return stop == buttons_.end() ? HWND::None : HWND(**stop);
}

void CButtonGroupControl::UpdateEnabledState() {
    for (const auto& button : buttons_)
        EnableWindow(*button, IsEditable());
}

// ---- one of several

CFdtOptionControl::CFdtOptionControl(const LayoutElement& element, CGenericApplicationView& view)
    : CButtonGroupControl(element, view), choices_(ReadChoices(element.node)) {
    constexpr int32_t kWidth = 100;
    const bool isHorizontal = element.GetFlag(u"horizontal");
    const std::u16string perLine = element.GetAttribute(u"itemsEachLine");
    const uint32_t itemsEachLine = perLine.empty() ? 0 : CConversions::to_uint(perLine, 10);  // 0: all in one
    const Point first = GetFirstPlace();
    Point next = first;
    for (int32_t i = 0; i < choices_.GetCount(); ++i) {
        AddButton({next.x, next.y, kWidth, kButtonHeight},
                  BS_AUTORADIOBUTTON | (i == 0 ? WS_GROUP | WS_TABSTOP : 0), choices_.GetAt(i).caption);
        const bool isNewLine =
            itemsEachLine != 0 && i > 0 && static_cast<uint32_t>(i + 1) % itemsEachLine == 0;
        if (isHorizontal)
            next = isNewLine ? Point{first.x, next.y + kButtonHeight + kSpacing}
                             : Point{next.x + kWidth + kSpacing, next.y};
        else
            next = isNewLine ? Point{next.x + kWidth + kSpacing, first.y}
                             : Point{next.x, next.y + kButtonHeight + kSpacing};
    }
    known_ = choices_.GetCount() > 0 ? 0 : -1;
    Select(known_);
    UpdateEnabledState();
}

void CFdtOptionControl::Select(int32_t index) {
    const int32_t selected = choices_.SelectByTag(choices_.GetAt(index).tag);
    for (int32_t i = 0; i < choices_.GetCount(); ++i)
        As<Button>(GetButton(static_cast<size_t>(i)))->SetCheck(i == selected);
    if (selected < 0 && choices_.GetCount() > 0) ModifyStyle(GetButton(0), 0, WS_TABSTOP);
}

void CFdtOptionControl::ApplyValue(const IXMLDOMNodePtr& element) {
    const int32_t entered = IsKept() ? choices_.GetSelectedIndex() : -1;
    known_ = choices_.SelectByTag(SelectNodeValue(element, u"./@value", choices_.GetAt(0).tag));
    Select(entered < 0 ? known_ : entered);
}

void CFdtOptionControl::OnClick(size_t index) {
    const CChoice choice = choices_.GetAt(static_cast<int32_t>(index));
    if (choice.tag == choices_.GetSelected().tag) return;
    choices_.SelectByTag(choice.tag);
    Commit<COptionSetEvent>(choice.tag);
}

// ---- any of several

CFdtBitEnumeratedControl::CFdtBitEnumeratedControl(const LayoutElement& element,
                                                   CGenericApplicationView& view)
    : CButtonGroupControl(element, view) {
    const IXMLDOMNodeListPtr bits = element.node->selectNodes(u".//BitEnumerator");
    int32_t widest = 0;
    for (int32_t i = 0; i < bits->length(); ++i)
        widest = std::max(widest, MeasureText(SelectNodeValue(bits->item(i), u"./@label")).width);
    const Point first = GetFirstPlace();
    for (int32_t i = 0; i < bits->length(); ++i) {
        masks_.push_back(StringToULong(SelectNodeValue(bits->item(i), u"./@value")));
        AddButton({first.x, first.y + i * (kButtonHeight + kSpacing), widest + 25, kButtonHeight},
                  BS_AUTOCHECKBOX | WS_TABSTOP, SelectNodeValue(bits->item(i), u"./@label"));
        As<Button>(GetButton(masks_.size() - 1))->SetTip(SelectNodeValue(bits->item(i), u"./@tooltip"));
    }
    UpdateEnabledState();
}

void CFdtBitEnumeratedControl::ShowBits() {
    for (size_t i = 0; i < masks_.size(); ++i)
        As<Button>(GetButton(i))->SetCheck((bits_ & masks_[i]) == masks_[i]);
}

void CFdtBitEnumeratedControl::ApplyValue(const IXMLDOMNodePtr& element) {
    validator_ = CreateValidator(element, GetController().GetTextResource());
    const bool isKept = IsKept();
    const std::u16string value = SelectNodeValue(element, u"./@value");
    const auto number = text::ParseUInt32(value, 10);
    const bool isNumber = number.length > 0 && number.length == value.size() && !number.outOfRange;
    if (isNumber) known_ = number.value;
    if (!isKept) bits_ = known_;
    ShowBits();
}

std::optional<std::u16string> CFdtBitEnumeratedControl::FindInputError() {
    if (!validator_ || validator_->Validate(CConversions::to_string(bits_))) return std::nullopt;
    return validator_->GetErrorText();
}

void CFdtBitEnumeratedControl::OnClick(size_t index) {
    const bool isTicked = As<Button>(GetButton(index))->IsChecked();
    const uint32_t before = std::exchange(bits_, isTicked ? bits_ | masks_[index] : bits_ & ~masks_[index]);
    if (bits_ != before) Commit<CBitEnumSetEvent>(CConversions::to_string(bits_), !FindInputError());
    ShowBits();
}

// ---- buttons that run something

CFdtButtonControl::CFdtButtonControl(const LayoutElement& element, CGenericApplicationView& view, InRow)
    : CFdtControlBase(element, view), actionId_(element.GetNumber(u"actionId", -1)) {
    LetDataEnable();
}

CFdtButtonControl::CFdtButtonControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtButtonControl(element, view, InRow()) {
    CreateButton({0, 0, kPushButton.width, kPushButton.height}, element.label);
    UpdateEnabledState();
}

void CFdtButtonControl::CreateButton(const Rect& place, std::u16string_view text) {
    button_.Create({u"BUTTON", GetView(), place, WS_CHILD | WS_VISIBLE | WS_TABSTOP, 0, 0, text});
    AddWindow(button_);
}

void CFdtButtonControl::UpdateEnabledState() {
    EnableWindow(button_, IsEditable());
}

void CFdtButtonControl::ApplyValue(const IXMLDOMNodePtr& element) {
    if (const auto label = FindNodeValue(element, u"./@label")) SetWindowText(button_, *label);
}

bool CFdtButtonControl::ActionButton::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam,
                                                           LRESULT& result) {
    if (message != OCM_COMMAND || HIWORD(wParam) != BN_CLICKED)
        return CPushButton::ProcessWindowMessage(message, wParam, lParam, result);
    CActionEvent event{control_.actionId_, control_.GetTag()};
    control_.Fire(event);
    return true;
}

CFdtLabelButtonControl::CFdtLabelButtonControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtButtonControl(element, view, InRow()) {
    CreateLabel(element, GetLabelPlace(element));
    CreateButton({view.GetLabelWidth() + 26, 0, 200, kPushButton.height}, {});
    if (const std::u16string icon = element.GetAttribute(u"icon"); !icon.empty())
        As<Button>(GetButton())->SetImage(LoadIcon(MakeAbsolutePath(icon), {16, 16}));
    SetButtonText(element.GetAttribute(u"buttonText"));
    UpdateEnabledState();
}

void CFdtLabelButtonControl::SetButtonText(std::u16string_view text) {
    constexpr int32_t kStep = 100;
    Rect place = GetPlace(GetButton());
    while (10 * place.width < 13 * MeasureText(text).width)
        place.width += kStep;
    MoveWindow(GetButton(), place);
    SetWindowText(GetButton(), text);
}

void CFdtLabelButtonControl::ApplyValue(const IXMLDOMNodePtr& element) {
    if (const auto text = FindNodeValue(element, u"./@buttonText")) SetButtonText(*text);
}
