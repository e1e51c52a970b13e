/*
 * Carries out the steps of a test's person on the Qt widgets that stand for the program's windows.
 * Steps that name a window start with Look, which lets the program and Qt catch up before it finds
 * the widget, so positions and visibility are current. Clicks then go through ClickAt to the
 * top-level window, where Qt picks the widget that really lies at that point. A step whose target
 * is absent, hidden or of another kind mostly does nothing, so a test notices it by the missing
 * effect. Questions and menus are read from whatever box or popup Qt has open at that moment.
 */
#include "screen/QtUser.h"

#include <QtTest>
#include <QtWidgets>

#include "platform/window/Bars.h"
#include "platform/window/Desktop.h"

using window::Desktop;

namespace {

// A test's windows are nobody else's business, unless somebody wants to see them.
[[maybe_unused]] const int hidden = setenv("QT_QPA_PLATFORM", "offscreen", 0);

// Where keys go: to what popped up last, or the active window.
QWindow* GetKeyWindow() {
    // An open list, menu or calendar comes before the window it belongs to, which is what lets
    // PickDate confirm with Return. With neither a popup nor an active window the key is lost.
    const QWidget* const popup = QApplication::activePopupWidget();
    const QWidget* const window = popup ? popup : QApplication::activeWindow();
    return window ? window->windowHandle() : nullptr;
}

void PressKey(Qt::Key key, Qt::KeyboardModifiers held = {}) {
    if (QWindow* const window = GetKeyWindow()) QTest::keyClick(window, key, held);
    QThread::msleep(1);  // nobody presses it again in the same one
}

// Does nothing if the point is hidden or lies outside the top-level window, where a person
// couldn't reach it either. The event goes to the window and not to the widget, so a sibling lying
// on top gets the click. The move beforehand lets widgets notice the mouse as they would from a
// hand.
void ClickAt(const QWidget& widget, QPoint at, Qt::MouseButton button = Qt::LeftButton) {
    const QWidget& window = *widget.window();
    const QPoint inside = widget.mapTo(&window, at);
    if (!widget.isVisible() || !window.rect().contains(inside)) return;
    QTest::mouseMove(window.windowHandle(), inside);
    QTest::mouseClick(window.windowHandle(), button, {}, inside);
}

void ClickInside(const QWidget& widget, const QRect& area, Qt::MouseButton button = Qt::LeftButton) {
    ClickAt(widget, area.center(), button);
}

// Only keys whose numbers differ need an entry. Letters, digits and the space have the same value
// on both sides, 'A' being 0x41 in each, and pass through unchanged.
int QtKeyOf(uint32_t key) {
    static const std::map<uint32_t, Qt::Key> keys = {
        {VK_BACK, Qt::Key_Backspace}, {VK_TAB, Qt::Key_Tab},       {VK_RETURN, Qt::Key_Return},
        {VK_ESCAPE, Qt::Key_Escape},  {VK_PRIOR, Qt::Key_PageUp},  {VK_NEXT, Qt::Key_PageDown},
        {VK_END, Qt::Key_End},        {VK_HOME, Qt::Key_Home},     {VK_LEFT, Qt::Key_Left},
        {VK_UP, Qt::Key_Up},          {VK_RIGHT, Qt::Key_Right},   {VK_DOWN, Qt::Key_Down},
        {VK_INSERT, Qt::Key_Insert},  {VK_DELETE, Qt::Key_Delete}, {VK_APPS, Qt::Key_Menu},
        {VK_F1, Qt::Key_F1},          {VK_F4, Qt::Key_F4},
    };
    const auto known = keys.find(key);
    return known == keys.end() ? static_cast<int>(key) : known->second;
}

// In the order of the answers, from 1 on.
constexpr QMessageBox::StandardButton kAnswers[] = {
    QMessageBox::Abort,  QMessageBox::Retry, QMessageBox::Ignore, QMessageBox::Ok,
    QMessageBox::Cancel, QMessageBox::Yes,   QMessageBox::No};

// Null when nothing modal is open, and also when it is something other than a question.
QMessageBox* GetBox() {
    return qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
}

QMenu* GetOpenMenu() {
    return qobject_cast<QMenu*>(QApplication::activePopupWidget());
}

}  // namespace

// Qt's helpers would end when they have had no work for a while. So they wait for it, and everybody sees that
// they rest.
QtUser::QtUser(const screen::QtScreen& screen) : screen_(screen) {
    QThreadPool::globalInstance()->setExpiryTimeout(-1);
}

// A person acts on what is seen, so the program first deals with what was done before.
template <class Widget>
Widget* QtUser::Look(HWND window) const {
    // The order matters: messages may change windows, BeforeSleep brings those changes to the
    // screen, and Qt then deals with its own events. The widget is looked up last, because any of
    // these may create or delete it.
    for (MSG message; PeekMessage(message);)
        DispatchMessage(message);
    Desktop::OfThread().BeforeSleep();
    QCoreApplication::processEvents();
    return qobject_cast<Widget*>(screen_.FindWidget(window));
}

void QtUser::Press(uint32_t key, Modifiers modifiers) {
    // No window is meant here; the call just lets everything settle before the key is pressed.
    Look<QWidget>(HWND::None);
    Qt::KeyboardModifiers held;
    held.setFlag(Qt::ShiftModifier, modifiers.shift);
    held.setFlag(Qt::ControlModifier, modifiers.control);
    held.setFlag(Qt::AltModifier, modifiers.alt);
    // Qt has a key of its own for Shift and Tab, Backtab, and still reports Shift as held.
    const bool isBack = key == VK_TAB && modifiers.shift;
    PressKey(isBack ? Qt::Key_Backtab : static_cast<Qt::Key>(QtKeyOf(key)), held);
}

// As from an input method.
void QtUser::Type(std::u16string_view text) {
    Look<QWidget>(HWND::None);
    // The whole text arrives as one commit without any key events, so handlers of single keys see
    // nothing of it. If nothing has the focus, it is lost.
    QInputMethodEvent typed;
    typed.setCommitString(QString::fromUtf16(text.data(), static_cast<qsizetype>(text.size())));
    if (QObject* const focused = QGuiApplication::focusObject()) QCoreApplication::sendEvent(focused, &typed);
}

void QtUser::MoveMouse(HWND window, Point at) {
    const QWidget* const widget = Look<QWidget>(window);
    const Rect place = GetPlace(window);
    if (!widget || !widget->isVisible() || place.IsEmpty()) return;
    // The point is given in the window's own units, while the widget may be larger or smaller.
    // With a place 100 wide and a widget of 150, 10 becomes 15. The check for an empty place above
    // also keeps this from dividing by zero.
    const QPoint pixels(at.x * widget->width() / place.width, at.y * widget->height() / place.height);
    QTest::mouseMove(widget->window()->windowHandle(), widget->mapTo(widget->window(), pixels));
}

void QtUser::Click(HWND window, std::optional<Point> at) {
    const QWidget* const widget = Look<QWidget>(window);
    const Rect place = GetPlace(window);
    if (!widget || place.IsEmpty()) return;
    // A box is wider than its text, and what is beside that takes no click.
    const bool hasMark = qobject_cast<const QCheckBox*>(widget) || qobject_cast<const QRadioButton*>(widget);
    // Five pixels from the left edge and halfway down is on the mark itself. A point given by the
    // caller is kept, even beside the text.
    if (hasMark && !at) return ClickAt(*widget, {5, widget->height() / 2});
    // Without a point the middle is meant: 50, 25 for a window of 100 by 50.
    const Point where = at.value_or(Point{place.width / 2, place.height / 2});
    ClickAt(*widget, {where.x * widget->width() / place.width, where.y * widget->height() / place.height});
}

// Goes straight to the widget, wherever the mouse is. One notch is 120, and a negative number
// turns the wheel towards the person, so -1 scrolls down.
void QtUser::TurnWheel(HWND window, int32_t notches) {
    QWidget* const widget = Look<QWidget>(window);
    if (!widget) return;
    const QPoint middle = widget->rect().center();
    QWheelEvent turned(middle, widget->mapToGlobal(middle), {}, {0, 120 * notches}, {}, {}, Qt::NoScrollPhase,
                       false);
    QCoreApplication::sendEvent(widget, &turned);
}

// Serves tab controls, where one click on the tab does it, and combo boxes, where the first click
// opens the list and the second takes the row.
void QtUser::Pick(HWND list, int32_t index) {
    const QWidget* const widget = Look<QWidget>(list);
    if (const auto* const tabs = widget ? widget->findChild<QTabBar*>() : nullptr)
        return ClickInside(*tabs, tabs->tabRect(index));
    if (const auto* const closed = qobject_cast<const QComboBox*>(widget))
        ClickInside(*closed, closed->rect());
    const auto* const box = Look<QComboBox>(list);  // it may be gone since
    // A disabled box doesn't open, and then there is no row to click.
    if (!box || !box->view()->isVisible()) return;
    const QModelIndex item = box->model()->index(index, 0);
    // A long list may show other rows, and the row's rectangle is of use only once it lies within
    // the visible part.
    box->view()->scrollTo(item);
    ClickInside(*box->view()->viewport(), box->view()->visualRect(item));
}

void QtUser::ClickItem(HWND window, window::HTREEITEM item, Qt::MouseButton button) {
    auto* const tree = Look<QTreeWidget>(window);
    if (!tree) return;
    // The handle is kept with the row in its first column, so rows are told apart even when their
    // texts are equal.
    for (QTreeWidgetItemIterator row(tree); *row; ++row)
        if ((*row)->data(0, Qt::UserRole).toULongLong() == static_cast<qulonglong>(item))
            return ClickInside(*tree->viewport(), tree->visualItemRect(*row), button);
}

void QtUser::Pick(HWND tree, window::HTREEITEM item) {
    ClickItem(tree, item, Qt::LeftButton);
}

void QtUser::ClickRight(HWND tree, window::HTREEITEM item) {
    ClickItem(tree, item, Qt::RightButton);
}

void QtUser::PickDate(HWND picker, const SYSTEMTIME& date) {
    const auto* const box = Look<QDateEdit>(picker);
    if (!box) return;
    // The click near the right edge opens the calendar. The day is then set in it directly, and
    // Return, which goes to the popup, takes it over into the box.
    ClickAt(*box, {box->width() - 5, box->height() / 2});
    box->calendarWidget()->setSelectedDate({date.wYear, date.wMonth, date.wDay});
    PressKey(Qt::Key_Return);
}

void QtUser::PressTool(HWND toolbar, uint32_t id) {
    const QWidget* const widget = Look<QWidget>(toolbar);
    const std::vector<window::ToolButton> buttons = As<window::Toolbar>(toolbar)->GetButtons();
    const auto found = std::ranges::find(buttons, id, &window::ToolButton::id);
    if (!widget || found == buttons.end()) return;
    // Counts on the toolbar's layout holding its items in the same order as GetButtons, entries
    // without an id included. Otherwise the click lands on a neighbour.
    const int index = static_cast<int>(found - buttons.begin());
    const QWidget& button = *widget->layout()->itemAt(index)->widget();
    ClickInside(button, button.rect());
}

void QtUser::Close(HWND topLevel) {
    if (QWidget* const widget = Look<QWidget>(topLevel)) widget->close();
}

// Doesn't let the program run first, unlike the steps above, so the question must already be open.
std::optional<Question> QtUser::GetQuestion() const {
    const QMessageBox* const box = GetBox();
    if (!box) return std::nullopt;
    Question question;
    question.title = box->windowTitle().toStdU16String();
    question.text = box->text().toStdU16String();
    return question;
}

void QtUser::Answer(MessageResult button) {
    if (!GetBox()) return;
    // Answers count from 1 and the table from 0, so 7 takes entry 6, the No button. It has to be
    // an answer that the box offers: button() gives null for others.
    const QAbstractButton& pressed = *GetBox()->button(kAnswers[static_cast<size_t>(button) - 1]);
    ClickInside(pressed, pressed.rect());
}

// Empty when no menu is open. Qt doubles an ampersand that is no shortcut, so "Save && print" is
// turned back into "Save & print". An action without data comes out with the id 0.
std::vector<MenuItem> QtUser::GetMenu() const {
    std::vector<MenuItem> items;
    if (const QMenu* const menu = GetOpenMenu())
        for (const QAction* const action : menu->actions())
            items.push_back({action->data().toUInt(), action->text().replace("&&", "&").toStdU16String(),
                             action->isEnabled(), action->isChecked()});
    return items;
}

// Clicks the place of the first action with this id, so a disabled one gets the click too but does
// nothing. An unknown id leaves the menu open.
void QtUser::Choose(uint32_t id) {
    const QMenu* const menu = GetOpenMenu();
    if (!menu) return;
    for (QAction* const action : menu->actions())
        if (action->data().toUInt() == id) return ClickInside(*menu, menu->actionGeometry(action));
}
