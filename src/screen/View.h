// What shows one window: a widget that is made to look like the window's state. What the user does to the
// widget is appended to the queue. That may have changed it, so it is then made to look like the state again.
#pragma once

#include "platform/window/Desktop.h"
#include "screen/Looks.h"

namespace screen {

class View {
  public:
    explicit View(QWidget* widget) : widget_(widget) {}
    virtual ~View() = default;
    View(const View&) = delete;
    View& operator=(const View&) = delete;

    QWidget& GetWidget() const { return *widget_; }
    virtual QWidget& GetPane() { return *widget_; }  // has the widgets of the window's children

    void Show(window::Window& shown);
    const std::u16string& GetTip() const { return tip_; }
    bool DrawsItself() const { return !drawing_.empty(); }
    void Draw() const;

    // A key or a text that no map has swallowed.
    virtual void PassKey(window::Window&, QKeyEvent&) {}
    virtual void ClickRight(QPoint) {}  // where on the desktop
    virtual bool ScrollsItself() const { return false; }
    virtual void ShowTip(QPoint at);
    void ShowCursor(Cursor cursor);
    virtual void OnResized() {}  // by the user; only of a window on the desktop

  protected:
    virtual QRect GetPixels(const window::Window& shown) const;
    // What is special to the class. Signals that come meanwhile aren't the user's.
    virtual void ShowState(window::Window& shown) = 0;
    virtual void ShowColors(const ControlColors& colors);
    void ShowColors(const ControlColors& colors, QPalette::ColorRole background, QPalette::ColorRole text);

    template <class Class, class Act>
    void Append(Act act) const {
        if (isShowing_) return;
        window::Desktop::OfThread().Append(window_, [=, window = window_] { act(*As<Class>(window)); });
    }

  private:
    const std::unique_ptr<QWidget> widget_;
    HWND window_ = HWND::None;
    bool isShowing_ = false;
    QRect place_;
    Font font_;
    ControlColors colors_;
    Drawing drawing_;
    std::u16string tip_;
    Cursor cursor_ = Cursor::Arrow;  // or the widget's own
};

template <class Class, class Widget>
class ViewOf : public View {
  protected:
    explicit ViewOf(QWidget* pane) : View(new Widget(pane)), widget(static_cast<Widget&>(GetWidget())) {}

    void ShowState(window::Window& shown) final { ShowClass(static_cast<Class&>(shown)); }
    virtual void ShowClass(Class& shown) = 0;

    Widget& widget;
};

bool IsInputBox(const window::Window& window);

// The window's class decides which.
std::unique_ptr<View> MakeView(const window::Window& shown, QWidget* pane);

using ViewMaker = std::unique_ptr<View> (*)(const window::Window& shown, QWidget* pane);
template <class Special>
std::unique_ptr<View> MakeOne(const window::Window&, QWidget* pane) {
    return std::make_unique<Special>(pane);
}
extern const std::map<std::u16string_view, ViewMaker> kControls;
extern const std::map<std::u16string_view, ViewMaker> kLists;
extern const std::map<std::u16string_view, ViewMaker> kBars;
extern const std::map<std::u16string_view, ViewMaker> kPanes;

}  // namespace screen
