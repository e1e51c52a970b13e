/*
 * Shows toolbars and status bars as Qt widgets. ShowClass copies the state of the window object
 * into the widget, which then paints and finds what lies under the mouse from that copy. Clicks
 * and a toolbar's requests for a tip go the other way, as functions given to Append that work on
 * the window object. The map at the end ties the window class names to the makers of the views.
 */
#include "platform/window/Bars.h"

#include "screen/View.h"

namespace screen {

namespace {

using window::StatusBar;
using window::StatusPane;
using window::Toolbar;
using window::ToolButton;

// Compares what a button is built from. Enabled and checked are left out on purpose: ShowClass
// sets them on the buttons that exist, so a change of these needs no Rebuild.
bool AreAlike(const ToolButton& a, const ToolButton& b) {
    return a.id == b.id && a.icon == b.icon && a.isCheck == b.isCheck && a.text == b.text;
}

class ToolbarView final : public ViewOf<Toolbar, QWidget> {
  public:
    explicit ToolbarView(QWidget* pane) : ViewOf(pane), row_(&widget) {
        row_.setContentsMargins(ToPixels(4), 0, ToPixels(4), 0);
        row_.setSpacing(ToPixels(2));
        // Stays behind the buttons, because Rebuild inserts before it, and so keeps them on the
        // left at their own width.
        row_.addStretch();
    }

    void ShowTip(QPoint at) override {
        const QWidget* const below = widget.childAt(widget.mapFromGlobal(at));
        // The place in widgets_ is also the place in buttons_, so the two must keep the same
        // length and order. Between the buttons childAt gives null and no tip is asked for.
        const auto button = std::ranges::find(widgets_, below);
        if (!below || button == widgets_.end()) return;
        const uint32_t id = buttons_[static_cast<size_t>(button - widgets_.begin())].id;
        Append<Toolbar>([=, owner = &widget](Toolbar& toolbar) {
            QToolTip::showText(at, ToTip(toolbar.AskForTip(id)), owner);
        });
    }

  protected:
    void ShowClass(Toolbar& shown) override {
        const std::vector<ToolButton>& buttons = shown.GetButtons();
        // Compared with the buttons of the last time, so buttons_ may be replaced only after this.
        if (!std::ranges::equal(buttons, buttons_, AreAlike)) Rebuild(buttons);
        buttons_ = buttons;
        for (size_t i = 0; i < buttons.size(); ++i) {
            auto* const button = qobject_cast<QToolButton*>(widgets_[i]);
            // A separator is a plain QWidget; the cast gives null for it, and it has no state to
            // set.
            if (!button) continue;
            button->setEnabled(buttons[i].isEnabled);
            button->setChecked(buttons[i].isChecked);
        }
    }

  private:
    void Rebuild(const std::vector<ToolButton>& buttons) {
        // Emptying widgets_ first makes its size the next index from 0 on. Deleting a widget also
        // takes it out of the row, where only the stretch remains. Three new buttons then go in at
        // 0, 1 and 2, and the stretch moves to 3.
        qDeleteAll(std::exchange(widgets_, {}));
        for (const ToolButton& button : buttons) {
            row_.insertWidget(static_cast<int>(widgets_.size()),
                              button.id == 0 ? MakeLine() : MakeButton(button));
            // The size hasn't grown yet, so it is still the index of the widget just inserted.
            widgets_.push_back(row_.itemAt(static_cast<int>(widgets_.size()))->widget());
        }
    }

    QWidget* MakeLine() {
        auto* const line = new QWidget(&widget);
        line->setFixedSize(1, ToPixels(16));
        line->setBackgroundRole(QPalette::Mid);
        line->setAutoFillBackground(true);
        return line;
    }

    QWidget* MakeButton(const ToolButton& shown) {
        auto* const button = new QToolButton(&widget);
        button->setAutoRaise(true);
        // A click must not take the keyboard away from the control that has it.
        button->setFocusPolicy(Qt::NoFocus);
        button->setCheckable(shown.isCheck);
        button->setIcon(ToQt(shown.icon));
        button->setIconSize({ToPixels(16), ToPixels(16)});
        button->setText(WithoutMnemonics(shown.text));
        button->setToolButtonStyle(shown.text.empty() ? Qt::ToolButtonIconOnly
                                                      : Qt::ToolButtonTextBesideIcon);
        button->setMinimumSize(ToPixels(24), ToPixels(24));
        // Qt toggles a checkable button by itself at the click; the next ShowClass sets it to what
        // the toolbar says. The id is captured by value, as the button description doesn't outlive
        // Rebuild.
        QObject::connect(button, &QToolButton::clicked, [this, id = shown.id] {
            Append<Toolbar>([=](Toolbar& toolbar) { toolbar.Press(id); });
        });
        return button;
    }

    QHBoxLayout row_;
    std::vector<ToolButton> buttons_;
    std::vector<QWidget*> widgets_;  // one for each
};

// ---- status bar

class PaneRow final : public QWidget {
  public:
    using QWidget::QWidget;
    std::vector<std::pair<QRect, StatusPane>> panes;
    std::function<void(size_t pane)> onClick;

    // Painting and tips both use this, so a tip finds a text cut exactly when it is painted cut.
    QString GetCutText(const QRect& place, const StatusPane& pane) const {
        return fontMetrics().elidedText(ToQt(pane.text), Qt::ElideRight, PlaceText(place, pane).width());
    }

  protected:
    void mouseReleaseEvent(QMouseEvent* event) override {
        // The index goes to onClick, which is called unchecked; StatusBarView sets it in its
        // constructor.
        for (size_t i = 0; i < panes.size(); ++i)
            if (event->button() == Qt::LeftButton && panes[i].first.contains(event->pos())) onClick(i);
    }

    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(0, 0, width(), 1, palette().color(QPalette::Mid));
        for (const auto& [place, pane] : panes) {
            // An empty pane gets no dividing line either.
            if (!pane.icon && pane.text.empty()) continue;
            if (place.left() > 0)  // what stands side by side is about different things
                painter.fillRect(place.left() - 1, ToPixels(4), 1, height() - 2 * ToPixels(4) + 1,
                                 palette().color(QPalette::Mid));
            const QRect inside = PlaceText(place, pane);
            const int size = ToPixels(pane.icon.size.width);
            const QRect icon(place.left() + ToPixels(kMargin), inside.center().y() - size / 2, size, size);
            if (pane.icon) ToQt(pane.icon).paint(&painter, icon);
            painter.drawText(inside, Qt::AlignVCenter | Qt::TextSingleLine, GetCutText(place, pane));
        }
    }

  private:
    static constexpr int32_t kMargin = 4;

    static QRect PlaceText(const QRect& place, const StatusPane& pane) {
        const int margin = ToPixels(kMargin);
        // With an icon 16 wide and one pixel to the unit, the text begins 4 + 16 + 4 = 24 pixels
        // from the pane's left edge, without an icon 4. The 1 at the top leaves room for the line
        // across the bar.
        const int icon = pane.icon ? ToPixels(pane.icon.size.width) + margin : 0;
        return place.adjusted(margin + icon, 1, -margin, 0);
    }
};

class StatusBarView final : public ViewOf<StatusBar, PaneRow> {
  public:
    explicit StatusBarView(QWidget* pane) : ViewOf(pane) {
        widget.onClick = [this](size_t clicked) {
            Append<StatusBar>([=](StatusBar& bar) { bar.ClickPane(clicked); });
        };
    }

    void ShowTip(QPoint at) override {
        for (const auto& [place, pane] : widget.panes)
            if (place.contains(widget.mapFromGlobal(at))) {
                // A tip of its own goes first. Without one, the full text is shown if it is cut;
                // otherwise the empty tip is passed on.
                const bool isCut = pane.tip.empty() && widget.GetCutText(place, pane) != ToQt(pane.text);
                QToolTip::showText(at, ToTip(isCut ? pane.text : pane.tip), &widget, place);
            }
    }

  protected:
    void ShowClass(StatusBar& shown) override {
        widget.panes.clear();
        for (size_t i = 0; i < shown.GetPanes().size(); ++i)
            widget.panes.emplace_back(ToPixels(shown.GetPaneRect(i)), shown.GetPane(i));
        // The panes are painted by hand, so Qt has to be told that they have changed.
        widget.update();
    }
};

}  // namespace

const std::map<std::u16string_view, ViewMaker> kBars = {
    {u"ToolbarWindow32", MakeOne<ToolbarView>},
    {u"msctls_statusbar32", MakeOne<StatusBarView>},
};

}  // namespace screen
