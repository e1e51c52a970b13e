// The actuator's commands in the services that use them, on the way to a channel.
#include <set>

#include "DeviceModel/HartDevice.h"
#include "DeviceModel/hart/CommandData.h"
#include "DtmSpecific/ActuatorDeviceModel.h"
#include "DtmSpecific/CommunicationInitializers.h"
#include "DtmSpecific/TransferLists.h"
#include "DtmSpecific/commands/ActuatorCommands.h"
#include "DtmSpecific/commands/HartCommands.h"
#include "foundation/LanguageSupport.h"
#include "frame/SimulatedActuator.h"
#include "platform/text/Text.h"
#include "support/GlobalLog.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Joins the real device model to a simulated actuator, so that a command runs all the way from the
// service through the channel and back. Requests end up in answer, which lets the actuator execute
// them and returns its reply; the journal records what was sent.
class ActuatorCommands : public HartDevice {
  protected:
    ActuatorCommands() {
        // Must be in place before InitializeForDTM, as the model sets up its parameters there.
        GetLanguageSupport()->AddText(u"user_password_var_Default", u"000");
        auto interfaces = std::make_unique<CHartBaseLibraryInterfaces>();
        interfaces->dtmBase = &frame;
        interfaces->containerServices = &frame;
        interfaces->dtmStatus = &dtm;
        interfaces->hartAccess = &access;
        interfaces->persistenceManager = &publisher;
        model.InitializeForDTM(std::move(interfaces), {});
        // The channel carries data as hex text, two characters for each byte, while the actuator
        // works on bytes, so both directions are converted here.
        answer = [this](int command, const std::u16string& data) {
            const SimulatedActuator::Reply reply =
                actuator.Execute(static_cast<uint8_t>(command), *wire::FromHex(data));
            return Answer{wire::ToHex(reply.data), reply.code, reply.deviceStatus};
        };
        // Drops whatever the initialization recorded, so that a test finds only its own commands
        // in the journal.
        journal.Take();
    }

    IVirtualMemory& Memory() { return *model.GetParameters()->GetCurrentMemory(); }
    uint32_t Get(int32_t id) { return Memory().GetPrimitiveParameter(id)->GetValueWrapper()->GetUInt(); }
    size_t RequestLength(int command, int transaction = 0) {
        // The request is hex text, so half its length is the number of bytes.
        return Assembler().BuildRequestData(command, transaction).size() / 2;
    }

    CHARTCommunicationService& Service() {
        // A reference cast throws std::bad_cast if the model uses another kind of service, so no
        // caller has to check for null.
        return dynamic_cast<CHARTCommunicationService&>(*model.GetCommunicationService());
    }
    CCommandAssembler& Assembler() { return *Service().GetCommandAssembler(); }
    CCommandSelector& Selector() { return *Service().GetCommandSelector(); }

    SimulatedActuator actuator{0, *this};
    // Declared before the model, which is given its address, so that it is destroyed after the
    // model.
    CSilentDataSetPublisher publisher;
    CActuatorDeviceModel model{*this};
};

}  // namespace

TEST_F(ActuatorCommands, CarryAsManyBytesAsTheManualSays) {
    // A row covers all commands from first to last, with the data bytes of request and reply for
    // transaction 0. So {133, 149, 1, 1} stands for 17 commands that carry one byte each way. A
    // new command needs a row here and a higher total below.
    constexpr struct {
        int first, last;
        size_t request, reply;
    } cases[] = {
        {0, 0, 0, 22},     {1, 1, 0, 5},      {2, 2, 0, 8},      {3, 3, 0, 24},    {6, 6, 2, 2},
        {7, 7, 0, 2},      {8, 8, 0, 0},      {9, 9, 0, 19},     {11, 11, 6, 22},  {12, 12, 0, 24},
        {13, 13, 0, 21},   {14, 15, 0, 0},    {16, 16, 0, 3},    {17, 17, 24, 24}, {18, 18, 21, 21},
        {19, 19, 3, 3},    {20, 20, 0, 32},   {21, 21, 32, 22},  {22, 22, 32, 32}, {38, 38, 0, 2},
        {40, 40, 4, 4},    {42, 42, 0, 0},    {45, 46, 4, 4},    {48, 48, 0, 9},   {49, 49, 3, 3},
        {133, 149, 1, 1},  {150, 151, 2, 2},  {152, 152, 3, 3},  {153, 153, 8, 8}, {154, 158, 1, 1},
        {159, 159, 0, 32}, {160, 160, 0, 34}, {161, 161, 0, 42},
    };
    size_t expected = 0;
    for (const auto& [first, last, request, reply] : cases)
        for (int command = first; command <= last; ++command, ++expected) {
            ASSERT_TRUE(Assembler().FindCommand(command)) << command;
            EXPECT_EQ(RequestLength(command), request) << command;
            EXPECT_EQ(Assembler().GetExpectedResponseLength({command, 0}), reply) << command;
        }
    EXPECT_EQ(expected, 56u);
    // Counts over the whole range of a command byte, so a command that is registered but absent
    // from the table is noticed as well.
    size_t known = 0;
    for (int command = 0; command < 256; ++command)
        known += Assembler().FindCommand(command) != nullptr;
    EXPECT_EQ(known, expected);

    // These two commands have a second transaction with a longer request: 38 goes from 0 to 2
    // bytes and 48 from 0 to 6, while the reply of 48 stays at 9.
    EXPECT_EQ(RequestLength(38, 1), 2u);
    EXPECT_EQ(RequestLength(48, 1), 6u);
    EXPECT_EQ(Assembler().GetExpectedResponseLength({48, 1}), 9u);
}

TEST_F(ActuatorCommands, HaveEachValueWhereTheManualHasIt) {
    const auto check = [this](const Commands::CommandRow& row) {
        if (row.number == 9) return;  // its replies lack what the device variables lack
        const CTransaction& transaction = *Assembler().FindTransaction({row.number, 0});
        // Steps through the registered items and the table's layout side by side and compares
        // where each item starts. A missing item stops the loop, and a surplus one is caught by
        // the last Next. The ASSERT leaves only this lambda, so the other direction and the
        // remaining commands are still compared.
        const auto compare = [&](const std::vector<CTransactionItem>& items, Commands::Layout layout) {
            // Only a place to measure offsets in; 64 bytes are more than the longest reply of 42.
            std::vector<uint8_t> data(64);
            CommandDataWalk walk(items, Memory());
            for (const Commands::Item& item : layout) {
                ASSERT_TRUE(walk.Next());
                EXPECT_EQ(walk.Bytes(data).data() - data.data(), item.byte) << int{row.number};
            }
            EXPECT_FALSE(walk.Next());
        };
        compare(transaction.GetRequestItems(), row.request);
        compare(transaction.GetResponseItems(), row.reply);
    };
    std::ranges::for_each(Commands::ActuatorCommands, check);
    std::ranges::for_each(Commands::HartCommands, check);
}

TEST_F(ActuatorCommands, ArePickedByTheParameterThatIsWanted) {
    constexpr int none = -1;
    // A row gives the command that reads a parameter and the one that writes it: 1 is read by 7
    // and written by 6, while 16 can only be written, by 133. The ids 301 to 303 have no command
    // of their own, although the reply of 159 fills them.
    constexpr struct {
        int32_t id;
        int read, write;
    } cases[] = {
        {1, 7, 6},         {2, 13, 18},       {13, none, none},  {16, none, 133},   {17, none, 49},
        {18, 160, 134},    {21, 1, none},     {22, 3, none},     {25, 1, none},     {112, 159, none},
        {164, 0, none},    {195, 20, 22},     {196, none, none}, {215, 2, none},    {217, 2, none},
        {300, none, none}, {301, none, none}, {302, none, none}, {303, none, none},
    };
    const auto pick = [this](int32_t id, bool write) {
        // Asks first whether there is a command, so that a parameter without one yields -1, which
        // cannot be a command number.
        return Selector().HasCommandIdentifier(id, write)
                   ? Selector().GetCommandIdentifierForParameter(id, write).commandNumber
                   : none;
    };
    for (const auto& [id, read, write] : cases) {
        EXPECT_EQ(pick(id, false), read) << id;
        EXPECT_EQ(pick(id, true), write) << id;
    }

    // Several commands read some of them, or one command more than once.
    const auto isRead = [this](int32_t id) { return Selector().HasCommandIdentifier(id, false); };
    // Signed, because count_if yields a signed count and the two are subtracted below.
    int64_t registered = 0;
    const auto count = [&registered](const Commands::CommandRow& row) {
        if (row.picked == Commands::ToRead)
            registered += std::ranges::count_if(
                row.reply, [](const Commands::Item& item) { return item.content.askedFor.has_value(); });
    };
    std::ranges::for_each(Commands::ActuatorCommands, count);
    std::ranges::for_each(Commands::HartCommands, count);
    // The first number counts every place in a reply by which a parameter can be asked for, the
    // second each readable parameter once. A parameter found in two replies therefore adds one to
    // the difference, and 14 is the sum of these repetitions.
    EXPECT_EQ(registered - std::ranges::count_if(Memory().GetParameterIds(), isRead), 14);
}

TEST_F(ActuatorCommands, FillTheParametersThatShareAByte) {
    // The values are the bit fields of the given bytes. In command 0, 0x2B is 00101 011 in binary:
    // the upper five bits give 5 for parameter 190 and the lower three give 3 for 166. In command
    // 160, 0x3A splits into 3 for parameter 19 and 10 for 18.
    const struct {
        int command;
        std::map<size_t, uint8_t> bytes;  // all others are 0
        std::map<int32_t, uint32_t> values;
    } cases[] = {
        {0, {{7, 0x2B}}, {{190, 5}, {166, 3}}},
        {159, {{28, 0xA3}, {29, 200}}, {{302, 1}, {303, 0}, {301, 1}, {90, 0}, {106, 3}, {107, 200}}},
        {160, {{1, 0x3A}, {2, 0x0D}}, {{19, 3}, {18, 10}, {33, 1}, {32, 5}}},
        {161, {{0, 0x55}}, {{118, 2}, {117, 2}, {116, 1}, {115, 1}}},
    };
    for (const auto& [command, bytes, values] : cases) {
        // Has the full length that the command expects and starts as zeros, so only the bytes
        // named in the row can set a bit.
        std::vector<uint8_t> data(Assembler().GetExpectedResponseLength({command, 0}));
        for (const auto& [place, byte] : bytes)
            data[place] = byte;
        Assembler().DisassembleResponse({command, 0}, wire::ToHex(data));
        for (const auto& [id, value] : values)
            EXPECT_EQ(Get(id), value) << id;
    }
}

// Names what a new parameter still lacks.
TEST_F(ActuatorCommands, BringWhatIsTransferred) {
    using Catalogue::ParameterId;
    // No read command is looked up for these two, yet the upload list has to contain them.
    constexpr ParameterId inEveryAnswer[] = {u"device_status", u"response_code"};
    // A download leaves these as they are in the actuator.
    constexpr ParameterId left[] = {u"polling_address",
                                    u"tag",
                                    u"longTag",
                                    u"message",
                                    u"descriptor",
                                    u"date",
                                    u"final_assembly_number",
                                    u"transducer_serial_number_var",
                                    u"loop_current_mode",
                                    u"write_relay_control_var",
                                    u"torque_limit_in_case_of_emergency_command_var",
                                    u"thermal_overload_by_passed_in_case_of_emergency_command_var"};
    const auto isIn = [](const auto& list, int32_t id) {
        return std::ranges::find(list, id) != std::end(list);
    };
    // Both lists are checked in both directions. A parameter that a command reads must be
    // uploaded, and one that is uploaded must be readable; the same holds for writing and the
    // download, apart from the exceptions above.
    for (const auto& [name, id] : Catalogue::NamedParameters) {
        const bool isRead = Selector().HasCommandIdentifier(id, false) || isIn(inEveryAnswer, id);
        const bool isWritten = Selector().HasCommandIdentifier(id, true) && !isIn(left, id);
        EXPECT_EQ(isIn(UploadedParameters, id), isRead) << text::ToUtf8(name);
        EXPECT_EQ(isIn(DownloadedParameters, id), isWritten) << text::ToUtf8(name);
    }

    // Collects the parameters in requests and replies alike, because being carried one way is
    // enough for the check below.
    std::set<int32_t> carried;
    for (int command = 0; command < 256; ++command)
        if (const CTransaction* const transaction = Assembler().FindTransaction({command, 0}))
            for (const auto* items : {&transaction->GetRequestItems(), &transaction->GetResponseItems()})
                for (const CTransactionItem& item : *items)
                    carried.insert(item.parameterId);
    // A row with Handling::None is excused, as nothing is transferred for it.
    for (const Catalogue::ParameterRow& row : Catalogue::LaterParameters)
        EXPECT_TRUE(row.access.handling == Handling::None || carried.contains(row.id))
            << "no command carries " << text::ToUtf8(row.name);
}

TEST_F(ActuatorCommands, BringWhatTheActuatorHas) {
    const std::string log = LoggedBy([this] {
        const auto read = [this](const Commands::CommandRow& row) {
            // Only the commands picked for reading are sent; the others are left out of this pass.
            if (row.picked == Commands::ToRead) Service().ExecuteReadCommand({row.number, 0});
        };
        std::ranges::for_each(Commands::ActuatorCommands, read);
        std::ranges::for_each(Commands::HartCommands, read);
    });
    EXPECT_THAT(log, Not(HasSubstr("Retrieved data length")));
    // Compares the display text and not the number, so the decimals count too: parameter 24 has to
    // show "4.0" but 215 "4.000".
    constexpr struct {
        int32_t id;
        const char16_t* value;
    } cases[] = {
        {2, u"FV-101"},
        {24, u"4.0"},
        {25, u"57"},
        {34, u"80"},
        {39, u"120"},
        {40, u"000"},
        {41, u"MOV-101"},
        {73, u"1"},
        {90, u"1"},
        {102, u"1289"},
        {109, u"51"},
        {126, u"PRV-2024-000101"},
        {164, u"64001"},
        {190, u"3"},
        {195, u"Main steam isolating valve"},
        {205, u"MAIN STEAM, LINE 2"},
        {207, u"2024-03-05"},
        {208, u"12345"},
        {215, u"4.000"},
    };
    for (const auto& [id, value] : cases)
        EXPECT_EQ(Memory().GetPrimitiveParameter(id)->GetDisplayValue(), value) << id;
}

TEST_F(ActuatorCommands, TransferTheSettingsOfTheRightDevice) {
    EXPECT_TRUE(model.GetUploadService()->PerformUploadFromDevice({}));
    // Command 0 is sent once ahead of everything else and again among the reads. The text after
    // the number is the request in hex, so a command without data ends in a space.
    EXPECT_THAT(Take("command"),
                ElementsAre("command 0 ", "command 160 ", "command 1 ", "command 3 ", "command 159 ",
                            "command 161 ", "command 0 ", "command 7 ", "command 13 ", "command 20 ",
                            "command 12 ", "command 16 ", "command 48 ", "command 2 "));

    EXPECT_TRUE(model.GetDownloadService()->PerformDownloadToDevice({}));
    // Taking the journal after the upload emptied it, so this list holds the download alone. It
    // too starts with command 0, and only then do the settings follow. In command 153 the hex is
    // the text "MOV-101" with a zero byte to fill its eight bytes; in 150, 005A is 90 with the
    // high byte first.
    EXPECT_THAT(
        Take("command"),
        ElementsAre("command 0 ", "command 134 03", "command 135 01", "command 136 00", "command 138 00",
                    "command 139 00", "command 140 00", "command 155 0F", "command 144 01", "command 157 46",
                    "command 158 37", "command 156 3C", "command 154 5A", "command 153 4D4F562D31303100",
                    "command 152 303030", "command 145 0A", "command 143 00", "command 137 00",
                    "command 150 005A", "command 148 0F", "command 149 55", "command 151 0078",
                    "command 146 50", "command 147 14"));

    // The reply has the 22 bytes that command 0 should have, but all are zero. The length is
    // therefore right and the content is not that of this actuator, so the upload has to stop
    // before a second command goes out.
    actuator.Misbehave({.command = 0, .data = wire::Bytes(22)});
    EXPECT_FALSE(model.GetUploadService()->PerformUploadFromDevice({}));
    EXPECT_THAT(Take("command"), ElementsAre("command 0 "));
}

TEST_F(ActuatorCommands, SayWhatAnAnswerMeansForThem) {
    // The same code can mean different things: 6 is a general error for command 17 but an entry
    // error for 150, although both use the same text. Code 2 has one type for commands 6 and 9 but
    // two texts.
    constexpr struct {
        int command, code;
        ResponseType type;
        const char16_t* text;
    } cases[] = {
        {1, 8, ResponseType::MiscWarning, u"update_failure"},
        {6, 2, ResponseType::DataEntryError, u"invalid_poll_address_selection"},
        {9, 2, ResponseType::DataEntryError, u"invalid_selection"},
        {17, 6, ResponseType::MiscError, u"xmtr_specific_command_error"},
        {38, 9, ResponseType::MiscError, u"CMD_38_9_Descr"},
        {48, 8, ResponseType::MiscWarning, u"update_in_progress"},
        {133, 7, ResponseType::ModeError, u"in_write_protect_mode"},
        {150, 6, ResponseType::DataEntryError, u"xmtr_specific_command_error"},
    };
    const auto find = [this](int command, int code) {
        return dynamic_cast<CHARTCommand*>(Assembler().FindCommand(command))->FindResponseCode(code);
    };
    for (const auto& [command, code, type, text] : cases) {
        const CHARTResponseCode* const found = find(command, code);
        ASSERT_TRUE(found) << command;
        EXPECT_EQ(found->GetType(), type) << command;
        EXPECT_EQ(found->GetNameKey(), text) << command;
    }
    // A code that a command does not define gives null, even if other commands know it, as 17 and
    // 150 do for code 6.
    EXPECT_FALSE(find(0, 16));
    EXPECT_FALSE(find(7, 6));
}

TEST_F(ActuatorCommands, AnErrorLeavesOutOnlyWhatComesAfterIt) {
    struct FullServices : CCommonServices {
        struct Lookup : CLookupService {
            void AddName(int32_t id, std::u16string_view name) override {
                // Fails in the middle of the registration, at the first entry named "1", and
                // passes every other name on.
                if (name == u"1") throw std::runtime_error("no room");
                CLookupService::AddName(id, name);
            }
        };
        INameLookup* GetLookup() override { return &lookup; }
        Lookup lookup;
    } full;
    // Separate from the pair inside the model, which the fixture has already filled without an
    // error.
    CCommandAssembler assembler(parameters, full, service);
    CCommandSelector selector(full);
    const std::string log = LoggedBy([&] { CCommandInitializerCustom(assembler, selector).Initialize(); });
    // Registration does not follow the command numbers: 133 and 21 come before the failing entry
    // and remain usable, while 2 would have come after it and is absent. The exception does not
    // reach the caller; it ends up in the log together with the place where it was caught.
    EXPECT_TRUE(assembler.FindCommand(133) && assembler.FindCommand(21));
    EXPECT_FALSE(assembler.FindCommand(2));
    EXPECT_THAT(log, HasSubstr("CCommandInitializer::Initialize"));
    EXPECT_THAT(log, HasSubstr("no room"));
}
