/*
 * Keeps the tree consistent while nodes are moved, copied and taken out. A node in a tree is owned
 * by its parent's row, a free one that was handed out by its references. While anyone refers to a
 * node, it holds one reference on its parent, and so on up to the top, so a single pointer keeps
 * the whole tree. Insert, Replace and PutAttribute check first and then call Move, which takes the
 * node from its old place and puts it into the new one. Namespaces are written into the names
 * before a node leaves.
 */
#include "platform/xml/Node.h"

#include <utility>

namespace xml {

namespace {

constexpr std::u16string_view kXmlNamespace = u"http://www.w3.org/XML/1998/namespace";

bool MayStandIn(DOMNodeType parent, DOMNodeType child) {
    switch (child) {
        case NODE_ELEMENT:
        case NODE_COMMENT:
        case NODE_PROCESSING_INSTRUCTION:
            return parent == NODE_ELEMENT || parent == NODE_DOCUMENT;
        case NODE_TEXT:
        case NODE_CDATA_SECTION:
            return parent == NODE_ELEMENT;
        // Attributes end here too: they are no children and come in through PutAttribute.
        default:
            return false;
    }
}

void AppendText(const Node& node, std::u16string& text) {
    for (const auto& child : node.Children()) {
        if (child->Type() == NODE_TEXT || child->Type() == NODE_CDATA_SECTION)
            text += child->Value();
        else if (child->Type() == NODE_ELEMENT)
            AppendText(*child, text);
    }
}

}  // namespace

// In `fdt:name` the colon is at 3, so local is 4. Without a colon, npos + 1 wraps to 0. Both
// `xmlns` and `xmlns:fdt` are declarations.
Name::Name(std::u16string_view writtenName, std::u16string_view namespaceUri)
    : written(writtenName),
      uri(namespaceUri),
      local(written.find(u':') + 1),  // 0 without a colon
      declares(written == u"xmlns" || Prefix() == u"xmlns") {}

Node::Node(DOMNodeType type, NamePtr name, std::u16string value)
    : type_(type), name_(std::move(name)), value_(std::move(value)) {}

uint32_t Node::AddRef() {
    const uint32_t before = references_.fetch_add(1, std::memory_order_relaxed);
    // Only the first reference is passed on, and Release gives it back with the last; the parent
    // counts one per referenced child, however many pointers that child has.
    if (before == 0 && parent_) parent_->AddRef();
    return before + 1;
}

uint32_t Node::Release() {
    const uint32_t left = references_.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
        if (parent_)
            parent_->Release();
        else
            std::unique_ptr<Node>(this).reset();
    }
    return left;
}

std::u16string_view Node::NamespaceUri() const {
    if (type_ != NODE_ELEMENT && type_ != NODE_ATTRIBUTE) return {};
    if (!name_->uri.empty()) return name_->uri;
    // A default namespace doesn't apply to attributes, so one without a prefix has none.
    if (type_ == NODE_ATTRIBUTE && (name_->local == 0 || name_->declares)) return {};
    return LookUpNamespace(name_->Prefix());
}

std::u16string_view Node::LookUpNamespace(std::u16string_view prefix) const {
    if (prefix == u"xml") return kXmlNamespace;
    for (const Node* node = this; node; node = node->parent_)
        if (const std::u16string* uri = node->Declared(prefix)) return *uri;
    return {};
}

// What an element declares for a prefix: outright, or through a name on it that was given a namespace.
const std::u16string* Node::Declared(std::u16string_view prefix) const {
    if (type_ != NODE_ELEMENT) return nullptr;
    const std::u16string* implied = nullptr;
    for (const auto& attribute : attributes_) {
        const Name& name = *attribute->name_;
        // An outright declaration wins over the namespaces implied by names, wherever it stands
        // among the attributes.
        if (name.declares && name.DeclaredPrefix() == prefix) return &attribute->value_;
        if (!name.uri.empty() && name.Prefix() == prefix) implied = &name.uri;
    }
    return !name_->uri.empty() && name_->Prefix() == prefix ? &name_->uri : implied;
}

void Node::SetValue(std::u16string value) {
    // A comment may not end in a hyphen either, as it would run into the closing `-->`: "a-b"
    // passes, "a-" and "a--b" don't.
    const bool allowed = type_ == NODE_COMMENT ? value.find(u"--") == value.npos && !value.ends_with(u'-')
                         : type_ == NODE_PROCESSING_INSTRUCTION ? value.find(u"?>") == value.npos
                                                                : true;
    if (!allowed) Fail(E_INVALIDARG, u"A comment or instruction can't hold the characters that end it.");
    value_ = std::move(value);
}

std::u16string Node::Text() const {
    if (type_ != NODE_ELEMENT && type_ != NODE_DOCUMENT) return value_;
    std::u16string text;
    AppendText(*this, text);
    return text;
}

void Node::SetText(std::u16string_view text) {
    if (type_ == NODE_DOCUMENT) Fail(E_FAIL, u"A document holds no text.");
    if (type_ != NODE_ELEMENT) return SetValue(std::u16string(text));
    // From the back, so that no remaining child has to be renumbered. The pointer TakeOut returns
    // is dropped at once, which deletes a child nobody else holds.
    while (!children_.empty())
        children_.back()->TakeOut();
    if (!text.empty()) Adopt(MakeNode(NODE_TEXT, nullptr, std::u16string(text)));
}

Node* Node::FindAttribute(std::u16string_view written) const {
    for (const auto& attribute : attributes_)
        if (attribute->name_->written == written) return attribute.get();
    return nullptr;
}

Node& Node::Top() {
    Node* top = this;
    while (top->parent_)
        top = top->parent_;
    return *top;
}

Node* Node::OwnerDocument() {
    Node& top = Top();
    return top.type_ == NODE_DOCUMENT ? &top : top.home_.Get();
}

// Requires `at` to be within the row or at its end. Everything from there on is renumbered,
// because index_ must match the position in the row. References aren't passed on to this node
// here; Move does that itself.
void Node::Place(std::unique_ptr<Node> node, size_t at) {
    Row& row = RowOf(*node);
    node->parent_ = this;
    row.insert(row.begin() + static_cast<ptrdiff_t>(at), std::move(node));
    for (; at < row.size(); ++at)
        row[at]->index_ = static_cast<uint32_t>(at);
}

// For new nodes without references. One that is already referenced must go through Move, or its
// last Release would take a reference from this node that was never added.
Node& Node::Adopt(std::unique_ptr<Node> node) {
    Node& adopted = *node;
    Place(std::move(node), RowOf(adopted).size());
    return adopted;
}

void Node::CheckPlace(const Node& child, const Node* replaced) const {
    if (!MayStandIn(type_, child.type_)) Fail(E_INVALIDARG, u"A node of this kind can't stand here.");
    for (const Node* node = this; node; node = node->parent_)
        if (node == &child) Fail(E_INVALIDARG, u"A node can't stand inside itself.");
    if (type_ == NODE_DOCUMENT && child.type_ == NODE_ELEMENT)
        for (const auto& other : children_)
            if (other->type_ == NODE_ELEMENT && other.get() != &child && other.get() != replaced)
                Fail(E_FAIL, u"A document has only one top element.");
}

void Node::Insert(Node& child, Node* before) {
    CheckPlace(child, nullptr);
    if (before && !IsParentOf(*before)) Fail(E_INVALIDARG, u"The node to insert before isn't a child here.");
    // Before itself means where it already stands; Move would take it out and then go by its old
    // index.
    if (before != &child) Move(child, before);
}

void Node::Replace(Node& old, Node& child) {
    CheckPlace(child, &old);
    if (!IsParentOf(old)) Fail(E_INVALIDARG, u"The node to replace isn't a child here.");
    if (&old == &child) return;
    // The old node stays until the new one is in, because it marks the place. With b replaced by c
    // in a, b, c, the row becomes a, c, b and then a, c.
    Move(child, &old);
    old.TakeOut();
}

void Node::PutAttribute(Node& attribute) {
    if (type_ != NODE_ELEMENT || attribute.type_ != NODE_ATTRIBUTE)
        Fail(E_INVALIDARG, u"Only elements have attributes.");
    Node* const old = FindAttribute(attribute.name_->written);
    if (old == &attribute) return;
    Move(attribute, old);
    if (old) old->TakeOut();
}

void Node::Move(Node& node, Node* before) {
    // Comes before the index is read, since it can shift `before`. Moving a before c in a, b, c
    // leaves c at 1, and a goes there: b, a, c.
    const com_ptr<Node> moved = node.TakeOut();
    moved->home_ = nullptr;
    AddRef();  // its references hold this one from now on
    // The row owns the node from here on. When `moved` lets go as the last reference, the one
    // added to this node above is given back.
    Place(std::unique_ptr<Node>(moved.Get()), before ? before->index_ : RowOf(node).size());
}

com_ptr<Node> Node::TakeOut() {
    com_ptr<Node> self(this);
    if (!parent_) return self;
    // This and finding the document need the way up through parent_, so both come before it is
    // cut.
    KeepNamespaces();
    home_ = OwnerDocument();
    Node* const parent = std::exchange(parent_, nullptr);
    Row& row = parent->RowOf(*this);
    static_cast<void>(row[index_].release());  // its references own it from now on
    row.erase(row.begin() + index_);
    for (size_t at = index_; at < row.size(); ++at)
        row[at]->index_ = static_cast<uint32_t>(at);
    // Last, because it can delete the parent and the row with it.
    parent->Release();
    return self;
}

// The node's name with the namespace that it has at this place, to be used elsewhere.
NamePtr Node::NameAnywhere() const {
    if (!name_ || !name_->uri.empty()) return name_;
    const std::u16string_view uri = NamespaceUri();
    return uri.empty() ? name_ : std::make_shared<const Name>(name_->written, uri);
}

void Node::KeepNamespaces() {
    // With `<a xmlns="u"><b/></a>`, taking out b gives its name the namespace u, which it could no
    // longer look up afterwards.
    name_ = NameAnywhere();
    for (const auto& attribute : attributes_)
        attribute->KeepNamespaces();
    for (const auto& child : children_)
        child->KeepNamespaces();
}

// Attributes are copied even when the copy isn't deep. Names get their namespaces written in, as
// the copy stands outside the original's surroundings.
std::unique_ptr<Node> Node::Clone(bool deep) const {
    std::unique_ptr<Node> clone = MakeNode(type_, NameAnywhere(), value_);
    clone->attributes_.reserve(attributes_.size());
    for (const auto& attribute : attributes_)
        clone->Adopt(attribute->Clone(false));
    if (deep)
        for (const auto& child : children_)
            clone->Adopt(child->Clone(true));
    return clone;
}

// Ownership passes from the unique_ptr to the reference count; the returned pointer is the first
// reference.
com_ptr<Node> Node::HandOut(std::unique_ptr<Node> node, Node* document) {
    node->home_ = document;
    return com_ptr<Node>(node.release());
}

void Fail(HRESULT hr, std::u16string description) {
    throw _com_error(hr, ErrorInfo{IXMLDOMNode::iid, u"XML", std::move(description)});
}

}  // namespace xml
