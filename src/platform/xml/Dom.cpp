/*
 * Gives the nodes of the tree their COM interfaces. NodeObject joins one interface with Node,
 * Element and Document build on it, and MakeNode picks the class by node type. Calls that receive
 * nodes unwrap them with NodeOf, let Node work on the tree and wrap what they return, so callers
 * hold references that keep the tree alive. A Document is emptied and filled again by its load
 * methods, using the schema set that a SchemaCollection holds at that moment. Document and
 * SchemaCollection are registered by class id while the program initialises its statics.
 */
#include "platform/xml/Dom.h"

#include <mutex>
#include <utility>

#include "platform/com/Classes.h"
#include "platform/xml/Node.h"
#include "platform/xml/Parser.h"
#include "platform/xml/Schema.h"
#include "platform/xml/Selection.h"
#include "platform/xml/Writer.h"

namespace xml {

namespace {

// Null passes through, so that "there is none" reaches the caller as a null pointer.
IXMLDOMNodePtr Wrap(Node* node) {
    return node ? node->Interface() : nullptr;
}

// Asks for Node::iid, which NodeObject answers with its Node part. An object of another
// implementation ends in E_INVALIDARG, a null pointer in E_POINTER.
Node& NodeOf(const IXMLDOMNodePtr& pointer) {
    const com_ptr<Node> node = pointer.As<Node>();
    if (!node) throw _com_error(pointer ? E_INVALIDARG : E_POINTER);
    return *node;  // the caller's pointer keeps it
}

NamePtr MakeName(std::u16string_view written, std::u16string_view uri = {}) {
    if (!IsQualifiedName(written)) Fail(E_INVALIDARG, u"'" + std::u16string(written) + u"' isn't a name.");
    return std::make_shared<const Name>(written, uri);
}

// A snapshot: the pointers are taken once, so nodes that are later moved or removed stay in the
// list and stay alive with it.
class NodeList final : public ComObject<IXMLDOMNodeList, IFreeThreaded> {
  public:
    template <class Nodes>
    explicit NodeList(const Nodes& nodes) {
        nodes_.reserve(nodes.size());
        // `&*node` turns both the owning pointers of Children() and the plain ones from Select
        // into a Node*.
        for (const auto& node : nodes)
            nodes_.push_back(Wrap(&*node));
    }

    int32_t length() const override { return static_cast<int32_t>(nodes_.size()); }
    IXMLDOMNodePtr item(int32_t index) const override {
        return index >= 0 && index < length() ? nodes_[static_cast<size_t>(index)] : nullptr;
    }
    // The position stops at the length, so further calls keep returning null until reset.
    IXMLDOMNodePtr nextNode() override { return next_ < length() ? item(next_++) : nullptr; }
    void reset() override { next_ = 0; }

  private:
    std::vector<IXMLDOMNodePtr> nodes_;
    int32_t next_ = 0;
};

// Live, unlike NodeList: each call reads the element's current attributes, so an index can mean
// another attribute after a removal. The reference to the element keeps it alive as long as the
// map.
class AttributeMap final : public ComObject<IXMLDOMNamedNodeMap, IFreeThreaded> {
  public:
    explicit AttributeMap(Node& element) : element_(&element) {}

    int32_t length() const override { return static_cast<int32_t>(element_->Attributes().size()); }
    IXMLDOMNodePtr item(int32_t index) const override {
        return index >= 0 && index < length() ? Wrap(element_->Attributes()[static_cast<size_t>(index)].get())
                                              : nullptr;
    }
    IXMLDOMNodePtr getNamedItem(std::u16string_view name) const override {
        return Wrap(element_->FindAttribute(name));
    }
    void setNamedItem(const IXMLDOMNodePtr& attribute) override { element_->PutAttribute(NodeOf(attribute)); }

  private:
    const com_ptr<Node> element_;
};

// What documents read schemas from.
struct ISchemaSource : IXMLDOMSchemaCollection {
    using Base = IXMLDOMSchemaCollection;
    static constexpr GUID iid = "{2C1E0AB6-3C43-4B1D-8C5E-6C2C7B6E5D0E}"_guid;

    // Shared ownership lets a load go on with its set while another thread adds to the collection.
    virtual std::shared_ptr<const SchemaSet> Schemas() const = 0;
};

// A document that is being validated keeps the set it began with; adding makes a new one.
class SchemaCollection final : public ComObject<ISchemaSource, IFreeThreaded> {
  public:
    SchemaCollection() : SchemaCollection(SchemaSet()) {}
    explicit SchemaCollection(SchemaSet schemas)
        : schemas_(std::make_shared<const SchemaSet>(std::move(schemas))) {}

    // The file is parsed and read before the lock is taken, so a slow one holds up nobody, and a
    // failure leaves the collection as it was. A schema for a namespace that is already there
    // replaces the old one.
    void add(std::u16string_view uri, std::u16string_view path) override {
        const std::unique_ptr<Node> document = MakeNode(NODE_DOCUMENT);
        if (const XMLParseError error = ParseFile(*document, path, {}); error.errorCode != 0)
            Fail(E_FAIL, error.reason);
        auto schema = std::make_shared<const Schema>(ReadSchema(*document, uri));

        const std::scoped_lock lock(mutex_);
        // Copied under the lock: of two threads adding at once, the second starts from the first
        // one's result and loses nothing. The copy shares the schemas themselves.
        auto schemas = std::make_shared<SchemaSet>(*schemas_);
        schemas->insert_or_assign(std::u16string(uri), std::move(schema));
        schemas_ = std::move(schemas);
    }
    bool get(std::u16string_view uri) const override { return Schemas()->contains(uri); }
    int32_t length() const override { return static_cast<int32_t>(Schemas()->size()); }
    std::u16string namespaceURI(int32_t index) const override {
        // One set for the check, the walk and the copy of the key. Separate calls of Schemas()
        // could return different sets, and begin() would then not match the size.
        const auto schemas = Schemas();
        if (index < 0 || static_cast<size_t>(index) >= schemas->size()) throw _com_error(E_INVALIDARG);
        return std::next(schemas->begin(), index)->first;
    }
    std::shared_ptr<const SchemaSet> Schemas() const override {
        const std::scoped_lock lock(mutex_);
        return schemas_;
    }

  private:
    mutable std::mutex mutex_;  // guards the pointer, not the set
    std::shared_ptr<const SchemaSet> schemas_;
};

// Declared ahead because NodeObject needs the prefixes of Document, which itself derives from
// NodeObject.
const SelectionNamespaces& SelectionNamespacesOf(Node& node);

// A node with the interface for its type.
template <class NodeInterface>
class NodeObject : public NodeInterface, public IFreeThreaded, public Node {
  public:
    using Node::Node;

    // Node isn't a COM interface of its own, so its id is compared here; NodeOf depends on that.
    // When nothing matches, `*object` is left null and no reference is counted.
    HRESULT QueryInterface(const GUID& id, void** object) final {
        if (!object) return E_POINTER;
        *object = id == Node::iid ? static_cast<Node*>(this) : com::FindInterface<NodeInterface>(this, id);
        if (!*object) *object = com::FindInterface<IFreeThreaded>(this, id);
        if (!*object) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    // Both COM bases declare AddRef and Release; these overrides lead them to the one count in
    // Node, which also holds the parents.
    uint32_t AddRef() final { return Node::AddRef(); }
    uint32_t Release() final { return Node::Release(); }
    IXMLDOMNode* Interface() final { return this; }

    DOMNodeType nodeType() const final { return Type(); }
    std::u16string nodeName() const final {
        // Text, CDATA, comments and documents have no Name, so they must be dealt with before the
        // default dereferences it.
        switch (Type()) {
            case NODE_TEXT:
                return u"#text";
            case NODE_CDATA_SECTION:
                return u"#cdata-section";
            case NODE_COMMENT:
                return u"#comment";
            case NODE_DOCUMENT:
                return u"#document";
            default:
                return GetName()->written;
        }
    }
    std::u16string baseName() const final {
        return std::u16string(GetName() ? GetName()->Local() : std::u16string_view());
    }
    std::u16string namespaceURI() const final { return std::u16string(NamespaceUri()); }

    _variant_t nodeValue() const final {
        if (Type() == NODE_ELEMENT || Type() == NODE_DOCUMENT) return _variant_t::Null();
        return Value();
    }
    void putNodeValue(const _variant_t& value) final {
        if (Type() == NODE_ELEMENT || Type() == NODE_DOCUMENT)
            Fail(E_FAIL, u"Elements and documents have no value.");
        SetValue(value.ToText());
    }
    std::u16string text() const final { return Text(); }
    void putText(std::u16string_view text) final { SetText(text); }
    std::u16string xml() const final { return xml::Write(*this); }

    // An attribute's Parent() is its element, but to callers it has no parent.
    IXMLDOMNodePtr parentNode() const final { return Type() == NODE_ATTRIBUTE ? nullptr : Wrap(Parent()); }
    IXMLDOMDocument2Ptr ownerDocument() const final;
    IXMLDOMNodePtr firstChild() const final {
        return Children().empty() ? nullptr : Wrap(Children().front().get());
    }
    IXMLDOMNodePtr nextSibling() const final {
        // An attribute's index counts among the attributes, so it must not be used to look into
        // Children().
        if (!Parent() || Type() == NODE_ATTRIBUTE || Index() + 1 == Parent()->Children().size())
            return nullptr;
        return Wrap(Parent()->Children()[Index() + 1].get());
    }
    IXMLDOMNodeListPtr childNodes() const final { return MakeObject<NodeList>(Children()); }
    IXMLDOMNamedNodeMapPtr attributes() const final {
        return Type() == NODE_ELEMENT ? MakeObject<AttributeMap>(Self()) : nullptr;
    }

    IXMLDOMNodePtr insertBefore(const IXMLDOMNodePtr& child, const IXMLDOMNodePtr& before) final {
        Insert(NodeOf(child), before ? &NodeOf(before) : nullptr);
        return child;
    }
    IXMLDOMNodePtr appendChild(const IXMLDOMNodePtr& child) final { return insertBefore(child, nullptr); }
    IXMLDOMNodePtr replaceChild(const IXMLDOMNodePtr& child, const IXMLDOMNodePtr& old) final {
        Replace(NodeOf(old), NodeOf(child));
        return old;
    }
    IXMLDOMNodePtr removeChild(const IXMLDOMNodePtr& child) final {
        Node& node = NodeOf(child);
        // Checked first, because TakeOut removes a node from whatever parent it has.
        if (!IsParentOf(node)) Fail(E_INVALIDARG, u"The node to remove isn't a child here.");
        node.TakeOut();
        return child;
    }
    // The copy has no parent but belongs to the same document as the original, so ownerDocument
    // and the query prefixes work on it at once.
    IXMLDOMNodePtr cloneNode(bool deep) const override {
        return Wrap(HandOut(Clone(deep), Self().OwnerDocument()).Get());
    }

    IXMLDOMNodePtr selectSingleNode(std::u16string_view query) const final {
        const std::vector<Node*> found = Select(Self(), query, SelectionNamespacesOf(Self()), 1);
        return found.empty() ? nullptr : Wrap(found.front());
    }
    IXMLDOMNodeListPtr selectNodes(std::u16string_view query) const final {
        return MakeObject<NodeList>(Select(Self(), query, SelectionNamespacesOf(Self())));
    }

  protected:
    // Reading a node hands out parts of it that can be changed.
    Node& Self() const { return const_cast<NodeObject&>(*this); }
};

class Element final : public NodeObject<IXMLDOMElement> {
  public:
    using NodeObject::NodeObject;

    // The name is compared as written, with its prefix. A missing attribute gives Null, an empty
    // one an empty string.
    _variant_t getAttribute(std::u16string_view name) const override {
        const Node* const attribute = FindAttribute(name);
        return attribute ? _variant_t(attribute->Value()) : _variant_t::Null();
    }
    void setAttribute(std::u16string_view name, const _variant_t& value) override {
        // Converted before anything is touched, so a value that can't become text leaves the
        // element unchanged.
        std::u16string text = value.ToText();
        // An existing attribute keeps its node and its place, and those who hold it see the new
        // value. A new one goes to the end, after MakeName has checked its name.
        if (Node* const attribute = FindAttribute(name))
            attribute->SetValue(std::move(text));
        else
            Adopt(MakeNode(NODE_ATTRIBUTE, MakeName(name), std::move(text)));
    }
    void removeAttribute(std::u16string_view name) override {
        if (Node* const attribute = FindAttribute(name)) attribute->TakeOut();
    }
};

class Document final : public NodeObject<IXMLDOMDocument2> {
  public:
    Document() : NodeObject(NODE_DOCUMENT, nullptr, std::u16string()) {}

    const SelectionNamespaces& Prefixes() const { return prefixes_; }

    // The general version would hand out the copy with this document as its owner; a copied
    // document stands on its own. It takes the query prefixes along but starts with default
    // options, no schemas and no parse error. A shallow copy is empty.
    IXMLDOMNodePtr cloneNode(bool deep) const override {
        const com_ptr<Document> clone = MakeObject<Document>();
        clone->prefixes_ = prefixes_;
        if (deep)
            for (const auto& child : Children())
                clone->Adopt(child->Clone(true));
        return clone;
    }

    void putValidateOnParse(bool on) override { validates_ = on; }
    void putResolveExternals(bool on) override { options_.readsEntities = on; }
    void putPreserveWhiteSpace(bool on) override { options_.keepsBlanks = on; }
    // Null switches the schemas off. A collection that isn't an ISchemaSource raises, and then
    // none are set either. A load fetches its set when it starts, so a change here counts from the
    // next load.
    void putSchemas(const IXMLDOMSchemaCollectionPtr& schemas) override {
        schemas_ = schemas.As<ISchemaSource>();
        if (schemas && !schemas_) throw _com_error(E_INVALIDARG);
    }

    bool load(std::u16string_view path) override {
        return Load([&](const ParseOptions& options) { return ParseFile(*this, path, options); });
    }
    bool loadXML(std::u16string_view text) override {
        return Load([&](const ParseOptions& options) { return ParseText(*this, text, options); });
    }
    XMLParseError parseError() const override { return parseError_; }

    // The result is a snapshot that uses only the keys of the set: the namespaces stand in it with
    // null in place of a schema.
    IXMLDOMSchemaCollectionPtr namespaces() const override {
        SchemaSet known;
        CollectNamespaces(*this, known);
        return MakeObject<SchemaCollection>(std::move(known));
    }
    IXMLDOMElementPtr documentElement() const override {
        // CheckPlace admits one element at the top, so the first is the only one. The cast relies
        // on MakeNode, which makes an Element for NODE_ELEMENT.
        for (const auto& child : Children())
            if (child->Type() == NODE_ELEMENT) return static_cast<Element*>(child.get());
        return nullptr;
    }

    void setProperty(std::u16string_view name, std::u16string_view value) override {
        if (name != u"SelectionNamespaces")
            Fail(E_INVALIDARG, u"Documents have no property '" + std::u16string(name) + u"'.");
        prefixes_ = ReadSelectionNamespaces(value);
    }

    IXMLDOMElementPtr createElement(std::u16string_view name) override {
        return createNode(NODE_ELEMENT, name, {}).As<IXMLDOMElement>();
    }
    IXMLDOMNodePtr createAttribute(std::u16string_view name) override {
        return createNode(NODE_ATTRIBUTE, name, {});
    }
    // The new node stands nowhere yet, but has this document as its owner. For types without a
    // name, such as text, the given name is ignored; for the others a malformed one raises.
    IXMLDOMNodePtr createNode(DOMNodeType type, std::u16string_view name, std::u16string_view uri) override {
        if (type == NODE_DOCUMENT) Fail(E_INVALIDARG, u"A document can't be made by another one.");
        const bool isNamed =
            type == NODE_ELEMENT || type == NODE_ATTRIBUTE || type == NODE_PROCESSING_INSTRUCTION;
        return Wrap(HandOut(MakeNode(type, isNamed ? MakeName(name, uri) : nullptr), this).Get());
    }

  private:
    // The old content goes before parsing begins, so it is lost even when the load fails. Nodes
    // that somebody still holds live on outside the document. Parse errors are kept for parseError
    // and reported as false.
    template <class Parse>
    bool Load(const Parse& parse) {
        while (!Children().empty())
            Children().back()->TakeOut();
        // Holds the set until parsing ends, since the options carry only a plain pointer to it.
        // That pointer goes into a copy of the options, so none is left behind in options_.
        const std::shared_ptr<const SchemaSet> schemas =
            validates_ && schemas_ ? schemas_->Schemas() : nullptr;
        ParseOptions options = options_;
        options.schemas = schemas.get();
        parseError_ = parse(options);
        return parseError_.errorCode == 0;
    }

    // A declaration counts by its value, even if its prefix is never used: `<a xmlns="u"
    // xmlns:p="v"/>` gives u and v. Empty namespaces and repetitions are passed over.
    static void CollectNamespaces(const Node& node, SchemaSet& known) {
        const auto add = [&](std::u16string_view uri) {
            if (!uri.empty() && !known.contains(uri)) known.emplace(uri, nullptr);
        };
        if (node.Type() == NODE_ELEMENT) add(node.NamespaceUri());
        for (const auto& attribute : node.Attributes())
            add(attribute->GetName()->declares ? attribute->Value() : attribute->NamespaceUri());
        for (const auto& child : node.Children())
            CollectNamespaces(*child, known);
    }

    bool validates_ = true;
    ParseOptions options_;  // for loads, which add the schemas
    com_ptr<ISchemaSource> schemas_;
    XMLParseError parseError_;
    // Loading doesn't reset them, so they can be set before or after it.
    SelectionNamespaces prefixes_;
};

const SelectionNamespaces& SelectionNamespacesOf(Node& node) {
    static const SelectionNamespaces none;
    // Null for a free tree that was never given a document. Otherwise it is a node of type
    // NODE_DOCUMENT, which MakeNode and the registered class both create as Document.
    const Node* const document = node.OwnerDocument();
    return document ? static_cast<const Document*>(document)->Prefixes() : none;
}

// Defined down here because the cast needs the complete Document.
template <class NodeInterface>
IXMLDOMDocument2Ptr NodeObject<NodeInterface>::ownerDocument() const {
    return Type() == NODE_DOCUMENT ? nullptr : static_cast<Document*>(Self().OwnerDocument());
}

template <class Object>
HRESULT Create(const GUID& id, void** object) {
    // The temporary pointer lets go at the end of the statement. The reference counted by
    // QueryInterface keeps the object; if the interface is unknown, the object is gone again.
    return MakeObject<Object>()->QueryInterface(id, object);
}

[[maybe_unused]] const bool registered = [] {
    RegisterClass(CLSID_DOMDocument30, Create<Document>);
    RegisterClass(CLSID_XMLSchemaCache30, Create<SchemaCollection>);
    return true;
}();

}  // namespace

// The only place that ties node types to classes; the casts to Element and Document depend on it.
// The node has no references yet: it goes to Adopt, or to HandOut for callers outside. A document
// takes neither name nor value.
std::unique_ptr<Node> MakeNode(DOMNodeType type, NamePtr name, std::u16string value) {
    if (type == NODE_DOCUMENT) return std::make_unique<Document>();
    if (type == NODE_ELEMENT) return std::make_unique<Element>(type, std::move(name), std::move(value));
    return std::make_unique<NodeObject<IXMLDOMNode>>(type, std::move(name), std::move(value));
}

}  // namespace xml
