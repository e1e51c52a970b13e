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

constexpr int32_t kHeaderHeight = 52;

HWND FindBelow(HWND window, uint32_t id) {
    if (GetDlgCtrlID(window) == id) return window;
    for (const HWND child : GetChildren(window))
        if (const HWND found = FindBelow(child, id); found != HWND::None) return found;
    return HWND::None;
}

}  // namespace

Gallery::Gallery(std::u16string_view iconFolder) : iconFolder_(iconFolder) {
    Create({u"", HWND::None, {0, 0, 980, 700}, WS_OVERLAPPEDWINDOW, WS_EX_CONTROLPARENT, 0, u"Gallery"});
    toolbar_ = Add(*this, u"ToolbarWindow32", {0, 0, 0, 0}, 0, kToolbar);
    splitter_ = Add(*this, u"Splitter", {});
    tree_ = Add(splitter_, u"SysTreeView32", {}, WS_TABSTOP, kTree);
    view_ = Add(splitter_, u"ScrollView", {});
    statusBar_ = Add(*this, u"msctls_statusbar32", {}, 0, kStatusBar);
    for (const HWND container : {splitter_, view_})
        ModifyStyleEx(container, 0, WS_EX_CONTROLPARENT);
    As<Splitter>(splitter_)->SetPane(0, tree_);
    As<Splitter>(splitter_)->SetPane(1, view_);
    FillTree();
    FillView();
    Arrange();
    As<Splitter>(splitter_)->SetPosition(230);
    notes_.clear();
    ShowWindow(*this, true);
    SetFocus(Get(kText));
}

HWND Gallery::Get(Id id) const {
    return FindBelow(*this, id);
}

Icon Gallery::GetIcon(int32_t number, Size size) const {
    const std::string digits = std::to_string(number);
    return LoadIcon(iconFolder_ + u"/" + std::u16string(digits.begin(), digits.end()) + u".svg", size);
}

HWND Gallery::Add(HWND parent, std::u16string_view windowClass, const Rect& place, uint32_t style,
                  uint32_t id, std::u16string_view text) {
    return CreateWindow({windowClass, parent, place, WS_CHILD | WS_VISIBLE | style, 0, id, text});
}

HWND Gallery::AddRow(int32_t x, int32_t y, std::u16string_view label, int32_t icon,
                     std::u16string_view windowClass, uint32_t id, uint32_t style, std::u16string_view text,
                     std::u16string_view unit) {
    Add(view_, u"STATIC", {x, y, 110, 32}, 0, 0, label);
    const HWND state = Add(view_, u"STATIC", {x + 110, y, 16, 16}, SS_ICON);
    As<window::Static>(state)->SetImage(GetIcon(icon));
    const HWND control = Add(view_, windowClass, {x + 136, y, 160, 24}, style | WS_TABSTOP, id, text);
    if (!unit.empty()) Add(view_, u"STATIC", {x + 306, y, 40, 24}, 0, 0, unit);
    return control;
}

void Gallery::FillTree() {
    TreeView& tree = *As<TreeView>(tree_);
    const auto images = std::make_shared<ImageList>();
    for (const int32_t icon : {1, 2, 3, 4, 5})
        images->Add(GetIcon(icon));
    tree.SetImages(images);
    using window::HTREEITEM;
    const HTREEITEM device = tree.InsertItem(u"Valve actuator", HTREEITEM::None, nullptr, 0);
    const HTREEITEM settings = tree.InsertItem(u"Settings", HTREEITEM::None, nullptr, 1);
    pages_ = {device,
              tree.InsertItem(u"Identification", device, nullptr, 2),
              tree.InsertItem(u"Position & torque", device, nullptr, 3),
              settings,
              tree.InsertItem(u"End positions", settings, nullptr, 4),
              tree.InsertItem(u"Breakout torque in direction OPEN", settings, nullptr, 4)};
    tree.Expand(device, true);
    tree.Expand(settings, true);
    tree.Select(pages_[2]);
}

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
    AddRow(kLeft, y, u"Serial number", 34, u"EDIT", kReadOnly, ES_READONLY, u"<b>48-2217</b> & more");
    AddRow(kRight, y, u"Address", 34, u"SysIPAddress32", kAddress);
    y += kRow;
    AddRow(kLeft, y, u"Short name", 16, u"EDIT", kCapitals, ES_UPPERCASE, u"VALVE 7");
    y += kRow;
    AddRow(kLeft, y, u"A label that needs two lines", 29, u"EDIT", kDisabledText, WS_DISABLED,
           u"not available", u"rpm");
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
    Add(view_, u"BUTTON", {kLeft + 180, y, 160, 24}, BS_AUTORADIOBUTTON | WS_TABSTOP | WS_GROUP, kFirstRadio,
        u"Stop by travel");
    Add(view_, u"BUTTON", {kLeft + 180, y + 28, 160, 24}, BS_AUTORADIOBUTTON, kSecondRadio,
        u"Stop by torque");
    Add(view_, u"BUTTON", {kLeft + 180, y + 56, 160, 24}, BS_AUTORADIOBUTTON | WS_DISABLED, kDisabledRadio,
        u"Not available");
    As<window::Button>(GetDlgItem(view_, kCheck))->SetCheck(true);
    As<window::Button>(GetDlgItem(view_, kFirstRadio))->SetCheck(true);

    y += 96;
    const HWND withIcon = Add(view_, u"BUTTON", {kLeft, y, 120, 24}, WS_TABSTOP | WS_GROUP | BS_DEFPUSHBUTTON,
                              kButton, u"Apply");
    Add(view_, u"BUTTON", {kLeft + 130, y, 120, 24}, WS_TABSTOP, kAskButton, u"Ask...");
    Add(view_, u"BUTTON", {kLeft + 260, y, 120, 24}, WS_TABSTOP, kMenuButton, u"Save & print");
    Add(view_, u"BUTTON", {kLeft + 390, y, 120, 24}, WS_TABSTOP | WS_DISABLED, kDisabledButton, u"Cancel");
    As<window::Button>(withIcon)->SetImage(GetIcon(202));
    As<ScrollView>(view_)->SetContentSize({kRight + 330, y + 400});
}

void Gallery::Arrange() {
    const Rect client = GetClientRect(*this);
    const int32_t top = Toolbar::kHeight;
    const int32_t bottom = client.height - StatusBar::kHeight;
    MoveWindow(toolbar_, {0, 0, client.width, top});
    MoveWindow(splitter_, {0, top, client.width, bottom - top});
    MoveWindow(statusBar_, {0, bottom, client.width, StatusBar::kHeight});
}

bool Gallery::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    if (message == WM_SIZE) Arrange();
    if (message == WM_COMMAND)
        notes_.push_back(std::to_string(LOWORD(wParam)) + " command " + std::to_string(HIWORD(wParam)));
    if (message == WM_NOTIFY) {
        const NMHDR& notification = *reinterpret_cast<const NMHDR*>(lParam);
        notes_.push_back(std::to_string(notification.idFrom) + " notifies " +
                         std::to_string(notification.code));
    }
    return ReflectNotifications(message, wParam, lParam, result);
}
