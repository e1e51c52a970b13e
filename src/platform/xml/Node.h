// The tree behind the interfaces of Dom.h: plain nodes that know their place, their names and their
// namespaces.
//
// A node belongs to its parent. While anybody outside holds a node, it holds its parent in turn, and so on up
// to the document: the whole tree stays as long as any part of it is in use. A node that was taken out of its
// tree, or not inserted yet, belongs to its references alone and holds the document it came from.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/xml/Dom.h"

namespace xml {

// A name as it is written, and the namespace it was given. Nodes of a document that are written alike share
// one.
struct Name {
    std::u16string written;  // "fdt:tag"
    std::u16string uri;      // empty: whatever the prefix means at the node's place
    size_t local = 0;        // where the part after the prefix begins
    bool declares = false;   // "xmlns:fdt" or "xmlns": declares a prefix, or the default namespace

    explicit Name(std::u16string_view writtenName, std::u16string_view namespaceUri = {});

    std::u16string_view Local() const { return std::u16string_view(written).substr(local); }
    std::u16string_view Prefix() const {
        return local ? std::u16string_view(written).substr(0, local - 1) : std::u16string_view();
    }
    std::u16string_view DeclaredPrefix() const { return local ? Local() : std::u16string_view(); }
};
using NamePtr = std::shared_ptr<const Name>;

class Node {
  public:
    static constexpr GUID iid = "{2C1E0AB6-3C43-4B1D-8C5E-6C2C7B6E5D0F}"_guid;  // the node of an interface

    using Row = std::vector<std::unique_ptr<Node>>;

    Node(DOMNodeType type, NamePtr name, std::u16string value);
    Node(const Node&) = delete;
    Node& operator=(const Node&) = delete;
    virtual ~Node() = default;

    virtual IXMLDOMNode* Interface() = 0;
    uint32_t AddRef();
    uint32_t Release();

    DOMNodeType Type() const { return type_; }
    const Name* GetName() const { return name_.get(); }  // elements, attributes, processing instructions
    std::u16string_view NamespaceUri() const;
    std::u16string_view LookUpNamespace(std::u16string_view prefix) const;  // as it is declared at this place

    const std::u16string& Value() const { return value_; }
    void SetValue(std::u16string value);
    std::u16string Text() const;  // everything below, joined
    void SetText(std::u16string_view text);

    Node* Parent() const { return parent_; }  // of an attribute: its element
    size_t Index() const { return index_; }   // among its parent's children or attributes
    bool IsParentOf(const Node& child) const {
        return child.parent_ == this && child.type_ != NODE_ATTRIBUTE;
    }
    const Row& Children() const { return children_; }
    const Row& Attributes() const { return attributes_; }
    Node* FindAttribute(std::u16string_view written) const;
    Node& Top();
    Node* OwnerDocument();  // that it stands in or came from; null for nodes that never saw one

    // Appends a new node that nobody else holds.
    Node& Adopt(std::unique_ptr<Node> node);
    // Moves a node here from wherever it sits; null: to the end.
    void Insert(Node& child, Node* before);
    void Replace(Node& old, Node& child);
    void PutAttribute(Node& attribute);  // in the place of the one that is written alike
    // Takes the node out of its parent. It keeps its namespaces and the document it belongs to.
    com_ptr<Node> TakeOut();
    std::unique_ptr<Node> Clone(bool deep) const;
    // Hands a new node out, to be inserted later.
    static com_ptr<Node> HandOut(std::unique_ptr<Node> node, Node* document);

  private:
    Row& RowOf(const Node& child) { return child.type_ == NODE_ATTRIBUTE ? attributes_ : children_; }
    void Place(std::unique_ptr<Node> node, size_t at);
    void CheckPlace(const Node& child, const Node* replaced) const;
    void Move(Node& node, Node* before);
    const std::u16string* Declared(std::u16string_view prefix) const;
    NamePtr NameAnywhere() const;
    void KeepNamespaces();

    const DOMNodeType type_;
    std::atomic<uint32_t> references_{0};  // from outside, and one for all children that have some
    uint32_t index_ = 0;
    Node* parent_ = nullptr;
    com_ptr<Node> home_;  // the document of a node without a parent
    NamePtr name_;
    std::u16string value_;
    Row attributes_;
    Row children_;
};

// Makes the node with the interface for its type.
std::unique_ptr<Node> MakeNode(DOMNodeType type, NamePtr name = nullptr, std::u16string value = {});

[[noreturn]] void Fail(HRESULT hr, std::u16string description);

}  // namespace xml
