/*
 * Pins down the parameters that an ActuatorMemory starts with: their order and size in storage,
 * defaults, display, units, events and the paths that lead to them. The second half compares sets
 * of text keys in both directions, so that neither a key without a text nor a text without a use
 * goes unnoticed. One side comes from the language file, the other from the actuator with the
 * catalogue and command tables, or from the string literals of the sources. The helpers between
 * the tests collect these sets.
 */
#include <filesystem>
#include <fstream>
#include <set>

#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/IndexPath.h"
#include "DtmSpecific/ActuatorMemory.h"
#include "DtmSpecific/catalogue/VariableGroups.h"
#include "DtmSpecific/commands/HartCommands.h"
#include "platform/text/Text.h"
#include "support/GlobalLog.h"

// "1 4-7": ids that follow each other are told by the first and the last.
std::string Abbreviate(const std::vector<int32_t>& ids) {
    std::string text;
    // Each round takes one run from first up to, but not including, next. The ids 1, 2, 0, 4 give
    // "1-2 0 4": 0 does not follow 2, so it begins a run of its own.
    for (size_t first = 0, next = 0; first < ids.size(); first = next) {
        for (next = first + 1; next < ids.size() && ids[next] == ids[next - 1] + 1;)
            ++next;
        text += (first > 0 ? " " : "") + std::to_string(ids[first]);
        if (next - first > 1) text += "-" + std::to_string(ids[next - 1]);
    }
    return text;
}

TEST(ParameterCatalogue, KeepsTheLayoutOfStoredDataSets) {
    const ActuatorMemory actuator;
    // The ids are not sorted, as 0 after 2 and 303 before 302 show. The string therefore also
    // changes when a parameter only moves to another place.
    EXPECT_EQ(Abbreviate(actuator.memory.GetParameterIds()),
              "1-2 0 4-226 301 303 302 300 1100 41000-41009 46000-46001");
    // The length in bytes also catches a parameter that keeps its place but changes its size.
    EXPECT_EQ(actuator.memory.GetBuffer(false)->GetLength(), 417u);
}

TEST(ParameterCatalogue, StartsWithDefaultsAndFirstChoices) {
    const ActuatorMemory actuator;
    const struct {
        int32_t id;
        const char16_t* value;
    } cases[] = {
        {15, u"1"},  {18, u"3"},           {19, u"0"},      {25, u"57"},   {40, u"000"},    {42, u"40"},
        {103, u"0"}, {111, u"10"},         {115, u"1"},     {127, u"32"},  {164, u"64001"}, {187, u"7"},
        {192, u"0"}, {207, u"2000-01-01"}, {215, u"0.000"}, {300, u"100"},
    };
    // Display values are compared, so the formatting is tested along with the default: 215 has
    // three decimals and 40 keeps its leading zeros.
    for (const auto& [id, value] : cases)
        EXPECT_EQ(actuator.At(id).GetDisplayValue(), value) << id;
    EXPECT_TRUE(actuator.At(40).IsConfidential());
    EXPECT_EQ(actuator.At<CBitEnumParameter>(0).GetDisplayStyle(), 1);
}

TEST(ParameterCatalogue, ShowsValuesAsTheManualDoes) {
    const ActuatorMemory actuator;
    auto& runningTime = actuator.At<CNumericParameter>(103);
    // The raw 3600000 becomes 100.08, a ratio of 0.0000278. The display drops the decimals, while
    // the float below is filled up to two of them.
    runningTime.GetValueWrapper()->SetUInt(3600000);
    EXPECT_DOUBLE_EQ(runningTime.ToEngineering(), 100.08);
    EXPECT_EQ(runningTime.GetDisplayValue(), u"100");
    actuator.At<CFloatParameter>(110).SetValue(4.2F);
    EXPECT_EQ(actuator.At(110).GetDisplayValue(), u"4.20");

    // "Local stop in remote mode" has the texts of its two choices exchanged.
    EXPECT_EQ(actuator.At<CEnumParameter>(27).GetSelectedDescription(),
              u"local_stop_in_remote_mode_var_1_EnumDescr");
    EXPECT_EQ(actuator.At<CEnumParameter>(27).GetSelectedIndex(), 1u);

    std::u16string error;
    // 42 has to accept 101, the value it takes on while its limit is switched off. 45 refuses the
    // same number.
    EXPECT_TRUE(actuator.At(42).SetFromEngineeringValue(u"101", error));
    EXPECT_FALSE(actuator.At(45).SetFromEngineeringValue(u"101", error));
}

TEST(ParameterCatalogue, UnitsFollowTheParametersThatHoldThem) {
    const ActuatorMemory actuator;
    // The unit of 219 comes from the value of 25, which is 57 by default, as the key of the text
    // shows.
    EXPECT_EQ(actuator.At(219).GetUnit(), GetLanguageText(u"ActuatorUnits_57_EnumDescr"));
    // After a change of 25 the numbers in 219 and 220 no longer count as valid. A change of 118
    // gives 123 another unit but leaves it valid.
    actuator.At(25).GetValueWrapper()->SetUInt(1);
    EXPECT_FALSE(actuator.At(219).IsValid());
    EXPECT_FALSE(actuator.At(220).IsValid());

    actuator.At(118).GetValueWrapper()->SetUInt(3);
    EXPECT_EQ(actuator.At(123).GetUnit(), GetLanguageText(u"stroke_unit_3_EnumDescr"));
    EXPECT_TRUE(actuator.At(123).IsValid());
}

TEST(ParameterCatalogue, TellsChangedAttributesOfAllButTheLateAdditions) {
    ActuatorMemory actuator;
    // Takes away the earlier events, so that the list below holds only those of SetVisible.
    actuator.TakeEvents();
    for (const int32_t id : {0, 215, 226, 300, 301, 1100})
        actuator.At(id).SetVisible(false);
    // Six parameters were hidden, but 300, 301 and 1100 give no event.
    EXPECT_EQ(actuator.TakeEvents(), (std::vector<std::u16string>{u"110 0", u"110 215", u"110 226"}));
}

TEST(ParameterCatalogue, ReachesDeviceVariablesByTheirPlace) {
    using namespace Catalogue;
    ActuatorMemory actuator;
    // The last case below takes its index from parameter 197, so this value has to be there before
    // the paths are resolved.
    actuator.Receive(197, 2);
    const struct {
        int32_t array;
        std::vector<IndexEntry> path;
        int32_t reached;
    } cases[] = {
        {DynamicVariables, {{3}, {Variable}, {Value}}, 24},
        {DynamicVariables, {{1}, {Variable}, {Unit}}, 25},
        {DynamicVariables, {{0}, {Analog}, {Current}}, 215},
        {DynamicVariables, {{0}, {Scaling}, {UpperRange}}, 219},
        {DynamicVariables, {{0}, {Scaling}}, 41005},
        {DeviceVariables, {{197, IndexEntry::Kind::Parameter}, {Value}}, 23},
    };
    // A path may stop early: {0}, {Scaling} ends at 41005, and with {UpperRange} added it goes on
    // to 219.
    for (const auto& [array, path, reached] : cases)
        EXPECT_EQ(ResolveIndexedParameter(actuator.memory, array, path)->GetId(), reached);
    // A path that leads nowhere throws instead of giving null.
    EXPECT_ANY_THROW(ResolveIndexedParameter(actuator.memory, DeviceVariables, {{0}, {12}}));
}

TEST(ParameterCatalogue, AnErrorLeavesOutOnlyWhatComesAfterIt) {
    struct FullMemory : CVirtualMemory {
        using CVirtualMemory::CVirtualMemory;
        // Fails at id 100 in the middle of the initialization. The ids before it go to the base
        // class as usual.
        void AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) override {
            if (id == 100) throw std::runtime_error("no room");
            CVirtualMemory::AddParameter(std::move(parameter), id);
        }
    };
    CCommonServices services;
    FullMemory memory(nullptr, services, u"OnlineParameters", true);
    const std::string log = LoggedBy([&] { CParameterInitializer(memory, &services, nullptr).Initialize(); });
    // 99 was the last to be added before the error, so nothing that came later may follow it. The
    // log has to name both the function and the reason.
    EXPECT_EQ(memory.GetParameterIds().back(), 99);
    EXPECT_THAT(log, testing::HasSubstr("CParameterInitializerSplitted::Initialize"));
    EXPECT_THAT(log, testing::HasSubstr("no room"));
}

// From this heading of the language file on, all texts are those of the device description.
constexpr std::string_view kFirstHeading = "<!-- Control over HART -->";
constexpr std::string_view kCapitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";

// Gathers the text keys that the actuator uses in its present state. Labels can change with the
// type of the actuator, so the caller asks once for each type and merges the results.
std::set<std::string> KeysOf(const ActuatorMemory& actuator) {
    std::set<std::string> keys = {"user_password_var_Default"};
    const auto add = [&keys](std::u16string_view key) {
        if (!key.empty()) keys.insert(text::ToUtf8(key));
    };
    for (const int32_t id : actuator.memory.GetParameterIds()) {
        // The cast gives null for an id whose object is not a CPrimitiveParameter, and such ids
        // are skipped.
        const auto* parameter = dynamic_cast<CPrimitiveParameter*>(actuator.memory.GetParameter(id));
        if (!parameter) continue;
        add(parameter->GetLabel());
        add(parameter->GetHelp());
        add(parameter->GetUnitKey());
        if (const auto* choices = dynamic_cast<const CEnumeratedParameter*>(parameter))
            for (const CPossibleEnumValue& entry : choices->GetEntries()) {
                add(entry.descriptionKey);
                add(entry.helpKey);
            }
    }
    // Collections and index arrays are read from the catalogue's tables, so their keys do not
    // depend on the state of the actuator.
    for (const auto& row : Catalogue::Collections) {
        add(row.label);
        add(row.help);
    }
    for (const auto& row : Catalogue::IndexArrays)
        add(row.label);
    return keys;
}

std::set<std::string> KeysOfResponseCodes() {
    std::set<std::string> keys;
    const auto add = [&keys](Commands::Codes codes) {
        for (const Commands::CodeRow& code : codes)
            keys.insert(text::ToUtf8(code.text));
    };
    // The codes of this list belong to no single row of HartCommands and are added by themselves.
    add(Commands::ActuatorCodes);
    for (const Commands::CommandRow& row : Commands::HartCommands)
        add(row.codes);
    return keys;
}

// What stands between each start and the next quotation mark.
std::set<std::string> QuotedBehind(std::string_view start, std::string_view text) {
    std::set<std::string> quoted;
    // The search goes on right behind the start just found, or it would find the same place again.
    // Without a closing quotation mark the rest of the text is taken.
    for (size_t at = text.find(start); at != text.npos; at = text.find(start, at)) {
        at += start.size();
        quoted.emplace(text.substr(at, text.find('"', at) - at));
    }
    return quoted;
}

std::set<std::string> KeysIn(std::string_view texts) {
    // The match is literal: a key is found only if it is the first attribute and one space stands
    // before it.
    return QuotedBehind("<text key=\"", texts);
}

std::string ReadAll(const std::filesystem::path& path) {
    // A file that cannot be opened gives an empty string and no error.
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(LanguageFile, HasATextForEachKeyOfTheActuatorAndNoOther) {
    const std::string texts = ReadAll(PROJECT_DATA "/NLS/Language.xml");
    ActuatorMemory actuator;
    std::set<std::string> used = KeysOf(actuator);
    actuator.Receive(301, 1);  // the actuator with SIL functions has labels of its own
    used.merge(KeysOf(actuator));
    used.merge(KeysOfResponseCodes());

    const std::set<std::string> all = KeysIn(texts);
    std::vector<std::string> missing;
    // set_difference needs both ranges in the same order, which std::set provides.
    std::ranges::set_difference(used, all, std::back_inserter(missing));
    EXPECT_THAT(missing, testing::IsEmpty());

    // Missing keys were looked for in the whole file, but unused ones only from this heading on,
    // since the texts above it are used by the code. Without the heading, substr would get npos
    // and throw.
    const std::set<std::string> own = KeysIn(std::string_view(texts).substr(texts.find(kFirstHeading)));
    std::vector<std::string> unused;
    std::ranges::set_difference(own, used, std::back_inserter(unused));
    EXPECT_THAT(unused, testing::IsEmpty());
}

// Keys that the code itself names are written in capitals, or stand where it asks for the text.
TEST(LanguageFile, HasATextForEachKeyInTheCodeAndNoOther) {
    const std::filesystem::path sources = PROJECT_DATA "/../src";
    std::set<std::string> literals, asked;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(sources)) {
        if (!entry.is_regular_file()) continue;
        const std::string source = ReadAll(entry.path());
        literals.merge(QuotedBehind("u\"", source));
        // This start ends with the one above, so every key found here is among the literals as
        // well.
        asked.merge(QuotedBehind("GetText(u\"", source));
    }
    const std::string texts = ReadAll(PROJECT_DATA "/NLS/Language.xml");

    const std::set<std::string> all = KeysIn(texts);
    for (const std::string& key : literals) {
        // A literal made only of capitals, digits and underscores, with at least one underscore,
        // counts as a key. One like "yes_no" counts only where GetText asks for it.
        const bool isNamedLikeOne = key.find('_') != key.npos && key.find_first_not_of(kCapitals) == key.npos;
        // A literal that ends with an underscore is taken for the beginning of a key and not
        // looked up.
        const bool isKey = (isNamedLikeOne || asked.contains(key)) && !key.ends_with('_');
        const bool isOther =
            key.starts_with("LOG_LEVEL_") || key.starts_with("VARIANT_") || key == "ABOUT_VIEW_URL";
        EXPECT_TRUE(!isKey || isOther || all.contains(key)) << key;
    }

    // Here a missing heading would give the whole file, as substr accepts npos as a length. Keys
    // with one of the three beginnings below need not stand in the code as a whole.
    const std::string_view own = std::string_view(texts).substr(0, texts.find(kFirstHeading));
    for (const std::string& key : KeysIn(own))
        EXPECT_TRUE(literals.contains(key) || key.starts_with("ERROR_TEXT_") || key.starts_with("DIGIT_") ||
                    key.starts_with("UI_TEXT_"))
            << key;
}
