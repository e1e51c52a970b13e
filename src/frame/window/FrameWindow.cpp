/*
 * Runs the frame's window around one DTM at a time: it starts the DTM on a new or stored data set,
 * gives it the line, shows its controls in tabs and sees to saving, printing and transfers.
 * Clicks, keys and some of the DTM's requests become jobs in a queue, which Work carries out in
 * order, mostly through Choose. What the DTM reports comes in through Hear, which updates the
 * state that menus and status area are built from. To change the data set, MayLeave must agree
 * first, then Release ends the old DTM, and only then may Start replace the site.
 */
#include "frame/window/FrameWindow.h"

#include <algorithm>
#include <utility>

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
constexpr Size kLeast = {580, 400};  // in less, parts are cut off; 640 pixels with the usual font
constexpr int32_t kBarMargin = 8;
constexpr int32_t kMenuHeight = 26;
constexpr size_t kMostStored = 8;  // in the menu
constexpr uint8_t kAddresses = 16;

// Buttons, menu items and shortcuts share these numbers, and Choose tells them apart by range:
// addresses take 50 to 65, stored data sets 100 to 107, and functions begin at 1000 with their own
// id added.
enum Command : uint32_t {
    ActuatorMenu = 1,
    DataSetMenu,
    ConnectLine,
    DisconnectLine,
    UploadDataSet,
    DownloadDataSet,
    SaveDataSet,
    PrintDataSet,
    ShowHelp,
    AddressMenu,
    FirstAddress = 50,
    FirstStored = 100,
    FirstFunction = 1000,
};

struct Shortcut {
    uint32_t modifier;
    uint32_t key;
    Command command;
};
constexpr Shortcut kShortcuts[] = {
    {VK_MENU, 'A', ActuatorMenu},
    {VK_MENU, 'D', DataSetMenu},
    {VK_CONTROL, 'S', SaveDataSet},
    {VK_CONTROL, 'P', PrintDataSet},
};

constexpr char16_t kOfflinePurpose[] = u"fdtOfflineParameterize";
constexpr char16_t kOnlinePurpose[] = u"fdtOnlineParameterize";

struct PurposeLabel {
    std::u16string_view purpose;
    const char16_t* label;
};
// Only for functions that bring no label of their own; see GetLabel.
constexpr PurposeLabel kPurposes[] = {
    {kOnlinePurpose, u"Online settings"},
    {kOfflinePurpose, u"Offline settings"},
};

std::u16string ToUserPath(std::u16string_view path) {
    return text::FromUtf8(files::ToNative(path));
}

}  // namespace

FrameWindow::FrameWindow(Project project, std::u16string_view schemaFolder,
                         const std::shared_ptr<SimulatedActuator>& actuator,
                         const com_ptr<SimulatedChannel>& channel)
    : project_(std::move(project)),
      schemaFolder_(schemaFolder),
      newActuator_(actuator),
      channel_(channel),
      panel_(actuator, channel) {
    CreateWindows();
    const std::vector<Project::StoredDataSet> stored = project_.ListDataSets();
    // Posted, so the DTM starts from the loop, when the window is already on the screen. The first
    // data set of the list is opened; without one the path is empty, which means a new data set.
    Post([this, path = stored.empty() ? std::u16string() : stored.front().path] { Start(path); });
}

FrameWindow::~FrameWindow() {
    // The site's callbacks hold this window's address, and the site may be kept by others for
    // longer than the window exists.
    LetGo();
}

// ---- the loop

void FrameWindow::Run() {
    // Work comes before the wait, or the job that the constructor has posted would lie there until
    // some message arrived. Dispatch then lets the handlers post what the next round does.
    while (Work()) {
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);
        DtmSite::Dispatch();
    }
}

bool FrameWindow::Work() {
    // The window is looked at before each job, since one of them may destroy it; the jobs behind
    // that one are not run.
    while (!jobs_.empty() && HWND(*this) != HWND::None) {
        // Taken out of the queue before it runs, because a job may post others while it is at
        // work.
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
    panelLine_ = add(u"STATIC", SS_ETCHEDVERT);
    // Cancelling goes through the queue as well. The transfer may be over by the time the job
    // runs, which Cancel checks.
    status_.Open(*this, [this] { Post([this] { Cancel(); }); });
    panel_.Open(*this);
    keys_ = std::make_unique<MessageHook>([this](MSG& message) { HandleKey(message); });
    ShowState();
    PlaceWindows();
    ShowWindow(*this, true);
}

void FrameWindow::PlaceWindows() {
    const Rect all = GetClientRect(*this);
    // A smaller window is laid out as if it had the least size. With a client width of 500, the
    // panel still begins at 580 - 210 = 370 and is cut off on the right.
    const Size client = {std::max(all.width, kLeast.width), std::max(all.height, kLeast.height)};
    const int32_t right = client.width - ActuatorPanel::kWidth;
    MoveWindow(actuatorMenu_, {kBarMargin, 4, 90, kMenuHeight});
    MoveWindow(dataSetMenu_, {kBarMargin + 94, 4, 90, kMenuHeight});
    MoveWindow(panelLine_, {right, 0, 1, client.height});
    MoveWindow(panel_, {right, 0, ActuatorPanel::kWidth, client.height});

    const int32_t bottom = client.height - StatusArea::GetHeight(client.height);
    MoveWindow(status_, {0, bottom, right, client.height - bottom});

    const int32_t tabs = kMenuHeight + 10;
    MoveWindow(tabs_, {0, tabs, right, TabControl::kRowHeight});
    const int32_t top = tabs + TabControl::kRowHeight;
    MoveWindow(documents_, {0, top, right, bottom - top});
    // Read after the move, as the documents fill the new area. Hidden ones are moved too, so
    // changing the tab needs no new layout.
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
            // Leaving may ask questions and calls the DTM, so it waits for its turn in the queue.
            // Handling the message here keeps the window alive until Destroy; if MayLeave says no,
            // nothing has happened to it.
            Post([this] {
                if (!MayLeave()) return;
                ShowWindow(*this, false);  // the DTM may have work to finish
                Release();
                Destroy();
            });
            return true;
        case WM_COMMAND:
            Post([this, id = LOWORD(wParam)] { Choose(id); });
            return true;
        case WM_HELP:  // no user interface of the DTM has the focus
            Post([this] { Choose(ShowHelp); });
            return true;
        case WM_NOTIFY:
            if (reinterpret_cast<const NMHDR*>(lParam)->code == TCN_SELCHANGE) ShowDocuments();
            return true;
        default:
            return false;
    }
}

void FrameWindow::ShowState() {
    // There is no site before the first Start, and no DTM after a failed one; both show an empty
    // state.
    if (!site_ || !site_->GetDtm()) return status_.ShowState({});
    status_.ShowState(std::u16string(isOnline_ ? u"Connected" : u"Not connected") +
                      (IsSaved() ? u"" : u"  ·  Data set not saved"));
}

// The tabs follow the controls that are there.
void FrameWindow::ShowDocuments() {
    // Tab i belongs to control i, here as in FindDocument, so the labels are made anew from the
    // whole list each time.
    const std::vector<DtmSite::OpenedControl>& controls = site_->GetControls();
    const auto tabs = As<TabControl>(tabs_);
    const size_t before = tabs->GetLabels().size();
    std::vector<std::u16string> labels;
    for (const DtmSite::OpenedControl& control : controls)
        labels.push_back(project_.GetSystemTag() + u"  " + labels_[control.functionId]);
    tabs->SetLabels(labels);
    // More labels than before mean that a control was opened, and it is expected at the end: going
    // from two tabs to three selects index 2. After a closing, the selection stays as SetLabels
    // leaves it.
    if (labels.size() > before) tabs->SetCurSel(static_cast<int32_t>(labels.size()) - 1);
    for (size_t i = 0; i < controls.size(); ++i)
        ShowWindow(controls[i].GetWindow(), static_cast<int32_t>(i) == tabs->GetCurSel());
    ShowWindow(tabs_, !controls.empty());
    ShowWindow(hint_, controls.empty());
}

// ---- keys and menus

void FrameWindow::HandleKey(MSG& message) {
    if (message.message != WM_KEYDOWN) return;
    // The order matters: the frame's own keys come first, wherever the focus is. Other keys for a
    // window inside the documents are left alone, so that a user interface deals with its own Tab
    // key, and only the rest is offered to IsDialogMessage.
    const auto shortcut = std::ranges::find_if(kShortcuts, [&](const Shortcut& one) {
        return one.key == message.wParam && IsKeyPressed(one.modifier);
    });
    if (shortcut != std::end(kShortcuts))
        Post([this, id = shortcut->command] { Choose(id); });
    else if (message.wParam == VK_TAB && IsKeyPressed(VK_CONTROL))
        ShowNextDocument(IsKeyPressed(VK_SHIFT));
    else if (message.wParam == VK_F6)
        MoveFocus();
    else if (IsChild(documents_, message.window) || !IsDialogMessage(*this, message))
        return;
    // Message 0 is WM_NULL, which does nothing, so the window with the focus doesn't get a key
    // that was used here.
    message.message = 0;
}

// Tab goes round inside a user interface. This leads out of it, to the menus and the simulated actuator, and
// back to where it was.
void FrameWindow::MoveFocus() {
    // The round is document, menu button, panel and back to the document. Any other place, such as
    // the status area, counts like the menu button and leads to the panel.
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
    // Going back adds count - 1, because the remainder of a negative number is negative. With
    // three tabs, back from the first is (0 + 2) % 3 = 2, the last.
    tabs->Pick((tabs->GetCurSel() + (backwards ? count - 1 : 1)) % count);
    FocusDocument();
}

void FrameWindow::OpenMenu(HWND button, const std::vector<MenuItem>& items) {
    TrackPopupMenu(*this, items, ClientToScreen(button, {0, GetPlace(button).height}));
}

std::vector<MenuItem> FrameWindow::GetActuatorMenu() {
    std::vector<MenuItem> items;
    // Functions without a control can't be shown in a tab and are left out. One that is open stays
    // available even when disabled, since choosing it only brings its tab to the front.
    for (const DtmFunction& function : site_->GetFunctions())
        if (function.hasControl)
            items.push_back({FirstFunction + static_cast<uint32_t>(function.id), GetLabel(function),
                             function.isEnabled || FindDocument(function.id) >= 0});
    items.push_back({});
    // hasLine_ says that the DTM has taken the channel, isOnline_ that it has reported a
    // connection. After a lost connection only the first is true, so both items can be chosen, and
    // Connect begins afresh.
    items.push_back({ConnectLine, u"Connect", !isOnline_});
    items.push_back({DisconnectLine, u"Disconnect", hasLine_});
    items.push_back({AddressMenu, u"Polling address …", !transfer_});
    items.push_back({});
    items.push_back({ShowHelp, u"Help\tF1"});
    return items;
}

std::vector<MenuItem> FrameWindow::GetAddressMenu() {
    const uint8_t present = site_->GetPollingAddress();
    std::vector<MenuItem> items;
    for (uint8_t address = 0; address < kAddresses; ++address)
        items.push_back({FirstAddress + uint32_t{address}, text::Format(u"%u", uint32_t{address}), true,
                         address == present});
    return items;
}

std::vector<MenuItem> FrameWindow::GetDataSetMenu() {
    const bool canTransfer = hasLine_ && !transfer_;
    std::vector<MenuItem> items = {
        {UploadDataSet, u"Upload from the actuator", canTransfer},
        {DownloadDataSet, u"Download to the actuator", canTransfer},
        {},
        {SaveDataSet, u"Save\tCtrl+S"},
        {PrintDataSet, u"Print\tCtrl+P", !transfer_},
    };
    // Kept in a member because the item's id is only an index: Choose must look it up in the very
    // list that the menu showed, even if another data set has been saved since.
    storedDataSets_ = project_.ListDataSets();
    if (storedDataSets_.size() > kMostStored) storedDataSets_.resize(kMostStored);
    if (!storedDataSets_.empty()) items.push_back({});
    for (uint32_t i = 0; i < storedDataSets_.size(); ++i)
        items.push_back({FirstStored + i, u"Open what was saved " + storedDataSets_[i].time});
    return items;
}

void FrameWindow::Choose(uint32_t id) {
    // After a failed start there is no DTM to ask, so every command is ignored.
    if (!site_->GetDtm()) return;
    switch (id) {
        case ActuatorMenu:
            return OpenMenu(actuatorMenu_, GetActuatorMenu());
        case DataSetMenu:
            return OpenMenu(dataSetMenu_, GetDataSetMenu());
        case ConnectLine:
            if (!IsTransferring()) Connect();
            return;
        case DisconnectLine:
            if (!IsTransferring()) Disconnect();
            return;
        case AddressMenu:
            return OpenMenu(actuatorMenu_, GetAddressMenu());
        case UploadDataSet:
            if (MayReplaceDataSet()) Transfer(Direction::Upload);
            return;
        case DownloadDataSet:
            if (MayReplaceActuatorSettings()) Transfer(Direction::Download);
            return;
        case SaveDataSet:
            Save();
            return;
        case PrintDataSet:
            return Print(FindFunction(kOfflinePurpose));
        case ShowHelp:
            return site_->ShowHelp();
        default:
            // The highest range is tested first, as a function's id has no upper limit here: 1003
            // is function 3. The two lower ranges are checked at both ends, and an id in between
            // does nothing.
            if (id >= FirstFunction) return OpenFunction(static_cast<int32_t>(id - FirstFunction));
            if (id >= FirstAddress && id - FirstAddress < kAddresses)
                return ChooseAddress(static_cast<uint8_t>(id - FirstAddress));
            if (id >= FirstStored && id - FirstStored < storedDataSets_.size()) {
                const std::u16string path = storedDataSets_[id - FirstStored].path;
                // A no leaves the present data set open. Release has to be finished before Start,
                // not only because Start replaces the site, but also because it may still write
                // the very file that is to be read.
                if (!MayLeave()) return;
                Release();
                Start(path);
            }
    }
}

// ---- the DTM's life

void FrameWindow::Start(const std::u16string& dataSetPath) {
    const bool isStarted = StartDtm(dataSetPath);
    if (!isStarted) {
        // The callbacks are cut first, so that nothing the failed DTM says while it is dropped
        // reaches the window.
        LetGo();
        site_->DropDtm();
    }
    if (!isStarted && !dataSetPath.empty()) {
        status_.Report(u"This data set can't be read, so a new one was begun: " + ToUserPath(dataSetPath));
        // This goes one level deep at most: the second call has an empty path, and if that fails
        // too, the line below reports it and the window stays without a DTM.
        return Start({});
    }
    if (!isStarted) return status_.Report(u"The DTM could not be started. Its log tells why.");
    status_.Report(dataSetPath.empty() ? u"New data set" : u"Opened: " + ToUserPath(dataSetPath));
    // Before any control is opened, because the tabs and the message of a refused opening take
    // their text from labels_.
    for (const DtmFunction& function : site_->GetFunctions())
        labels_[function.id] = GetLabel(function);
    site_->AllowDialogs();
    // Each program begins with a new simulated actuator, also when the old one got another address.
    if (const auto actuator = std::exchange(newActuator_, nullptr))
        actuator->SetPollingAddress(site_->GetPollingAddress());
    // The line is handed over before the online settings are opened. A DTM that doesn't take it
    // still gets its settings opened.
    Connect();
    OpenFunction(FindFunction(kOnlinePurpose));
}

bool FrameWindow::StartDtm(const std::u16string& dataSetPath) {
    site_ = MakeObject<DtmSite>(project_.GetSystemTag(), schemaFolder_);
    site_->controlParent = documents_;
    // All callbacks are in place before StartNew or StartStored, so what the DTM says during its
    // start is heard.
    site_->onEvent = [this](const DtmEvent& event) { Hear(event); };
    site_->onControls = [this] { ShowDocuments(); };
    site_->onCloseRequest = [this](const std::u16string& invokeId) {
        // The request is made inside a call of the DTM, where its control must not be closed. The
        // job gets its own copy of the id, as the reference may be gone by then.
        Post([this, invokeId] { site_->CloseControl(invokeId); });
    };
    site_->onUserDialog = [this](std::u16string_view message) {
        // Unlike the other requests this one is answered at once, since the DTM waits for the name
        // of the button. What the user has read in this box needn't be shown again by
        // FailTransfer, so the remembered error is dropped.
        if (transfer_) transfer_->error.clear();
        return GetButtonName(AskUser(*this, ReadUserMessage(message)));
    };
    // The bytes that IsSaved compares with: those of the file, or nothing for a new data set.
    savedDataSet_.clear();
    savedPath_ = dataSetPath;
    if (!dataSetPath.empty()) savedDataSet_ = files::ReadFile(dataSetPath).bytes;
    return dataSetPath.empty() ? site_->StartNew() : site_->StartStored(savedDataSet_);
}

bool FrameWindow::MayLeave() {
    if (!site_->GetDtm()) return true;
    if (IsTransferring()) return false;
    const auto tabs = As<TabControl>(tabs_);
    // Closing changes the tabs and the focus, so both are noted now, together with the functions
    // that would have to be opened again.
    const int32_t inFront = tabs->GetCurSel();
    const HWND focused = GetFocus();
    std::vector<int32_t> functions;
    for (const DtmSite::OpenedControl& document : site_->GetControls())
        functions.push_back(document.functionId);
    // The data set is asked about only when all documents are closed, since closing one may still
    // change it.
    if (CloseDocuments() && MayDropDataSet()) return true;

    // Read before anything is reopened, as each opening selects its own tab. The refusing
    // document's index stays right, because reopened ones are added behind it.
    const int32_t refusing = tabs->GetCurSel();  // -1: none of them
    for (const int32_t id : functions)
        if (FindDocument(id) < 0) OpenFunction(id);
    tabs->Pick(refusing < 0 ? inFront : refusing);
    IsWindowVisible(focused) ? SetFocus(focused) : FocusDocument();
    return false;
}

bool FrameWindow::CloseDocuments() {
    while (!site_->GetControls().empty()) {
        // FindDocument gives -1 when the online settings aren't open, and max turns that into the
        // first tab. With them as the last of three, the order is 2, 0, 0.
        const int32_t next = std::max(FindDocument(FindFunction(kOnlinePurpose)), 0);
        const std::u16string invokeId = site_->GetControls()[static_cast<size_t>(next)].invokeId;
        // Brought to the front first, so the user sees which document may have a question, and
        // MayLeave finds it selected if it refuses.
        As<TabControl>(tabs_)->Pick(next);
        if (!site_->CloseControl(invokeId)) return false;
    }
    return true;
}

bool FrameWindow::MayDropDataSet() {
    if (HasNothingToSave()) return true;
    const MessageResult answer = AskUser(*this, {.type = MessageType::Question,
                                                 .title = project_.GetSystemTag(),
                                                 .text = u"The data set has changed. Do you want to save it?",
                                                 .buttons = MessageButtons::YesNoCancel,
                                                 .defaultButton = DefaultButton::Yes});
    // No gives the changes up, Cancel stops the leaving, and Yes counts only if Save succeeds; a
    // failed save thus keeps the data set open.
    return answer == MessageResult::No || (answer != MessageResult::Cancel && Save());
}

// A new data set is kept for its address alone: the next DTM would look for the actuator at the usual one.
bool FrameWindow::HasNothingToSave() {
    // So a new data set with address 0 may go without a question, while the same one with address
    // 5 counts as unsaved.
    return IsSaved() || (site_->HasNewDataSet() && site_->GetPollingAddress() == 0);
}

void FrameWindow::Release() {
    if (!site_->GetDtm()) return;
    // Noted before the DTM is disconnected and released. If something is unsaved afterwards, the
    // DTM itself has changed it and it is written without asking; if something was unsaved before,
    // the user has declined to keep it, and nothing is written.
    const bool hadNothingToSave = HasNothingToSave();
    if (hasLine_) Disconnect();
    // What was applied is written by then, such as a new address.
    if (hadNothingToSave && !HasNothingToSave() && savedPath_.empty()) Save();
    // A DTM that refuses to be released is dropped, so the way is free for the next one in either
    // case.
    if (!site_->ReleaseDtm()) site_->DropDtm();
    // Its last word on what was saved, such as that the actuator has been changed since.
    if (hadNothingToSave && !IsSaved() && !savedPath_.empty())
        files::ReplaceFile(savedPath_, site_->GetDataSet());
    // Only now, because until here the DTM's reports are still wanted.
    LetGo();
    hasLine_ = isOnline_ = false;  // the next DTM begins without
}

// Whoever still has the site finds nobody there.
void FrameWindow::LetGo() {
    // The destructor comes here too, possibly before any Start has made a site.
    if (!site_) return;
    site_->onEvent = nullptr;
    site_->onControls = nullptr;
    site_->onCloseRequest = nullptr;
    site_->onUserDialog = nullptr;
}

// Inside the DTM's call.
void FrameWindow::Hear(const DtmEvent& event) {
    if (event.name == "OnProgress") {
        // Cancel needs this: a download without progress so far is taken as not having touched the
        // actuator.
        if (transfer_) transfer_->hasBegun = true;
        // Several parts of a transfer have a progress of their own.
        if (event.value >= 0)
            status_.ShowProgress(event.text.empty() && transfer_ ? transfer_->GetName() : event.text,
                                 event.value);
        else if (!transfer_)
            status_.HideProgress();
    } else if (event.name == "OnErrorMessage") {
        status_.Report(event.text);
        if (transfer_) transfer_->error = event.text;
    } else if (event.name == "OnOnlineStateChanged") {
        // Disconnect clears hasLine_ beforehand, so going offline with it still set means that the
        // connection was lost, not ended on purpose.
        isOnline_ = event.value != VARIANT_FALSE;
        status_.Report(isOnline_ ? u"Connected"
                       : hasLine_
                           ? u"The connection was lost. If it doesn't come back, choose Actuator > Connect."
                           : u"Disconnected");
        ShowState();
    } else if (event.name == "SaveRequest") {
        // Nothing is written here. The data set now differs from the saved bytes, and the status
        // says so.
        ShowState();
    } else if (event.name == "OnPrint") {
        Post([this, id = DtmSite::GetFunctionId(event.text)] { Print(id); });
    } else if (transfer_ && event.text == transfer_->invokeId) {
        // Any other event that carries the id of the running transfer is its end, and its value
        // tells whether it succeeded. Events of an earlier, cancelled transfer have another id and
        // are passed over.
        event.value ? EndTransfer(u" finished") : FailTransfer(u" failed");
    }
}

void FrameWindow::Connect() {
    if (hasLine_) Disconnect();  // it was broken meanwhile
    if (hasLine_) return;        // the DTM still has it, and goes on with it
    // This means only that the channel was taken. Whether the actuator answers comes later through
    // Hear, which sets isOnline_.
    hasLine_ = site_->SetCommunication(channel_.Get());
    if (!hasLine_) status_.Report(u"The DTM doesn't take the line to the actuator now");
    ShowState();
}

void FrameWindow::Disconnect() {
    hasLine_ = false;  // so no connection is lost that ends now
    // True again if the DTM keeps the line. Connect and ChooseAddress look at hasLine_ afterwards
    // to see whether they may go on.
    hasLine_ = !site_->ReleaseCommunication();
    if (hasLine_) status_.Report(u"The DTM doesn't let go of the line to the actuator now");
    ShowState();
}

// Where the actuator is looked for. One that is connected gets another address by its own settings.
void FrameWindow::ChooseAddress(uint8_t address) {
    if (IsTransferring()) return;
    if (hasLine_) Disconnect();
    if (hasLine_) return;
    if (!site_->SetPollingAddress(address)) status_.Report(u"The polling address can't be changed now");
    // Also when the address was refused: the line was released for the attempt, and the DTM gets
    // it back with the old address.
    Connect();
}

// ---- what the user wants of it

std::u16string FrameWindow::GetLabel(const DtmFunction& function) const {
    // The DTM's own label comes first, then the one from kPurposes, and last the bare purpose, so
    // that a function unknown here still has something to show.
    if (!function.label.empty()) return function.label;
    const auto purpose = std::ranges::find(kPurposes, function.purpose, &PurposeLabel::purpose);
    return purpose == std::end(kPurposes) ? function.purpose : purpose->label;
}

int32_t FrameWindow::FindFunction(std::u16string_view purpose) {
    for (const DtmFunction& function : site_->GetFunctions())
        if (function.purpose == purpose) return function.id;
    // Stands for not found. In CloseDocuments it leads to no open document and so to the first
    // tab.
    return 0;
}

int32_t FrameWindow::FindDocument(int32_t functionId) const {
    const auto& controls = site_->GetControls();
    const auto found = std::ranges::find(controls, functionId, &DtmSite::OpenedControl::functionId);
    return found == controls.end() ? -1 : static_cast<int32_t>(found - controls.begin());
}

void FrameWindow::OpenFunction(int32_t id) {
    // An open function is only brought to the front, so it doesn't get a second tab this way.
    if (const int32_t opened = FindDocument(id); opened >= 0)
        As<TabControl>(tabs_)->Pick(opened);
    else if (!site_->OpenControl(id))
        status_.Report(labels_[id] + u" can't be opened now");
}

// The user hears of it: what cuts a download off leaves the actuator with a mixture of settings.
bool FrameWindow::IsTransferring() {
    // More than a question about the state: during a transfer it shows a box. Where the user
    // should not be disturbed, transfer_ is tested directly.
    if (!transfer_) return false;
    AskUser(*this, {.type = MessageType::Exclamation,
                    .title = project_.GetSystemTag(),
                    .text = transfer_->GetName() + u" is still running. Let it end, or cancel it first."});
    return true;
}

bool FrameWindow::MayReplaceDataSet() {
    // Without a question when nothing can be lost: the present settings are in a file, or the data
    // set is new.
    return IsSaved() || site_->HasNewDataSet() ||
           MayReplace(u"Upload from the actuator",
                      u"The data set isn't saved as it is now. Its settings will be replaced by those in "
                      u"the actuator.");
}

bool FrameWindow::MayReplaceActuatorSettings() {
    // Asked before every download, saved or not, as it is the actuator's settings that are
    // overwritten.
    std::u16string text = u"The settings in the actuator will be replaced by those of the data set.";
    if (site_->HasNewDataSet()) text += u"\nThis data set is new: it has nothing but defaults.";
    return MayReplace(u"Download to the actuator", text);
}

bool FrameWindow::MayReplace(std::u16string_view title, const std::u16string& text) {
    // Cancel is the default button, so a hasty Enter replaces nothing.
    return AskUser(*this, {.type = MessageType::Exclamation,
                           .title = std::u16string(title),
                           .text = text,
                           .buttons = MessageButtons::OkCancel,
                           .defaultButton = DefaultButton::Cancel}) == MessageResult::Ok;
}

void FrameWindow::Transfer(Direction direction) {
    if (transfer_) return;
    // Set before the request, since events may come while it is being made. The counter gives each
    // transfer an id of its own: the late end of number 1 can't be mistaken for that of number 2.
    transfer_ = {text::Format(u"transfer of the frame %d", ++lastTransfer_), direction};
    status_.ShowProgress(transfer_->GetName(), 0);
    status_.AllowCancel(true);
    const auto request = direction == Direction::Upload ? &IDtmOnlineParameter::UploadRequest
                                                        : &IDtmOnlineParameter::DownloadRequest;
    if (!site_->Request(request, transfer_->invokeId)) FailTransfer(u" didn't begin");
}

void FrameWindow::Cancel() {
    // If the DTM refuses to cancel, the transfer goes on, and its own event ends it.
    if (!transfer_ || !site_->Cancel(transfer_->invokeId)) return;
    EndTransfer(transfer_->direction == Direction::Upload || !transfer_->hasBegun
                    ? u" cancelled"
                    : u" cancelled. The actuator may have part of the new settings");
}

void FrameWindow::EndTransfer(std::u16string_view how) {
    // Needs a running transfer. The name is taken from it, so the reset has to come last.
    status_.Report(transfer_->GetName() + std::u16string(how));
    status_.HideProgress();
    status_.AllowCancel(false);
    transfer_.reset();
}

// The user has to know why: half of the settings may be in the actuator.
void FrameWindow::FailTransfer(std::u16string_view how) {
    // Put together before EndTransfer, which clears the transfer that title and text come from.
    const Question failure = {.type = MessageType::Stop,
                              .title = transfer_->GetName() + std::u16string(how),
                              .text = transfer_->error};
    EndTransfer(how);
    // Hear may have called this from inside the DTM, so the box waits for the loop and takes its
    // own copy of the text. It is left out when no error is remembered, for example because the
    // DTM has shown it in a box itself.
    if (!failure.text.empty()) Post([this, failure] { AskUser(*this, failure); });
}

bool FrameWindow::Save() {
    VARIANT_BOOL isTaken = VARIANT_FALSE;
    // The site has to take the request before its data set is written; otherwise the path stays
    // empty, which counts as a failure just like a file that can't be written.
    site_->SaveRequest(_bstr_t().GetBSTR(), &isTaken);
    const std::u16string path =
        isTaken == VARIANT_TRUE ? project_.SaveDataSet(site_->GetDataSet()) : std::u16string();
    // Path and bytes change only after a success. After a failure IsSaved still compares with the
    // last good file, and the status goes on saying that the data set isn't saved.
    if (!path.empty()) {
        savedPath_ = path;
        savedDataSet_ = site_->GetDataSet();
    }
    status_.Report(path.empty() ? u"The data set can't be saved" : u"Saved: " + ToUserPath(path));
    ShowState();
    return !path.empty();
}

void FrameWindow::Print(int32_t functionId) {
    // The DTM would wait for the end, and nobody could cancel the transfer.
    if (transfer_) return status_.Report(u"Nothing can be printed during a transfer");
    // An empty answer ends it here, so no page is written without content. The page is opened only
    // after it has been saved, as it is opened by its path.
    const std::u16string documentation = site_->Print(functionId);
    if (documentation.empty()) return status_.Report(u"Nothing can be printed now");
    const std::u16string path =
        project_.SavePage(MakePage(project_.GetSystemTag() + u": " + labels_[functionId], documentation));
    if (path.empty()) return status_.Report(u"The printout can't be written");
    status_.Report(u"Printout saved: " + ToUserPath(path));
    OpenLink(path);
}
