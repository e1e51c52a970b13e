// Writes the layout of a user interface: views, and in the newest view one control after the other.
//
//     CUILayoutDescription layout(page);
//     layout.AddView(1);
//     layout.AddCaptionControl(1, caption);
//     layout.AddButtonControl(3, u"ok", okText, 0);
//     layout.SetGroupType(1);                                     // of the button
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/XmlBuilder.h"

class CPrimitiveParameter;

// Child elements that several documents share. Each list is made when its first entry comes.
class CSharedUITags {
  public:
    virtual ~CSharedUITags() = default;
    static void AddValidator(const IXMLDOMElementPtr& element, bool isFloatingPoint,
                             std::u16string_view minimum, std::u16string_view maximum);
    static void AddChoice(const IXMLDOMElementPtr& element, std::u16string_view caption,
                          std::u16string_view tag);
    static void AddBitEnumerator(const IXMLDOMElementPtr& element, std::u16string_view label, uint32_t value,
                                 std::u16string_view tooltip, std::u16string_view status);
};

enum class LayoutManager { SingleColumn, None };

class CUILayoutDescription {
  public:
    explicit CUILayoutDescription(const IXMLDOMDocument2Ptr& document);
    virtual ~CUILayoutDescription() = default;

    void AddView(uint32_t viewId, LayoutManager manager = LayoutManager::SingleColumn,
                 bool autoSizeLabels = false, uint32_t helpContextId = 0);

    // What follows a control refers to it. A string length of -1: no limit.
    void AddTextControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label,
                        int32_t stringLength, bool showInstanceDatasetIcon);
    void AddPackedAsciiControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label,
                               int32_t stringLength, bool showInstanceDatasetIcon);
    void AddComboBoxControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label,
                            bool showInstanceDatasetIcon);
    void AddBitEnumeratedControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label,
                                 bool showInstanceDatasetIcon);
    void AddButtonControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label,
                          uint32_t actionId);
    void AddCaptionControl(uint32_t controlId, std::u16string_view label);
    void AddStaticTextControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label);

    void SetCurrentControl(const IXMLDOMElementPtr& control) { control_ = control; }
    void SetControlSize(int32_t width, int32_t height);  // 0: the usual one
    void SetLabelLines(int32_t lines);
    void SetGroupType(int32_t type);
    // False: the control has no such list.
    bool AddChoice(std::u16string_view caption, std::u16string_view tag);
    bool AddBitEnumerator(std::u16string_view label, uint32_t value, std::u16string_view tooltip);

  protected:
    CXmlBuilder AddControl(std::u16string_view element, CXmlBuilder::Attributes attributes);
    void AddText(std::u16string_view element, uint32_t controlId, std::u16string_view tag,
                 std::u16string_view label, int32_t stringLength, bool showInstanceDatasetIcon);

  private:
    IXMLDOMDocument2Ptr document_;
    IXMLDOMElementPtr root_;
    IXMLDOMElementPtr view_;
    IXMLDOMElementPtr control_;
};

// With controls for parameters.
class CDeviceModelUILayoutDescription : public CUILayoutDescription {
  public:
    using CUILayoutDescription::CUILayoutDescription;
    void AddNumericControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label);
    void AddDatePickerControl(uint32_t controlId, std::u16string_view tag, std::u16string_view label);
};

// The control that fits the parameter's type; none for types that can't be entered. An empty label means the
// parameter's own.
void AddParameterControlToLayout(std::u16string_view label, const CPrimitiveParameter& parameter,
                                 CDeviceModelUILayoutDescription& layout, uint32_t controlId);
