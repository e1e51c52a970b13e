#include "ui/controls/BoxControls.h"

#include <chrono>

#include "foundation/Conversions.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Dates.h"
#include "platform/text/Format.h"
#include "platform/window/Edit.h"

using window::AddressBox;
using window::DatePicker;

// ---- dates

namespace {

// A text that is none leaves today's date; a day that doesn't exist becomes 1900-01-01.
SYSTEMTIME ReadDate(std::u16string_view text) {
    SYSTEMTIME date = SystemClock().GetSystemTime();
    const std::vector<std::u16string> parts = CStringUtilities::Split(text, u"-");
    if (parts.size() < 3) return date;
    const uint32_t year = StringToULong(parts[0]);
    const uint32_t month = StringToULong(parts[1]);
    const uint32_t day = StringToULong(parts[2]);
    const bool isValid = year >= 100 && year <= 9999 &&
                         std::chrono::year_month_day(std::chrono::year(static_cast<int>(year)),
                                                     std::chrono::month(month), std::chrono::day(day))
                             .ok();
    date.wYear = static_cast<uint16_t>(isValid ? year : 1900);
    date.wMonth = static_cast<uint16_t>(isValid ? month : 1);
    date.wDay = static_cast<uint16_t>(isValid ? day : 1);
    return date;
}

std::u16string WriteDate(const SYSTEMTIME& date) {
    return text::Format(u"%04d-%02d-%02d", int32_t(date.wYear), int32_t(date.wMonth), int32_t(date.wDay));
}

// Four numbers with points between them; anything else is no address, which is 0.
uint32_t ReadAddress(std::u16string_view text) {
    const std::vector<std::u16string> parts = CStringUtilities::Split(text, u".");
    if (parts.size() != 4) return 0;
    uint32_t address = 0;
    try {
        for (const std::u16string& part : parts)
            address = address << 8 | CConversions::to_byte(part, 10);
    } catch (const std::exception&) {
        return 0;
    }
    return address;
}

std::u16string WriteAddress(uint32_t address) {
    return text::Format(u"%u.%u.%u.%u", address >> 24, address >> 16 & 0xFF, address >> 8 & 0xFF,
                        address & 0xFF);
}

}  // namespace

CFdtDatePickerControl::CFdtDatePickerControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtControlBase(element, view) {
    CreateRow({.windowClass = u"SysDateTimePick32", .size = element.GetSize(kUsualSize), .unitWidth = 0},
              element);
    EnableWindow(value_, !IsFixedReadOnly());
    known_ = GetShownDate();
}

std::u16string CFdtDatePickerControl::GetShownDate() const {
    return WriteDate(As<DatePicker>(value_)->GetDate());
}

void CFdtDatePickerControl::ApplyValue(const IXMLDOMNodePtr& element) {
    validator_ = CreateValidator(element, GetController().GetTextResource());
    const auto value = FindNodeValue(element, u"./@value");
    if (!value) return;
    const SYSTEMTIME date = ReadDate(*value);
    const bool isBeingChosen = IsEditable() && IsUnsent() && GetFocus() == HWND(value_);
    const bool stays = isBeingChosen || IsKept();
    known_ = WriteDate(date);
    if (!stays) As<DatePicker>(value_)->SetDate(date);
}

std::optional<std::u16string> CFdtDatePickerControl::FindInputError() {
    if (!validator_ || validator_->Validate(GetShownDate())) return std::nullopt;
    return validator_->GetErrorText();
}

void CFdtDatePickerControl::EndChoice() {
    if (!IsEditable()) As<DatePicker>(value_)->SetDate(ReadDate(known_));
    if (!IsUnsent()) return ForgetRefusal();
    UpdateState();
    if (!FindInputError()) Commit<CGenericSetEvent>(GetShownDate());
}

bool CFdtDatePickerControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    switch (message) {
        case OCM_NOTIFY:
            if (reinterpret_cast<const NMHDR*>(lParam)->code == DTN_CLOSEUP) EndChoice();
            return true;
        case WM_KEYUP:
            if (wParam == VK_RETURN) EndChoice();
            return true;
        case WM_KEYDOWN:
        case WM_CHAR:
            return !IsEditable();
        case WM_KILLFOCUS:
            EndChoice();
            return false;
        case WM_ERASEBKGND:
            Painter::From(wParam).Fill(GetClientRect(value_),
                                       GetSysColor(IsEditable() ? COLOR_WINDOW : COLOR_BTNFACE));
            return true;
        default:
            return false;
    }
}

// ---- addresses

CFdtIPAddressControl::CFdtIPAddressControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtControlBase(element, view) {
    CreateRow({.windowClass = u"SysIPAddress32", .unitWidth = 0}, element);
    for (const HWND field : GetChildren(value_)) {
        fields_.push_back(std::make_unique<Field>(*this));
        fields_.back()->SubclassWindow(field);
    }
    UpdateEnabledState();
}

void CFdtIPAddressControl::UpdateEnabledState() {
    EnableWindow(value_, IsEditable());
}

std::u16string CFdtIPAddressControl::GetShownAddress() const {
    return WriteAddress(As<AddressBox>(value_)->GetAddress());
}

void CFdtIPAddressControl::ApplyValue(const IXMLDOMNodePtr& element) {
    const uint32_t address = ReadAddress(SelectNodeValue(element, u"./@value"));
    const bool isBeingTyped = IsEditable() && IsUnsent() && IsChild(value_, GetFocus());
    const bool stays = isBeingTyped || IsKept();
    known_ = WriteAddress(address);
    if (!stays) As<AddressBox>(value_)->SetAddress(address);
}

void CFdtIPAddressControl::CommitAddress() {
    Commit<CTextDataSetEvent>(GetShownAddress());
}

bool CFdtIPAddressControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    const bool isLeft =
        message == WM_COMMAND && HIWORD(wParam) == EN_KILLFOCUS && !IsChild(value_, GetFocus());
    if (isLeft) IsUnsent() ? CommitAddress() : ForgetRefusal();
    return false;
}

bool CFdtIPAddressControl::Field::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    const auto held = control_.GetView().weak_from_this().lock();
    if (message == WM_KEYUP && wParam == VK_RETURN) control_.CommitAddress();
    return message == WM_PASTE || message == WM_KEYUP;
}
