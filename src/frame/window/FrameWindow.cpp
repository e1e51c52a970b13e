#include "frame/window/FrameWindow.h"

#include <algorithm>

#include "frame/ControlWindow.h"
#include "frame/window/PrintedPage.h"
#include "frame/window/UserMessage.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/window/Lists.h"

using window::TabControl;
using window::TreeView;

namespace {

constexpr Rect kPlace = {40, 40, 1160, 740};
constexpr Size kLeast = {820, 400};  // in less, parts are cut off
constexpr int32_t kMargin = 8;
constexpr int32_t kMenuHeight = 26;
constexpr int32_t kReportsHeight = 74;
constexpr uint32_t kLineTimer = 1;
constexpr uint32_t kPatience = 2000;  // milliseconds
constexpr size_t kMostReports = 100;
constexpr size_t kMostStored = 8;  // in the menu

enum Command : uint32_t {
    ActuatorMenu = 1,
    DataSetMenu,
    ConnectLine,
    DisconnectLine,
    UploadDataSet,
    DownloadDataSet,
    CancelTransfer,
    SaveDataSet,
    PrintDataSet,
    FirstStored = 100,
    FirstFunction = 1000,
};

constexpr char16_t kOfflinePurpose[] = u"fdtOfflineParameterize";
constexpr char16_t kOnlinePurpose[] = u"fdtOnlineParameterize";

struct PurposeLabel {
    std::u16string_view purpose;
    const char16_t* label;
};
constexpr PurposeLabel kPurposes[] = {
    {kOnlinePurpose, u"Online settings"},
    {kOfflinePurpose, u"Offline settings"},
};

constexpr int32_t kYesNoCancel = 5;
constexpr int32_t kAnswerCancel = 5, kAnswerNo = 7;

std::u16string ToUserPath(std::u16string_view path) {
    return text::FromUtf8(files::ToNative(path));
}

std::u16string GetTime() {
    const SYSTEMTIME now = SystemClock().GetLocalTime();
    return text::Format(u"%02d:%02d", int32_t{now.wHour}, int32_t{now.wMinute});
}

}  // namespace

FrameWindow::FrameWindow(Project project, std::u16string_view schemaFolder,
                         const std::shared_ptr<SimulatedActuator>& actuator,
                         const com_ptr<SimulatedChannel>& channel)
    : project_(std::move(project)),
      schemaFolder_(schemaFolder),
      channel_(channel),
      panel_(actuator, channel) {
    CreateWindows();
    const std::vector<Project::StoredDataSet> stored = project_.ListDataSets();
    Post([this, path = stored.empty() ? std::u16string() : stored.front().path] { Start(path); });
}

FrameWindow::~FrameWindow() {
    LetGo();
}

// ---- the loop

void FrameWindow::Run() {
    while (Work()) {
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);
        DtmSite::Dispatch();
    }
}

bool FrameWindow::Work() {
    while (!jobs_.empty() && HWND(*this) != HWND::None) {
        const Job job = std::move(jobs_.front());
        jobs_.pop_front();
        job();
    }
    if (site_) site_->events.clear();
    return HWND(*this) != HWND::None;
}

// ---- the window

void FrameWindow::CreateWindows() {
    Create({u"", HWND::None, kPlace, WS_OVERLAPPEDWINDOW, WS_EX_CONTROLPARENT, 0, project_.GetSystemTag()});
    const auto add = [&](std::u16string_view windowClass, uint32_t style, uint32_t id = 0,
                         std::u16string_view text = {}) {
        return CreateWindow(
            {windowClass, *this, {}, WS_CHILD | WS_VISIBLE | style, WS_EX_CONTROLPARENT, id, text});
    };
    actuatorMenu_ = add(u"BUTTON", WS_TABSTOP, ActuatorMenu, u"Actuator ▾");
    dataSetMenu_ = add(u"BUTTON", WS_TABSTOP, DataSetMenu, u"Data set ▾");
    As<window::Window>(actuatorMenu_)->SetTip(u"Alt+A");
    As<window::Window>(dataSetMenu_)->SetTip(u"Alt+D");
    tabs_ = add(u"SysTabControl32", WS_TABSTOP);
    documents_ = add(u"", 0);
    hint_ = CreateWindow(
        {u"STATIC", documents_, {}, WS_CHILD, 0, 0, u"The menu \"Actuator\" opens the actuator's settings."});
    state_ = add(u"STATIC", SS_CENTERIMAGE | SS_ENDELLIPSIS);
    progressTitle_ = add(u"STATIC", SS_CENTERIMAGE | SS_RIGHT | SS_ENDELLIPSIS);
    progress_ = add(u"msctls_progress32", PBS_SMOOTH);
    cancel_ = add(u"BUTTON", WS_TABSTOP, CancelTransfer, u"Cancel");
    reports_ = add(u"SysTreeView32", WS_TABSTOP);
    panelLine_ = add(u"STATIC", SS_ETCHEDVERT);
    stateLine_ = add(u"STATIC", SS_ETCHEDVERT);
    panel_.Open(*this);
    keys_ = std::make_unique<MessageHook>([this](MSG& message) { HandleKey(message); });
    ShowProgress({}, -1);
    ShowState();
    PlaceWindows();
    ShowWindow(*this, true);
}

void FrameWindow::PlaceWindows() {
    const Rect all = GetClientRect(*this);
    const Size client = {std::max(all.width, kLeast.width), std::max(all.height, kLeast.height)};
    const int32_t right = client.width - ActuatorPanel::kWidth;
    MoveWindow(actuatorMenu_, {kMargin, 4, 90, kMenuHeight});
    MoveWindow(dataSetMenu_, {kMargin + 94, 4, 90, kMenuHeight});
    MoveWindow(panelLine_, {right, 0, 1, client.height});
    MoveWindow(panel_, {right, 0, ActuatorPanel::kWidth, client.height});

    const int32_t reports = client.height - kReportsHeight;
    MoveWindow(reports_, {0, reports, right, kReportsHeight});
    const int32_t row = reports - 30;
    MoveWindow(stateLine_, {0, row, right, 1});
    MoveWindow(state_, {kMargin, row + 2, right - 560, kMenuHeight});
    MoveWindow(progressTitle_, {right - 550, row + 2, 250, kMenuHeight});
    MoveWindow(progress_, {right - 290, row + 10, 190, 10});
    MoveWindow(cancel_, {right - 90, row + 2, 82, kMenuHeight});

    const int32_t tabs = kMenuHeight + 10;
    MoveWindow(tabs_, {0, tabs, right, TabControl::kRowHeight});
    const int32_t top = tabs + TabControl::kRowHeight;
    MoveWindow(documents_, {0, top, right, row - top});
    const Rect inside = GetClientRect(documents_);
    for (const HWND document : GetChildren(documents_))
        MoveWindow(document, document == hint_ ? Rect{24, 24, inside.width - 48, 20} : inside);
}

bool FrameWindow::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    switch (message) {
        case WM_SIZE:
            PlaceWindows();
            return true;
        case WM_CLOSE:
            Post([this] {
                if (Release()) Destroy();
            });
            return true;
        case WM_COMMAND:
            Post([this, id = LOWORD(wParam)] { Choose(id); });
            return true;
        case WM_NOTIFY:
            if (reinterpret_cast<const NMHDR*>(lParam)->code == TCN_SELCHANGE) ShowDocuments();
            return true;
        case WM_TIMER:  // the DTM waits for an actuator that doesn't answer
            channel_->EndConnections();
            return true;
        default:
            return false;
    }
}

void FrameWindow::ShowState() {
    const bool isRunning = site_ && site_->GetDtm();
    std::u16string text = !isRunning ? u"Starting" : isOnline_ ? u"Connected" : u"Not connected";
    if (isRunning && !IsSaved()) text += u"  ·  Data set not saved";
    SetWindowText(state_, text);
}

// The tabs follow the controls that are there.
void FrameWindow::ShowDocuments() {
    const std::vector<DtmSite::OpenedControl>& controls = site_->GetControls();
    const auto tabs = As<TabControl>(tabs_);
    const size_t before = tabs->GetLabels().size();
    std::vector<std::u16string> labels;
    for (const DtmSite::OpenedControl& control : controls)
        labels.push_back(project_.GetSystemTag() + u"  " + labels_[control.functionId]);
    tabs->SetLabels(labels);
    if (labels.size() > before) tabs->SetCurSel(static_cast<int32_t>(labels.size()) - 1);
    for (size_t i = 0; i < controls.size(); ++i)
        ShowWindow(controls[i].GetWindow(), static_cast<int32_t>(i) == tabs->GetCurSel());
    ShowWindow(tabs_, !controls.empty());
    ShowWindow(hint_, controls.empty());
}

void FrameWindow::ShowProgress(std::u16string_view title, int32_t percent) {
    const bool isShown = percent >= 0 || !transfer_.name.empty();
    if (percent >= 0) {
        SetWindowText(progressTitle_, title.empty() ? transfer_.name : title);
        As<window::ProgressBar>(progress_)->SetPosition(percent);
    }
    for (const HWND part : {progressTitle_, progress_})
        ShowWindow(part, isShown);
    ShowWindow(cancel_, !transfer_.name.empty());
}

void FrameWindow::Report(std::u16string_view text) {
    std::u16string line = GetTime() + u"  " + std::u16string(text);
    std::ranges::replace(line, u'\n', u' ');
    reported_.push_front(std::move(line));
    if (reported_.size() > kMostReports) reported_.pop_back();
    const auto list = As<TreeView>(reports_);
    list->DeleteAllItems();
    for (const std::u16string& one : reported_)
        list->InsertItem(one, window::HTREEITEM::None);
}

// ---- keys and menus

void FrameWindow::HandleKey(MSG& message) {
    if (message.message != WM_KEYDOWN) return;
    const bool isInDocument = IsChild(documents_, message.window);
    const bool isControl = IsKeyPressed(VK_CONTROL);
    const auto choose = [&](uint32_t id) {
        Post([this, id] { Choose(id); });
        message.message = 0;
    };
    if (IsKeyPressed(VK_MENU) && message.wParam == 'A') {
        choose(ActuatorMenu);
    } else if (IsKeyPressed(VK_MENU) && message.wParam == 'D') {
        choose(DataSetMenu);
    } else if (isControl && message.wParam == 'S') {
        choose(SaveDataSet);
    } else if (isControl && message.wParam == 'P') {
        choose(PrintDataSet);
    } else if (isControl && message.wParam == VK_TAB) {
        ShowNextDocument(IsKeyPressed(VK_SHIFT));
        message.message = 0;
    } else if (message.wParam == VK_F6) {
        MoveFocus();
        message.message = 0;
    } else if (!isInDocument && IsDialogMessage(*this, message)) {
        message.message = 0;
    }
}

// Tab goes round inside a user interface. This leads out of it, to the menus and the simulated actuator, and
// back to where it was.
void FrameWindow::MoveFocus() {
    const HWND focused = GetFocus();
    if (IsChild(documents_, focused)) {
        lastInDocument_ = focused;
        SetFocus(actuatorMenu_);
    } else if (!IsChild(panel_, focused)) {
        SetFocus(GetNextDlgTabItem(panel_, HWND::None, false));
    } else if (IsWindowVisible(lastInDocument_)) {
        SetFocus(lastInDocument_);
    } else {
        FocusDocument();
    }
}

void FrameWindow::FocusDocument() {
    const bool isThere = site_ && !site_->GetControls().empty();
    SetFocus(isThere ? GetNextDlgTabItem(documents_, HWND::None, false) : actuatorMenu_);
}

void FrameWindow::ShowNextDocument(bool backwards) {
    const auto tabs = As<TabControl>(tabs_);
    const auto count = static_cast<int32_t>(tabs->GetLabels().size());
    if (count < 2) return;
    tabs->Pick((tabs->GetCurSel() + (backwards ? count - 1 : 1)) % count);
    FocusDocument();
}

void FrameWindow::OpenMenu(HWND button, const std::vector<MenuItem>& items) {
    TrackPopupMenu(*this, items, ClientToScreen(button, {0, GetPlace(button).height}));
}

std::vector<MenuItem> FrameWindow::GetActuatorMenu() {
    std::vector<MenuItem> items;
    for (const DtmFunction& function : site_->GetFunctions())
        items.push_back({FirstFunction + static_cast<uint32_t>(function.id), GetLabel(function),
                         function.isUsable || FindDocument(function.id) >= 0});
    items.push_back({});
    items.push_back({ConnectLine, u"Connect", !isOnline_});
    items.push_back({DisconnectLine, u"Disconnect", hasLine_});
    return items;
}

std::vector<MenuItem> FrameWindow::GetDataSetMenu() {
    const bool canTransfer = hasLine_ && transfer_.name.empty();
    std::vector<MenuItem> items = {
        {UploadDataSet, u"Upload from the actuator", canTransfer},
        {DownloadDataSet, u"Download to the actuator", canTransfer},
        {},
        {SaveDataSet, u"Save\tCtrl+S"},
        {PrintDataSet, u"Print\tCtrl+P"},
    };
    storedDataSets_ = project_.ListDataSets();
    if (storedDataSets_.size() > kMostStored) storedDataSets_.resize(kMostStored);
    if (!storedDataSets_.empty()) items.push_back({});
    for (uint32_t i = 0; i < storedDataSets_.size(); ++i)
        items.push_back({FirstStored + i, u"Open the one saved " + storedDataSets_[i].time});
    return items;
}

void FrameWindow::Choose(uint32_t id) {
    if (!site_->GetDtm()) return;
    switch (id) {
        case CancelTransfer:
            return Cancel();
        case ActuatorMenu:
            return OpenMenu(actuatorMenu_, GetActuatorMenu());
        case DataSetMenu:
            return OpenMenu(dataSetMenu_, GetDataSetMenu());
        case ConnectLine:
            return Connect();
        case DisconnectLine:
            return Disconnect();
        case UploadDataSet:
            return Transfer(&IDtmOnlineParameter::UploadRequest, u"Upload");
        case DownloadDataSet:
            return Transfer(&IDtmOnlineParameter::DownloadRequest, u"Download");
        case SaveDataSet:
            Save();
            return;
        case PrintDataSet:
            return Print(FindFunction(kOfflinePurpose));
        default:
            if (id >= FirstFunction) return OpenFunction(static_cast<int32_t>(id - FirstFunction));
            if (id >= FirstStored && id - FirstStored < storedDataSets_.size()) {
                const std::u16string path = storedDataSets_[id - FirstStored].path;
                if (Release()) Start(path);
            }
    }
}

// ---- the DTM's life

void FrameWindow::Start(const std::u16string& dataSetPath) {
    const bool isStarted = StartDtm(dataSetPath);
    if (!isStarted && !dataSetPath.empty()) {
        Report(u"This data set can't be read, so a new one was begun: " + ToUserPath(dataSetPath));
        return Start({});
    }
    if (!isStarted) return Report(u"The DTM could not be started. Its log tells why.");
    Report(dataSetPath.empty() ? u"New data set" : u"Opened: " + ToUserPath(dataSetPath));
    for (const DtmFunction& function : site_->GetFunctions())
        labels_[function.id] = GetLabel(function);
    Connect();
    OpenFunction(FindFunction(kOnlinePurpose));
}

bool FrameWindow::StartDtm(const std::u16string& dataSetPath) {
    site_ = MakeObject<DtmSite>(project_.GetSystemTag(), schemaFolder_);
    site_->controlParent = documents_;
    site_->onEvent = [this](const DtmEvent& event) { Hear(event); };
    site_->onControls = [this] { ShowDocuments(); };
    site_->onCloseRequest = [this](const std::u16string& invokeId) {
        Post([this, invokeId] { site_->CloseControl(invokeId); });
    };
    site_->onUserDialog = [this](std::u16string_view message) {
        return GetButtonName(AskUser(*this, ReadUserMessage(message)));
    };
    savedDataSet_.clear();
    if (!dataSetPath.empty()) savedDataSet_ = files::ReadFile(dataSetPath).bytes;
    return dataSetPath.empty() ? site_->StartNew() : site_->StartStored(savedDataSet_);
}

bool FrameWindow::Release() {
    if (!site_->GetDtm()) return true;
    while (!site_->GetControls().empty()) {
        const std::u16string invokeId = site_->GetControls().back().invokeId;
        As<TabControl>(tabs_)->SetCurSel(static_cast<int32_t>(site_->GetControls().size()) - 1);
        ShowDocuments();
        if (!site_->CloseControl(invokeId)) return false;
    }
    if (!IsSaved()) {
        const int32_t answer = AskUser(*this, {.kind = 2,
                                               .title = project_.GetSystemTag(),
                                               .text = u"The data set has changed. Do you want to save it?",
                                               .buttons = kYesNoCancel,
                                               .defaultButton = 5});
        if (answer == kAnswerCancel || (answer != kAnswerNo && !Save())) return false;
    }
    Cancel();
    if (hasLine_) Disconnect();
    if (!site_->ReleaseDtm()) site_->DropDtm();
    LetGo();
    return true;
}

// Whoever still has the site finds nobody there.
void FrameWindow::LetGo() {
    if (!site_) return;
    site_->onEvent = nullptr;
    site_->onControls = nullptr;
    site_->onCloseRequest = nullptr;
    site_->onUserDialog = nullptr;
}

// Inside the DTM's call.
void FrameWindow::Hear(const DtmEvent& event) {
    if (event.name == "OnProgress") {
        ShowProgress(event.text, event.value);
    } else if (event.name == "OnErrorMessage") {
        Report(event.text);
    } else if (event.name == "OnOnlineStateChanged") {
        isOnline_ = event.value != VARIANT_FALSE;
        Report(isOnline_ ? u"Connected" : u"Disconnected");
        ShowState();
    } else if (event.name == "SaveRequest") {
        ShowState();
    } else if (event.name == "OnPrint") {
        Post([this, id = DtmSite::GetFunctionId(event.text)] { Print(id); });
    } else if (event.text == transfer_.invokeId && !transfer_.name.empty()) {
        EndTransfer(event.value ? u" finished" : u" failed");
    }
}

void FrameWindow::Connect() {
    if (hasLine_) Disconnect();  // it was broken meanwhile
    hasLine_ = site_->SetCommunication(channel_.Get());
    if (!hasLine_) Report(u"The DTM doesn't take the line to the actuator now");
    ShowState();
}

void FrameWindow::Disconnect() {
    SetTimer(*this, kLineTimer, kPatience);
    hasLine_ = !site_->ReleaseCommunication();
    KillTimer(*this, kLineTimer);
    if (hasLine_) Report(u"The DTM doesn't let go of the line to the actuator now");
    ShowState();
}

// ---- what the user wants of it

std::u16string FrameWindow::GetLabel(const DtmFunction& function) const {
    if (!function.label.empty()) return function.label;
    const auto purpose = std::ranges::find(kPurposes, function.purpose, &PurposeLabel::purpose);
    return purpose == std::end(kPurposes) ? function.purpose : purpose->label;
}

int32_t FrameWindow::FindFunction(std::u16string_view purpose) {
    for (const DtmFunction& function : site_->GetFunctions())
        if (function.purpose == purpose) return function.id;
    return 0;
}

int32_t FrameWindow::FindDocument(int32_t functionId) const {
    const auto& controls = site_->GetControls();
    const auto found = std::ranges::find(controls, functionId, &DtmSite::OpenedControl::functionId);
    return found == controls.end() ? -1 : static_cast<int32_t>(found - controls.begin());
}

void FrameWindow::OpenFunction(int32_t id) {
    if (const int32_t opened = FindDocument(id); opened >= 0)
        As<TabControl>(tabs_)->Pick(opened);
    else if (!site_->OpenControl(id))
        Report(labels_[id] + u" can't be opened now");
}

void FrameWindow::Transfer(DtmSite::TransferRequest request, std::u16string_view name) {
    if (!transfer_.name.empty()) return;
    transfer_ = {text::Format(u"transfer of the frame %d", ++lastTransfer_), std::u16string(name)};
    ShowProgress({}, 0);
    if (!site_->Request(request, transfer_.invokeId)) EndTransfer(u" isn't possible now");
}

void FrameWindow::Cancel() {
    if (!transfer_.name.empty() && site_->Cancel(transfer_.invokeId)) EndTransfer(u" cancelled");
}

void FrameWindow::EndTransfer(std::u16string_view how) {
    Report(std::exchange(transfer_.name, {}) + std::u16string(how));
    ShowProgress({}, -1);
}

bool FrameWindow::Save() {
    VARIANT_BOOL isTaken = VARIANT_FALSE;
    site_->SaveRequest(_bstr_t().GetBSTR(), &isTaken);
    const std::u16string path =
        isTaken == VARIANT_TRUE ? project_.SaveDataSet(site_->GetDataSet()) : std::u16string();
    if (!path.empty()) savedDataSet_ = site_->GetDataSet();
    Report(path.empty() ? u"The data set can't be saved" : u"Saved: " + ToUserPath(path));
    ShowState();
    return !path.empty();
}

void FrameWindow::Print(int32_t functionId) {
    const std::u16string documentation = site_->Print(functionId);
    if (documentation.empty()) return Report(u"Nothing can be printed now");
    const std::u16string path =
        project_.SavePage(MakePage(project_.GetSystemTag() + u": " + labels_[functionId], documentation));
    if (path.empty()) return Report(u"The printout can't be written");
    Report(u"Printed: " + ToUserPath(path));
    OpenLink(path);
}
