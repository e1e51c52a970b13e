/*
 * Holds the texts of the device methods against what is expected of them: the number of choices,
 * the placeholders for values and the names that the help page gives to the procedures. TextsUnder
 * loads the language file through the DOM and returns the section below one heading. Both tests
 * begin with it, each with a heading of its own.
 */
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/text/Text.h"
#include "platform/xml/Dom.h"

namespace {

// The texts under one heading of the language file, by their keys.
std::map<std::string, std::u16string> TextsUnder(std::u16string_view heading) {
    const auto file = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
    EXPECT_TRUE(file->load(files::FromNative(PROJECT_DATA "/NLS/Language.xml")));
    std::map<std::string, std::u16string> texts;
    bool isBelow = false;
    for (IXMLDOMNodePtr node = file->selectSingleNode(u"*")->firstChild(); node; node = node->nextSibling()) {
        // Headings are comments that stand beside the texts. Each comment decides anew, so a
        // section ends at the next comment without the heading. If a key comes twice, its first
        // text is kept.
        if (node->nodeType() == NODE_COMMENT)
            isBelow = node->text().find(heading) != std::u16string::npos;
        else if (isBelow)
            texts.emplace(text::ToUtf8(node->selectSingleNode(u"@key")->text()), node->text());
    }
    return texts;
}

TEST(MethodTexts, HaveTheChoicesAndValuesThatTheProceduresCountOn) {
    const std::map<std::string, int> options = {{"yes_no", 2},
                                                {"choice_4_20_exit", 3},
                                                {"set_4ma_read_new_leave", 3},
                                                {"set_20ma_read_new_leave", 3},
                                                {"choices_number_squawk_exit", 3},
                                                {"choices_4_20_other_end", 4}};
    // How many values a text shows: %{0}, %{1}.
    const std::map<std::string, int> values = {{"current_applied_process_val", 2},
                                               {"valve_has_moved", 2},
                                               {"fld_dev_otpt_fixed", 1},
                                               {"fld_dev_otpt_equal_ref_meter", 1}};

    const auto texts = TextsUnder(u"Device methods: their pages");
    // With an empty section the loop over the texts would check nothing and pass.
    EXPECT_GT(texts.size(), 40u);
    for (const auto* keys : {&options, &values})
        for (const auto& [key, count] : *keys)
            EXPECT_TRUE(texts.contains(key)) << key;
    for (const auto& [key, text] : texts) {
        if (const auto count = options.find(key); count != options.end()) {
            // Semicolons part the choices, so there is one fewer of them: "yes_no" needs exactly
            // one.
            EXPECT_EQ(std::ranges::count(text, u';') + 1, count->second) << key;
        }

        const auto shown = values.find(key);
        const int count = shown == values.end() ? 0 : shown->second;
        // A text that is not listed may have no percent sign at all. For a count of 2 there must
        // be two signs and both %{0} and %{1}, so a text with %{0} twice fails.
        EXPECT_EQ(std::ranges::count(text, u'%'), count) << key;
        EXPECT_EQ(text.find(u"%{0}") != text.npos, count > 0) << key;
        EXPECT_EQ(text.find(u"%{1}") != text.npos, count > 1) << key;
    }
}

TEST(MethodTexts, CallProceduresAsTheHelpDoes) {
    const auto texts = TextsUnder(u"Device methods: the caption");
    const std::string help = files::ReadFile(files::FromNative(PROJECT_DATA "/help/en.html")).bytes;
    constexpr std::string_view kStart = "<tr><th>";
    size_t count = 0;
    // Without the heading, the search starts at npos, finds nothing and leaves the count at 0,
    // which the last check refuses. A row with an empty name is counted too, because continue
    // still runs the increment.
    for (size_t at = help.find("<h2>Procedures"); (at = help.find(kStart, at)) != help.npos; ++count) {
        at += kStart.size();
        const std::string name = help.substr(at, help.find('<', at) - at);
        if (name.empty()) continue;  // above the names
        EXPECT_TRUE(std::ranges::any_of(texts, [&](const auto& text) {
            return text::ToUtf8(text.second) == name;
        })) << name;
    }
    EXPECT_GT(count, 5u);
}

}  // namespace
