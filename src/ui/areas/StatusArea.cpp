#include "ui/areas/StatusArea.h"

#include <array>
#include <map>

#include "ui/UIController.h"
#include "ui/XmlHelpers.h"
#include "ui/areas/ResourceIcons.h"

using window::ProgressBar;
using window::StatusBar;

namespace {

struct Shown {
    int32_t icon;
    const UiText& text;
};

// By the word for the DTM's state; every other one is "disconnected".
const std::map<std::u16string_view, Shown> kConnections = {
    {u"Online", {5, UiTexts::Connected}},           {u"GoingOnline", {4, UiTexts::Connecting}},
    {u"GoingOffline", {3, UiTexts::Disconnecting}}, {u"CommunicationSet", {38, UiTexts::StandBy}},
    {u"Aborted", {1, UiTexts::Disturbed}},
};
constexpr Shown kDisconnected = {2, UiTexts::Disconnected};

const std::map<std::u16string_view, const UiText*> kUserLevels = {
    {u"observer", &UiTexts::Observer},
    {u"operator", &UiTexts::Operator},
    {u"maintenance", &UiTexts::MaintenancePersonnel},
    {u"planningEngineer", &UiTexts::PlanningEngineer},
    {u"administrator", &UiTexts::Administrator},
    {u"oemService", &UiTexts::OemService},
};

constexpr uint32_t kStopBlinking = 65001;
constexpr uint32_t kBlinkEnd = 100;  // milliseconds
constexpr int32_t kBlinkIcons[] = {44, 16};

}  // namespace

void CStatusArea::Create(HWND parent) {
    CWindowImpl::Create({u"msctls_statusbar32", parent, {}, WS_CHILD | WS_VISIBLE, 0, 0xE801});
    As<StatusBar>(*this)->SetPanes({120, 24, 136, 24, 24, 24, 24, 140, 100, 0});
    progress_.Create({u"msctls_progress32", *this, {}, WS_CHILD | PBS_SMOOTH});
    PlaceProgress();
}

void CStatusArea::PlaceProgress() {
    MoveWindow(progress_, As<StatusBar>(*this)->GetPaneRect(Progress).Shrunk(2));
}

void CStatusArea::Set(Pane pane, int32_t icon, std::u16string_view text, std::u16string_view tip) {
    As<StatusBar>(*this)->SetPane(pane, text, icon == 0 ? Icon() : GetResourceIcon(icon), tip);
}

void CStatusArea::SetText(std::u16string_view text) {
    Set(Text, 0, text);
}

void CStatusArea::SetEditSource(EditSource source) {
    static constexpr std::array<Shown, 3> kSources = {
        {{6, UiTexts::DataSet}, {7, UiTexts::DataSetLocked}, {8, UiTexts::Device}}};
    const Shown& shown = kSources[static_cast<size_t>(source)];
    Set(Source, shown.icon, controller_.GetTextResource().GetUiText(shown.text));
}

void CStatusArea::SetModificationState(ControlState highest) {
    static const std::map<ControlState, Shown> kMarks = {
        {ControlState::NotAvailable, {IconId::NotAvailable, UiTexts::InsecureValue}},
        {ControlState::SemanticError, {IconId::SemanticError, UiTexts::InvalidModified}},
        {ControlState::Modified, {IconId::Modified, UiTexts::Modified}},
    };
    const auto mark = kMarks.find(highest);
    if (mark == kMarks.end()) return Set(Modification, 0, {});
    Set(Modification, mark->second.icon, {}, controller_.GetTextResource().GetUiText(mark->second.text));
}

void CStatusArea::SetHealth(DeviceHealth status) {
    static constexpr std::array<Shown, 6> kHealth = {{{42, UiTexts::DiagnosisDeactivated},
                                                      {12, UiTexts::Failure},
                                                      {13, UiTexts::FunctionalCheck},
                                                      {35, UiTexts::OffSpecification},
                                                      {11, UiTexts::MaintenanceRequired},
                                                      {36, UiTexts::DeviceOk}}};
    health_ = status;
    if (status == DeviceHealth::Unknown) return Set(Device, 0, {});
    const Shown& shown = kHealth[static_cast<size_t>(status)];
    Set(Device, shown.icon, {}, controller_.GetTextResource().GetUiText(shown.text));
}

bool CStatusArea::IsOverHealth() const {
    return health_ != DeviceHealth::Unknown &&
           As<StatusBar>(*this)->GetPaneRect(Device).Contains(ScreenToClient(*this, GetCursorPos()));
}

void CStatusArea::ShowProgress(bool show) {
    ShowWindow(progress_, show);
}

void CStatusArea::SetProgressRange(int32_t maximum) {
    As<ProgressBar>(progress_)->SetRange(0, maximum);
}

void CStatusArea::SetProgressPos(int32_t position) {
    As<ProgressBar>(progress_)->SetPosition(position);
}

void CStatusArea::OnDtmInfo(const IXMLDOMNodePtr& info) {
    const ITextResource& texts = controller_.GetTextResource();
    if (const std::u16string state = SelectNodeValue(info, u"//@state"); !state.empty()) {
        const auto known = kConnections.find(state);
        const Shown& shown = known == kConnections.end() ? kDisconnected : known->second;
        Set(Connection, shown.icon, texts.GetUiText(shown.text));
    }
    if (const std::u16string state = SelectNodeValue(info, u"//@dataSetState"); !state.empty())
        isDataSetModified_ = state == u"validModified" || state == u"invalidModified";
    if (const std::u16string value = SelectNodeValue(info, u"//@modifiedInDevice"); !value.empty())
        isDeviceModified_ = value == u"1";
    const bool differs = isDataSetModified_ || isDeviceModified_;
    Set(DataSetDiffers, differs ? 41 : 0, {}, differs ? texts.GetUiText(UiTexts::DataSetDiffers) : u"");
    if (const std::u16string level = SelectNodeValue(info, u"//@userLevel"); !level.empty()) {
        const auto known = kUserLevels.find(level);
        Set(UserRole, 0, known == kUserLevels.end() ? u"" : texts.GetUiText(*known->second));
    }
    if (const std::u16string value = SelectNodeValue(info, u"//@isCommunicating"); !value.empty())
        SetCommunicating(value == u"1");
}

// Each exchange with the device moves the icon on by a step.
void CStatusArea::SetCommunicating(bool isCommunicating) {
    if (!isCommunicating) return SetTimer(*this, kStopBlinking, kBlinkEnd);
    KillTimer(*this, kStopBlinking);
    isBlinking_ = !isBlinking_;
    Set(Communicating, kBlinkIcons[isBlinking_], {},
        controller_.GetTextResource().GetUiText(UiTexts::Communicating));
}

bool CStatusArea::ProcessWindowMessage(uint32_t message, WPARAM, LPARAM lParam, LRESULT&) {
    if (message == WM_SIZE) PlaceProgress();
    if (message == WM_SETCURSOR && IsOverHealth()) SetCursor(Cursor::Hand);
    if (message == OCM_NOTIFY && health_ != DeviceHealth::Unknown) {
        const NMHDR& notification = *reinterpret_cast<const NMHDR*>(lParam);
        CStatusAreaEvent event;
        if (notification.code == NM_CLICK &&
            static_cast<const window::PaneNotification&>(notification).pane == Device)
            controller_.FireEvent(event);
    }
    if (message != WM_TIMER) return false;
    KillTimer(*this, kStopBlinking);
    isBlinking_ = false;
    Set(Communicating, 0, {});
    return true;
}
