// Enumerations as drop-down lists.
#pragma once

#include "ui/Choices.h"
#include "ui/controls/FdtControlBase.h"

// Sends each choice at once.
class CFdtComboBoxControl : public CFdtControlBase {
  public:
    CFdtComboBoxControl(const LayoutElement& element, CGenericApplicationView& view);

    void UpdateEnabledState() override;

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    bool IsUnsent() const override { return known_ && GetSelection() != known_; }
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

    virtual bool MayBeLookedThrough() const { return false; }  // while it may not be edited
    void CommitSelection();
    void Select(int32_t index);
    int32_t GetSelection() const;
    int32_t GetKnown() const { return known_.value_or(-1); }

  private:
    void SetChoices(const CChoiceCollection& choices);

    CChoiceCollection choices_;
    bool wasEditable_ = false;
    std::optional<int32_t> known_;  // the DTM's value, which may be none of the choices; none: it has none
};

// Sends a choice when the user has made up his mind: with Enter, or when the list or the control is left.
// While it may not be edited, its entries can still be looked at, and each choice is put back.
class CFdtCustomComboBoxControl final : public CFdtComboBoxControl {
  public:
    using CFdtComboBoxControl::CFdtComboBoxControl;

    bool IsModified() const override { return CFdtControlBase::IsModified() || IsUnsent(); }

  protected:
    bool MayBeLookedThrough() const override { return !IsFixedReadOnly(); }
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void EndChoice();
};
