#include "ui/controls/FdtControlBase.h"

#include <algorithm>
#include <array>

#include "foundation/AutoFlag.h"
#include "foundation/Conversions.h"
#include "ui/areas/ResourceIcons.h"

using window::Static;

namespace {

constexpr int32_t kLabelHeight = 32;
constexpr int32_t kIconSize = 16;
constexpr int32_t kGap = 10;

// By the number of the state.
constexpr std::array<int32_t, 6> kStateIcons = {IconId::Normal,          IconId::Refreshing,
                                                IconId::InstanceDataSet, IconId::NotAvailable,
                                                IconId::Modified,        IconId::SemanticError};

}  // namespace

CFdtControlBase::CFdtControlBase(const LayoutElement& element, CGenericApplicationView& view)
    : view_(view),
      controlId_(element.controlId),
      tag_(element.tag),
      hasIconTooltips_(element.hasIconTooltips),
      showsInstanceDatasetIcon_(element.showsInstanceDatasetIcon),
      isFixedReadOnly_(!element.isEnabled) {
    groupType = element.groupType;
    isNewRow = element.isNewRow;
    column = element.column;
}

// ---- windows

Rect CFdtControlBase::GetLabelPlace(const LayoutElement& element) const {
    const int32_t height =
        element.labelLines > 1 ? element.labelLines * MeasureText(u"(").height : kLabelHeight;
    return {0, 0, view_.GetLabelWidth(), height};
}

HWND CFdtControlBase::CreateLabel(const LayoutElement& element, const Rect& place) {
    label_.Create({u"STATIC", view_, place, WS_CHILD | WS_VISIBLE | SS_NOTIFY, 0, 0, element.label});
    AddWindow(label_);
    return label_;
}

HWND CFdtControlBase::CreateStateIcon(Point at) {
    stateIcon_.Create(
        {u"STATIC", view_, {at.x, at.y, kIconSize, kIconSize}, WS_CHILD | WS_VISIBLE | SS_ICON | SS_NOTIFY});
    AddWindow(stateIcon_);
    return stateIcon_;
}

void CFdtControlBase::CreateRow(const Row& row, const LayoutElement& element) {
    CreateLabel(element, GetLabelPlace(element));
    CreateStateIcon({view_.GetLabelWidth(), 0});
    const int32_t left = view_.GetLabelWidth() + kIconSize + kGap;
    value_.Create({row.windowClass,
                   view_,
                   {left, 0, row.size.width, row.size.height},
                   WS_CHILD | WS_VISIBLE | row.style,
                   row.exStyle});
    AddWindow(value_);
    if (row.unitWidth == 0) return;
    unit_.Create({u"STATIC",
                  view_,
                  {left + row.size.width + kGap, 0, row.unitWidth, kUsualSize.height},
                  WS_CHILD | WS_VISIBLE});
    AddWindow(unit_);
    SetUnit(element.unit);
}

void CFdtControlBase::SetUnit(std::u16string_view unit) {
    if (GetWindowText(unit_) == unit) return;
    SetWindowText(unit_, unit);
    Rect place = GetPlace(unit_);
    const int32_t needed = MeasureText(unit).width;
    if (needed > place.width) place.width = needed + kGap;
    MoveWindow(unit_, place);
}

Rect CFdtControlBase::GetBounds() const {
    Rect bounds;
    for (const HWND window : windows_)
        if (IsWindow(window)) bounds = bounds.UnitedWith(GetWindowRect(window));
    return bounds;
}

Size CFdtControlBase::GetSize() const {
    return GetBounds().GetSize();
}

Point CFdtControlBase::GetPosition() const {
    return windows_.empty() ? Point() : ScreenToClient(view_, GetBounds().TopLeft());
}

void CFdtControlBase::MoveTo(Point position) {
    const Point before = GetPosition();
    for (const HWND window : windows_)
        MoveWindow(window, GetPlace(window).MovedBy(position.x - before.x, position.y - before.y));
}

// ---- the value's state

// What the user has entered is known, whatever the device says.
bool CFdtControlBase::IsKnown() const {
    return isAvailable_ || stateIcon_ == HWND::None || isModified_ || IsUnsent();
}

bool CFdtControlBase::IsEditable() const {
    return IsSetting() && IsKnown() && GetController().IsEditable();
}

// What the user has entered stays wrong while nobody may edit, as without a connection. A value of the
// device's own that nobody could enter is marked, but holds up nobody.
bool CFdtControlBase::IsInvalid() {
    return (IsEditable() && state_ == ControlState::SemanticError && IsModified()) || IsKept();
}

void CFdtControlBase::SetControlData(const IXMLDOMNodePtr& element) {
    const CAutoFlag block(isBlocked_);
    isModified_ = SelectNodeValue(element, u"./@modified") == u"1";
    if (!isModified_) valueBeforeEdit_ = FindNodeValue(element, u"./@value");
    isRefreshing_ = SelectNodeValue(element, u"./@refreshing") == u"1";
    semanticError_ = FindNodeValue(element, GetErrorAttribute());
    if (const auto label = FindNodeValue(element, u"./@label")) SetWindowText(label_, *label);
    if (const auto unit = FindNodeValue(element, u"./@unit")) SetUnit(*unit);
    if (const auto tip = FindNodeValue(element, u"./@tooltip"))
        As<window::Window>(GetTipWindow())->SetTip(*tip);
    const std::u16string enabled = SelectNodeValue(element, u"./@enabled", u"1");
    isEnabled_ = CConversions::to_bool(enabled);
    // An awaited value may have changed since it was read, and an outdated setting is good enough meanwhile.
    const bool isAwaited = SelectNodeValue(element, u"./@awaited") == u"1" && !IsSetting();
    const bool hasValue =
        SelectNodeValue(element, u"./@available") != u"0" || SelectNodeValue(element, u"./@outdated") == u"1";
    isAvailable_ = hasValue && !isAwaited;
    const bool isVisible = CConversions::to_bool(SelectNodeValue(element, u"./@visible", u"1"));
    if (IsKnown()) ApplyValue(element);
    ShowWindows(isVisible);
    if (!IsUnsent()) refusal_.reset();
    UpdateEnabledState();
    UpdateState();
}

// Without a value there is only a text in its place, else an initial one would be taken for the device's.
void CFdtControlBase::ShowWindows(bool isVisible) {
    const bool isKnown = IsKnown();
    const auto isValue = [&](HWND window) {
        return window != label_ && window != stateIcon_ && window != unknown_;
    };
    if (!isKnown && unknown_ == HWND::None) {
        const auto value = std::ranges::find_if(windows_, isValue);
        const Point corner = value == windows_.end() ? Point() : GetPlace(*value).TopLeft();
        unknown_.Create({u"EDIT",
                         view_,
                         {corner.x, corner.y, kUsualSize.width, kUsualSize.height},
                         WS_CHILD | ES_READONLY,
                         WS_EX_CLIENTEDGE,
                         0,
                         GetController().GetTextResource().GetUiText(UiTexts::NotAvailable)});
        AddWindow(unknown_);
    }
    const HWND focused = GetFocus();
    const bool hasFocus = std::ranges::any_of(
        windows_, [&](HWND window) { return window == focused || IsChild(window, focused); });
    for (const HWND window : windows_)
        ShowWindow(window, isVisible && (isValue(window) ? isKnown : window != unknown_ || !isKnown));
    if (hasFocus && !IsWindowVisible(focused)) SetFocus(isKnown ? GetInputWindow() : HWND(unknown_));
}

void CFdtControlBase::UpdateState() {
    if (stateIcon_ == HWND::None) return;
    std::u16string tip;
    ControlState state = ControlState::Normal;
    const std::optional<std::u16string> inputError = FindInputError();
    if (!IsKnown()) {
        state = ControlState::NotAvailable;
    } else if (inputError || refusal_ || semanticError_) {
        state = ControlState::SemanticError;
        tip = inputError ? *inputError : refusal_ ? *refusal_ : *semanticError_;
    } else if (IsModified()) {
        state = ControlState::Modified;
    } else if (showsInstanceDatasetIcon_) {
        state = ControlState::InstanceDataSet;
    } else if (isRefreshing_) {
        state = ControlState::Refreshing;
    }
    const bool isEntry = IsModified() || IsKept();
    const bool isChanged = state_ != state || wasEntry_ != isEntry;
    state_ = state;
    wasEntry_ = isEntry;
    As<Static>(stateIcon_)->SetImage(GetResourceIcon(kStateIcons[static_cast<size_t>(state)]));
    if (state != ControlState::SemanticError && hasIconTooltips_) tip = GetStateText();
    As<Static>(stateIcon_)->SetTip(tip);
    if (isChanged) view_.OnControlStateChanged();
}

std::u16string CFdtControlBase::GetStateText() const {
    const ITextResource& texts = GetController().GetTextResource();
    switch (state_) {
        case ControlState::Refreshing:
            return texts.GetUiText(UiTexts::ValueRefreshing);
        case ControlState::InstanceDataSet:
            return texts.GetUiText(UiTexts::ValueOfDataSet);
        case ControlState::Modified:
            return texts.GetUiText(UiTexts::ValueModified);
        case ControlState::NotAvailable:
            return texts.GetUiText(UiTexts::ValueNotAvailable);
        default:
            return {};
    }
}
