// Stands for the user-interface control that has started a device method: takes its pages on a thread of its
// own, and sends each back with an answer.
//
//     MethodDialog dialog(frame, operations, [&](const MethodPage& page) { return page.Interpret(u"ok"); });
//     session.Do([&] { operations.ExecuteMethodByName(u"zero_trim", MethodDialog::Key); });
#pragma once

#include <functional>

#include "foundation/ControlNotifications.h"
#include "foundation/WorkerQueue.h"
#include "run/MethodPage.h"

class CConsoleFrame;
class IOperations;

class MethodDialog final : public IControlNotifications {
  public:
    static constexpr std::u16string_view Key = u"run";  // of the control

    // Is asked for an answer to each page, on the dialog's thread. A countdown comes anew every second and
    // goes on without one; other pages wait.
    using Person = std::function<std::optional<MethodAnswer>(const MethodPage& page)>;

    MethodDialog(CConsoleFrame& frame, IOperations& operations, Person person);
    ~MethodDialog() override;  // when the person has seen all pages

    void NotifyControl(std::u16string_view key, ControlNotification kind,
                       std::u16string_view payload) override;
    void NotifyAllControls(ControlNotification kind, std::u16string_view payload) override;

  private:
    void Show(std::u16string* page);

    CConsoleFrame& frame_;
    IOperations& operations_;
    const Person person_;
    Threading::CWorkerQueue<MethodDialog, std::u16string> pages_{Threading::ComMode::None};
};
