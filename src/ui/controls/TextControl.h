// A value in a box for text. What was typed goes to the edit model at every key while it is valid, and in any
// case with Enter and when the focus leaves.
#pragma once

#include <memory>

#include "ui/Validators.h"
#include "ui/controls/FdtControlBase.h"

class CFdtTextControl : public CFdtControlBase {
  public:
    CFdtTextControl(const LayoutElement& element, CGenericApplicationView& view);

    bool IsModified() const override { return CFdtControlBase::IsModified() || (IsUnsent() && !isTaken_); }
    void UpdateEnabledState() override;

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    std::optional<std::u16string> FindInputError() override;
    bool IsUnsent() const override;
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

    // How the DTM's value is shown, and what goes back to it; none: nothing that it could read.
    virtual std::u16string FormatValue(const IXMLDOMNodePtr&, std::u16string_view value) {
        return std::u16string(value);
    }
    virtual std::optional<std::u16string> ParseInput(std::u16string_view input) {
        return std::u16string(input);
    }

  private:
    void CommitInput();
    void TakeBackEdit();
    void ShowKnown();
    void SetMaxLength(int32_t length);

    std::unique_ptr<IValidator> validator_;
    std::optional<std::u16string> known_;     // the DTM's value, as it is shown
    std::optional<std::u16string> unedited_;  // the one that it had before the user changed it
    bool isTaken_ = false;                    // the DTM has the text, and writes it another way: 055 is 55
    bool isBehind_ = false;  // the DTM's value has come since the last key, and isn't shown yet
    bool isCommittingByEnter_ = false;
};
