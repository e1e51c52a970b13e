/*
 * Drives a DTM through its COM entries as a frame would, and checks which calls it takes in which
 * state, which documents it accepts and what the frame hears of it. A test makes a Bench, then a
 * site that plays the frame, then a DTM: either a bare one from Create(), led step by step, or the
 * one that StartNew() has already got going. The site records events and counts locks, so the
 * DTM's answer can be compared with what it told the frame. Where a test asks for the release
 * itself, it waits for OnPreparedToRelease, which comes after the call.
 */
#include "core/Bench.h"
#include "core/Dtm.h"
#include "platform/window/Desktop.h"
#include "platform/window/PlainScreen.h"
#include "platform/xml/Dom.h"
#include "support/Storage.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Counts everything since the events were last cleared, so a test that wants the effect of one
// call clears site->events before it.
size_t Count(const com_ptr<DtmSite>& site, std::string_view event) {
    return static_cast<size_t>(std::ranges::count(site->events, event, &DtmEvent::name));
}

// Leads one DTM through its states: nothing stored, a new data set, a frame, a device type,
// configured, released. Around each step it tries calls that belong to another state. A refusal
// has to leave the state as it was, which the next accepted step proves, so the order of the lines
// is part of the test.
TEST(DtmEntries, AreTakenOnlyInTheirTurn) {
    const Bench bench;
    const auto site = bench.MakeSite();
    const Dtm dtm = Create();
    // Goes past the helper to the interface itself: null pointers are E_POINTER, whatever the
    // state. The valid site after it is refused only because it comes too early.
    EXPECT_EQ(dtm->Environment(nullptr, nullptr, nullptr), E_POINTER);
    EXPECT_FALSE(dtm.Environment(site));
    EXPECT_EQ(dtm.Information(), "");
    // Starts at 1, so the 0 expected below must have been written by the call.
    uint64_t size = 1;
    EXPECT_EQ(dtm.Stored()->GetSizeMax(&size), S_OK);
    EXPECT_EQ(size, 0u);
    EXPECT_EQ(dtm.Stored()->IsDirty(), S_OK);

    EXPECT_EQ(dtm.Stored()->InitNew(), S_OK);
    // A data set is begun once, by InitNew or by Load. A second attempt of either kind fails, and
    // the first one stays good.
    EXPECT_EQ(dtm.Stored()->InitNew(), E_FAIL);
    EXPECT_EQ(dtm.Load("anything"), E_FAIL);
    EXPECT_FALSE(dtm.Config());
    EXPECT_TRUE(dtm.Environment(site));
    EXPECT_THAT(dtm.Information(), HasSubstr("Pravant HART"));
    EXPECT_EQ(dtm.Parameters(), "");

    // A wrong device type costs one message and nothing else: the right name is still taken below,
    // and after that not even the right one a second time.
    EXPECT_FALSE(dtm.InitNew(u"Another HART"));
    EXPECT_EQ(Count(site, "OnErrorMessage"), 1u);
    EXPECT_FALSE(dtm.Agrees(&IDtm::InitNew, _bstr_t(u"no device type").GetBSTR()));
    EXPECT_TRUE(dtm.InitNew(u"Pravant HART"));
    EXPECT_FALSE(dtm.InitNew(u"Pravant HART"));
    // Before Config there is no data set to give out, so this is empty, and the same call after
    // Config is not.
    EXPECT_EQ(dtm.Save(), "");
    EXPECT_FALSE(dtm.Agrees(&IDtm::PrepareToRelease));
    // A document without the expected content is refused and doesn't use up the one Config that is
    // allowed.
    EXPECT_FALSE(dtm.Agrees(&IDtm::Config, _bstr_t(u"<FDT/>").GetBSTR()));
    EXPECT_TRUE(dtm.Config());
    EXPECT_FALSE(dtm.Config());
    EXPECT_NE(dtm.Save(), "");
    EXPECT_FALSE(dtm.Agrees(&IDtm::PrepareToReleaseCommunication));
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrepareToRelease));
    EXPECT_EQ(Count(site, "OnPreparedToRelease"), 0u) << "not inside the call";
    EXPECT_TRUE(site->WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }));

    EXPECT_EQ(site->locks, 0) << "though it hasn't saved";

    // The frame may keep its references for a while.
    EXPECT_EQ(dtm.Stored()->InitNew(), E_FAIL);
    EXPECT_FALSE(dtm.Environment(site));
    EXPECT_EQ(dtm.Information(), "");
    EXPECT_FALSE(dtm.Agrees(&IDTMBaseServices::LockDataSet));
    const auto control = MakeObject<ScriptedControl>(ProgIds::OnlineUI, 2);
    EXPECT_FALSE(dtm.Agrees(&IDTMBaseServices::RegisterActiveXControl, _bstr_t(u"late").GetBSTR(),
                            _bstr_t(u"late").GetBSTR(), control.Get(), VARIANT_FALSE));
    // MakeObject's reference is the first and this one the second. A 3 would mean that the refused
    // registration had kept the control.
    EXPECT_EQ(control->AddRef(), 2u) << "nobody else keeps it";
    control->Release();
    EXPECT_EQ(Count(site, "OnPreparedToRelease"), 1u);
}

// The content goes in as markup, so it may be empty or several elements in a row, such as
// Address(7) + Torque(55).
std::u16string ParameterDocument(std::u16string_view tag, const std::u16string& content) {
    return u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'"
           u" fdt:storageState='persistent' fdt:dataSetState='default'>" +
           text::Format(kDeviceType, u"Pravant HART") +
           text::Format(u"<DtmDevice fdt:tag='%s'>%s</DtmDevice></FDT>", tag, content);
}

// Takes a number or a text, so a test can also send an address like "abc".
std::u16string Address(const text::FormatArgument& address) {
    return text::Format(u"<BusInformation><SlaveAddress slaveAddress='%s'/></BusInformation>", address);
}

// Writes one variable, or two with the same value if there is a nextName. With an unknown second
// name a test sees whether the good first one is dropped along with it.
std::u16string Torque(int32_t value, std::u16string_view nextName = {}) {
    constexpr char16_t variable[] =
        u"<fdt:DtmVariable name='%s'><fdt:Value><fdt:Variant dataType='int' byteLength='1'>"
        u"<fdt:NumberData number='%d'/></fdt:Variant></fdt:Value></fdt:DtmVariable>";
    std::u16string variables = text::Format(variable, u"open_breakout_torque_setting_var", value);
    if (!nextName.empty()) variables += text::Format(variable, nextName, value);
    return u"<ExportedVariables><fdt:DtmVariables name='all'>" + variables +
           u"</fdt:DtmVariables></ExportedVariables>";
}

// The number under which DescribeSetting gives the variable that Torque() writes. Both have to
// mean the same setting, or the comparisons below say nothing.
constexpr int32_t kBreakoutTorque = 42;

// One DTM saves a data set, and for each case a fresh one loads it or a damaged copy. A refused
// load must still leave room for a good one, and what was loaded has to come out of Save
// unchanged.
TEST(DtmEntries, GiveAStoredDataSetBackByteForByteOrNotAtAll) {
    const Bench bench;
    const auto site = bench.MakeSite();
    ASSERT_TRUE(site->StartNew());
    const Dtm first(site->GetDtm());
    // The values come back below: the damage looks for address 7, and each DTM that loads has to
    // report torque 55.
    ASSERT_TRUE(first.SetParameters(ParameterDocument(u"FV-7", Address(7) + Torque(55))));
    const std::string dataSet = first.Save();
    EXPECT_TRUE(site->ReleaseDtm());

    const auto damage = [&](std::u16string_view text, std::u16string_view damaged) {
        // Without their first four bytes the texts can be found in the middle of a longer stored
        // text. In each case below both have the same length, so the data set keeps its size and
        // only its content is wrong.
        const std::string before = Text(text).substr(4), after = Text(damaged).substr(4);
        // Names the cause before replace() throws std::out_of_range, as it does when the position
        // is npos.
        EXPECT_NE(dataSet.find(before), dataSet.npos);
        return std::string(dataSet).replace(dataSet.find(before), before.size(), after);
    };
    std::string shortened = dataSet;  // the number of its texts
    // Only the size of that header matters here, to find the place of the count. The bytes of the
    // settings are still there, but a count of 2 no longer covers them.
    shortened[Header(4, 3).size() - 4] = 2;
    // A case that doesn't set isLoaded expects a refusal. Damaged online values are the exception:
    // they don't stop the load, and Save gives them back with the damage.
    const struct {
        const char* what;
        std::string bytes;
        bool isLoaded = false;
    } cases[] = {
        {"whole", dataSet, true},
        {"cut", dataSet.substr(0, dataSet.size() / 2)},
        {"without the settings", shortened},
        {"the address is none", damage(u"slaveAddress=\"7", u"slaveAddress=\"x")},
        {"the address is lost", damage(u"<SlaveAddress", u"<SlaveAddresz")},
        {"a setting is no number", damage(u"\">0", u"\">G")},
        {"a tag is broken", damage(u"</OfflineData", u"</OfflineDate")},
        {"from nobody knows when", damage(u"DeviceModel version=\"1", u"DeviceModel version=\"2")},
        {"an online value is no number", damage(u"<OnlineData>0", u"<OnlineData>G"), true},
        {"an online value is no text", damage(u"<OnlineData>0", u"<OnlineData><"), true},
    };
    for (const auto& [what, bytes, isLoaded] : cases) {
        SCOPED_TRACE(what);
        const auto other = bench.MakeSite(u"FV-102");
        const Dtm dtm = Create();
        if (!isLoaded) {
            EXPECT_EQ(dtm.Load(bytes), E_FAIL);
            EXPECT_EQ(dtm.Stored()->InitNew(), E_FAIL) << "the next save would replace it";
        }
        // After a refusal the same DTM gets the whole data set, which has to work as if nothing
        // had been tried before.
        const std::string& loaded = isLoaded ? bytes : dataSet;
        EXPECT_EQ(dtm.Load(loaded), S_OK);
        // S_FALSE means unchanged: what has just been loaded needs no saving.
        EXPECT_EQ(dtm.Stored()->IsDirty(), S_FALSE);
        uint64_t size = 0;
        EXPECT_EQ(dtm.Stored()->GetSizeMax(&size), S_OK);
        EXPECT_EQ(size, loaded.size());
        EXPECT_TRUE(dtm.Environment(other));
        // The loaded data set already says what device it is for, so InitNew is refused and Config
        // follows at once.
        EXPECT_FALSE(dtm.InitNew(u"Pravant HART"));
        EXPECT_TRUE(dtm.Config());
        // Compared inside EXPECT_TRUE, so that a failure doesn't print two binary data sets.
        EXPECT_TRUE(dtm.Save() == loaded);
        EXPECT_THAT(dtm.DescribeSetting(kBreakoutTorque), HasSubstr(" value=\"55"));
        EXPECT_TRUE(dtm.Agrees(&IDtm::PrepareToRelease));
        EXPECT_TRUE(other->WaitUntil([&] { return other->HasEvent("OnPreparedToRelease"); }));
    }

    const auto last = bench.MakeSite();
    const Dtm dtm = Create();
    EXPECT_EQ(dtm.Load(""), E_FAIL);  // a frame may try whether there is one
    // The pair only makes the count visible: 1 is the test's own reference, so the failed load has
    // kept none.
    dtm->AddRef();
    EXPECT_EQ(dtm->Release(), 1u) << "nobody could have it released, so it would stay for ever";
    // Unlike damaged bytes, an empty stream leaves the way to a new data set open.
    EXPECT_EQ(dtm.Stored()->InitNew(), S_OK);
    EXPECT_TRUE(dtm.Environment(last) && dtm.InitNew(u"Pravant HART") && dtm.Config());
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrepareToRelease));
    EXPECT_TRUE(last->WaitUntil([&] { return last->HasEvent("OnPreparedToRelease"); }));
}

// All documents go to the same DTM, so each case starts from what the one before has left, and
// their order matters. A refused document must show the old tag, address and torque even if parts
// of it were good: address 3 beside an unknown variable leaves the 8.
TEST(DtmEntries, TakeAParameterDocumentWholeOrNotAtAll) {
    const Bench bench;
    const auto site = bench.MakeSite();
    ASSERT_TRUE(site->StartNew());
    const Dtm dtm(site->GetDtm());
    // A tag is cut to eight characters, so "FV-101-LONG" becomes "FV-101-L". "a{b" is taken as
    // "A{B" with one message, blanks at the end go, and eight blanks leave the old tag. What a
    // document doesn't mention keeps its value.
    const struct {
        std::u16string document;
        bool isTaken;
        size_t messages;
        const char *tag, *address, *torque;  // afterwards
        // A SaveRequest is expected only where something changes: torque 60 brings one the first
        // time and none when the same document is repeated.
        bool isSaved = false;
    } cases[] = {
        {ParameterDocument(u"", Address(3)), true, 0, "Pravant", "3", "40", true},
        {ParameterDocument(u"FV-101-LONG", Address(7) + Torque(55)), true, 0, "FV-101-L", "7", "55", true},
        {ParameterDocument(u"pump", u""), true, 0, "pump", "7", "55", true},
        {ParameterDocument(u"pump", Torque(60)), true, 0, "pump", "7", "60", true},
        {ParameterDocument(u"pump", Torque(60)), true, 0, "pump", "7", "60"},
        {ParameterDocument(u"a{b", u""), true, 1, "A{B", "7", "60", true},
        {ParameterDocument(u"FV 1    ", u""), true, 0, "FV 1", "7", "60", true},
        {ParameterDocument(u"        ", Address(8) + Torque(65)), true, 0, "FV 1", "8", "65", true},
        {ParameterDocument(u"FV-2", Address(3) + Torque(70, u"nobody_knows_it")), false, 2, "FV 1", "8",
         "65"},
        {ParameterDocument(u"FV-2", Address(300) + Torque(70)), false, 2, "FV 1", "8", "65"},
        {u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'/>", false, 2, "FV 1", "8", "65"},
        {u"no document", false, 2, "FV 1", "8", "65"},
    };
    for (const auto& wanted : cases) {
        SCOPED_TRACE(text::ToUtf8(wanted.document));
        // The counts below are those of this one document.
        site->events.clear();
        EXPECT_EQ(dtm.SetParameters(wanted.document), wanted.isTaken);
        EXPECT_EQ(Count(site, "OnErrorMessage"), wanted.messages);
        EXPECT_EQ(Count(site, "SaveRequest"), wanted.isSaved ? 1u : 0u);
        // Taken or refused, the document leaves no lock behind.
        EXPECT_EQ(site->locks, 0);
        EXPECT_THAT(dtm.Parameters(), AllOf(HasSubstr("fdt:tag=\"" + std::string(wanted.tag) + '"'),
                                            HasSubstr("slaveAddress=\"" + std::string(wanted.address))));
        EXPECT_THAT(dtm.DescribeSetting(kBreakoutTorque),
                    HasSubstr(" value=\"" + std::string(wanted.torque)));
    }

    for (const char* const address : {"256", "abc"}) {
        site->events.clear();
        EXPECT_FALSE(dtm.SetParameters(ParameterDocument(u"FV-2", Address(text::FromUtf8(address)))));
        // Has to be an ASSERT, because front() needs at least one event. The first message must
        // name the address and quote what was sent.
        ASSERT_EQ(Count(site, "OnErrorMessage"), 2u);
        EXPECT_THAT(text::ToUtf8(site->events.front().text), AllOf(HasSubstr("address"), HasSubstr(address)));
    }

    // The connection is one to an address, and goes on to that.
    EXPECT_FALSE(site->SetCommunication(nullptr));
    ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    site->events.clear();
    // The last document that was taken set address 8, and the connection is to that one. So 3 is
    // refused now, while a document that repeats tag and address is taken and changes nothing.
    EXPECT_FALSE(dtm.SetParameters(ParameterDocument(u"FV-2", Address(3) + Torque(70))));
    EXPECT_EQ(Count(site, "OnErrorMessage"), 2u);
    EXPECT_TRUE(dtm.SetParameters(ParameterDocument(u"FV 1", Address(8))));
    EXPECT_EQ(Count(site, "SaveRequest"), 0u) << "nothing has changed";
    ASSERT_TRUE(site->ReleaseCommunication());

    site->events.clear();
    // From here on the site refuses the lock. The DTM has to turn the document down without an
    // error message.
    site->grantsDataSet = false;
    EXPECT_FALSE(dtm.SetParameters(cases[0].document));
    EXPECT_EQ(Count(site, "OnErrorMessage"), 0u) << "somebody else has the data set";
    site->grantsDataSet = true;

    // Some frames tell everybody who gets the data set, also the one that gets it, or never that it is free.
    const auto events = site->GetDtm().As<IFdtEvents>();
    EXPECT_EQ(events->OnLockDataSet(nullptr, nullptr), S_OK);
    // Address 3 replaces the 8, so this is a real change and brings exactly one SaveRequest. The
    // notice that the data set is locked must not keep the DTM from taking it.
    EXPECT_TRUE(dtm.SetParameters(cases[0].document));
    EXPECT_EQ(Count(site, "SaveRequest"), 1u);
    EXPECT_FALSE(dtm.Agrees(&IFdtEvents::OnUnlockDataSet, nullptr, nullptr)) << "nobody has to wait";
    EXPECT_TRUE(site->ReleaseDtm());
    EXPECT_EQ(site->locks, 0);
}

// The release publishes a last time, and not every frame saves inside the DTM's call.
TEST(DtmEntries, AreSavedThoughTheFrameTakesItsTime) {
    const Bench bench;
    const auto site = bench.MakeSite();
    ASSERT_TRUE(site->StartNew());
    const Dtm dtm(site->GetDtm());
    // The site no longer saves when it is asked to, so the change stays unsaved until the test
    // saves it below.
    site->savesDataSet = false;
    EXPECT_TRUE(dtm.SetParameters(ParameterDocument(u"late", u"")));
    EXPECT_TRUE(site->Ask(&IDtm::PrepareToRelease));
    EXPECT_EQ(site->locks, 1);
    // The 1 is fClearDirty: this save counts as the real one, and the lock held until now goes
    // with it.
    EXPECT_EQ(dtm.Stored()->Save(CreateMemoryStream().Get(), 1), S_OK);
    EXPECT_EQ(site->locks, 0);
    EXPECT_TRUE(site->WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }));

    const auto next = bench.MakeSite();
    // The first DTM still gives out its data set after it has reported that it is ready to be
    // released, and a second one starts from it.
    ASSERT_TRUE(next->StartStored(dtm.Save()));
    EXPECT_THAT(Dtm(next->GetDtm()).Parameters(), HasSubstr("fdt:tag=\"late"));
    EXPECT_TRUE(next->ReleaseDtm());
}

// The user level counts, whatever the user interfaces allow.
TEST(DtmEntries, LetObserversOnlyLook) {
    const Bench bench;
    const auto site = bench.MakeSite();
    const Dtm dtm = Create();
    EXPECT_EQ(dtm.Stored()->InitNew(), S_OK);
    EXPECT_TRUE(dtm.Environment(site) && dtm.InitNew(u"Pravant HART") && dtm.Config(u"observer"));
    // Looks at the locks at each event and not only at the end, so a lock that is taken for a
    // moment and given back is noticed if an event falls in between.
    site->onEvent = [&](const DtmEvent&) { EXPECT_EQ(site->locks, 0); };
    EXPECT_FALSE(dtm.SetParameters(ParameterDocument(u"FV-2", u"")));
    EXPECT_EQ(Count(site, "OnErrorMessage"), 2u);
    // The tag is still the one from the start, not the FV-2 of the refused document.
    EXPECT_THAT(dtm.Info(), AllOf(HasSubstr("userLevel=\"observer\""), HasSubstr("tag=\"Pravant\"")));
    site->onEvent = nullptr;
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrepareToRelease));
    EXPECT_TRUE(site->WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }));
}

// A frame knows the documents of its own FDT version.
TEST(DtmEntries, GiveDocumentsThatTheFrameUnderstands) {
    for (const std::u16string_view version : {u"1.2", u"1.2.1"}) {
        const Bench bench;
        // The same folder serves the site and the check, so the documents are measured by the
        // schemas of the version that the frame was given.
        const std::u16string folder = GetLibraryFolder() + u"\\schemas\\" + std::u16string(version);
        const auto site = MakeObject<DtmSite>(u"FV-101", folder);
        ASSERT_TRUE(site->StartNew());
        const Dtm dtm(site->GetDtm());

        const auto schemas = CreateInstance<IXMLDOMSchemaCollection>(CLSID_XMLSchemaCache30);
        // A file is registered under its own name after "x-schema:", for this is how the documents
        // name their namespaces. The ones in "common" are needed as well, because schemas may
        // refer to each other.
        for (const std::u16string& path : {folder, folder + u"\\common"})
            for (const files::FolderEntry& file : files::ListFolder(path))
                if (file.name.ends_with(u".xml"))
                    schemas->add(u"x-schema:" + file.name, path + u"\\" + file.name);
        for (const std::string& text : {dtm.Information(), dtm.Parameters(), dtm.Functions()}) {
            const auto document = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
            // Both settings have to come before loadXML, which validates while it parses. It then
            // returns false for a document that breaks its schema, and parseError has the reason.
            document->putValidateOnParse(true);
            document->putSchemas(schemas);
            EXPECT_TRUE(document->loadXML(text::FromUtf8(text)))
                << text::ToUtf8(version) << "\n"
                << text << "\n"
                << text::ToUtf8(document->parseError().reason);
        }
        EXPECT_TRUE(site->ReleaseDtm());
    }
}

TEST(DtmEntries, LeadTheFrameToTheUserInterfaces) {
    const Bench bench;
    const auto site = bench.MakeSite();
    ASSERT_TRUE(site->StartNew());
    const Dtm dtm(site->GetDtm());
    // Fetches the document anew each time, so it shows the state at the moment of the call.
    const auto isEnabled = [&](int32_t functionId) {
        const auto document = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
        document->loadXML(text::FromUtf8(dtm.Functions()));
        return document->selectSingleNode(text::Format(u"//*[@functionId='%d']/Status/@enabled", functionId))
                   ->text() == u"1";
    };
    EXPECT_EQ(dtm.Text(&IDtm::GetFunctions, _bstr_t().GetBSTR()), "");
    EXPECT_TRUE(isEnabled(kOfflineFunction));
    // The same question before and after SetCommunication shows that the online function depends
    // on the connection and the offline one doesn't.
    EXPECT_FALSE(isEnabled(kOnlineFunction));
    ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    EXPECT_TRUE(isEnabled(kOnlineFunction));

    const _bstr_t call(text::Format(kCall, kOfflineFunction));
    EXPECT_EQ(dtm.Text(&IDtmActiveXInformation::GetActiveXProgId, call.GetBSTR()),
              text::ToUtf8(ProgIds::OfflineUI));
    // This entry gives the class without braces and StringFromGUID writes them, hence the added
    // ones. Both ways have to lead to the same class.
    const std::string classId = dtm.Text(&IDtmActiveXInformation::GetActiveXGuid, call.GetBSTR());
    EXPECT_EQ("{" + classId + "}", text::ToUtf8(StringFromGUID(*CLSIDFromProgID(ProgIds::OfflineUI))));
    EXPECT_FALSE(dtm.Agrees(&IDtm::InvokeFunctionRequest, _bstr_t(u"1").GetBSTR(), call.GetBSTR()))
        << "the frame opens it itself";
    EXPECT_EQ(dtm.Text(&IDtmActiveXInformation::GetActiveXProgId, _bstr_t(text::Format(kCall, 99)).GetBSTR()),
              "");

    ASSERT_TRUE(site->OpenControl(kOfflineFunction));
    EXPECT_FALSE(isEnabled(kOfflineFunction)) << "it is open already";
    // With the communication gone, the open user interface is what still stands in the way. Once
    // it is closed, the same call is taken.
    ASSERT_TRUE(site->ReleaseCommunication());
    EXPECT_FALSE(dtm.Agrees(&IDtm::PrepareToDelete)) << "while a user interface is open";
    EXPECT_TRUE(site->CloseControls());
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrepareToDelete));
    EXPECT_TRUE(site->ReleaseDtm());
}

TEST(DtmEntries, ServeTheUserInterfaces) {
    const Bench bench;
    const auto site = bench.MakeSite();
    const Dtm dtm = Create();
    const auto services = dtm.Services();
    _bstr_t info;
    // The call fails and still fills its out parameter, so the caller has a document to read
    // either way.
    EXPECT_EQ(services->GetDTMInfo(info.GetAddress()), Hresult(0x80040210)) << "no device type yet";
    EXPECT_EQ(info.str(), u"<DTMInfo/>");
    EXPECT_EQ(dtm.Item(u"DeviceImagePath"), u"");

    EXPECT_EQ(dtm.Stored()->InitNew(), S_OK);
    EXPECT_TRUE(dtm.Environment(site) && dtm.InitNew(u"Pravant HART") && dtm.Config());
    // Keys are compared with their case: "manufacturer" finds nothing where "Manufacturer" does.
    for (const auto& [key, value] : std::initializer_list<std::pair<const char16_t*, const char16_t*>>{
             {u"Manufacturer", u"Valdren Controls"},
             {u"DTMVersion", u"1.0.0.38"},
             {u"LanguageCode", u"1033"},
             {u"CyclicTimeInterval", u"2000"},
             {u"IsIdentityCheckNeeded", u"1"},
             {u"IsConsistencyUploadNeeded", u"1"},
             {u"manufacturer", u""}})
        EXPECT_EQ(dtm.Item(key), value) << text::ToUtf8(key);
    EXPECT_THAT(dtm.Item(u"OfflineUIIcons"), Not(IsEmpty()));
    // Folds two answers into one: a failure as it is, otherwise S_OK if the value was accepted and
    // S_FALSE if it wasn't.
    const auto set = [&](std::u16string_view key, const _variant_t& value) {
        VARIANT_BOOL accepted = VARIANT_FALSE;
        const HRESULT hr = services->SetItem(_bstr_t(key).GetBSTR(), value, &accepted);
        return FAILED(hr) ? hr : accepted == VARIANT_TRUE ? S_OK : S_FALSE;
    };
    EXPECT_EQ(set(u"MaxNumberOfWorkerQueueItems", u"30"), S_OK);
    // A value that is no number has an error of its own, different from the one for an unknown key
    // below.
    EXPECT_EQ(set(u"MaxNumberOfWorkerQueueItems", u"many"), Hresult(0x80040226));
    EXPECT_EQ(set(u"ShowHelp", 5), S_OK);
    // A reference to the screen's own list, so the later check sees what has been added since. The
    // cast throws if the thread has another kind of screen.
    const auto& links = dynamic_cast<window::PlainScreen&>(window::Desktop::OfThread().GetScreen()).links;
    EXPECT_THAT(links, IsEmpty()) << "the frame hasn't allowed it yet";
    EXPECT_EQ(set(u"Unheard", 5), Hresult(0x8004020C));
    EXPECT_EQ(dtm.Text(&IDTMBaseServices::GetText, _bstr_t(u"NO_SUCH_KEY").GetBSTR()), "##NO_SUCH_KEY");

    site->events.clear();
    // Neither the language that is in use already nor a refused one is worth an event to the
    // frame.
    EXPECT_TRUE(dtm.Agrees(&IDtm::SetLanguage, 1033));
    EXPECT_FALSE(dtm.Agrees(&IDtm::SetLanguage, 1031)) << "not listed";
    EXPECT_EQ(dtm.Item(u"LanguageCode"), u"1033");
    EXPECT_EQ(Count(site, "OnFunctionChanged"), 0u);

    // The low ten bits of such a code are the language, and they agree here: 2057 is 2048 + 9,
    // 3081 is 3072 + 9 and 1033 is 1024 + 9.
    for (const int32_t english : {2057, 3081, 1033})  // of Britain, Australia and the United States
        EXPECT_TRUE(dtm.Agrees(&IDtm::SetLanguage, english)) << english;
    EXPECT_EQ(dtm.Item(u"LanguageCode"), u"1033");
    site->events.clear();

    // Only VARIANT_TRUE is true.
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrivateDialogEnabled, VARIANT_TRUE));
    // Of 0x10005 only the lower 16 bits reach the link, as #5. The list has one entry, so the
    // earlier request wasn't kept for later.
    EXPECT_EQ(set(u"ShowHelp", 0x10005), S_FALSE) << "nobody sees the screen";
    EXPECT_THAT(links, ElementsAre(EndsWith("/help/en.html#5")));
    EXPECT_THAT(text::ToUtf8(site->events.back().text), EndsWith("/help/en.html"));
    // VARIANT_TRUE is -1, so a 1 switches the dialogs off again. On and off make the two events
    // that are expected below.
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrivateDialogEnabled, VARIANT_BOOL{1}));
    EXPECT_EQ(Count(site, "OnFunctionChanged"), 2u);
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrepareToRelease));
    EXPECT_TRUE(site->WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }));
}

}  // namespace
