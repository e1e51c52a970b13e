#include "DeviceModel/parameters/DateParameter.h"

#include "DeviceModel/TestMemory.h"

namespace {

using DateParameterTest = MemoryTest;

TEST_F(DateParameterTest, AcceptsDatesAndLeavesTheValueAloneOtherwise) {
    struct Case {
        std::u16string entry;
        std::u16string shown;
        size_t changedFields;
    };
    const Case cases[] = {
        {u"1999-12-31", u"1999-12-31", 3},    {u"2155-12-31", u"2155-12-31", 1},
        {u"2000- 2-31", u"2000-02-31", 2},    {u"2001-1-5", u"2001-01-05", 3},
        {u"2001-01-05xyz", u"2001-01-05", 0}, {u"2156-02-06", u"2001-01-05", 0},
        {u"1899-02-06", u"2001-01-05", 0},    {u"2000-13-06", u"2001-01-05", 0},
        {u"2000-02-00", u"2001-01-05", 0},    {u"2000/02/06", u"2001-01-05", 0},
        {u"2000-02", u"2001-01-05", 0},       {u"", u"2001-01-05", 0},
    };
    CDateParameter* date = factory.CreateDateParameter(1, u"date");
    EXPECT_EQ(date->GetDisplayValue(), u"2000-01-01");
    React(1);
    for (const Case& entered : cases) {
        std::u16string error;
        const bool accepted = date->SetFromEngineeringValue(entered.entry, error);
        EXPECT_EQ(error, accepted ? u"" : GetLanguageText(u"DATEPARAMETER_INVALID_DATE_FORMAT"));
        EXPECT_EQ(accepted, &entered - cases < 5) << text::ToUtf8(entered.entry);
        EXPECT_EQ(date->GetDisplayValue(), entered.shown);
        EXPECT_EQ(TakeEvents().size(), entered.changedFields) << text::ToUtf8(entered.entry);
    }
    EXPECT_EQ(Bytes(), (ByteList{5, 1, 101}));
    EXPECT_THROW(Value(1).SetMonth(13), std::range_error);
    EXPECT_FALSE(Value(1).IsNumeric());

    memory.GetBuffer(false)->FromHexString(u"1F");  // an older data set
    std::u16string error;
    EXPECT_TRUE(date->SetFromEngineeringValue(u"1900-12-31", error));
    EXPECT_EQ(date->GetDisplayValue(), u"1900-12-31");
}

}  // namespace
