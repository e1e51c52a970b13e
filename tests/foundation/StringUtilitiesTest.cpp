/*
 * Checks the text helpers, strings kept in a COM stream and a string value that knows whether it
 * has changed. Most cases sit at the edges: no match, empty text, a range past the end or a
 * damaged stream. The helpers answer such input with a plain result, while the stream functions
 * throw.
 */
#include "foundation/StringUtilities.h"

#include "foundation/Persistence.h"
#include "support/Storage.h"

namespace {

using Utilities = CStringUtilities;

TEST(StringUtilities, CompareAndTrim) {
    EXPECT_TRUE(Utilities::IsEqual(u"abc", u"ABC", true));
    EXPECT_FALSE(Utilities::IsEqual(u"abc", u"ABC", false));
    EXPECT_FALSE(Utilities::IsEqual(u"abc", u"abcd", true));
    EXPECT_TRUE(Utilities::IsEqual(u"", {}, false));

    EXPECT_EQ(Utilities::TrimRight(u" ab \t"), u" ab");
    EXPECT_EQ(Utilities::TrimLeft(u"\r\n ab "), u"ab ");
    EXPECT_EQ(Utilities::Trim(u" a b "), u"a b");
    EXPECT_EQ(Utilities::Trim(u"\t\r\n"), u"");
    // A no-break space is not trimmed.
    EXPECT_EQ(Utilities::Trim(u"\u00A0"), u"\u00A0");
}

TEST(StringUtilities, FindAndCut) {
    // The inserted text contains the pattern again and must not be searched a second time.
    EXPECT_EQ(Utilities::ReplaceFirst(u"{0}{1}{0}", u"{0}", u"{0}!"), u"{0}!{1}{0}");
    EXPECT_EQ(Utilities::ReplaceFirst(u"abc", u"x", u"y"), u"abc");
    // The second argument is a set of characters, not a text to find.
    EXPECT_EQ(Utilities::AfterLastOf(u"a\\b/c", u"\\/"), u"c");
    EXPECT_EQ(Utilities::AfterLastOf(u"abc", u"\\"), u"abc");
    EXPECT_EQ(Utilities::BeforeFirstOf(u"a.b.c", u"."), u"a");
    EXPECT_EQ(Utilities::BeforeFirstOf(u"abc", u"."), u"abc");
    EXPECT_EQ(Utilities::Mid(u"abc", 1, 2), u"bc");
    // A range past the end gives nothing, not the rest: 1 + 3 is more than 3.
    EXPECT_EQ(Utilities::Mid(u"abc", 1, 3), u"");
    // In 32 bits 2 + 0xFFFFFFFF wraps to 1, which would pass a check of the sum against the
    // length.
    EXPECT_EQ(Utilities::Mid(u"abc", 2, 0xFFFFFFFF), u"");
    // Each separator cuts, so neighbours and one at the end give empty parts, and an empty text is
    // one empty part.
    EXPECT_THAT(Utilities::Split(u"1..2,", u".,"), testing::ElementsAre(u"1", u"", u"2", u""));
    EXPECT_THAT(Utilities::Split(u"", u"."), testing::ElementsAre(u""));
    EXPECT_EQ(JoinWithSlash(u"a/", u"b"), JoinWithSlash(u"a", u"b"));
}

TEST(StreamStrings, ComeBackAsTheyWereWritten) {
    using namespace std::string_literals;
    const auto store = MakeObject<Storage>();
    const std::u16string large(200'000, u'\u00E4');  // more than one block
    Utilities::WriteToStream(u"", store);
    Utilities::WriteToStream(u"abc", store);
    // The length comes first, in bytes with the lowest first: three units are 6. No closing zero
    // is stored.
    EXPECT_EQ(store->Bytes(), "\0\0\0\0\x06\0\0\0a\0b\0c\0"s);
    Utilities::WriteToStream(large, store);
    // Writing leaves the position at the end, so reading has to start over.
    store->Seek(0, STREAM_SEEK_SET, nullptr);
    EXPECT_EQ(Utilities::ReadFromStream(store), u"");
    EXPECT_EQ(Utilities::ReadFromStream(store), u"abc");
    EXPECT_EQ(Utilities::ReadFromStream(store), large);
}

TEST(StreamStrings, DamageIsAnErrorNotData) {
    using namespace std::string_literals;
    // In order: nothing at all, half a length, 4 of 6 bytes, an odd number of bytes, and a huge
    // length with two bytes behind it.
    for (const std::string& damaged :
         {""s, "\x02\0"s, "\x06\0\0\0a\0b\0"s, "\x03\0\0\0abc"s, "\xFE\xFF\xFF\xFFzz"s}) {
        try {
            Utilities::ReadFromStream(MakeObject<Storage>(damaged));
            ADD_FAILURE() << "accepted " << testing::PrintToString(damaged);
        } catch (const std::runtime_error& error) {
            EXPECT_STREQ(error.what(),
                         "CStringUtilities::ReadFromStream: Failed writing to stream. HRESULT=1");
        }
    }
    // The text needs 4 + 6 bytes. Room for 2 fails within the length, room for 6 within the
    // characters.
    for (const size_t room : {2, 6})
        EXPECT_THROW(Utilities::WriteToStream(u"abc", MakeObject<Storage>("", room)), std::runtime_error);
    EXPECT_THROW(Utilities::WriteToStream(u"abc", nullptr), std::invalid_argument);
    EXPECT_THROW(Utilities::ReadFromStream(nullptr), std::invalid_argument);
}

TEST(StringObject, KnowsWhetherItMustBeStored) {
    CStringObject tag;
    // A new object counts as modified until a value is read. Reading sets the stored state, and
    // setting an equal value doesn't change it.
    EXPECT_TRUE(tag.IsModified());
    tag.ReadFromXML(u"PV-101");
    tag.SetValue(u"PV-101");
    EXPECT_FALSE(tag.IsModified());
    tag.SetValue(u"PV-102");
    EXPECT_TRUE(tag.IsModified());
    EXPECT_EQ(tag.WriteToXML(), u"PV-102");
}

}  // namespace
