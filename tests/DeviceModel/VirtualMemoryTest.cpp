/*
 * Checks how a parameter memory lists, finds, edits and compares its values, and whom it tells
 * about changes. Edits go to the main buffer until a working copy is created; from then on they
 * stay in that copy until a commit carries them over or a discard takes them back. Values from the
 * device bypass this and reach both buffers at once. The threaded tests add a registry and
 * ValueScope, which holds the values for one thread; observers are told only after the outermost
 * scope has ended.
 */
#include "DeviceModel/parameters/VirtualMemory.h"

#include <future>
#include <thread>

#include "DeviceModel/TestMemory.h"
#include "DeviceModel/parameters/Parameters.h"
#include "platform/text/Format.h"
#include "support/GlobalLog.h"

using VirtualMemoryTest = MemoryTest;

TEST_F(VirtualMemoryTest, ListsParametersInTheOrderThatEachUserNeeds) {
    for (const int32_t id : {46000, 3, 9, 1})
        factory.CreateNumericParameter(id, u"", DataType::UInt8);
    for (const int32_t id : {46000, 9, 1})
        React(id);
    memory.GetPrimitiveParameter(9)->SetUpdaterOrder(100);
    memory.GetPrimitiveParameter(3)->SetHandling(Handling::Write);

    // Creation order here, ascending ids for the readable ones, where 3 drops out because it is
    // write-only. Among those with updaters, 9 comes first because of its explicit order; 1 and
    // 46000 follow by id, not in the order in which React was called.
    EXPECT_EQ(memory.GetParameterIds(), (Ids{46000, 3, 9, 1}));
    EXPECT_EQ(memory.GetReadableParameterIds(), (Ids{1, 9, 46000}));
    EXPECT_EQ(memory.GetParameterIdsWithUpdaters(), (Ids{9, 1, 46000}));
}

TEST_F(VirtualMemoryTest, ReportsUnknownWrongAndDuplicateParameters) {
    factory.CreateStandardCollection(1, u"group");
    const CParameterBase* first = factory.CreateNumericParameter(7, u"first", DataType::UInt8);
    factory.CreateStringParameter(8, u"text", DataType::Ascii, 4);

    const std::string silence = LoggedBy([&] {
        EXPECT_EQ(memory.LookupParameter(2), nullptr);
        // None of the three is numeric: 1 is a collection, 2 does not exist and 8 is a string.
        // This lookup throws without writing to the log, unlike the calls in the next block.
        for (const int32_t id : {1, 2, 8})
            EXPECT_THROW(memory.GetNumericParameter(id), std::exception) << id;
    });
    EXPECT_EQ(silence, "");

    const std::string log = LoggedBy([&] {
        EXPECT_EQ(memory.GetParameter(2), nullptr);
        EXPECT_EQ(RaisedText([&] { memory.GetPrimitiveParameter(2); }), "Parameter is unknown");
        EXPECT_EQ(RaisedText([&] { memory.GetPrimitiveParameter(1); }), "Parameter is not of type primitive");
        const CParameterBase* second = factory.CreateNumericParameter(7, u"second", DataType::UInt8);
        EXPECT_EQ(memory.GetParameter(7), second);
    });
    // The entries must come in the order of the calls: two for the unknown id 2, one for the
    // collection asked for as a primitive, and one for the second parameter 7.
    EXPECT_THAT(log, testing::ContainsRegex(
                         "Access violation!.*Access violation!.*Type violation!.*Access violation!"));
    EXPECT_EQ(first->GetName(), u"first");  // whoever depends on it still may
    // The replaced parameter 7 still counts: group, first, text and second make four.
    EXPECT_EQ(memory.GetParameterCount(), 4);
}

TEST_F(VirtualMemoryTest, AnEditIsCommittedOrDiscardedAsAWhole) {
    factory.CreateNumericParameter(1, u"", DataType::UInt8);
    auto* setting = static_cast<CUInt8Parameter*>(factory.CreateNumericParameter(2, u"", DataType::UInt8));
    setting->SetOpenBreakoutSetting(true);
    int reactions = 0;
    // Adding the bool counts only the calls that report a changed value.
    React(1, [&](bool valueChanged) { reactions += valueChanged; });

    EXPECT_FALSE(memory.CommitWorkingCopy());
    EXPECT_FALSE(memory.DiscardWorkingCopy());
    // There is no working copy yet, so this lands in the main buffer at once.
    Value(2).SetUChar(3);
    memory.CreateWorkingCopy();
    Value(1).SetUChar(5);
    EXPECT_EQ(Bytes(), (ByteList{0, 3}));
    EXPECT_EQ(memory.GetModifiedParameterIds(), (Ids{1}));
    EXPECT_TRUE(memory.CommitWorkingCopy());
    // The first commit made both buffers equal and kept the working copy, so a second one finds
    // nothing to carry over and returns false.
    EXPECT_FALSE(memory.CommitWorkingCopy());
    EXPECT_TRUE(memory.IsModified());
    EXPECT_EQ(Bytes(), (ByteList{5, 3}));

    Value(1).SetUChar(6);
    Value(2).SetUChar(4);
    // Cleared after the edits, so that only reactions to the discard are counted: value 1 goes
    // from 6 back to 5, which makes one.
    reactions = 0;
    EXPECT_TRUE(memory.DiscardWorkingCopy());
    EXPECT_EQ(Bytes(true), (ByteList{5, 3}));
    EXPECT_EQ(reactions, 1);
    EXPECT_EQ(setting->GetRestoreValue(), 3);

    Value(2).SetUChar(101);  // the breakout itself is nothing to go back to
    memory.CommitWorkingCopy();
    memory.DiscardWorkingCopy();
    EXPECT_EQ(setting->GetRestoreValue(), 3);
}

TEST_F(VirtualMemoryTest, ADeviceValueReachesBothBuffersAndWhoeverShowsIt) {
    for (const int32_t id : {1, 2})
        factory.CreateNumericParameter(id, u"", DataType::UInt16);
    memory.GetPrimitiveParameter(1)->AddDependentParameter(memory.GetParameter(2));
    React(1);
    memory.CreateWorkingCopy();

    memory.SetValueBytes(1, ByteList{0x34, 0x12});
    EXPECT_EQ(Bytes(false), (ByteList{0x34, 0x12, 0, 0}));
    EXPECT_EQ(Bytes(true), Bytes(false));
    // The new value is reported for parameter 1, and then the 100 event goes to it and to its
    // dependent 2. When the same bytes arrive again, only the 100 event for parameter 1 is left.
    EXPECT_EQ(TakeEvents(), (Texts{u"130 1", u"100 1", u"100 2"}));

    memory.SetValueBytes(1, ByteList{0x34, 0x12});
    EXPECT_EQ(TakeEvents(), (Texts{u"100 1"}));

    // A stored data set may have been shorter than today's parameters.
    memory.CopyIn(CBinaryBuffer());
    memory.GetBuffer(false)->Assign(CBinaryBuffer());
    EXPECT_THROW(Value(2).GetUShort(), std::runtime_error);
    // Zeros must be stored even though an empty buffer holds nothing that differs from them.
    // Parameter 2 occupies bytes 2 and 3, so the buffer has to grow to four bytes before the value
    // can be read.
    memory.SetValueBytes(2, ByteList{0, 0});
    EXPECT_EQ(Value(2).GetUShort(), 0);
}

TEST_F(VirtualMemoryTest, ComparesValuesWithAnotherMemory) {
    CVirtualMemory other(nullptr, services, u"OfflineParameters", false);
    for (const int32_t id : {1, 2}) {
        factory.CreateNumericParameter(id, u"", DataType::UInt8);
        CParameterFactory(other, nullptr).CreateNumericParameter(id, u"", DataType::UInt8);
    }
    other.SetValueBytes(2, ByteList{1});
    EXPECT_EQ(memory.GetParametersDifferentFrom(other), (Ids{2}));
}

TEST_F(VirtualMemoryTest, EventsGoToTheTargetsThatTheFilterLets) {
    struct : ::CSilentControlNotifications {
        void NotifyControl(std::u16string_view target, ControlNotification event,
                           std::u16string_view id) override {
            told.push_back(text::Format(u"%s %d %s", target, static_cast<int32_t>(event), id));
        }
        Texts told;
    } controls;
    memory.SetNotificationSink(&controls);
    memory.AddNotificationTarget(u"other");
    memory.SetNotificationFilter(
        [](int32_t id, std::u16string_view target) { return id == 4 || target == u"other"; });
    memory.Notify(ControlNotification::ValueChanged, 4);
    memory.NotifyByText(ControlNotification::AttributeChanged, u"12");
    memory.NotifyByText(ControlNotification::AttributeChanged, u"x");
    // Id 4 passes the filter for both targets, while 12 is let through only for "other". The text
    // "x" is no number, so there is no id to filter by and both targets get it.
    EXPECT_EQ(controls.told,
              (Texts{u"control 130 4", u"other 130 4", u"other 110 12", u"control 110 x", u"other 110 x"}));
}

class VirtualMemoryThreads : public MemoryTest {
  protected:
    // Registered as Online, the kind that observers are given below, where it prints as 2. The
    // registration lets a ValueScope on the registry cover this memory.
    VirtualMemoryThreads() { registry.AddMemory(&memory, MemoryKind::Online); }
    CParameters registry;
};

TEST_F(VirtualMemoryThreads, DeviceValuesArriveWhileTheUserEdits) {
    memory.SetNotificationSink(nullptr);
    factory.CreateNumericParameter(1, u"", DataType::UInt32);
    factory.CreateNumericParameter(2, u"", DataType::UInt32);
    memory.CreateWorkingCopy();

    constexpr int kRounds = 2000;
    // Each write sets four equal bytes, so a whole value is a multiple of 0x01010101. A mix of two
    // writes such as 0x02020101 would leave a remainder.
    std::thread device([&] {
        for (int round = 0; round < kRounds; ++round)
            memory.SetValueBytes(1, ByteList(4, static_cast<uint8_t>(round)));
    });
    // Starting at 1 makes even the first write differ from the initial 0, so parameter 2 is
    // modified in every round.
    for (uint32_t round = 1; round <= kRounds; ++round) {
        // Held for the whole round, so no device value can come between the read, the edit and the
        // commit. Parameter 1 must not appear as modified, because its device values go to both
        // buffers.
        const ValueScope scope(memory);
        EXPECT_EQ(Value(1).GetUInt() % 0x01010101, 0u);  // never half of a value
        Value(2).SetUInt(round);
        ASSERT_EQ(memory.GetModifiedParameterIds(), (Ids{2}));
        memory.CommitWorkingCopy();
    }
    device.join();
    // The byte wraps at 256: the last round is 1999, which leaves 207, so all four bytes are 0xCF.
    EXPECT_EQ(Value(1).GetUInt(), 0x01010101u * static_cast<uint8_t>(kRounds - 1));
}

// An observer may call the frame, whose thread may be waiting for the values.
TEST_F(VirtualMemoryThreads, ObserversAreToldOnceNobodyHoldsTheValues) {
    struct Observer : IParameterObserver {
        void OnValueChanged(int32_t id, MemoryKind kind) override { told(u"typed", id, kind); }
        void OnRawValueSet(int32_t id, MemoryKind kind) override { told(u"raw", id, kind); }
        std::function<void(std::u16string_view, int32_t, MemoryKind)> told;
    } observer;
    for (const int32_t id : {1, 2})
        factory.CreateNumericParameter(id, u"", DataType::UInt8)->AddObserver(&observer);
    // Makes each change of parameter 1 write parameter 2 as well, so one edit leads to two
    // notices.
    React(1, [&](bool) { Value(2).SetUInt(Value(1).GetUInt()); });

    Texts seen;
    observer.told = [&](std::u16string_view change, int32_t id, MemoryKind kind) {
        const auto frame = [&] {
            const ValueScope scope(registry);
            return text::Format(u"%s %d of %d: %u %u", change, id, static_cast<int32_t>(kind),
                                Value(1).GetUInt(), Value(2).GetUInt());
        };
        // Waits for another thread that needs the values itself. If the notifying thread still
        // held them, neither could go on and the test would hang instead of failing.
        seen.push_back(std::async(std::launch::async, frame).get());
        throw std::runtime_error("the frame is closing");  // the others hear of it all the same
    };

    Value(1).SetUInt(3);
    // Parameter 2 is named first because the reaction writes it before the change of 1 is
    // announced. Both notices already read 3 and 3, since they go out after all writes are done.
    EXPECT_EQ(std::exchange(seen, {}), (Texts{u"typed 2 of 2: 3 3", u"typed 1 of 2: 3 3"}));
    memory.SetValueBytes(1, ByteList{4});
    // Only the parameter set from bytes is reported as raw; the reaction writes 2 through a typed
    // setter.
    EXPECT_EQ(std::exchange(seen, {}), (Texts{u"typed 2 of 2: 4 4", u"raw 1 of 2: 4 4"}));

    const auto editUntilItFails = [&] {
        const ValueScope scope(registry);
        Value(2).SetUInt(5);
        {
            const ValueScope nested(memory);
            Value(2).SetUInt(6);
        }
        // The end of the nested scope tells nobody, because the outer one still holds the values.
        EXPECT_EQ(seen, Texts{});
        throw std::runtime_error("refused");
    };
    EXPECT_EQ(RaisedText(editUntilItFails), "refused");
    // Leaving by exception still ends the scope and delivers both notices, and the writes stay.
    // Each notice reads 6, as the 5 was overwritten before anyone was told.
    EXPECT_EQ(seen, (Texts{u"typed 2 of 2: 4 6", u"typed 2 of 2: 4 6"}));
}
