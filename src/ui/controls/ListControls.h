// Enumerations as drop-down lists.
#pragma once

#include "ui/Choices.h"
#include "ui/controls/FdtControlBase.h"

// Sends each choice at once.
class CFdtComboBoxControl : public CFdtControlBase {
  public:
    CFdtComboBoxControl(const LayoutElement& element, CGenericApplicationView& view);

    bool IsModified() const override;
    void UpdateEnabledState() override;

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

    void CommitSelection();
    void Select(int32_t index);
    int32_t GetSelection() const;
    bool HasUnsentChoice() const { return GetSelection() != known_; }
    int32_t GetKnown() const { return known_; }

  private:
    void SetChoices(const CChoiceCollection& choices);

    CChoiceCollection choices_;
    int32_t known_ = -1;  // the DTM's value
};

// Sends a choice when the user has made up his mind: with Enter, or when the list or the control is left. It
// is never disabled, so that its entries can always be looked at; while it may not be edited, each choice is
// put back.
class CFdtCustomComboBoxControl final : public CFdtComboBoxControl {
  public:
    using CFdtComboBoxControl::CFdtComboBoxControl;

    void UpdateEnabledState() override;

  protected:
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void EndChoice();
};
