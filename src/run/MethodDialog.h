// Stands for the user-interface control that has started a device method: takes its pages on a thread of its
// own, and sends each back whole, with the button that was pressed and the value that was entered.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "foundation/ControlNotifications.h"
#include "foundation/WorkerQueue.h"

class IOperations;

struct MethodPage {
    std::u16string caption;
    std::u16string text;
    std::u16string value;                 // to be edited
    std::vector<std::u16string> choices;  // to pick one by its number
    std::vector<std::u16string> buttons;  // "ok", "cancel"

    bool Has(std::u16string_view button) const;
};

struct MethodAnswer {
    std::u16string button;
    std::optional<std::u16string> value = {};  // none: as it was
};

class MethodDialog final : public IControlNotifications {
  public:
    static constexpr std::u16string_view Key = u"run";  // of the control

    // A countdown is shown anew every second, and goes on without an answer. Other pages wait for one.
    using Person = std::function<std::optional<MethodAnswer>(const MethodPage& page)>;

    MethodDialog(IOperations& operations, Person person);
    ~MethodDialog() override;

    void NotifyControl(std::u16string_view key, ControlNotification kind,
                       std::u16string_view payload) override;
    void NotifyAllControls(ControlNotification kind, std::u16string_view payload) override;

  private:
    struct PostedPage {
        std::u16string xml;
    };
    void Show(PostedPage* page);

    IOperations& operations_;
    const Person person_;
    Threading::CWorkerQueue<MethodDialog, PostedPage> pages_{Threading::ComMode::Apartment};
};
