// A device model's HART service on the real way to a channel, behind which a scripted device answers. One
// journal holds, in order, what reaches the device, the frame, the user and the controls.
#pragma once

#include <map>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/SilentOperations.h"
#include "DeviceModel/hart/HARTCommunicationService.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/ParameterFactory.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/VirtualMemory.h"
#include "fdt/OnlineDtm.h"
#include "foundation/Conversions.h"
#include "frame/ManualClock.h"
#include "platform/text/Text.h"
#include "support/SilentFrame.h"

// Runs a real HART service against a scripted device and records what happens as text entries in
// one list, in order of occurrence. A request passes from the service through the access and
// provider objects to the DTM's device, which logs the command and lets the test's answer function
// reply. The frame, the DTM and the fixture itself log into the same list, so a test can check the
// order across all of them. Tests create parameters and commands first, then use the service, and
// compare entries that each take removes.
struct Journal {
    void Add(std::string_view what, std::u16string_view text) {
        // The kind comes first because the filters below match on how an entry starts.
        entries.push_back(std::string(what) + " " + text::ToUtf8(text));
    }
    // Leaves an empty list behind, so the next call sees only what happened since.
    std::vector<std::string> Take() { return std::exchange(entries, {}); }

    std::vector<std::string> entries;
};

class JournalFrame : public CSilentDTMNotification, public CSilentContainerServices {
  public:
    explicit JournalFrame(Journal& journal) : journal_(journal) {}

    void SignalError(std::u16string_view message) override { journal_.Add("error", message); }
    std::u16string UserDialog(std::u16string_view message) override {
        const auto is = [&](std::u16string_view type) { return message.find(type) != message.npos; };
        // Only the type of box is kept, as in "stop box"; the message itself isn't. Stop is looked
        // for before question, and a message with neither counts as information.
        journal_.Add(is(u"messageStop")       ? "stop"
                     : is(u"messageQuestion") ? "question"
                                              : "information",
                     u"box");
        return userAnswer;
    }

    std::u16string userAnswer;

  protected:
    Journal& journal_;
};

// The fixture is itself the notification sink, the operations and the clock. As bases these exist
// before its members, so the service can be given the fixture while it is built.
class HartDevice : public testing::Test,
                   protected CSilentControlNotifications,
                   protected SilentOperations,
                   protected ManualClock {
  protected:
    using Answer = ScriptedDevice::Answer;
    using Entries = std::vector<std::string>;

    class Dtm : public OnlineDtm {
      public:
        explicit Dtm(Journal& journal) : journal_(journal) {}
        void SetIsModifiedInDevice(bool) override { journal_.Add("modified", u"in device"); }
        void SetDataSetState(DataSetState state) override {
            // The state is logged as its number.
            journal_.Add("state", CConversions::to_string(static_cast<int32_t>(state)));
        }

      private:
        Journal& journal_;
    };

    HartDevice() {
        parameters.AddMemory(&memory, MemoryKind::Online);
        parameters.SelectMemory(MemoryKind::Online);
        memory.SetNotificationSink(this);
        memory.AddNotificationTarget(u"view");
        // Id 0 is taken by this parameter, so tests pick other ids.
        factory.CreateNumericParameter(0, u"device_status", DataType::UInt8);
        provider.Initialize(&dtm, nullptr);
        access.SetProvider(&provider);
        // Logs before answering, so the command precedes whatever the answer function adds. That
        // function is looked up at each call, which lets a test replace it at any time.
        dtm.device->answer = [this](int command, const std::u16string& data) {
            journal.Add("command " + std::to_string(command), data);
            return answer(command, data);
        };
        CHartBaseLibraryInterfaces interfaces;
        interfaces.dtmStatus = &dtm;
        interfaces.hartAccess = &access;
        service.SetBaseLibraryInterfaces(interfaces);
        service.SetOperations(this);
    }

    // Parameter and label are named alike: "p10".
    CPrimitiveParameter& Create(int32_t id, DataType type = DataType::UInt8) {
        const std::u16string name = u"p" + CConversions::to_string(id);
        factory.CreateNumericParameter(id, name, type)->SetLabel(name);
        return *memory.GetPrimitiveParameter(id);
    }
    // A command that carries whole values both ways, and reads or writes each of them.
    CHARTCommand& AddCommand(int32_t number, const std::vector<int32_t>& request,
                             const std::vector<int32_t>& reply) {
        auto command = std::make_unique<CHARTCommand>(number);
        // Taken before the pointer is moved into the assembler; the command stays where it is on
        // the heap, so the reference remains good.
        CHARTCommand& added = *command;
        for (const int32_t id : request) {
            added.AddRequestItem(id, 0, 0, -1, 0);
            service.GetCommandSelector()->AddCommandIdentifier(id, number, 0, true);
        }
        for (const int32_t id : reply) {
            added.AddResponseItem(id, 0, 0, -1, 0);
            // Reply values are registered for reading only if the command sends none. With request
            // {10} and reply {10}, parameter 10 is registered once, for writing; with request {}
            // and reply {10}, once, for reading.
            if (request.empty()) service.GetCommandSelector()->AddCommandIdentifier(id, number, 0, false);
        }
        // Each command gets the same codes, so a script can provoke success, an error or a warning
        // by number. The text of code 7 is "code7".
        const std::pair<int32_t, ResponseType> codes[] = {
            {0, ResponseType::Success},     {3, ResponseType::DataEntryError},
            {7, ResponseType::ModeError},   {4, ResponseType::DataEntryWarning},
            {8, ResponseType::MiscWarning}, {32, ResponseType::ModeError}};
        for (const auto& [code, type] : codes)
            added.AddResponseCode(std::make_unique<CHARTResponseCode>(
                code, type, u"code" + CConversions::to_string(code), u""));
        service.GetCommandAssembler()->AddCommand(std::move(command), number);
        return added;
    }
    uint32_t Value(int32_t id) const {
        // The parameter must exist, as the pointer isn't checked.
        return memory.GetPrimitiveParameter(id)->GetValueWrapper()->GetUInt();
    }
    bool IsValid(int32_t id) const { return memory.GetPrimitiveParameter(id)->IsValid(); }

    // What the journal holds of one kind, or of all but some. Both forget everything.
    Entries Take(std::string_view kind) {
        Entries entries = journal.Take();
        // Matches by prefix: "command 1" also keeps entries of command 10, unless the kind ends
        // with a blank.
        std::erase_if(entries, [&](const std::string& entry) { return !entry.starts_with(kind); });
        return entries;
    }
    Entries TakeWithout(std::initializer_list<std::string_view> kinds) {
        Entries entries = journal.Take();
        std::erase_if(entries, [&](const std::string& entry) {
            return std::ranges::any_of(kinds, [&](std::string_view kind) { return entry.starts_with(kind); });
        });
        return entries;
    }

    std::function<Answer(int command, const std::u16string& data)> answer = [](int,
                                                                               const std::u16string& data) {
        // Echoes the data, so a write gets back the values it sent, and empty data gets an empty
        // reply.
        return Answer{data, 0, 0};
    };
    std::function<bool(int32_t method)> runMethod = [](int32_t) { return true; };

    // Members are built in this order: the journal precedes the frame and the DTM, which hold
    // references to it, and the service comes last because it takes most of the others.
    Journal journal;
    JournalFrame frame{journal};
    Dtm dtm{journal};
    CCommunicationProviderEx provider;
    CHartAccessSynchron access;
    CCommonServices services;
    CParameters parameters;
    CVirtualMemory memory{nullptr, services, u"OnlineParameters", true};
    CParameterFactory factory{memory, &services};
    CHARTCommunicationService service{parameters, services, &frame, &frame, this, *this};

  private:
    void NotifyControl(std::u16string_view, ControlNotification kind, std::u16string_view payload) override {
        // The control's name is dropped. "event" is for one control, "note" for all.
        journal.Add("event " + std::to_string(static_cast<int32_t>(kind)), payload);
    }
    void NotifyAllControls(ControlNotification kind, std::u16string_view payload) override {
        journal.Add("note " + std::to_string(static_cast<int32_t>(kind)), payload);
    }

    bool ExecuteMethod(int32_t method, std::u16string_view) override {
        journal.Add("method", CConversions::to_string(method));
        // The result goes back to the caller, so a test can make a method fail.
        return runMethod(method);
    }

    void Sleep(uint32_t milliseconds) const override {
        // Returns at once and only notes the time asked for. The cast is needed because the
        // function is const, and allowed because the fixture object isn't.
        const_cast<Journal&>(journal).Add("wait", CConversions::to_string(milliseconds));
    }
};
