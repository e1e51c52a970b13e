/*
 * Sees the application's events before their receivers do and turns those of watched widgets into
 * entries of the thread's queue. A mouse or key press comes to eventFilter first for the QWindow,
 * where IsLeftOver can swallow it, and then for a widget, where one of the Take methods handles
 * it. Find leads from an inner widget to the watched one around it. Returning true keeps an event
 * from its receiver, false lets the receiver handle it too. What click_ and release_ hold from one
 * event decides about the next.
 */
#include "screen/Input.h"

#include "screen/Keys.h"

namespace screen {

using window::Desktop;

Input::Input(QtScreen& screen) : screen_(screen) {
    // On qApp the filter gets the events of all objects of this thread, so widgets need no filter
    // of their own.
    qApp->installEventFilter(this);
}

// The table holds plain pointers: Forget has to be called before the widget or its view goes, or
// Find would hand out a dead view. Watching the same widget again replaces its entry.
void Input::Watch(HWND window, View& view) {
    QWidget& widget = view.GetWidget();
    watched_[&widget] = {window, &view};
    // The heart knows which window gets what another lets pass.
    widget.setAttribute(Qt::WA_NoMousePropagation);
    // Without tracking Qt reports moves only while a button is down, and no WM_MOUSEMOVE would be
    // queued for mere hovering.
    widget.setMouseTracking(true);
    // Reaches the children at any depth that exist now. One that is added later has neither
    // attribute.
    for (QWidget* const inner : widget.findChildren<QWidget*>()) {
        inner->setAttribute(Qt::WA_NoMousePropagation);
        inner->setMouseTracking(true);
    }
}

// Tries the receiver itself, then its parents up to and including the first window, so a dialog
// doesn't count as part of the window that owns it. The receiver has to be a widget because of the
// cast. If nothing is found, the view is null, which callers test.
Input::Watched Input::Find(const QObject* receiver) const {
    for (; receiver; receiver = receiver->parent()) {
        const auto found = watched_.find(receiver);
        if (found != watched_.end()) return *found;
        if (static_cast<const QWidget*>(receiver)->isWindow()) break;
    }
    return {};
}

bool Input::eventFilter(QObject* receiver, QEvent* event) {
    // GetColor reads the palette at the moment of the call, so what was drawn with it before has
    // to be drawn again.
    if (event->type() == QEvent::ApplicationPaletteChange && receiver == qApp)
        Desktop::OfThread().InvalidateAll();
    // Swallowed here, an event doesn't get as far as a widget.
    if (receiver->isWindowType()) return IsLeftOver(static_cast<QWindow&>(*receiver), *event);
    if (!receiver->isWidgetType()) return false;
    QWidget& widget = static_cast<QWidget&>(*receiver);
    switch (event->type()) {
        case QEvent::Paint: {
            // Looks up the receiver itself and not what is around it: an inner widget's paint
            // event must not draw the whole view.
            const auto painted = watched_.find(receiver);
            if (painted == watched_.end() || !painted->view->DrawsItself()) return false;
            painted->view->Draw();
            return true;
        }
        case QEvent::ShortcutOverride:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            return TakeKey(widget, static_cast<QKeyEvent&>(*event));
        case QEvent::InputMethod:
            return TakeText(widget, static_cast<const QInputMethodEvent&>(*event));
        case QEvent::MouseMove:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
            // Mostly the widget gets the event as well, as TakeMouse returns false for all but the
            // release of the middle button.
            if (const Watched target = Find(receiver); target.view)
                return TakeMouse(target, widget, static_cast<const QMouseEvent&>(*event));
            return false;
        case QEvent::Wheel: {
            const Watched target = Find(receiver);
            if (!target.view || target.view->ScrollsItself()) return false;
            // Qt and WM_MOUSEWHEEL both count 120 for one notch of a usual wheel, positive when
            // turned away from the user, so the number needs no conversion.
            const int32_t turned = static_cast<const QWheelEvent&>(*event).angleDelta().y();
            Desktop::OfThread().Append(window::MouseEvent{target.window, WM_MOUSEWHEEL, {}, turned});
            event->accept();
            return true;
        }
        case QEvent::ContextMenu: {
            const auto& wanted = static_cast<const QContextMenuEvent&>(*event);
            const Watched target = Find(receiver);
            if (!target.view) return false;
            // A menu asked for with the keyboard isn't passed on, but the event is still kept from
            // the widget, which would otherwise show a menu of its own.
            if (wanted.reason() == QContextMenuEvent::Mouse) target.view->ClickRight(wanted.globalPos());
            return true;
        }
        case QEvent::ToolTip: {
            const Watched target = Find(receiver);
            if (target.view) target.view->ShowTip(static_cast<const QHelpEvent&>(*event).globalPos());
            // Also true when the view has nothing to show, so the widget's own tip doesn't appear
            // instead.
            return target.view != nullptr;
        }
        case QEvent::Close:
        case QEvent::Resize:
        case QEvent::WindowActivate:
        case QEvent::WindowDeactivate: {
            // An inner widget is resized too, but these four events matter here just for watched
            // windows of the desktop.
            const auto topLevel = widget.isWindow() ? watched_.find(receiver) : watched_.end();
            return topLevel != watched_.end() && TakeOfTopLevel(*topLevel, *event);
        }
        default:
            return false;
    }
}

// Once a press is swallowed, its double click and its release are too, so no widget sees half a
// click. The release clears the mark for the next one.
bool Input::IsLeftOver(QWindow& window, const QEvent& event) {
    switch (event.type()) {
        case QEvent::KeyPress:
            return IsHeld(window, static_cast<const QKeyEvent&>(event));
        case QEvent::KeyRelease: {
            const auto& released = static_cast<const QKeyEvent&>(event);
            // Only noted, for IsHeld to compare with the press that may follow.
            release_ = {released.key(), released.timestamp()};
            return false;
        }
        case QEvent::MouseButtonPress:
            click_.isLeftOver = IsSecondClick(window, static_cast<const QMouseEvent&>(event));
            return click_.isLeftOver;
        case QEvent::MouseButtonDblClick:  // follows its press
            return click_.isLeftOver;
        case QEvent::MouseButtonRelease:
            return std::exchange(click_.isLeftOver, false);
        default:
            return false;
    }
}

// Who clicks twice means the widget that got the first one, such as a word or an arrow, and nothing that has
// come in its place.
bool Input::IsSecondClick(QWindow& window, const QMouseEvent& press) {
    const QStyleHints& usual = *QGuiApplication::styleHints();
    // Each press replaces the place and the time of the last one, even if it is swallowed. A third
    // click is thus measured from the second, while the widget stays that of the first.
    const QPointF way = press.globalPosition() - std::exchange(click_.place, press.globalPosition());
    // Unsigned: should the clock step back, the difference becomes huge and the press starts a new
    // series.
    const quint64 pause = press.timestamp() - std::exchange(click_.time, press.timestamp());
    QWidget* const top = QWidget::find(window.winId());
    QWidget* const inner = top ? top->childAt(press.position().toPoint()) : nullptr;
    // Where no child lies under the pointer, the window itself counts as the widget.
    QWidget* const widget = inner ? inner : top;
    const bool isMouse = press.deviceType() == QInputDevice::DeviceType::Mouse;
    const int reach = isMouse ? usual.mouseDoubleClickDistance() : usual.touchDoubleTapDistance();
    // Both ways count separately, not the distance as the crow flies. With an interval of 400, a
    // press 399 ms later still belongs to the series, one at 400 starts a new one.
    const bool isNext = std::max(std::abs(way.x()), std::abs(way.y())) <= reach &&
                        pause < static_cast<quint64>(usual.mouseDoubleClickInterval());
    // A new series begins with its own widget, so its first press is never left over. If the first
    // widget has been deleted since, the QPointer is null and differs from whatever has come in
    // its place.
    if (!isNext) click_.widget = widget;
    return click_.widget != widget;
}

// One press is for one button. In a field a held key goes on typing. The desktop's repeats may come as
// releases and presses, two at a time.
bool Input::IsHeld(const QWindow& window, const QKeyEvent& press) const {
    const bool isButtonKey =
        press.key() == Qt::Key_Return || press.key() == Qt::Key_Enter || press.key() == Qt::Key_Space;
    // A repeat that comes as release and press has the same key and the same timestamp in both,
    // which is what release_ was kept for.
    const bool isRepeated =
        press.isAutoRepeat() || (press.key() == release_.key && press.timestamp() == release_.time);
    // A focused widget that accepts an input method counts as a field, where a held space goes on
    // typing. Return and Enter don't repeat even there.
    const auto* const focused = qobject_cast<const QWidget*>(window.focusObject());
    const bool isTyped =
        press.key() == Qt::Key_Space && focused && focused->testAttribute(Qt::WA_InputMethodEnabled);
    return isButtonKey && isRepeated && !isTyped;
}

bool Input::TakeKey(const QObject& receiver, QKeyEvent& event) {
    // An open list is a window of its own, but its keys are its window's. Menus and questions keep theirs.
    const QObject* const list = static_cast<const QWidget&>(receiver).window();
    // Qt makes the window of an open list a child of its combo box. From there Find gets to the
    // watched field, which it can't from the list, as it stops at windows.
    const bool isList = qobject_cast<const QComboBox*>(list->parent()) != nullptr;
    if (!Find(isList ? list->parent() : &receiver).view) return false;
    event.accept();
    // Buttons show that they have the focus only in a window that is used with the keyboard.
    static_cast<const QWidget&>(receiver).window()->setAttribute(Qt::WA_KeyboardFocusChange);
    // Accepting it makes Qt send the key as a press instead of looking for a shortcut. That press
    // follows and is queued, so queuing this one too would type it twice.
    if (event.type() == QEvent::ShortcutOverride) return true;
    // A key that is held is released once.
    if (event.type() == QEvent::KeyRelease && event.isAutoRepeat()) return true;
    Desktop::OfThread().Append(FromQt(event));
    return true;
}

// What an input method commits is typed; what it only proposes is the widget's.
bool Input::TakeText(QObject& receiver, const QInputMethodEvent& event) {
    // With nothing committed, the widget handles the event itself and shows the proposal.
    if (event.commitString().isEmpty() || !Find(&receiver).view) return false;
    Desktop::OfThread().Append(window::KeyPress{0, FromQt(event.commitString())});
    // The widget gets the rest without the committed text, which would otherwise be in it twice:
    // once from here, once from the queue.
    QInputMethodEvent proposed(event.preeditString(), event.attributes());
    receiver.event(&proposed);
    return true;
}

// Queues the event in units of the view's widget and lets the receiver have it too, so that a
// button still looks pressed.
bool Input::TakeMouse(const Watched& target, const QWidget& receiver, const QMouseEvent& event) {
    const bool isRight = event.button() == Qt::RightButton;
    uint32_t message = WM_MOUSEMOVE;
    if (event.type() == QEvent::MouseButtonPress) message = isRight ? WM_RBUTTONDOWN : WM_LBUTTONDOWN;
    if (event.type() == QEvent::MouseButtonRelease) message = isRight ? WM_RBUTTONUP : WM_LBUTTONUP;
    // The second press of a quick right click counts as a plain one.
    if (event.type() == QEvent::MouseButtonDblClick) message = isRight ? WM_RBUTTONDOWN : WM_LBUTTONDBLCLK;
    // Here WM_LBUTTONUP just stands for the release of any button but the right one. The middle
    // button's pastes, and true keeps the widget from pasting as well.
    if (event.button() == Qt::MiddleButton && message == WM_LBUTTONUP)
        Desktop::OfThread().Append(target.window,
                                   [this, window = target.window] { screen_.PasteSelected(window); });
    // Moves carry no button and have to pass. Presses and releases of other buttons end here.
    if (message != WM_MOUSEMOVE && !isRight && event.button() != Qt::LeftButton)
        return event.button() == Qt::MiddleButton && message == WM_LBUTTONUP;
    // The position is relative to the receiver. In an inner widget at 10, 4 a click at 5, 5
    // becomes 15, 9, and with a unit of 1.5 pixels 10, 6 is queued. Find guarantees that the
    // target is around the receiver, as mapTo demands.
    const QPoint position = receiver.mapTo(&target.view->GetWidget(), event.position().toPoint());
    Desktop::OfThread().Append(
        window::MouseEvent{target.window, message, {ToUnits(position.x()), ToUnits(position.y())}});
    return false;
}

bool Input::TakeOfTopLevel(const Watched& topLevel, QEvent& event) {
    Desktop& desktop = Desktop::OfThread();
    switch (event.type()) {
        case QEvent::Close:
            // The window decides whether it closes. Ignoring the event and returning true leave it
            // open until the queue gets to WM_CLOSE.
            desktop.Append(topLevel.window,
                           [window = topLevel.window] { SendMessage(window, WM_CLOSE, 0, 0); });
            event.ignore();
            return true;
        case QEvent::WindowActivate:
            desktop.Activate(topLevel.window);
            return false;
        case QEvent::WindowDeactivate:
            // Another window of ours tells by itself that it has become active, and questions take the focus.
            if (!QApplication::activeWindow()) desktop.Activate(HWND::None);
            return false;
        default:
            // Just Resize gets here, as eventFilter passes on no other type.
            topLevel.view->OnResized();
            return false;
    }
}

}  // namespace screen
