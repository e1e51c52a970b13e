/*
 * Picks the view for a window by its class, and copies the window's state to the view's widget.
 * Show compares the state with what it copied last, so place, font, colours and tip reach Qt only
 * when they differ. While it runs, isShowing_ makes Append drop whatever the widget signals, so
 * the widget's echo isn't taken for an act of the user.
 */
#include "screen/View.h"

#include "platform/window/Panes.h"

namespace screen {

std::unique_ptr<View> MakeView(const window::Window& shown, QWidget* pane) {
    // The first map that knows the class wins, so the order matters if two of them have it. A
    // class that is in none gives null.
    for (const auto* const makers : {&kControls, &kLists, &kBars, &kPanes}) {
        const auto maker = makers->find(shown.GetClass());
        if (maker != makers->end()) return maker->second(shown, pane);
    }
    return nullptr;
}

bool IsInputBox(const window::Window& window) {
    constexpr std::u16string_view kClasses[] = {u"EDIT", u"COMBOBOX", u"SysDateTimePick32",
                                                u"SysIPAddress32"};
    return std::ranges::find(kClasses, window.GetClass()) != std::end(kClasses);
}

namespace {

// The text to its left tells what an input box is for.
std::u16string_view FindLabel(const window::Window& box) {
    const window::Window* label = nullptr;
    for (const window::Window* const sibling : box.GetParent()->GetChildren()) {
        const Rect& place = sibling->GetPlace();
        const bool isBefore = place.y == box.GetPlace().y && place.x < box.GetPlace().x;
        // The nearest one wins: for a box at x = 100 with texts at 10 and 60 on the same y, it is
        // the one at 60. A text even one unit higher or lower doesn't count.
        if (isBefore && sibling->GetClass() == u"STATIC" && !sibling->GetText().empty() &&
            (!label || place.x > label->GetPlace().x))
            label = sibling;
    }
    return label ? std::u16string_view(label->GetText()) : std::u16string_view();
}

}  // namespace

QRect View::GetPixels(const window::Window& shown) const {
    // The pane of a scrolling view moves as a whole.
    const auto* const scrolled = dynamic_cast<const window::ScrollView*>(shown.GetParent());
    const Point offset = scrolled ? scrolled->GetOffset() : Point();
    return ToPixels(shown.GetPlace().MovedBy(offset.x, offset.y));
}

void View::Show(window::Window& shown) {
    isShowing_ = true;
    window_ = shown.GetHandle();
    // Compared in pixels and with the scroll offset in it, so a scrolled pane counts as moved. The
    // label is looked up again only then.
    if (const QRect place = GetPixels(shown); shown.GetParent() && place != place_) {
        place_ = place;
        widget_->setGeometry(place);
        if (IsInputBox(shown)) widget_->setAccessibleName(ToQt(FindLabel(shown)));
    }
    if (const Font& font = shown.GetFont(); font != font_) {
        font_ = font;
        widget_->setFont(ToQt(font));
    }
    if (const ControlColors& colors = shown.GetColors(); colors != colors_) {
        colors_ = colors;
        ShowColors(colors);
    }
    if (tip_ != shown.GetTip()) {
        tip_ = shown.GetTip();
        widget_->setAccessibleDescription(ToQt(tip_));
    }
    // A drawing that has just become empty needs one more update, or the old one would stay on the
    // screen.
    if (!shown.GetDrawing().empty() || !drawing_.empty()) {
        drawing_ = shown.GetDrawing();
        widget_->update();
    }
    // With a window of the desktop its questions would be disabled, too.
    if (shown.GetParent()) widget_->setEnabled(!shown.HasStyle(WS_DISABLED));
    widget_->setFocusPolicy(shown.HasStyle(WS_TABSTOP) ? Qt::TabFocus : Qt::NoFocus);
    widget_->setUpdatesEnabled(!shown.IsPaintLocked());
    ShowState(shown);
    isShowing_ = false;
}

void View::Draw() const {
    QPainter painter(widget_.get());
    Replay(drawing_, painter);
}

void View::ShowTip(QPoint at) {
    QToolTip::showText(at, ToTip(tip_), widget_.get());
}

void View::ShowCursor(Cursor cursor) {
    if (std::exchange(cursor_, cursor) == cursor) return;
    if (cursor == Cursor::Arrow) return widget_->unsetCursor();
    widget_->setCursor(cursor == Cursor::Hand ? Qt::PointingHandCursor : Qt::SplitHCursor);
}

void View::ShowColors(const ControlColors& colors) {
    ShowColors(colors, QPalette::Window, QPalette::WindowText);
    widget_->setAutoFillBackground(colors.background.has_value());
}

void View::ShowColors(const ControlColors& colors, QPalette::ColorRole background, QPalette::ColorRole text) {
    // Starts afresh each time, so that a colour that is no longer given falls back to the usual
    // one instead of staying.
    QPalette palette;
    if (colors.background) palette.setColor(background, ToQt(*colors.background));
    if (colors.text) palette.setColor(text, ToQt(*colors.text));
    widget_->setPalette(palette);
}

}  // namespace screen
