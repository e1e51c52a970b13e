// The header: a picture of the device, what it is and who makes it, and the maker's logo.
#pragma once

#include <array>

#include "platform/window/WindowImpl.h"

class CUIController;

class CIdentificationArea : public CWindowImpl {
  public:
    explicit CIdentificationArea(CUIController& controller) : controller_(controller) {}

    void Create(HWND parent);
    void SetLine(size_t line, std::u16string_view text);  // 0 to 2: name, what it is, maker
    void SetDevicePicture(std::u16string_view path);      // without a file there is none
    void SetLogo(std::u16string_view path, std::u16string_view link);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void Place();
    void Paint(Painter& painter) const;
    bool IsOverLink() const;

    CUIController& controller_;
    std::array<CWindowImpl, 3> lines_;
    std::optional<Picture> device_;
    std::optional<Picture> logo_;
    std::u16string link_;
};
