/*
 * Exercises an XML document model behind COM-style smart pointers. Text or a file goes in, the
 * tree is queried or changed, and the outcome is compared as serialized text, as node properties
 * or as the recorded parse error. Load starts most tests with a parsed tree, and Xml turns a node
 * back into UTF-8 for comparison. Tests that need files share a fixture with a temporary folder,
 * and the last test lets two threads drop references to one tree.
 */
#include "platform/xml/Dom.h"

#include <thread>

#include "platform/com/Classes.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "support/ComErrorOf.h"
#include "support/TemporaryFolder.h"

namespace {

// Tests whose first load must fail, or which set an option before loading, start here, because
// Load records a test failure when the text does not parse.
IXMLDOMDocument2Ptr NewDocument() {
    return CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
}

// The check is not fatal, so a document that failed to parse is still returned and the calling
// test runs on with an empty tree; the parser's reason is in the test output.
IXMLDOMDocument2Ptr Load(std::u16string_view xml) {
    const IXMLDOMDocument2Ptr document = NewDocument();
    EXPECT_TRUE(document->loadXML(xml)) << text::ToUtf8(document->parseError().reason);
    return document;
}

std::string Xml(const IXMLDOMNodePtr& node) {
    return text::ToUtf8(node->xml());
}

// The test framework builds a new fixture object for each test, so files written by one test are
// not seen by the next.
class DomFiles : public testing::Test {
  protected:
    const TemporaryFolder folder_;
};

TEST(Dom, ReadsAndWritesADocument) {
    const auto document = Load(
        u"\uFEFF<?xml version='1.0' encoding='UTF-16'?>\r\n<a one='1'  xmlns:p='urn:p'\ttwo='&quot;&#10;'>\n"
        u"  <p:b/>\n  <c>x &amp; <![CDATA[<y>]]></c> <d> </d><d xml:space='preserve'> </d>\n <!-- why "
        u"--></a>");
    // Text that is only white space is dropped, even as the sole content of the first d, unless
    // xml:space='preserve' is in force as on the second d. The encoding leaves the declaration
    // because the result is a string and no longer bytes.
    EXPECT_EQ(Xml(document),
              "<?xml version=\"1.0\"?>\n<a one=\"1\" xmlns:p=\"urn:p\" two=\"&quot;&#10;\"><p:b/>"
              "<c>x &amp; <![CDATA[<y>]]></c><d/><d xml:space=\"preserve\"> </d><!-- why --></a>");
    // The text joins "x & ", the CDATA content "<y>", nothing for the first d and the one
    // preserved space; the comment adds nothing.
    EXPECT_EQ(document->text(), u"x & <y> ");

    const auto root = document->documentElement();
    EXPECT_EQ(root->nodeName(), u"a");
    EXPECT_TRUE(root->nodeValue().IsNull());
    EXPECT_EQ(root->parentNode(), IXMLDOMNodePtr(document));
    EXPECT_EQ(root->ownerDocument(), document);
    EXPECT_FALSE(document->ownerDocument());
    EXPECT_FALSE(document->parentNode());
    const auto b = root->firstChild();
    EXPECT_EQ(b->nodeName(), u"p:b");
    EXPECT_EQ(b->baseName(), u"b");
    EXPECT_EQ(b->namespaceURI(), u"urn:p");
    EXPECT_EQ(b->nextSibling()->nodeName(), u"c");
    // The children are p:b, c, d, d and the comment, so index 4 is the last. An index past the end
    // gives an empty pointer instead of an error.
    EXPECT_EQ(root->childNodes()->item(4)->nodeName(), u"#comment");
    EXPECT_FALSE(root->childNodes()->item(5));
    EXPECT_FALSE(b->firstChild());
    EXPECT_FALSE(root->childNodes()->item(4).As<IXMLDOMElement>());
}

TEST(Dom, WritesEveryValueSoThatItCanBeReadAgain) {
    const auto document = Load(u"<a/>");
    // A parser turns a raw CR LF into LF, and raw tabs and line breaks in an attribute into
    // spaces. The value therefore survives only if these are written as character references. The
    // final "]]>" may not stand unescaped in text either.
    const std::u16string value = u"<&>\"'\r\n\t \U0001F600]]>";
    // XML 1.0 has no way to express U+0001, an unpaired surrogate or U+FFFF, not even by
    // reference. The comparison below is with the value alone, so these three must be gone when
    // the text is read again.
    document->documentElement()->setAttribute(u"v", value + u'\x01' + char16_t(0xD800) + u'\xFFFF');
    document->documentElement()->putText(value);
    const auto copy = Load(document->xml());
    EXPECT_EQ(copy->documentElement()->getAttribute(u"v"), _variant_t(value));
    EXPECT_EQ(copy->text(), value);
}

TEST(Dom, AttributesKeepTheirOrder) {
    const auto document = Load(u"<x a='1' b='2' c='3'/>");
    const auto x = document->documentElement();
    // A COM boolean that is true is stored as -1, which is why d="-1" is expected below.
    x->setAttribute(u"d", true);
    x->setAttribute(u"b", int32_t{-7});
    const auto attribute = document->createAttribute(u"a");
    attribute->putNodeValue(u"new");
    const auto old = x->attributes()->getNamedItem(u"a");
    // An attribute whose name is taken replaces the old one at its position: a stays first. The
    // replaced node, held in old, keeps its value "1".
    x->attributes()->setNamedItem(attribute);
    x->removeAttribute(u"c");
    // Removing an attribute that is already gone must be harmless; an error raised here would fail
    // the test.
    x->removeAttribute(u"c");
    EXPECT_EQ(Xml(x), "<x a=\"new\" b=\"-7\" d=\"-1\"/>");
    EXPECT_EQ(old->nodeValue(), _variant_t(u"1"));
    EXPECT_EQ(x->attributes()->length(), 3);
    EXPECT_EQ(x->attributes()->item(1)->nodeName(), u"b");
    EXPECT_TRUE(x->getAttribute(u"c").IsNull());
    EXPECT_EQ(ComErrorOf([&] { x->setAttribute(u"b", _variant_t::Null()); }), DISP_E_TYPEMISMATCH);
}

TEST(Dom, NodesOutliveTheirDocumentAndMoveBetweenTrees) {
    IXMLDOMNodePtr b;
    IXMLDOMNodePtr attribute;
    {
        const auto document = Load(u"<a xmlns='urn:a' xmlns:p='urn:p'><b><p:c p:d='1'/></b></a>");
        // The unprefixed name finds b although b is in urn:a, and the prefix p in the next query
        // works without being declared for the selection.
        b = document->selectSingleNode(u"//b");
        attribute = document->selectSingleNode(u"//@p:d");
    }
    // The document variable is out of scope here. Holding any node must keep the whole tree alive,
    // including the parents and the document above it.
    EXPECT_EQ(b->parentNode()->nodeName(), u"a");
    EXPECT_EQ(Xml(b->ownerDocument()->documentElement()),
              "<a xmlns=\"urn:a\" xmlns:p=\"urn:p\"><b><p:c p:d=\"1\"/></b></a>");

    const auto other = Load(u"<x xmlns:p='urn:other'><y/><z/></x>");
    const auto x = other->documentElement();
    // Inserting a node that sits in another tree moves it: b leaves its old parent and takes the
    // new document as owner, without a separate removal or import.
    x->insertBefore(b, x->firstChild()->nextSibling());
    EXPECT_EQ(b->ownerDocument(), other);
    EXPECT_EQ(b->nextSibling()->nodeName(), u"z");
    // The namespace stays with the node, although p means urn:other in the new tree. The writer
    // then has to declare p again on p:c and the default namespace on b, or the text would be read
    // with other meanings.
    EXPECT_EQ(attribute->namespaceURI(), u"urn:p");
    EXPECT_EQ(
        Xml(other),
        "<x xmlns:p=\"urn:other\"><y/><b xmlns=\"urn:a\"><p:c p:d=\"1\" xmlns:p=\"urn:p\"/></b><z/></x>");

    EXPECT_EQ(x->removeChild(b), b);
    EXPECT_FALSE(b->parentNode());
    EXPECT_FALSE(b->nextSibling());
    x->appendChild(b);
    // b is already a child of x, so this moves it. The children y, z, b become b, z, which leaves
    // two, and the replaced y is returned.
    EXPECT_EQ(x->replaceChild(b, x->firstChild())->nodeName(), u"y");
    EXPECT_EQ(x->firstChild(), b);
    EXPECT_EQ(x->childNodes()->length(), 2);
}

TEST(Dom, PrefixesMeanWhatTheyMeanWhereTheNodeIsInserted) {
    const auto document = Load(u"<FDT xmlns='urn:main' xmlns:fdt='urn:types'/>");
    const auto element = document->createElement(u"fdt:X");
    element->setAttribute(u"fdt:tag", u"1");
    element->appendChild(document->createElement(u"Y"));
    // Nothing declares fdt yet, so the name has no namespace. It is looked up when the element
    // enters a tree, for its attributes and descendants too: Y has no prefix and gets the default
    // urn:main.
    EXPECT_EQ(element->namespaceURI(), u"");
    document->documentElement()->appendChild(element);
    EXPECT_EQ(element->namespaceURI(), u"urn:types");
    EXPECT_EQ(element->firstChild()->namespaceURI(), u"urn:main");
    EXPECT_EQ(element->attributes()->item(0)->namespaceURI(), u"urn:types");

    // The clone has no parent to inherit declarations from, yet keeps the namespaces already
    // found, and the writer adds the declarations they need.
    const auto clone = element->cloneNode(true);
    EXPECT_EQ(clone->namespaceURI(), u"urn:types");
    EXPECT_EQ(Xml(clone), "<fdt:X fdt:tag=\"1\" xmlns:fdt=\"urn:types\"><Y xmlns=\"urn:main\"/></fdt:X>");

    const auto built = NewDocument();
    const auto root = built->createElement(u"fdt:A");
    built->appendChild(root);
    // The other order: the root is already in the document when its prefix is declared, and the
    // declaration must still reach the element that carries it.
    root->setAttribute(u"xmlns:fdt", u"urn:types");
    EXPECT_EQ(root->namespaceURI(), u"urn:types");
    const auto child = built->createNode(NODE_ELEMENT, u"B", u"urn:b");
    // appendChild returns the added node, so C goes into B, not into the root, and inherits urn:b.
    root->appendChild(child)->appendChild(built->createElement(u"C"));
    EXPECT_EQ(child->firstChild()->namespaceURI(), u"urn:b");
    EXPECT_EQ(Xml(built), "<fdt:A xmlns:fdt=\"urn:types\"><B xmlns=\"urn:b\"><C/></B></fdt:A>");

    const auto used = built->namespaces();
    EXPECT_EQ(used->length(), 2);
    EXPECT_TRUE(used->get(u"urn:b"));
    // Two entries with urn:types at index 1 leave index 0 to urn:b, so the list does not follow
    // the document, where the root's urn:types comes first.
    EXPECT_EQ(used->namespaceURI(1), u"urn:types");
}

TEST(Dom, ASingleElementIsWrittenWithTheDeclarationsAroundIt) {
    const auto document = Load(
        u"<a xmlns='urn:a' xmlns:p='urn:p' xmlns:q='urn:q'><b xmlns:p='urn:inner'><p:c/><d "
        u"xmlns=''/></b></a>");
    // The nearest declaration wins: p is urn:inner, not urn:p. Declarations from outer elements
    // are written even when the element does not use them, as with q.
    EXPECT_EQ(Xml(document->selectSingleNode(u"//p:c")),
              "<p:c xmlns:p=\"urn:inner\" xmlns=\"urn:a\" xmlns:q=\"urn:q\"/>");
    // xmlns='' on d cancels the default namespace. If the writer added the outer urn:a instead, d
    // would be in that namespace when read again.
    EXPECT_EQ(Load(document->selectSingleNode(u"//d")->xml())->documentElement()->namespaceURI(), u"");
}

TEST(Dom, RefusesWhatNoDocumentCanHold) {
    const auto document = Load(u"<a><b/>text</a>");
    const IXMLDOMNodePtr a = document->documentElement();
    const IXMLDOMNodePtr b = a->firstChild();
    // Each action must raise an error before it changes anything, since the tree is compared with
    // its first state afterwards. Among them are bad names, a second root element, cycles,
    // children below a text node and a malformed namespace list.
    const std::function<void()> refused[] = {
        [&] { document->createNode(NODE_ELEMENT, u"#text", u""); },
        [&] { document->createElement(u"a b"); },
        [&] { document->createElement(u""); },
        [&] { document->createAttribute(u"a:b:c"); },
        [&] { document->appendChild(document->createElement(u"second")); },
        [&] { b->appendChild(a); },
        [&] { b->appendChild(b); },
        [&] { b->appendChild(document); },
        [&] { b->nextSibling()->appendChild(document->createElement(u"x")); },
        [&] { b->appendChild(document->createAttribute(u"x")); },
        [&] { a->removeChild(a); },
        [&] { a->putNodeValue(u"x"); },
        [&] { a->appendChild(nullptr); },
        [&] { document->setProperty(u"SelectionNamespaces", u"xmlns:a='b"); },
    };
    // The address difference gives the index of the action that was wrongly accepted.
    for (const auto& action : refused)
        EXPECT_TRUE(FAILED(ComErrorOf(action))) << &action - refused;
    EXPECT_EQ(Xml(document), "<a><b/>text</a>");
    // A document takes one root element only, but exchanging that root must work although both
    // elements are involved for a moment.
    document->replaceChild(document->createElement(u"c"), a);
    EXPECT_EQ(Xml(document), "<c/>");
}

TEST(Dom, AListSurvivesChangesOfTheTree) {
    const auto document = Load(u"<a><b/><b/><b/></a>");
    const auto a = document->documentElement();
    const auto children = a->childNodes();
    int removed = 0;
    // Removing during the walk must not skip nodes. With a position in the live children, the
    // first removal would shift the second b to index 0 and the next step would take the third;
    // the count would be 2, not 3.
    while (const auto child = children->nextNode()) {
        a->removeChild(child);
        ++removed;
    }
    EXPECT_EQ(removed, 3);
    EXPECT_EQ(Xml(document), "<a/>");
    // After a reset the list still gives the removed b, although a is empty by now.
    children->reset();
    EXPECT_EQ(children->nextNode()->nodeName(), u"b");
}

TEST(Dom, AFailedLoadTellsWhere) {
    // line and linepos count from 1 and filepos from 0, all in UTF-16 units. source is the text of
    // the line with the error, without its line break.
    struct Case {
        const char16_t* xml;
        int32_t line, linepos, filepos;
        const char16_t* source;
    };
    // In the third case the first line takes 4 units. On the second, the space, U+00E4, the
    // surrogate pair, <b> and </c> take 1+1+2+3+4 = 11, so the error just behind </c> has linepos
    // 12 and filepos 4+11 = 15.
    constexpr Case kCases[] = {
        {u"", 1, 1, 0, u""},
        {u"abc", 1, 1, 0, u"abc"},
        {u"<a>\n \u00E4\U0001F600<b></c>\n</a>", 2, 12, 15, u" \u00E4\U0001F600<b></c>"},
        {u"<a>\n<b p:x='1'/></a>", 2, 11, 14, u"<b p:x='1'/></a>"},
        {u"<a x='1' x='2'/>", 1, 15, 14, u"<a x='1' x='2'/>"},
        {u"<a>\n", 2, 1, 4, u""},
    };
    for (const Case& wrong : kCases) {
        const auto document = Load(u"<old/>");
        EXPECT_FALSE(document->loadXML(wrong.xml));
        const XMLParseError error = document->parseError();
        SCOPED_TRACE(text::ToUtf8(wrong.xml) + ": " + text::ToUtf8(error.reason));
        EXPECT_NE(error.errorCode, 0);
        EXPECT_EQ(error.line, wrong.line);
        EXPECT_EQ(error.linepos, wrong.linepos);
        EXPECT_EQ(error.filepos, wrong.filepos);
        EXPECT_EQ(error.srcText, wrong.source);
        EXPECT_FALSE(error.reason.empty());
        // A failed load does not leave the previous tree in place: <old/> is gone.
        EXPECT_FALSE(document->documentElement());
    }
}

TEST(Dom, HugeAndHostileTextsAreErrors) {
    const auto times = [](int count, std::u16string_view text) {
        std::u16string all;
        for (int i = 0; i < count; ++i)
            all += text;
        return all;
    };
    std::u16string laughs = u"<!DOCTYPE a [<!ENTITY e0 'hahahahahaha'>";
    std::u16string elements = u"<!DOCTYPE a [<!ENTITY e0 '<b/><b/><b/>'>";
    // Each level refers 20 times to the one below, beginning with e1, which refers to e0. One &e9;
    // therefore stands for 20^9, or 512 billion, copies of e0.
    for (char16_t i = u'1'; i <= u'9'; ++i) {
        for (std::u16string* text : {&laughs, &elements}) {
            *text += std::u16string(u"<!ENTITY e") + i + u" '";
            for (int n = 0; n < 20; ++n)
                *text += std::u16string(u"&e") + char16_t(i - 1) + u";";
            *text += u"'>";
        }
    }
    // Here there is no nesting: 1000 references to 100000 characters make 100 million, so a limit
    // on depth alone would not stop it.
    const std::u16string repeated = u"<!DOCTYPE a [<!ENTITY e '" + times(100000, u"x") + u"'>]><a>";
    // The entities expand to nothing, but 1000 x 1000 x 1000 references must be followed to find
    // that out. A limit on the size of the result would never be reached.
    const std::u16string nothing = u"<!DOCTYPE a [<!ENTITY e0 ''><!ENTITY e1 '" + times(1000, u"&e0;") +
                                   u"'><!ENTITY e2 '" + times(1000, u"&e1;") + u"'>]><a b='" +
                                   times(1000, u"&e2;") + u"'/>";
    // 2000 references to 2000 empty sections ask for 4 million sections that contain no
    // characters.
    const std::u16string sections = u"<!DOCTYPE a [<!ENTITY e '" + times(2000, u"<![CDATA[]]>") + u"'>]><a>" +
                                    times(2000, u"&e;") + u"</a>";
    const std::u16string hostile[] = {
        times(100000, u"<a>"),
        laughs + u"]><a>&e9;</a>",
        laughs + u"]><a b='&e9;'/>",
        elements + u"]><a>&e9;</a>",
        repeated + times(1000, u"&e;") + u"</a>",
        repeated + times(1000, u"<b c='&e;'/>") + u"</a>",
        nothing,
        sections,
        u"<!DOCTYPE a [<!ENTITY % p ' '> %p;]><a/>",
        u"<!DOCTYPE a [<!ENTITY x '&y;'><!ENTITY y '&x;'>]><a>&x;</a>",
        u"<!DOCTYPE a [<!ENTITY x SYSTEM '/etc/hostname'>]><a>&x;</a>",
        u"<!DOCTYPE a SYSTEM 'a.dtd' [<!ENTITY x SYSTEM 'http://localhost/x'>]><a>&x;</a>",
        u"<!DOCTYPE a [<!ENTITY % x SYSTEM 'file:///etc/hostname'> %x;]><a/>",
    };
    for (const std::u16string& xml : hostile) {
        const auto document = NewDocument();
        // External references are switched on, so that those in the list are refused in spite of
        // the setting and not because of it.
        document->putResolveExternals(true);
        EXPECT_FALSE(document->loadXML(xml)) << &xml - hostile;
    }
    // Ordinary use must still work: an entity may contain elements and be used twice, and &#33; is
    // an exclamation mark.
    EXPECT_EQ(Load(u"<!DOCTYPE a [<!ENTITY e 'one<b/>'>]><a>&e;&#33;&e;</a>")->documentElement()->xml(),
              u"<a>one<b/>!one<b/></a>");
}

// Long ones of each kind would take minutes: something compares each part with all others.
TEST(Dom, CrowdedTextsAreErrors) {
    // The names a0, a1 and so on all differ, so a refusal cannot come from a duplicate attribute.
    const auto attributes = [](int count) {
        std::u16string text;
        for (int i = 0; i < count; ++i)
            text += text::Format(u" a%d=''", i);
        return text;
    };
    // Each element has only 6 attributes, but 200 nested ones have 1200 open at once. The elements
    // are never closed, so the expected reason also shows that the limit acts before the end of
    // the text.
    std::u16string nested;
    for (int i = 0; i < 200; ++i)
        nested += text::Format(u"<a%s>", attributes(6));
    std::u16string names;
    for (int i = 0; i < 2000; ++i)
        names += text::Format(u"<%s%d/>", std::u16string(1000, u'n'), i);
    // One value and 1001 more give 1002 choices in a single declaration, which counts against the
    // same limit as attributes.
    std::u16string values = u"b";
    for (int i = 0; i < 1001; ++i)
        values += u"|b";
    // In the second case &#60; becomes "<" when the entity is declared, so the attributes are only
    // seen as an element once &e; is expanded. The limit has to hold there too.
    const std::pair<std::u16string, const char*> refused[] = {
        {u"<a" + attributes(1001) + u"/>", "An element has too many attributes."},
        {u"<!DOCTYPE a [<!ENTITY e \"&#60;a" + attributes(1001) + u"/>\">]><a>&e;</a>",
         "An element has too many attributes."},
        {nested, "An element and those around it have too many attributes."},
        {u"<!DOCTYPE a [<!ATTLIST a b (" + values + u") 'b'>]><a/>", "An element has too many attributes."},
        {u"<a>" + names + u"</a>", "The document has too many different names."},
    };
    for (const auto& [xml, reason] : refused) {
        const auto document = NewDocument();
        EXPECT_FALSE(document->loadXML(xml));
        EXPECT_EQ(text::ToUtf8(document->parseError().reason), reason);
    }
    // The limit itself is allowed: 1000 attributes load, 1001 do not.
    EXPECT_EQ(Load(u"<a" + attributes(1000) + u"/>")->documentElement()->attributes()->length(), 1000);
}

TEST_F(DomFiles, AFileIsReadInItsEncoding) {
    const std::u16string wide = u"\uFEFF<a>\u00E4</a>";
    // The last file claims UTF-16 in its declaration but is stored as UTF-8; the bytes decide, not
    // the claim.
    const std::pair<std::u16string_view, std::string> kFiles[] = {
        {u"bom.xml", "\xEF\xBB\xBF<a>\xC3\xA4</a>"},
        {u"latin.xml", "<?xml version='1.0' encoding='ISO-8859-1'?><a>\xE4</a>"},
        {u"wide.xml", std::string(reinterpret_cast<const char*>(wide.data()), wide.size() * 2)},
        {u"claims.xml", "<?xml version='1.0' encoding='utf-16'?><a>\xC3\xA4</a>"},
    };
    const auto document = NewDocument();
    for (const auto& [name, content] : kFiles) {
        EXPECT_TRUE(document->load(folder_.Write(name, content))) << text::ToUtf8(name);
        EXPECT_EQ(document->text(), u"\u00E4") << text::ToUtf8(name);
    }
    // Without a mark or declaration a file is UTF-8, where the byte E4 cannot be followed by "<".
    const std::u16string broken = folder_.Write(u"broken.xml", "<a>\xE4</a>");
    EXPECT_FALSE(document->load(broken));
    EXPECT_EQ(document->parseError().url, broken);
    EXPECT_FALSE(document->load(folder_.Write(u"empty.xml", "")));
    EXPECT_FALSE(
        document->load(folder_.Write(u"unknown.xml", "<?xml version='1.0' encoding='klingon'?><a/>")));

    EXPECT_FALSE(document->load(broken + u"x"));
    // A missing file gives the HRESULT form of the Win32 code for "file not found", and the error
    // names the new path, not that of the load before.
    EXPECT_EQ(document->parseError().errorCode, Hresult(0x80070002));
    EXPECT_EQ(document->parseError().url, broken + u"x");
    EXPECT_FALSE(document->parseError().reason.empty());
}

TEST_F(DomFiles, OnlyEntitiesBesideTheFileAreRead) {
    // The entity file has its own encoding declaration, which must be used for its bytes whatever
    // the encoding of the file that refers to it.
    folder_.Write(u"texts.xml", "<?xml encoding='ISO-8859-1'?><b>\xE4</b>");
    const std::u16string good =
        folder_.Write(u"good.xml", "<!DOCTYPE a [<!ENTITY t SYSTEM 'texts.xml'>]><a>&t;</a>");
    const auto document = NewDocument();
    // The same file fails first and loads after the option is set, so the option alone makes the
    // difference; it stays on for the loads below.
    EXPECT_FALSE(document->load(good));
    document->putResolveExternals(true);
    EXPECT_TRUE(document->load(good));
    EXPECT_EQ(document->documentElement()->xml(), u"<a><b>\u00E4</b></a>");

    // The first and the last address lead to texts.xml, which exists, so they are refused for
    // their form: an entity may be named only as a file in the folder of the document.
    const std::string addresses[] = {"../texts.xml", "file:texts.xml",
                                     files::ToNative(folder_.In(u"texts.xml"))};
    for (const std::string& address : addresses)
        EXPECT_FALSE(document->load(
            folder_.Write(u"in\\bad.xml", "<!DOCTYPE a [<!ENTITY t SYSTEM '" + address + "'>]><a>&t;</a>")))
            << address;
}

TEST_F(DomFiles, AnEntityIsReadWhenItIsUsedAndNotTooLarge) {
    // 5,000,000,000 bytes do not fit into 32 bits: a size cut to 32 bits would read as
    // 705,032,704. The file is only extended, never filled with data.
    std::filesystem::resize_file(files::ToNative(folder_.Write(u"huge.xml", "")), 5'000'000'000);
    const std::string start = "<!DOCTYPE a [<!ENTITY huge SYSTEM 'huge.xml'>]><a>";
    const auto document = NewDocument();
    document->putResolveExternals(true);
    // Declaring the large entity does no harm. Its size matters only once &huge; asks for the
    // content.
    EXPECT_TRUE(document->load(folder_.Write(u"unused.xml", start + "</a>")));
    EXPECT_FALSE(document->load(folder_.Write(u"used.xml", start + "&huge;</a>")));
    EXPECT_EQ(document->parseError().reason, u"The document is too large with the files that it refers to.");
    EXPECT_FALSE(document->load(folder_.In(u"huge.xml")));
    EXPECT_EQ(document->parseError().reason, u"The document is too large.");
}

// The three pointers share one tree. Once the document pointer is gone, this thread and the other
// drop c and b at the same time, and either may be the one that frees the tree. The rounds repeat
// the race; the test passes if nothing crashes.
TEST(DomThreads, AnyThreadMayReleaseTheLastNodeOfATree) {
    for (int round = 0; round < 200; ++round) {
        auto document = Load(u"<a><b/><c/></a>");
        auto b = document->selectSingleNode(u"//b");
        auto c = document->selectSingleNode(u"//c");
        document = nullptr;
        // Moving b leaves this thread without a reference to it, so the release inside the thread
        // is the real one.
        std::thread other([held = std::move(b)]() mutable { held = nullptr; });
        c = nullptr;
        other.join();
    }
}

}  // namespace
