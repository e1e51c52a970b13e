// The text control for special kinds of text.
#pragma once

#include "ui/controls/InputFormat.h"
#include "ui/controls/TextControl.h"

// Takes only what HART packs into six bits a character: capitals, digits and signs.
class CFdtPackedAsciiControl final : public CFdtTextControl {
  public:
    CFdtPackedAsciiControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
};

// Keeps whatever is typed: one key less would make another number.
class CFdtNumericControl final : public CFdtTextControl {
  public:
    CFdtNumericControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    std::optional<std::u16string> FindInputError() override;
    std::u16string FormatValue(const IXMLDOMNodePtr& element, std::u16string_view value) override;
    std::optional<std::u16string> ParseInput(std::u16string_view input) override;
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    std::u16string GetNoLimitText() const;

    CInputFormat format_;
    bool mayHaveNoLimit_ = false;
};

// Shows an enumeration by the words for its value.
class CFdtEnumTextControl final : public CFdtTextControl {
  public:
    using CFdtTextControl::CFdtTextControl;

  protected:
    std::u16string FormatValue(const IXMLDOMNodePtr& element, std::u16string_view value) override;
};

// An explanation between the values, as high as it needs to be.
class CFdtStaticTextControl final : public CShownControl {
  public:
    CFdtStaticTextControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;

  private:
    void SetText(std::u16string_view text);

    const Size size_;  // its width, and the least height
};
