/*
 * Checks the document that carries a DTM's parameters. The fixture is itself the DTM: Initialize
 * receives it, and GetParameters then asks it for tag, version, channels, bus information and
 * states and writes them around the device type. Fake channels and a fake collection supply the
 * channel data. The last test passes no DTM, so the document holds just what was loaded or set.
 */
#include "fdt/documents/DTMParameterDocument.h"

#include "fdt/TestDtm.h"
#include "foundation/LanguageSupport.h"
#include "support/FrameSchemas.h"

namespace {

using testing::HasSubstr;
using testing::Not;

struct Channel final : ComObject<IFdtChannel, IChannelConfiguration> {
    Channel(std::u16string_view channelPath, int32_t creationFlags, std::u16string_view protocolIds)
        : path(channelPath), flags(creationFlags), protocols(protocolIds) {}

    HRESULT QueryInterface(const GUID& id, void** object) override {
        // A negative flag value hides the configuration interface, so the channel looks like one
        // that implements IFdtChannel alone. Other interfaces are still answered by the base
        // class.
        return id == IChannelConfiguration::iid && flags < 0 ? E_NOINTERFACE
                                                             : ComObject::QueryInterface(id, object);
    }
    HRESULT GetChannelPath(BSTR* result) override {
        *result = _bstr_t(path).Detach();
        return S_OK;
    }
    HRESULT GetCreationFlags(int32_t* result) override {
        *result = flags;
        return S_OK;
    }
    HRESULT GetSupportedProtocolsXML(BSTR* result) override {
        *result = _bstr_t(protocols).Detach();
        // A channel without protocols reports failure, not an empty document.
        return protocols.empty() ? E_FAIL : S_OK;
    }

    // The interfaces demand these methods, but the tests give them no answer. If the document
    // starts to depend on one of them, it gets E_NOTIMPL here.
    HRESULT GetChannelParameters(BSTR, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelParameters(BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SetParameterXML(BSTR) override { return E_NOTIMPL; }
    HRESULT GetParameterXML(BSTR*) override { return E_NOTIMPL; }
    HRESULT IsChannelProtected(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetChannelId(BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelId(BSTR) override { return E_NOTIMPL; }
    HRESULT GetChannelTag(BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelTag(BSTR) override { return E_NOTIMPL; }
    HRESULT AddSupportedProtocol(BSTR, BSTR) override { return E_NOTIMPL; }

    const std::u16string path;
    const int32_t flags;  // below 0: the channel doesn't tell
    const std::u16string protocols;
};

struct Channels final : ComObject<IChannelCollection> {
    HRESULT Count(int32_t* result) override {
        *result = static_cast<int32_t>(list.size());
        return S_OK;
    }
    HRESULT Item(const _variant_t& index, IFdtChannel** result) override {
        // Items count from 1, so "1" gives list[0], and an index beyond the count makes at()
        // throw. The local pointer takes its own reference, which Detach hands to the caller while
        // the list keeps the channel.
        com_ptr<IFdtChannel> channel = list.at(std::stoul(text::ToUtf8(index.ToText())) - 1);
        *result = channel.Detach();
        return S_OK;
    }
    std::vector<com_ptr<IFdtChannel>> list;
};

// Each TEST_F class derives from this fixture, so its body can pass "this" as the DTM in spite of
// the protected inheritance.
class DTMParameterDocument : public testing::Test, protected Dtm {
  protected:
    com_ptr<IChannelCollection> GetChannelCollection() override { return channels; }
    // The ampersand shows whether the tag is escaped: the XML must read "V &amp; 1".
    std::u16string GetDeviceTag() const override { return u"V & 1"; }
    FdtVersion GetFdtVersion() const override { return version; }
    // The document calls this to have the bus information filled in, so an address set on the
    // fixture beforehand ends up in the BusInformation element.
    void FillParameterDocument(CDTMParameterDocumentImpl& filled) override {
        filled.SetBusInformation(address);
    }

    std::string GetParameters() { return text::ToUtf8(document.GetParameters()); }

    com_ptr<Channels> channels = MakeObject<Channels>();
    // Read anew on each GetFdtVersion call, so a test can change the version while the document
    // stays initialized.
    FdtVersion version = FdtVersion::Fdt_1_2;
    CDTMParameterDocumentImpl document;
};

TEST_F(DTMParameterDocument, TellsHowTheDeviceIsSet) {
    document.Initialize(this, u"");
    EXPECT_EQ(ErrorOf([&] { document.GetParameters(); }), ErrorCode::NotInitialized) << "no device type yet";
    deviceType.ReadFromXML(kValve);
    address.SetSlaveAddress(5);
    SetDataSetState(DataSetState::InvalidModified);
    // Set while the version is still 1.2, where the attribute must not be written: the expected
    // text ends its root attributes with dataSetState. It appears once the version is 1.2.1.
    SetIsModifiedInDevice(true);
    const std::string expected =
        "<fdt:DtmDeviceType xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\"><fdt:VersionInformation "
        "name=\"Valve\"/></fdt:DtmDeviceType>"
        "<DtmDevice fdt:tag=\"V &amp; 1\"><BusInformation "
        "xmlns=\"x-schema:DTMParameterSchema.xml\"><SlaveAddress slaveAddress=\"5\"/></BusInformation>"
        "</DtmDevice></FDT>";
    // The second round must give the same text, so the elements written by the first are replaced
    // and not added again.
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(GetParameters(),
                    testing::EndsWith(
                        " fdt:storageState=\"transient\" fdt:dataSetState=\"invalidModified\">" + expected));
    EXPECT_EQ(FrameSchemas("1.2").Refuse(document.GetXML()), "");

    // Saving moves storageState from transient to persistent but leaves dataSetState at
    // invalidModified.
    Dtm::Save();
    version = FdtVersion::Fdt_1_2_1;
    EXPECT_THAT(GetParameters(),
                testing::EndsWith(" fdt:storageState=\"persistent\" fdt:dataSetState=\"invalidModified\" "
                                  "fdt:modifiedInDevice=\"1\">" +
                                  expected));
    EXPECT_EQ(FrameSchemas("1.2.1").Refuse(document.GetXML()), "");
}

TEST_F(DTMParameterDocument, ListsTheChannelsThatTheTopologyLacks) {
    const FrameSchemas frame("1.2.1");
    deviceType.ReadFromXML(kValve);
    const auto protocols = [](std::u16string_view busCategory) {
        return u"<FDT xmlns='x-schema:DTMProtocolsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
               u"<fdt:BusCategories>" +
               std::u16string(busCategory) + u"</fdt:BusCategories></FDT>";
    };
    // Only the part after the last slash becomes the idref, so the first channel is listed as
    // "it's". Its flags 7 are 1 + 2 + 4, which gives three channel modes. The second channel hides
    // its configuration and therefore gets a bare reference without ChannelInformation.
    channels->list = {
        MakeObject<Channel>(u"DTM-1/a/it's", 7, protocols(u"<fdt:BusCategory busCategory='hart'/>")),
        MakeObject<Channel>(u"plain", -1, u"")};
    document.Initialize(this, u"");
    const std::string plain = "<fdt:ChannelReference idref=\"plain\"/></fdt:ChannelReferences>";
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(
            GetParameters(),
            HasSubstr(
                "<DtmDevice fdt:tag=\"V &amp; 1\"><fdt:ChannelReferences><fdt:ChannelReference "
                "idref=\"it's\">"
                "<fdt:ChannelInformation><fdt:BusCategories><fdt:BusCategory busCategory=\"hart\"/>"
                "</fdt:BusCategories><fdt:ChannelModes><fdt:ChannelMode channelMode=\"communication\"/>"
                "<fdt:ChannelMode channelMode=\"moduleSlot\"/><fdt:ChannelMode channelMode=\"processValue\"/>"
                "</fdt:ChannelModes></fdt:ChannelInformation></fdt:ChannelReference>" +
                plain + "<BusInformation"));
    EXPECT_EQ(frame.Refuse(document.GetXML()), "");

    // This topology already holds "it's", so only "plain" is left to list. The apostrophe in the
    // id must not upset the comparison with the topology.
    document.Initialize(
        this,
        u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'"
        u" fdt:storageState='persistent' fdt:dataSetState='default'><DtmDevice fdt:tag=''>"
        u"<InternalTopology><fdt:ChannelReference idref=\"it's\"/></InternalTopology></DtmDevice></FDT>");
    EXPECT_THAT(GetParameters(), HasSubstr("<fdt:ChannelReferences>" + plain));
    EXPECT_EQ(frame.Refuse(document.GetXML()), "");
    // Now the one remaining channel is in the topology. The whole ChannelReferences element has to
    // go, including the one left by the call before.
    channels->list.pop_back();
    EXPECT_THAT(GetParameters(), Not(HasSubstr("ChannelReferences")));

    document.Initialize(this, u"");
    // Flags of 0 still offer the configuration, so the protocol text is read. As it isn't XML,
    // GetParameters fails and doesn't skip the channel.
    channels->list = {MakeObject<Channel>(u"1", 0, u"no document")};
    EXPECT_EQ(ErrorOf([&] { document.GetParameters(); }), ErrorCode::InvalidXml);
}

TEST(DTMParameterDocumentOfAnother, IsReadAndChangedAsItStands) {
    CDTMParameterDocumentImpl document;
    // Before Initialize the text is simply empty, but asking for a value in it is an error.
    EXPECT_EQ(document.GetXML(), u"");
    EXPECT_EQ(ErrorOf([&] { document.GetTag(); }), ErrorCode::InvalidArgument);

    GetLanguageSupport()->AddText(u"TAG_TEXT", u"V-2");
    // The tag is a placeholder as well, and reading it must give the registered text. The elements
    // are found by their namespaces, here bound to p and d.
    document.Initialize(
        nullptr,
        u"<p:FDT xmlns:p='x-schema:DTMParameterSchema.xml' xmlns:d='x-schema:FDTDataTypesSchema.xml'>"
        u"<p:DtmDevice d:tag='{TAG_TEXT}'><p:BusInformation><p:SlaveAddress slaveAddress='7'/>"
        u"</p:BusInformation></p:DtmDevice></p:FDT>");
    EXPECT_EQ(document.GetTag(), u"V-2") << "whatever prefixes it uses";
    CSlaveAddressInfo address;
    document.ReadBusInformation(address);
    EXPECT_EQ(address.GetSlaveAddress(), 7);

    // Empty text starts a blank document with defaults, discarding the one loaded before.
    document.Initialize(nullptr, u"");
    EXPECT_EQ(document.GetDataSetState(), DataSetState::Default);
    EXPECT_FALSE(document.GetModifiedInDevice());
    EXPECT_FALSE(document.HasExportedVariables());
    document.SetTag(u"V-3");
    document.SetDataSetState(DataSetState::ValidModified);
    document.SetModifiedInDevice(true);
    // With no DTM to ask, GetParameters adds nothing to what GetXML returns. Loading that text
    // again must bring back the three values just set.
    const std::u16string changed = document.GetParameters();
    EXPECT_EQ(changed, document.GetXML());
    document.Initialize(nullptr, changed);
    EXPECT_EQ(document.GetTag(), u"V-3");
    EXPECT_EQ(document.GetDataSetState(), DataSetState::ValidModified);
    EXPECT_TRUE(document.GetModifiedInDevice());
}

}  // namespace
