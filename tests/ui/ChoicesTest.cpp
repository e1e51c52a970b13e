/*
 * Checks how a collection of choices selects and compares, and how the caption for an
 * enumeration's value is found in its XML.
 */
#include "ui/Choices.h"

#include "foundation/XMLLoader.h"

namespace {

CChoiceCollection Choices(std::vector<CChoice> choices) {
    return CChoiceCollection(std::move(choices));
}

TEST(Choices, AreSelectedByTagAndComparedByWhatTheyShow) {
    // The doubled entry is deliberate: it shows that the first match is selected, at index 1, and
    // that duplicates count in a comparison.
    CChoiceCollection levels = Choices({{u"4 mA", u"0"}, {u"20 mA", u"1"}, {u"20 mA", u"1"}});
    EXPECT_TRUE(levels.GetSelected().isNull);
    EXPECT_EQ(levels.SelectByTag(u"1"), 1);
    EXPECT_EQ(levels.GetSelected().caption, u"20 mA");
    // The other collection has nothing selected, so the selection plays no part in equality.
    EXPECT_EQ(levels, Choices({{u"4 mA", u"0"}, {u"20 mA", u"1"}, {u"20 mA", u"1"}}));
    EXPECT_NE(levels, Choices({{u"4 mA", u"0"}, {u"20 mA", u"1"}}));
    // A tag that isn't found also drops the earlier selection.
    EXPECT_EQ(levels.SelectByTag(u"2"), -1);
    EXPECT_TRUE(levels.GetSelected().isNull);
    // One past the end gives a null choice, not an exception.
    EXPECT_TRUE(levels.GetAt(3).isNull);
}

TEST(Choices, GiveAnEnumerationItsCaption) {
    const auto caption = [](std::u16string_view value, std::u16string_view lastTag = u"2") {
        return GetCurrentCaption(LoadXml(u"<ControlData value='" + std::u16string(value) +
                                         u"'><ChoiceCollection><Choice caption='Opening' tag='1'/>"
                                         u"<Choice caption='Closing' tag='" +
                                         std::u16string(lastTag) + u"'/></ChoiceCollection></ControlData>")
                                     ->documentElement());
    };
    EXPECT_EQ(caption(u"2"), u"Closing");
    EXPECT_EQ(caption(u"1", u"1"), u"Closing") << "the last one of a tag";
    EXPECT_EQ(caption(u"3"), u"");
    EXPECT_EQ(caption(u"1", u"x"), u"Opening") << "in front of the malformed one";
    // A malformed value throws, whereas the malformed tag above did not.
    EXPECT_THROW(caption(u"????"), std::runtime_error);
}

}  // namespace
