/*
 * Writes repositories into a memory stream and reads them back, comparing bytes and values. Saved
 * and Read wrap the two directions; the remaining tests use them to fix the stored layout, the
 * types that survive the trip, and the input that is refused on either side.
 */
#include "fdt/dtm/Repository.h"

#include "fdt/dtm/StreamWrapper.h"
#include "support/ErrorOf.h"
#include "support/Storage.h"

namespace {

using namespace std::string_literals;

std::string Saved(const CRepository& repository) {
    const auto storage = MakeObject<Storage>();
    CStreamWrapper writer(storage);
    repository.Save(writer);
    return storage->Bytes();
}

CRepository::Items Read(const std::string& bytes) {
    CStreamWrapper reader(MakeObject<Storage>(bytes));
    return CRepository::ReadItems(reader);
}

TEST(Repository, StoresItsItemsByName) {
    CRepository repository;
    // A new repository counts as modified until something is loaded, even an empty set. Stored
    // empty, it is just the count 0.
    EXPECT_TRUE(repository.IsModified());
    EXPECT_EQ(Saved(repository), "\0\0\0\0"s);
    repository.Load({});
    EXPECT_FALSE(repository.IsModified());

    repository.SetItem(u"ab", u"1");
    repository.SetItem(u"b", true);
    repository.SetItem(u"a", 0x1234);
    repository.SetItem(u"ab", u"");
    EXPECT_TRUE(repository.IsModified());
    // Sorted by name, not in the order of the calls, and the second value of "ab" has replaced the
    // first. Lengths are in bytes: "ab" takes 4, while the empty text takes 2, as a text value is
    // stored with its closing zero.
    EXPECT_EQ(Saved(repository),
              "\3\0\0\0"
              "\2\0\0\0a\0\3\0\x34\x12\0\0"
              "\4\0\0\0a\0b\0\x08\0\2\0\0\0\0\0"
              "\2\0\0\0b\0\x0B\0\xFF\xFF"s);

    repository.Load({{u"a", u"new"}});
    EXPECT_EQ(repository.GetItem(u"a"), _variant_t(u"new"));
    EXPECT_EQ(repository.GetItem(u"b"), _variant_t(true)) << "what the stream lacks stays";
    EXPECT_THROW(repository.GetItem(u"c"), std::runtime_error);
}

TEST(Repository, ValuesOfEveryTypeComeBack) {
    CRepository repository;
    const _variant_t values[] = {
        {},
        u"text",
        5u,
        _variant_t::FromBits(VT_UI1, 200),
        _variant_t::FromBits(VT_DATE, 0x40E5F5E000000000),
        _variant_t::FromText(VT_DECIMAL, u"12.5"),
        std::u16string(0x7FFFF, u'x'),  // as long as a text may be
    };
    // The names are zero to six letters long, so the empty name is tried as well.
    for (size_t i = 0; i < std::size(values); ++i)
        repository.SetItem(std::u16string(i, u'n'), values[i]);
    const CRepository::Items read = Read(Saved(repository));
    ASSERT_EQ(read.size(), std::size(values));
    for (size_t i = 0; i < std::size(values); ++i)
        EXPECT_EQ(read.at(std::u16string(i, u'n')), values[i]) << i;
}

TEST(Repository, WhatCouldNotBeLoadedAgainIsNotStored) {
    CRepository repository;
    repository.Load({});
    // One character more than the longest text above, and a null. Both are refused when they are
    // set, and the repository stays unmodified.
    for (const _variant_t& value :
         {_variant_t(std::u16string(0x80000, u'x')), _variant_t(_variant_t::Null())})
        EXPECT_EQ(ErrorOf([&] { repository.SetItem(u"name", value); }), ErrorCode::StreamError);
    EXPECT_FALSE(repository.IsModified());

    const std::string item = "\1\0\0\0\0\0\0\0"s;  // without name
    EXPECT_EQ(Read(item + "\x08\0\0\0\0\0"s).at(u""), _variant_t(u""));
    // Values cut short, texts with a wrong length or without closing zero, and types that are not
    // read. One text claims 4 bytes where 2 follow.
    for (const std::string& value :
         {""s, "\x08"s, "\x05\0\1\2\3"s, "\x08\0\1\0\0\0x"s, "\x08\0\2\0\0\0x\0"s, "\x08\0\4\0\0\0x\0"s,
          "\x08\0\2\0\x10\0"s, "\x0D\0\2\0\0\0\0\0"s, "\1\0\2\0\0\0\0\0"s, "\x0E\0\4\0\0\0x\0\0\0"s})
        EXPECT_EQ(ErrorOf([&] { Read(item + value); }), ErrorCode::StreamError)
            << testing::PrintToString(value);
}

}  // namespace
