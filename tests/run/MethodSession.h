// An actuator session with a user-interface control that starts device methods.
#pragma once

#include "DeviceModel/methods/Operations.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Text.h"
#include "run/ActuatorSession.h"
#include "run/MethodDialog.h"

// A text of the language file, with the values that it shows.
inline std::string Say(std::u16string_view key, std::initializer_list<std::u16string_view> values = {}) {
    std::u16string text = GetLanguageText(key);
    char16_t digit = u'0';
    for (const std::u16string_view value : values)
        text = CStringUtilities::ReplaceFirst(text, std::u16string(u"%{") + digit++ + u"}", value);
    return text::ToUtf8(text);
}

class MethodSession : public ActuatorSession, private IControlNotifications {
  protected:
    // Returns when the method has ended. By then the control that started it has heard of it.
    void Run(IOperations& operations, std::u16string_view method, const MethodDialog::Person& person,
             std::u16string_view control = MethodDialog::Key) {
        MethodDialog dialog(frame, operations, person);
        dialog_ = &dialog;
        ends_ = 0;
        frame.SetControl(this);
        session->Do([&] { operations.ExecuteMethodByName(method, control); });
        EXPECT_EQ(ends_, control.empty() ? 0 : 1);
        EXPECT_FALSE(operations.IsMethodRunning());
        EXPECT_TRUE(operations.CanClose());
    }

    // Told of each page that replaces the one on show while the user chooses, on the method's thread.
    std::function<void(std::u16string_view page)> onRefresh = [](auto) {};

  private:
    void NotifyControl(std::u16string_view key, ControlNotification kind,
                       std::u16string_view payload) override {
        if (kind == ControlNotification::MethodEnded) ++ends_;
        if (kind == ControlNotification::MethodPageRefreshed) onRefresh(payload);
        dialog_->NotifyControl(key, kind, payload);
    }
    void NotifyAllControls(ControlNotification kind, std::u16string_view payload) override {
        dialog_->NotifyAllControls(kind, payload);
    }

    MethodDialog* dialog_ = nullptr;
    int ends_ = 0;
};
