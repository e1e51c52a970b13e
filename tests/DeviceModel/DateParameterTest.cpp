/*
 * Tests how a date is entered as text, shown and stored in three bytes. The cases run one after
 * the other on the same parameter, so their order matters: each expects the value that the one
 * before it left behind.
 */
#include "DeviceModel/parameters/DateParameter.h"

#include "DeviceModel/TestMemory.h"

namespace {

using DateParameterTest = MemoryTest;

TEST_F(DateParameterTest, AcceptsDatesAndLeavesTheValueAloneOtherwise) {
    struct Case {
        std::u16string entry;
        bool accepted;
        std::u16string shown;
        size_t changedFields;
    };
    // The last column counts the fields that differ from the date before: 2155-12-31 after
    // 1999-12-31 changes only the year, and 2000-02-31 after that the year and month. The day
    // isn't checked against the month, and text behind a complete date is ignored.
    const Case cases[] = {
        {u"1999-12-31", true, u"1999-12-31", 3},    {u"2155-12-31", true, u"2155-12-31", 1},
        {u"2000- 2-31", true, u"2000-02-31", 2},    {u"2001-1-5", true, u"2001-01-05", 3},
        {u"2001-01-05xyz", true, u"2001-01-05", 0}, {u"2156-02-06", false, u"2001-01-05", 0},
        {u"1899-02-06", false, u"2001-01-05", 0},   {u"2000-13-06", false, u"2001-01-05", 0},
        {u"2000-02-00", false, u"2001-01-05", 0},   {u"2000/02/06", false, u"2001-01-05", 0},
        {u"2000-02", false, u"2001-01-05", 0},      {u"", false, u"2001-01-05", 0},
    };
    CDateParameter* date = factory.CreateDateParameter(1, u"date");
    EXPECT_EQ(date->GetDisplayValue(), u"2000-01-01");
    React(1);
    for (const Case& entered : cases) {
        std::u16string error;
        EXPECT_EQ(date->SetFromEngineeringValue(entered.entry, error), entered.accepted)
            << text::ToUtf8(entered.entry);
        EXPECT_EQ(error, entered.accepted ? u"" : GetLanguageText(u"DATEPARAMETER_INVALID_DATE_FORMAT"));
        EXPECT_EQ(date->GetDisplayValue(), entered.shown);
        EXPECT_EQ(TakeEvents().size(), entered.changedFields) << text::ToUtf8(entered.entry);
    }
    // Day, month and the years since 1900: 2001 is 101. One byte for the year explains why 2155 is
    // the last.
    EXPECT_EQ(Bytes(), (ByteList{5, 1, 101}));
    EXPECT_THROW(Value(1).SetMonth(13), std::range_error);
    EXPECT_FALSE(Value(1).IsNumeric());

    // Only the day's byte, 31, is there. Setting a date must add the missing bytes for month and
    // year.
    memory.GetBuffer(false)->FromHexString(u"1F");  // an older data set
    std::u16string error;
    EXPECT_TRUE(date->SetFromEngineeringValue(u"1900-12-31", error));
    EXPECT_EQ(date->GetDisplayValue(), u"1900-12-31");
}

}  // namespace
