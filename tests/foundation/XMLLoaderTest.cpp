/*
 * Checks the XML helpers, from loading and validating documents to building, changing, comparing
 * and translating them. Documents are given as text, or as files in temporary folders where
 * schemas are collected, and results are compared as values or as serialized XML. Failures are
 * compared by the text of the exception, which in many cases starts with a number. Schemas live in
 * a cache inside the loader, and documents loaded with checking on are held against it. The
 * language texts and the registered document class are shared by the whole process, so cases that
 * change them also restore them.
 */
#include "foundation/XMLLoader.h"

#include <thread>

#include "foundation/LanguageSupport.h"
#include "foundation/Translator.h"
#include "foundation/XMLComparer.h"
#include "foundation/XMLLoaderImpl.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"
#include "foundation/XmlNodeValueEnumerator.h"
#include "platform/com/Classes.h"
#include "support/ErrorOf.h"
#include "support/GlobalLog.h"
#include "support/TemporaryFolder.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// The default value shows whether the schema was applied: a Valve without the attribute reads
// "off" only if it was. Any value but on and off breaks the schema.
constexpr std::u16string_view kSchema =
    u"<Schema xmlns='urn:schemas-microsoft-com:xml-data' xmlns:dt='urn:schemas-microsoft-com:datatypes'>"
    u"<AttributeType name='state' dt:type='enumeration' dt:values='on off' default='off'/>"
    u"<ElementType name='Valve' content='empty' model='closed'><attribute "
    u"type='state'/></ElementType></Schema>";

TEST(XMLLoader, SaysWhereADocumentIsMalformed) {
    CXMLLoaderImpl loader;
    const std::string error =
        Raised([&] { loader.LoadFromString(u"<a>\n<b></a>", false, GetNullNamespaceManager()); });
    EXPECT_THAT(error, StartsWith("526 Error #: "));
    EXPECT_THAT(error, HasSubstr("\n Line #: 2\n LinePos #: "));
    // The loader keeps the same text as the exception, without the leading number.
    EXPECT_EQ("526 " + text::ToUtf8(loader.GetLastErrorText()), error);
    EXPECT_THAT(Raised([&] { loader.LoadFromFile(u"C:\\no\\such.xml", false, GetNullNamespaceManager()); }),
                StartsWith("526 Error #: "));

    // Each text is malformed and contains the word secret. The message may say where the trouble
    // is but must not quote the document.
    for (const std::u16string_view damaged :
         {u"<a value='secret'", u"<a>secret</b>", u"<a>secret & more</a>"})
        EXPECT_THAT(Raised([&] { loader.LoadFromString(damaged, false, GetNullNamespaceManager()); }),
                    AllOf(HasSubstr("LinePos #: "), Not(HasSubstr("secret"))));

    EXPECT_FALSE(loader.IsValid(u"Test", u"abc", false));
    EXPECT_THAT(Raised([&] { loader.Validate(u"Test", u"abc", false); }),
                StartsWith("526 XML validation at -->Test<-- failed!\nError #: "));
    // Letting go of the schemas also forgets the last error.
    loader.ReleaseSchemaCache();
    EXPECT_EQ(loader.GetLastErrorText(), u"");
}

TEST(XMLLoader, SaysThatDocumentsCantBeMade) {
    // Made while the class is still registered, to serve as the pattern for the factory below.
    const auto document = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
    RegisterClass(CLSID_DOMDocument30, nullptr);
    EXPECT_EQ(Raised([] { LoadXml(u"<a/>"); }), "534 CLSID_DOMDocument30");
    // Each request gets its own copy of the empty document, so documents made later don't share
    // contents. This registration stays in place for the cases that follow.
    RegisterClass(CLSID_DOMDocument30, [document](const GUID& iid, void** object) {
        return document->cloneNode(false)->QueryInterface(iid, object);
    });
    EXPECT_TRUE(LoadXml(u"<a/>"));
}

TEST(XMLLoader, ChecksAgainstTheSchemasOfAFolder) {
    const TemporaryFolder folder;
    folder.Write(u"Valve.xml", kSchema);
    folder.Write(u"deeper\\Valve.xml", u"not looked at: the first of a name wins");
    folder.Write(u"deeper\\Pump.XML", kSchema);
    // Can't be parsed. It is named in the log and doesn't keep the other schemas from being added.
    folder.Write(u"damaged.xml", u"<Schema");
    folder.Write(u".hidden.xml", kSchema);
    folder.Write(u"notes.txt", u"");

    CXMLLoaderImpl loader;
    EXPECT_FALSE(loader.AddSchemaFolder(folder.In(u"missing"), true));
    const std::string log = LoggedBy([&] { EXPECT_TRUE(loader.AddSchemaFolder(folder.In(u""), true)); });
    EXPECT_THAT(log, HasSubstr("damaged.xml"));
    // Nothing new is found the second time, and that is reported as false.
    EXPECT_FALSE(loader.AddSchemaFolder(folder.In(u""), true));
    // Valve.xml and Pump.XML, so the extension may be in capitals. The hidden file, the text file
    // and the second Valve.xml don't count.
    EXPECT_EQ(loader.GetSchemaCache()->length(), 2);

    // Linked folders are read, also where links lead back.
    const TemporaryFolder linked;
    linked.Write(u"Pipe.xml", kSchema);
    // All three lead back to the folder they are in, so following links without remembering where
    // one has been would never end.
    for (const char16_t* link : {u"one", u"two", u"deeper\\three"})
        std::filesystem::create_directory_symlink(files::ToNative(folder.Path()),
                                                  files::ToNative(folder.In(link)));
    std::filesystem::create_directory_symlink(files::ToNative(linked.Path()),
                                              files::ToNative(folder.In(u"linked")));
    EXPECT_TRUE(loader.AddSchemaFolder(folder.Path(), true));
    // The linked folder adds Pipe.xml to the two from before.
    EXPECT_EQ(loader.GetSchemaCache()->length(), 3);

    const auto load = [&](std::u16string_view xml) {
        return loader.LoadFromString(xml, true, GetNullNamespaceManager());
    };
    const IXMLDOMDocument2Ptr valve = load(u"<Valve xmlns='x-schema:Valve.xml'/>");
    // The document doesn't mention the attribute; its value comes from the schema.
    EXPECT_EQ(CXMLUtilities::GetNodeValue(valve, u"//@state", true), u"off");
    loader.CheckNamespace(valve, u"x-schema:Valve.xml");
    // A namespace that is merely declared for a prefix is enough, even if no element uses it.
    loader.CheckNamespace(LoadXml(u"<FDT xmlns:p='x-schema:Pump.XML'/>"), u"x-schema:Pump.XML");
    EXPECT_EQ(Raised([&] { loader.CheckNamespace(valve, u"x-schema:Pump.XML"); }), "526 x-schema:Pump.XML");
    // The message names the attribute but leaves out its value.
    EXPECT_THAT(Raised([&] { load(u"<Valve xmlns='x-schema:Valve.xml'\n state='ajar'/>"); }),
                AllOf(HasSubstr("Line #: "), HasSubstr("'state'"), Not(HasSubstr("ajar"))));
    // Without a schema for the namespace there is nothing to check against, so the wrong value
    // passes.
    EXPECT_TRUE(load(u"<Valve xmlns='x-schema:Unknown.xml' state='ajar'/>"));

    loader.ReleaseSchemaCache();
    // With the cache gone the document is loaded all the same, and the log tells that it wasn't
    // checked.
    EXPECT_THAT(LoggedBy([&] { load(u"<Valve xmlns='x-schema:Valve.xml' state='ajar'/>"); }),
                HasSubstr("XML validation not possible. Schema cache is not available yet!"));
}

TEST(XMLLoaderThreads, SchemasComeAndGoWhileDocumentsAreChecked) {
    const TemporaryFolder folder;
    folder.Write(u"Valve.xml", kSchema);
    CXMLLoaderImpl loader;
    // Declared last, so it is joined before the loader and the folder go.
    const std::jthread other([&] {
        for (int i = 0; i < 200; ++i) {
            // True in each round, as the release at the end of the one before makes the schema new
            // again.
            EXPECT_TRUE(loader.AddSchemaFolder(folder.Path(), false));
            loader.ReleaseSchemaCache();
        }
    });
    for (int i = 0; i < 200; ++i) {
        const IXMLDOMDocument2Ptr valve =
            loader.LoadFromString(u"<Valve xmlns='x-schema:Valve.xml'/>", true, GetNullNamespaceManager());
        // Both are right: the default is there if the cache was filled during the load, and
        // missing if it was just released.
        EXPECT_THAT(CXMLUtilities::GetNodeValue(valve, u"//@state", false), testing::AnyOf(u"", u"off"));
    }
}

TEST(NamespaceManagers, GiveQueriesTheirPrefixes) {
    CNamespaceManager own;
    own.AddNamespace(u"x", u"x-schema:FDTDataTypesSchema.xml");
    own.AddNamespace(u"y", u"urn:other");
    // The document uses the prefixes d and o. A query with x and y finds the same elements because
    // the manager ties its prefixes to the same namespace names. With the null manager only the
    // document's own prefixes work.
    const struct {
        const INamespaceManager& manager;
        std::u16string_view query;
        bool found;
    } cases[] = {
        {own, u"/x:a/y:b", true},
        {GetFdtNamespaceManager(), u"/fdt:a", true},
        {GetNullNamespaceManager(), u"/fdt:a", false},
        {GetNullNamespaceManager(), u"/d:a/o:b", true},  // as it is written
    };
    for (const auto& [manager, query, found] : cases) {
        const IXMLDOMDocument2Ptr document = LoadXml(
            u"<d:a xmlns:d='x-schema:FDTDataTypesSchema.xml' xmlns:o='urn:other'><o:b/></d:a>", manager);
        EXPECT_EQ(static_cast<bool>(document->selectSingleNode(query)), found) << text::ToUtf8(query);
    }
}

TEST(XMLUtilities, ReadAndChangeWhatAQuerySelects) {
    const IXMLDOMDocument2Ptr document = LoadXml(u"<a xmlns:fdt='u' fdt:tag='T'><b c='1'/></a>");
    // The attribute is written with the prefix fdt and is found with or without it.
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(document, u"/a", u"tag", true), u"T");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(document, u"/a", u"fdt:tag", true), u"T");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(document, u"/x", u"tag", false), u"");
    CXMLUtilities::SetAttributeValue(document, u"//b", u"c", u"2");
    // Element b has no d yet, so this adds it; the line before changes an attribute that exists.
    CXMLUtilities::SetAttributeValue(document, u"//b", u"d", u"3");
    CXMLUtilities::SetNodeValue(document, u"//b/@d", u"4");
    // Setting a value where the query finds nothing, or where there is no node, does nothing.
    CXMLUtilities::SetNodeValue(document, u"//x", u"ignored");
    CXMLUtilities::SetNodeValue(nullptr, u"//x", u"ignored");
    EXPECT_THAT(text::ToUtf8(document->xml()), HasSubstr("<b c=\"2\" d=\"4\"/>"));

    const IXMLDOMNodePtr nothing;
    // 551 stands without further text where a node or its element is missing, 558 is followed by
    // the query and 545 by the attribute's name. The document itself can't be removed, and an
    // element that holds text can't be cloned under another name.
    const struct {
        std::function<void()> call;
        std::string error;
    } refused[] = {
        {[&] { CXMLUtilities::GetNodeValue(nothing, u"//b", false); }, "551 "},
        {[&] { CXMLUtilities::GetNodeValue(document, u"//x", true); }, "558 //x"},
        {[&] { CXMLUtilities::GetAttributeValue(document, u"//b", u"x", true); }, "545 x"},
        {[&] { CXMLUtilities::RemoveXMLElement(document); }, "551 "},
        {[&] { CXMLUtilities::RemoveXMLAttribute(document, u"c"); }, "551 "},
        {[&] { CXMLUtilities::AppendChildAt(document, u"//x", document, true, true); }, "Invalid pointer"},
        {[&] { CXMLUtilities::CloneNode(LoadXml(u"<a>text</a>")->documentElement(), u"b"); },
         "Invalid argument"},
    };
    for (const auto& [call, error] : refused)
        EXPECT_EQ(Raised(call), error);
}

TEST(XMLUtilities, PutElementsWhereTheyBelong) {
    const IXMLDOMDocument2Ptr document = LoadXml(u"<r><A/><!-- --><B/><C><D e='1'/></C></r>");
    const IXMLDOMNodePtr root = document->documentElement();
    // Goes behind the last of the named elements, that is behind B, and not directly behind A.
    CXMLUtilities::InsertChildAfter(root, document->createElement(u"N"), {u"A", u"B"});
    // With no names to go behind, M is still inserted, as the first child of A.
    CXMLUtilities::InsertChildAfter(root->selectSingleNode(u"./A"), document->createElement(u"M"), {});
    const IXMLDOMNodePtr c = root->selectSingleNode(u"./C");
    // The clone takes the new name and keeps the children, so D is now found under E.
    CXMLUtilities::ReplaceXMLElement(c, CXMLUtilities::CloneNode(c, u"E"));
    // Puts a copy of D in front of everything; the original stays where it was, as the expected
    // text shows.
    CXMLUtilities::AppendChild(root, root->selectSingleNode(u"./E/D"), true, true);
    CXMLUtilities::RemoveXMLElement(root->selectSingleNode(u"./B"));
    EXPECT_THAT(text::ToUtf8(root->xml()),
                testing::StrEq("<r><D e=\"1\"/><A><M/></A><!-- --><N/><E><D e=\"1\"/></E></r>"));
}

TEST(XmlBuilder, FillsTemplatesAndAddsElements) {
    const CXmlBuilder fdt = CXmlBuilder::FdtDocument(u"x-schema:Some.xml");
    const CXmlBuilder valve = fdt.AddElement(u"Valve", {{u"fdt:tag", u"<\"V\" & \n>"}, {u"open", true}});
    // AddElement returns a builder for the new element, so Entry ends up inside Unit. The uint8_t
    // has to be written as the number 255 and not as a character.
    valve.AddElement(u"fdt:Unit").AddElement(u"Entry", {{u"index", -1}, {u"limit", uint8_t{255}}});
    // Replaces the value set above. Truth values are written as 1 and 0.
    valve.SetAttribute(u"open", false);
    valve.AddElement(u"First").MoveToFront().SetAttribute(u"a", 1);
    // Added behind Unit at first, then moved directly behind First, which gives the order First,
    // Second, Unit.
    valve.AddElement(u"Second").MoveBehind({u"First"});
    EXPECT_EQ(text::ToUtf8(valve.GetXML()),
              "<?xml version=\"1.0\"?>\n"
              "<FDT xmlns=\"x-schema:Some.xml\" xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\">"
              "<Valve fdt:tag=\"&lt;&quot;V&quot; &amp; &#10;&gt;\" open=\"0\"><First a=\"1\"/><Second/>"
              "<fdt:Unit><Entry index=\"-1\" limit=\"255\"/></fdt:Unit></Valve></FDT>");

    // What was written is found like what was read.
    const IXMLDOMNodePtr unit = valve.GetElement()->selectSingleNode(u"./fdt:Unit");
    ASSERT_TRUE(unit);
    EXPECT_EQ(unit->namespaceURI(), u"x-schema:FDTDataTypesSchema.xml");
    // Entry was added without a prefix and so belongs to the default namespace of the document,
    // not to that of its parent.
    EXPECT_EQ(unit->firstChild()->namespaceURI(), u"x-schema:Some.xml");
    // A builder can go on from a node that a query found; Late joins Entry.
    CXmlBuilder(unit).AddElement(u"Late");
    EXPECT_EQ(unit->childNodes()->length(), 2);

    EXPECT_EQ(Raised([&] { fdt.AddElement(u"a b"); }), "Invalid argument");
    // The query finds nothing, so the builder gets a null node, and adding to it raises the error.
    EXPECT_EQ(Raised([&] { CXmlBuilder(valve.GetElement()->selectSingleNode(u"x")).AddElement(u"a"); }),
              "Invalid pointer");
}

TEST(XmlNodeValueEnumerator, HandsOutOneValueAfterTheOther) {
    CXmlNodeValueEnumerator values;
    // Nothing has been loaded yet, which is an error and not an empty list.
    EXPECT_EQ(Raised([&] { values.MoveNext(); }), "Invalid pointer");
    values.Load(u"<a><b c='1'/><b c='2'/></a>", u"//b/@c", false, GetNullNamespaceManager());
    // Reset goes back to before the first value, so the second round has to yield 1 and 2 again.
    for (int round = 0; round < 2; ++round, values.Reset()) {
        std::u16string all;
        while (values.MoveNext())
            all += values.GetValue().ToText();
        EXPECT_EQ(all, u"12");
    }
}

TEST(XMLComparer, ComparesDataNotForm) {
    // Attributes carry the data. The order of attributes and elements, comments, text, namespace
    // declarations and elements without attributes make no difference. What counts is the name of
    // an element with attributes, how often it occurs, and the namespace of each attribute.
    const struct {
        std::u16string_view first, second;
        bool equal;
    } cases[] = {
        {u"<a><b x='1'/><c y='2' z='3'/></a>", u"<a><c z='3' y='2'/><!-- --><b x='1'>text</b></a>", true},
        {u"<a xmlns:f='u'><b x='1'/></a>", u"<other><b x='1'/><leaf/></other>", true},
        {u"<a x='1'/>", u"<b x='1'/>", false},
        {u"<a><b x='1'/></a>", u"<a><b x='1'/><b x='1'/></a>", false},
        {u"<a xmlns:f='u' tag='1'/>", u"<a xmlns:f='u' f:tag='1'/>", false},
    };
    for (const auto& [first, second, equal] : cases)
        EXPECT_EQ(
            CXMLComparer().Compare(LoadXml(first)->documentElement(), LoadXml(second)->documentElement()),
            equal)
            << text::ToUtf8(first);
}

TEST(Translator, FillsInTheTextsOfTheWholeDocument) {
    GetLanguageSupport()->AddText(u"A", u"Open");
    const IXMLDOMDocument2Ptr document = LoadXml(u"<m a='{A}'><b c='{}' d='{A' e='A'/></m>");
    // Handed the inner element only, yet the attribute of the root is translated too.
    CTranslator::TranslateAttributeValues(document->selectSingleNode(u"//b"));
    // An empty name gives ##. Values that lack a brace, such as {A and A, stay as they are.
    EXPECT_EQ(text::ToUtf8(document->xml()), "<m a=\"Open\"><b c=\"##\" d=\"{A\" e=\"A\"/></m>");
    EXPECT_EQ(Raised([] { CTranslator::TranslateAttributeValues(nullptr); }), "551 ");
    // The texts are shared by the process and would otherwise show up in later cases.
    GetLanguageSupport()->Clear();
}

}  // namespace
