/*
 * Loads texts from XML strings, XML files and binary files and checks what lookups give
 * afterwards. An XML load names its language by lcid, and the languages element maps that to the
 * code used by the locale elements. The last argument decides whether earlier texts stay as a
 * fallback or are dropped. A load that fails must leave the earlier texts usable, whatever that
 * argument says.
 */
#include "foundation/LanguageSupportImpl.h"

#include <atomic>
#include <chrono>
#include <thread>

#include "foundation/Exceptions.h"
#include "foundation/XMLLoader.h"
#include "support/ErrorOf.h"
#include "support/TemporaryFolder.h"

namespace {

// STOP has no German text, OPEN comes twice, one text has no key and one is a single blank. The
// tests below rely on these gaps.
constexpr std::u16string_view kTwoLanguages =
    u"<texts><languages><language lcid='1033' code='en'/><language lcid='1031' code='de'/></languages>"
    u"<text key='OPEN'><locale code='en'>Open</locale><locale code='de'>Auf</locale></text>"
    u"<text key='STOP'><locale code='en'>Stop</locale></text>"
    u"<text key='SEPARATOR'><locale code='en'> </locale></text>"
    u"<text><locale code='en'>without a key</locale></text>"
    u"<text key='OPEN'><locale code='en'>Opening</locale></text></texts>";

TEST(LanguageSupport, FallsBackToTheLanguageLoadedBefore) {
    const TemporaryFolder folder;
    folder.Write(u"Language.xml", kTwoLanguages);
    const std::u16string file = folder.In(u"Language.xml");
    CLanguageSupportImpl texts;
    texts.SetLanguageFromFile(file, u"1033", true);
    EXPECT_EQ(texts.GetText(u"OPEN"), u"Opening");  // the later one wins
    EXPECT_EQ(texts.GetText(u"SEPARATOR"), u" ");
    // With true the English texts stay below the German ones, so STOP, which has no German text,
    // is still found.
    texts.SetLanguageFromFile(file, u"1031", true);
    EXPECT_EQ(texts.GetText(u"OPEN"), u"Auf");
    EXPECT_EQ(texts.GetText(u"STOP"), u"Stop");
    EXPECT_EQ(texts.GetLanguage(), u"1031");

    // Neither failure may drop anything, though both calls pass false: lcid 1036 isn't declared,
    // and the second text isn't well-formed XML.
    EXPECT_EQ(ErrorOf([&] { texts.SetLanguageFromFile(file, u"1036", false); }),
              ErrorCode::LanguageNotSupported);
    EXPECT_EQ(ErrorOf([&] { texts.SetLanguageFromString(u"<texts", u"1033", false); }),
              ErrorCode::InvalidXml);
    EXPECT_TRUE(texts.HasText(u"STOP"));

    folder.Write(u"Language.xml", u"");  // the same file and language again: nothing is read
    // Reading the emptied file would fail, and a real load with false would drop STOP, so both
    // checks show that the call was skipped.
    texts.SetLanguageFromFile(file, u"1031", false);
    EXPECT_TRUE(texts.HasText(u"STOP"));
    // A load from a string isn't skipped, even for the current language. Now the English texts are
    // gone, and STOP gives its key behind the default prefix.
    texts.SetLanguageFromString(kTwoLanguages, u"1031", false);
    EXPECT_EQ(texts.GetText(u"STOP"), u"##STOP");
    texts.SetMissingTextPrefix(u"");
    EXPECT_EQ(texts.GetText(u"STOP"), u"STOP");
}

TEST(LanguageSupport, TakesTextsAndCodesAsTheyAreWritten) {
    CLanguageSupportImpl texts;
    // The code contains an apostrophe, which would break a query that puts it between apostrophes.
    // Blanks and line breaks inside a text must survive as well.
    texts.SetLanguageFromString(
        u"<texts><languages><language lcid='1' code=\"Pat's\"/></languages>"
        u"<text key='SEPARATOR'><locale code=\"Pat's\"> </locale></text>"
        u"<text key='LIST'><locale code=\"Pat's\"> a,\n b </locale></text></texts>",
        u"1", false);
    EXPECT_EQ(texts.GetText(u"SEPARATOR"), u" ");
    EXPECT_EQ(texts.GetText(u"LIST"), u" a,\n b ");
    // An apostrophe as lcid has to end as an unknown language, not as a failed query.
    EXPECT_EQ(ErrorOf([&] { texts.SetLanguageFromString(kTwoLanguages, u"'", false); }),
              ErrorCode::LanguageNotSupported);
    EXPECT_TRUE(texts.HasText(u"LIST"));
}

TEST(LanguageSupport, ReadsTheFilesThatALanguageFileNames) {
    const TemporaryFolder folder;
    folder.Write(u"Errors.xml", u"<text key='ERROR'><locale code='en'>Wrong</locale></text>");
    const std::u16string xml =
        u"<!DOCTYPE texts [<!ENTITY errors SYSTEM 'Errors.xml'>]>"
        u"<texts><languages><language lcid='1033' code='en'/></languages>&errors;</texts>";
    CLanguageSupportImpl texts;
    // The entity names its file without a folder, so it is found beside the language file.
    texts.SetLanguageFromFile(folder.Write(u"Language.xml", xml), u"1033", false);
    EXPECT_EQ(texts.GetText(u"ERROR"), u"Wrong");
    // A string has no folder to start from, so the same entity can't be resolved and the whole
    // load fails.
    EXPECT_EQ(ErrorOf([&] { texts.SetLanguageFromString(xml, u"1033", false); }), ErrorCode::InvalidXml);
}

TEST(LanguageSupportThreads, ALookupNeverSeesHalfALanguage) {
    CLanguageSupportImpl texts;
    // Something must be loaded before the other thread starts, or an early lookup would find no
    // OPEN.
    texts.SetLanguageFromString(kTwoLanguages, u"1033", false);
    std::atomic<bool> done = false;
    // Each load replaces all texts. A lookup in a table still being filled could give ##OPEN, or
    // Open, which the later entry overwrites. The thread is declared after texts and done, so it
    // is joined before they are destroyed.
    const std::jthread loader([&] {
        for (int i = 0; i < 200; ++i)
            texts.SetLanguageFromString(kTwoLanguages, i % 2 ? u"1033" : u"1031", false);
        done = true;
    });
    while (!done)
        EXPECT_THAT(texts.GetText(u"OPEN"), testing::AnyOf(u"Opening", u"Auf"));
}

TEST(LanguageSupport, ReadsBinaryTextsAsFarAsTheyGo) {
    // Four bytes, the lowest first.
    const auto number = [](uint32_t value) {
        return std::string{static_cast<char>(value), static_cast<char>(value >> 8),
                           static_cast<char>(value >> 16), static_cast<char>(value >> 24)};
    };
    // The length counts UTF-16 units without the closing zero, but the zero is written too: OPEN
    // takes 4 + 10 bytes.
    const auto text = [&](std::u16string_view value) {
        std::string bytes = number(static_cast<uint32_t>(value.size()));
        for (const char16_t unit : std::u16string(value) + u'\0')
            bytes += {static_cast<char>(unit), static_cast<char>(unit >> 8)};
        return bytes;
    };
    const TemporaryFolder folder;
    const std::string good = number(1033) + text(u"OPEN") + text(u"Öffnen");
    folder.Write(u"good", good);
    // The length of the last text claims 0x80000000 units with six bytes left. Doubled to bytes in
    // 32 bits it would wrap to 0, so a check on that product would pass. The pair is dropped
    // without an error and the one before it stays.
    folder.Write(u"cut", good + text(u"STOP") + number(0x80000000) + "abcdef");
    folder.Write(u"empty", number(1033));

    for (const std::u16string_view name : {u"good", u"cut"}) {
        CLanguageSupportImpl texts;
        texts.SetLanguageFromBinaryFile(folder.In(name), false);
        EXPECT_EQ(texts.GetText(u"OPEN"), u"Öffnen");
        EXPECT_EQ(texts.GetLanguage(), u"1033");
        EXPECT_FALSE(texts.HasText(u"STOP"));

        // What can't be read leaves what is there, and a second try says so again.
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(ErrorOf([&] { texts.SetLanguageFromBinaryFile(folder.In(u"missing"), false); }),
                      files::ERROR_FILE_NOT_FOUND);
        EXPECT_TRUE(texts.HasText(u"OPEN"));
        // A file with nothing but its lcid is valid, and with false it clears the texts.
        texts.SetLanguageFromBinaryFile(folder.In(u"empty"), false);
        EXPECT_FALSE(texts.HasText(u"OPEN"));
    }
}

TEST(LanguageSupport, LoadsTheProductsTextsQuickly) {
    CLanguageSupportImpl texts;
    const auto start = std::chrono::steady_clock::now();
    const std::u16string file = text::FromUtf8(PROJECT_DATA "/NLS/Language.xml");
    texts.SetLanguageFromFile(file, u"1033", false);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
    EXPECT_EQ(texts.GetText(texts.GetErrorTextKey(526)), u"Invalid XML format");

    // The keys are read a second time without the class under test, so a key in the file that the
    // load missed is reported by name.
    const auto keys =
        GetXMLLoader()->LoadFromFile(file, false, GetNullNamespaceManager())->selectNodes(u"//@key");
    // With no keys the loop below would pass without checking anything.
    EXPECT_GT(keys->length(), 0);
    while (const IXMLDOMNodePtr key = keys->nextNode())
        EXPECT_TRUE(texts.HasText(key->text())) << text::ToUtf8(key->text());
}

}  // namespace
