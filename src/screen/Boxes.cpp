// Menus and questions. They open and return at once; the answer comes by the queue.
#include "screen/QtScreen.h"
#include "screen/View.h"

namespace screen {

using window::Desktop;

namespace {

// The box goes when the user has closed it, or with the window it belongs to. Either way that is the answer.
template <class Answer>
void AnswerWhenGone(QWidget& box, std::shared_ptr<const Answer> given,
                    std::function<void(Answer)> onAnswered) {
    // The signal comes from the destructor, so the answer is posted and onAnswered runs once the
    // box is gone. The value is read only then: whatever was last written to it counts. The shared
    // pointer keeps it alive beyond the box.
    QObject::connect(&box, &QObject::destroyed,
                     [=] { Desktop::OfThread().Post([=] { onAnswered(*given); }); });
}

// Not at once: Qt is still busy with the box.
void DeleteSoon(QWidget& box) {
    // If the box goes with its parent before this runs, the pointer is null, the delete does
    // nothing and no owner is activated.
    Desktop::OfThread().Post([closed = QPointer(&box)] {
        // Has to be read before the delete, since the box knows its parent only while it lives.
        const QPointer<QWidget> owner = closed ? closed->parentWidget() : nullptr;
        delete closed;
        if (owner) owner->activateWindow();  // not every desktop does
    });
}

// One button in three vocabularies: what Qt shows and reports, what the question names as its
// default, and what the caller gets.
struct QuestionButton {
    QMessageBox::StandardButton qt;
    DefaultButton asDefault;
    MessageResult answer;
};
constexpr QuestionButton kAbort = {QMessageBox::Abort, DefaultButton::Abort, MessageResult::Abort};
constexpr QuestionButton kRetry = {QMessageBox::Retry, DefaultButton::Retry, MessageResult::Retry};
constexpr QuestionButton kIgnore = {QMessageBox::Ignore, DefaultButton::Ignore, MessageResult::Ignore};
constexpr QuestionButton kOk = {QMessageBox::Ok, DefaultButton::Ok, MessageResult::Ok};
constexpr QuestionButton kCancel = {QMessageBox::Cancel, DefaultButton::Cancel, MessageResult::Cancel};
constexpr QuestionButton kYes = {QMessageBox::Yes, DefaultButton::Yes, MessageResult::Yes};
constexpr QuestionButton kNo = {QMessageBox::No, DefaultButton::No, MessageResult::No};

// The order matters: OpenQuestion takes the last button as the answer for a box that goes without
// a click. So YesNo gives No, OkCancel gives Cancel and a lone Ok gives Ok.
std::vector<QuestionButton> ButtonsOf(const Question& question) {
    switch (question.buttons) {
        case MessageButtons::AbortRetryIgnore:
            return {kAbort, kRetry, kIgnore};
        case MessageButtons::OkCancel:
            return {kOk, kCancel};
        case MessageButtons::RetryCancel:
            return {kRetry, kCancel};
        case MessageButtons::YesNo:
            return {kYes, kNo};
        case MessageButtons::YesNoCancel:
            return {kYes, kNo, kCancel};
        default:
            return {kOk};
    }
}

// A sign on a disc; the warning stands on a triangle.
Icon IconOf(const Question& question) {
    // Both grounds end inside an open fill attribute. The color completes it, and the piece that
    // draw adds next closes the shape and begins the white path of the sign, so the parts fit in
    // this order only.
    constexpr std::string_view kDisc = "<circle cx='16' cy='16' r='15' fill='";
    constexpr std::string_view kTriangle =
        "<path d='M16 2l15 27H1z' stroke-width='2' stroke-linejoin='round' fill='";
    constexpr std::string_view kExclamation = "M14 8h4v10h-4zM14 21h4v4h-4z";
    constexpr std::string_view kQuestion =
        "M10 12a6 6 0 1 1 9 5.2q-1.3.8-1.3 2.8h-3.4q0-3.5 2.4-5a2.6 2.6 0 1 0-3.3-3zM14 22h4v4h-4z";
    constexpr std::string_view kInformation = "M14 7h4v4h-4zM14 14h4v11h-4z";
    const auto draw = [](std::string_view ground, std::string_view color, std::string_view sign) {
        std::string drawing = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 32 32'>";
        drawing.append(ground)
            .append(color)
            .append("'/><path fill='#fff' d='")
            .append(sign)
            .append("'/></svg>");
        return Icon{std::make_shared<const std::string>(std::move(drawing)), {32, 32}};
    };
    switch (question.type) {
        case MessageType::Exclamation:
            return draw(kTriangle, "#e8760c", kExclamation);
        case MessageType::Question:
            return draw(kDisc, "#3584e4", kQuestion);
        case MessageType::Stop:
            // Has the sign of the warning; the ground and the color tell them apart.
            return draw(kDisc, "#e5383b", kExclamation);
        default:
            return draw(kDisc, "#3584e4", kInformation);
    }
}

}  // namespace

void QtScreen::OpenMenu(HWND owner, const std::vector<MenuItem>& items, Point onScreen,
                        std::function<void(uint32_t id)> onClosed) {
    const auto topLevel = GetTopLevel(owner);
    auto* const menu = new QMenu(topLevel.widget);
    // Stays 0 if the menu closes without a choice, so an item needs another id to be told from
    // that.
    const auto chosen = std::make_shared<uint32_t>(0);
    for (const MenuItem& item : items) {
        if (item.text.empty()) {
            menu->addSeparator();
            continue;
        }
        QAction* const action = menu->addAction(WithoutMnemonics(item.text));
        action->setEnabled(item.isEnabled);
        // Checkable only while checked. Qt's own toggling at a click does no harm to the state,
        // since the menu is built anew at each opening.
        action->setCheckable(item.isChecked);
        action->setChecked(item.isChecked);
        action->setData(item.id);
        QObject::connect(action, &QAction::triggered, [=] { *chosen = action->data().toUInt(); });
    }
    AnswerWhenGone<uint32_t>(*menu, chosen, std::move(onClosed));
    // Qt hides a menu before it triggers the chosen action. As the deletion is only posted, the
    // action can still write its id before the answer is read.
    QObject::connect(menu, &QMenu::aboutToHide, [=] { DeleteSoon(*menu); });
    // The distance from the window's corner is scaled, not the screen position: x 130 with the
    // corner at 100 gives 30 units, which Qt maps back to the screen. Without a window the scaled
    // point is used as it is.
    const QPoint inside(ToPixels(onScreen.x - topLevel.corner.x), ToPixels(onScreen.y - topLevel.corner.y));
    menu->popup(topLevel.widget ? topLevel.widget->mapToGlobal(inside) : inside);
}

void QtScreen::OpenQuestion(HWND owner, const Question& question,
                            std::function<void(MessageResult answer)> onAnswered) {
    // One that opens over another one would get no keys beside it.
    QWidget* const asking = QApplication::activeModalWidget();
    auto* const box = new QMessageBox(asking ? asking : GetTopLevel(owner).widget);
    box->setWindowTitle(ToQt(question.title));
    // Otherwise Qt would guess, and text that looks like markup would be formatted instead of
    // shown.
    box->setTextFormat(Qt::PlainText);
    box->setText(ToQt(question.text));
    box->setIconPixmap(ToPixmap(IconOf(question), *box));
    const int margin = ToPixels(16);
    box->layout()->setContentsMargins(margin, margin, margin, margin);
    const std::vector<QuestionButton> buttons = ButtonsOf(question);
    for (const QuestionButton& button : buttons) {
        box->addButton(button.qt);
        // If no button matches the wanted default, the choice is left to Qt.
        if (button.asDefault == question.defaultButton) box->setDefaultButton(button.qt);
    }
    // Holds from the start, for a box that is destroyed with its owner and never reports an end.
    const auto given = std::make_shared<MessageResult>(buttons.back().answer);
    AnswerWhenGone<MessageResult>(*box, given, std::move(onAnswered));
    QObject::connect(box, &QMessageBox::finished, [=](int clicked) {
        // For a standard button Qt reports its enum value. Any other code finds nothing here, and
        // the answer set in advance stays.
        const auto answer = std::ranges::find(buttons, clicked, &QuestionButton::qt);
        if (answer != buttons.end()) *given = answer->answer;
        DeleteSoon(*box);
    });
    // Returns at once; the box lives on until DeleteSoon or its parent deletes it.
    box->open();
}

}  // namespace screen
