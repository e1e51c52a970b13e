/*
 * Changes parameters of an actuator and checks what the updaters derive from them: the breakout
 * torque and its tick box, the stopped state, the control mode and what the type of the actuator
 * offers. Receive brings a value as from the device and Enter one as from the user, and the tests
 * rely on the difference, above all while a working copy is open. DataSets adds a registry and
 * persistence to an online and an offline memory, for saving and loading. LostDevice breaks an
 * upload off halfway, and the last test reads choices while another thread changes the type.
 */
#include <atomic>
#include <map>
#include <thread>

#include "DeviceModel/HartDevice.h"
#include "DeviceModel/NoCommunication.h"
#include "DeviceModel/layout/Menus.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/services/DownloadService.h"
#include "DeviceModel/services/PersistenceService.h"
#include "DeviceModel/services/UploadService.h"
#include "DtmSpecific/ActuatorMemory.h"
#include "DtmSpecific/MenuInitializer.h"
#include "support/SilentFrame.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int32_t kPositionInput = 5;
constexpr int32_t kDigitalCommand = 6;
constexpr int32_t kControlMode = 12;
constexpr int32_t kAuxiliaryFunction1 = 18;
constexpr int32_t kAuxiliaryFunction2 = 19;
constexpr int32_t kTimingControl = 26;
constexpr int32_t kBreakoutTorque = 42;
constexpr int32_t kNoLimit = 43;
constexpr int32_t kOvertravel = 56;
constexpr int32_t kOpening = 67;
constexpr int32_t kClosing = 68;
constexpr int32_t kActuatorType = 301;
constexpr int32_t kStopped = 1100;

constexpr int32_t kAlarmMenu = 1005005;
constexpr int32_t kSilAlarmMenu = 1005012;

struct DataSets {
    DataSets() {
        parameters.AddMemory(&online.memory, MemoryKind::Online);
        parameters.AddMemory(&offline.memory, MemoryKind::Offline);
        // Only the offline memory begins with an open working copy. What a test enters there is an
        // edit until CommitWorkingCopy is called.
        offline.memory.CreateWorkingCopy();
    }

    ActuatorMemory online;
    ActuatorMemory offline;
    CParameters parameters;
    // Has to stay last: members are built in the order of their declaration, and this one is given
    // the offline services and the registry.
    CPersistenceService persistence{offline.services, parameters, nullptr};
};

// Sends one value and is gone.
class LostDevice : public NoCommunication, public IIdentificationService, public CSilentDataSetPublisher {
  public:
    LostDevice(ActuatorMemory& dataSet, uint8_t value) : dataSet_(dataSet), value_(value) {}
    void ReadParameter(int32_t id) override {
        // The value is stored before the exception, so the upload fails with the data set already
        // changed. The flag lets the test tell this failure from one before the first read.
        dataSet_.Receive(id, value_);
        wasRead = true;
        throw std::runtime_error("connection lost");
    }
    bool IsExpectedDeviceTypeConnected() override { return true; }
    std::u16string GetErrorText() const override { return {}; }
    uint32_t GetSerialNumber() const override { return 0; }
    uint8_t GetDeviceStatus() const override { return 0; }

    bool wasRead = false;

  private:
    ActuatorMemory& dataSet_;
    uint8_t value_;
};

}  // namespace

TEST(BreakoutTorque, FollowsItsTickBoxAndTheDevice) {
    ActuatorMemory actuator;
    EXPECT_EQ(actuator.Get(kBreakoutTorque), 40u);

    // Sets the box as the user would and returns the torque that results. While the box is ticked,
    // the torque can only be read.
    const auto tick = [&](bool on) {
        actuator.Enter(kNoLimit, on ? u"1" : u"0");
        EXPECT_EQ(actuator.At(kBreakoutTorque).GetHandling(), on ? Handling::Read : Handling::ReadWrite);
        return actuator.Get(kBreakoutTorque);
    };
    // Ticking sets the torque to 101, and unticking brings back the value from before: first the
    // default of 40, then the 60 from the device, then the 55 of the user.
    EXPECT_EQ(tick(true), 101u);
    EXPECT_EQ(tick(false), 40u);
    actuator.Receive(kBreakoutTorque, 60);
    EXPECT_EQ(tick(true), 101u);
    EXPECT_EQ(tick(false), 60u);
    actuator.Enter(kBreakoutTorque, u"55");
    EXPECT_EQ(tick(true), 101u);
    EXPECT_EQ(tick(false), 55u) << "nobody wants an older one back";
    actuator.Receive(kBreakoutTorque, 60);

    // A received 101 ticks the box by itself. Unticking then returns to the 60 received just
    // before, and not to the 55 entered earlier.
    actuator.Receive(kBreakoutTorque, 101);
    EXPECT_EQ(actuator.Get(kNoLimit), 1u);
    EXPECT_EQ(tick(false), 60u);
    actuator.Enter(kBreakoutTorque, u"101");
    EXPECT_EQ(actuator.Get(kNoLimit), 1u);
    // Any other torque from the device unticks the box and makes the torque editable again.
    actuator.Receive(kBreakoutTorque, 70);
    EXPECT_EQ(actuator.Get(kNoLimit), 0u);
    EXPECT_EQ(actuator.At(kBreakoutTorque).GetHandling(), Handling::ReadWrite);
}

TEST(BreakoutTorque, OfALoadedDataSetStays) {
    // The two values stand for the two states of the box: 55 leaves it empty and 101 ticks it.
    for (const char16_t* torque : {u"55", u"101"}) {
        DataSets saved;
        saved.offline.Enter(kBreakoutTorque, torque);
        saved.offline.memory.CommitWorkingCopy();
        const std::u16string xml = saved.persistence.WriteToXML();

        DataSets loaded;
        loaded.persistence.ReadFromXML(xml);
        EXPECT_EQ(loaded.offline.At(kBreakoutTorque).GetDisplayValue(), torque);
        // Writing the loaded set once more has to give the same XML, so loading may not change
        // another stored value either.
        EXPECT_EQ(loaded.persistence.WriteToXML(), xml);
    }
}

// An older data set ends before the latest parameters, an empty one before the first.
TEST(Updaters, WaitForValuesThatAnOlderDataSetLacks) {
    const ActuatorMemory actuator;
    const std::u16string values = actuator.memory.GetBuffer(false)->ToHexString();
    // The steps are 50 hex digits, which is 25 bytes. The 417 bytes of a full set are 834 digits,
    // so the cuts run from 0 to 800 and each one ends at a whole byte.
    for (size_t length = 0; length < values.size(); length += 50) {
        SCOPED_TRACE(length / 2);
        DataSets loaded;
        const std::u16string cut = values.substr(0, length);
        loaded.persistence.ReadFromXML(u"<DeviceModel version='1'><OnlineData>" + cut +
                                       u"</OnlineData><OfflineData>" + cut + u"</OfflineData></DeviceModel>");
        for (ActuatorMemory* memory : {&loaded.online, &loaded.offline}) {
            EXPECT_NO_THROW(memory->memory.DiscardWorkingCopy());
            for (const int32_t id : {kOpening, kClosing})
                EXPECT_NO_THROW(memory->Receive(id, 0)) << id;
            // Opening and closing have both just been received as 0, so stopped has to be 1
            // wherever the data was cut off.
            EXPECT_EQ(memory->Get(kStopped), 1u);
            memory->Receive(kActuatorType, 1);
            EXPECT_EQ(memory->At(kOvertravel).GetLabel(), u"SIL_4_20mA_output_signal_fault_Label");
        }
    }
}

TEST(BreakoutTorque, ComesBackAfterAFailedUpload) {
    // A received 70 changes only the torque. With 101 the updater also ticks the box and locks the
    // torque, and the failed upload has to undo that too.
    for (const uint8_t received : {70, 101}) {
        DataSets dataSets;
        dataSets.offline.Enter(kBreakoutTorque, u"55");
        dataSets.offline.memory.CommitWorkingCopy();
        dataSets.offline.Enter(kBreakoutTorque, u"80");  // not applied yet
        const std::u16string before = dataSets.persistence.WriteToXML();

        LostDevice device(dataSets.offline, received);
        Journal journal;
        JournalFrame frame(journal);
        const CUpDownLoadEnvironment environment{
            device, dataSets.parameters, dataSets.offline.services, &frame, &device, nullptr, &device};
        const CDownloadService download(environment);
        CUploadService upload(environment, download);
        upload.AddItem(kBreakoutTorque);
        EXPECT_FALSE(upload.PerformUploadFromDevice({}));
        EXPECT_TRUE(device.wasRead);

        // Both layers have to come back: the stored set as it was written before, and the open
        // edit with its 80 instead of the committed 55.
        EXPECT_EQ(dataSets.persistence.WriteToXML(), before);
        EXPECT_EQ(dataSets.offline.Get(kBreakoutTorque), 80u);
        EXPECT_EQ(dataSets.offline.At(kBreakoutTorque).GetHandling(), Handling::ReadWrite);
    }
}

// Every reply with a warning runs all updaters.
TEST(BreakoutTorque, OfAnOpenEditSurvivesTheNextReply) {
    ActuatorMemory actuator;
    actuator.Receive(kBreakoutTorque, 60);
    actuator.memory.CreateWorkingCopy();
    actuator.Enter(kBreakoutTorque, u"80");
    // The 60 from the device lies beneath the edit. Neither kind of run may put it in place of the
    // 80.
    actuator.memory.RunUpdaters(true);
    actuator.memory.RunUpdaters(false);
    EXPECT_EQ(actuator.Get(kBreakoutTorque), 80u);
}

TEST(Updaters, StoppedIsNeitherOpeningNorClosing) {
    ActuatorMemory actuator;
    EXPECT_EQ(actuator.Get(kStopped), 1u);
    for (const int32_t moving : {kOpening, kClosing}) {
        // One movement is enough to clear the stopped state, and its end sets it again.
        actuator.Receive(moving, 1);
        EXPECT_EQ(actuator.Get(kStopped), 0u);
        actuator.Receive(moving, 0);
        EXPECT_EQ(actuator.Get(kStopped), 1u);
    }
}

// The valve moves and the actuator reports its settings while the user edits them.
TEST(Updaters, WhatFollowsFromADeviceValueIsNoEdit) {
    ActuatorMemory actuator;
    actuator.memory.CreateWorkingCopy();
    // Asks anew at each call, so every check sees the edits of that moment.
    const auto edits = [&] { return actuator.memory.GetModifiedParameterIds(); };
    actuator.Receive(kOpening, 1);
    // The 101 ticks the box and the 60 unticks it. Both changes come from the device and may not
    // show up as edits, although a working copy is open.
    actuator.Receive(kBreakoutTorque, 101);
    actuator.Receive(kBreakoutTorque, 60);
    EXPECT_THAT(edits(), IsEmpty());

    actuator.Enter(kBreakoutTorque, u"80");
    // The stopped state still follows the device while the torque is being edited, and it does not
    // join the list of edits.
    actuator.Receive(kOpening, 0);
    EXPECT_EQ(actuator.Get(kStopped), 1u);
    EXPECT_THAT(edits(), ElementsAre(kBreakoutTorque));
    // From here on the two layers differ: the device's values go beneath the edit, and Get keeps
    // returning 80. The 101 ticks the box in the lower layer only, while the edited torque stays
    // writable.
    actuator.Receive(kBreakoutTorque, 70);
    actuator.Receive(kBreakoutTorque, 101);
    EXPECT_EQ(actuator.Get(kBreakoutTorque), 80u);
    EXPECT_EQ(actuator.At(kBreakoutTorque).GetHandling(), Handling::ReadWrite);
    EXPECT_THAT(edits(), ElementsAre(kBreakoutTorque, kNoLimit));  // the box was ticked in the actuator

    // Without the edit, the values received in the meantime appear: 101, with the torque locked
    // again.
    actuator.memory.DiscardWorkingCopy();
    EXPECT_EQ(actuator.Get(kBreakoutTorque), 101u);
    EXPECT_EQ(actuator.At(kBreakoutTorque).GetHandling(), Handling::Read);
    EXPECT_THAT(edits(), IsEmpty());
    actuator.Enter(kNoLimit, u"0");
    EXPECT_EQ(actuator.Get(kBreakoutTorque), 70u);  // the actuator's, not the user's
}

// Former versions stored values that no longer went together.
TEST(Updaters, WhatTheyMendIsNoEdit) {
    DataSets saved;
    // A raw 0 contradicts opening and closing, which are both 0 at the start and call for a 1.
    saved.online.At(kStopped).SetRawValue(std::vector<uint8_t>{0});
    DataSets loaded;
    // Opened before loading, so that a correction by an updater could show up as an edit if it
    // were written to the wrong layer.
    loaded.online.memory.CreateWorkingCopy();
    loaded.persistence.ReadFromXML(saved.persistence.WriteToXML());
    EXPECT_EQ(loaded.online.Get(kStopped), 1u);
    EXPECT_THAT(loaded.online.memory.GetModifiedParameterIds(), IsEmpty());

    // The same contradiction again, now put into the open working copy. Discarding it has to
    // restore the 1 without leaving an edit behind.
    loaded.online.At(kStopped).SetRawValue(std::vector<uint8_t>{0});
    loaded.online.memory.DiscardWorkingCopy();
    EXPECT_EQ(loaded.online.Get(kStopped), 1u);
    EXPECT_THAT(loaded.online.memory.GetModifiedParameterIds(), IsEmpty());
}

TEST(Updaters, ControlModeFollowsTheTwoSwitches) {
    ActuatorMemory actuator;
    // Enters both switches, the position first, and returns the mode that results. The command
    // outweighs the position: with a command of 1 the mode is 2 for either position.
    const auto mode = [&](const char16_t* position, const char16_t* command) {
        actuator.Enter(kPositionInput, position);
        actuator.Enter(kDigitalCommand, command);
        return actuator.Get(kControlMode);
    };
    EXPECT_EQ(mode(u"1", u"0"), 1u);
    EXPECT_EQ(mode(u"1", u"1"), 2u);
    EXPECT_EQ(mode(u"0", u"1"), 2u);
    EXPECT_EQ(mode(u"0", u"0"), 0u);
    // Entered by the user, these same switches gave mode 1 above. Received from the device, the
    // position leaves the mode at 0.
    actuator.Receive(kPositionInput, 1);
    EXPECT_EQ(actuator.Get(kControlMode), 0u);
}

TEST(Updaters, TheActuatorsTypeDecidesWhatIsOffered) {
    ActuatorMemory actuator;
    CParameters parameters;
    CMenus menus(parameters, actuator.services);
    CMenuInitializer(menus).Initialize();
    const auto functions = [&](int32_t id) {
        std::vector<uint32_t> values;
        for (const CPossibleEnumValue& entry : actuator.At<CEnumParameter>(id).GetEntries())
            values.push_back(entry.value);
        return values;
    };
    const std::vector<uint32_t> all = {0, 1, 2, 3, 4, 5, 7, 8, 9, 10, 11};
    const std::vector<uint32_t> withSil = {0, 1, 2, 3, 4, 5, 10};
    // 7 is among all functions but not among those with SIL. It has to remain the value even while
    // it is not offered, which the loop checks for every type.
    actuator.Enter(kAuxiliaryFunction1, u"7");
    // From here on the updaters can also show and hide menus, so the menus must have been built
    // before.
    actuator.memory.SetMenuBuilderOnUpdaters(&menus);

    const struct {
        uint8_t type;
        const char16_t* overtravelLabel;
        bool hasSilAlarms;
        const std::vector<uint32_t>& functions;
    } cases[] = {
        {1, u"SIL_4_20mA_output_signal_fault_Label", true, withSil},
        {0, u"overtravel_Label", false, all},
        {2, u"overtravel_Label", false, withSil},  // not a type that is known
    };
    // The rows run from 1 to 0 to 2, so each one changes the type. The unknown type 2 has the
    // label and the alarm menu of type 0, but the shorter list of functions and the hidden timing
    // control of type 1.
    for (const auto& expected : cases) {
        actuator.Receive(kActuatorType, expected.type);
        EXPECT_EQ(actuator.At(kOvertravel).GetLabel(), expected.overtravelLabel);
        EXPECT_EQ(menus.GetMenuItem(kAlarmMenu)->IsVisible(), !expected.hasSilAlarms);
        EXPECT_EQ(menus.GetMenuItem(kSilAlarmMenu)->IsVisible(), expected.hasSilAlarms);
        EXPECT_EQ(functions(kAuxiliaryFunction1), expected.functions);
        EXPECT_EQ(functions(kAuxiliaryFunction2), expected.functions);
        EXPECT_EQ(actuator.At(kTimingControl).IsVisible(), expected.type == 0);
        EXPECT_EQ(actuator.Get(kAuxiliaryFunction1), 7u);
    }
    EXPECT_EQ(actuator.At<CEnumParameter>(kAuxiliaryFunction2).GetDescriptionForValue(10),
              u"set_up_for_auxiliary_command_2_var_10_EnumDescr");

    // Who holds on to the choices loses them only when they really change.
    const CPossibleEnumValue* offered = actuator.At<CEnumParameter>(kAuxiliaryFunction1).GetEntries().data();
    // The type is still 2, so this run has no reason to build the list anew. The same address
    // shows that the entries were left in place.
    actuator.memory.RunUpdaters(true);
    EXPECT_EQ(actuator.At<CEnumParameter>(kAuxiliaryFunction1).GetEntries().data(), offered);

    // The data set may come from an actuator of the other type. The alarms are those of the connected one.
    actuator.Receive(kActuatorType, 1);
    // A second memory that gets the same menus but has not received type 1. Its updaters must not
    // bring back the alarm menu that the online type has hidden.
    CVirtualMemory dataSet(nullptr, actuator.services, u"OfflineParameters", false);
    CHARTParameterInitializer(dataSet, &actuator.services, nullptr).Initialize();
    dataSet.SetMenuBuilderOnUpdaters(&menus);
    EXPECT_FALSE(menus.GetMenuItem(kAlarmMenu)->IsVisible());
    EXPECT_TRUE(menus.GetMenuItem(kSilAlarmMenu)->IsVisible());
}

TEST(UpdatersThreads, ChoicesCanBeReadUnderTheRegistrysLock) {
    ActuatorMemory actuator;
    CParameters registry;
    ASSERT_TRUE(registry.AddMemory(&actuator.memory, MemoryKind::Online));
    std::atomic<bool> isDone = false;
    std::thread worker([&] {
        for (int run = 0; run < 200; ++run) {
            // Switches between type 0 with 11 functions and type 1 with 7.
            actuator.At(kActuatorType).GetValueWrapper()->SetUInt(run % 2);
            std::this_thread::yield();
        }
        isDone = true;
    });
    // Only EXPECT is used while the worker runs: leaving the test before join would destroy a
    // running thread and end the program.
    while (!isDone) {
        // The entries are held by reference, so the scope has to last until their final use in
        // this round.
        const ValueScope scope(registry);
        const auto& entries = actuator.At<CEnumParameter>(kAuxiliaryFunction1).GetEntries();
        // Only a complete list is allowed, the long or the short one. Reading the last entry also
        // touches the memory of the list and not just its size.
        EXPECT_TRUE(entries.size() == 11 || entries.size() == 7) << entries.size();
        EXPECT_EQ(entries.back().helpKey, u"");
    }
    worker.join();
}
