// Boxes for text: "EDIT", and "SysIPAddress32" with four of them.
#pragma once

#include <utility>

#include "platform/window/Window.h"

namespace window {

struct Selection {
    int32_t begin = 0;
    int32_t end = 0;

    bool operator==(const Selection&) const = default;
};

class Edit : public Window {
  public:
    static constexpr int32_t kNoLimit = 32767;

    void SetText(std::u16string_view text) override;  // clears the modified mark
    bool IsModified() const { return isModified_; }   // by the user
    void SetModified(bool isModified) { isModified_ = isModified; }
    bool IsReadOnly() const { return HasStyle(ES_READONLY); }
    void SetReadOnly(bool isReadOnly);
    bool IsPassword() const { return HasStyle(ES_PASSWORD); }
    void SetLimit(int32_t length) { limit_ = length; }  // binds only the user

    // The selection is the screen's: it is asked for it, and given one only after the program has set it.
    Selection GetSelection() const;
    void SetSelection(Selection selection);
    std::optional<Selection> TakeWantedSelection();

    // What the user has made of the text. What is refused makes the widget show the old one again.
    void Change(std::u16string_view text);
    void ReplaceSelection(std::u16string_view text);

    bool TakesFocusByClick() const override { return true; }
    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    uint32_t GetColorMessage() const override { return IsReadOnly() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT; }

  private:
    bool HandleShortcut(uint32_t key);
    void OpenMenu();
    void Copy();

    int32_t limit_ = kNoLimit;
    bool isModified_ = false;
    std::optional<Selection> wantedSelection_;
};

// The four numbers of an IPv4 address, each in an "EDIT" of its own. What the fields notify goes to the box.
class AddressBox final : public Window {
  public:
    uint32_t GetAddress() const;  // the first number is the highest byte
    void SetAddress(uint32_t address);

    void GoOn(const Window& field);  // to the next field

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    void OnResized() override;
};

class AddressField final : public Edit {
  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
};

}  // namespace window
