/*
 * Compares the HART documents as text with what a channel expects and feeds hand-written answers
 * to the reader. Requests go from the builder through Inside, which strips the common frame;
 * answers go through the extractor, whose failures are compared by error number and text. Beside
 * these stand the rules for matching an answer to a waiter and for parsing and comparing schema
 * versions. The last test sends real connects along a HartRoad, where the caller's version, a
 * schema in the shared XML loader and the channel's version play together.
 */
#include "fdt/HART/HartDocuments.h"

#include "fdt/HART/RequestItem.h"
#include "fdt/OnlineDtm.h"
#include "foundation/XMLLoader.h"
#include "support/ErrorOf.h"
#include "support/GlobalLog.h"

namespace {

// Request documents without what all of them share.
std::string Inside(std::u16string_view request) {
    const std::string xml = text::ToUtf8(request);
    const std::string root =
        "<FDT xmlns=\"x-schema:FDTHARTCommunicationSchema.xml\" "
        "xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\">";
    const size_t start = xml.find(root);
    const size_t end = xml.rfind("</FDT>");
    // A document without the declaration, exactly this root or the closing tag comes back whole,
    // so the comparison fails and prints it.
    if (!xml.starts_with("<?xml version=\"1.0\"?>") || start == xml.npos || end == xml.npos) return xml;
    return xml.substr(start + root.size(), end - start - root.size());
}

TEST(HartDocuments, RequestsCarryWhatTheChannelNeeds) {
    CHartXMLBuilder builder;
    const std::string plain =
        "<ConnectRequest fdt:tag=\"V&amp;1\"><ShortAddress shortAddress=\"0\"/></ConnectRequest>";
    EXPECT_EQ(Inside(builder.CreateConnectRequest(u"V&1", 0, u"system")), plain);
    builder.SetVersion({1, 2, 1, 0});
    EXPECT_EQ(Inside(builder.CreateConnectRequest(u"V&1", 0, u"")), plain);
    EXPECT_EQ(Inside(builder.CreateConnectRequest(u"V", 15, u"system")),
              "<ConnectRequest fdt:tag=\"V\" fdt:systemTag=\"system\"><ShortAddress shortAddress=\"15\"/>"
              "</ConnectRequest>");

    EXPECT_EQ(Inside(builder.CreateDisconnectRequest(u"r")),
              "<DisconnectRequest communicationReference=\"r\"/>");
    // An empty reference is written as an empty attribute, unlike an empty system tag. Empty data,
    // below, leaves out the CommunicationData element.
    EXPECT_EQ(Inside(builder.CreateAbort(u"")), "<Abort communicationReference=\"\"/>");
    EXPECT_EQ(Inside(builder.CreateDataExchangeRequest(255, u"r", u"")),
              "<DataExchangeRequest commandNumber=\"255\" communicationReference=\"r\"/>");
    EXPECT_EQ(Inside(builder.CreateDataExchangeRequest(0, u"r", u"00FF")),
              "<DataExchangeRequest commandNumber=\"0\" communicationReference=\"r\">"
              "<fdt:CommunicationData byteArray=\"00FF\"/></DataExchangeRequest>");
}

TEST(HartDocuments, AnswersAreReadHoweverTheirNamespaceIsWritten) {
    const struct {
        const char16_t* status;
        std::string result;  // device status, response code or bus error, its value; or what is raised
    } cases[] = {
        {u"<Status deviceStatus='64'><CommandResponse value='32'/></Status>", "64 response 32"},
        {u"<Status deviceStatus='0'><CommunicationStatus value='255'/></Status>", "0 bus 255"},
        {u"<Status deviceStatus='0'/>", "545 //Status/CommandResponse"},
        {u"<Status><CommandResponse value='0'/></Status>", "545 //Status/@deviceStatus"},
        {u"<Status deviceStatus='256'><CommandResponse value='0'/></Status>", "Type mismatch"},
    };
    // The elements stand in a default namespace here and behind a prefix further down; the same
    // queries must find both.
    for (const auto& c : cases) {
        CHartXMLExtractor answer;
        answer.LoadXML(std::u16string(u"<FDT xmlns='x-schema:FDTHARTCommunicationSchema.xml'>"
                                      u"<DataExchangeResponse commandNumber='7'>") +
                       c.status + u"</DataExchangeResponse></FDT>");
        EXPECT_EQ(answer.GetCommandNumber(), 7);
        // The answer has no data element, which reads as empty text and is no error.
        EXPECT_EQ(answer.GetByteArray(), u"");
        std::string result;
        const std::string error = Raised([&] {
            const CDataExchangeStatus status = answer.GetStatus();
            result = std::to_string(status.deviceStatus) +
                     (status.isCommandResponse ? " response " : " bus ") + std::to_string(status.code);
        });
        // The result is assigned after GetStatus has returned, so one of the two strings is empty:
        // "64 response 32" for the first case, the bare error for a status of 256, which is one
        // more than a byte holds.
        EXPECT_EQ(result + error, c.result);
    }

    CHartXMLExtractor prefixed;
    prefixed.LoadXML(
        u"<h:FDT xmlns:h='x-schema:FDTHARTCommunicationSchema.xml'><h:Status deviceStatus='64'>"
        u"<h:CommunicationStatus value='130'/></h:Status></h:FDT>");
    EXPECT_EQ(prefixed.GetStatus().code, 130);
    EXPECT_FALSE(prefixed.GetStatus().isCommandResponse);

    CHartXMLExtractor none;
    // Three failures are told apart: 528 when no document was loaded, 545 with the path when a
    // node is missing, 526 when the text is not well-formed.
    EXPECT_EQ(Raised([&] { none.GetByteArray(); }), "528 ");
    none.LoadXML(u"<FDT/>");
    EXPECT_EQ(Raised([&] { none.GetCommandNumber(); }), "545 //@commandNumber");
    EXPECT_EQ(Raised([&] { none.LoadXML(u"<FDT>"); }).substr(0, 4), "526 ");
}

TEST(HartDocuments, CommunicationErrorsAreWrittenAndRecognised) {
    const std::u16string error =
        BuildCommunicationErrorXml(CommunicationError::Timeout, u"V-101", u"", u"no <answer>", u"");
    // Markup in the descriptor is escaped, and the empty third argument leaves nothing between tag
    // and descriptor.
    EXPECT_THAT(text::ToUtf8(error), testing::HasSubstr(" communicationError=\"timeout\" tag=\"V-101\" "
                                                        "descriptor=\"no &lt;answer&gt;\""));
    EXPECT_TRUE(ContainsCommunicationError(error));
    EXPECT_TRUE(ContainsCommunicationError(BuildCommunicationErrorXml(
        CommunicationError::None, u"", u"1", u"", u"x-schema:FDTHARTCommunicationSchema.xml")));
    // The element name alone does not count; this one has neither namespace nor attributes.
    EXPECT_FALSE(ContainsCommunicationError(u"<FDT><CommunicationError/></FDT>"));
}

TEST(HartDocuments, AWaiterIsAnsweredByItsInvokeIdOrByTheKind) {
    using Kind = RequestItem::Kind;
    const RequestItem answer(Kind::Transaction, u"a", u"", false);
    // An empty request matches this answer. An invoke id is compared with regard to case, and
    // without one the kind decides.
    EXPECT_TRUE(answer.Matches({}));
    EXPECT_TRUE(answer.Matches({Kind::Unspecified, u"a", u"", false}));
    EXPECT_FALSE(answer.Matches({Kind::Unspecified, u"A", u"", false}));
    EXPECT_TRUE(answer.Matches({Kind::Transaction, u"", u"", false}));
    EXPECT_FALSE(answer.Matches({Kind::Connect, u"", u"", false}));
}

TEST(SchemaVersion, IsReadDigitByDigitAndCompared) {
    // Behind the dot each digit fills a field of its own: "2.105" gives 2.1.0.5. The fives show
    // what parsing leaves alone: "1.2" keeps the last two, "1.2a" sets the third to 0, and "3" and
    // "x.1" change nothing.
    const struct {
        const char16_t* text;
        SchemaVersion before, after;
    } cases[] = {
        {u"1.21", {}, {1, 2, 1, 0}},          {u"1.2", {5, 5, 5, 5}, {1, 2, 5, 5}},
        {u"2.105", {}, {2, 1, 0, 5}},         {u"1.2a", {5, 5, 5, 5}, {1, 2, 0, 5}},
        {u"1.0.2", {}, {1, 2, 0, 0}},         {u"3", {5, 5, 5, 5}, {5, 5, 5, 5}},
        {u"x.1", {5, 5, 5, 5}, {5, 5, 5, 5}},
    };
    for (const auto& c : cases) {
        SchemaVersion version = c.before;
        version.Parse(c.text);
        EXPECT_EQ(version.Compare(c.after), 0) << text::ToUtf8(c.text);
    }
    EXPECT_THAT(LoggedBy([] { SchemaVersion().Parse(u""); }), testing::HasSubstr("SchemaVersion::Parse"));

    EXPECT_EQ(SchemaVersion(1, 2, 0, 9).Compare({1, 2, 1, 0}), -1);
    // The difference of these two does not fit into 32 signed bits, so a comparison by subtraction
    // would give the wrong sign.
    EXPECT_EQ(SchemaVersion(0x7FFFFFFF, 0, 0, 0).Compare({-0x7FFFFFFF, 0, 0, 0}), 1);
}

// The schema knows 1.2.1 and offers the system tag; an older parent channel takes it away again.
TEST(HartAccess, RequestsAreBuiltForTheOldestVersionOnTheWay) {
    const TemporaryFolder folder;
    files::TextFile schema;
    schema.Open(folder.In(u"FDTHARTCommunicationSchema.xml"), true);
    schema.Write(
        u"<Schema xmlns='urn:schemas-microsoft-com:xml-data' xmlns:dt='urn:schemas-microsoft-com:datatypes'>"
        u"<AttributeType name='schemaVersion' dt:type='string' default='1.21'/>"
        u"<ElementType name='FDT' model='open'><attribute type='schemaVersion'/></ElementType></Schema>");
    schema.Close();
    // The loader is shared by the whole process, so the schemas must be released at the end or
    // later tests would see them.
    GetXMLLoader()->AddSchemas(folder.Path(), {u"FDTHARTCommunicationSchema.xml"});

    HartRoad road;
    const auto channel = road.dtm.UseScript();
    const auto connect = [&](const SchemaVersion& version) {
        road.hart.Connect(u"V", 1, u"system", version);
        // Copied before Disconnect, after which the last request may be another one.
        const std::u16string request = channel->requests.back().document;
        road.hart.Disconnect();
        return request.find(u"systemTag") != request.npos;
    };
    EXPECT_FALSE(connect({1, 2, 0, 0}));
    EXPECT_TRUE(connect({1, 3, 0, 0}));
    channel->version = u"major='1' minor='2' release='0' build='0'";
    // A version passed by the caller still brings the tag although the channel now reports
    // 1.2.0.0. The Connect without arguments below sends none.
    EXPECT_TRUE(connect({1, 2, 1, 0}));
    road.hart.Connect();
    EXPECT_EQ(channel->requests.back().document.find(u"systemTag"), std::u16string::npos);
    GetXMLLoader()->ReleaseSchemaCache();
}

}  // namespace
