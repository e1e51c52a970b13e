// What there is to choose from, as combo boxes and option buttons show it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/xml/Dom.h"

struct CChoice {
    std::u16string caption;  // what the user reads
    std::u16string tag;      // what the DTM gets
    bool isNull = false;     // stands for no choice at all

    friend bool operator==(const CChoice&, const CChoice&) = default;
};

class CChoiceCollection {
  public:
    CChoiceCollection() = default;
    explicit CChoiceCollection(std::vector<CChoice> choices) : choices_(std::move(choices)) {}

    int32_t GetCount() const { return static_cast<int32_t>(choices_.size()); }
    const CChoice& GetAt(int32_t index) const;  // outside the list: the null choice
    const CChoice& GetSelected() const { return GetAt(selected_); }
    int32_t GetSelectedIndex() const { return selected_; }  // -1: none
    int32_t SelectByTag(std::u16string_view tag);           // its new index

    // Whether they look the same; what is selected doesn't count.
    friend bool operator==(const CChoiceCollection& a, const CChoiceCollection& b) {
        return a.choices_ == b.choices_;
    }

  private:
    std::vector<CChoice> choices_;
    int32_t selected_ = -1;
};

// Those below an element of a layout or of its values.
CChoiceCollection ReadChoices(const IXMLDOMNodePtr& element);

// What the user reads for the value of a ControlData element; empty when none of its choices has it. A value
// that isn't a number raises a conversion error.
std::u16string GetCurrentCaption(const IXMLDOMNodePtr& controlData);
