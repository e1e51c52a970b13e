/*
 * Tests the COM building blocks that need no second thread: identifiers, texts, variants, errors,
 * streams and the class registry. Most tests take a value into its COM form and back, then try the
 * edges, such as a null text, a position past the end or a malformed identifier. Failures come
 * back as an HRESULT or are thrown as _com_error, for which ComErrorOf gives the code. The class
 * registry and a thread's error information outlive a single call, so the order of steps matters
 * in the tests that use them.
 */
#include "platform/com/Bstr.h"
#include "platform/com/Classes.h"
#include "platform/com/Stream.h"
#include "platform/com/Variant.h"
#include "support/ComErrorOf.h"

namespace {

using namespace std::string_literals;

constexpr GUID kId = "{b97e4a1d-00a3-434a-9379-f41a09bc87c9}"_guid;

TEST(Guid, GoesThroughText) {
    const std::u16string text = u"{B97E4A1D-00A3-434A-9379-F41A09BC87C9}";
    EXPECT_EQ(StringFromGUID(kId), text);
    GUID id;
    EXPECT_TRUE(GUIDFromString(text, id));
    EXPECT_EQ(id, kId);
    id = {};
    EXPECT_TRUE(GUIDFromString(u"b97e4a1d-00a3-434a-9379-f41a09bc87c9", id));
    EXPECT_EQ(id, kId);
    // Each text has one fault: nothing in it, a missing brace at either end, a trailing space, a G
    // among the digits, or a digit in place of a hyphen.
    for (const std::u16string& wrong :
         {u""s, text.substr(1), text.substr(0, 37), text + u" ", u"{B97E4A1D-00A3-434A-9379-F41A09BC87CG}"s,
          u"{B97E4A1D000A3-434A-9379-F41A09BC87C9}"s})
        EXPECT_FALSE(GUIDFromString(wrong, id));
    // Failed attempts leave the last good value alone.
    EXPECT_EQ(id, kId);
}

TEST(Bstr, CarriesItsLength) {
    const std::u16string_view zeroInside(u"a\0b", 3);
    const _bstr_t text(zeroInside);
    EXPECT_EQ(text.length(), 3u);
    EXPECT_EQ(TextOf(text.GetBSTR()), zeroInside);
    EXPECT_EQ(text.GetBSTR()[3], u'\0');

    // Three bytes hold one whole character, as 3 / 2 is 1. The end is looked for at odd[2], bytes
    // 4 and 5, because odd[1] still contains the third byte.
    BSTR odd = SysAllocStringByteLen("abc", 3);
    EXPECT_EQ(SysStringByteLen(odd), 3u);
    EXPECT_EQ(SysStringLen(odd), 1u);
    EXPECT_EQ(odd[2], u'\0');
    SysFreeString(odd);

    BSTR blank = SysAllocStringLen(nullptr, 2);
    EXPECT_EQ(TextOf(blank), std::u16string_view(u"\0\0", 2));
    SysFreeString(blank);
    // 0x80000000 characters take 0x100000000 bytes, one more than 32 bits can express.
    EXPECT_EQ(SysAllocStringLen(nullptr, 0x80000000), nullptr);  // more bytes than the length can tell
}

TEST(Bstr, TreatsNullAsEmptyAndOwnsOneText) {
    EXPECT_EQ(_bstr_t(), _bstr_t(u""));
    EXPECT_EQ(_bstr_t(static_cast<const char16_t*>(nullptr)).str(), u"");
    EXPECT_EQ(TextOf(nullptr), u"");

    _bstr_t text(u"one");
    _bstr_t copy = text;
    text = std::move(copy);
    *text.GetAddress() = SysAllocStringLen(u"two", 3);
    EXPECT_EQ(text.str(), u"two");
    // Detach gives the text away without freeing it and leaves the source empty, so that just one
    // of the two frees it.
    copy.Attach(text.Detach());
    EXPECT_EQ(text.length(), 0u);
    EXPECT_EQ(copy.str(), u"two");
}

TEST(Variant, BecomesText) {
    EXPECT_EQ(_variant_t().ToText(), u"");
    EXPECT_EQ(_variant_t(u"text").ToText(), u"text");
    // True is -1 because a VARIANT_BOOL has all its 16 bits set.
    EXPECT_EQ(_variant_t(true).ToText(), u"-1");
    EXPECT_EQ(_variant_t(false).ToText(), u"0");
    EXPECT_EQ(_variant_t(-5).ToText(), u"-5");
    EXPECT_EQ(_variant_t(4294967295u).ToText(), u"4294967295");
    // Null has no text and is an error, unlike an empty variant.
    EXPECT_EQ(ComErrorOf([] { _variant_t(_variant_t::Null()).ToText(); }), DISP_E_TYPEMISMATCH);
}

// Pairs of types get the same bits to show that the type alone decides the reading: 0xFF is -1 in
// VT_I1 and 255 in VT_UI1. The floating point rows give the IEEE pattern, where 0x3FC00000 is 1.5.
TEST(Variant, HoldsTheBitsOfEveryFixedWidth) {
    const struct {
        VARTYPE type;
        size_t width;
        uint64_t bits;
        std::u16string_view text;
    } cases[] = {
        {VT_I1, 1, 0xFF, u"-1"},         {VT_UI1, 1, 0xFF, u"255"},
        {VT_I2, 2, 0x8000, u"-32768"},   {VT_UI2, 2, 0x8000, u"32768"},
        {VT_INT, 4, 0xFFFFFFFE, u"-2"},  {VT_UINT, 4, 0xFFFFFFFE, u"4294967294"},
        {VT_I8, 8, ~uint64_t{0}, u"-1"}, {VT_UI8, 8, ~uint64_t{0}, u"18446744073709551615"},
        {VT_R4, 4, 0x3FC00000, u"1.5"},  {VT_R8, 8, 0xBFE0000000000000, u"-0.5"},
    };
    for (const auto& fixed : cases) {
        EXPECT_EQ(_variant_t::GetWidth(fixed.type), fixed.width);
        EXPECT_EQ(_variant_t::FromBits(fixed.type, fixed.bits).ToText(), fixed.text);
    }
    // Bits beyond the width of the type are dropped: of the 64 set here VT_I4 keeps 32, which is
    // -1.
    EXPECT_EQ(_variant_t::FromBits(VT_I4, 0xFFFFFFFFFFFFFFFF), _variant_t(-1));
    EXPECT_EQ(_variant_t::FromBits(VT_BOOL, 0xFFFF), _variant_t(true));

    // A decimal keeps its scale, so the trailing zero survives.
    EXPECT_EQ(_variant_t::FromText(VT_DECIMAL, u"12.50").ToText(), u"12.50");
    EXPECT_EQ(_variant_t::FromText(VT_EMPTY, u""), _variant_t());
    for (const VARTYPE type : {VT_DECIMAL, VT_EMPTY, VT_NULL, VARTYPE{13}})
        EXPECT_EQ(ComErrorOf([&] { _variant_t::FromText(type, u"text"); }), DISP_E_TYPEMISMATCH);
}

TEST(ComError, TakesTheThreadsInformationAlong) {
    SetErrorInfo(ErrorInfo{kId, u"source", u"description"});
    // A success code, even S_FALSE, must neither throw nor use up the information that the next
    // check needs.
    EXPECT_NO_THROW(CheckHresult(S_FALSE));
    try {
        CheckHresult(E_FAIL);
        FAIL();
    } catch (const _com_error& error) {
        EXPECT_EQ(error.Error(), E_FAIL);
        EXPECT_EQ(error.Source(), u"source");
        EXPECT_EQ(error.Description(), u"description");
    }
    // The exception has taken the information from the thread, so a later error can't pick it up
    // by mistake.
    EXPECT_FALSE(GetErrorInfo());
    EXPECT_EQ(_com_error(E_FAIL).Description(), u"");
    EXPECT_EQ(_com_error(Hresult(0x80040123)).ErrorMessage(), u"Unknown error 0x80040123");
}

// Reads at most 16 bytes from the current position. At the end of the stream that is S_OK with a
// count of 0, not a failure.
std::string ReadAll(IStream& stream) {
    char bytes[16];
    uint32_t count = 0;
    EXPECT_EQ(stream.Read(bytes, sizeof bytes, &count), S_OK);
    return {bytes, count};
}

TEST(MemoryStream, ReadsAndWritesFromOnePosition) {
    const auto stream = CreateMemoryStream();
    uint32_t count = 0;
    EXPECT_EQ(stream->Write("abcdef", 6, &count), S_OK);
    EXPECT_EQ(count, 6u);
    // Reading and writing share one position, which is behind the six bytes after the write.
    EXPECT_EQ(ReadAll(*stream), "");

    uint64_t position = 0;
    // From 6 back by 4 is 2, so XY replaces cd and the next read starts at ef.
    EXPECT_EQ(stream->Seek(-4, STREAM_SEEK_CUR, &position), S_OK);
    EXPECT_EQ(position, 2u);
    EXPECT_EQ(stream->Write("XY", 2, nullptr), S_OK);
    EXPECT_EQ(ReadAll(*stream), "ef");
    EXPECT_EQ(stream->Seek(0, STREAM_SEEK_SET, nullptr), S_OK);
    EXPECT_EQ(ReadAll(*stream), "abXYef");

    // Seeking past the end doesn't lengthen the stream. The write at 8 does, to 9 bytes, and fills
    // the gap at 6 and 7 with zeros.
    EXPECT_EQ(stream->Seek(2, STREAM_SEEK_END, &position), S_OK);
    EXPECT_EQ(position, 8u);
    EXPECT_EQ(ReadAll(*stream), "");
    EXPECT_EQ(stream->Write("!", 1, nullptr), S_OK);
    EXPECT_EQ(stream->Seek(-3, STREAM_SEEK_END, nullptr), S_OK);
    EXPECT_EQ(ReadAll(*stream), "\0\0!"s);

    EXPECT_EQ(stream->Seek(-1, STREAM_SEEK_SET, nullptr), E_INVALIDARG);
    // The position is 9 here, so adding INT64_MAX would overflow.
    EXPECT_EQ(stream->Seek(INT64_MAX, STREAM_SEEK_CUR, nullptr), E_INVALIDARG);
    EXPECT_EQ(stream->Seek(0, 3, nullptr), E_INVALIDARG);
    // The position itself is allowed. Only the write, which would need that much memory, fails and
    // reports 0 bytes.
    EXPECT_EQ(stream->Seek(INT64_MAX, STREAM_SEEK_SET, nullptr), S_OK);
    EXPECT_EQ(stream->Write("!", 1, &count), E_OUTOFMEMORY);
    EXPECT_EQ(count, 0u);
}

TEST(Classes, CreateByIdWhatIsRegistered) {
    EXPECT_FALSE(CreateInstance<IStream>(kId));
    // The factory removes its own registration while it runs, so it must stay usable until it
    // returns. It works once, and the next request finds no class.
    RegisterClass(kId, [](const GUID& iid, void** object) {
        RegisterClass(kId, nullptr);  // a factory may use the registry
        return CreateMemoryStream()->QueryInterface(iid, object);
    });
    EXPECT_TRUE(CreateInstance<IStream>(kId));
    // Points at itself just to be non-null, so that the reset to null on failure can be seen.
    void* object = &object;
    EXPECT_EQ(CoCreateInstance(kId, IStream::iid, &object), REGDB_E_CLASSNOTREG);
    EXPECT_EQ(object, nullptr);
    EXPECT_EQ(CoCreateInstance(kId, IStream::iid, nullptr), E_POINTER);
}

TEST(Classes, DescribeThemselvesToHosts) {
    EXPECT_FALSE(ProgIDFromCLSID(GUID{}));
    // Written in lower case and read through the identifier, which shows that keys are found
    // whatever their case.
    SetClassesRootValue(u"clsid\\{b97e4a1d-00a3-434a-9379-f41a09bc87c9}\\PROGID", u"Test.Class");
    EXPECT_EQ(ProgIDFromCLSID(kId), u"Test.Class");

    SetClassesRootValue(u"Test.Class", u"named", u"AppID");
    SetClassesRootValue(u"Test.Class\\CLSID", StringFromGUID(kId));
    SetClassesRootValue(u"Test.Class.1", u"another");
    // Only a named value was set, and that must not pass for the default one.
    EXPECT_FALSE(GetClassesRootValue(u"Test.Class"));
    EXPECT_EQ(GetClassesRootValue(u"test.class", u"appid"), u"named");
    EXPECT_EQ(CLSIDFromProgID(u"Test.Class"), kId);
    // Takes the CLSID subkey along but spares Test.Class.1, which is a neighbour whose name merely
    // begins the same way.
    DeleteClassesRootKey(u"TEST.Class");
    EXPECT_FALSE(GetClassesRootValue(u"Test.Class", u"AppID"));
    EXPECT_FALSE(CLSIDFromProgID(u"Test.Class"));
    EXPECT_EQ(GetClassesRootValue(u"Test.Class.1"), u"another");
}

// The last step of an object may call others, which hold it meanwhile.
TEST(ComObject, EndsOnce) {
    struct Ending final : ComObject<IUnknown> {
        explicit Ending(int& count) : ends(count) {}
        void FinalRelease() override {
            ++ends;
            // Raises the count from zero and lets it fall back again, which must not start a
            // second ending.
            const com_ptr<IUnknown> held(this);
        }
        int& ends;
    };
    int ends = 0;
    { const com_ptr<IUnknown> object = MakeObject<Ending>(ends), other = object; }
    EXPECT_EQ(ends, 1);
}

}  // namespace
