#include "run/Program.h"

#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/methods/Operations.h"
#include "DtmSpecific/ParameterCatalogue.h"
#include "DtmSpecific/methods/MethodTable.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "run/LineMeter.h"
#include "run/Overview.h"
#include "run/ParameterText.h"
#include "run/PersonAtTerminal.h"
#include "run/Session.h"

namespace {

constexpr Catalogue::ParameterId kChangedSetting = u"partial_stroke_travel_var";
constexpr char16_t kNewValue[] = u"20";
constexpr uint8_t kWriteCommand = 155;  // of this setting

double Seconds(std::chrono::nanoseconds time) {
    return std::chrono::duration<double>(time).count();
}

class Program {
  public:
    Program(const ProgramOptions& options, Console& console)
        : options_(options),
          console_(console),
          channel_(MakeObject<SimulatedChannel>(SimulatedLine{actuator_})) {
        channel_->KeepPace(options.keepsPace);
        if (options.isRefusing)
            actuator_->Misbehave({.command = kWriteCommand, .responseCode = ResponseCode::WriteProtected});
        frame_.SetSave([this] { return Save(); });
    }

    bool Run() {
        console_.Print(u"Connecting to the simulated actuator at polling address 0");
        if (!session_.Upload()) return false;
        PrintOverview(console_, session_);
        console_.Print();
        const bool succeeded = ChangeSetting() && CheckDataSet();
        session_.Disconnect();
        PrintTimes();
        return succeeded;
    }

    void RunMethod(std::u16string_view name, Answers& answers) {
        IOperations& operations = *session_.GetModel().GetOperations();
        PersonAtTerminal person(console_, answers, *actuator_, operations);
        person.Explain();
        {
            const MethodDialog dialog(frame_, operations,
                                      [&](const MethodPage& page) { return person.Answer(page); });
            session_.Do([&] { operations.ExecuteMethodByName(name, MethodDialog::Key); });
        }
        console_.Print(u"The procedure has ended.");
        session_.Disconnect();
    }

  private:
    ParameterText Describe(MemoryKind memory) {
        return ParameterText(
            LoadXml(session_.GetModel().GetUIService()->GetParameterDescription(memory, kChangedSetting))
                ->documentElement());
    }

    bool ChangeSetting() {
        IVirtualMemory& dataSet = session_.GetMemory(MemoryKind::Offline);
        const ParameterText before = Describe(MemoryKind::Offline);
        std::u16string error;
        if (!dataSet.GetPrimitiveParameter(kChangedSetting)->SetFromEngineeringValue(kNewValue, error)) {
            console_.PrintError(error);
            return false;
        }
        dataSet.GetBufferAdministration()->CommitWorkingCopy();
        console_.Print(text::Format(u"Changing \"%s\" from %s to %s", before.label, before.GetValueAndUnit(),
                                    Describe(MemoryKind::Offline).GetValueAndUnit()));
        const bool isTaken = session_.Download();
        session_.Do([&] { session_.GetModel().GetCommunicationService()->ReadParameter(kChangedSetting); });
        console_.Print(u"The actuator now has " + Describe(MemoryKind::Online).GetValueAndUnit());
        return isTaken;
    }

    // The frame's part: the DTM asks for it after each transfer.
    bool Save() {
        CPersistenceManager& dataSet = session_.GetDataSet();
        const bool isSaved = files::ReplaceFile(options_.dataSetFile, GetSaved(dataSet));
        if (!isSaved) dataSet.SetDirty();
        return isSaved;
    }

    static std::string GetSaved(CPersistenceManager& dataSet) {
        const com_ptr<IStream> stream = CreateMemoryStream();
        dataSet.Save(stream, true);
        std::string bytes(dataSet.GetSizeMax(), '\0');
        stream->Seek(0, STREAM_SEEK_SET, nullptr);
        stream->Read(bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
        return bytes;
    }

    bool CheckDataSet() {
        const std::u16string path = text::FromUtf8(files::ToNative(options_.dataSetFile));
        if (session_.GetDataSet().IsDirty()) {
            console_.PrintError(path + u": " + GetLanguageText(u"PERSISTENCE_SERVICE_ERROR_SAVING_DATA"));
            return false;
        }
        console_.Print(u"Data set saved: " + path);

        // As after a restart: the new DTM gets its values from nowhere else, and writes them anew.
        const std::string saved = files::ReadFile(options_.dataSetFile).bytes;
        const com_ptr<IStream> stream = CreateMemoryStream();
        stream->Write(saved.data(), static_cast<uint32_t>(saved.size()), nullptr);
        CConsoleFrame frame(console_, nullptr);
        Session restarted(frame, 0, SystemClock(), stream);
        restarted.GetDataSet().Publish(false, true);
        const bool isSame = GetSaved(restarted.GetDataSet()) == saved;
        if (isSame)
            console_.Print(u"Loaded again: nothing changed");
        else
            console_.PrintError(u"Loaded again: the values differ");
        return isSame;
    }

    void PrintTimes() {
        const auto waiting = meter_.GetWaitingTime();
        console_.Print();
        console_.Print(text::Format(u"%u exchanges: %.3f s in the DTM, %.3f s waiting for the actuator",
                                    meter_.GetExchangeCount(), Seconds(session_.GetWorkingTime() - waiting),
                                    Seconds(waiting)));
    }

    const ProgramOptions& options_;
    Console& console_;
    const std::shared_ptr<SimulatedActuator> actuator_ = std::make_shared<SimulatedActuator>();
    const com_ptr<SimulatedChannel> channel_;
    LineMeter meter_;
    CConsoleFrame frame_{console_, meter_.Watch(channel_)};
    Session session_{frame_, 0, meter_};
};

std::u16string FindData(std::u16string_view name) {
    const std::u16string path = CombinePath(GetDllFolder(), name);
    if (!FileExists(path))
        throw CBaseException(u"FindData", u"This is missing:", text::FromUtf8(files::ToNative(path)));
    return path;
}

}  // namespace

void LoadTextsAndSchemas() {
    GetLanguageSupport()->SetLanguageFromFile(FindData(u"NLS\\Language.xml"), u"1033", false);
    GetXMLLoader()->AddSchemaFolder(FindData(u"schemas\\1.2.1"), true);
}

void PrintMethods(Console& console) {
    constexpr size_t kIndent = 4;
    console.Print(u"./run --method NAME runs one of these procedures:");
    for (const Procedures::MethodRow& row : Procedures::Methods) {
        std::u16string text = std::u16string(kIndent, u' ') + GetLanguageText(row.label) + u".";
        if (*row.help) text += u" " + GetLanguageText(row.help);
        console.Print(row.name);
        console.Print(text, kIndent);
    }
}

bool RunMethod(std::u16string_view name, const ProgramOptions& options, Console& console, Answers& answers) {
    if (std::ranges::none_of(Procedures::Methods, [&](const auto& row) { return name == row.name; })) {
        console.PrintError(u"There is no procedure \"" + std::u16string(name) +
                           u"\". ./run --method lists them.");
        return false;
    }
    Program(options, console).RunMethod(name, answers);
    return true;
}

bool RunProgram(const ProgramOptions& options, Console& console) {
    return Program(options, console).Run();
}
