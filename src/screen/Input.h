// Turns what reaches the widgets into entries of the thread's queue.
#pragma once

#include "screen/View.h"

namespace screen {

class Input final : public QObject {
  public:
    explicit Input(QtScreen& screen);

    void Watch(HWND window, View& view);
    void Forget(const QObject& widget) { watched_.remove(&widget); }
    bool IsWatched(const QObject& widget) const { return watched_.contains(&widget); }
    bool Knows(const QObject& widget) const { return Find(&widget).view != nullptr; }

    bool eventFilter(QObject* receiver, QEvent* event) override;

  private:
    struct Watched {
        HWND window = HWND::None;
        View* view = nullptr;
    };
    // Of the widget or the nearest one around it, in the same window of the desktop.
    Watched Find(const QObject* receiver) const;

    // Whether it is left over from what the user did before: he hasn't seen yet what would get it.
    bool IsLeftOver(QWindow& window, const QEvent& event);
    bool IsSecondClick(QWindow& window, const QMouseEvent& press);
    bool IsHeld(const QWindow& window, const QKeyEvent& press) const;
    bool TakeKey(const QObject& receiver, QKeyEvent& event);
    bool TakeText(QObject& receiver, const QInputMethodEvent& event);
    bool TakeMouse(const Watched& target, const QWidget& receiver, const QMouseEvent& event);
    bool TakeOfTopLevel(const Watched& topLevel, QEvent& event);

    QtScreen& screen_;
    QHash<const QObject*, Watched> watched_;
    struct {
        QPointer<QWidget> widget;  // that got the first one of several
        QPointF place;
        quint64 time = 0;
        bool isLeftOver = false;  // until the button is released
    } click_;
    struct {
        int key = 0;
        quint64 time = 0;
    } release_;
};

}  // namespace screen
