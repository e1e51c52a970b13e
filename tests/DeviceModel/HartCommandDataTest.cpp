// Parameter values to the bytes of a command and back, on a real memory.
#include "DeviceModel/NoCommunication.h"
#include "DeviceModel/hart/CommandAssembler.h"
#include "DeviceModel/parameters/Collection.h"
#include "DeviceModel/parameters/ParameterFactory.h"
#include "DeviceModel/parameters/Parameters.h"
#include "support/GlobalLog.h"
#include "support/ParameterMemory.h"

namespace {

using enum DataType;

// Puts parameters, factory and assembler on one memory, so that a test can set values, build a
// request, take a reply apart and look at the same parameters again.
struct HartCommandData : testing::Test, ParameterMemory {
    HartCommandData() {
        parameters.AddMemory(&memory, MemoryKind::Online);
        parameters.SelectMemory(MemoryKind::Online);
    }

    // Relies on the order of DataType: whatever comes at or after Enum8 is created as an enum, the
    // rest as numbers.
    void Create(int32_t id, DataType type) {
        if (type >= Enum8)
            factory.CreateEnumParameter(id, u"value", type);
        else
            factory.CreateNumericParameter(id, u"value", type);
    }

    // As it is stored: least significant byte first.
    void Set(int32_t id, uint32_t value) {
        // There is no null check, so the parameter has to be created before it is set or read.
        CPrimitiveParameter* parameter = memory.GetPrimitiveParameter(id);
        std::vector<uint8_t> bytes(parameter->GetSize());
        // 0x1234 in a two-byte parameter is stored as 34 12. Bits beyond the parameter's size are
        // dropped.
        for (uint8_t& byte : bytes) {
            byte = static_cast<uint8_t>(value);
            value >>= 8;
        }
        parameter->SetRawValue(bytes);
    }
    uint32_t Get(int32_t id) const {
        uint32_t value = 0;
        const auto bytes = memory.GetPrimitiveParameter(id)->GetRawData();
        // Walks from the last byte to the first, so that 34 12 gives 0x1234 again.
        for (auto byte = bytes.rbegin(); byte != bytes.rend(); ++byte)
            value = value << 8 | *byte;
        return value;
    }

    CHARTCommand& AddCommand(int32_t number) {
        auto command = std::make_unique<CHARTCommand>(number);
        // The reference is taken before the pointer is moved away. It stays good because the move
        // hands over ownership and leaves the object where it is.
        CHARTCommand& added = *command;
        assembler.AddCommand(std::move(command), number);
        return added;
    }

    // The order of these members counts: the assembler is given parameters and communication,
    // which therefore have to be declared before it.
    CParameters parameters;
    CParameterFactory factory{memory, &services};
    NoCommunication communication;
    CCommandAssembler assembler{parameters, services, communication};
    CCommandSelector selector{services};
};

// Each case goes through the same round: set values, build the request, clear the values, take the
// same bytes apart as a reply and compare. Layout errors that cancel each other out are caught by
// the literal data in between.
TEST_F(HartCommandData, ValuesTravelByTheirLayoutInBothDirections) {
    struct Value {
        DataType type;
        uint32_t value;
        // A mask of 0 means the whole value, and a byte count of 0 leaves the length to the type
        // or the mask.
        uint32_t mask = 0;
        int32_t byteCount = 0;
    };
    struct Case {
        const char* what;
        std::vector<Value> values;
        std::u16string data;
    };
    // A value is shifted to its mask and sent most significant byte first. 5 under 0xF0 and 10
    // under 0x0F share a byte, 0x50 | 0x0A = 0x5A. Masks that overlap can't share, so 0xF0 and
    // then 0x10 give two bytes. The first mask sets the width of the group: 0xF00 opens two bytes,
    // which 0x0F may join (0A03), but after 0x0F the mask 0xF00 opens a group of its own (03,
    // 0A00). With an explicit count of 3, 0x102 << 4 | 3 = 0x1023 is sent as 001023.
    const Case cases[] = {
        {"numbers around a shared byte",
         {{UInt16, 0x1234}, {UInt8, 5, 0xF0}, {UInt8, 10, 0x0F}, {UInt8, 7}},
         u"12345A07"},
        {"eight bits",
         {{UInt8, 1, 128},
          {UInt8, 0, 64},
          {UInt8, 0, 32},
          {UInt8, 0, 16},
          {UInt8, 0, 8},
          {UInt8, 0, 4},
          {UInt8, 0, 2},
          {UInt8, 1, 1}},
         u"81"},
        {"a shared bit begins a new group", {{UInt8, 1, 0xF0}, {UInt8, 1, 0x10}}, u"1010"},
        {"a narrow mask joins a wide group", {{UInt8, 0xA, 0xF00}, {UInt8, 3, 0x0F}}, u"0A03"},
        {"a wide mask doesn't join a narrow group", {{UInt8, 3, 0x0F}, {UInt8, 0xA, 0xF00}}, u"030A00"},
        {"a group wider than its mask", {{UInt8, 3, 0x0F, 3}, {UInt16, 0x102, 0xFFF0}}, u"001023"},
        {"multi-byte values",
         {{Float, 0x3F800000}, {Int24, 0xFFFFFE}, {Enum16, 0x0102}},
         u"3F800000FFFFFE0102"},
    };
    int32_t id = 100;
    int32_t number = 0;
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        // The ids run on from case to case, so no case sees parameters of an earlier one.
        const int32_t first = id;
        CHARTCommand& command = AddCommand(++number);
        for (const Value& value : test.values) {
            Create(id, value.type);
            Set(id, value.value);
            command.AddRequestItem(id, 0, value.mask, -1, value.byteCount);
            // The id moves on only here, after request and response have both been given the same
            // parameter.
            command.AddResponseItem(id++, 0, value.mask, -1, value.byteCount);
        }
        EXPECT_EQ(assembler.BuildRequestData(number, 0), test.data);
        // The data is hex text, two digits to a byte.
        EXPECT_EQ(assembler.GetExpectedResponseLength({number, 0}), test.data.size() / 2);

        // Without this, the values set for the request would still be there and the comparison
        // below would prove nothing.
        for (int32_t i = first; i < id; ++i)
            Set(i, 0);
        assembler.DisassembleResponse({number, 0}, test.data + u"EE");  // devices may send more than we know
        for (int32_t i = first; i < id; ++i)
            EXPECT_EQ(Get(i), test.values[i - first].value) << i;
    }
}

TEST_F(HartCommandData, TextsKeepTheirOrderAndMaskedValuesAreCut) {
    factory.CreateStringParameter(1, u"tag", PackedAscii, 8);
    // Eight characters of six bits make six bytes. They go out in the order in which they are
    // stored, unlike the bytes of a number, which are reversed.
    memory.GetPrimitiveParameter(1)->SetRawValue(std::vector<uint8_t>{0x41, 0x42, 0x43, 0x44, 0x45, 0x46});
    Create(2, UInt8);
    // The mask 0x0F keeps the 4 of 0x14; the 1 must not spill into the neighbouring bits.
    Set(2, 0x14);
    CHARTCommand& command = AddCommand(18);
    command.AddRequestItem(1, 0, 0, -1, 0);
    command.AddRequestItem(2, 0, 0x0F, -1, 0);
    EXPECT_EQ(assembler.BuildRequestData(18, 0), u"41424344454604");
}

TEST_F(HartCommandData, ShortAndOddRepliesAreNeverReadBehindTheirEnd) {
    Create(1, UInt16);
    Create(2, UInt16);
    Create(3, UInt8);
    // 0x55 marks what was left alone, as it occurs nowhere in the replies below.
    for (const int32_t id : {1, 2, 3})
        Set(id, 0x55);
    CHARTCommand& command = AddCommand(3);
    // The reply below has 00 in this place and is accepted: the constant takes up a byte and isn't
    // compared.
    command.AddResponseConstant(254, 0);
    command.AddResponseItem(1, 0, 0, -1, 0);
    command.AddResponseItem(2, 0, 0, -1, 0);
    // The explicit count asks for two bytes, so this item can't make do with the single 56 that is
    // left over.
    command.AddResponseItem(3, 0, 0x0F, -1, 2);
    assembler.DisassembleResponse({3, 0}, u"00123456");  // one byte of the second value is missing
    EXPECT_EQ(Get(1), 0x1234u);
    EXPECT_EQ(Get(2), 0x55u);
    EXPECT_EQ(Get(3), 0x55u);
    // A reply that is merely short is used as far as it goes, but one without any data throws.
    EXPECT_THROW(assembler.DisassembleResponse({3, 0}, u""), std::runtime_error);
    // Half a byte at the end throws, and the first value keeps what the earlier reply brought.
    EXPECT_ANY_THROW(assembler.DisassembleResponse({3, 0}, u"FE1"));
    EXPECT_EQ(Get(1), 0x1234u);
}

// 0xF0 and 0x0F would share one byte if they were neighbours. The constant between them forces
// three bytes: A0, 07 and 0B.
TEST_F(HartCommandData, AConstantClosesTheGroupBeforeIt) {
    Create(1, UInt8);
    Create(2, UInt8);
    CHARTCommand& command = AddCommand(3);
    command.AddResponseItem(1, 0, 0xF0, -1, 0);
    command.AddResponseConstant(7, 0);
    command.AddResponseItem(2, 0, 0x0F, -1, 0);
    EXPECT_EQ(assembler.GetExpectedResponseLength({3, 0}), 3u);
    assembler.DisassembleResponse({3, 0}, u"A0070B");
    EXPECT_EQ(Get(1), 0xAu);
    EXPECT_EQ(Get(2), 0xBu);
}

// The reply names a slot, and then carries the value of the device variable in that slot.
TEST_F(HartCommandData, AnIndexThatArrivesInTheReplySelectsWhatFollows) {
    // The way to the value has several steps: the slot's number picks an element of the array,
    // that element is the collection, and its member 0 is the value.
    constexpr int32_t kSlot = 1, kCollection = 10, kArray = 20, kValue = 30;
    Create(kSlot, UInt8);
    Create(kValue, UInt16);
    factory.CreateStandardCollection(kCollection, u"variable")->AddMember(0, kValue, u"", u"");
    factory.CreateHARTIndexArray(kArray, u"variables")->AddElement(2, kCollection, {}, u"", u"");
    Create(40, UInt8);
    CHARTCommand& command = AddCommand(33);
    command.AddResponseItem(kSlot, 0, 0, -1, 0);
    // The path holds the slot's parameter and then the fixed member 0. It is resolved against the
    // slot's value at that moment, not when the item is added.
    command.AddIndexedResponseItem(kArray, {{kSlot, IndexEntry::Kind::Parameter}, {0}}, 0, 0, -1, 0);
    command.AddResponseItem(40, 0, 0, -1, 0);
    Set(kSlot, 250);  // not used: no element, and no bytes
    // One byte for the slot and one for parameter 40; the item between them counts for nothing.
    EXPECT_EQ(assembler.GetExpectedResponseLength({33, 0}), 2u);

    // The 02 has to be stored before the next item is looked at. Only then is 1234 known to belong
    // to the value, and 09 to what follows it.
    assembler.DisassembleResponse({33, 0}, u"02123409");
    EXPECT_EQ(Get(kValue), 0x1234u);
    EXPECT_EQ(Get(40), 9u);
    // The slot now holds 2, so the two bytes of the value are counted as well.
    EXPECT_EQ(assembler.GetExpectedResponseLength({33, 0}), 4u);
    // FA is 250, which has no element, so 08 goes straight to parameter 40.
    assembler.DisassembleResponse({33, 0}, u"FA08");
    EXPECT_EQ(Get(kValue), 0x1234u);
    EXPECT_EQ(Get(40), 8u);

    // Drops the events of the steps before, so that the list below comes from the signal alone.
    TakeEvents();
    assembler.SignalResponseParametersReceived({33, 0});
    EXPECT_THAT(TakeEvents(), testing::ElementsAre(u"100 1", u"100 40"));
    EXPECT_TRUE(memory.GetPrimitiveParameter(kValue)->IsValid());  // out of reach again
    EXPECT_FALSE(memory.GetPrimitiveParameter(40)->IsValid());
}

TEST_F(HartCommandData, WhatCannotBeSentIsRefused) {
    // An unknown command and a command without items both give empty data; an item that can't be
    // resolved throws instead.
    EXPECT_EQ(assembler.BuildRequestData(9, 0), u"");
    CHARTCommand& command = AddCommand(9);
    EXPECT_EQ(assembler.BuildRequestData(9, 0), u"");
    command.AddRequestItem(77, 0, 0, -1, 0);  // the memory has no such parameter
    EXPECT_ANY_THROW(assembler.BuildRequestData(9, 0));
    EXPECT_FALSE(assembler.IsConfidential({9, 0}));

    CTransactionItem unreachable;
    unreachable.kind = CTransactionItem::Kind::Indexed;
    unreachable.parameterId = 77;
    // A new command already has transaction 0, so the result can be used without a check.
    AddCommand(10).FindTransaction(0)->AddRequestItem(unreachable);
    EXPECT_THROW(assembler.BuildRequestData(10, 0), std::invalid_argument);  // no byte would be left of it
}

// Both values pass through a request and a reply, so the log has the chance to show them in either
// direction.
TEST_F(HartCommandData, ConfidentialValuesStayOutOfTheLog) {
    Create(1, UInt16);
    Create(2, UInt16);
    Set(1, 11111);
    Set(2, 22222);
    memory.GetPrimitiveParameter(1)->SetConfidential(true);
    CHARTCommand& command = AddCommand(152);
    for (const int32_t id : {1, 2}) {
        command.AddRequestItem(id, 0, 0, -1, 0);
        command.AddResponseItem(id, 0, 0, -1, 0);
    }
    EXPECT_TRUE(assembler.IsConfidential({152, 0}));
    const std::string log = LoggedBy([&] {
        assembler.DisassembleResponse({152, 0}, assembler.BuildRequestData(152, 0));
    });
    // The open value has to turn up in the log; otherwise the absence of the confidential one
    // would prove nothing.
    EXPECT_NE(log.find("22222"), std::string::npos);
    EXPECT_NE(log.find("***"), std::string::npos);
    EXPECT_EQ(log.find("11111"), std::string::npos);
}

TEST_F(HartCommandData, ACommandIsReadOnceForAllThatItBrings) {
    for (const int32_t id : {1, 2, 3})
        Create(id, UInt8);
    CHARTCommand& command = AddCommand(3);
    for (const int32_t id : {1, 2}) {
        command.AddResponseItem(id, 0, 0, -1, 0);
        selector.AddCommandIdentifier(id, 3, 0, false);
    }
    communication.SetObserver(
        std::make_unique<CCommunicationOptimizer>(selector, assembler, parameters, nullptr));
    ICommunicationOptimizer& optimizer = *communication.GetObserver();

    // A read that is found needed is noted with its command. Parameter 2 comes with the same
    // command 3, so its own read is superfluous.
    EXPECT_TRUE(optimizer.IsReadNeeded(1));
    EXPECT_FALSE(optimizer.IsReadNeeded(2));
    EXPECT_FALSE(optimizer.IsReadNeeded(3));  // no command reads it
    // The reply uses up the note, and parameter 2 may be read again. That question makes a new
    // note in turn.
    assembler.DisassembleResponse({3, 0}, u"0102");
    EXPECT_TRUE(optimizer.IsReadNeeded(2));
    // Forgetting goes by command as well: parameter 1 was not the one asked about last, yet the
    // note that 2 left is gone.
    optimizer.ForgetReadCommand(1);
    EXPECT_TRUE(optimizer.IsReadNeeded(2));
    optimizer.Clear();
    // With both parameters of command 3 marked, the command counts as read. 4711 belongs to no
    // command, and marking it does no harm.
    optimizer.MarkParameterRead(1);
    optimizer.MarkParameterRead(2);
    optimizer.MarkParameterRead(4711);
    EXPECT_FALSE(optimizer.IsReadNeeded(1));

    // Nobody knows yet what an element out of reach will turn out to be.
    command.AddIndexedResponseItem(4711, {{0}}, 0, 0, -1, 0);
    EXPECT_TRUE(optimizer.IsReadNeeded(1));
    // The same question once more: while one of its items can't be resolved, the command isn't
    // held back by the note of the first.
    EXPECT_TRUE(optimizer.IsReadNeeded(1));
}

}  // namespace
