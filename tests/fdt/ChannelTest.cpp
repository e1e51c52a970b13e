#include "fdt/dtm/Channel.h"

#include "contracts/DtmParameter.h"
#include "fdt/TestDtm.h"
#include "fdt/documents/DTMParameterDocument.h"
#include "fdt/dtm/DTMProxy.h"
#include "fdt/dtm/DtmDeviceList.h"
#include "fdt/dtm/LinkedDTMs.h"
#include "foundation/Conversions.h"
#include "foundation/XMLUtilities.h"
#include "support/FrameSchemas.h"
#include "support/GlobalLog.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr std::u16string_view kHart = u"036D1498-387B-11D4-86E1-00E0987270B9";

// Another DTM, whose parameter document the frame leads to.
struct Child final : ComObject<IDtmParameter> {
    // The category is pasted in as markup, so a test can pass none, one or several elements. The
    // linked list reads back the name Pump and the tag P-1.
    explicit Child(std::u16string_view busCategory, int32_t address = 1) {
        document =
            u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
            u"<fdt:DtmDeviceType><fdt:VersionInformation name='Pump'/><fdt:BusCategories>" +
            std::u16string(busCategory) +
            u"</fdt:BusCategories></fdt:DtmDeviceType><DtmDevice fdt:tag='P-1'><BusInformation>"
            u"<SlaveAddress slaveAddress='" +
            CConversions::to_string(address) + u"'/></BusInformation></DtmDevice></FDT>";
    }
    // Detach hands the string to the caller, who has to free it.
    HRESULT GetParameters(BSTR, BSTR* result) override {
        *result = _bstr_t(document).Detach();
        return S_OK;
    }
    // With accepts but not obeys it answers yes and keeps the old document, which a caller can
    // notice only by reading the parameters back.
    HRESULT SetParameters(BSTR, BSTR parameters, VARIANT_BOOL* result) override {
        *result = accepts ? VARIANT_TRUE : VARIANT_FALSE;
        if (accepts && obeys) document = TextOf(parameters);
        return S_OK;
    }
    std::u16string document;
    bool accepts = true, obeys = true;
};

// Has no IDtmParameter, so it can be found and handed out but not asked for its parameters.
struct NoDtm final : ComObject<IUnknown> {};

// Remembers which of the other DTMs it hands out.
class Topology : public Dtm {
  public:
    // An unknown tag gives null and leaves the count alone, so the caller has nothing to release
    // for it.
    com_ptr<IUnknown> GetDTMForSystemTag(std::u16string_view systemTag) override {
        const auto found = dtms.find(systemTag);
        if (found == dtms.end()) return nullptr;
        ++handedOut;
        return found->second;
    }
    // Counts down whatever the tag is. One release too many makes the count negative, which fails
    // a comparison with 0 just as a forgotten one does.
    bool ReleaseDTMForSystemTag(std::u16string_view) override {
        --handedOut;
        return true;
    }
    // The tests put nothing under "missing" and a NoDtm under "other", so of these four tags two
    // are left for the list.
    std::vector<std::u16string> GetLinkedDTMs(std::u16string_view, std::u16string_view) override {
        return {u"first", u"missing", u"other", u"last"};
    }

    // std::less<> lets find take a string view without building a string first.
    std::map<std::u16string, com_ptr<IUnknown>, std::less<>> dtms;
    int handedOut = 0;
};

CSlaveAddressInfo Address(int32_t address) {
    CSlaveAddressInfo info;
    info.SetSlaveAddress(address);
    return info;
}

TEST(OtherDTMs, AreAskedForOnceAndGivenBack) {
    Topology topology;
    const auto child = MakeObject<Child>(u"");
    topology.dtms = {{u"child", child}, {u"other", MakeObject<NoDtm>()}};
    {
        // The scope matters: the proxy holds its DTM until it is destroyed, and the count is
        // compared with 0 only after that.
        CDTMProxy proxy(topology, u"child");
        EXPECT_EQ(topology.handedOut, 0);
        proxy.LoadDTM();
        // The second call returns the DTM already held, so the count stays at 1.
        EXPECT_EQ(proxy.LoadDTM(), com_ptr<IUnknown>(child));
        EXPECT_EQ(topology.handedOut, 1);
        proxy.SetBusInformation(Address(7));
        EXPECT_THAT(text::ToUtf8(child->document), HasSubstr("slaveAddress=\"7\""));

        // The child says yes to 8 but keeps 7. The proxy must compare what was stored with what it
        // sent, or the failure would go unnoticed.
        child->obeys = false;
        EXPECT_EQ(ErrorOf([&] { proxy.SetBusInformation(Address(8)); }), ErrorCode::ParametersNotAccepted);
        // Now the child says no, although its document already holds the 7 that is sent. A refusal
        // is an error even if the stored address would match.
        child->accepts = false;
        EXPECT_EQ(ErrorOf([&] { proxy.SetBusInformation(Address(7)); }), ErrorCode::ParametersNotAccepted);
    }
    CDTMParameterDocumentImpl document;
    EXPECT_EQ(ErrorOf([&] { CDTMProxy(topology, u"nobody").LoadDTM(); }), ErrorCode::DtmNotFound);
    // This DTM is found and then fails for lack of the interface. The count of 0 below shows that
    // it is given back although an exception is thrown.
    EXPECT_EQ(Raised([&] { CDTMProxy(topology, u"other").GetBusInformation(document); }),
              "540 IDtmParameter");
    EXPECT_EQ(topology.handedOut, 0);
}

TEST(OtherDTMs, ThatAreLinkedAreListed) {
    Topology topology;
    topology.dtms = {{u"first", MakeObject<Child>(u"", 3)},
                     {u"other", MakeObject<NoDtm>()},
                     {u"last", MakeObject<Child>(u"", 4)}};
    CLinkedDTMList list;
    // Refresh needs the container services first, since it asks them for the tags and the DTMs.
    EXPECT_EQ(ErrorOf([&] { list.Refresh(u"", u"", kHart); }), ErrorCode::NotInitialized);
    list.SetContainerServices(&topology);
    EXPECT_EQ(ErrorOf([&] { list.Refresh(u"", u"", u"?"); }), ErrorCode::ProtocolNotSupported);
    list.Refresh(u"", u"", kHart);
    ASSERT_EQ(list.GetCount(), 2);
    // With two entries the valid indexes are 0 and 1, so these lie just outside on either side.
    for (const int32_t index : {-1, 2})
        EXPECT_EQ(ErrorOf([&] { list.GetAt(index); }), ErrorCode::InvalidIndex);

    // Index 1 is the DTM tagged "last", fourth among the tags, because entries that cannot be read
    // take up no index.
    CLinkedDTM& last = list.GetAt(1);
    EXPECT_EQ(last.GetTag(), u"P-1");
    EXPECT_EQ(last.GetName(), u"Pump");
    EXPECT_EQ(last.GetBusInformation(), Address(4).WriteToXML());
    last.SetBusInformation(Address(9).WriteToXML());
    EXPECT_EQ(last.GetBusInformation(), Address(9).WriteToXML());
    // The list keeps no DTM between calls: reading and writing the address leave nothing handed
    // out.
    EXPECT_EQ(topology.handedOut, 0);
}

// Both handlers write down what they are asked.
class Channel : public testing::Test,
                public Topology,
                public IChannelCommunicationHandler,
                public IChannelTopologyHandler {
  protected:
    // Requests are let through only in a fitting state, so the DTM is taken through these states
    // in order and ends in CommunicationSet. What that noted is dropped.
    Channel() {
        InitNew();
        using enum DTMState;
        for (const DTMState state : {NewCreated, NewEnabled, Running, Configured, CommunicationSet})
            SetState(state, false, u"");
        TakeCalls();
    }

    // The fixture is passed three times: as the DTM, as the communication handler and as the
    // topology handler. The channel has to hand 42 back with each request, and Note checks it.
    com_ptr<CChannel> Create(int32_t flags = ChannelFlags::Topology | ChannelFlags::Protection) {
        const auto created = MakeObject<CChannel>(flags, *this, this, this, 42);
        created->SetChannelId(_bstr_t(u"A").GetBSTR());
        created->AddSupportedProtocol(_bstr_t(kHart).GetBSTR(), _bstr_t(u"HART").GetBSTR());
        return created;
    }
    // Forms the first part of the channel path, as in DTM-1/A.
    std::u16string GetSystemTag() const override { return u"DTM-1"; }

    // The argument is appended to the name, so a call with the payload reads "connect text". The
    // answer is yes wherever there is one to give.
    void Note(const char* call, BSTR argument, VARIANT_BOOL* result, int32_t context) {
        EXPECT_EQ(context, 42);
        calls.push_back(call + text::ToUtf8(TextOf(argument)));
        if (result) *result = VARIANT_TRUE;
    }
    void ConnectRequest(IFdtCommunicationEvents*, BSTR, BSTR, BSTR request, VARIANT_BOOL* result,
                        int32_t context) override {
        Note("connect ", request, result, context);
    }
    void DisconnectRequest(BSTR, BSTR request, VARIANT_BOOL* result, int32_t context) override {
        Note("disconnect ", request, result, context);
    }
    void TransactionRequest(BSTR, BSTR request, VARIANT_BOOL* result, int32_t context) override {
        Note("transaction ", request, result, context);
    }
    // There is no request document here, so the invoke id is noted instead, and "scan all id"
    // differs from "scan text".
    void SubTopologyScanRequest(BSTR id, VARIANT_BOOL* result, int32_t context) override {
        Note("scan all ", id, result, context);
    }
    void ScanRequest(BSTR, BSTR request, VARIANT_BOOL* result, int32_t context) override {
        Note("scan ", request, result, context);
    }
    void CancelAction(BSTR id, VARIANT_BOOL* result, int32_t context) override {
        Note("cancel ", id, result, context);
    }
    // An abort has no answer, hence the null result, which Note leaves alone.
    void Abort(BSTR request, int32_t context) override { Note("abort ", request, nullptr, context); }
    void SequenceBegin(BSTR sequence, VARIANT_BOOL* result, int32_t context) override {
        Note("begin ", sequence, result, context);
    }
    void SequenceEnd(BSTR sequence, VARIANT_BOOL* result, int32_t context) override {
        Note("end ", sequence, result, context);
    }
    void SequenceStart(BSTR sequence, VARIANT_BOOL* result, int32_t context) override {
        Note("start ", sequence, result, context);
    }

    // An empty string leaves the answer to the channel, which then builds a document of its own.
    std::u16string GetChannelParameters(std::u16string_view, std::u16string_view) override {
        return ownParameters;
    }
    bool SetChannelParameters(std::u16string_view, std::u16string_view, std::u16string_view) override {
        calls.push_back("set");
        return agrees;
    }
    void OnChildChanged(std::u16string_view, CDTMProxy&, bool isAdded) override {
        calls.push_back(isAdded ? "added" : "removed");
    }
    bool ValidateChild(std::u16string_view, CDTMProxy&, bool) override { return agrees; }
    // Each device gets the same address, so a test can tell that none was passed over.
    void SetChildrenAddresses(std::u16string_view, CDtmDeviceList& devices) override {
        for (const IXMLDOMNodePtr& device : devices.GetDevices())
            CXMLUtilities::SetAttributeValue(device, u"", u"address", u"7");
    }

    const FrameSchemas schemas{"1.2.1"};
    std::u16string ownParameters;
    bool agrees = true;
    _bstr_t invokeId{u"id"}, payload{u"text"}, hart{kHart};
    VARIANT_BOOL accepted = VARIANT_FALSE;
};

TEST_F(Channel, OffersWhatItsFlagsSay) {
    const GUID topology[] = {IFdtChannelSubTopology::iid, IFdtChannelSubTopology2::iid, IFdtChannelScan::iid};
    const GUID communication[] = {IFdtCommunication::iid, IFdtFunctionBlockData::iid};
    const GUID always[] = {IFdtChannel::iid, IChannelConfiguration::iid, IUnknown::iid};
    // Flag 1 brings the topology and communication interfaces, 2 only the communication ones, and
    // 0 and 4 neither; the last group is there in all four cases.
    for (const int32_t flags : {0, 1, 2, 4}) {
        const auto channel = Create(flags);
        const auto offers = [&](const GUID& wanted) {
            com_ptr<IUnknown> found;
            return SUCCEEDED(channel->QueryInterface(wanted, found.Receive()));
        };
        for (const GUID& wanted : topology)
            EXPECT_EQ(offers(wanted), flags == 1);
        for (const GUID& wanted : communication)
            EXPECT_EQ(offers(wanted), flags == 1 || flags == 2);
        for (const GUID& wanted : always)
            EXPECT_TRUE(offers(wanted));
    }
}

TEST_F(Channel, PassesRequestsOnWhileTheDtmIsOnline) {
    const auto channel = Create();
    // Each request is paired with the note it should leave. The lambdas share the arguments and
    // the answer of the fixture by reference.
    const std::pair<std::function<HRESULT()>, const char*> requests[] = {
        {[&] {
             return channel->ConnectRequest(nullptr, invokeId.GetBSTR(), hart.GetBSTR(), payload.GetBSTR(),
                                            &accepted);
         },
         "connect text"},
        {[&] { return channel->DisconnectRequest(invokeId.GetBSTR(), payload.GetBSTR(), &accepted); },
         "disconnect text"},
        {[&] { return channel->TransactionRequest(invokeId.GetBSTR(), payload.GetBSTR(), &accepted); },
         "transaction text"},
        {[&] { return channel->ScanRequest(invokeId.GetBSTR(), &accepted); }, "scan all id"},
        {[&] { return channel->ScanRequest(invokeId.GetBSTR(), payload.GetBSTR(), &accepted); }, "scan text"},
        {[&] { return channel->CancelAction(invokeId.GetBSTR(), &accepted); }, "cancel id"},
        {[&] { return channel->SequenceBegin(payload.GetBSTR(), &accepted); }, "begin text"},
        {[&] { return channel->SequenceStart(payload.GetBSTR(), &accepted); }, "start text"},
        {[&] { return channel->SequenceEnd(payload.GetBSTR(), &accepted); }, "end text"},
        {[&] {
             // Abort reports no answer, so it is set here to let the common check below hold for
             // it too.
             accepted = VARIANT_TRUE;
             return channel->Abort(payload.GetBSTR());
         },
         "abort text"},
    };
    for (const auto& [request, noted] : requests) {
        EXPECT_EQ(request(), S_OK);
        EXPECT_EQ(accepted, VARIANT_TRUE);
        EXPECT_THAT(TakeCalls(), ElementsAre(noted));
    }
    // The payload "text" stands where the protocol belongs. The call itself works, and the refusal
    // shows in the answer.
    channel->ConnectRequest(nullptr, nullptr, payload.GetBSTR(), payload.GetBSTR(), &accepted);
    EXPECT_EQ(accepted, VARIANT_FALSE) << "another protocol";
    EXPECT_EQ(channel->SequenceEnd(nullptr, nullptr), E_POINTER);

    // A refused request still returns S_OK: the reason goes to the log, and neither handler may
    // have been called.
    const auto refuses = [&](const char* reason) {
        for (const auto& [request, noted] : requests)
            EXPECT_THAT(LoggedBy([&] { EXPECT_EQ(request(), S_OK); }), HasSubstr(reason)) << noted;
        EXPECT_THAT(TakeCalls(), ElementsAre());
    };
    SetState(DTMState::Running, true, u"");
    refuses("Operation rejected by the state machine");
    // The DTM is still in Running, yet the reason changes, so the channel looks at its own
    // connection before it looks at the state.
    channel->Disconnect();
    refuses("Class is not initialized");
}

TEST_F(Channel, KeepsItsSettingsWithTheDataSet) {
    const auto channel = Create();
    _bstr_t answer;
    // Builds a parameter document around the attributes of the channel element, the part that
    // varies between the calls.
    const auto parameters = [](std::u16string_view attributes) {
        return _bstr_t(
            u"<FDT xmlns='x-schema:FDTBasicChannelParameterSchema.xml'"
            u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><FDTChannelType><fdt:VersionInformation name='x'/>"
            u"</FDTChannelType><FDTBasicChannel " +
            std::u16string(attributes) + u"/></FDT>");
    };
    // The starting point: tag T 1, no tag from the frame application, and no protection by
    // assignment.
    EXPECT_EQ(channel->SetParameterXML(parameters(u"fdt:id='A' fdt:tag='T 1' frameApplicationTag=''"
                                                  u" protectedByChannelAssignment='0'")
                                           .GetBSTR()),
              S_OK);

    // Goes the way of the frame, through the lock and the handler. The call returns S_OK even for
    // a refusal, so the answer is what tells them apart.
    const auto set = [&](std::u16string_view attributes, const _bstr_t& protocol) {
        EXPECT_EQ(channel->SetChannelParameters(nullptr, protocol.GetBSTR(), parameters(attributes).GetBSTR(),
                                                &accepted),
                  S_OK);
        return accepted == VARIANT_TRUE;
    };
    TakeCalls();
    EXPECT_TRUE(
        set(u"fdt:id='A' fdt:tag='T 2' protectedByChannelAssignment='1' frameApplicationTag='F'", hart));
    // The lock comes before the handler is asked, and saving follows only after its consent.
    EXPECT_THAT(TakeCalls(), ElementsAre("lock", "set", "save", "save"));
    // Properties are stored under the channel's id, here A, so that several channels can share one
    // data set.
    EXPECT_THAT(Dtm::Save(), HasSubstr(Text(u"ChannelProperty::A::frameApplicationTag")));
    channel->GetChannelParameters(nullptr, hart.GetBSTR(), answer.GetAddress());
    EXPECT_THAT(text::ToUtf8(answer.view()),
                HasSubstr("fdt:id=\"A\" fdt:tag=\"T 2\" frameApplicationTag=\"F\" "
                          "protectedByChannelAssignment=\"1\""));
    // The same call worked before the assignment was protected; now the tag T 3 is turned away,
    // and T 2 is still there at the end.
    EXPECT_EQ(channel->SetParameterXML(parameters(u"fdt:id='A' fdt:tag='T 3'").GetBSTR()),
              Hresult(0x80040241));

    // Refused: the frame hears of it, and nothing is stored.
    TakeCalls();
    // The data set is locked by the time the handler says no, so it has to be unlocked where the
    // accepted change was saved.
    agrees = false;
    EXPECT_FALSE(set(u"fdt:id='A' fdt:tag='T 4'", hart));
    EXPECT_THAT(TakeCalls(), ElementsAre("lock", "set", "unlock", "Channel parameters not accepted"));
    // From here on the handler would agree, so the refusals have other grounds: a slash in the
    // tag, a foreign id, an unsupported protocol and a lock not granted. None may get as far as
    // the handler.
    agrees = true;
    EXPECT_FALSE(set(u"fdt:id='A' fdt:tag='a/b'", hart));
    EXPECT_FALSE(set(u"fdt:id='B' fdt:tag='T 4'", hart));
    EXPECT_FALSE(set(u"fdt:id='A' fdt:tag='T 4'", payload));
    grantsLock = false;
    EXPECT_FALSE(set(u"fdt:id='A' fdt:tag='T 4'", hart));
    EXPECT_THAT(TakeCalls(), testing::Not(testing::Contains("set")));
    channel->GetChannelTag(answer.GetAddress());
    EXPECT_EQ(answer.str(), u"T 2");
}

// Works with null handlers, since nothing here is passed on. Before an id is set, the three calls
// share one error code; afterwards the path can be formed.
TEST_F(Channel, KeepsItsFirstId) {
    const auto channel = MakeObject<CChannel>(0, *this, nullptr, nullptr, 0);
    _bstr_t answer;
    EXPECT_EQ(channel->SetParameterXML(nullptr), Hresult(0x80040210));
    EXPECT_EQ(channel->GetParameterXML(answer.GetAddress()), Hresult(0x80040210));
    EXPECT_EQ(channel->GetSupportedProtocolsXML(answer.GetAddress()), Hresult(0x80040210));
    channel->SetChannelId(_bstr_t(u"A").GetBSTR());
    // An empty id counts as another one too, so the first cannot be cleared.
    for (const char16_t* other : {u"B", u""})
        EXPECT_THAT(LoggedBy([&] { channel->SetChannelId(_bstr_t(other).GetBSTR()); }),
                    HasSubstr("Channel ID ignored. Already set!"));
    channel->GetChannelPath(answer.GetAddress());
    EXPECT_EQ(answer.str(), u"DTM-1/A");
    // With the id in place the same method gets further and fails on "text", which is no XML, with
    // a different code.
    EXPECT_EQ(channel->SetParameterXML(payload.GetBSTR()), Hresult(0x8004020E));
}

TEST_F(Channel, AnswersForProtocolsAsItsHandlerSays) {
    const auto channel = Create();
    _bstr_t answer;
    // The handler's document is passed on as it is, the word "Unsupported" gives an empty answer,
    // and an empty string gives the channel's default, even for a protocol that was never added.
    const struct {
        std::u16string_view handler, protocol;
        const char* expected;
    } cases[] = {
        {u"<Own/>", kHart, "<Own/>"},
        {u"Unsupported", kHart, ""},
        {u"", kHart, "fdt:tag=\"CHANNEL_TAG\" fdt:id=\"A\""},
        {u"", u"other", "fdt:tag=\"CHANNEL_TAG\" fdt:id=\"A\""},
    };
    for (const auto& [handler, protocol, expected] : cases) {
        ownParameters = handler;
        channel->GetChannelParameters(nullptr, _bstr_t(protocol).GetBSTR(), answer.GetAddress());
        EXPECT_THAT(text::ToUtf8(answer.view()), HasSubstr(expected));
        // Any text contains the empty string, so the check above proves nothing for the case that
        // expects no answer. This one does.
        EXPECT_EQ(answer.length() == 0, *expected == '\0');
    }
    channel->GetSupportedProtocols(answer.GetAddress());
    EXPECT_EQ(schemas.Refuse(answer.view()), "");
    channel->GetFailSafeData(nullptr, answer.GetAddress());
    EXPECT_TRUE(LoadXml(answer.view()));
    channel->SetFailSafeData(nullptr, &accepted);
    EXPECT_EQ(accepted, VARIANT_FALSE);
}

TEST_F(Channel, TakesDtmsThatNeedItsProtocol) {
    const auto channel = Create();
    const auto category = [](std::u16string_view busCategory, std::u16string_view uses) {
        std::u16string xml = u"<fdt:BusCategory busCategory='" + std::u16string(busCategory) + u"'>";
        if (!uses.empty())
            xml += u"<fdt:CommunicationTypeEntry communicationType='" + std::u16string(uses) + u"'/>";
        return xml + u"</fdt:BusCategory>";
    };
    // One matching category is enough, and HART with no entry counts as needed. With entries, one
    // must say required; supported alone is too little. The fourth case closes the quote within
    // its text to put two entries into one category.
    const std::pair<std::u16string, bool> cases[] = {
        {category(u"other", u"") + category(kHart, u""), true},
        {category(kHart, u"required"), true},
        {category(kHart, u"supported"), false},
        {category(kHart, u"supported'/><fdt:CommunicationTypeEntry communicationType='required"), true},
        {category(u"other", u"required"), false},
    };
    const _bstr_t child(u"child");
    for (const auto& [busCategories, isTaken] : cases) {
        dtms[u"child"] = MakeObject<Child>(busCategories);
        EXPECT_EQ(channel->ValidateAddChild(child.GetBSTR(), &accepted), S_OK);
        EXPECT_EQ(accepted == VARIANT_TRUE, isTaken) << text::ToUtf8(busCategories);
    }
    // The child still in the map was just refused for its protocol. Its removal is accepted all
    // the same, so that match is no condition for leaving.
    channel->ValidateRemoveChild(child.GetBSTR(), &accepted);
    EXPECT_EQ(accepted, VARIANT_TRUE);
    channel->OnAddChild(child.GetBSTR());
    channel->OnRemoveChild(child.GetBSTR());
    EXPECT_THAT(TakeCalls(), ElementsAre("added", "removed"));
    // Validating and both notifications reach the child through a proxy, and each has to give it
    // back.
    EXPECT_EQ(handedOut, 0);
}

TEST_F(Channel, GivesTheDevicesBelowItTheirAddresses) {
    const auto channel = Create();
    _bstr_t answer;
    // The same list is written once with a default namespace and once with a prefix. Devices must
    // be found by namespace, since a search for the plain name would miss devList:Device.
    for (const std::u16string prefix : {u"", u"devList:"}) {
        const std::u16string declaration = prefix.empty() ? u"xmlns" : u"xmlns:devList";
        channel->SetChildrenAddresses(
            _bstr_t(u"<" + prefix + u"FDT " + declaration + u"='x-schema:DTMDeviceListSchema.xml'><" +
                    prefix + u"DeviceList><" + prefix + u"Device/><" + prefix + u"Device/></" + prefix +
                    u"DeviceList></" + prefix + u"FDT>")
                .GetBSTR(),
            answer.GetAddress());
        // Repeated in a row because both devices must have the address, with their prefix kept.
        const std::string device = "<" + text::ToUtf8(prefix) + "Device address=\"7\"/>";
        EXPECT_THAT(text::ToUtf8(answer.view()), HasSubstr(device + device));
    }
    // Text that is no XML empties the answer, which still held the list from the last round.
    channel->SetChildrenAddresses(payload.GetBSTR(), answer.GetAddress());
    EXPECT_EQ(answer.length(), 0u);
    EXPECT_EQ(ErrorOf([] { CDtmDeviceList().GetXML(); }), ErrorCode::NotInitialized);
}

}  // namespace
