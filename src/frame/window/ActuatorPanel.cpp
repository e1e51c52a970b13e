/*
 * Builds a column of controls with which the user turns the simulated valve, sets its alarms and
 * disturbs the line, and shows how the valve stands. Two flows run through it: a timer reads the
 * actuator and writes what it finds into the texts and the bar, and a click is turned by its
 * control id into calls on the actuator or the channel. Open has to come first, since it creates
 * the controls that ShowValve writes to and starts the timer.
 */
#include "frame/window/ActuatorPanel.h"

#include <algorithm>
#include <cmath>

#include "platform/text/Format.h"
#include "platform/window/Window.h"

namespace {

constexpr int32_t kMargin = 14;
constexpr int32_t kInside = ActuatorPanel::kWidth - 2 * kMargin;
constexpr int32_t kRow = 24;
constexpr uint32_t kBetweenLooks = 200;     // milliseconds
constexpr uint32_t kPatienceOfLine = 1000;  // as long as a master tries it several times

// The ids carry an index: the alarm boxes have 10 to 13, the line buttons 20 to 23, and OnClick
// subtracts the first id to get back to it. More than ten alarms would run into the ids of the
// line.
enum Id : uint32_t { OpenValve = 1, StopValve, CloseValve, FirstAlarm = 10, FirstLine = 20 };

struct ValveButton {
    Id id;
    const char16_t* label;
    void (SimulatedActuator::*act)();
};
constexpr ValveButton kValveButtons[] = {
    {OpenValve, u"Open", &SimulatedActuator::Open},
    {StopValve, u"Stop", &SimulatedActuator::Stop},
    {CloseValve, u"Close", &SimulatedActuator::Close},
};

struct AlarmBox {
    Alarm alarm;
    const char16_t* label;
};
constexpr AlarmBox kAlarms[] = {
    {Alarm::MotorOverheated, u"Motor overheated"},
    {Alarm::ValveJammed, u"Valve jammed"},
    {Alarm::PhaseMissing, u"Supply phase missing"},
    {Alarm::BatteryLow, u"Battery low"},
};

// In the order of kLines, because SetLine gets the position of the clicked button as its choice.
enum LineState : uint32_t { Quick, RealSpeed, Silent, Broken };
constexpr const char16_t* kLines[] = {u"Quick", u"At real speed", u"Silent", u"Broken"};

}  // namespace

void ActuatorPanel::Open(HWND parent) {
    Create({u"", parent, {0, 0, kWidth, 0}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT});
    const auto add = [&](std::u16string_view windowClass, const Rect& place, uint32_t style, uint32_t id = 0,
                         std::u16string_view text = {}) {
        return CreateWindow({windowClass, *this, place, WS_CHILD | WS_VISIBLE | style, 0, id, text});
    };
    int32_t y = 10;
    AddHeading(u"Simulated actuator", y);
    position_ = add(u"STATIC", {kMargin, y += kRow, kInside, 18}, 0);
    bar_ = add(u"msctls_progress32", {kMargin, y += 20, kInside, 8}, PBS_SMOOTH);
    meter_ = add(u"STATIC", {kMargin, y += 16, kInside, 18}, 0);
    constexpr int32_t kGap = 6;
    // Of the 182 pixels inside, two gaps of 6 leave 170, so a button is 56 wide.
    constexpr int32_t kButtonWidth = (kInside - 2 * kGap) / 3;
    int32_t x = kMargin;
    y += 26;
    for (const ValveButton& button : kValveButtons) {
        add(u"BUTTON", {x, y, kButtonWidth, 26}, BS_PUSHBUTTON | WS_TABSTOP, button.id, button.label);
        x += kButtonWidth + kGap;
    }

    AddHeading(u"Alarms", y += 44);
    uint32_t id = FirstAlarm;
    for (const AlarmBox& box : kAlarms)
        add(u"BUTTON", {kMargin, y += kRow, kInside, 20}, BS_AUTOCHECKBOX | WS_TABSTOP, id++, box.label);

    AddHeading(u"Line to the actuator", y += 40);
    // WS_GROUP on the first button alone makes the four one group, in which choosing one clears
    // the others.
    id = FirstLine;
    for (const char16_t* const line : kLines)
        add(u"BUTTON", {kMargin, y += kRow, kInside, 20},
            BS_AUTORADIOBUTTON | (id == FirstLine ? WS_GROUP : 0), id, line),
            ++id;
    As<window::Button>(GetDlgItem(*this, FirstLine))->SetCheck(true);

    channel_->GiveUpAfter(kPatienceOfLine);
    // Fills the texts at once; the first tick comes only 200 milliseconds later.
    ShowValve();
    SetTimer(*this, 1, kBetweenLooks);
}

void ActuatorPanel::AddHeading(std::u16string_view text, int32_t y) {
    const HWND heading =
        CreateWindow({u"STATIC", *this, {kMargin, y, kInside, 18}, WS_CHILD | WS_VISIBLE, 0, 0, text});
    SetFont(heading, {.weight = 700});
}

bool ActuatorPanel::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    if (message == WM_TIMER) ShowValve();
    if (message == WM_COMMAND) OnClick(LOWORD(wParam));
    return message == WM_TIMER || message == WM_COMMAND;
}

void ActuatorPanel::ShowValve() {
    // The rounded value chooses the text too: 99.6 becomes 100 and reads as open, 0.4 reads as
    // closed.
    const auto percent = static_cast<int32_t>(std::lround(actuator_->GetPosition()));
    SetWindowText(position_, percent == 0     ? u"The valve is closed"
                             : percent == 100 ? u"The valve is open"
                                              : text::Format(u"The valve is %d % open", percent));
    As<window::ProgressBar>(bar_)->SetPosition(percent);
    SetWindowText(meter_, text::Format(u"Meter in the loop: %.2f mA", actuator_->ReadMeter()));
}

void ActuatorPanel::OnClick(uint32_t id) {
    const auto button = std::ranges::find(kValveButtons, id, &ValveButton::id);
    if (button != std::end(kValveButtons)) {
        ((*actuator_).*(button->act))();
    } else if (id >= FirstLine) {
        SetLine(id - FirstLine);
    } else {
        // An automatic check box has already changed when its click arrives, so this is the new
        // state. Id 12 leads to kAlarms[2], the missing phase.
        const bool isOn = As<window::Button>(GetDlgItem(*this, id))->IsChecked();
        actuator_->SetAlarm(kAlarms[id - FirstAlarm].alarm, isOn);
    }
}

void ActuatorPanel::SetLine(uint32_t choice) {
    // Each choice sets the actuator, the pace and the reaction anew, so nothing of the choice
    // before is left. Silence is the actuator's doing, the other two are the channel's.
    actuator_->Behave();
    if (choice == Silent) actuator_->Misbehave({.isSilent = true});
    channel_->KeepPace(choice == RealSpeed);
    channel_->React(choice == Broken ? Reaction::Refuse : Reaction::Answer);
    // Refusing is the channel's reaction from here on; connections that exist already are ended
    // separately.
    if (choice == Broken) channel_->EndConnections();
}
