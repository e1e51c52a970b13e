/*
 * Pins down what typed writes to a numeric value do to its bytes, to the events its memory reports
 * and to the two buffers behind it. Parameters take consecutive bytes in the order they are added,
 * and the checks on raw bytes rely on that. Until a working copy exists, a value is read and
 * written in the main buffer; afterwards typed edits go to the working copy, and raw data shows
 * the main buffer until the edit is copied back. The last test cuts the buffer short, so that
 * values lie partly or wholly past its end.
 */
#include <functional>
#include <limits>

#include "DeviceModel/parameters/NumericParameter.h"
#include "support/ParameterMemory.h"

namespace {

// Bytes come out in memory order, lowest address first, so expectations read little-endian: 0x0203
// appears as "0302".
std::u16string Hex(std::span<const uint8_t> bytes) {
    return CConversions::to_hex_string(bytes.data(), static_cast<uint32_t>(bytes.size()));
}

struct ValueWrapper : testing::Test, ParameterMemory {};

// Every wrapper starts at 5, so that "nothing was written" shows.
TEST_F(ValueWrapper, WritesWhatFitsByTheRulesOfItsType) {
    using Set = std::function<void(CValueWrapper&)>;
    const auto setChar = [](int8_t value) -> Set { return [=](CValueWrapper& w) { w.SetChar(value); }; };
    const auto setShort = [](int16_t value) -> Set { return [=](CValueWrapper& w) { w.SetShort(value); }; };
    const auto setUShort = [](uint16_t value) -> Set {
        return [=](CValueWrapper& w) { w.SetUShort(value); };
    };
    const auto setInt = [](int32_t value) -> Set { return [=](CValueWrapper& w) { w.SetInt(value); }; };
    const auto setUInt = [](uint32_t value) -> Set { return [=](CValueWrapper& w) { w.SetUInt(value); }; };

    // A refused write leaves 5 in place, with or without an exception: UInt8 throws on 256, while
    // Int8 ignores 200 silently. Int8 does take -200 and keeps the low byte of 0xFFFFFF38, so it
    // reads 0x38, which is 56. For Int24, -8388608 is the lowest value and 8388608 is one past the
    // highest.
    const struct {
        DataType type;
        Set set;
        double value;
        const char16_t* bytes;
        bool raises = false;
    } kCases[] = {
        {DataType::UInt8, setUInt(255), 255, u"FF"},
        {DataType::UInt8, setUInt(256), 5, u"05", true},
        {DataType::UInt8, setUShort(7), 5, u"05", true},  // not one of its operations
        {DataType::UInt16, setChar(-1), 5, u"0500"},
        {DataType::UInt16, setChar(7), 7, u"0700"},
        {DataType::UInt24, setUInt(0x1000000), 5, u"050000", true},
        {DataType::UInt24, setUInt(0xFFFFFE), 0xFFFFFE, u"FEFFFF"},
        {DataType::UInt32, setUInt(0xFFFFFFFF), 4294967295.0, u"FFFFFFFF"},
        {DataType::UInt32, setUShort(7), 7, u"07000000"},
        {DataType::Int8, setInt(200), 5, u"05"},
        {DataType::Int8, setInt(-200), 56, u"38"},
        {DataType::Int16, setInt(32768), 5, u"0500"},
        {DataType::Int24, setShort(-1), -1, u"FFFFFF"},
        {DataType::Int24, setInt(-8388608), -8388608, u"000080"},
        {DataType::Int24, setInt(8388608), 5, u"050000", true},
        {DataType::Int32, setUShort(0xFFFF), 65535, u"FFFF0000"},
        {DataType::Float, setShort(-3), -3, u"000040C0"},
        {DataType::Double, setChar(-2), -2, u"00000000000000C0"},
    };

    int32_t id = 0;
    for (const auto& row : kCases) {
        SCOPED_TRACE(testing::Message() << "type " << static_cast<int32_t>(row.type) << ", row " << id);
        // The trace above prints id before it is raised here, so row 0 works with wrapper id 1.
        CNumericValueWrapper wrapper(row.type, memory, ++id);
        // A neighbour of four zero bytes, created before the first write. If a one-byte value were
        // stored as four bytes, it would spill over and this wrapper would no longer read 0.
        const CNumericValueWrapper next(DataType::UInt32, memory, 0);
        wrapper.SetNumber(5);
        if (row.raises)
            EXPECT_THROW(row.set(wrapper), std::exception);
        else
            row.set(wrapper);
        EXPECT_EQ(wrapper.GetDouble(), row.value);
        EXPECT_EQ(Hex(wrapper.GetRawData()), row.bytes);
        EXPECT_EQ(next.GetUInt(), 0u);
    }
}

TEST_F(ValueWrapper, TellsTheMemoryOnlyWhatChanged) {
    auto& parameter = Add<CFloatParameter>(1);
    parameter.AddDependentParameter(&Add<CUInt8Parameter>(2));
    parameter.SetValue(1.5f).SetValue(1.5f);
    // The second, equal write reports nothing, and parameter 2 gets no event of its own although
    // it depends on parameter 1.
    EXPECT_EQ(TakeEvents(), std::vector<std::u16string>{u"130 1"});
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // NaN is not equal to itself, so writing it again counts as a change and is reported too.
    parameter.SetValue(nan).SetValue(nan);
    EXPECT_EQ(TakeEvents().size(), 2u);
}

TEST_F(ValueWrapper, EditsTheWorkingCopyUntilItIsCopiedBack) {
    auto& parameter = Add<CUInt16Parameter>(1);
    CValueWrapper& value = *parameter.GetValueWrapper();
    parameter.SetValue(1);
    EXPECT_TRUE(value.EqualsWorkingCopy());
    memory.CreateWorkingCopy();

    parameter.SetValue(0x0203);
    EXPECT_EQ(parameter.GetValue(), 0x0203);
    EXPECT_EQ(Hex(parameter.GetRawData()), u"0100");
    EXPECT_FALSE(value.EqualsWorkingCopy());

    value.CopyWorkingToMain();
    EXPECT_EQ(Hex(parameter.GetRawData()), u"0302");
    parameter.SetValue(9);
    // The 9 was only in the working copy, so copying the main buffer over it brings back 0x0203.
    value.CopyMainToWorking();
    EXPECT_EQ(parameter.GetValue(), 0x0203);
}

// What a data set of an older version looks like.
TEST_F(ValueWrapper, ReportsAValueThatTheBufferDoesNotHold) {
    auto& kept = Add<CUInt8Parameter>(1);
    auto& cut = Add<CUInt32Parameter>(2);
    auto& lost = Add<CFloatParameter>(3);
    ParameterMemory whole;
    whole.Add<CUInt8Parameter>(1);
    auto& counterpart = whole.Add<CUInt32Parameter>(2);
    // Three bytes for a layout of 1 + 4 + 4: kept has its byte, cut has two of its four, and lost
    // has none.
    memory.GetBuffer(false)->FromHexString(u"010203");

    EXPECT_EQ(kept.GetValue(), 1);
    EXPECT_THROW(cut.GetRawData(), std::runtime_error);
    EXPECT_THROW(cut.GetDisplayValue(), std::runtime_error);
    EXPECT_THROW(lost.GetValue(), std::runtime_error);
    EXPECT_FALSE(cut.GetValueWrapper()->IsEqual(*counterpart.GetValueWrapper()));
    EXPECT_FALSE(cut.GetValueWrapper()->IsEqualToBuffer(*whole.memory.GetBuffer(false)));
    EXPECT_TRUE(cut.GetValueWrapper()->EqualsWorkingCopy());

    // What is entered is the only edit, so nothing else is sent to the device.
    memory.CreateWorkingCopy();
    lost.SetValue(1.5f);
    EXPECT_EQ(lost.GetValue(), 1.5f);
    // To hold lost, the working copy has to reach past the missing bytes of cut, and those must
    // not show up as an edit of parameter 2.
    EXPECT_EQ(memory.GetModifiedParameterIds(), std::vector<int32_t>{3});

    const uint8_t bytes[] = {4, 3, 2, 1};
    // Unlike SetValue, this reaches the main buffer that GetRawData reads although a working copy
    // exists, and it supplies the bytes that were missing.
    cut.SetRawValue(bytes);
    EXPECT_EQ(Hex(cut.GetRawData()), u"04030201");
    lost.SetValue(0.0f);
    EXPECT_EQ(lost.GetValue(), 0.0f);
}

}  // namespace
