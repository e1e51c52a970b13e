/*
 * Runs Qt for the thread's desktop and keeps a View for each window that has become visible, found
 * by its handle. Show brings a view up to date but only notes what shall appear and whose children
 * need stacking; ShowFocus does both later, then moves the focus. Sleep hands the thread to Qt
 * until something happens, and Wake ends that from outside. The views and the input need a living
 * QApplication, so it is made first and destroyed last.
 */
#include "screen/QtScreen.h"

#include <iostream>

#include "screen/Input.h"
#include "screen/Keys.h"

namespace screen {

using window::Desktop;
using window::Window;

namespace {

// Without any display Qt would end the process, so there is always one that nobody sees.
void ChoosePlatform() {
    // A platform chosen from outside is left as it is. Otherwise Qt tries the names in their
    // order: with only DISPLAY set the list is "xcb;offscreen".
    if (qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) return;
    QByteArray platforms;
    if (!qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")) platforms += "wayland;";
    if (!qEnvironmentVariableIsEmpty("DISPLAY")) platforms += "xcb;";
    qputenv("QT_QPA_PLATFORM", platforms + "offscreen");
}

// Where nobody looks, Qt complains of each thing that it can't do there. Without a session's folder for
// temporary files it says which one it takes instead.
void PrintMessage(QtMsgType, const QMessageLogContext&, const QString& message) {
    if (message.startsWith("This plugin does not support")) return;
    if (message.startsWith("QStandardPaths: XDG_RUNTIME_DIR not set")) return;
    std::cerr << message.toStdString() << "\n";
}

std::unique_ptr<QApplication> MakeApplication(const Looks& looks) {
    ChoosePlatform();
    PrepareLooks(looks);
    // Installed before the application is made, since Qt may already complain while it starts.
    qInstallMessageHandler(PrintMessage);
    static int count = 1;  // Qt keeps a reference
    static char name[] = "pravant";
    static char* arguments[] = {name, nullptr};
    auto application = std::make_unique<QApplication>(count, arguments);
    QApplication::setQuitOnLastWindowClosed(false);
    ApplyLooks(looks);
    return application;
}

}  // namespace

QtScreen::QtScreen(const Looks& looks)
    : application_(MakeApplication(looks)), input_(std::make_unique<Input>(*this)) {
    Desktop::OfThread().SetScreen(this);
}

QtScreen::~QtScreen() {
    // The desktop lets go first, so that it doesn't call a screen that is ending. The views are
    // dropped here and not left to the members' end, because Drop still needs input_.
    Desktop::OfThread().SetScreen(nullptr);
    while (!views_.empty())
        Drop(views_.begin()->first);
}

QWidget* QtScreen::FindWidget(HWND window) const {
    const auto found = views_.find(window);
    return found == views_.end() ? nullptr : &found->second->GetWidget();
}

QtScreen::TopLevel QtScreen::GetTopLevel(HWND window) const {
    // The shared pointer keeps the first window alive while the plain one climbs to the top. A
    // handle that finds no window gives an empty TopLevel; a top window without a view gives a
    // null widget with its corner.
    const std::shared_ptr<Window> shown = window::Find(window);
    const Window* top = shown.get();
    while (top && top->GetParent())
        top = top->GetParent();
    if (!top) return {};
    return {FindWidget(top->GetHandle()), top->GetPlace().TopLeft()};
}

bool QtScreen::IsSeen() const {
    return QGuiApplication::platformName() != "offscreen" || Desktop::OfThread().HasUser();
}

// ---- windows

void QtScreen::Show(Window& shown) {
    const HWND window = shown.GetHandle();
    auto found = views_.find(window);
    const bool isVisible = shown.HasStyle(WS_VISIBLE);
    if (found == views_.end()) {
        // A window costs no widget until it is first visible. A child also needs its parent's
        // view, whose pane it is put into.
        if (!isVisible) return;
        const auto above = shown.GetParent() ? views_.find(shown.GetParent()->GetHandle()) : views_.end();
        if (shown.GetParent() && above == views_.end()) return;
        std::unique_ptr<View> made = MakeView(shown, shown.GetParent() ? &above->second->GetPane() : nullptr);
        if (!made) return;
        // The insertion may move the map's buckets and end the iterator above, so from here on the
        // parent is reached by its handle.
        found = views_.emplace(window, std::move(made)).first;
        input_->Watch(window, *found->second);
        // Qt puts a new child on top of the others, wherever the heart has it.
        if (shown.GetParent()) restacked_.insert(shown.GetParent()->GetHandle());
    }
    View& view = *found->second;
    view.Show(shown);
    // Asks about the widget's own state below its parent. A plain isVisible would be false for
    // each child of a parent that is still hidden.
    if (view.GetWidget().isVisibleTo(view.GetWidget().parentWidget()) == isVisible) return;
    isVisible ? revealed_.push_back(window) : view.GetWidget().hide();
}

// A view owns its widget, but Qt deletes children with their parent. So the watched children are
// taken out before the view is erased. The loop runs over a copy of the list, since each setParent
// changes the original.
void QtScreen::Drop(HWND dropped) {
    const auto found = views_.find(dropped);
    if (found == views_.end()) return;
    input_->Forget(found->second->GetWidget());
    // A child whose own end is under way still has its widget.
    for (QObject* const child : QObjectList(found->second->GetPane().children()))
        if (input_->IsWatched(*child)) static_cast<QWidget*>(child)->setParent(nullptr);
    views_.erase(found);
}

// The last one is on top.
void QtScreen::StackChildren(HWND parent) {
    const auto above = views_.find(parent);
    if (above == views_.end()) return;
    const QObjectList& shown = above->second->GetPane().children();
    std::vector<QWidget*> wanted;
    // Qt keeps children from bottom to top, so each wanted widget must be found after the one
    // before it. If Qt has A, X, B, C, then A, B, C are at 0, 2, 3 and nothing is raised. For A,
    // C, B the search for B starts at 4 and finds nothing; then all are raised in turn, and the
    // last ends on top.
    bool isStacked = true;
    qsizetype last = -1;
    for (const HWND child : GetChildren(parent)) {
        QWidget* const widget = FindWidget(child);
        if (!widget) continue;
        wanted.push_back(widget);
        const qsizetype place = shown.indexOf(widget, last + 1);
        isStacked = isStacked && place > last;
        if (isStacked) last = place;
    }
    for (QWidget* const widget : wanted)
        if (!isStacked) widget->raise();
}

void QtScreen::ShowFocus(HWND focused) {
    for (const HWND parent : std::exchange(restacked_, {}))
        StackChildren(parent);
    // Children first: what becomes visible with its parent is laid out and drawn once.
    for (; !revealed_.empty(); revealed_.pop_back()) {
        QWidget* const widget = FindWidget(revealed_.back());
        // It may have been hidden or dropped since Show noted it.
        const bool isStillWanted = GetStyle(revealed_.back()) & WS_VISIBLE;
        if (widget && isStillWanted) widget->show();
    }
    // An open popup takes the keys itself, so the focus is left alone.
    if (QApplication::activePopupWidget()) return;
    QWidget* const widget = FindWidget(focused);
    // If the focused window has no widget, the old focus is cleared only from a widget that input_
    // knows; others keep theirs.
    QWidget* const before = QApplication::focusWidget();
    if (widget && !widget->hasFocus())
        widget->setFocus(Qt::OtherFocusReason);
    else if (!widget && before && input_->Knows(*before))
        before->clearFocus();
}

void QtScreen::SetCursor(HWND below, Cursor cursor) {
    const auto found = views_.find(below);
    if (found != views_.end()) found->second->ShowCursor(cursor);
}

void QtScreen::PassKey(Window& target, const window::KeyPress& key) {
    const auto found = views_.find(target.GetHandle());
    if (found != views_.end()) found->second->PassKey(target, *ToQt(key));
}

window::Selection QtScreen::GetSelection(const window::Edit& edit) {
    const auto* const widget = qobject_cast<const QLineEdit*>(FindWidget(edit.GetHandle()));
    if (!widget) return {};
    // Without a selection Qt gives -1 as its start, so the cursor stands for both ends. With "bcd"
    // selected in "abcde" the result is 1 and 4, the end being exclusive.
    if (!widget->hasSelectedText()) return {widget->cursorPosition(), widget->cursorPosition()};
    return {widget->selectionStart(), widget->selectionEnd()};
}

// ---- the desktop

Size QtScreen::Measure(std::u16string_view text, const Font& font) {
    // Rounded up to whole pixels before the conversion: 41.2 pixels count as 42, so that the last
    // letter has room.
    const QFontMetricsF metrics(ToQt(font));
    return {ToUnits(std::ceil(metrics.horizontalAdvance(ToQt(text)))), ToUnits(std::ceil(metrics.height()))};
}

COLORREF QtScreen::GetColor(int32_t index) {
    return screen::GetColor(index);
}

std::optional<std::u16string> QtScreen::GetClipboardText() {
    const QClipboard::Mode mode = isPastingSelected_ ? QClipboard::Selection : QClipboard::Clipboard;
    const QMimeData* const content = QGuiApplication::clipboard()->mimeData(mode);
    if (!content || !content->hasText()) return std::nullopt;
    return FromQt(content->text());
}

void QtScreen::PasteSelected(HWND window) {
    if (!QGuiApplication::clipboard()->supportsSelection()) return;
    // GetClipboardText reads the selection only while this is set, so the window must fetch its
    // text within SendMessage.
    isPastingSelected_ = true;
    SendMessage(window, WM_PASTE, 0, 0);
    isPastingSelected_ = false;
}

void QtScreen::SetClipboardText(std::u16string_view text) {
    QGuiApplication::clipboard()->setText(ToQt(text));
}

bool QtScreen::OpenLink(const std::string& url) {
    return QGuiApplication::platformName() != "offscreen" &&
           QDesktopServices::openUrl(QUrl(QString::fromStdString(url)));
}

namespace {

// Goes through global coordinates, as the two may be in different top-level widgets.
QRect PlaceOn(const QWidget& widget, const QWidget& part) {
    return {widget.mapFromGlobal(part.mapToGlobal(QPoint())), part.size()};
}

}  // namespace

bool QtScreen::SavePicture(Window& shown, const std::string& path) {
    QWidget* const widget = FindWidget(shown.GetHandle());
    if (!widget) return false;
    std::vector<QWidget*> drawn = {widget};
    // In the widget's coordinates, and may begin below zero. A widget of 200 by 100 with a menu of
    // 60 by 50 at (180, -20) gives an area of 240 by 120 from (0, -20); the painter is then moved
    // down by 20.
    QRect area = widget->rect();
    for (QWidget* const above : QApplication::topLevelWidgets()) {  // menus, lists, questions
        const QWidget* const owner = above->parentWidget();
        if (!above->isVisible() || !owner || owner->window() != widget->window()) continue;
        drawn.push_back(above);
        area |= PlaceOn(*widget, *above);
    }
    const double ratio = widget->devicePixelRatio();
    // Has the screen's real pixels: at a ratio of 2 an area of 240 by 120 becomes 480 by 240. With
    // the ratio set on the picture, the painter still counts in the widget's coordinates.
    QImage picture(area.size() * ratio, QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.translate(-area.topLeft());
    for (QWidget* const part : drawn) {
        const QRect place = PlaceOn(*widget, *part);
        painter.drawPixmap(place.topLeft(), part->grab());
        painter.setPen(QApplication::palette().color(QPalette::Mid));
        if (part != widget) painter.drawRect(place);
    }
    return picture.save(QString::fromStdString(path), "PNG");
}

// ---- sleeping

void QtScreen::Sleep(threads::Deadline deadline) {
    QTimer alarm;  // ends the sleep
    if (deadline) {
        // Rounded up, since 0.4 ms cut to 0 would wake before the deadline. One that has passed
        // gives 0, and the alarm rings at once.
        const auto left =
            std::chrono::ceil<std::chrono::milliseconds>(*deadline - std::chrono::steady_clock::now());
        alarm.setTimerType(Qt::PreciseTimer);
        alarm.start(std::max(left, std::chrono::milliseconds(0)));
    }
    // Returns after handling what came, which may be well before the deadline.
    QAbstractEventDispatcher::instance()->processEvents(QEventLoop::WaitForMoreEvents);
    // Without a loop of its own Qt leaves to us what it wants to delete later.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void QtScreen::Wake() {
    // Names the application's thread, because the caller may be on another, whose own dispatcher
    // would be the wrong one.
    QAbstractEventDispatcher::instance(application_->thread())->wakeUp();
}

}  // namespace screen
