/*
 * Drives the persistence manager of a test DTM through its life: set up, lock, change, publish,
 * save and load. Publishing turns the parts into one copy in memory, and Save writes that copy,
 * not the live parts, so a change reaches the frame only after a publish. The calls that the frame
 * receives are recorded and taken out by TakeCalls, which lets the tests check their order. Later
 * tests let the frame come back in from inside its own calls, damage stored streams, and finally
 * run changes on three threads at once.
 */
#include "fdt/dtm/PersistenceManager.h"

#include "fdt/TestDtm.h"
#include "foundation/Conversions.h"
#include "foundation/GIT.h"
#include "support/ApartmentThread.h"
#include "support/GlobalLog.h"
#include "support/Runner.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using namespace std::string_literals;

// Address 7 differs from the 5 that the tests set or expect before loading, so a loaded address
// can be told from one left alone.
const std::string kAddress7 = Text(
    u"<BusInformation xmlns=\"x-schema:DTMParameterSchema.xml\"><SlaveAddress slaveAddress=\"7\"/>"
    u"</BusInformation>");

// Has the name of the stored type but another version, so it passes the type check that a pump
// fails.
constexpr std::u16string_view kNewerValve =
    u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<fdt:VersionInformation name='Valve' version='2'/></fdt:DtmDeviceType>";

TEST(PersistenceManager, AsksTheFrameForTheLockOnce) {
    Dtm dtm;
    dtm.InitNew();
    dtm.dataSet.Publish(false, true);
    dtm.Save();
    // Throws away the calls made while setting up, so that the lists below start empty.
    dtm.TakeCalls();

    // One unlock too many is ignored and does not count against the next lock. The two locks that
    // follow reach the frame as one call, and the first unlock after them as none.
    dtm.dataSet.UnlockDataSet();
    EXPECT_TRUE(dtm.dataSet.LockDataSet());
    EXPECT_TRUE(dtm.dataSet.LockDataSet());
    dtm.dataSet.UnlockDataSet();
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("lock"));
    dtm.dataSet.UnlockDataSet();
    // The count is at zero already, so the frame hears nothing of this one.
    dtm.dataSet.UnlockDataSet();
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("unlock"));

    // A refused unlock is logged, and the lock still counts as given back: the next LockDataSet
    // asks the frame again and passes on its refusal.
    dtm.takesUnlock = false;
    EXPECT_TRUE(dtm.dataSet.LockDataSet());
    dtm.dataSet.UnlockDataSet();
    dtm.grantsLock = false;
    EXPECT_FALSE(dtm.dataSet.LockDataSet());
    EXPECT_THAT(dtm.TakeCalls(),
                ElementsAre("lock", "unlock", StartsWith("DataSet cannot be unlocked."), "lock"));
}

TEST(PersistenceManager, KeepsTheLockUntilTheFrameHasSaved) {
    Dtm dtm;
    dtm.InitNew();
    ASSERT_TRUE(dtm.dataSet.LockDataSet());
    dtm.dataSet.Publish(true, false);
    // The data is published but not saved yet. Instead of giving the lock back this asks for the
    // save once more, which is the second "save" below.
    dtm.dataSet.UnlockDataSet();
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("set up", "lock", "save", "save"));

    // A disk that is full must not pass for a save.
    for (const size_t room : {0, 100, 300})
        EXPECT_EQ(Raised([&] { dtm.dataSet.Save(MakeObject<Storage>("", room), true); }).substr(0, 3), "522");
    EXPECT_TRUE(dtm.dataSet.IsDirty());
    ASSERT_TRUE(dtm.dataSet.LockDataSet());  // the one that is still held
    // Again a "save" in place of an "unlock", and no new "lock" before it, as the frame's lock was
    // never returned.
    dtm.dataSet.UnlockDataSet();
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("save"));

    EXPECT_EQ(dtm.Save(false).size(), dtm.dataSet.GetSizeMax());  // a copy for something else
    EXPECT_TRUE(dtm.dataSet.IsDirty());
    // Even a save that leaves the data set dirty ends the retained lock. The frame is told "saved"
    // only by the one that clears the mark.
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("unlock"));
    dtm.Save();
    EXPECT_FALSE(dtm.dataSet.IsDirty());
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("saved"));
}

TEST(PersistenceManager, PublishesWhatHasChanged) {
    Dtm dtm;
    EXPECT_EQ(dtm.Save(), "") << "nothing is published yet";
    EXPECT_EQ(Raised([&] { dtm.dataSet.Publish(false, true); }).substr(0, 3), "528") << "nor can it be";
    dtm.InitNew();
    EXPECT_THAT(LoggedBy([&] { dtm.dataSet.Publish(true, true); }),
                HasSubstr("Publish was called without having a lock!"));
    // A publish that demands the lock and does not find it is logged and makes no copy.
    EXPECT_EQ(dtm.Save(), "");

    const std::string address5 = Text(dtm.address.WriteToXML());
    // Format 4 with two parts: the header, the device type, then the state, the flag for changes
    // in the device and the number of repository items, all zero here. The parts follow in the
    // order tag, address.
    const std::string start = Header(4, 2) + Text(kValve) + U32(0) + U32(0) + U32(0);
    dtm.dataSet.Publish(false, false);
    EXPECT_EQ(dtm.Save(), start + Text(u"V-1") + address5);
    dtm.TakeCalls();

    ASSERT_TRUE(dtm.dataSet.LockDataSet());
    dtm.dataSet.Publish(true, false);
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("lock")) << "nothing has changed";
    // Each entry changes a different source: a part, the adapter, the device type, the repository
    // and the data set itself. Each of them alone must lead to a new copy.
    const std::function<void()> changes[] = {
        [&] { dtm.tag.SetValue(u"V-2"); },
        [&] { dtm.adapter.SetDirty(); },
        [&] { dtm.deviceType.SetSubDeviceType(u""); },
        [&] { dtm.dataSet.GetRepository().SetItem(u"name", u"value"); },
        [&] { dtm.dataSet.SetDirty(); },
    };
    for (const auto& change : changes) {
        change();
        dtm.dataSet.Publish(true, false);
        // Without this save the data set would stay dirty and the next round would not start from
        // a clean state.
        dtm.Save();
        EXPECT_THAT(dtm.TakeCalls(), ElementsAre("save", "saved"));
        // Nothing has changed since the last copy, so the frame is not asked again. The lock is
        // held through the whole loop, which is why it does not show up in the calls.
        dtm.dataSet.Publish(true, false);
        EXPECT_THAT(dtm.TakeCalls(), ElementsAre());
    }
    dtm.dataSet.UnlockDataSet();
}

TEST(PersistenceManager, AFailureWhilePublishingCostsNoChangeAndNoCopy) {
    // Runs a hook in the middle of a publish. It is registered after the DTM's own parts, so the
    // tag has been written by the time the hook runs.
    struct Part : CStringObject {
        std::u16string WriteToXML() override {
            onWrite();
            return CStringObject::WriteToXML();
        }
        std::function<void()> onWrite = [] {};
    } part;
    Dtm dtm;
    dtm.InitNew();
    dtm.dataSet.RegisterPersistentObject(part);
    dtm.dataSet.Publish(false, true);
    const std::string before = dtm.Save();

    dtm.tag.SetValue(u"V-2");
    part.onWrite = [] { throw std::runtime_error("no"); };
    EXPECT_ANY_THROW(dtm.dataSet.Publish(false, false));
    // The failed publish neither marks the data set nor touches the copy made before.
    EXPECT_FALSE(dtm.dataSet.IsDirty());
    EXPECT_EQ(dtm.Save(), before);
    // The tag counts as stored by now, and still gets into the next copy. What changes while that is written
    // gets into the one after it.
    part.onWrite = [&] { dtm.tag.SetValue(u"V-3"); };
    // The tag goes into this copy as V-2, and the hook sets V-3 too late for it. The next publish
    // must notice that change although it came in the middle of this one.
    dtm.dataSet.Publish(false, false);
    EXPECT_THAT(dtm.Save(), HasSubstr(Text(u"V-2")));
    part.onWrite = [] {};
    dtm.dataSet.Publish(false, false);
    EXPECT_THAT(dtm.Save(), HasSubstr(Text(u"V-3")));

    // Or a part calls the frame, and that publishes from inside.
    CStringObject last;
    dtm.dataSet.RegisterPersistentObject(last);
    // The publish inside writes this part too and so calls the hook again; isFirst ends that
    // recursion after one level.
    part.onWrite = [&, isFirst = true]() mutable {
        if (!std::exchange(isFirst, false)) return;
        dtm.tag.SetValue(u"V-4");
        dtm.dataSet.Publish(false, false);
        last.SetValue(u"last");
    };
    // The outer publish had written the tag as V-3 before the inner one stored V-4. The older
    // content must not replace the newer, and "last", set after the inner publish, has to be in
    // the copy after the next one.
    dtm.dataSet.Publish(false, true);
    EXPECT_THAT(dtm.Save(), HasSubstr(Text(u"V-4")));
    dtm.dataSet.Publish(false, false);
    EXPECT_THAT(dtm.Save(), HasSubstr(Text(u"last")));
}

// A frame may come back in from every call: while it saves, is told something or is asked for the lock.
struct DtmOfARestlessFrame final : Dtm {
    bool LockDataSet() override {
        Dtm::LockDataSet();
        // The hook is emptied before it runs, so a lock requested from inside it does not start it
        // again.
        if (onLock) std::exchange(onLock, nullptr)();
        return true;
    }
    void SignalParameterChanged() override {
        Dtm::SignalParameterChanged();
        if (onSaved) std::exchange(onSaved, nullptr)();
    }
    void ChangeTag(std::u16string_view value) {
        tag.SetValue(value);
        LockPublishUnlockSequence();
    }
    std::function<void()> onLock, onSaved;  // the first time
};

TEST(PersistenceManager, WhatHappensDuringASaveIsSavedNext) {
    DtmOfARestlessFrame dtm;
    dtm.InitNew();
    dtm.dataSet.Publish(false, true);
    const std::string first = dtm.Save();

    // The first stream gets one copy, however many are made and saved meanwhile. As it ends last, the frame
    // may keep that one.
    const auto storage = MakeObject<Storage>();
    // Makes the save take several writes, so that the hook runs while most of the copy is still to
    // come.
    storage->atOnce = 100;
    // A complete save, a change with a longer text and another save all happen inside the first
    // write. The outer stream must still end up with the old copy, unmixed.
    storage->onFirstWrite = [&] {
        EXPECT_EQ(dtm.Save(), first);
        dtm.ChangeTag(u"a longer one");
        dtm.Save();
    };
    dtm.dataSet.Save(storage, true);
    EXPECT_EQ(storage->Bytes(), first);
    EXPECT_TRUE(dtm.dataSet.IsDirty());

    // The lock that a new change has taken stays until that is saved.
    dtm.onSaved = [&] { dtm.ChangeTag(u"V-3"); };
    dtm.TakeCalls();
    EXPECT_THAT(dtm.Save(), HasSubstr(Text(u"a longer one")));
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("saved", "lock", "save", "save"));
    EXPECT_THAT(dtm.Save(), HasSubstr(Text(u"V-3")));
    // Nothing new has happened during this save, so the lock goes back.
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("saved", "unlock"));
}

TEST(PersistenceManager, ALockTakenWhileTheFrameIsAskedForItPassesOn) {
    DtmOfARestlessFrame dtm;
    dtm.InitNew();
    // The frame changes the tag while it is still being asked for the lock, so a lock, publish and
    // unlock run inside the outer LockDataSet.
    dtm.onLock = [&] { dtm.ChangeTag(u"V-2"); };
    ASSERT_TRUE(dtm.dataSet.LockDataSet());
    dtm.Save();  // as it was asked to from inside
    dtm.TakeCalls();
    dtm.tag.SetValue(u"V-3");
    dtm.dataSet.Publish(true, false);
    dtm.dataSet.UnlockDataSet();
    dtm.Save();
    // No second "lock" and a single "unlock" at the end: the outer caller holds the same frame
    // lock that the inner one has used.
    EXPECT_THAT(dtm.TakeCalls(), ElementsAre("save", "save", "saved", "unlock"));
}

TEST(PersistenceManager, LoadsWhatAnyVersionHasStored) {
    const std::string type = Text(kValve), tag = Text(u"V-7"), state = U32(1), inDevice = U32(1);
    const std::string items = U32(1) + Text(u"name") + "\x08\0\x04\0\0\0x\0\0\0"s;
    // The first stream has no header at all. Format 2 adds the state, 3 the flag for changes in
    // the device, 4 the repository items, and 9 is read like 4. The second number of the header
    // counts the parts: one that is missing leaves the address at 5, one too many is skipped.
    const struct {
        std::string bytes;
        DataSetState state;
        bool isModifiedInDevice;
        const char* tag = "V-7";
        int address = 7;
    } cases[] = {
        {type + tag + kAddress7, DataSetState::Default, false},
        {Header(1, 2) + type + tag + kAddress7, DataSetState::Default, false},
        {Header(2, 2) + type + state + tag + kAddress7, DataSetState::ValidModified, false},
        {Header(3, 2) + type + state + inDevice + tag + kAddress7, DataSetState::ValidModified, true},
        {Header(4, 2) + type + state + inDevice + items + tag + kAddress7, DataSetState::ValidModified, true},
        {Header(9, 2) + type + state + inDevice + items + tag + kAddress7, DataSetState::ValidModified, true},
        // of a DTM with fewer parts, and of one with more
        {Header(1, 1) + type + tag, DataSetState::Default, false, "V-7", 5},
        {Header(1, 3) + type + tag + kAddress7 + Text(u"unknown"), DataSetState::Default, false},
    };
    for (const auto& stored : cases) {
        for (const bool isNew : {true, false}) {
            Dtm dtm;
            if (!isNew) dtm.InitNew();
            dtm.address.SetSlaveAddress(5);
            dtm.TakeCalls();
            ASSERT_EQ(dtm.Load(stored.bytes), "");
            // Loading sets up a DTM that is still new, which is the one call. One that was set up
            // before gets no call but stays dirty.
            EXPECT_EQ(dtm.TakeCalls().size(), isNew ? 1u : 0u);
            EXPECT_EQ(dtm.dataSet.IsDirty(), !isNew);
            EXPECT_EQ(dtm.deviceType.GetVerInfo_Name(), u"Valve");
            EXPECT_EQ(text::ToUtf8(dtm.tag.WriteToXML()), stored.tag);
            EXPECT_EQ(dtm.address.GetSlaveAddress(), stored.address);
            EXPECT_EQ(dtm.GetDataSetState(), stored.state);
            EXPECT_EQ(dtm.IsModifiedInDevice(), stored.isModifiedInDevice);
            EXPECT_EQ(dtm.dataSet.GetSizeMax(), stored.bytes.size());
            // The copy is kept byte for byte, with its old header and unknown parts, and is not
            // rewritten in the current format.
            EXPECT_EQ(dtm.Save(), stored.bytes) << "until something is published";
        }
    }
}

TEST(PersistenceManager, FindsWhereTheStreamBegins) {
    Dtm dtm;
    const std::string bytes = Header(1, 1) + Text(kValve) + Text(u"V-7");
    auto storage = MakeObject<Storage>(bytes);
    // A stream that stands at its end is read from the beginning. Otherwise reading starts at the
    // current position, here 15, the length of the text in front, and what follows the data set is
    // not taken over.
    storage->Seek(0, STREAM_SEEK_END, nullptr);
    dtm.dataSet.Load(storage);
    EXPECT_EQ(dtm.Save(), bytes);
    storage = MakeObject<Storage>("the frame's own" + bytes + "and more");
    storage->Seek(15, STREAM_SEEK_SET, nullptr);
    dtm.dataSet.Load(storage);
    EXPECT_EQ(dtm.Save(), bytes);
}

TEST(PersistenceManager, TakesStreamsThatMoveFewBytesAtATime) {
    Dtm dtm;
    const std::string bytes = Header(1, 1) + Text(kValve) + Text(u"V-7");
    const auto source = MakeObject<Storage>(bytes), target = MakeObject<Storage>();
    // Reads and writes may move less than was asked for, here three bytes at most, so both sides
    // have to repeat them until everything is through.
    source->atOnce = target->atOnce = 3;
    dtm.dataSet.Load(source);
    EXPECT_EQ(dtm.tag.WriteToXML(), u"V-7");
    dtm.dataSet.Save(target, true);
    EXPECT_EQ(target->Bytes(), bytes);
}

TEST(PersistenceManager, RefusesWhatItCannotLoadBeforeAnythingChanges) {
    const std::string good = Header(3, 2) + Text(kValve) + U32(1) + U32(1) + Text(u"V-7") + kAddress7;
    const std::string pump = Text(
        u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:VersionInformation "
        u"name='Pump'/></fdt:DtmDeviceType>");
    // 550 stands for a stream that ends too early, 575 for another device type, 522 for broken
    // fields before the parts. The last case claims 0xFFFFFFFF parts with 1000 bytes behind them
    // and must end in an error as well.
    const std::pair<std::string, const char*> cases[] = {
        {"", "550"},
        {Header(4, 2), "550"},
        {Header(1, 1) + pump + Text(u"V-7"), "575"},
        {good.substr(0, good.size() - 1), "550"},
        {Header(4, 2) + Text(kValve) + U32(0) + "\1", "522"},
        {Header(4, 0) + Text(kValve) + U32(0) + U32(0) + U32(1) + Text(u"object") + "\x0D\0\2\0\0\0\0\0"s,
         "522"},
        {Header(1, 0xFFFFFFFF) + Text(kValve) + std::string(1000, '\0'), "550"},
    };
    for (const auto& [bytes, error] : cases) {
        Dtm dtm;
        EXPECT_EQ(dtm.Load(bytes).substr(0, 3), error);
        // A refused stream must not even set up the new DTM. The second attempt, after a good
        // load, shows that the copy and the parts stay as they were.
        EXPECT_THAT(dtm.TakeCalls(), ElementsAre());
        ASSERT_EQ(dtm.Load(good), "");
        EXPECT_EQ(dtm.Load(bytes).substr(0, 3), error);
        EXPECT_EQ(dtm.Save(), good);
        EXPECT_EQ(dtm.tag.WriteToXML(), u"V-7");
    }
    Dtm dtm;  // that is set up, as how much there is without a header shows from its parts
    dtm.InitNew();
    EXPECT_EQ(dtm.Load(pump + Text(u"V-7")).substr(0, 3), "575");
    // Passes the type check, then fails because the address part is missing. The newer device type
    // must not have been taken over by then.
    EXPECT_EQ(dtm.Load(Text(kNewerValve) + Text(u"V-7")).substr(0, 3), "550");
    EXPECT_EQ(dtm.deviceType.WriteToXML(), kValve);

    Dtm zombie;
    zombie.SetState(DTMState::Zombie, true, u"");
    // The state is checked first, so even a good stream is refused.
    EXPECT_EQ(zombie.Load(good), "525 Reload in state Zombie not allowed!");
}

// Cut anywhere, every byte changed, every count enlarged: nothing hangs or crashes, what was refused leaves
// the published copy, and the next good stream loads.
void TryEveryDamage(const std::string& good) {
    std::vector<std::string> damaged;
    // Five streams for each byte: one cut there, three with bits of it flipped, and one with the
    // next four bytes replaced by 0x7FFFFFFF, the largest signed count. Near the end that last one
    // also makes the stream longer, by three bytes at the final position.
    for (size_t at = 0; at < good.size(); ++at) {
        damaged.push_back(good.substr(0, at));
        for (const int change : {0x01, 0x80, 0xFF}) {
            damaged.push_back(good);
            damaged.back()[at] = static_cast<char>(good[at] ^ change);
        }
        damaged.push_back(good);
        damaged.back().replace(at, 4, "\xFF\xFF\xFF\x7F");
    }
    Dtm reused;
    ASSERT_EQ(reused.Load(good), "");
    std::string last = good;
    for (const std::string& bytes : damaged) {
        Dtm fresh;
        for (Dtm* dtm : {&fresh, &reused}) {
            const bool isLoaded = dtm->Load(bytes).empty();
            if (dtm == &reused) {
                // Some damage still gives a loadable stream. It then becomes the copy, but only as
                // far as the data set reaches, without bytes left over behind it.
                if (isLoaded) last = bytes.substr(0, dtm->dataSet.GetSizeMax());
                ASSERT_EQ(dtm->Save(), last);
            }
            // The next good stream must load into both, whether the damaged one was accepted or
            // not.
            ASSERT_EQ(dtm->Load(good), "");
            ASSERT_EQ(dtm->tag.WriteToXML(), u"V-1");
            ASSERT_EQ(dtm->address.GetSlaveAddress(), 5);
            last = good;
        }
    }
}

TEST(PersistenceManager, SurvivesEveryDamage) {
    Dtm dtm;
    dtm.InitNew();
    dtm.dataSet.GetRepository().SetItem(u"number", 5);
    dtm.dataSet.GetRepository().SetItem(u"text", u"value");
    dtm.dataSet.Publish(false, true);
    TryEveryDamage(dtm.Save());
    TryEveryDamage(Text(kValve) + Text(u"V-1") + Text(dtm.address.WriteToXML()));  // has no header
}

// The frame lives on a thread of its own and saves whenever it is asked, from inside the request.
class DtmOfABusyFrame final : public Dtm {
  public:
    DtmOfABusyFrame() {
        // The runner is created on the frame's thread and registered there, so calls from other
        // threads are carried over to that thread.
        frame.Do([&] { cookie_ = GetGIT()->RegisterInterface(MakeObject<Runner>().Get(), IRunner::iid); });
    }
    ~DtmOfABusyFrame() override {
        // Done here because the thread is a member and still runs while the destructor's body
        // does.
        frame.Do([&] { GetGIT()->RevokeInterface(cookie_); });
    }

    bool LockDataSet() override {
        // The old value tells whether the lock was handed out twice; UnlockDataSet checks the
        // reverse.
        CallFrame([&] { EXPECT_FALSE(std::exchange(isLocked, true)); });
        return true;
    }
    bool UnlockDataSet() override {
        CallFrame([&] { EXPECT_TRUE(std::exchange(isLocked, false)); });
        return true;
    }
    bool SignalSaveRequest() override {
        // The save runs inside the request, while the thread that made it is waiting. The set
        // keeps each different copy once, to be loaded at the end.
        CallFrame([&] { saved.insert(Save()); });
        return true;
    }
    void SignalParameterChanged() override {}
    void CallFrame(const std::function<void()>& work) {
        // The pointer is fetched anew for every call because it must belong to the apartment of
        // the calling thread.
        EXPECT_EQ(GetGIT()->GetInterface<IRunner>(cookie_)->Run(work), S_OK);
    }

    ApartmentThread frame;
    // Touched on the frame's thread only.
    bool isLocked = false;
    std::set<std::string> saved;

  private:
    uint32_t cookie_ = 0;
};

TEST(PersistenceManagerThreads, WhatIsSavedAmidChangesIsWhole) {
    constexpr int kRounds = 100;
    DtmOfABusyFrame dtm;
    struct ReportingPart final : CStringObject {  // to the frame, from inside a publish
        explicit ReportingPart(DtmOfABusyFrame& owner) : dtm(owner) {}
        std::u16string WriteToXML() override {
            // The work is empty; what counts is the trip. A publish on another thread needs the
            // frame's thread here, while that thread may itself be waiting for the publish, so
            // neither may block the other for good.
            dtm.CallFrame([] {});
            return CStringObject::WriteToXML();
        }
        DtmOfABusyFrame& dtm;
    } part(dtm);
    dtm.InitNew();
    dtm.dataSet.RegisterPersistentObject(part);

    const auto change = [&](const std::function<void(int round)>& edit) {
        for (int round = 1; round <= kRounds; ++round) {
            // The order matters: the edit is made under the lock and published before the lock is
            // given back.
            ASSERT_TRUE(dtm.dataSet.LockDataSet());
            edit(round);
            dtm.dataSet.Publish(true, false);
            dtm.dataSet.UnlockDataSet();
        }
    };
    {
        ApartmentThread worker, other;
        worker.Post([&] { change([&](int round) { dtm.tag.SetValue(CConversions::to_string(round)); }); });
        other.Post([&] { change([&](int round) { dtm.address.SetSlaveAddress(round); }); });
        // The frame's thread makes changes of its own while it has to answer the calls of the two
        // others.
        dtm.frame.Do([&] {
            change([&](int round) {
                dtm.dataSet.GetRepository().SetItem(u"name", round);
                dtm.adapter.SetDirty();
                dtm.dataSet.IsDirty();  // waits for whoever publishes
                EXPECT_EQ(dtm.deviceType.GetNode()->xml(), kValve);
            });
        });
    }

    dtm.frame.Do([&] {
        EXPECT_FALSE(dtm.isLocked);
        EXPECT_FALSE(dtm.dataSet.IsDirty());
        // Each copy saved on the way must load as a whole, whichever threads were changing parts
        // at the time.
        for (const std::string& bytes : dtm.saved)
            EXPECT_EQ(Dtm().Load(bytes), "");
        Dtm last;
        last.Load(dtm.Save());
        // No last change may get lost: the tag, the address and the item were set by three
        // threads, and each must show round 100.
        EXPECT_EQ(last.tag.WriteToXML(), CConversions::to_string(kRounds));
        EXPECT_EQ(last.address.GetSlaveAddress(), kRounds);
        EXPECT_EQ(last.dataSet.GetRepository().GetItem(u"name"), _variant_t(kRounds));
    });
}

}  // namespace
