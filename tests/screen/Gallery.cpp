/*
 * Builds one window out of a painted header, a toolbar, a splitter with a tree and a scrolling
 * form, and a status bar, and writes down what its controls report. The constructor runs in a
 * fixed order: the frame first, then the containers, then what stands in them, then the layout.
 * Commands and notifications from the form reach its Page, which sends them to its own parent;
 * those that arrive at the Gallery become lines in notes_ until TakeNotes empties it. Controls are
 * found again by their id, not by stored handles.
 */
#include "screen/Gallery.h"

#include "platform/window/Bars.h"
#include "platform/window/Edit.h"
#include "platform/window/Panes.h"

using window::ComboBox;
using window::Edit;
using window::ScrollView;
using window::Splitter;
using window::StatusBar;
using window::Toolbar;
using window::TreeView;

namespace {

// The header paints into this height: its second text ends at 50 and its closing line lies at 69.
// The toolbar starts right below it.
constexpr int32_t kHeaderHeight = 70;

// Searches depth first and tests a window before its children, so the first match in child order
// wins. HWND::None means that the id occurs nowhere below, nor on the window itself.
HWND FindBelow(HWND window, uint32_t id) {
    if (GetDlgCtrlID(window) == id) return window;
    for (const HWND child : GetChildren(window))
        if (const HWND found = FindBelow(child, id); found != HWND::None) return found;
    return HWND::None;
}

}  // namespace

Gallery::Gallery(std::u16string_view dataFolder) : dataFolder_(dataFolder) {
    Create({u"", HWND::None, {0, 0, 980, 700}, WS_OVERLAPPEDWINDOW, WS_EX_CONTROLPARENT, 0, u"Gallery"});
    header_.picture = Picture::Load(dataFolder_ + u"/images/DevicePicture.bmp");
    header_.Create({u"", *this, {}, WS_CHILD | WS_VISIBLE});
    // The bars and the splitter are created without a size, because Arrange gives them their
    // places once they all exist.
    toolbar_ = Add(*this, u"ToolbarWindow32", {0, 0, 0, 0}, 0, kToolbar);
    splitter_ = Add(*this, u"Splitter", {});
    // The tree and the view are children of the splitter, not of the gallery, so the splitter has
    // to exist before both.
    tree_ = Add(splitter_, u"SysTreeView32", {}, WS_TABSTOP, kTree);
    view_.Create({u"ScrollView", splitter_, {}, WS_CHILD | WS_VISIBLE});
    statusBar_ = Add(*this, u"msctls_statusbar32", {}, 0, kStatusBar);
    // Tab is handled by IsDialogMessage, which looks for stops inside a child window when that
    // child has this style. Without it on both containers, Tab would pass over the tree and the
    // whole form.
    for (const HWND container : {splitter_, HWND{view_}})
        As<window::Window>(container)->SetExStyle(WS_EX_CONTROLPARENT);
    As<Splitter>(splitter_)->SetPane(0, tree_);
    As<Splitter>(splitter_)->SetPane(1, view_);
    AddBars();
    FillTree();
    FillView();
    Arrange();
    // Comes after Arrange, when the splitter has its real size and no longer the empty one it was
    // created with.
    As<Splitter>(splitter_)->SetPosition(230);
    // Drops whatever the filling above has reported, so the first TakeNotes starts with what
    // showing the window and setting the focus bring about.
    notes_.clear();
    ShowWindow(*this, true);
    SetFocus(Get(kText));
}

HWND Gallery::Get(Id id) const {
    return FindBelow(*this, id);
}

// The digits are plain ASCII, so they can be widened one by one: number 34 becomes "/icons/34.svg"
// in the data folder.
Icon Gallery::GetIcon(int32_t number, Size size) const {
    const std::string digits = std::to_string(number);
    return LoadIcon(dataFolder_ + u"/icons/" + std::u16string(digits.begin(), digits.end()) + u".svg", size);
}

// Callers pass only the styles that go beyond a visible child window. An id of 0 is for windows
// that nobody looks up later.
HWND Gallery::Add(HWND parent, std::u16string_view windowClass, const Rect& place, uint32_t style,
                  uint32_t id, std::u16string_view text) {
    return CreateWindow({windowClass, parent, place, WS_CHILD | WS_VISIBLE | style, 0, id, text});
}

// The columns are counted from x: label at 0, icon at 110, control from 136 to 296, unit from 306
// to 346. With x at 22 a row ends at 368 at the latest, which leaves room before the right column
// at 400.
HWND Gallery::AddRow(int32_t x, int32_t y, std::u16string_view label, int32_t icon,
                     std::u16string_view windowClass, uint32_t id, uint32_t style, std::u16string_view text,
                     std::u16string_view unit) {
    Add(view_, u"STATIC", {x, y, 110, 32}, 0, 0, label);
    const HWND state = Add(view_, u"STATIC", {x + 110, y, 16, 16}, SS_ICON);
    As<window::Static>(state)->SetImage(GetIcon(icon));
    // Disabled controls get the tab stop too; Tab passes over them because they are disabled.
    const HWND control = Add(view_, windowClass, {x + 136, y, 160, 24}, style | WS_TABSTOP, id, text);
    if (!unit.empty()) Add(view_, u"STATIC", {x + 306, y, 40, 24}, 0, 0, unit);
    return control;
}

void Gallery::FillTree() {
    TreeView& tree = *As<TreeView>(tree_);
    const auto images = std::make_shared<ImageList>();
    // The place in this list counts, not the icon's number: InsertItem below names the images from
    // 0 to 4, so image 2 is 3.svg.
    for (const int32_t icon : {1, 2, 3, 4, 5})
        images->Add(GetIcon(icon));
    tree.SetImages(images);
    using window::HTREEITEM;
    const HTREEITEM device = tree.InsertItem(u"Valve actuator", HTREEITEM::None, 0);
    const HTREEITEM settings = tree.InsertItem(u"Settings", HTREEITEM::None, 1);
    // GetPage counts in this order, the order of the rows on screen: 0 is the actuator, 3 the
    // settings. The settings are inserted before the actuator's children, which still come to
    // stand above them because they name their parent. Adding a page in the middle shifts the
    // numbers that tests use.
    pages_ = {device,
              tree.InsertItem(u"Identification", device, 2),
              tree.InsertItem(u"Position & torque", device, 3),
              settings,
              tree.InsertItem(u"End positions", settings, 4),
              tree.InsertItem(u"Breakout torque in direction OPEN", settings, 4)};
    // An item can be expanded only when it has children, so this waits until the pages are in.
    tree.Expand(device, true);
    tree.Expand(settings, true);
    tree.Select(pages_[2]);
}

// Lays the form out from top to bottom with y as the running position: six rows from 20 to 180,
// the boxes at 220, the buttons at 316, the progress bars at 360 and the tabs at 392. Tab visits
// siblings in the order of their creation, so moving a line here also changes the way of the
// focus.
void Gallery::FillView() {
    constexpr int32_t kRow = 32;
    constexpr int32_t kLeft = 22;
    constexpr int32_t kRight = 400;
    int32_t y = 20;
    AddRow(kLeft, y, u"Tag", 34, u"EDIT", kText, 0, u"PV-1042");
    AddRow(kRight, y, u"Direction", 34, u"COMBOBOX", kList);
    y += kRow;
    AddRow(kLeft, y, u"Torque limit", 31, u"EDIT", kNumber, 0, u"120", u"Nm");
    AddRow(kRight, y, u"Motor protection", 34, u"COMBOBOX", kDisabledList, WS_DISABLED);
    y += kRow;
    AddRow(kLeft, y, u"Password", 30, u"EDIT", kPassword, ES_PASSWORD, u"secret");
    AddRow(kRight, y, u"Installed on", 34, u"SysDateTimePick32", kDate);
    y += kRow;
    // The brackets and the ampersand are plain characters of the value. A display that took them
    // for markup would show something else.
    AddRow(kLeft, y, u"Serial number", 34, u"EDIT", kReadOnly, ES_READONLY, u"<b>48-2217</b> & more");
    AddRow(kRight, y, u"Address", 34, u"SysIPAddress32", kAddress);
    y += kRow;
    AddRow(kLeft, y, u"Short name", 16, u"EDIT", kCapitals, ES_UPPERCASE, u"VALVE 7");
    y += kRow;
    AddRow(kLeft, y, u"A label that needs two lines", 29, u"EDIT", kDisabledText, WS_DISABLED,
           u"not available", u"rpm");
    // GetDlgItem is enough here, since AddRow made both lists direct children of the view.
    for (const uint32_t id : {kList, kDisabledList}) {
        ComboBox& list = *As<ComboBox>(GetDlgItem(view_, id));
        for (const std::u16string_view item : {u"Clockwise closes", u"Counterclockwise closes", u"Not set"})
            list.Add(item);
        list.SetCurSel(0);
    }

    y += kRow + 8;
    Add(view_, u"BUTTON", {kLeft, y, 160, 24}, BS_AUTOCHECKBOX | WS_TABSTOP, kCheck, u"Self-retaining");
    Add(view_, u"BUTTON", {kLeft, y + 28, 160, 24}, BS_AUTOCHECKBOX | WS_TABSTOP | WS_DISABLED,
        kDisabledCheck, u"Not available");
    // WS_GROUP opens the group in which one radio button clears the others and the arrow keys
    // move. It lasts until the next control with that style, which is the Apply button below.
    Add(view_, u"BUTTON", {kLeft + 180, y, 160, 24}, BS_AUTORADIOBUTTON | WS_TABSTOP | WS_GROUP, kFirstRadio,
        u"Stop by travel");
    Add(view_, u"BUTTON", {kLeft + 180, y + 28, 160, 24}, BS_AUTORADIOBUTTON, kSecondRadio,
        u"Stop by torque");
    Add(view_, u"BUTTON", {kLeft + 180, y + 56, 160, 24}, BS_AUTORADIOBUTTON | WS_DISABLED, kDisabledRadio,
        u"Not available");
    // The check is no part of the creation style, so it is set afterwards. The radio group thereby
    // starts with a choice made.
    As<window::Button>(GetDlgItem(view_, kCheck))->SetCheck(true);
    As<window::Button>(GetDlgItem(view_, kFirstRadio))->SetCheck(true);

    y += 96;
    // WS_GROUP ends the radio group here, or the arrow keys would lead from the radio buttons to
    // the push buttons. As the default button it is also the one that Return presses from a
    // control that doesn't use the key itself.
    const HWND withIcon = Add(view_, u"BUTTON", {kLeft, y, 120, 24}, WS_TABSTOP | WS_GROUP | BS_DEFPUSHBUTTON,
                              kButton, u"Apply");
    Add(view_, u"BUTTON", {kLeft + 130, y, 120, 24}, WS_TABSTOP, kAskButton, u"Ask...");
    Add(view_, u"BUTTON", {kLeft + 260, y, 120, 24}, WS_TABSTOP, kMenuButton, u"Save & print");
    Add(view_, u"BUTTON", {kLeft + 390, y, 120, 24}, WS_TABSTOP | WS_DISABLED, kDisabledButton, u"Cancel");
    As<window::Button>(withIcon)->SetImage(GetIcon(202));
    y += 44;
    const HWND bar = Add(view_, u"msctls_progress32", {kLeft, y, 250, 16});
    As<window::ProgressBar>(bar)->SetPosition(60);
    const HWND upright = Add(view_, u"msctls_progress32", {kRight + 300, y, 16, 120}, PBS_VERTICAL);
    As<window::ProgressBar>(upright)->SetPosition(30);
    // A text of its own: it has to be changed together with the position of the bar beside it.
    Add(view_, u"STATIC", {kLeft + 270, y, 60, 16}, SS_RIGHT, 0, u"60 %");
    Add(view_, u"STATIC", {kRight - 22, y, 2, 120}, SS_ETCHEDVERT);
    // A static control reports clicks only with SS_NOTIFY, and without it the link's id would
    // never turn up in the notes.
    const HWND link =
        Add(view_, u"STATIC", {kRight, y, 250, 16}, SS_NOTIFY, kLink, u"A text that can be clicked");
    SetFont(link, {-11, 700});
    Add(view_, u"STATIC", {kRight, y + 24, 250, 16}, SS_ENDELLIPSIS, 0,
        u"One line that is too long for its window, and says so");
    Add(view_, u"STATIC", {kRight, y + 48, 250, 64}, 0, 0,
        u"A longer text wraps at its words, as often as it has to, and is cut only where its window ends.");

    y += 32;
    const HWND tabs = Add(view_, u"SysTabControl32", {kLeft, y, 330, 100}, WS_TABSTOP, kTabs);
    for (const std::u16string_view label : {u"Online", u"Offline", u"Simulation & test"})
        As<window::TabControl>(tabs)->Add(label);
    // A child of the tab control, so its place counts from that control's corner, and 40 puts it
    // below the row of tabs.
    Add(tabs, u"STATIC", {12, 40, 300, 32}, 0, 0, u"What stands on the page");
    // Has to enclose the outermost controls, or they can't be scrolled to. That is 730 by 512
    // here: the upright bar ends at 716 on the right, the tabs at 492 below.
    As<ScrollView>(view_)->SetContentSize({kRight + 330, y + 120});
}

void Gallery::AddBars() {
    Toolbar& toolbar = *As<Toolbar>(toolbar_);
    // The first value is the id by which a test presses the button; ScreenTest uses 1 and 3.
    toolbar.Add({1, GetIcon(20), true, true});
    toolbar.Add({});
    toolbar.Add({2, GetIcon(202)});
    toolbar.Add({3, GetIcon(43), false, false, false});
    toolbar.Add({4, GetIcon(15), false, false, true, u"Direct mode"});
    StatusBar& status = *As<StatusBar>(statusBar_);
    status.SetPanes({120, 24, 24, 140, 0});
    status.SetPane(0, u"Connected", GetIcon(5), u"");
    status.SetPane(2, u"", GetIcon(35), u"The actuator is outside its specification.");
    status.SetPane(3, u"A role that is too long for its pane", {}, u"");
    status.SetPane(4, u"Modified", GetIcon(31), u"");
}

// Stacks header, toolbar, splitter and status bar over the full width. The other three have fixed
// heights, so the splitter alone takes up a change of the window's height. Runs once from the
// constructor and again on each WM_SIZE.
void Gallery::Arrange() {
    const Rect client = GetClientRect(*this);
    const int32_t top = kHeaderHeight + Toolbar::kHeight;
    const int32_t bottom = client.height - StatusBar::kHeight;
    MoveWindow(header_, {0, 0, client.width, kHeaderHeight});
    MoveWindow(toolbar_, {0, kHeaderHeight, client.width, Toolbar::kHeight});
    MoveWindow(splitter_, {0, top, client.width, bottom - top});
    MoveWindow(statusBar_, {0, bottom, client.width, StatusBar::kHeight});
}

bool Gallery::Header::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT& result) {
    if (message != WM_PAINT) return false;
    // The painter comes along in wParam, so it can be used only while this message is handled.
    Painter& painter = Painter::From(wParam);
    const Rect area = GetClientRect(*this);
    const COLORREF white = RGB(255, 255, 255);
    painter.Fill(area, white);
    painter.Text(u"Electric valve actuator", {16, 10, 400, 20}, {-15, 700}, ReadableOn(white));
    painter.Text(u"PV-1042, inlet valve", {16, 34, 400, 16}, {}, ReadableOn(white));
    // Rows count from 0, so the last one of a header 70 high is 69.
    const int32_t line = area.height - 1;
    painter.Line({0, line}, {area.width, line}, GetSysColor(COLOR_BTNSHADOW));
    // Three round marks at 300, 322 and 344, with gaps of 6 between them; the middle one is green.
    for (int32_t i = 0; i < 3; ++i)
        painter.FillRound({300 + 22 * i, 34, 16, 16}, i == 1 ? RGB(43, 159, 90) : RGB(200, 200, 204));
    if (picture) {
        const Size size = picture->GetSize();
        // Keeps 16 free at the right edge: in a header 980 wide, a picture of 100 starts at 864.
        const int32_t left = area.width - size.width - 16;
        painter.Stretch(*picture, {left, 3, size.width, size.height}, picture->GetPixel({0, 0}));
    }
    result = 0;
    return true;
}

bool Gallery::Page::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    if (message != WM_COMMAND && message != WM_NOTIFY) return false;
    // The parent is the splitter, as the constructor made it. Sending rather than posting keeps
    // the structure behind a WM_NOTIFY's lParam alive until it has been read, and brings the
    // answer back to the control.
    result = SendMessage(::GetParent(*this), message, wParam, lParam);
    return true;
}

// The branches don't exclude each other: a command is noted first, may then open a question or a
// menu, and in the end is reflected like any other message.
bool Gallery::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    if (message == WM_SIZE) Arrange();
    if (message == WM_COMMAND)
        notes_.push_back(std::to_string(LOWORD(wParam)) + " command " + std::to_string(HIWORD(wParam)));
    if (message == WM_NOTIFY) {
        // The structure belongs to the sender and is gone after the message, so its values are
        // turned into text at once. The code is signed here: a changed date reads "109 notifies
        // -759".
        const NMHDR& notification = *reinterpret_cast<const NMHDR*>(lParam);
        notes_.push_back(std::to_string(notification.idFrom) + " notifies " +
                         std::to_string(notification.code));
    }
    // AskUser returns only when the question is answered. The line for the click is thus already
    // in the notes, and what happens meanwhile comes between it and the answer.
    if (message == WM_COMMAND && LOWORD(wParam) == kAskButton)
        notes_.push_back("answer " + std::to_string(static_cast<int32_t>(
                                         AskUser(*this, {MessageType::Question, u"Leave the page",
                                                         u"Two settings aren't applied yet. <b>Apply</b> "
                                                         u"them before you leave?",
                                                         MessageButtons::YesNoCancel, DefaultButton::Yes}))));
    if (message == WM_COMMAND && LOWORD(wParam) == kMenuButton) {
        // Taken in screen coordinates, which the menu expects, so that it opens right below its
        // button.
        const Rect button = GetWindowRect(Get(kMenuButton));
        TrackPopupMenu(*this,
                       {{900, u"Save"}, {901, u"Save & print", false}, {}, {902, u"Cyclic", true, true}},
                       {button.x, button.Bottom()});
    }
    // Runs for WM_SIZE too, since Arrange doesn't use the message up.
    return ReflectNotifications(message, wParam, lParam, result);
}
