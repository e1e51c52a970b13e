/*
 * Takes method pages from the frame's notifications into a queue, asks the person on the queue's
 * thread and hands the filled-in page to the operations.
 */
#include "run/MethodDialog.h"

#include "DeviceModel/methods/Operations.h"
#include "foundation/Guards.h"
#include "run/ConsoleFrame.h"

MethodDialog::MethodDialog(CConsoleFrame& frame, IOperations& operations, Person person)
    : frame_(frame), operations_(operations), person_(std::move(person)) {
    pages_.Start(this, &MethodDialog::Show);
    // Comes last, as pages may arrive from here on and the queue must be running by then.
    frame_.SetControl(this);
}

MethodDialog::~MethodDialog() {
    // First no new pages, then the queue's end; the other way round, a page could reach a stopped
    // queue.
    frame_.SetControl(nullptr);
    pages_.Stop(true);
}

void MethodDialog::NotifyControl(std::u16string_view key, ControlNotification kind,
                                 std::u16string_view payload) {
    if (key == Key) NotifyAllControls(kind, payload);
}

void MethodDialog::NotifyAllControls(ControlNotification kind, std::u16string_view payload) {
    if (kind == ControlNotification::MethodPage) pages_.PushBack(std::make_unique<std::u16string>(payload));
}

void MethodDialog::Show(std::u16string* page) {
    LogErrors(u"", u"MethodDialog::Show", [&] {
        if (const std::optional<MethodAnswer> answer = person_(MethodPage::Read(*page)))
            operations_.OnResponse(FillIn(*page, *answer));
    });
}
