/*
 * Runs a DTM against a simulated actuator, either through a whole session of reading, changing,
 * testing, saving and reloading, or for one procedure, or just to list the procedures. WithDtm
 * frames each of these: it builds a Program, calls Begin, does the work and calls End. Program
 * connects the site's callbacks to the console and the data set file, and works with one offline
 * and one online control. Methods run in Perform, which hands their pages to a Person and sends
 * the answers back.
 */
#include "run/Program.h"

#include <algorithm>
#include <ctime>
#include <map>

#include "frame/Documents.h"
#include "frame/DtmSite.h"
#include "frame/ScriptedControl.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "run/LineMeter.h"
#include "run/MethodPage.h"
#include "run/Overview.h"
#include "run/ParameterText.h"
#include "run/PersonAtTerminal.h"
#include "run/Procedures.h"

namespace {

constexpr char16_t kChangedSetting[] = u"partial_stroke_travel_var";
constexpr char16_t kNewValue[] = u"20";
constexpr uint8_t kWriteCommand = 155;  // of this setting
constexpr int32_t kOfflineFunction = 2, kOnlineFunction = 3;

// Keeps the last backslash, so names can be appended directly. Without a backslash npos + 1 wraps
// to 0 and the folder is empty.
std::u16string GetFolder() {
    const std::u16string program = files::ExecutablePath();
    return program.substr(0, program.rfind(u'\\') + 1);
}

std::u16string ToUserPath(std::u16string_view path) {
    return text::FromUtf8(files::ToNative(path));
}

// Answers a page, or leaves it: a countdown goes on by itself.
using Person = std::function<std::optional<MethodAnswer>(const MethodPage& page)>;

class Program {
  public:
    Program(const ProgramOptions& options, Console& console) : options_(options), console_(console) {
        channel_->KeepPace(options.keepsPace);
        // The refusal is tied to the write command of the one setting that ChangeSetting changes.
        if (options.isRefusing)
            actuator_->Misbehave({.command = kWriteCommand, .responseCode = ResponseCode::WriteProtected});
        // The callbacks hold a plain this, which is why the destructor takes them back.
        site_->onEvent = [this](const DtmEvent& event) { Show(event); };
        site_->onUserDialog = [this](std::u16string_view message) { return ShowMessage(message); };
        site_->keep = [this](const std::string& dataSet) { return Save(dataSet); };
    }
    ~Program() {
        // The site is counted by reference and could outlive this object if somebody else still
        // holds it. Its callbacks must not reach a Program that is gone.
        site_->onEvent = nullptr;
        site_->onUserDialog = nullptr;
        site_->keep = nullptr;
    }

    // The DTM has to be started before it gets its communication. The channel is wrapped by
    // meter_, which supplies the figures for PrintTimes.
    bool Begin() { return site_->StartNew() && site_->SetCommunication(meter_.Watch(channel_).Get()); }
    // Undoes Begin in reverse, with the controls closed first. A step that fails keeps the later
    // ones from running.
    bool End() { return site_->CloseControls() && site_->ReleaseCommunication() && site_->ReleaseDtm(); }

    bool Work() {
        console_.Print(u"Connecting to the simulated actuator at polling address 0");
        if (!site_->Upload()) return false;
        PrintOverview(console_, *site_->GetDtm().As<IParameterAccess>());
        console_.Print();
        // Each step runs only if the one before succeeded. CheckDataSet comes last because it
        // compares the file with the data set as the other steps left it.
        return ChangeSetting() && TestActuator() && CheckDataSet();
    }

    void PrintTimes() {
        // std::clock counts processor time, not time spent asleep, so the two figures are measured
        // separately and needn't add up to the time that passed.
        const double used = static_cast<double>(std::clock() - start_) / CLOCKS_PER_SEC;
        const double waited = std::chrono::duration<double>(meter_.GetWaitingTime()).count();
        console_.Print();
        console_.Print(text::Format(u"%u exchanges: %.3f s in the DTM, %.3f s waiting for the actuator",
                                    meter_.GetExchangeCount(), used, waited));
    }

    bool RunMethod(std::u16string_view name, Answers& answers) {
        ScriptedControl& control = Control(kOnlineFunction);
        // Refers to the control that Perform is running, so running out of answers cancels this
        // very method. Perform still waits for its end.
        PersonAtTerminal person(console_, answers, *actuator_, [&] { control.CancelMethod(); });
        person.Explain();
        const bool hasRun =
            Perform(control, name, [&](const MethodPage& page) { return person.Answer(page); });
        console_.Print(u"The procedure has ended.");
        return hasRun;
    }

    std::u16string GetText(std::u16string_view key) const {
        _bstr_t text;
        site_->GetDtm().As<IDTMBaseServices>()->GetText(_bstr_t(key).GetBSTR(), text.GetAddress());
        return text;
    }

  private:
    // Opened once, and then there until the site closes it: the DTM talks to one control of a kind.
    ScriptedControl& Control(int32_t functionId) {
        // A reference into the map: a new entry starts as null, and the control opened below is
        // stored through it for the next call.
        ScriptedControl*& control = controls_[functionId];
        if (!control) control = ScriptedControl::From(site_->OpenControl(functionId));
        return *control;
    }

    // ---- what the frame does for the DTM

    void Show(const DtmEvent& event) {
        if (event.name == "OnErrorMessage") {
            console_.PrintError(event.text);
        } else if (event.name == "OnProgress") {
            // A negative value ends the progress display, so only values from 0 are converted to
            // unsigned.
            if (event.value < 0)
                console_.EndProgress();
            else
                console_.ShowProgress(event.text, static_cast<uint32_t>(event.value));
        }
    }

    std::u16string ShowMessage(std::u16string_view userMessage) {
        const IXMLDOMDocument2Ptr document = LoadDocument(userMessage);
        const std::u16string message =
            FindText(document, u"//@title") + u": " + FindText(document, u"//TextLine/@fdt:string");
        // Only this type counts as an error; other messages are printed normally.
        if (FindText(document, u"//@messageType") == u"messageStop")
            console_.PrintError(message);
        else
            console_.Print(message);
        return {};  // as the message proposes
    }

    bool Save(const std::string& dataSet) {
        // Without a file name nothing is written, and that counts as saved. The result is both
        // returned to the site and kept for CheckDataSet.
        isSaved_ = options_.dataSetFile.empty() || files::ReplaceFile(options_.dataSetFile, dataSet);
        return isSaved_;
    }

    // ---- what its user does

    bool ChangeSetting() {
        const int32_t id = FindParameter(*site_->GetDtm().As<IParameterAccess>(), kChangedSetting);
        // Asks the control anew at each call, so the description from before the change has to be
        // taken before Enter.
        const auto describe = [&](ScriptedControl& control) {
            return ParameterText(LoadDocument(control.Describe(id))->documentElement());
        };
        ScriptedControl& offline = Control(kOfflineFunction);
        const ParameterText before = describe(offline);
        // A text from Enter means that the value was refused. Stopping here keeps it from being
        // applied and downloaded.
        if (const std::u16string error = offline.Enter(id, kNewValue); !error.empty()) {
            console_.PrintError(error);
            return false;
        }
        offline.Manage(EditCode::Apply);
        console_.Print(text::Format(u"Changing \"%s\" from %s to %s", before.label, before.GetValueAndUnit(),
                                    describe(offline).GetValueAndUnit()));
        // Kept for the end instead of returning at once: after a failed download the value is
        // still read back, so the console shows what the actuator really holds.
        const bool isTaken = site_->Download();

        ScriptedControl& online = Control(kOnlineFunction);
        // Waits only if the reading could be started, and for the notification that carries this
        // parameter's id.
        if (online.ReadFromDevice(id))
            DtmSite::WaitUntil(
                [&] { return online.Has(ControlNotification::ReceivedFromDevice, text::Format(u"%d", id)); });
        console_.Print(u"The actuator now has " + describe(online).GetValueAndUnit());
        return isTaken;
    }

    bool Perform(ScriptedControl& control, std::u16string_view method, const Person& person) {
        // Counted before the start, so pages that arrive while the method starts aren't missed and
        // those of an earlier method aren't answered again. With 5 notifications present, the
        // first one handled is at index 5.
        size_t next = control.notifications.size();
        if (!control.StartMethod(method)) return false;
        for (;;) {
            // No time limit, as a step of the method may take any time. If several notifications
            // have come, the condition holds at once and they are handled one by one.
            DtmSite::WaitUntil([&] { return control.notifications.size() > next; }, INFINITE);
            // A copy and not a reference, so the payload stays usable even if the list grows while
            // the person answers.
            const auto [kind, payload] = control.notifications[next++];
            // Once the method has started, this is the only way out of the loop. Also after
            // "cancel" the method has to report its end.
            if (kind == ControlNotification::MethodEnded) return true;
            if (kind != ControlNotification::MethodPage) continue;
            // The answer goes into the payload that the page was read from. Without an answer
            // nothing is sent and the loop waits for the next notification.
            if (const std::optional<MethodAnswer> answer = person(MethodPage::Read(payload)))
                control.Answer(FillIn(payload, *answer));
        }
    }

    // Plays a person who confirms each page with "ok" and no value, so proposals are accepted as
    // they stand. Countdowns are left to run.
    bool TestActuator() {
        console_.Print();
        std::u16string caption;
        return Perform(Control(kOnlineFunction), u"device_self_test",
                       [&](const MethodPage& page) -> std::optional<MethodAnswer> {
                           if (page.IsCountdown()) return std::nullopt;
                           // The assignment remembers the caption while printing it, so pages in a
                           // row with the same caption show it once.
                           if (page.caption != caption) console_.Print(caption = page.caption);
                           console_.PrintLines(page.text, 2);
                           return MethodAnswer{u"ok"};
                       });
    }

    bool CheckDataSet() {
        const std::u16string path = ToUserPath(options_.dataSetFile);
        console_.Print();
        // Starts as false and is set only by Save, so a data set that the site never handed over
        // is reported here, too.
        if (!isSaved_) {
            console_.PrintError(path + u": " + GetText(u"PERSISTENCE_SERVICE_ERROR_SAVING_DATA"));
            return false;
        }
        // Taken from the running DTM as the reference for the reloaded one. Both are printed for
        // the same function, since the two texts must agree character by character.
        const std::u16string printed = site_->Print(kOfflineFunction);
        PrintHeadlines(LoadDocument(printed));
        console_.Print(u"Data set saved: " + path);

        // As after a restart: the new DTM gets its values from nowhere else.
        const auto restarted = MakeObject<DtmSite>(kSystemTag, GetSchemaFolder());
        // Evaluated from left to right: the data set must load before it can be printed, and the
        // DTM is released after that.
        const bool isSame = restarted->StartStored(files::ReadFile(options_.dataSetFile).bytes) &&
                            restarted->Print(kOfflineFunction) == printed && restarted->ReleaseDtm();
        if (isSame)
            console_.Print(u"Loaded again: nothing changed");
        else
            console_.PrintError(u"Loaded again: the values differ");
        return isSame;
    }

    void PrintHeadlines(const IXMLDOMNodePtr& document) {
        std::u16string headlines;
        const IXMLDOMNodeListPtr lists =
            document->selectNodes(u"//DocumentVariables/DocumentVariables/@fdt:name");
        while (const IXMLDOMNodePtr name = lists->nextNode())
            headlines += (headlines.empty() ? u"" : u"; ") + name->text();
        console_.Print(u"Printed: " + headlines, 9);
    }

    // Only a reference, so the options must outlive the Program. The temporary that PrintMethods
    // passes lasts until WithDtm returns.
    const ProgramOptions& options_;
    Console& console_;
    // Set before the site is created, so the time in PrintTimes includes the start of the DTM.
    const std::clock_t start_ = std::clock();
    bool isSaved_ = false;
    // Not owned: the site closes these controls in End, and the pointers must not be used after
    // that.
    std::map<int32_t, ScriptedControl*> controls_;  // by their functions

    // Members are built in this order and destroyed in reverse. This one therefore exists before
    // the channel and the site are made and goes only after them.
    const Apartment apartment_;
    // Shared with the channel, so what a person does to the valve acts on the same actuator that
    // the DTM talks to.
    const std::shared_ptr<SimulatedActuator> actuator_ = std::make_shared<SimulatedActuator>();
    const com_ptr<SimulatedChannel> channel_ = MakeObject<SimulatedChannel>(SimulatedLine{actuator_});
    LineMeter meter_;
    const com_ptr<DtmSite> site_ = MakeObject<DtmSite>(kSystemTag, GetSchemaFolder());
};

// With the DTM set up and released around it, whatever comes of the work.
template <class Work>
bool WithDtm(
    const ProgramOptions& options, Console& console, const Work& work,
    const std::function<void(Program& program)>& end = [](Program&) {}) {
    // Done before the Program exists, and so before it can open any control.
    ScriptedControl::ReplaceControls();
    Program program(options, console);
    // If this fails, neither the work nor the end function runs.
    if (!program.Begin()) {
        console.PrintError(u"The DTM could not be started. Its log tells why.");
        return false;
    }
    // Stored first and combined only in the return, so that End runs after failed work as well.
    // The end function comes after the release, so PrintTimes covers that, too.
    const bool succeeded = work(program);
    const bool isReleased = program.End();
    end(program);
    return isReleased && succeeded;
}

}  // namespace

std::u16string GetSchemaFolder() {
    return GetFolder() + u"schemas\\1.2.1";
}

// Returns the path of the first file or folder that isn't there, and registers nothing in that
// case. An empty result means that all four were found and RegisterServers was called.
std::u16string RegisterDtm() {
    for (const std::u16string_view name :
         {u"QX_Pravant_HART.so", u"XML\\DTMInfo.xml", u"NLS\\Language.xml", u"schemas\\1.2.1"})
        if (const std::u16string path = GetFolder() + std::u16string(name); !files::Exists(path))
            return ToUserPath(path);
    RegisterServers(GetFolder());
    return {};
}

bool RunProgram(const ProgramOptions& options, Console& console) {
    return WithDtm(
        options, console, [](Program& program) { return program.Work(); },
        [](Program& program) { program.PrintTimes(); });
}

bool PrintMethods(Console& console) {
    // The texts come from the DTM itself, so even the list needs one that is started, here with
    // default options.
    return WithDtm({}, console, [&](const Program& program) {
        constexpr size_t kIndent = 4;
        console.Print(u"./run --method NAME runs one of these procedures:");
        for (const ProcedureRow& row : kProcedures) {
            console.Print(row.name);
            console.Print(std::u16string(kIndent, u' ') + program.GetText(row.label) + u". " +
                              program.GetText(row.help),
                          kIndent);
        }
        return true;
    });
}

bool RunMethod(std::u16string_view name, const ProgramOptions& options, Console& console, Answers& answers) {
    // Checked before a DTM is set up, so a mistyped name is reported without starting one.
    if (std::ranges::none_of(kProcedures, [&](const ProcedureRow& row) { return name == row.name; })) {
        console.PrintError(u"There is no procedure \"" + std::u16string(name) +
                           u"\". ./run --method lists them.");
        return false;
    }
    return WithDtm(options, console, [&](Program& program) { return program.RunMethod(name, answers); });
}
