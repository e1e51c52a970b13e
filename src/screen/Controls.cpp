/*
 * Shows texts, buttons, edit boxes, addresses, progress bars, dates and tabs as Qt widgets.
 * ShowClass brings the state of the window object into the widget. Input goes back in two ways:
 * clicks and picked dates as functions through Append, and keys through PassKey, which lets the
 * widget work on the key and then reports a changed value. The map at the end ties class names to
 * makers; buttons have a maker of their own, because one class name stands for three kinds of
 * widget.
 */
#include "platform/window/Edit.h"
#include "screen/View.h"

namespace screen {

namespace {

using window::Button;
using window::Edit;
using window::Static;
using window::Window;

// The input box that begins level with a text or an icon, which is then drawn in the middle of its height.
const Window* FindBoxBeside(const Window& shown) {
    const Window* const parent = shown.GetParent();
    if (!parent) return nullptr;
    // The tops must be equal to the unit, and the first match in the order of the children wins.
    // Buttons count too, so a text beside a check box is aligned with it.
    const auto found = std::ranges::find_if(parent->GetChildren(), [&](const Window* sibling) {
        return sibling->GetPlace().y == shown.GetPlace().y &&
               (IsInputBox(*sibling) || sibling->GetClass() == u"BUTTON");
    });
    return found == parent->GetChildren().end() ? nullptr : *found;
}

class StaticView final : public ViewOf<Static, QLabel> {
  public:
    explicit StaticView(QWidget* pane) : ViewOf(pane) { widget.setTextFormat(Qt::PlainText); }

  protected:
    QRect GetPixels(const Window& shown) const override {
        QRect place = View::GetPixels(shown);
        // A line of text is never cut, though its font may need more than the window has.
        int least = shown.GetText().empty() ? 0 : widget.fontMetrics().height();
        // With a font 17 pixels high, a text 13 high beside a box 23 high becomes max(17, 23) = 23
        // high.
        if (const Window* const box = FindBoxBeside(shown))
            least = std::max(least, View::GetPixels(*box).height());
        // A window without height is meant to show nothing and stays so.
        if (place.height() > 0) place.setHeight(std::max(place.height(), least));
        return place;
    }

    void ShowClass(Static& shown) override {
        const uint32_t type = shown.GetStyle() & SS_TYPEMASK;
        if (type == SS_ETCHEDVERT) {
            // The style alone doesn't settle the direction here; the longer side does. The return
            // skips text and image.
            widget.setFrameShape(widget.width() > widget.height() ? QFrame::HLine : QFrame::VLine);
            widget.setForegroundRole(QPalette::Mid);
            return;
        }
        int height = 0;
        // An image goes before a text; an empty size means that there is none.
        if (GetSize(shown.GetImage()) != Size()) {
            // Making a pixmap is work that a mere repeat of ShowClass shouldn't cost.
            if (image_ != shown.GetImage()) {
                image_ = shown.GetImage();
                widget.setPixmap(ToPixmap(image_, widget));
            }
            height = widget.height();
        } else {
            height = ShowText(shown);
        }
        const Window* const box = FindBoxBeside(shown);
        const int room = box ? View::GetPixels(*box).height() : widget.height();
        // A text that needs more height than the box beside it, such as one of several lines,
        // begins at the top instead, unless the style asks for the middle.
        const bool isCentered = (box && height <= room) || shown.HasStyle(SS_CENTERIMAGE);
        // The margin at the bottom takes away what exceeds the box. With a widget 40 high and a
        // box 23 high it is 17, so the text is centered in the upper 23 pixels, level with the
        // box.
        widget.setContentsMargins(0, 0, 0, isCentered ? std::max(widget.height() - room, 0) : 0);
        widget.setAlignment((type == SS_RIGHT ? Qt::AlignRight : Qt::AlignLeft) |
                            (isCentered ? Qt::AlignVCenter : Qt::AlignTop));
    }

    // What is cut can at least be read here.
    void ShowTip(QPoint at) override {
        // The widget holds the shortened text and text_ the whole one, so a difference means that
        // it was cut. A tip of its own goes first, and an image has no text to show.
        const bool isCut = ToQt(text_) != widget.text() && GetSize(image_) == Size();
        if (isCut && GetTip().empty()) return QToolTip::showText(at, ToTip(text_), &widget);
        View::ShowTip(at);
    }

  private:
    // Gives the height that it takes.
    int ShowText(const Static& shown) {
        const QFontMetrics metrics = widget.fontMetrics();
        text_ = shown.GetText();
        QString text = ToQt(text_);
        // Wrapping needs room for two lines. At a line spacing of 17, a height of 33 gives one
        // line that is cut with an ellipsis, and 34 gives wrapped text.
        const bool isOneLine = shown.HasStyle(SS_ENDELLIPSIS) || widget.height() < 2 * metrics.lineSpacing();
        if (isOneLine) text = metrics.elidedText(text, Qt::ElideRight, widget.width());
        widget.setWordWrap(!isOneLine);
        if (text != widget.text()) widget.setText(text);
        // Only the width limits the text here; the height of 0 lets the rectangle grow downwards
        // to what the wrapped lines need.
        return isOneLine ? metrics.height()
                         : metrics.boundingRect(0, 0, widget.width(), 0, Qt::TextWordWrap, text).height();
    }

    std::u16string text_;
    Image image_;
};

// The same code serves push buttons, check boxes and radio buttons. The base depends on the
// template parameter, so its members have to be reached through this->.
template <class Widget>
class ButtonView final : public ViewOf<Button, Widget> {
  public:
    explicit ButtonView(QWidget* pane) : ViewOf<Button, Widget>(pane) {
        // Radio buttons with the same parent would otherwise clear each other in Qt. Which one is
        // checked is for the window objects to say.
        this->widget.setAutoExclusive(false);
        // The clicked signal comes from the user only; setChecked in ShowClass doesn't raise it,
        // so showing a state can't come back as a click.
        QObject::connect(&this->widget, &QAbstractButton::clicked,
                         [this] { this->template Append<Button>([](Button& button) { button.Click(); }); });
    }

  protected:
    void ShowClass(Button& shown) override {
        Widget& button = this->widget;
        const QString text = WithoutMnemonics(shown.GetText());
        if (text != button.text()) button.setText(text);
        // Has no effect on a push button, which isn't checkable.
        button.setChecked(shown.IsChecked());
        // Only the image may follow this return; anything added below would be skipped while the
        // image stays the same.
        if (image_ == shown.GetImage()) return;
        image_ = shown.GetImage();
        // An icon is handed on as one; any other kind of image takes the way over a pixmap.
        const Icon* const icon = std::get_if<Icon>(&image_);
        button.setIcon(icon ? ToQt(*icon) : QIcon(ToPixmap(image_, button)));
        const Size size = GetSize(image_);
        button.setIconSize(ToPixels(Rect{0, 0, size.width, size.height}).size());
    }

  private:
    Image image_;
};

std::unique_ptr<View> MakeButton(const Window& shown, QWidget* pane) {
    // The cast relies on the map below, which has this maker under the class of buttons only.
    const Button& button = static_cast<const Button&>(shown);
    if (button.IsCheckBox()) return std::make_unique<ButtonView<QCheckBox>>(pane);
    if (button.IsRadio()) return std::make_unique<ButtonView<QRadioButton>>(pane);
    return std::make_unique<ButtonView<QPushButton>>(pane);
}

class EditView final : public ViewOf<Edit, QLineEdit> {
  public:
    explicit EditView(QWidget* pane) : ViewOf(pane) {
        // A dropped text would change the widget without passing PassKey, and the window object
        // wouldn't learn of it.
        widget.setAcceptDrops(false);
        widget.setTextMargins(ToPixels(2), 0, ToPixels(2), 0);
    }

    void PassKey(Window& target, QKeyEvent& key) override {
        Edit& edit = static_cast<Edit&>(target);
        // A key without a code carries only text, which is inserted directly. Read-only stops
        // typing but not a call of insert, hence the check here. Keys with a code go to the
        // widget, which minds it by itself.
        if (key.key() == 0 && !edit.IsReadOnly())
            widget.insert(key.text());
        else if (key.key() != 0)
            widget.event(&key);
        const std::u16string text = FromQt(widget.text());
        // Moving the caret or a refused key leaves the text alone, and then no change is reported.
        if (text == edit.GetText()) return;
        edit.Change(text);
    }

  protected:
    QRect GetPixels(const Window& shown) const override {
        const QRect place = View::GetPixels(shown);
        const int margin = ToPixels(3);  // of an address, which has the frame and the dots
        // At one pixel to the unit, a field of 30 by 20 shrinks to 24 by 14 and leaves the frame
        // and the dots of the box visible.
        return IsField(shown) ? place.adjusted(margin, margin, -margin, -margin) : place;
    }

    void ShowColors(const ControlColors& colors) override {
        View::ShowColors(colors, QPalette::Base, QPalette::Text);
    }

    void ShowClass(Edit& shown) override {
        widget.setFrame(!IsField(shown));
        widget.setAlignment(IsField(shown) ? Qt::AlignHCenter : Qt::AlignLeft);
        widget.setReadOnly(shown.IsReadOnly());
        widget.setEchoMode(shown.IsPassword() ? QLineEdit::Password : QLineEdit::Normal);
        // Writing an equal text would lose the selection and the undo steps. After a real change
        // setText leaves the caret at the end, so it is put back.
        if (const QString text = ToQt(shown.GetText()); text != widget.text()) {
            const int caret = widget.cursorPosition();
            widget.setText(text);
            widget.setCursorPosition(caret);
        }
        // Comes after the text, as the positions refer to the new one. Equal ends only place the
        // caret; 2 to 5 selects 3 characters from 2 on. Without a wish the user's selection stays.
        if (const auto wanted = shown.TakeWantedSelection()) {
            widget.setCursorPosition(wanted->end);
            if (wanted->begin != wanted->end) widget.setSelection(wanted->begin, wanted->end - wanted->begin);
        }
    }

  private:
    static bool IsField(const Window& shown) {
        // A field of an address is shown by the same view as other edit boxes; only its type tells
        // it apart.
        return dynamic_cast<const window::AddressField*>(&shown) != nullptr;
    }
};

// ---- an address: a box around four frameless fields

class FieldFrame final : public QFrame {
  public:
    using QFrame::QFrame;

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        QStyleOptionFrame option;
        option.initFrom(this);
        option.state |= QStyle::State_Sunken;
        // The focus is in one of the fields, never in the sense of the frame alone, so a focused
        // child lights up the whole box.
        option.state.setFlag(QStyle::State_HasFocus, isAncestorOf(QApplication::focusWidget()));
        option.lineWidth = 1;
        style()->drawPrimitive(QStyle::PE_PanelLineEdit, &option, &painter, this);
        // The dots are centered on the quarters: at a width of 200 on 50, 100 and 150, each in a
        // strip 8 pixels wide.
        for (int i = 1; i < 4; ++i)
            painter.drawText(QRect(width() * i / 4 - 4, 0, 8, height()), Qt::AlignCenter, ".");
    }
};

class AddressView final : public ViewOf<window::AddressBox, FieldFrame> {
  public:
    explicit AddressView(QWidget* pane) : ViewOf(pane) {}

  protected:
    // The frame has nothing to take over; the numbers are in the fields, which have views of their
    // own.
    void ShowClass(window::AddressBox&) override {}
};

// ---- progress, dates, tabs

class ProgressView final : public ViewOf<window::ProgressBar, QProgressBar> {
  public:
    explicit ProgressView(QWidget* pane) : ViewOf(pane) { widget.setTextVisible(false); }

  protected:
    void ShowClass(window::ProgressBar& shown) override {
        widget.setOrientation(shown.HasStyle(PBS_VERTICAL) ? Qt::Vertical : Qt::Horizontal);
        // The range goes first, because Qt ignores a value outside the range that holds at that
        // moment.
        widget.setRange(shown.GetMinimum(), shown.GetMaximum());
        widget.setValue(shown.GetPosition());
    }
};

class DateView final : public ViewOf<window::DatePicker, QDateEdit> {
  public:
    explicit DateView(QWidget* pane) : ViewOf(pane) {
        widget.setCalendarPopup(true);
        QCalendarWidget* const calendar = widget.calendarWidget();
        // A day can be picked by mouse or by keyboard. Both only note the date; it is handed over
        // when the calendar has closed.
        for (const auto picked : {&QCalendarWidget::clicked, &QCalendarWidget::activated})
            QObject::connect(calendar, picked, [this](const QDate& date) { *picked_ = date; });
        // Qt closes the calendar before it tells what was picked.
        calendar->parentWidget()->installEventFilter(&closing_);
        closing_.onClosed = [this] {
            // Runs later from the queue, when the picked date has arrived. The exchange empties it
            // for the next opening; if nothing was picked it is invalid, and the calendar just
            // closes.
            Append<window::DatePicker>([picked = picked_](window::DatePicker& box) {
                const QDate date = std::exchange(*picked, {});
                if (date.isValid() && date != ToDate(box)) box.Change(ToTime(date));
                // Asked after Change, whose consequences may include the end of this window.
                if (box.GetHandle() != HWND::None) box.CloseCalendar();
            });
        };
    }

    void PassKey(Window& target, QKeyEvent& key) override {
        // F4 and Alt+Down open the calendar and don't reach the widget, which would otherwise take
        // Down as a step of the date.
        const bool opens = key.key() == Qt::Key_F4 ||
                           (key.key() == Qt::Key_Down && key.modifiers().testFlag(Qt::AltModifier));
        if (opens) return OpenCalendar();
        widget.event(&key);
        auto& picker = static_cast<window::DatePicker&>(target);
        // Only a key that leads to another date is reported.
        if (widget.date() != ToDate(picker)) picker.Change(ToTime(widget.date()));
    }

  protected:
    void ShowColors(const ControlColors& colors) override {
        View::ShowColors(colors, QPalette::Base, QPalette::Text);
    }

    void ShowClass(window::DatePicker& shown) override {
        if (const QDate date = ToDate(shown); date != widget.date()) widget.setDate(date);
    }

  private:
    static QDate ToDate(const window::DatePicker& picker) {
        const SYSTEMTIME& date = picker.GetDate();
        return {date.wYear, date.wMonth, date.wDay};
    }
    static SYSTEMTIME ToTime(const QDate& date) {
        // The fields that aren't named, such as the time of day, become zero.
        return {.wYear = static_cast<uint16_t>(date.year()),
                .wMonth = static_cast<uint16_t>(date.month()),
                .wDay = static_cast<uint16_t>(date.day())};
    }

    // Qt has only the mouse for it.
    void OpenCalendar() {
        // The place of the arrow is asked from the style as that of a combo box, and a left press
        // is sent there as if the mouse had done it.
        QStyleOptionComboBox option;
        option.initFrom(&widget);
        const QPointF arrow =
            widget.style()
                ->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxArrow, &widget)
                .center();
        QMouseEvent press(QEvent::MouseButtonPress, arrow, widget.mapToGlobal(arrow), Qt::LeftButton,
                          Qt::LeftButton, {});
        widget.event(&press);
    }

    struct Closing : QObject {
        std::function<void()> onClosed;
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::Hide) onClosed();
            // The event is only watched; true would keep it from the calendar.
            return false;
        }
    };
    // As a member of the derived class it is destroyed before the widget of the base, and Qt then
    // drops the filter. So no late hide event calls into a view that is half gone.
    Closing closing_;
    // Shared with the queued function, which may run after this view has gone.
    const std::shared_ptr<QDate> picked_ = std::make_shared<QDate>();
};

class TabsView final : public ViewOf<window::TabControl, QWidget> {
  public:
    explicit TabsView(QWidget* pane) : ViewOf(pane), tabs_(&widget) {
        tabs_.setDocumentMode(true);
        tabs_.setExpanding(false);
        tabs_.setFocusPolicy(Qt::NoFocus);
        // Clicks on the tabs don't take the focus, but a focus given to the control goes on to the
        // tab bar.
        widget.setFocusProxy(&tabs_);
        // Unlike a change of the current tab, this signal isn't raised by setCurrentIndex, so
        // ShowClass can't set off a Pick.
        QObject::connect(&tabs_, &QTabBar::tabBarClicked, [this](int index) {
            Append<window::TabControl>([=](window::TabControl& tabs) { tabs.Pick(index); });
        });
    }

  protected:
    void ShowClass(window::TabControl& shown) override {
        const std::vector<std::u16string>& labels = shown.GetLabels();
        // Surplus tabs go from the end and the others are reused: of 5 tabs for 3 labels, 4 and 3
        // are removed. With 2 tabs for 3 labels, the loop below adds one when it reaches 2.
        while (tabs_.count() > std::ssize(labels))
            tabs_.removeTab(tabs_.count() - 1);
        for (int i = 0; i < std::ssize(labels); ++i) {
            const QString label = WithoutMnemonics(labels[static_cast<size_t>(i)]);
            if (i == tabs_.count()) tabs_.addTab(label);
            if (tabs_.tabText(i) != label) tabs_.setTabText(i, label);
        }
        // Has to follow the loop, since Qt ignores an index that has no tab yet.
        tabs_.setCurrentIndex(shown.GetCurSel());
        tabs_.setGeometry(0, 0, widget.width(), ToPixels(window::TabControl::kRowHeight));
    }

  private:
    // A child of the widget, yet a member: it is destroyed first and leaves its parent, so the
    // widget doesn't delete it again.
    QTabBar tabs_;
};

}  // namespace

const std::map<std::u16string_view, ViewMaker> kControls = {
    {u"STATIC", MakeOne<StaticView>},
    {u"BUTTON", MakeButton},
    {u"EDIT", MakeOne<EditView>},
    {u"SysIPAddress32", MakeOne<AddressView>},
    {u"msctls_progress32", MakeOne<ProgressView>},
    {u"SysDateTimePick32", MakeOne<DateView>},
    {u"SysTabControl32", MakeOne<TabsView>},
};

}  // namespace screen
