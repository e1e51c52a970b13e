/*
 * Exercises parameters in a test memory: what raw writes from the device and typed writes set off,
 * and how units, edit actions, attribute changes and time stamps behave. Each test changes a
 * parameter and then reads its value, the counts of an updater or observer, or the event texts.
 * TakeEvents hands out what has gathered since its last call, so an expectation covers only the
 * steps just before it.
 */
#include "DeviceModel/parameters/ParameterBase.h"

#include <cstdlib>
#include <ctime>

#include "DeviceModel/SilentOperations.h"
#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "support/ParameterMemory.h"

namespace {

using Texts = std::vector<std::u16string>;

// The parameter takes ownership of the updater, so the counts live in the test's own ints, which
// have to outlive the last write.
struct CountingUpdater : CUpdaterBase {
    CountingUpdater(IVirtualMemory& memory, int& typedWrites, int& rawWrites)
        : CUpdaterBase(memory, nullptr, nullptr), typedWrites_(typedWrites), rawWrites_(rawWrites) {}
    void OnValueChanged() override { ++typedWrites_; }
    void OnRawValueSet() override { ++rawWrites_; }

    int& typedWrites_;
    int& rawWrites_;
};

struct CountingObserver : IParameterObserver {
    void OnValueChanged(int32_t, MemoryKind) override { ++typedWrites; }
    void OnRawValueSet(int32_t, MemoryKind) override { ++rawWrites; }

    int typedWrites = 0;
    int rawWrites = 0;
};

struct PrimitiveParameter : testing::Test, ParameterMemory {};

TEST_F(PrimitiveParameter, TakesDeviceValuesAndTellsWhoReacts) {
    auto& parameter = Add<CUInt8Parameter>(1);
    const uint8_t one[] = {1}, two[] = {2};
    CountingObserver observer;
    parameter.AddObserver(&observer);

    parameter.SetRawValue(one);
    EXPECT_EQ(parameter.GetValue(), 1);
    EXPECT_EQ(parameter.GetValueOrigin(), ValueOrigin::Device);
    EXPECT_EQ(TakeEvents(), Texts{});  // nothing reacts to it
    EXPECT_EQ(observer.rawWrites, 1);

    int typedWrites = 0, rawWrites = 0;
    parameter.AddAction(std::make_unique<CountingUpdater>(memory, typedWrites, rawWrites));
    // The same byte is no news while the parameter is valid, so the updater isn't run.
    parameter.SetRawValue(one);
    EXPECT_EQ(rawWrites, 0);
    parameter.SetValid(false);
    parameter.SetRawValue(one);  // confirmed: reactions run, but it is no change
    EXPECT_TRUE(parameter.IsValid());
    EXPECT_EQ(rawWrites, 1);
    EXPECT_EQ(TakeEvents(), Texts{});

    parameter.SetRawValue(two);
    EXPECT_EQ(rawWrites, 2);
    EXPECT_EQ(TakeEvents(), Texts{u"130 1"});
    parameter.GetValueWrapper()->SetUChar(3);
    EXPECT_EQ(typedWrites, 1);
    EXPECT_EQ(TakeEvents(), Texts{u"130 1"});
    EXPECT_EQ(observer.rawWrites, 3);
    EXPECT_EQ(observer.typedWrites, 1);

    // Empty input is refused with an exception, and the 3 written before it stays.
    EXPECT_THROW(parameter.SetRawValue({}), std::invalid_argument);
    EXPECT_EQ(parameter.GetValue(), 3);
}

TEST_F(PrimitiveParameter, ATypedWriteInvalidatesWhatTheDeviceDerivesFromIt) {
    auto& parameter = Add<CUInt8Parameter>(1);
    auto& derived = Add<CUInt8Parameter>(2);
    auto& local = Add<CUInt8Parameter>(3);
    // Of the two dependents only this one is marked so, and that keeps it valid after the write.
    local.SetCommunicated(false);
    parameter.AddDependentParameter(&derived);
    parameter.AddDependentParameter(&local);
    parameter.GetValueWrapper()->SetUChar(1);
    EXPECT_FALSE(derived.IsValid());
    EXPECT_TRUE(local.IsValid());
    EXPECT_EQ(TakeEvents(), Texts{u"130 1"});
}

TEST_F(PrimitiveParameter, TakesItsUnitFromAKeyOrFromAnotherParameter) {
    auto& parameter = Add<CFloatParameter>(1);
    EXPECT_EQ(parameter.GetUnit(), u"");

    auto& number = Add<CUInt8Parameter>(2);
    number.GetValueWrapper()->SetUChar(7);
    parameter.SetUnitParameter(&number);
    EXPECT_EQ(parameter.GetUnit(), u"7");

    auto& units = Add<CEnum24Parameter>(3);
    // 70000 needs more than 16 bits. As the only entry it is also what ApplyDefaultValue picks,
    // since no default is set here.
    units.AddEnumValue(70000, u"TestUnit", u"");
    parameter.SetUnitParameter(&units);
    // The value matches no entry yet. Enum texts are taken as language keys, and ## marks a key
    // that has no text.
    EXPECT_EQ(parameter.GetUnit(), u"##UNKNOWN_VALUE");
    units.ApplyDefaultValue();
    EXPECT_EQ(parameter.GetUnit(), u"##TestUnit");

    parameter.SetUnit(u"TestConstantUnit");
    EXPECT_EQ(parameter.GetUnit(), u"##TestConstantUnit");
}

// Runs method 13 badly; methods answer whether they are even.
struct FakeOperations : SilentOperations {
    explicit FakeOperations(Texts& calls, std::u16string_view name) : calls_(calls), name_(name) {}
    bool ExecuteMethod(int32_t id, std::u16string_view key) override {
        // Recorded before the throw, so that the failing method 13 shows up in the list too.
        calls_.push_back(name_ + CConversions::to_string(id) + u" " + std::u16string(key));
        if (id == 13) throw std::runtime_error("jammed");
        return id % 2 == 0;
    }

    Texts& calls_;
    std::u16string name_;
};

TEST_F(PrimitiveParameter, RunsItsEditActionsAndSurvivesTheirFailures) {
    auto& parameter = Add<CUInt8Parameter>(1);
    Texts calls;
    FakeOperations a(calls, u"a"), b(calls, u"b");
    EXPECT_TRUE(parameter.ExecutePreEditAction());
    EXPECT_TRUE(CPrimitiveParameter::ExecutePostEditAction(parameter));
    parameter.SetPreEditAction(10, nullptr);
    EXPECT_TRUE(parameter.ExecutePreEditAction());
    EXPECT_EQ(calls, Texts{});

    parameter.AddPostEditAction(12, &a);
    EXPECT_TRUE(CPrimitiveParameter::ExecutePostEditAction(parameter));
    // Method 13 throws, yet 14 still runs after it: one failure makes the whole result false
    // without cutting the chain short.
    parameter.AddPostEditAction(13, &b);
    parameter.AddPostEditAction(14, &b);
    calls.clear();
    EXPECT_FALSE(CPrimitiveParameter::ExecutePostEditAction(parameter));
    EXPECT_EQ(calls, (Texts{u"a12 control", u"b13 control", u"b14 control"}));
    EXPECT_EQ(parameter.GetPostEditAction(), 14);

    calls.clear();
    EXPECT_TRUE(parameter.ExecutePreEditAction());  // through the executor that was named last
    parameter.SetPreEditAction(13, &a);
    EXPECT_FALSE(parameter.ExecutePreEditAction());
    EXPECT_EQ(calls, (Texts{u"b10 control", u"a13 control"}));
}

TEST_F(PrimitiveParameter, AnnouncesAttributesOnceItsDefinitionIsComplete) {
    auto& parameter = Add<CUInt8Parameter>(1);
    // The calls above the silent group raise 17 events in all, so a setter added here changes the
    // expected count.
    const auto setAll = [&] {
        parameter.SetLabel(u"l");
        parameter.SetHelp(u"h");
        parameter.SetHandling(Handling::Read);
        parameter.SetVisible(false);
        parameter.SetUnit(u"u");
        parameter.SetUnitParameter(nullptr);
        parameter.SetRefreshing(true);
        parameter.SetPreEditAction(1, nullptr);
        parameter.AddPostEditAction(1, nullptr);
        parameter.SetScalingFactor(1);
        parameter.SetOffset(0);
        parameter.SetDefaultValue(0);
        parameter.SetDisplayFormat(u"%u");
        parameter.SetEditFormat(u"%u");
        parameter.SetRangeMin(0);
        parameter.SetRangeMax(1);
        parameter.ReplaceRanges({});
        // These are silent:
        parameter.AddRange(0, 1);
        parameter.SetValid(true);
        parameter.SetUpdaterOrder(1);
        parameter.SetPreReadAction(1);
        parameter.GetNumericOptions().SetDisplayFormat(u"%d");
    };
    setAll();
    EXPECT_EQ(TakeEvents(), Texts{});
    parameter.EnableChangeNotification(true);
    // The second round repeats the same values and is announced all the same: the setters need no
    // difference.
    setAll();
    EXPECT_EQ(TakeEvents(), Texts(17, u"110 1"));
}

TEST(TimeStamps, DontJumpWithTheClock) {
    const char* const zone = std::getenv("TZ");
    // Copied, because setenv may overwrite the text that getenv pointed to.
    const std::string before = zone ? zone : "";
    const auto stampIn = [](const char* timeZone) {
        setenv("TZ", timeZone, 1);
        tzset();
        return CParameterBase::CurrentTimeStamp();
    };
    // In POSIX notation CET-1 is one hour ahead of UTC and CEST-2 two, so a stamp made from local
    // time would jump by an hour between the two calls.
    const int64_t winter = stampIn("CET-1");
    EXPECT_LT(stampIn("CEST-2") - winter, 60);
    EXPECT_LE(winter, stampIn("CEST-2"));
    // If TZ was unset it is removed again, not left empty, so later tests in this process find the
    // zone they started with.
    zone ? setenv("TZ", before.c_str(), 1) : unsetenv("TZ");
    tzset();
}

}  // namespace
