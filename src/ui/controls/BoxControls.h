// Dates and addresses, in boxes of their own kind.
#pragma once

#include "platform/threads/Clock.h"
#include "ui/Validators.h"
#include "ui/controls/FdtControlBase.h"

// Never disabled; while it may not be edited, each choice is put back.
class CFdtDatePickerControl final : public CFdtControlBase {
  public:
    CFdtDatePickerControl(const LayoutElement& element, CGenericApplicationView& view);

    void UpdateEnabledState() override { InvalidateRect(value_); }

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    std::optional<std::u16string> FindInputError() override;
    bool IsUnsent() const override { return GetShownDate() != known_; }
    HWND GetTipWindow() const override { return value_; }
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    std::u16string GetShownDate() const;
    void EndChoice();

    std::u16string known_;  // the DTM's value
    std::unique_ptr<IValidator> validator_;
};

class CFdtIPAddressControl final : public CFdtControlBase {
  public:
    CFdtIPAddressControl(const LayoutElement& element, CGenericApplicationView& view);

    void UpdateEnabledState() override;

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    bool IsUnsent() const override { return GetShownAddress() != known_; }
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    // Nothing can be pasted into a field, and Enter sends the whole address.
    class Field : public CWindowImpl {
      public:
        explicit Field(CFdtIPAddressControl& control) : control_(control) {}

      protected:
        bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

      private:
        CFdtIPAddressControl& control_;
    };

    std::u16string GetShownAddress() const;
    void CommitAddress();

    std::u16string known_ = u"0.0.0.0";  // the DTM's value
    std::vector<std::unique_ptr<Field>> fields_;
};
