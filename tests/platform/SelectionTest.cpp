/*
 * Runs path queries against a small tree whose ids follow document order. Find turns a result into
 * text, so a row of the table gives a starting node, a query and the ids expected. Prefixes in
 * queries stand for what SelectionNamespaces binds, whatever prefix the document itself uses;
 * undeclared ones and bare names are compared as written.
 */
#include "platform/com/Classes.h"
#include "platform/text/Text.h"
#include "platform/xml/Dom.h"

namespace {

class Selection : public testing::Test {
  protected:
    Selection() {
        EXPECT_TRUE(document_->loadXML(
            u"<FDT xmlns='x-schema:Main.xml' xmlns:fdt='x-schema:Types.xml' xmlns:o='urn:o' fdt:tag='T'>"
            u"<List id='1'><fdt:Item id='2' kind='x'><fdt:Item id='3' kind='y'/></fdt:Item>"
            u"<fdt:Item id='4' kind='x'><Sub id='5' on='yes'>some <b>text</b></Sub></fdt:Item></List>"
            u"<List id='6'><fdt:Item id='7'/><o:Item id='8' o:id='9'/></List></FDT>"));
        // o is not bound here, so o:Item can match only as written. The odd blanks, the tab and
        // both kinds of quotes have to be accepted.
        document_->setProperty(u"SelectionNamespaces",
                               u" xmlns:fdt='x-schema:Types.xml'\txmlns:m = \"x-schema:Main.xml\" ");
    }

    // The ids of what is found, values of attributes in brackets.
    static std::string Find(const IXMLDOMNodePtr& from, std::u16string_view query) {
        std::u16string found;
        const auto nodes = from->selectNodes(query);
        while (const auto node = nodes->nextNode()) {
            if (!found.empty()) found += u' ';
            if (const auto element = node.As<IXMLDOMElement>()) {
                const _variant_t id = element->getAttribute(u"id");
                found += id.IsNull() ? element->nodeName() : id.ToText();
            } else {
                found += node->nodeType() == NODE_ATTRIBUTE ? u"(" + node->text() + u")" : node->nodeName();
            }
        }
        const auto first = from->selectSingleNode(query);
        // The list was read to its end above, yet item(0) must still give the first node. The two
        // have to agree when nothing matches, too.
        EXPECT_EQ(first, nodes->item(0)) << text::ToUtf8(query);
        return text::ToUtf8(found);
    }

    const IXMLDOMDocument2Ptr document_ = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
};

TEST_F(Selection, FindsWhatTheQuerySays) {
    // from is itself a query and takes its first match, so //List starts at List 1.
    struct Case {
        const char16_t* from;
        const char16_t* query;
        const char* found;
    };
    // Indexes count from 0 and within one parent: //List/fdt:Item[0] gives the first Item of both
    // lists, 2 and 7. Conditions apply from left to right, so [@kind='x'][1] keeps 2 and 4 and
    // then takes the second. A union is merged into document order without doubles, an attribute
    // right after its element, as in 3 (3). A missing attribute is not an empty one: b has no id,
    // yet [@id=''] finds nothing.
    constexpr Case kCases[] = {
        // names: as written, by a declared prefix, by an undeclared one
        {u"/", u"/FDT/List", "1 6"},
        {u"/", u"//m:List", "1 6"},
        {u"/", u"//Item", ""},
        {u"/", u"//fdt:Item", "2 3 4 7"},
        {u"/", u"//o:Item/@o:id", "(9)"},
        {u"/", u"//unknown:Item", ""},
        {u"/", u"//@fdt:tag", "(T)"},
        {u"/", u"//@tag", ""},
        // places
        {u"//Sub", u"/", "#document"},
        {u"//Sub", u".", "5"},
        {u"//Sub", u"..", "4"},
        {u"//Sub", u"../@kind", "(x)"},
        {u"//Sub/@on", u"..", "5"},
        {u"//List", u"//List", "1 6"},
        {u"//List", u".//fdt:Item", "2 3 4"},
        {u"//List", u"./*", "2 4"},
        {u"//List", u"./*/@id", "(2) (4)"},
        {u"//Sub", u"@*", "(5) (yes)"},
        {u"//Sub", u".//@*", "(5) (yes)"},
        {u"//List", u"nothing", ""},
        {u"/", u"//Sub/b", "b"},
        // order, and each node once
        {u"/", u"//fdt:Item/..", "1 2 6"},
        {u"/", u"//List//fdt:Item//@kind", "(x) (y) (x)"},
        {u"/", u"//fdt:Item/@id | //Sub | //fdt:Item[@kind='y']", "(2) 3 (3) (4) 5 (7)"},
        {u"/", u"(//Sub|//List[1]|//Sub)", "5 6"},
        {u"/", u"//*/*[@id]", "1 2 3 4 5 6 7 8"},
        // conditions
        {u"/", u"//List/fdt:Item[0]", "2 7"},
        {u"/", u"/FDT/List[1]/fdt:Item[0]", "7"},
        {u"/", u"//List/fdt:Item[@kind='x'][1]", "4"},
        {u"/", u"//fdt:Item[9]", ""},
        {u"/", u"//*[@kind = 'x' and @id=\"4\"]", "4"},
        {u"/", u"//*[@kind]", "2 3 4"},
        {u"/", u"//fdt:Item[not(@kind)]", "7"},
        {u"/", u"//fdt:Item[not(@kind='x' and Sub)]", "2 3 7"},
        {u"/", u"//fdt:Item[Sub/@on='yes']/@id", "(4)"},
        {u"/", u"//fdt:Item[fdt:Item]", "2"},
        {u"/", u"//List[.//Sub]", "1"},
        {u"/", u"//fdt:Item[Sub='some text']", "4"},
        {u"/", u"//*[@id='']", ""},
    };
    for (const Case& query : kCases)
        EXPECT_EQ(Find(document_->selectSingleNode(query.from), query.query), query.found)
            << text::ToUtf8(query.query);
}

TEST_F(Selection, RefusesMalformedQueries) {
    // One hundred thousand conditions are opened inside one another and never closed; a reader
    // that called itself for each would need a very deep stack.
    std::u16string endless = u"//a";
    for (int i = 0; i < 100000; ++i)
        endless += u"[a";
    const std::u16string malformed[] = {
        u"",   u"//",   u"a/", u"a b", u"//a[",       u"//a[]",    u"a[@b='c]",  u"a[@b=c]",   u"a[0",
        u"a|", u"(a|b", u"a)", u"@",   u"a[0 and b]", u"a[not(b]", u"a[b='c'd]", u"a[b='c'']", endless};
    for (const std::u16string& query : malformed) {
        try {
            document_->selectSingleNode(query);
            ADD_FAILURE() << text::ToUtf8(query);
        } catch (const _com_error& error) {
            EXPECT_EQ(error.Error(), E_INVALIDARG);
            EXPECT_FALSE(error.Description().empty());
        }
    }
}

TEST_F(Selection, WorksBeforeAnElementIsInserted) {
    const auto top = document_->createElement(u"Top");
    const auto child = document_->createNode(NODE_ELEMENT, u"x:Child", u"x-schema:Types.xml");
    child.As<IXMLDOMElement>()->setAttribute(u"id", u"c");
    top->appendChild(child);
    // The query says fdt and the node says x, but both mean the Types namespace.
    EXPECT_EQ(Find(top, u"./fdt:Child/@id"), "(c)");
    EXPECT_EQ(Find(child, u"/*"), "c");
    EXPECT_EQ(Find(child, u"//fdt:Child"), "c");
    // The document's own FDT is not found from a tree that has not been inserted.
    EXPECT_EQ(Find(child, u"/FDT"), "");
}

}  // namespace
