/*
 * Tests the device model as a whole: starting it, saving and loading its data, observing
 * parameters, uploading from a HART device and reading a consistent online data set. Small models
 * with scripted devices stand behind it, and a journal collects what frame and controls are told.
 * A test calls Initialize first, as the services and memories come from there, and takes the
 * journal's entries after each step to see just that step's messages.
 */
#include "DeviceModel/DeviceModelBase.h"

#include <set>
#include <thread>

#include "DeviceModel/HARTDeviceModel.h"
#include "DeviceModel/HartDevice.h"
#include "DeviceModel/NoCommunication.h"
#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/ParameterFactory.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DeviceModel/services/IdentificationService.h"
#include "support/GlobalLog.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr int32_t kPosition = 21;
constexpr int32_t kUnit = 25;
constexpr int32_t kPositions[] = {kPosition, 22, 23};

// Reads from a device that counts: every read brings the next number.
class CountingDevice : public NoCommunication {
  public:
    explicit CountingDevice(CParameters& parameters) : parameters_(parameters) {}
    void ReadParameter(int32_t id) override {
        // Runs before the counter moves, so a hook that throws leaves both the count and the
        // parameter as they were.
        if (onRead) onRead(id);
        const uint8_t value = ++reads;
        parameters_.SetValueBytes(id, {&value, 1});
    }

    uint8_t reads = 0;
    std::function<void(int32_t id)> onRead;

  private:
    CParameters& parameters_;
};

// Keeps the unit's value at twice the position.
class Doubler : public CUpdaterBase {
  public:
    using CUpdaterBase::CUpdaterBase;
    // The cast keeps the low eight bits: a position of 30 gives 60, but 130 would give 4.
    void OnValueChanged() override {
        GetMemory().GetPrimitiveParameter(kUnit)->GetValueWrapper()->SetUChar(static_cast<uint8_t>(
            2 * GetMemory().GetPrimitiveParameter(kPosition)->GetValueWrapper()->GetUChar()));
    }
    // Bytes from the device come this way instead of through OnValueChanged; without it the unit
    // would lag behind after a read.
    void OnRawValueSet() override { OnValueChanged(); }
};

// The least that a model has to supply: four numbers of one byte in both memories and a counting
// device. It has neither operations nor an identification service, so the tests also show that the
// base class copes with null for these.
class SmallModel : public CDeviceModelBase {
  public:
    // Not owned: the model holds the device as its communication service. Null until Initialize
    // has created it.
    CountingDevice* device = nullptr;
    // Called without a check, so it must hold a function; a test can replace it to let the start
    // fail.
    std::function<void()> onOperations = [] {};

  private:
    std::unique_ptr<ICommunication> Callback_CreateCommunicationService() override {
        // Dereferences the parameters, which therefore have to exist before the communication
        // service is created.
        auto communication = std::make_unique<CountingDevice>(*GetParameters());
        device = communication.get();
        return communication;
    }
    std::unique_ptr<IIdentificationService> Callback_CreateIdentificationService() override {
        return nullptr;
    }
    std::unique_ptr<IOperations> Callback_CreateOperations() override {
        onOperations();
        return nullptr;
    }
    void Callback_RunInitializers() override {
        // Each memory gets parameters and a Doubler of its own, so a change offline doesn't touch
        // the online unit.
        for (IVirtualMemory* memory : {&GetOnlineMemory(), &GetOfflineMemory()}) {
            // The standard parameters come first. The order of creation is the order of the ids,
            // and a short data set holds the first parameters and lacks the later ones.
            CStandardHartParameterInitializer(*memory, GetCommonServices(), GetOperations()).Initialize();
            CParameterFactory factory(*memory, GetCommonServices());
            for (const int32_t id : {21, 22, 23, 25})
                factory.CreateNumericParameter(id, u"p" + CConversions::to_string(id), DataType::UInt8);
            memory->GetPrimitiveParameter(kPosition)->AddAction(
                std::make_unique<Doubler>(*memory, GetOperations(), nullptr));
        }
    }
};

// Plays the frame and the controls for a SmallModel. Messages to the frame and notes to the
// controls end up in the same journal, so a test can check them in their common order.
class DeviceModel : public testing::Test, protected CSilentControlNotifications {
  protected:
    void Initialize() {
        auto interfaces = std::make_unique<CBaseLibraryInterfaces>();
        interfaces->dtmBase = &frame;
        interfaces->uiManager = this;
        model.Initialize(std::move(interfaces), {.offline = u"OfflineUI", .online = u"OnlineUI"});
        // Drops what the start has written. If Initialize throws, this isn't reached and the
        // messages remain for the test to look at.
        journal.Take();
    }
    uint8_t Value(MemoryKind kind, int32_t id) {
        return model.GetParameters()
            ->GetMemory(kind)
            ->GetPrimitiveParameter(id)
            ->GetValueWrapper()
            ->GetUChar();
    }
    // Enters a value as a user does, by text, and fails the test if it is refused.
    void Enter(MemoryKind kind, int32_t id, std::u16string_view text) {
        std::u16string error;
        EXPECT_TRUE(
            model.GetParameters()->GetMemory(kind)->GetPrimitiveParameter(id)->SetFromEngineeringValue(
                text, error));
    }
    IParameterBufferAdministration& Buffers(MemoryKind kind) {
        return *model.GetParameters()->GetMemory(kind)->GetBufferAdministration();
    }
    std::u16string Save() { return model.GetPersistenceService()->GetPersistence()->WriteToXML(); }
    void Load(std::u16string_view xml) { model.GetPersistenceService()->GetPersistence()->ReadFromXML(xml); }

    // The order matters: the frame refers to the journal and the model to the frame, and members
    // are destroyed from the last to the first.
    Journal journal;
    JournalFrame frame{journal};
    SmallModel model;

  private:
    void NotifyAllControls(ControlNotification kind, std::u16string_view payload) override {
        // An entry reads like "note 140 33": the number of the notification, then its payload.
        journal.Add("note " + std::to_string(static_cast<int32_t>(kind)), payload);
    }
};

TEST_F(DeviceModel, CreatesWhatItHasInItsOrder) {
    const std::string log = LoggedBy([&] { Initialize(); });
    // Every step must be found, and not before the one found last, which proves the order and not
    // just the presence.
    size_t last = 0;
    for (const char* step :
         {"Initializing Device Model!", "Diagnosis Parameters are up", "Configuration Parameters are up",
          "FDT Services are up", "Device Model is up and running!"}) {
        const size_t found = log.find(step);
        EXPECT_TRUE(found != log.npos && found >= last) << step;
        last = found;
    }
    EXPECT_EQ(model.GetParameters()->GetCurrentKind(), MemoryKind::Online);
    EXPECT_TRUE(model.GetUploadService() && model.GetOnlineConsistencyService());
    EXPECT_FALSE(model.GetOperations() || model.GetIdentificationService());
    EXPECT_THAT(model.GetParameters()->GetMemory(MemoryKind::Offline)->GetNotificationTargets(),
                ElementsAre(u"OfflineUI"));
}

TEST_F(DeviceModel, SaysWhatIsMissingAndWhatFailed) {
    // Gives the detail and location of a failure in one text, so that both can be checked, and
    // tells a start that went well apart from it.
    const auto initialize = [&] {
        try {
            Initialize();
        } catch (const CBaseException& error) {
            return text::ToUtf8(error.GetDetail() + u"|" + error.GetLocation());
        }
        return std::string("initialized");
    };
    // Without interfaces there is no frame to tell, so the exception is the only report and the
    // journal stays empty.
    EXPECT_THROW(model.Initialize(nullptr, {}), CBaseException);
    EXPECT_THAT(journal.Take(), IsEmpty());

    // The failure passes through CreateOperations and Initialize, and the location must name both,
    // while the detail keeps the original text.
    model.onOperations = [] { throw std::runtime_error("no method fits"); };
    const std::string error = initialize();
    EXPECT_THAT(error, testing::StartsWith("no method fits|CDeviceModelBase::Initialize"));
    EXPECT_THAT(error, HasSubstr("CDeviceModelBase::CreateOperations"));
    EXPECT_EQ(journal.Take().size(), 2u);  // the operations' text, then the model's

    // A frame may try again. What the first try made is still in use.
    EXPECT_THAT(initialize(), testing::StartsWith("The device model has been initialized before"));
    // The parameters were made before the operations failed, and the refused second start must not
    // have removed them.
    EXPECT_EQ(model.GetParameters()->GetMemory(MemoryKind::Online)->GetName(), u"OnlineParameters");
}

TEST_F(DeviceModel, HasTheStandardHartParametersFirst) {
    Initialize();
    IVirtualMemory& online = *model.GetParameters()->GetMemory(MemoryKind::Online);
    // The ids come in the order of creation, not sorted: three standard parameters, then the four
    // of SmallModel.
    EXPECT_THAT(online.GetParameterIds(), ElementsAre(1, 2, 0, 21, 22, 23, 25));
    EXPECT_EQ(online.GetPrimitiveParameter(1)->GetSize() + online.GetPrimitiveParameter(2)->GetSize(), 7u);
    const auto& status = dynamic_cast<CBitEnumParameter&>(*online.GetPrimitiveParameter(0));
    EXPECT_EQ(status.GetEntries().back().statusClass, 2);
    EXPECT_EQ(status.GetHandling(), Handling::Read);
    EXPECT_EQ(model.GetCommonServices()->GetLookup()->GetIDForName(u"tag"), 2);
}

TEST_F(DeviceModel, StoresItsValuesAndReadsThemBack) {
    Initialize();
    Enter(MemoryKind::Offline, kPosition, u"30");
    EXPECT_TRUE(Buffers(MemoryKind::Offline).CommitWorkingCopy());
    const uint8_t fromDevice = 7;
    // Goes to the online memory, the current one after the start, as raw bytes and not as an edit.
    model.GetParameters()->SetValueBytes(22, {&fromDevice, 1});
    const std::u16string saved = Save();

    // Both edits come after saving, so loading has to overwrite them.
    Enter(MemoryKind::Offline, kPosition, u"40");
    Enter(MemoryKind::Online, 22, u"41");
    Load(saved);
    EXPECT_THAT(journal.Take(), IsEmpty());
    EXPECT_EQ(Value(MemoryKind::Offline, kPosition), 30);
    // Twice the loaded 30. The entry of 40 had made it 80 in between.
    EXPECT_EQ(Value(MemoryKind::Offline, kUnit), 60);
    EXPECT_EQ(Value(MemoryKind::Online, 22), 7);  // also where an edit had begun
    EXPECT_THAT(model.GetParameters()->GetMemory(MemoryKind::Online)->GetModifiedParameterIds(), IsEmpty());
    EXPECT_FALSE(model.GetPersistenceService()->GetPersistence()->IsModified());
    // Saving again gives the same text, so nothing was lost or added on the way.
    EXPECT_EQ(Save(), saved);
}

TEST_F(DeviceModel, ReportsWhatItCantLoadAndKeepsTheOfflineValues) {
    Initialize();
    Enter(MemoryKind::Offline, kPosition, u"30");
    Buffers(MemoryKind::Offline).CommitWorkingCopy();
    // The online part is in order, though short, so in the cases that use it the failure comes
    // from the offline part.
    const std::u16string online = u"<DeviceModel version='1'><OnlineData>00</OnlineData>";
    // Each one breaks another rule: no text, no XML, a wrong version, none at all, no offline
    // data, an odd number of digits, and a letter that is no digit.
    for (const std::u16string& damaged :
         {std::u16string(u""), std::u16string(u"no document"), std::u16string(u"<DeviceModel version='2'/>"),
          std::u16string(u"<DeviceModel/>"), online + u"</DeviceModel>",
          online + u"<OfflineData>0</OfflineData></DeviceModel>",
          online + u"<OfflineData>0G</OfflineData></DeviceModel>"}) {
        EXPECT_THROW(Load(damaged), CBaseException) << text::ToUtf8(damaged);
        // A failed load is reported once, not again at each level that the exception passes.
        EXPECT_EQ(journal.Take().size(), 1u) << text::ToUtf8(damaged);
        EXPECT_EQ(Value(MemoryKind::Offline, kPosition), 30) << text::ToUtf8(damaged);
    }
}

TEST_F(DeviceModel, LoadsAnOlderDataSetThatEndsBeforeTheLatestParameters) {
    Initialize();
    Enter(MemoryKind::Offline, kPosition, u"30");
    Buffers(MemoryKind::Offline).CommitWorkingCopy();
    // One byte for each memory, which is enough for parameter 1 and no other.
    Load(u"<DeviceModel version='1'><OnlineData>00</OnlineData><OfflineData>05</OfflineData></DeviceModel>");
    EXPECT_THAT(journal.Take(), IsEmpty());
    EXPECT_EQ(Value(MemoryKind::Offline, 1), 5);
    // Reading behind the end raises instead of giving a 0 that nobody has stored.
    EXPECT_THROW(Value(MemoryKind::Offline, kPosition), std::runtime_error);

    // Writing is allowed there: the data set grows as far as the entry needs.
    Enter(MemoryKind::Offline, 2, u"PUMP 7");
    EXPECT_EQ(model.GetParameters()->GetMemory(MemoryKind::Offline)->GetParameter(2)->GetDisplayValue(),
              u"PUMP 7");
    Enter(MemoryKind::Offline, kUnit, u"1");
    // The unit lies behind the position, so entering it fills the gap with zeros. The 30 from
    // before the load must not show through.
    EXPECT_EQ(Value(MemoryKind::Offline, kPosition), 0);  // not what the data set before it had
}

TEST_F(DeviceModel, AFailedSaveIsRaisedAndNotStored) {
    struct Failing : CStringObject {
        std::u16string WriteToXML() override { throw std::runtime_error("disk full"); }
    } part;
    Initialize();
    model.GetPersistenceService()->RegisterAdditionalData(&part, u"Part");
    // The part's std::runtime_error arrives as a CBaseException, and the journal has one entry for
    // it.
    EXPECT_THROW(Save(), CBaseException);
    EXPECT_EQ(journal.Take().size(), 1u);
}

TEST_F(DeviceModel, StoresFurtherPartsByTheirNames) {
    CStringObject tag, other;
    Initialize();
    IPersistenceService& persistence = *model.GetPersistenceService();
    persistence.RegisterAdditionalData(&tag, u"Tag");
    persistence.RegisterAdditionalData(&other, u"Tag");  // the first one stays
    persistence.RegisterAdditionalData(nullptr, u"Nothing");
    // Quotes, an ampersand and angle brackets mean something in XML. The value must come back
    // unchanged although it is stored inside an XML document.
    tag.SetValue(u"<a b=\"1 & 2\"/>");
    const std::u16string saved = Save();
    tag.SetValue(u"changed");
    Load(saved);
    EXPECT_EQ(tag.WriteToXML(), u"<a b=\"1 & 2\"/>");
    // The first object is still the one under this name, so the second registration has changed
    // nothing.
    EXPECT_EQ(persistence.GetAdditionalData(u"Tag"), &tag);
}

TEST_F(DeviceModel, DescribesTheObservedParameters) {
    Initialize();
    IObserveService& observe = *model.GetObserveService();
    // One id twice and one that no parameter has. The description below must hold up with both.
    for (const int32_t id : {22, 22, 99})
        observe.AddObserved(id);
    observe.RemoveObserved(5);
    EXPECT_EQ(journal.Take().size(), 2u);
    const std::u16string xml = observe.GetObserveXML();
    EXPECT_THAT(text::ToUtf8(xml),
                HasSubstr("<ObserveUIParams><Parameter parameterID=\"22\" name=\"p22\" label="));
    // The unknown id leaves no trace in the description.
    EXPECT_EQ(xml.find(u"99"), xml.npos);
}

// Keeps the label of a parameter in step with its value.
class Renamer : public CUpdaterBase {
  public:
    using CUpdaterBase::CUpdaterBase;
    // Empty because the thread below writes raw bytes, which are reported by OnRawValueSet.
    void OnValueChanged() override {}
    void OnRawValueSet() override {
        CPrimitiveParameter& position = *GetMemory().GetPrimitiveParameter(kPosition);
        // A long text has memory of its own, which is replaced with the label. A description that
        // read it without a lock could meet text that has just been freed.
        position.SetLabel(u"a label too long for a short text " + position.GetDisplayValue());
    }
};

using DeviceModelThreads = DeviceModel;

// Runs a writer and a reader at the same time. Which label a round sees depends on the timing, so
// it is only checked that there is one.
TEST_F(DeviceModelThreads, ObservedParametersAreDescribedWhileTheDeviceChangesThem) {
    Initialize();
    IVirtualMemory& online = *model.GetParameters()->GetMemory(MemoryKind::Online);
    // Attached before the thread starts, so the list of actions doesn't change while the device
    // uses it.
    online.GetPrimitiveParameter(kPosition)->AddAction(std::make_unique<Renamer>(online, nullptr, nullptr));
    model.GetObserveService()->AddObserved(kPosition);
    std::thread device([&] {
        // Ends at 200 because a uint8_t can't go beyond 255: with that as the limit the loop would
        // not end.
        for (uint8_t value = 1; value <= 200; ++value)
            online.SetValueBytes(kPosition, {&value, 1});
    });
    for (int round = 0; round < 50; ++round)
        EXPECT_THAT(text::ToUtf8(model.GetObserveService()->GetObserveXML()), HasSubstr("label="));
    // The thread uses the model by reference, so it has to end before the fixture is destroyed.
    device.join();
}

// A HART device that tells its polling address.
class AddressDevice : public CHARTDeviceModel {
  public:
    // Read while the model is initialized, so it must be set before that.
    bool isDescriptionDamaged = false;

  private:
    void InitializeCommands(CCommandAssembler& assembler, CCommandSelector& selector) override {
        if (isDescriptionDamaged) throw std::runtime_error("no such command");
        // Ties parameter 1 to command 7: the command knows how to read the answer, and the
        // selector which command to send for the parameter. Response code 0 counts as success.
        auto command = std::make_unique<CHARTCommand>(7);
        command->AddResponseItem(1, 0, 0, -1, 0);
        command->AddResponseCode(std::make_unique<CHARTResponseCode>(0, ResponseType::Success, u"", u""));
        assembler.AddCommand(std::move(command), 7);
        selector.AddCommandIdentifier(1, 7, 0, false);
    }
    // The upload asks for parameter 1 alone, so one command besides the identification is enough.
    void InitializeTransfers(IUploadService& upload, IDownloadService&) override { upload.AddItem(1); }
    void InitializeServices() override {
        // The cast to a reference throws std::bad_cast if there is no HART identification service,
        // so this model can't be initialized without the access to HART. The three numbers must
        // fit what the device answers to command 0.
        dynamic_cast<CHARTIdentificationService&>(*GetIdentificationService())
            .SetExpectedIdentity(0xE1, 0x5F, 3);
    }
};

// Supplies a HART model with frame, status and publisher from its own members. The tests create
// the models as local variables, so these are gone before the members that they point to.
class HartDeviceModel : public testing::Test {
  protected:
    void Initialize(CHARTDeviceModel& model, std::unique_ptr<CBaseLibraryInterfaces> interfaces) {
        interfaces->dtmBase = &frame;
        interfaces->containerServices = &frame;
        interfaces->dtmStatus = &road.dtm;
        interfaces->persistenceManager = &publisher;
        model.InitializeForDTM(std::move(interfaces), {});
    }
    // Only the derived interfaces have a place for the access. Passing the base class instead
    // gives a model that can't talk to a device.
    std::unique_ptr<CBaseLibraryInterfaces> WithAccess() {
        auto interfaces = std::make_unique<CHartBaseLibraryInterfaces>();
        interfaces->hartAccess = &road.hart;
        return interfaces;
    }

    Journal journal;
    JournalFrame frame{journal};
    HartRoad road;
    CSilentDataSetPublisher publisher;
};

TEST_F(HartDeviceModel, UploadsFromTheDeviceThatItsDescriptionNames) {
    // Command 0 asks who the device is: the answer holds E1, 5F and, at its end, 03, as
    // AddressDevice expects. Any other command gets the address 05.
    road.dtm.device->answer = [](int command, const std::u16string&) {
        return ScriptedDevice::Answer{command == 0 ? u"FEE15F050703" : u"05", 0, 0};
    };
    AddressDevice model;
    Initialize(model, WithAccess());
    EXPECT_TRUE(model.GetUploadService()->PerformUploadFromDevice({}));
    // An upload fills the offline data set, so the 5 is looked for there and not in the online
    // memory.
    const IVirtualMemory& dataSet = *model.GetParameters()->GetMemory(MemoryKind::Offline);
    EXPECT_EQ(dataSet.GetPrimitiveParameter(1)->GetValueWrapper()->GetUChar(), 5);
}

TEST_F(HartDeviceModel, NeedsTheAccessOnlyToTalkAndADescriptionThatHolds) {
    // Without the access the model still starts and has its services, except the identification.
    CHARTDeviceModel offline;
    Initialize(offline, std::make_unique<CBaseLibraryInterfaces>());
    EXPECT_TRUE(offline.GetCommunicationService() && offline.GetOnlineConsistencyService());
    EXPECT_FALSE(offline.GetIdentificationService());

    AddressDevice damaged;
    damaged.isDescriptionDamaged = true;
    try {
        Initialize(damaged, WithAccess());
        // Reached only if nothing was thrown; without it the test would pass in that case.
        ADD_FAILURE() << "a damaged description passed";
    } catch (const CBaseException& error) {
        EXPECT_THAT(text::ToUtf8(error.GetLocation()),
                    HasSubstr("CHARTDeviceModel::Callback_RunInitializers"));
    }
}

class OnlineConsistency : public DeviceModel {
  protected:
    void SetUp() override {
        Initialize();
        // Takes these four out of the reading, which leaves the positions 21, 22 and 23 as the
        // readable ones. The tests rely on exactly three reads.
        for (const int32_t id : {0, 1, 2, kUnit})
            model.GetParameters()->GetPrimitiveParameter(id)->SetHandling(Handling::None);
        service = model.GetOnlineConsistencyService();
        service->SetMode(IOnlineConsistencyService::Mode::ReadableParameters);
    }
    IOnlineConsistencyService* service = nullptr;
};

TEST_F(OnlineConsistency, ReadsUpdatesAndCommits) {
    EXPECT_TRUE(service->CreateConsistentOnlineDataSet());
    EXPECT_TRUE(service->IsConsistent());
    // Start, progress and end of the run. The shares are cut to whole numbers: one of three is 33,
    // two are 66.
    EXPECT_THAT(journal.Take(), ElementsAre("note 141 ", "note 140 0", "note 140 33", "note 140 66",
                                            "note 140 100", "note 140 100", "note 142 success"));
    // The first read brings 1 for the position, and the Doubler makes 2 of it, although the unit
    // itself isn't read.
    EXPECT_EQ(Value(MemoryKind::Online, kUnit), 2);
    // No difference is left between the working copy and what is committed.
    EXPECT_FALSE(Buffers(MemoryKind::Online).CompareWorkingCopy());
}

// Remembers which parameters have been read and asks for each of the others. Forgetting a single
// parameter or command does nothing; Clear drops all the marks.
struct Optimizer : ICommunicationOptimizer {
    void ForgetParameter(int32_t) override {}
    void MarkParameterRead(int32_t id) override { read.insert(id); }
    bool IsReadNeeded(int32_t id) override { return !read.contains(id); }
    void Clear() override { read.clear(); }
    void ForgetReadCommand(int32_t) override {}
    std::set<int32_t> read;
};

TEST_F(OnlineConsistency, StopsWhereItIsToldToAndRunsAgain) {
    model.device->SetObserver(std::make_unique<Optimizer>());
    // If this mark still held during the run, the position would be left out and the count of two
    // below would not be reached.
    model.device->GetObserver()->MarkParameterRead(kPositions[0]);  // by somebody whose read comes later
    model.device->onRead = [&](int32_t id) {
        // Aborts in the middle of the second read. That one is still completed, and the third is
        // not begun.
        if (id == kPositions[1]) service->Abort();
    };
    EXPECT_FALSE(service->CreateConsistentOnlineDataSet());
    EXPECT_EQ(journal.Take().back(), "note 142 canceled");
    // The positions 21 and 22, so the earlier mark on 21 has not kept it from being read.
    EXPECT_EQ(model.device->reads, 2);
    EXPECT_EQ(Value(MemoryKind::Online, kPositions[1]), 2);  // what was read stays
    // What the run didn't reach isn't marked as read, so a later one will ask for it.
    EXPECT_TRUE(model.device->GetObserver()->IsReadNeeded(kPositions[2]));

    // An exception from the device doesn't leave the service: the run returns false and the
    // controls get an error note.
    model.device->onRead = [](int32_t) { throw std::runtime_error("no answer"); };
    EXPECT_FALSE(service->CreateConsistentOnlineDataSet());
    EXPECT_EQ(journal.Take().back(), "note 142 error");
    EXPECT_FALSE(service->IsConsistent());

    // Without the hook the device answers again. Neither the abort nor the error may stick to the
    // service, so this run succeeds.
    model.device->onRead = nullptr;
    EXPECT_TRUE(service->CreateConsistentOnlineDataSet());
}

}  // namespace
