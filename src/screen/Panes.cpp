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
        const Size size = GetSize();
        if (size == size_) return;
        window::Desktop::OfThread().Append(HWND::None, [window = window_, size] {
            const Rect place = GetPlace(window);
            MoveWindow(window, {place.x, place.y, size.width, size.height});
        });
    }

  protected:
    void ShowClass(Window& shown) override {
        window_ = shown.GetHandle();
        widget.setWindowTitle(ToQt(shown.GetText()));
        const Rect& place = shown.GetPlace();
        if (place.GetSize() == size_) return;
        size_ = place.GetSize();
        if (size_ != GetSize()) widget.resize(ToPixels(place).size());
    }

  private:
    Size GetSize() const { return {ToUnits(widget.width()), ToUnits(widget.height())}; }

    HWND window_ = HWND::None;
    Size size_;  // the heart's, when it was last shown
};

std::unique_ptr<View> MakePane(const Window&, QWidget* pane) {
    if (pane) return std::make_unique<PaneView>(pane);
    return std::make_unique<TopLevelView>(pane);
}

}  // namespace

const std::map<std::u16string_view, ViewMaker> kPanes = {
    {u"", MakePane},
    {u"#32770", MakePane},
};

}  // namespace screen
