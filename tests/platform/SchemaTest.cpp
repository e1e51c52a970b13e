/*
 * Checks XML documents against schemas held in a cache. The fixture writes two schema files to a
 * temporary folder, adds them to the cache under x-schema: names and hands the cache to a
 * document; loading XML then validates it and fills in defaults. Main refers to Types through its
 * t prefix, and a valid FDT needs both. Failures show as a false loadXML with details in
 * parseError, or as a _com_error from the cache.
 */
#include <atomic>
#include <thread>

#include "platform/com/Classes.h"
#include "platform/text/Text.h"
#include "platform/xml/Dom.h"
#include "support/TemporaryFolder.h"

namespace {

// tag takes its default from its AttributeType, while size gets its 5 where Version uses it. major
// is declared inside Version itself.
constexpr const char* kTypes = R"(<?xml version="1.0"?>
<Schema name="Types" xmlns="urn:schemas-microsoft-com:xml-data" xmlns:dt="urn:schemas-microsoft-com:datatypes">
  <AttributeType name="tag" dt:type="string" default="none"/>
  <AttributeType name="state" dt:type="enumeration" dt:values="on off"/>
  <AttributeType name="size" dt:type="ui1"/>
  <ElementType name="Version" content="empty" model="closed">
    <AttributeType name="major" dt:type="ui4" required="yes"/>
    <attribute type="major"/>
    <attribute type="size" default="5"/>
  </ElementType>
</Schema>)";

// After the optional Version, FDT wants one or more choices, each either an A or a B with any
// number of C behind it. So A, B, C, C, A, B fits, and A followed by C does not. Open has no
// closed model and may therefore hold foreign content.
constexpr const char* kMain = R"(<Schema xmlns="urn:schemas-microsoft-com:xml-data"
    xmlns:dt="urn:schemas-microsoft-com:datatypes" xmlns:t="x-schema:Types.xml">
  <description>Anything else is skipped.</description>
  <AttributeType name="schemaVersion" dt:type="number" default="1.2"/>
  <AttributeType name="when" dt:type="dateTime"/>
  <ElementType name="FDT" content="eltOnly" model="closed" order="seq">
    <attribute type="schemaVersion"/>
    <attribute type="t:tag"/>
    <attribute type="t:state" required="yes"/>
    <element type="t:Version" minOccurs="0"/>
    <group order="one" minOccurs="1" maxOccurs="*">
      <element type="A"/>
      <group order="seq"><element type="B"/><element type="C" minOccurs="0" maxOccurs="*"/></group>
    </group>
    <element type="Open" minOccurs="0"/>
  </ElementType>
  <ElementType name="A" content="textOnly" model="closed"><attribute type="when"/></ElementType>
  <ElementType name="B" content="empty" model="closed"/>
  <ElementType name="C" content="mixed" model="closed"><element type="A"/><element type="B"/></ElementType>
  <ElementType name="Open" content="eltOnly">
    <element type="A" minOccurs="0"/><element type="B" minOccurs="0"/>
  </ElementType>
</Schema>)";

class Schemas : public testing::Test {
  protected:
    Schemas() {
        cache_->add(u"x-schema:Types.xml", folder_.Write(u"Types.xml", kTypes));
        cache_->add(u"x-schema:Main.xml", folder_.Write(u"Main.xml", kMain));
        document_->putSchemas(cache_);
    }
    bool LoadMain(std::u16string_view attributes, std::u16string_view content) {
        return document_->loadXML(u"<FDT xmlns='x-schema:Main.xml' xmlns:t='x-schema:Types.xml' " +
                                  std::u16string(attributes) + u">\n" + std::u16string(content) + u"</FDT>");
    }

    // Declared first, so the folder goes last, after the document and the cache.
    const TemporaryFolder folder_;
    const IXMLDOMSchemaCollectionPtr cache_ = CreateInstance<IXMLDOMSchemaCollection>(CLSID_XMLSchemaCache30);
    const IXMLDOMDocument2Ptr document_ = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
};

using SchemaCache = Schemas;

TEST_F(SchemaCache, KnowsItsNamespacesAndRefusesOtherFiles) {
    EXPECT_EQ(cache_->length(), 2);
    EXPECT_TRUE(cache_->get(u"x-schema:Main.xml"));
    EXPECT_FALSE(cache_->get(u"x-schema:main.xml"));
    EXPECT_EQ(cache_->namespaceURI(0), u"x-schema:Main.xml");
    EXPECT_THROW(cache_->namespaceURI(2), _com_error);
    // Forty nested groups, each repeatable without limit, are well-formed but must still be
    // refused.
    std::string endless = "<Schema xmlns='urn:schemas-microsoft-com:xml-data'><ElementType name='a'>";
    for (int i = 0; i < 40; ++i)
        endless += "<group maxOccurs='*'>";
    endless += "<element type='a'/>";
    for (int i = 0; i < 40; ++i)
        endless += "</group>";
    endless += "</ElementType></Schema>";
    for (const std::u16string& unusable :
         {folder_.Write(u"a.xml", "<a/>"), folder_.Write(u"b.xml", "<Schema>"),
          folder_.Write(u"c.xml", endless), std::u16string(u"C:\\no")})
        EXPECT_THROW(cache_->add(u"x-schema:Other.xml", unusable), _com_error);
    EXPECT_EQ(cache_->length(), 2);
}

TEST_F(Schemas, FillInDefaultAttributes) {
    ASSERT_TRUE(LoadMain(u"t:state='on'", u"<t:Version major='1'/><A/>"))
        << text::ToUtf8(document_->parseError().reason);
    const auto root = document_->documentElement();
    EXPECT_EQ(root->getAttribute(u"schemaVersion"), _variant_t(u"1.2"));
    EXPECT_EQ(root->getAttribute(u"t:tag"), _variant_t(u"none"));
    // The filled-in attribute belongs to the schema that declares it, not to Main, which only
    // refers to it.
    EXPECT_EQ(root->attributes()->getNamedItem(u"t:tag")->namespaceURI(), u"x-schema:Types.xml");
    // The line break before the content makes no text node here, so Version is the first child.
    EXPECT_EQ(root->firstChild().As<IXMLDOMElement>()->getAttribute(u"size"), _variant_t(u"5"));

    ASSERT_TRUE(LoadMain(u"t:state='on' t:tag='mine'", u"<A/>"));
    EXPECT_EQ(document_->documentElement()->getAttribute(u"t:tag"), _variant_t(u"mine"));
}

TEST_F(Schemas, ADefaultAttributeKeepsItsNamespaceWhereItsPrefixMeansAnother) {
    ASSERT_TRUE(
        document_->loadXML(u"<FDT xmlns='x-schema:Main.xml' xmlns:t='urn:other'"
                           u" xmlns:types='x-schema:Types.xml' types:state='on'><A/></FDT>"));
    const std::u16string written = document_->xml();
    // Validation is off for the second load, as it would fill in tag again and hide its loss from
    // the written text.
    document_->putValidateOnParse(false);
    ASSERT_TRUE(document_->loadXML(written)) << text::ToUtf8(written);
    // t is taken by urn:other, so the written text needs another prefix; the query finds the
    // attribute by its namespace whatever that prefix is.
    document_->setProperty(u"SelectionNamespaces", u"xmlns:s='x-schema:Types.xml'");
    const IXMLDOMNodePtr tag = document_->selectSingleNode(u"/FDT/@s:tag");
    ASSERT_TRUE(tag) << text::ToUtf8(written);
    EXPECT_EQ(tag->text(), u"none");
}

TEST_F(Schemas, CheckWhatADocumentHolds) {
    struct Case {
        const char16_t* attributes;
        const char16_t* content;
        int linepos;  // of the element at fault; 0: the document is valid
    };
    constexpr const char16_t* kOn = u"t:state='on'";
    // In the last case A, the start of Open, and B take 4 + 6 + 4 = 14 characters before the
    // second A, hence 15. Missing or stray content is charged to the element that holds it, so an
    // empty FDT gives -1. The limit of ui1 shows in size 255 against 256, and an empty
    // schemaVersion passes where 'new' does not.
    constexpr Case kCases[] = {
        {kOn, u"<A>text</A>", 0},
        {kOn, u"<A when='today'/><B/><C/><C/><A/><B/><Open/>", 0},
        {kOn, u"<B/><C>text <B/> and <A/><B/></C>", 0},
        {kOn, u"<A/><Open><A/><B/></Open>", 0},
        {kOn, u"<A/><Open x='1'><y xmlns='urn:y'/><A/><y xmlns='urn:y'/><B/></Open>", 0},
        {u"t:state='on' schemaVersion='' xml:lang='en'", u"<A/>", 0},
        {kOn, u"<t:Version t:major='1' size='255'/><A/>", 0},

        {u"t:state='maybe'", u"<A/>", -1},
        {u"", u"<A/>", -1},
        {u"state='on'", u"<A/>", -1},
        {u"t:state='on' schemaVersion='new'", u"<A/>", -1},
        {u"t:state='on' other='1'", u"<A/>", -1},
        {kOn, u"", -1},
        {kOn, u"<A/>text", -1},
        {kOn, u"<A/><C/>", 5},
        {kOn, u"<A/><t:Version major='1'/>", 5},
        {kOn, u"<A/><Open/><Open/>", 12},
        {kOn, u"<A/><x/>", 5},
        {kOn, u"<t:Version/><A/>", 1},
        {kOn, u"<t:Version major='-1'/><A/>", 1},
        {kOn, u"<t:Version major='1' size='256'/><A/>", 1},
        {kOn, u"<A/><B>x</B>", 5},
        {kOn, u"<A/><Open><B/><A/></Open>", 15},
    };
    for (const Case& example : kCases) {
        const bool valid = LoadMain(example.attributes, example.content);
        const XMLParseError error = document_->parseError();
        SCOPED_TRACE(text::ToUtf8(example.attributes) + " " + text::ToUtf8(example.content) + ": " +
                     text::ToUtf8(error.reason));
        EXPECT_EQ(valid, example.linepos == 0);
        if (valid) continue;
        EXPECT_FALSE(document_->documentElement());
        EXPECT_EQ(error.line, example.linepos < 0 ? 1 : 2);
        EXPECT_EQ(error.linepos, std::abs(example.linepos));
        EXPECT_FALSE(error.reason.empty());
        EXPECT_FALSE(error.srcText.empty());
    }
}

TEST_F(Schemas, LeaveOtherDocumentsAlone) {
    EXPECT_TRUE(document_->loadXML(u"<ObserveUIParams/>"));
    // The root's namespace has no schema here, so the FDT inside goes unchecked, though it lacks
    // t:state and content.
    EXPECT_TRUE(document_->loadXML(u"<x xmlns='x-schema:Unknown.xml'><FDT xmlns='x-schema:Main.xml'/></x>"));
    EXPECT_FALSE(document_->loadXML(u"<x xmlns='x-schema:Main.xml'/>"));
    document_->putValidateOnParse(false);
    EXPECT_TRUE(document_->loadXML(u"<x xmlns='x-schema:Main.xml'/>"));
    EXPECT_TRUE(document_->namespaces()->get(u"x-schema:Main.xml"));
}

using SchemasThreads = Schemas;

TEST_F(SchemasThreads, CanBeAddedWhileDocumentsAreChecked) {
    const std::u16string path = folder_.Write(u"More.xml", kTypes);
    std::atomic<bool> done = false;
    std::thread adding([&] {
        // Even rounds replace Types, which the documents use, and odd ones set More. Both come
        // from the same text, so each load must succeed whichever copy it meets.
        for (int i = 0; i < 50; ++i)
            cache_->add(i % 2 ? u"x-schema:More.xml" : u"x-schema:Types.xml", path);
        done = true;
    });
    while (!done)
        EXPECT_TRUE(LoadMain(u"t:state='on'", u"<t:Version major='1'/><A/>"));
    adding.join();
}

}  // namespace
