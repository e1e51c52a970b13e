// Settings travel between device and data set as a whole, and what doesn't succeed neither spoils the data
// set nor passes for success.
#include "DeviceModel/HartDevice.h"
#include "DeviceModel/services/DownloadService.h"
#include "DeviceModel/services/IdentificationService.h"
#include "DeviceModel/services/UploadService.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"
#include "support/GlobalLog.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr char16_t kIdentity[] = u"FEE15F050703";  // the type code is E15F, the revision 3

struct ProgressFrame : JournalFrame {
    using JournalFrame::JournalFrame;
    void SignalProgress(std::u16string_view, uint16_t percent, bool show) override {
        journal_.Add("progress", CConversions::to_string(uint32_t{percent}) + (show ? u"" : u" end"));
    }
};

// Puts the transfer services between a simulated device and a data set. The answer function plays
// the device and gets each command with its data as hex digits. Frame, publisher and audit sink
// all write to one journal, so the tests can compare the order of what happened. The publisher and
// the audit sink are the fixture itself, which is why it appears twice in the environment.
class Transfer : public HartDevice, protected CSilentDataSetPublisher, protected IAuditTrailSink {
  protected:
    Transfer() {
        parameters.AddMemory(&dataSet, MemoryKind::Offline);
        CParameterFactory offline(dataSet, &services);
        // This byte comes first in each half of Buffers(), ahead of the values of 10, 11 and 12.
        offline.CreateNumericParameter(0, u"device_status", DataType::UInt8);
        for (const int32_t id : {10, 11, 12}) {
            Create(id);
            offline.CreateNumericParameter(id, u"p" + CConversions::to_string(id), DataType::UInt8);
            // Commands 110 to 112 each carry one value to the device and get one back, while 1 and
            // 2 below send nothing and read two values and one.
            AddCommand(100 + id, {id}, {id});
            upload.AddItem(id);
            download.AddItem(id);
        }
        AddCommand(1, {}, {10, 11});
        AddCommand(2, {}, {12});
        identification.SetExpectedIdentity(0xE1, 0x5F, 3);
        answer = [this](int command, const std::u16string& data) { return Reply(command, data); };
    }

    // What a healthy device answers.
    static Answer Reply(int command, const std::u16string& data) {
        // Commands 1 and 2 answer with 10, 11 and 12 for the parameters of the same numbers. A
        // write gets its own data back as confirmation.
        return {command == 0 ? kIdentity : command == 1 ? u"0A0B" : command == 2 ? u"0C" : data, 0, 0};
    }
    // This ends a transfer at once, unlike a refusal with code 7, after which a download still
    // sends the rest.
    static Answer LostOnTheBus() { return {u"", 0x81, 0, true}; }

    uint32_t Saved(int32_t id) const {
        return dataSet.GetPrimitiveParameter(id)->GetValueWrapper()->GetUInt();
    }
    void Edit(int32_t id, uint32_t value) {
        dataSet.GetPrimitiveParameter(id)->GetValueWrapper()->SetUInt(value);
    }
    // The working copy comes first, then the applied values. Without a working copy both halves
    // are the same.
    std::u16string Buffers() const {
        return dataSet.GetBuffer(true)->ToHexString() + u" " + dataSet.GetBuffer(false)->ToHexString();
    }
    // The way of a transfer, without what the exchanges of its commands tell the controls.
    Entries TakeTransfer() { return TakeWithout({"note", "event", "wait", "modified", "stop", "error"}); }

    std::stop_source stop;
    // The order of these members counts: the environment takes the addresses of the frame and the
    // identification, and both services are built from the environment.
    CVirtualMemory dataSet{nullptr, services, u"OfflineParameters", false};
    ProgressFrame transferFrame{journal};
    CHARTIdentificationService identification{access, *this};
    const CUpDownLoadEnvironment environment{service, parameters, services, &transferFrame, &identification,
                                             &dtm,    this,       this,     &transferFrame, &access};
    CHARTDownloadService download{environment, *this};
    // The upload is given the download service because it has to cover that service's items and
    // refuses to run when one is missing.
    CHartUploadService upload{environment, download, *this};

  private:
    void SetDirty() override { journal.Add("dirty", u"data set"); }
    void Publish(bool, bool) override { journal.Add("publish", u"data set"); }

    bool IsEnabled() const override { return true; }
    void AddEvent(std::u16string_view event, bool) override {
        constexpr std::u16string_view display = u"fdt:display=\"";
        // Takes the text between the attribute's quotes, so each event has to carry a display
        // attribute.
        const std::u16string_view text = event.substr(event.find(display) + display.size());
        journal.Add("audit", text.substr(0, text.find(u'"')));
    }
    void EndTransaction() override { journal.Add("audit", u"end"); }
};
using TransferThreads = Transfer;

// Command 1 brings two values at once, so two commands cover three parameters. The progress that
// follows each command is the share done before it: 0 of 2 gives 0, and 1 of 2 gives 50.
TEST_F(Transfer, AnUploadFillsTheDataSetWithAsFewCommandsAsPossible) {
    EXPECT_TRUE(upload.PerformUploadFromDevice({}));
    EXPECT_THAT(
        TakeWithout({"note", "event"}),
        ElementsAre("progress 0", "audit Upload started.", "command 0 ", "wait 20", "command 1 ",
                    "progress 0", "command 2 ", "progress 50", "progress 99", "progress 100 end", "state 3",
                    "dirty data set", "publish data set", "audit Upload finished.", "audit end"));
    EXPECT_EQ(Buffers(), u"000A0B0C 000A0B0C");
    EXPECT_EQ(Value(10), 0u);
    EXPECT_EQ(parameters.GetCurrentKind(), MemoryKind::Online);

    upload.RemoveItem(12);  // the next download would send the value of this one
    EXPECT_FALSE(upload.PerformUploadFromDevice({}));
}

TEST_F(Transfer, AnUploadThatDoesNotSucceedLeavesTheDataSetAsItWas) {
    struct Case {
        const char* what;
        std::function<Answer(int command)> reply;
        Entries journal;
    };
    const Case cases[] = {
        {"cancelled",
         [&](int command) {
             // The stop comes while command 1 is being answered: that exchange is completed, but
             // command 2 is no longer sent.
             if (command == 1) stop.request_stop();
             return Reply(command, u"");
         },
         {"progress 0", "audit Upload started.", "command 0 ", "command 1 ", "progress 0", "progress 99",
          "progress 100 end", "audit Upload aborted. Before image was applied.", "audit end"}},
        {"connection lost",
         [&](int command) { return command == 2 ? LostOnTheBus() : Reply(command, u""); },
         {"progress 0", "audit Upload started.", "command 0 ", "command 1 ", "progress 0", "command 2 ",
          "dirty data set", "publish data set", "audit Error during Upload. Before image was applied.",
          "audit end"}},
        {"another device",
         [&](int) {
             // Only the last byte, the revision, differs: 4 instead of 3. That ends the upload
             // before any value is read.
             return Answer{u"FEE15F050704", 0, 0};
         },
         {"progress 0", "audit Upload started.", "command 0 ", "progress 100 end",
          "audit Error during Upload. Before image was applied.", "audit end"}},
    };
    // Gives 10 an applied value that is neither the initial 0 nor the device's 0A, so that a wrong
    // before image would show.
    dataSet.CreateWorkingCopy();
    Edit(10, 50);
    dataSet.CommitWorkingCopy();
    for (const Case& test : cases) {
        answer = [&](int command, auto&) { return test.reply(command); };
        // A new value for each case, so that an image kept from an earlier upload would be
        // noticed.
        Edit(12, Saved(12) + 1);
        const std::u16string before = Buffers();
        journal.Take();
        stop = {};
        EXPECT_FALSE(upload.PerformUploadFromDevice(stop.get_token())) << test.what;
        EXPECT_EQ(TakeTransfer(), test.journal) << test.what;
        EXPECT_EQ(Buffers(), before) << test.what;
        EXPECT_EQ(parameters.GetCurrentKind(), MemoryKind::Online);
    }
}

TEST_F(Transfer, EditsAroundAnUploadAreKeptApartFromTheDevicesValues) {
    dataSet.CreateWorkingCopy();
    Edit(10, 7);
    answer = [&](int command, auto& data) {
        // An edit in the middle of the upload, after command 1 has already read 11.
        if (command == 2) Edit(11, 9);
        return Reply(command, data);
    };
    EXPECT_TRUE(upload.PerformUploadFromDevice({}));
    // The edits 07 and 09 stay in the working copy, while 12, which nobody edited, takes the
    // device's 0C there too. The applied values are the device's throughout.
    EXPECT_EQ(Buffers(), u"0007090C 000A0B0C");
}

// While a message is open the modem may be moved to the next actuator.
TEST_F(Transfer, ATransferStaysWithTheDeviceThatWasIdentified) {
    CPrimitiveParameter& second = *dataSet.GetPrimitiveParameter(11);
    // Method 1 runs once parameter 11 has been written or read, with 12 still to come, and ends
    // the connection there. Neither command 112 nor command 2 may go out after that.
    second.SetPostWriteAction(1);
    second.SetPostReadAction(1);
    runMethod = [&](int32_t) {
        dtm.channel->EndConnections();
        return true;
    };
    EXPECT_FALSE(download.PerformDownloadToDevice({}));
    EXPECT_THAT(Take("command"), ElementsAre("command 0 ", "command 110 00", "command 111 00"));
    const std::u16string before = Buffers();
    EXPECT_FALSE(upload.PerformUploadFromDevice({}));
    EXPECT_THAT(TakeWithout({"note", "event", "progress", "audit", "wait", "error"}),
                ElementsAre("command 0 ", "command 1 ", "method 1", "dirty data set", "publish data set"));
    EXPECT_EQ(Buffers(), before);
}

TEST_F(Transfer, ADownloadSucceedsOnlyWhenTheDeviceTookEveryValue) {
    struct Case {
        const char* what;
        std::function<Answer(const std::u16string& data)> second;  // the device's reply to the second write
        bool succeeds;
        Entries end;
    };
    // Follows a refused second write just as it follows an accepted one: the rest is still sent,
    // and the difference shows in the result and the closing entries.
    const Entries allSent = {"command 112 03", "progress 66", "progress 99", "progress 100 end"};
    const auto then = [](Entries entries, const Entries& more) {
        entries.insert(entries.end(), more.begin(), more.end());
        return entries;
    };
    const Entries failed = {"publish data set", "audit Download finished with error.", "audit end"};
    const Case cases[] = {
        {"taken",
         [](auto& data) {
             return Answer{data, 0, 0};
         },
         true,
         then(then({"progress 33"}, allSent),
              {"state 3", "publish data set", "audit Download finished.", "audit end"})},
        {"refused",
         [](auto&) {
             return Answer{u"", 7, 0};
         },
         false, then(then({"progress 33"}, allSent), failed)},
        {"connection lost", [](auto&) { return LostOnTheBus(); }, false, failed},
        {"cancelled",
         [&](auto& data) {
             // The write under way is completed, hence progress 33, but command 112 is not sent.
             stop.request_stop();
             return Answer{data, 0, 0};
         },
         false,
         {"progress 33", "progress 99", "publish data set", "audit Download aborted.", "audit end"}},
    };
    for (const int32_t id : {10, 11, 12})
        Edit(id, id - 9);
    for (const Case& test : cases) {
        answer = [&](int command, auto& data) {
            return command == 111 ? test.second(data) : Reply(command, data);
        };
        journal.Take();
        stop = {};
        EXPECT_EQ(download.PerformDownloadToDevice(stop.get_token()), test.succeeds) << test.what;
        EXPECT_EQ(TakeTransfer(), then({"progress 0", "audit Download started.", "command 0 ",
                                        "command 110 01", "progress 0", "command 111 02"},
                                       test.end))
            << test.what;
        EXPECT_EQ(parameters.GetCurrentKind(), MemoryKind::Online);
    }
}

TEST_F(Transfer, TheUserIsAskedWhetherUnappliedEditsMayGo) {
    for (ITransferService* const transfer :
         {static_cast<ITransferService*>(&download), static_cast<ITransferService*>(&upload)}) {
        EXPECT_TRUE(transfer->HandleUnappliedData());
        // A working copy without edits has nothing to lose, so no question is asked.
        dataSet.CreateWorkingCopy();
        EXPECT_TRUE(transfer->HandleUnappliedData());
        EXPECT_THAT(Take("question"), ElementsAre());

        Edit(10, 7);
        transferFrame.userAnswer = u"<FDT resultMessage='buttonCancel'/>";
        EXPECT_FALSE(transfer->HandleUnappliedData());
        EXPECT_EQ(Saved(10), 7u);
        transferFrame.userAnswer = u"<FDT resultMessage='buttonOk'/>";
        EXPECT_TRUE(transfer->HandleUnappliedData());
        EXPECT_EQ(Saved(10), 7u) << "more may be entered during the question";
        EXPECT_THAT(Take("question"), ElementsAre("question box", "question box"));
        dataSet.DiscardWorkingCopy();
    }
}

TEST_F(Transfer, TheServicesForOtherDevicesTransferEachItemByItself) {
    CDownloadService down(environment, *this);
    CUploadService up(environment, down, *this);
    EXPECT_TRUE(up.PerformUploadFromDevice({}));
    EXPECT_TRUE(down.PerformDownloadToDevice({}));
    upload.ClearItems();
    download.ClearItems();
    EXPECT_TRUE(upload.PerformUploadFromDevice({}));
    EXPECT_THAT(Take("progress"),
                ElementsAre("progress 0", "progress 50", "progress 100 end",  //
                            "progress 0", "progress 50", "progress 100 end",  //
                            "progress 0", "progress 50", "progress 99", "progress 100 end"));

    // The upload keeps repeated items: merged into two, they wouldn't give the thirty-one progress
    // entries that are read here.
    for (int i = 0; i < 100; ++i)
        up.AddItem(10 + i % 2);
    EXPECT_TRUE(up.PerformUploadFromDevice({}));
    EXPECT_EQ(Take("progress").at(30), "progress 28");

    // The list keeps its order and its duplicates, and RemoveItem takes out only the first match:
    // 12, 10, 12 becomes 10, 12. Removing 13, which isn't in the list, changes nothing.
    down.AddItem(12);
    down.AddItem(10);
    down.AddItem(12);
    down.RemoveItem(12);
    down.RemoveItem(13);
    EXPECT_TRUE(down.ContainsItem(12));
    EXPECT_TRUE(down.PerformDownloadToDevice({}));
    // The 0A came with the upload of 10 and 11 just before. 12 wasn't part of it and is still 00.
    EXPECT_THAT(Take("command"), ElementsAre("command 0 ", "command 110 0A", "command 112 00"));
}

TEST_F(Transfer, CommandsFollowTheParameters) {
    upload.AddCommand({2, 0});
    EXPECT_TRUE(upload.PerformUploadFromDevice({}));
    EXPECT_THAT(Take("progress"),
                ElementsAre("progress 0", "progress 0", "progress 33", "progress 75", "progress 100 end"));
    download.AddCommand({110, 0});
    answer = [&](int command, auto& data) {
        return command == 110 ? Answer{u"", 7, 0} : Reply(command, data);
    };
    // Leaves 110 to the added command, which runs after those of the parameters. Its refusal alone
    // makes the download fail.
    download.RemoveItem(10);
    EXPECT_FALSE(download.PerformDownloadToDevice({}));
    EXPECT_THAT(Take("command"),
                ElementsAre("command 0 ", "command 111 0B", "command 112 0C", "command 110 0A"));
}

TEST_F(Transfer, TheLogNamesWhatStoppedATransfer) {
    CUploadService generic(environment, download, *this);
    generic.AddItem(12);
    // The constructor describes no command 3, so this one fails even when the device answers well.
    upload.AddCommand({3, 0});
    answer = [&](int command, auto& data) { return command == 2 ? LostOnTheBus() : Reply(command, data); };
    const std::string pass = "CUploadService::PerformUploadFromDevice";
    EXPECT_THAT(LoggedBy([&] { generic.PerformUploadFromDevice({}); }),
                AllOf(HasSubstr("Error during upload"), HasSubstr(pass)));
    EXPECT_THAT(LoggedBy([&] { upload.PerformUploadFromDevice({}); }),
                AllOf(HasSubstr("Error during upload"), Not(HasSubstr("UploadFromDevice"))));
    answer = Reply;
    EXPECT_THAT(
        LoggedBy([&] { upload.PerformUploadFromDevice({}); }),
        HasSubstr("Error executing the read command '3' with command number:\t3, transaction number:\t0."));
}

TEST_F(Transfer, OnlyTheExpectedDeviceIsIdentified) {
    struct Case {
        const char16_t* reply;
        bool isExpected;
        const char* error;
    };
    // Three numbers for the expected device, then three for the one found: E1, 5F and 3 appear as
    // 225 95 3.
    GetLanguageSupport()->AddText(u"ERROR_MISMATCH_COMMAND_0", u"%u %u %u, %u %u %u");
    // The error text means something only after a false result, since the first case succeeds and
    // still has one. The third reply stops short of the revision byte.
    const Case cases[] = {
        {kIdentity, true, "##ERROR_IDENTIFICATION"},
        {u"FEE15F050704", false, "225 95 3, 225 95 4"},
        {u"FEE15F0507", false, "##CANNOT_CONNECT_TO_DEVICE"},
        {u"", false, "##ERROR_IDENTIFICATION"},
    };
    for (const Case& test : cases) {
        answer = [&](int, auto&) { return Answer{test.reply, 0, 0}; };
        EXPECT_EQ(identification.IsExpectedDeviceTypeConnected(), test.isExpected);
        EXPECT_EQ(text::ToUtf8(identification.GetErrorText()), test.error);
    }

    // A description that names no identity fits no device, not even one that answers zeros.
    CHARTIdentificationService unset(access);
    answer = [](int, auto&) { return Answer{u"FE0000050700", 0, 0}; };
    EXPECT_FALSE(unset.IsExpectedDeviceTypeConnected());
    EXPECT_EQ(text::ToUtf8(unset.GetErrorText()), "##ERROR_IDENTIFICATION");
}

// Whatever the frame does meanwhile, the two commands' values belong to the same upload.
TEST_F(TransferThreads, UploadsAreWholeWhileTheFrameAsksAndCancels) {
    // Index 0 stays unused: passes count from 1, because 0 is what the data set holds before the
    // first success.
    std::array<std::stop_source, 51> passes;
    std::atomic<uint32_t> current = 0;
    const HANDLE frameThread = CreateThread([&] {
        // pass is the current number plus one, so the stops go to passes 2, 5, 8 and so on up to
        // 50, at no fixed moment. The 0 ends the loop once current is 51. If current turns 51
        // between its two reads, pass is 52, which three doesn't divide, so the array isn't
        // overrun.
        while (const size_t pass = current < passes.size() ? current + 1 : 0)
            if (pass % 3 == 0) passes[pass - 1].request_stop();
        return 0u;
    });
    uint32_t last = 0;
    for (uint32_t pass = 1; pass <= 50; ++pass) {
        answer = [&](int command, auto& data) {
            // Both commands answer with the number of the pass: in pass 10, command 1 gives 0A0A
            // and command 2 gives 0A.
            const std::u16string value = text::Format(u"%02X", pass);
            return command == 0 ? Reply(command, data) : Answer{command == 1 ? value + value : value, 0, 0};
        };
        current = pass;
        // Only a successful pass moves the expected value. After a stopped one, 10 and 12 must
        // both still hold the number of the last success.
        if (upload.PerformUploadFromDevice(passes[pass].get_token())) last = pass;
        const ValueScope scope(parameters);
        EXPECT_EQ(Saved(10), last);
        EXPECT_EQ(Saved(12), last);
    }
    // Has to come before the wait: the thread's loop ends only when current is past the last pass,
    // and the wait has no time limit.
    current = static_cast<uint32_t>(passes.size());
    WaitForSingleObject(frameThread, INFINITE);
}

}  // namespace
