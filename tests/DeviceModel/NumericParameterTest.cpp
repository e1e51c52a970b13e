/*
 * Checks how numeric parameters turn typed text into stored values and stored values into display
 * text. Two tests run tables, with a new parameter for each row, so that no row depends on
 * another. Ranges, scaling and offset act on both directions and on the limits named in error
 * messages. The remaining tests cover validation, limits, defaults and the arithmetic used by
 * methods.
 */
#include "DeviceModel/parameters/NumericParameter.h"

#include <limits>

#include "DeviceModel/parameters/IndexParameter.h"
#include "DeviceModel/parameters/ParameterFactory.h"
#include "foundation/LanguageSupport.h"
#include "support/ParameterMemory.h"

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

struct NumericParameter : testing::Test, ParameterMemory {
    NumericParameter() {
        // The language texts are shared, not part of the fixture, so the destructor clears them
        // again. With this format an error consists of just the two limits, such as "0 to 100".
        GetLanguageSupport()->AddText(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE", u"%.9g to %.9g");
        GetLanguageSupport()->AddText(u"EDMERROR_INVALID_NUMBER_FORMAT", u"no number");
    }
    ~NumericParameter() override { GetLanguageSupport()->Clear(); }

    CNumericParameter& Create(DataType type) {
        CParameterFactory factory(memory, nullptr);
        // Ids count up from 1. The cast to a reference throws if the factory delivers another
        // class.
        return dynamic_cast<CNumericParameter&>(*factory.CreateNumericParameter(++lastId_, u"", type));
    }

  private:
    int32_t lastId_ = 0;
};

TEST_F(NumericParameter, StoresTypedTextsThatFitAndExplainsTheOthers) {
    // Halves round away from zero: 2.5 becomes 3 and -2.5 becomes -3. Without ranges 65535.4 still
    // rounds to 65535, but a range up to 100 refuses 100.1 and tolerates only tiny excesses such
    // as 100.000001. A leading blank is accepted, a trailing one isn't.
    const struct {
        DataType type;
        const char16_t* text;
        double stored;          // 5 before
        const char16_t* error;  // empty: accepted
        std::vector<CNumericRange> ranges = {};
        double scalingFactor = 1.0;
        // The stored value is the typed one divided by the factor, less the offset: 50 / 0.5 - 10
        // = 90. Ranges hold stored values but errors name scaled ones: with factor 2, 102 means
        // 51, which is above 50, and the message says 100.
        double offset = 0.0;
    } kCases[] = {
        {DataType::UInt16, u" 2.5", 3, u""},
        {DataType::Int16, u"-2.5", -3, u""},
        {DataType::UInt16, u"65535.4", 65535, u""},
        {DataType::UInt16, u"70000", 5, u"0 to 65535"},
        {DataType::UInt16, u"-1", 5, u"0 to 65535"},
        {DataType::UInt8, u"300", 5, u"0 to 100", {{0, 100}}},
        {DataType::UInt8, u"100.000001", 100, u"", {{0, 100}}},
        {DataType::UInt8, u"100.1", 5, u"0 to 100", {{0, 100}}},
        {DataType::UInt8, u"25", 25, u"", {{0, 10}, {20, 30}}},
        {DataType::Int32, u"1e300", 5, u"-2.14748365e+09 to 2.14748365e+09"},
        {DataType::UInt32, u"4294967295", 4294967295.0, u""},
        {DataType::Float, u"1e39", 5, u"-3.40282347e+38 to 3.40282347e+38"},
        {DataType::Double, u"-1e300", -1e300, u""},
        {DataType::UInt8, u"10", 5, u"", {{0, 50}}, 2.0},
        {DataType::UInt8, u"102", 5, u"0 to 100", {{0, 50}}, 2.0},
        {DataType::Float, u"50", 90, u"", {}, 0.5, 10.0},
        {DataType::Float, u"1,5", 5, u"no number"},
        {DataType::Float, u"1.5 ", 5, u"no number"},
        {DataType::Float, u"", 5, u"no number"},
        {DataType::Float, u"nan", 5, u"no number"},
    };
    for (const auto& row : kCases) {
        CNumericParameter& parameter = Create(row.type);
        // The id equals the row's position in the table, counted from 1.
        SCOPED_TRACE(testing::Message() << "row " << parameter.GetId());
        // A refused text must leave this 5 in place. The row that types 10 with factor 2 also ends
        // at 5, but is accepted without an error.
        dynamic_cast<CNumericValueWrapper&>(*parameter.GetValueWrapper()).SetNumber(5);
        parameter.ReplaceRanges(row.ranges);
        parameter.SetScalingFactor(row.scalingFactor);
        parameter.SetOffset(row.offset);

        std::u16string error;
        const bool accepted = parameter.SetFromEngineeringValue(row.text, error);
        EXPECT_EQ(accepted, error.empty());
        EXPECT_EQ(error, row.error);
        EXPECT_EQ(parameter.GetValueWrapper()->GetDouble(), row.stored);
    }

    std::u16string error;
    // The 24-bit types throw instead of filling in an error: 9000000 is above 8388607, and
    // 4294967297 is 2^32 + 1, which would pass as 1 if cut to 32 bits.
    EXPECT_THROW(Create(DataType::Int24).SetFromEngineeringValue(u"9000000", error), std::range_error);
    EXPECT_THROW(Create(DataType::UInt24).SetFromEngineeringValue(u"4294967297", error), std::range_error);
    EXPECT_THROW(Create(DataType::UInt24).SetFromEngineeringValue(u"-1", error), std::range_error);
}

TEST_F(NumericParameter, ValidatesWhatItHolds) {
    CNumericParameter& parameter = Create(DataType::Float);
    std::u16string error;
    EXPECT_TRUE(parameter.ValidateNumeric(error));
    parameter.SetFromEngineeringValue(u"x", error);
    // The refused text didn't change the value, so it is still valid.
    EXPECT_TRUE(parameter.ValidateNumeric(error));

    // Devices send NaN for "not available", whether there is a range or not.
    parameter.GetValueWrapper()->SetFloat(std::numeric_limits<float>::quiet_NaN());
    EXPECT_FALSE(parameter.ValidateNumeric(error));
    // Without a range the message names the limits of the type, with one those of the range.
    EXPECT_EQ(error, u"-3.40282347e+38 to 3.40282347e+38");
    parameter.AddRange(0, 1);
    EXPECT_FALSE(parameter.ValidateNumeric(error));
    EXPECT_EQ(error, u"0 to 1");
}

TEST_F(NumericParameter, ShowsValuesInItsFormat) {
    const struct {
        DataType type;
        const char16_t* format;  // null: the one it is created with
        double value;
        // A small negative value that rounds to zero loses its sign. 12.25 lies exactly between
        // two texts and goes to the even digit, 12.2. %d cuts 2.9 to 2, %u shows an Int16 of -1 as
        // 32 bits, and hexadecimal digits come out in lower case despite %X.
        const char16_t* text;
    } kCases[] = {
        {DataType::Float, nullptr, 12.5, u"12.50"},
        {DataType::Float, nullptr, -0.001, u"0.00"},
        {DataType::Float, nullptr, 2e9, u"2E+09"},
        {DataType::Float, nullptr, kNaN, u"-/-"},
        {DataType::Float, nullptr, kInfinity, u">>>"},
        {DataType::Double, nullptr, -kInfinity, u"<<<"},
        {DataType::Float, u"%.1F", 12.25, u"12.2"},
        {DataType::Float, u"%3.2f", 0.5, u"0.50"},
        {DataType::Float, u"%d", 2.9, u"2"},
        {DataType::Float, u"%s", 2.5, u"2.5"},
        {DataType::UInt8, nullptr, 200, u"200"},
        {DataType::UInt32, nullptr, 4294967295.0, u"4294967295"},
        {DataType::Int16, nullptr, -1, u"-1"},
        {DataType::Int16, u"%u", -1, u"4294967295"},
        {DataType::UInt16, u"0x%04X", 0xABC, u"0x0abc"},
        {DataType::UInt8, u"%.1f", 7, u"7.0"},
    };
    for (const auto& row : kCases) {
        CNumericParameter& parameter = Create(row.type);
        if (row.format) parameter.SetDisplayFormat(row.format);
        dynamic_cast<CNumericValueWrapper&>(*parameter.GetValueWrapper()).SetNumber(row.value);
        EXPECT_EQ(parameter.GetDisplayValue(), row.text);
    }
}

TEST_F(NumericParameter, NamesItsLimits) {
    CNumericParameter& parameter = Create(DataType::Int24);
    EXPECT_EQ(parameter.GetMinValueText(), u"-8388608");
    EXPECT_EQ(parameter.GetMaxValueText(), u"8388607");
    // A parameter without ranges doesn't count as unrestricted; it needs a range that covers the
    // whole type.
    EXPECT_FALSE(parameter.HasUnrestrictedRange());
    parameter.SetRangeMin(-8388608);
    // Setting the minimum creates the range with an open upper end, which is shown as the type's
    // maximum.
    EXPECT_EQ(parameter.GetFirstRange()->maximum, CNumericRange::Highest);
    EXPECT_EQ(parameter.GetMaxValueText(), u"8388607");
    parameter.SetRangeMax(8388607);
    EXPECT_TRUE(parameter.HasUnrestrictedRange());
    parameter.SetRangeMax(50);
    parameter.SetScalingFactor(2);
    // Limits are shown scaled: 50 * 2 = 100.
    EXPECT_EQ(parameter.GetMaxValueText(), u"100");
    parameter.SetRangeMax(7, 1);  // there is no second one
    EXPECT_EQ(parameter.GetRanges().size(), 1u);

    EXPECT_EQ(Create(DataType::UInt32).GetMaxValueText(), u"4294967295");
    // Given with more digits than in the error messages, which use nine.
    EXPECT_EQ(Create(DataType::Float).GetMinValueText(), u"-3.4028234663852886e+38");
    EXPECT_EQ(Add<CIndex8Parameter>(100, 46000).GetMaxValueText(), u"");
}

TEST_F(NumericParameter, DefaultsAreEngineeringValues) {
    CNumericParameter& parameter = Create(DataType::UInt8);
    parameter.SetScalingFactor(0.1);
    parameter.SetDefaultValue(12.3);
    parameter.ApplyDefaultValue();
    // The default is converted like a typed value: 12.3 / 0.1 = 123.
    EXPECT_EQ(parameter.GetValueWrapper()->GetUChar(), 123);
}

TEST_F(NumericParameter, MethodsCalculateWithTypedValues) {
    auto& counter = Add<CInt16Parameter>(101);
    counter.SetValue(32767).Increment();
    // Incrementing past the top wraps around to the lowest value.
    EXPECT_EQ(counter.GetValue(), -32768);
    auto& divided = Add<CUInt16Parameter>(102);
    // The division is signed and cuts toward zero, -3.5 to -3, even though the parameter is
    // unsigned.
    EXPECT_EQ(divided.SetValue(7).DivideBy(-2), -3);
    EXPECT_THROW(divided.DivideBy(0), std::invalid_argument);
    auto& torque = Add<CUInt8Parameter>(103);
    torque.SaveRestoreValue(3);
    torque.SaveRestoreValue(101);
    // Saving 101 left the 3 saved before in place.
    EXPECT_EQ(torque.GetRestoreValue(), 3);
}

}  // namespace
