// Every message and question to the user is shown by the frame, never by the DTM itself.
#pragma once

#include <cstdint>
#include <string_view>

class IContainerServices;

namespace MessageType {
inline constexpr int32_t Exclamation = 0;
inline constexpr int32_t Information = 1;
inline constexpr int32_t Question = 2;
inline constexpr int32_t Stop = 3;
}  // namespace MessageType

namespace MessageButtons {
inline constexpr int32_t AbortRetryIgnore = 0;
inline constexpr int32_t Ok = 1;
inline constexpr int32_t OkCancel = 2;
inline constexpr int32_t RetryCancel = 3;
inline constexpr int32_t YesNo = 4;
inline constexpr int32_t YesNoCancel = 5;
}  // namespace MessageButtons

namespace DefaultButton {
inline constexpr int32_t Abort = 0;
inline constexpr int32_t Retry = 1;
inline constexpr int32_t Ignore = 2;
inline constexpr int32_t Ok = 3;
inline constexpr int32_t Cancel = 4;
inline constexpr int32_t Yes = 5;
inline constexpr int32_t No = 6;
}  // namespace DefaultButton

namespace MessageResult {
inline constexpr int32_t NoButton = 0;  // also when nobody could be asked
inline constexpr int32_t Abort = 1;
inline constexpr int32_t Retry = 2;
inline constexpr int32_t Ignore = 3;
inline constexpr int32_t Ok = 4;
inline constexpr int32_t Cancel = 5;
inline constexpr int32_t Yes = 6;
inline constexpr int32_t No = 7;
}  // namespace MessageResult

class CUserDialog {
  public:
    explicit CUserDialog(IContainerServices* container) : container_(container) {}
    virtual ~CUserDialog() = default;

    // Both return when the user has closed the dialog. The message passes its failures on; the question logs
    // them and answers NoButton.
    void ShowDialog(int32_t type, std::u16string_view title, std::u16string_view text);
    int32_t ShowDialog(int32_t type, std::u16string_view title, std::u16string_view text, int32_t buttons,
                       int32_t defaultButton);

  private:
    IContainerServices* container_;
};
