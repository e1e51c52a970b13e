// A page of a device method as people read it, and how they answer it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct MethodAnswer {
    std::u16string button;                     // "ok", "cancel"
    std::optional<std::u16string> value = {};  // none: as the page proposes
};

struct MethodPage {
    struct Choice {
        std::u16string caption;
        std::u16string value;
    };

    static MethodPage Read(std::u16string_view xml);  // a MethodPage document

    std::u16string caption = {};
    std::u16string text = {};
    std::vector<Choice> choices = {};
    std::optional<std::u16string> value = {};  // that is proposed; none: the page asks for nothing
    std::u16string unit = {};                  // of the value
    std::vector<std::u16string> buttons;

    bool Has(std::u16string_view button) const;
    bool IsCountdown() const { return !Has(u"ok"); }

    // What somebody types: nothing for OK, the number of a choice (from 1), a value, or "cancel". None: that
    // makes no sense here.
    std::optional<MethodAnswer> Interpret(std::u16string_view line) const;
};

// The document goes back whole, with the button that was pressed and the value that was entered.
std::u16string FillIn(std::u16string_view page, const MethodAnswer& answer);
