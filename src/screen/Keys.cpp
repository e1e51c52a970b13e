/*
 * Translates key events between Qt's numbers and the VK_ ones. KeyOf and QtKeyOf go opposite ways
 * through the same steps: the table, the function keys, then the numbers that are equal on both
 * sides. The typed text travels beside the number, so a key without a number of its own can still
 * type.
 */
#include "screen/Keys.h"

#include "screen/Looks.h"

namespace screen {

namespace {

constexpr uint32_t kOtherKey = 0xE7;  // is only known for what it types

struct SameKey {
    Qt::Key qt;
    uint32_t key;
};
// Letters and digits have the same numbers. Of two keys for one number the first is taken on the way back.
constexpr SameKey kKeys[] = {
    {Qt::Key_Backspace, VK_BACK},  {Qt::Key_Tab, VK_TAB},       {Qt::Key_Backtab, VK_TAB},
    {Qt::Key_Return, VK_RETURN},   {Qt::Key_Enter, VK_RETURN},  {Qt::Key_Shift, VK_SHIFT},
    {Qt::Key_Control, VK_CONTROL}, {Qt::Key_Alt, VK_MENU},      {Qt::Key_Escape, VK_ESCAPE},
    {Qt::Key_Space, VK_SPACE},     {Qt::Key_PageUp, VK_PRIOR},  {Qt::Key_PageDown, VK_NEXT},
    {Qt::Key_End, VK_END},         {Qt::Key_Home, VK_HOME},     {Qt::Key_Left, VK_LEFT},
    {Qt::Key_Up, VK_UP},           {Qt::Key_Right, VK_RIGHT},   {Qt::Key_Down, VK_DOWN},
    {Qt::Key_Insert, VK_INSERT},   {Qt::Key_Delete, VK_DELETE}, {Qt::Key_Menu, VK_APPS},
};
// F1 to F24 follow each other without gaps in both numberings, so F5 is F1 + 4 on either side.
constexpr int kFunctionKeys = 24;

uint32_t KeyOf(int qt) {
    const auto known = std::ranges::find(kKeys, qt, &SameKey::qt);
    if (known != std::end(kKeys)) return known->key;
    if (qt >= Qt::Key_F1 && qt < Qt::Key_F1 + kFunctionKeys)
        return VK_F1 + static_cast<uint32_t>(qt - Qt::Key_F1);
    // Qt::Key_A is 0x41 with or without Shift, and so is the VK number. A semicolon is in none of
    // the groups and becomes kOtherKey.
    const bool isSame = (qt >= Qt::Key_0 && qt <= Qt::Key_9) || (qt >= Qt::Key_A && qt <= Qt::Key_Z);
    return isSame ? static_cast<uint32_t>(qt) : kOtherKey;
}

int QtKeyOf(uint32_t key) {
    const auto known = std::ranges::find(kKeys, key, &SameKey::key);
    if (known != std::end(kKeys)) return known->qt;
    if (key >= VK_F1 && key < VK_F1 + kFunctionKeys) return Qt::Key_F1 + static_cast<int>(key - VK_F1);
    // Other numbers pass as they are. Qt takes 0 for a key it doesn't know.
    return key == kOtherKey ? 0 : static_cast<int>(key);
}

}  // namespace

window::KeyPress FromQt(const QKeyEvent& event) {
    window::KeyPress key;
    key.key = KeyOf(event.key());
    if (key.key != VK_DELETE) key.text = FromQt(event.text());  // it would type a character 127
    // Whatever isn't a press counts as a release, so a ShortcutOverride must be sorted out before.
    key.isDown = event.type() == QEvent::KeyPress;
    key.shift = event.modifiers().testFlag(Qt::ShiftModifier);
    key.control = event.modifiers().testFlag(Qt::ControlModifier);
    key.alt = event.modifiers().testFlag(Qt::AltModifier);
    return key;
}

// The way back isn't exact: Shift+Tab comes from Qt as Key_Backtab and returns as Key_Tab with the
// Shift modifier, and Enter returns as Return.
std::unique_ptr<QKeyEvent> ToQt(const window::KeyPress& key) {
    Qt::KeyboardModifiers modifiers;
    modifiers.setFlag(Qt::ShiftModifier, key.shift);
    modifiers.setFlag(Qt::ControlModifier, key.control);
    modifiers.setFlag(Qt::AltModifier, key.alt);
    return std::make_unique<QKeyEvent>(key.isDown ? QEvent::KeyPress : QEvent::KeyRelease, QtKeyOf(key.key),
                                       modifiers, ToQt(key.text));
}

}  // namespace screen
