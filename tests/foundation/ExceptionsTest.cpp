/*
 * Follows an error from the place that throws it to the log, to a COM caller or to an exception
 * held for later. The first tests pin down locations, messages and templates, and the guard tests
 * build on those results. There, small throwing bodies run through HoldErrors, LogErrors and
 * RethrowErrors, and what arrives is compared part by part. The language texts behind the messages
 * are shared, so the test that adds some clears them before and after; the English messages
 * expected elsewhere depend on that.
 */
#include "foundation/Exceptions.h"

#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "platform/com/Bstr.h"
#include "platform/com/Classes.h"
#include "support/GlobalLog.h"

namespace {

using testing::HasSubstr;

const Location kThrower = Location::Plain(u"thrower");
const Location kGuard = Location::Plain(u"guard");

// Implements the adapter interface without being a CBaseException. It supplies no message, so the
// text expected for it below has to come from its code 529.
class ForeignError final : public IBaseExceptionAdapter {
  public:
    uint16_t GetErrorCode() const override { return 529; }
    std::u16string GetLocation() const override { return u"abroad"; }
    std::u16string GetDetail() const override { return u"foreign detail"; }
};

TEST(Locations, NameFunctionFileAndLine) {
    EXPECT_EQ(FormatLocation(u"CDTMBase::_InitNew", u"DTMBase.cpp", 12),
              u"CDTMBase::_InitNew (DTMBase.cpp:12)");
    // The location takes file and line from the place where it is constructed, so the declaration
    // of here must stay directly below this line.
    const uint32_t line = __LINE__ + 1;
    const Location here(u"CTest::Run");
    EXPECT_EQ(here.Text(), FormatLocation(u"CTest::Run", u"tests/foundation/ExceptionsTest.cpp", line));
}

TEST(Exceptions, SpeakTheUsersLanguageWhereThereIsAText) {
    // A text left by another test would hide the built-in ones.
    GetLanguageSupport()->Clear();
    EXPECT_EQ(CBaseException(kThrower, 529).GetMessage(), u"DataSet is locked");
    // A code without any text gives this placeholder, not an empty message.
    EXPECT_EQ(CBaseException(kThrower, 2402).GetMessage(), u"_not_found_");
    // Keys are ERROR_TEXT_ and the decimal code. Messages passed in as text must come back
    // unchanged even with these entries present, and so must an empty one.
    for (const char16_t* key : {u"ERROR_TEXT_512", u"ERROR_TEXT_529"})
        GetLanguageSupport()->AddText(key, u"translated");
    EXPECT_EQ(CBaseException(kThrower, 529).GetMessage(), u"translated");
    EXPECT_EQ(CBaseException(kThrower, u"own message", u"").GetMessage(), u"own message");
    EXPECT_EQ(CBaseException(kThrower, u"", u"").GetMessage(), u"");
    GetLanguageSupport()->Clear();
}

TEST(Exceptions, FillATemplateStepByStep) {
    const CBaseException error(kThrower, u"100%d", u"detail %s");
    // The order of the steps shows in the result. First %s becomes thrower, then %m becomes 100%d,
    // and the detail goes to the first %d found, which is now the one from the message. The
    // template's own %d is left over, and so is the %s that came with the detail.
    EXPECT_EQ(error.Format(u"%s %m %d"), u"thrower 100detail %s %d");
    // Each placeholder is filled once, so the second %m stays.
    EXPECT_EQ(CBaseException(kThrower, u"m", u"d").Format(u"%s %m %d %m"), u"thrower m d %m");
}

TEST(Exceptions, BecomeComErrorsForTheCaller) {
    const GUID classId = "{7A0E5B4C-30A1-4F0E-9C11-6B1D5A0C2E01}"_guid;
    const GUID interfaceId = "{7A0E5B4C-30A1-4F0E-9C11-6B1D5A0C2E02}"_guid;
    const CBaseException error(kThrower, 529);

    // The result is 0x80040000 plus the error code: 529 is 0x211. An empty class id leaves the
    // source empty.
    EXPECT_EQ(error.SetErrorInfo(GUID{}, interfaceId), Hresult(0x80040211));
    auto info = GetErrorInfo();
    ASSERT_TRUE(info);
    EXPECT_EQ(info->interfaceId, interfaceId);
    EXPECT_EQ(info->description, u"DataSet is locked");
    EXPECT_EQ(info->source, u"");

    // The source is looked up under the class id while the error info is set, so the entry has to
    // exist before that call.
    SetClassesRootValue(u"CLSID\\" + StringFromGUID(classId) + u"\\ProgID", u"Test.Class.1");
    error.SetErrorInfo(classId, interfaceId);
    info = GetErrorInfo();
    ASSERT_TRUE(info);
    EXPECT_EQ(info->source, u"Test.Class.1");
}

TEST(Guards, TellAllKindsOfFailuresApart) {
    const _com_error comError(E_FAIL, ErrorInfo{{}, u"Test.Class.1", u"broken"});
    const std::u16string report = FormatComError(comError);
    EXPECT_TRUE(report.starts_with(u"Report:\nDescription: broken\nError Message: "));
    EXPECT_TRUE(report.ends_with(u"\nSource: Test.Class.1\n"));

    // Location, message and detail are what the held exception must carry; loggedLocation and
    // loggedText are what the log shows for the same failure. They differ: the held location
    // starts with the guard, while the log names the thrower where the exception knows it, as for
    // the first case.
    const struct {
        std::function<void()> body;
        uint16_t code;
        std::u16string location, message, detail;
        std::u16string loggedLocation, loggedText;
    } cases[] = {
        {[] { throw CBaseException(kThrower, 529, u"detail"); }, 529, u"guard\nthrower", u"DataSet is locked",
         u"detail", u"thrower", u"DataSet is locked"},
        {[&] { throw comError; }, 549, u"guard", u"Caught COM wrapper exception", report, u"guard",
         u"COM exception"},
        {[] { throw _bstr_t(u"a text"); }, 512, u"guard", u"a text", u"", u"guard", u"a text"},
        {[] { throw std::runtime_error("\xC3\xA4rger"); }, 550, u"guard", u"Caught standard C++ exception",
         u"\u00E4rger", u"guard", u"C++ Exception"},
        {[] { throw ForeignError(); }, 529, u"guard\n", u"DataSet is locked", u"foreign detail", u"abroad",
         u"IBaseExceptionAdapter Exception, ErrorCode=529"},
        {[] { throw 5; }, 516, u"guard", u"Unknown error", u"", u"guard", u"Unhandled Exception"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(text::ToUtf8(c.loggedText));
        // Each body runs twice per case, here to be held and below to be logged.
        const CBaseException held = HoldErrors(kGuard, c.body);
        EXPECT_TRUE(held.IsSet());
        EXPECT_EQ(held.GetErrorCode(), c.code);
        EXPECT_EQ(held.GetLocation(), c.location);
        EXPECT_EQ(held.GetMessage(), c.message);
        EXPECT_EQ(held.GetDetail(), c.detail);

        // A record has a line each for level and tag, location, text and detail. Level 1 is an
        // error.
        const std::u16string record =
            u"Level: 1, PV-101\n" + c.loggedLocation + u"\n" + c.loggedText + u"\n" + c.detail + u"\n";
        EXPECT_THAT(LoggedBy([&] { EXPECT_FALSE(LogErrors(u"PV-101", kGuard, c.body)); }),
                    HasSubstr(text::ToUtf8(record)));
    }
    // Without a failure the held exception is not set, LogErrors returns true and the log stays
    // empty.
    EXPECT_FALSE(HoldErrors(kGuard, [] {}).IsSet());
    EXPECT_EQ(LoggedBy([] { EXPECT_TRUE(LogErrors(u"", kGuard, [] {})); }), "");
}

TEST(Guards, AddALocationAtEveryLayer) {
    const auto inner = [] { throw CBaseException(kThrower, 518); };
    const auto middle = [&] { RethrowErrors(Location::Plain(u"middle"), inner); };
    const CBaseException held = HoldErrors(Location::Plain(u"outer"), middle);
    // Each layer puts its own location above those already there, so the outermost comes first.
    EXPECT_EQ(held.GetLocation(), u"outer\nmiddle\nthrower");
    EXPECT_EQ(RethrowErrors(kGuard, [] { return 7; }), 7);
}

}  // namespace
