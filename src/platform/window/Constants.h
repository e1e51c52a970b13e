// Messages, notifications, styles and keys, with the numbers that programs write out here and there.
#pragma once

#include <cstdint>

#include "platform/threads/Queue.h"

// ---- messages

inline constexpr uint32_t WM_CREATE = 0x0001;
inline constexpr uint32_t WM_DESTROY = 0x0002;
inline constexpr uint32_t WM_SIZE = 0x0005;
inline constexpr uint32_t WM_SETFOCUS = 0x0007;   // wParam: the window that had it
inline constexpr uint32_t WM_KILLFOCUS = 0x0008;  // wParam: the window that gets it
inline constexpr uint32_t WM_PAINT = 0x000F;      // wParam: a Painter, as in the next
inline constexpr uint32_t WM_ERASEBKGND = 0x0014;
inline constexpr uint32_t WM_SETCURSOR = 0x0020;
inline constexpr uint32_t WM_WINDOWPOSCHANGED = 0x0047;
inline constexpr uint32_t WM_NOTIFY = 0x004E;  // lParam: an NMHDR and what follows it
inline constexpr uint32_t WM_HELP = 0x0053;    // lParam: the help context id
// First and last bound a range that includes both ends. WM_KEYFIRST equals WM_KEYDOWN, so one
// switch can't have a case for each.
inline constexpr uint32_t WM_KEYFIRST = 0x0100;
inline constexpr uint32_t WM_KEYDOWN = 0x0100;
inline constexpr uint32_t WM_KEYUP = 0x0101;
inline constexpr uint32_t WM_CHAR = 0x0102;
inline constexpr uint32_t WM_KEYLAST = 0x0108;
inline constexpr uint32_t WM_INITDIALOG = 0x0110;
// wParam: id and notification; lParam: the window, if one sent it.
inline constexpr uint32_t WM_COMMAND = 0x0111;
// lParam: the window that asks; wParam: its ControlColors.
inline constexpr uint32_t WM_CTLCOLOREDIT = 0x0133;
inline constexpr uint32_t WM_CTLCOLORLISTBOX = 0x0134;
inline constexpr uint32_t WM_CTLCOLORBTN = 0x0135;
// The colour messages aren't consecutive here: 0x0136 and 0x0137 have no name, so a range check
// would let in more than the four.
inline constexpr uint32_t WM_CTLCOLORSTATIC = 0x0138;
inline constexpr uint32_t WM_MOUSEMOVE = 0x0200;  // lParam of mouse messages: where, in the window
inline constexpr uint32_t WM_LBUTTONDOWN = 0x0201;
inline constexpr uint32_t WM_LBUTTONUP = 0x0202;
inline constexpr uint32_t WM_LBUTTONDBLCLK = 0x0203;
inline constexpr uint32_t WM_RBUTTONDOWN = 0x0204;
inline constexpr uint32_t WM_RBUTTONUP = 0x0205;
// WPARAM is unsigned, so two notches towards the user, -240, look like a huge number until
// converted back to a signed type.
inline constexpr uint32_t WM_MOUSEWHEEL = 0x020A;  // wParam: 120 for each notch, negative towards the user
inline constexpr uint32_t WM_CUT = 0x0300;
inline constexpr uint32_t WM_COPY = 0x0301;
inline constexpr uint32_t WM_PASTE = 0x0302;

// What a parent gets from a child and sends back to it: the number of the message plus this.
inline constexpr uint32_t OCM__BASE = 0x2000;
// 0x2000 + 0x0111 gives 0x2111. The offset lets a child tell its own command, sent back by the
// parent, from a WM_COMMAND that its own children send to it.
inline constexpr uint32_t OCM_COMMAND = OCM__BASE + WM_COMMAND;
inline constexpr uint32_t OCM_NOTIFY = OCM__BASE + WM_NOTIFY;
inline constexpr uint32_t OCM_CTLCOLOREDIT = OCM__BASE + WM_CTLCOLOREDIT;
inline constexpr uint32_t OCM_CTLCOLORSTATIC = OCM__BASE + WM_CTLCOLORSTATIC;

// Keeps the low 16 bits: 0x03000065 gives 0x65, the id in a WM_COMMAND.
constexpr uint16_t LOWORD(uint64_t value) {
    return static_cast<uint16_t>(value);
}
// Bits 16 to 31: 0x03000065 gives 0x0300, which is EN_CHANGE. The cast drops whatever lies above.
constexpr uint16_t HIWORD(uint64_t value) {
    return static_cast<uint16_t>(value >> 16);
}
// Undone by LOWORD and HIWORD. MakeLong(0x65, EN_CHANGE) is 0x03000065. The mask keeps a large low
// part from spilling into the high one, so an id of 0x10005 arrives as 5.
constexpr uint32_t MakeLong(uint32_t low, uint32_t high) {
    return (low & 0xFFFF) | high << 16;
}

// ---- notifications

inline constexpr uint32_t STN_CLICKED = 0;
// The same number as STN_CLICKED, and what a toolbar sends too, so the code alone doesn't tell who
// was clicked; the id or the window does.
inline constexpr uint32_t BN_CLICKED = 0;
inline constexpr uint32_t EN_SETFOCUS = 0x0100;
inline constexpr uint32_t EN_KILLFOCUS = 0x0200;
inline constexpr uint32_t EN_CHANGE = 0x0300;
inline constexpr uint32_t CBN_SELCHANGE = 1;
inline constexpr uint32_t CBN_KILLFOCUS = 4;
inline constexpr uint32_t CBN_DROPDOWN = 7;
inline constexpr uint32_t CBN_CLOSEUP = 8;
inline constexpr uint32_t CBN_SELENDOK = 9;

// Longer notifications derive from this, as TipNotification does, and travel as a pointer in
// lParam. The receiver has to check the code before it casts down: there is no virtual function,
// so dynamic_cast can't do that.
struct NMHDR {
    HWND hwndFrom = HWND::None;
    uint32_t idFrom = 0;
    int32_t code = 0;
};
// These codes are negative, so they must be compared as signed numbers, as in NMHDR.
inline constexpr int32_t NM_CLICK = -2;
inline constexpr int32_t NM_RCLICK = -5;
inline constexpr int32_t TVN_SELCHANGING = -450;
inline constexpr int32_t TTN_GETDISPINFO = -530;
inline constexpr int32_t TCN_SELCHANGE = -551;
inline constexpr int32_t DTN_CLOSEUP = -753;
inline constexpr int32_t DTN_DATETIMECHANGE = -759;

// ---- styles

inline constexpr uint32_t WS_CHILD = 0x40000000;
inline constexpr uint32_t WS_VISIBLE = 0x10000000;
inline constexpr uint32_t WS_DISABLED = 0x08000000;
// This bit and WS_TABSTOP also lie within WS_OVERLAPPEDWINDOW, so a test for either succeeds on a
// window with that style. They say something about focus only for child windows.
inline constexpr uint32_t WS_GROUP = 0x00020000;
inline constexpr uint32_t WS_TABSTOP = 0x00010000;
inline constexpr uint32_t WS_OVERLAPPEDWINDOW = 0x00CF0000;  // title, borders, buttons
inline constexpr uint32_t WS_EX_CLIENTEDGE = 0x00000200;
// The same number as WS_TABSTOP. Extended styles are a set of their own and must not be mixed with
// the plain ones.
inline constexpr uint32_t WS_EX_CONTROLPARENT = 0x00010000;

// Up to SS_TYPEMASK these are numbers, not flags: SS_ICON contains the bit of SS_RIGHT. Mask
// first, then compare: SS_ICON | SS_NOTIFY is 0x0103, and masked it is 3. The styles above the
// mask are single bits.
inline constexpr uint32_t SS_RIGHT = 0x0002;
inline constexpr uint32_t SS_ICON = 0x0003;
inline constexpr uint32_t SS_ETCHEDVERT = 0x0011;
inline constexpr uint32_t SS_TYPEMASK = 0x001F;
inline constexpr uint32_t SS_NOPREFIX = 0x0080;
inline constexpr uint32_t SS_NOTIFY = 0x0100;
inline constexpr uint32_t SS_CENTERIMAGE = 0x0200;
inline constexpr uint32_t SS_ENDELLIPSIS = 0x4000;

// Being 0, it can't be tested with & alone; only comparing after BS_TYPEMASK finds it. The mask
// also keeps apart 0x0003 and 0x0009, which share a bit.
inline constexpr uint32_t BS_PUSHBUTTON = 0x0000;
inline constexpr uint32_t BS_DEFPUSHBUTTON = 0x0001;
inline constexpr uint32_t BS_AUTOCHECKBOX = 0x0003;
inline constexpr uint32_t BS_AUTORADIOBUTTON = 0x0009;
inline constexpr uint32_t BS_TYPEMASK = 0x000F;

inline constexpr uint32_t ES_UPPERCASE = 0x0008;
inline constexpr uint32_t ES_PASSWORD = 0x0020;
inline constexpr uint32_t ES_AUTOHSCROLL = 0x0080;
inline constexpr uint32_t ES_READONLY = 0x0800;
// Two bits that count together, so a test must compare both. The number also stands for SS_ICON
// and BS_AUTOCHECKBOX: low style bits mean something only along with the kind of window.
inline constexpr uint32_t CBS_DROPDOWNLIST = 0x0003;
inline constexpr uint32_t PBS_SMOOTH = 0x0001;
inline constexpr uint32_t PBS_VERTICAL = 0x0004;
inline constexpr uint32_t TVS_HASBUTTONS = 0x0001;
inline constexpr uint32_t TVS_HASLINES = 0x0002;
inline constexpr uint32_t TVS_LINESATROOT = 0x0004;
inline constexpr uint32_t TVS_SHOWSELALWAYS = 0x0020;

// ---- keys

inline constexpr uint32_t VK_BACK = 0x08;
inline constexpr uint32_t VK_TAB = 0x09;
inline constexpr uint32_t VK_RETURN = 0x0D;
inline constexpr uint32_t VK_SHIFT = 0x10;
inline constexpr uint32_t VK_CONTROL = 0x11;
inline constexpr uint32_t VK_MENU = 0x12;  // Alt
inline constexpr uint32_t VK_ESCAPE = 0x1B;
inline constexpr uint32_t VK_SPACE = 0x20;
inline constexpr uint32_t VK_PRIOR = 0x21;
inline constexpr uint32_t VK_NEXT = 0x22;
inline constexpr uint32_t VK_END = 0x23;
inline constexpr uint32_t VK_HOME = 0x24;
// Key codes aren't characters: 0x25 would be a percent sign in WM_CHAR, and VK_DELETE a full stop.
// Compare them with what WM_KEYDOWN and WM_KEYUP carry.
inline constexpr uint32_t VK_LEFT = 0x25;
inline constexpr uint32_t VK_UP = 0x26;
inline constexpr uint32_t VK_RIGHT = 0x27;
inline constexpr uint32_t VK_DOWN = 0x28;
inline constexpr uint32_t VK_INSERT = 0x2D;
inline constexpr uint32_t VK_DELETE = 0x2E;
inline constexpr uint32_t VK_APPS = 0x5D;  // the menu key
// Function keys are consecutive, so VK_F1 + 3 is VK_F4 and VK_F1 + 5 is VK_F6.
inline constexpr uint32_t VK_F1 = 0x70;
inline constexpr uint32_t VK_F4 = 0x73;
inline constexpr uint32_t VK_F6 = 0x75;
