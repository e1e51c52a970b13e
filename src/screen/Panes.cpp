/*
 * Shows the heart's general windows, splitters and scrolling views as Qt widgets. The table at the
 * end finds a maker by class name, and the view it makes copies the window's state to its widget
 * in ShowClass. What the user does goes the other way as queued work on the window, not as a
 * direct change from within a Qt event. Lengths are units in the heart and pixels in Qt, so each
 * crossing goes through ToPixels or ToUnits.
 */
#include "platform/window/Panes.h"

#include "screen/View.h"

namespace screen {

namespace {

using window::Window;

class PaneView final : public ViewOf<Window, QWidget> {
  public:
    explicit PaneView(QWidget* pane) : ViewOf(pane) {}

  protected:
    void ShowClass(Window&) override {}
};

class TopLevelView final : public ViewOf<Window, QWidget> {
  public:
    explicit TopLevelView(QWidget*) : ViewOf(nullptr) {}

    // The user has the last word about the size, also while something modal is open.
    void OnResized() override {
        // ShowClass sets size_ before it resizes the widget, so a resize to just that size ends
        // here. One that GetRoom cut down differs from size_ and is posted, and so the heart
        // learns the smaller size.
        const Size size = GetSize();
        if (size == size_) return;
        window::Desktop::OfThread().Post([window = window_, size] {
            // The place is read when the work runs, so a move made in between is kept and only the
            // size is replaced.
            const Rect place = GetPlace(window);
            MoveWindow(window, {place.x, place.y, size.width, size.height});
        });
    }

  protected:
    void ShowClass(Window& shown) override {
        window_ = shown.GetHandle();
        widget.setWindowTitle(ToQt(shown.GetText()));
        const Rect& place = shown.GetPlace();
        // After the user's resize the heart has its old size until the posted MoveWindow runs.
        // Showing a new title in that time must not set the widget back.
        if (place.GetSize() == size_) return;
        size_ = place.GetSize();
        if (size_ != GetSize()) widget.resize(ToPixels(place).size().boundedTo(GetRoom()));
    }

  private:
    Size GetSize() const { return {ToUnits(widget.width()), ToUnits(widget.height())}; }
    // What a window's title and borders leave of the screen, where there is a real one.
    QSize GetRoom() const {
        return QGuiApplication::platformName() == "offscreen"
                   ? QSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX)
                   : widget.screen()->availableSize() - QSize(ToPixels(2), ToPixels(32));
    }

    HWND window_ = HWND::None;
    Size size_;  // the heart's, when it was last shown
};

std::unique_ptr<View> MakePane(const Window&, QWidget* pane) {
    if (pane) return std::make_unique<PaneView>(pane);
    return std::make_unique<TopLevelView>(pane);
}

// ---- two panes

class SplitterView final : public ViewOf<window::Splitter, QWidget> {
  public:
    explicit SplitterView(QWidget* pane) : ViewOf(pane), dragged_(&widget) {
        // The mouse goes through the line to what lies below, so the drag isn't disturbed.
        dragged_.setAttribute(Qt::WA_TransparentForMouseEvents);
        dragged_.setAutoFillBackground(true);
        dragged_.setBackgroundRole(QPalette::Highlight);
        dragged_.hide();
    }

  protected:
    void ShowClass(window::Splitter& shown) override {
        // The panes move when the bar is dropped; until then a line tells where.
        if (shown.IsDragged()) {
            const int32_t width = window::Splitter::kBarWidth;
            dragged_.setGeometry(ToPixels({shown.GetDraggedPosition(), 0, width, shown.GetPlace().height}));
            dragged_.raise();
        }
        dragged_.setVisible(shown.IsDragged());
    }

  private:
    // As a member it ends before the base's widget, and so leaves its parent before that would
    // delete it.
    QWidget dragged_;
};

// ---- a scrolling view

class ScrollViewView final : public ViewOf<window::ScrollView, QWidget> {
  public:
    explicit ScrollViewView(QWidget* pane)
        : ViewOf(pane),
          client_(&widget),
          content_(&client_),
          vertical_(Qt::Vertical, &widget),
          horizontal_(Qt::Horizontal, &widget) {
        for (QScrollBar* const bar : {&vertical_, &horizontal_}) {
            bar->setSingleStep(ToPixels(kStep));
            QObject::connect(bar, &QScrollBar::valueChanged, [this] {
                // ScrollTo takes the whole offset, so whichever bar moved, both are read.
                Append<window::ScrollView>(
                    [offset = Point{ToUnits(horizontal_.value()), ToUnits(vertical_.value())}](
                        window::ScrollView& view) { view.ScrollTo(offset); });
            });
        }
    }

    QWidget& GetPane() override { return content_; }

  protected:
    void ShowClass(window::ScrollView& shown) override {
        const Rect client = shown.GetClientRect();
        const Size content = shown.GetContentSize();
        // Never smaller than the client area, so no range is negative. Content 300 high in a
        // client of 200 gives a range of 0 to 100; content of 150 counts as 200 and gives 0 to 0.
        const Size reach = {std::max(content.width, client.width), std::max(content.height, client.height)};
        client_.setGeometry(ToPixels(client));
        const Point offset = shown.GetOffset();
        content_.setGeometry(QRect({-ToPixels(offset.x), -ToPixels(offset.y)},
                                   ToPixels(Rect{0, 0, reach.width, reach.height}).size()));
        const int32_t width = window::ScrollView::kBarWidth;
        ShowBar(vertical_, shown.HasBar(true), {client.width, 0, width, client.height}, offset.y,
                reach.height - client.height, client.height);
        ShowBar(horizontal_, shown.HasBar(false), {0, client.height, client.width, width}, offset.x,
                reach.width - client.width, client.width);
    }

  private:
    static constexpr int32_t kStep = 16;

    static void ShowBar(QScrollBar& bar, bool isThere, const Rect& place, int32_t value, int32_t last,
                        int32_t page) {
        bar.setVisible(isThere);
        bar.setGeometry(ToPixels(place));
        // The range comes before the value, which Qt cuts to the range it has at that time.
        bar.setRange(0, ToPixels(last));
        bar.setPageStep(ToPixels(page));
        bar.setValue(ToPixels(value));
    }

    QWidget client_;
    // Declared after client_, its parent, and so destroyed before it.
    QWidget content_;  // moves as a whole
    QScrollBar vertical_;
    QScrollBar horizontal_;
};

}  // namespace

const std::map<std::u16string_view, ViewMaker> kPanes = {
    {u"", MakePane},
    {u"#32770", MakePane},
    {u"ControlHost", MakePane},
    {u"Splitter", MakeOne<SplitterView>},
    {u"ScrollView", MakeOne<ScrollViewView>},
};

}  // namespace screen
