// Every message and question to the user is shown by the frame, never by the DTM itself.
#pragma once

#include <string_view>

#include "foundation/FdtEnumTexts.h"

class IContainerServices;

class CUserDialog {
  public:
    explicit CUserDialog(IContainerServices* container) : container_(container) {}
    virtual ~CUserDialog() = default;

    // Both return when the user has closed the dialog. The message passes its failures on; the question logs
    // them and answers NoButton.
    void ShowDialog(MessageType type, std::u16string_view title, std::u16string_view text);
    MessageResult ShowDialog(MessageType type, std::u16string_view title, std::u16string_view text,
                             MessageButtons buttons, DefaultButton defaultButton);

  private:
    IContainerServices* container_;
};
