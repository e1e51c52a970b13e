// Stands for the user-interface control that has started a device method: takes its pages on a thread of its
// own, and sends each back whole, with the button that was pressed and the value that was entered.
//
//     MethodDialog dialog(frame, operations, [&](const MethodPage& page) { return
//     page.Interpret(TypedLine()); }); session.Do([&] { operations.ExecuteMethodByName(u"zero_trim",
//     MethodDialog::Key); });
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/ControlNotifications.h"
#include "foundation/WorkerQueue.h"

class CConsoleFrame;
class IOperations;

struct MethodAnswer {
    std::u16string button;                     // "ok", "cancel"
    std::optional<std::u16string> value = {};  // none: as the page proposes
};

struct MethodPage {
    struct Choice {
        std::u16string caption;
        std::u16string value;
    };

    std::u16string caption = {};
    std::u16string text = {};
    std::vector<Choice> choices = {};
    std::optional<std::u16string> value = {};  // that is proposed; none: the page asks for nothing
    std::u16string unit = {};                  // of the value
    std::vector<std::u16string> buttons;

    bool Has(std::u16string_view button) const;
    bool IsCountdown() const { return !Has(u"ok"); }

    // What somebody types: nothing for OK, the number of a choice (from 1), a value, or "cancel". None: that
    // makes no sense here.
    std::optional<MethodAnswer> Interpret(std::u16string_view line) const;
};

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
    struct PostedPage {
        std::u16string xml;
        uint32_t number;
    };
    void Show(PostedPage* page);

    CConsoleFrame& frame_;
    IOperations& operations_;
    const Person person_;
    std::atomic<uint32_t> latest_ = 0;  // the page that takes answers; the end of the method counts as one
    Threading::CWorkerQueue<MethodDialog, PostedPage> pages_{Threading::ComMode::None};
};
