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
    QObject::connect(&box, &QObject::destroyed,
                     [=] { Desktop::OfThread().Append(HWND::None, [=] { onAnswered(*given); }); });
}

// Not at once: Qt is still busy with the box.
void DeleteSoon(QWidget& box) {
    Desktop::OfThread().Append(HWND::None, [closed = QPointer(&box)] {
        const QPointer<QWidget> owner = closed ? closed->parentWidget() : nullptr;
        delete closed;
        if (owner) owner->activateWindow();  // not every desktop does
    });
}

struct QuestionButton {
    QMessageBox::StandardButton qt;
    int32_t answer;
};
constexpr QuestionButton kAbort = {QMessageBox::Abort, 1};
constexpr QuestionButton kRetry = {QMessageBox::Retry, 2};
constexpr QuestionButton kIgnore = {QMessageBox::Ignore, 3};
constexpr QuestionButton kOk = {QMessageBox::Ok, 4};
constexpr QuestionButton kCancel = {QMessageBox::Cancel, 5};
constexpr QuestionButton kYes = {QMessageBox::Yes, 6};
constexpr QuestionButton kNo = {QMessageBox::No, 7};

std::vector<QuestionButton> ButtonsOf(const Question& question) {
    switch (question.buttons) {
        case 0:
            return {kAbort, kRetry, kIgnore};
        case 2:
            return {kOk, kCancel};
        case 3:
            return {kRetry, kCancel};
        case 4:
            return {kYes, kNo};
        case 5:
            return {kYes, kNo, kCancel};
        default:
            return {kOk};
    }
}

QMessageBox::Icon IconOf(const Question& question) {
    switch (question.kind) {
        case 0:
            return QMessageBox::Warning;
        case 2:
            return QMessageBox::Question;
        case 3:
            return QMessageBox::Critical;
        default:
            return QMessageBox::Information;
    }
}

}  // namespace

void QtScreen::OpenMenu(HWND owner, const std::vector<MenuItem>& items, Point onScreen,
                        std::function<void(uint32_t id)> onClosed) {
    const auto topLevel = GetTopLevel(owner);
    auto* const menu = new QMenu(topLevel.widget);
    const auto chosen = std::make_shared<uint32_t>(0);
    for (const MenuItem& item : items) {
        if (item.text.empty()) {
            menu->addSeparator();
            continue;
        }
        QAction* const action = menu->addAction(WithoutMnemonics(item.text));
        action->setEnabled(item.isEnabled);
        action->setCheckable(item.isChecked);
        action->setChecked(item.isChecked);
        QObject::connect(action, &QAction::triggered, [=, id = item.id] { *chosen = id; });
    }
    AnswerWhenGone<uint32_t>(*menu, chosen, std::move(onClosed));
    QObject::connect(menu, &QMenu::aboutToHide, [=] { DeleteSoon(*menu); });
    const QPoint inside(ToPixels(onScreen.x - topLevel.corner.x), ToPixels(onScreen.y - topLevel.corner.y));
    menu->popup(topLevel.widget ? topLevel.widget->mapToGlobal(inside) : inside);
}

void QtScreen::OpenQuestion(HWND owner, const Question& question,
                            std::function<void(int32_t answer)> onAnswered) {
    auto* const box = new QMessageBox(GetTopLevel(owner).widget);
    box->setWindowTitle(ToQt(question.title));
    box->setTextFormat(Qt::PlainText);
    box->setText(ToQt(question.text));
    box->setIcon(IconOf(question));
    const std::vector<QuestionButton> buttons = ButtonsOf(question);
    for (const QuestionButton& button : buttons) {
        box->addButton(button.qt);
        if (button.answer == question.defaultButton + 1) box->setDefaultButton(button.qt);
    }
    const auto given = std::make_shared<int32_t>(buttons.back().answer);
    AnswerWhenGone<int32_t>(*box, given, std::move(onAnswered));
    QObject::connect(box, &QMessageBox::finished, [=](int clicked) {
        const auto answer = std::ranges::find(buttons, clicked, &QuestionButton::qt);
        if (answer != buttons.end()) *given = answer->answer;
        DeleteSoon(*box);
    });
    box->open();
}

}  // namespace screen
