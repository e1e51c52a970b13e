// XML as a live tree. Nodes are shared by reference count: an element stays valid after it was removed and
// after its document object is gone, several owners may hold and edit it, and it can move between documents.
// Nodes belong to no apartment; one thread at a time uses a tree.
//
// Operations that fail raise _com_error.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/com/Unknown.h"
#include "platform/com/Variant.h"

enum DOMNodeType : int32_t {
    NODE_ELEMENT = 1,
    NODE_ATTRIBUTE = 2,
    NODE_TEXT = 3,
    NODE_CDATA_SECTION = 4,
    NODE_PROCESSING_INSTRUCTION = 7,
    NODE_COMMENT = 8,
    NODE_DOCUMENT = 9,
};

struct IXMLDOMNode;
struct IXMLDOMElement;
struct IXMLDOMDocument2;
using IXMLDOMNodePtr = com_ptr<IXMLDOMNode>;
using IXMLDOMElementPtr = com_ptr<IXMLDOMElement>;
using IXMLDOMDocument2Ptr = com_ptr<IXMLDOMDocument2>;

// Survives changes of the tree made while walking it.
struct IXMLDOMNodeList : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{2C1E0AB6-3C43-4B1D-8C5E-6C2C7B6E5D01}"_guid;

    virtual int32_t length() const = 0;
    virtual IXMLDOMNodePtr item(int32_t index) const = 0;  // null beyond the end
    virtual IXMLDOMNodePtr nextNode() = 0;                 // null after the last
    virtual void reset() = 0;
};
using IXMLDOMNodeListPtr = com_ptr<IXMLDOMNodeList>;

// The attributes of one element, in document order.
struct IXMLDOMNamedNodeMap : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{2C1E0AB6-3C43-4B1D-8C5E-6C2C7B6E5D02}"_guid;

    virtual int32_t length() const = 0;
    virtual IXMLDOMNodePtr item(int32_t index) const = 0;
    virtual IXMLDOMNodePtr getNamedItem(std::u16string_view name) const = 0;  // null: there is none
    virtual void setNamedItem(const IXMLDOMNodePtr& attribute) = 0;           // replaces in place
};
using IXMLDOMNamedNodeMapPtr = com_ptr<IXMLDOMNamedNodeMap>;

struct IXMLDOMNode : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{2C1E0AB6-3C43-4B1D-8C5E-6C2C7B6E5D03}"_guid;

    virtual DOMNodeType nodeType() const = 0;
    virtual std::u16string nodeName() const = 0;  // qualified; "#text", "#comment", "#document"
    virtual std::u16string baseName() const = 0;  // without prefix
    virtual std::u16string namespaceURI() const = 0;

    virtual _variant_t nodeValue() const = 0;  // null for elements and documents
    virtual void putNodeValue(const _variant_t& value) = 0;
    virtual std::u16string text() const = 0;  // everything below, joined
    virtual void putText(std::u16string_view text) = 0;
    virtual std::u16string xml() const = 0;  // with the namespace declarations that are in scope further up

    virtual IXMLDOMNodePtr parentNode() const = 0;          // the document for its root element
    virtual IXMLDOMDocument2Ptr ownerDocument() const = 0;  // null for a document
    virtual IXMLDOMNodePtr firstChild() const = 0;
    virtual IXMLDOMNodePtr nextSibling() const = 0;
    virtual IXMLDOMNodeListPtr childNodes() const = 0;
    virtual IXMLDOMNamedNodeMapPtr attributes() const = 0;  // null for anything but an element

    // A child that sits elsewhere, in another document too, moves here.
    virtual IXMLDOMNodePtr insertBefore(const IXMLDOMNodePtr& child, const IXMLDOMNodePtr& before) = 0;
    virtual IXMLDOMNodePtr appendChild(const IXMLDOMNodePtr& child) = 0;
    // Returns the old one.
    virtual IXMLDOMNodePtr replaceChild(const IXMLDOMNodePtr& child, const IXMLDOMNodePtr& old) = 0;
    virtual IXMLDOMNodePtr removeChild(const IXMLDOMNodePtr& child) = 0;
    virtual IXMLDOMNodePtr cloneNode(bool deep) const = 0;

    // The small query language is described in xml/Selection.h. A malformed query is an error, finding
    // nothing isn't.
    virtual IXMLDOMNodePtr selectSingleNode(std::u16string_view query) const = 0;
    virtual IXMLDOMNodeListPtr selectNodes(std::u16string_view query) const = 0;
};

struct IXMLDOMElement : IXMLDOMNode {
    using Base = IXMLDOMNode;
    static constexpr GUID iid = "{2C1E0AB6-3C43-4B1D-8C5E-6C2C7B6E5D04}"_guid;

    virtual _variant_t getAttribute(std::u16string_view name) const = 0;  // null when there is none
    virtual void setAttribute(std::u16string_view name, const _variant_t& value) = 0;
    virtual void removeAttribute(std::u16string_view name) = 0;  // a missing one is no failure
};

// Schemas by namespace. Shared between documents; adding and validating may happen on different threads.
struct IXMLDOMSchemaCollection : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{373984C8-B845-449B-91E7-45AC83036ADE}"_guid;

    // Raises for an unusable file.
    virtual void add(std::u16string_view namespaceURI, std::u16string_view path) = 0;
    virtual bool get(std::u16string_view namespaceURI) const = 0;  // is there one?
    virtual int32_t length() const = 0;
    virtual std::u16string namespaceURI(int32_t index) const = 0;
};
using IXMLDOMSchemaCollectionPtr = com_ptr<IXMLDOMSchemaCollection>;

struct XMLParseError {
    int32_t errorCode = 0;  // 0: the last load went well
    int32_t line = 0;
    int32_t linepos = 0;
    int32_t filepos = 0;
    std::u16string reason;
    std::u16string srcText;
    std::u16string url;
};

struct IXMLDOMDocument2 : IXMLDOMNode {
    using Base = IXMLDOMNode;
    static constexpr GUID iid = "{2933BF95-7B36-11D2-B20E-00C04F983E60}"_guid;

    // On by default: documents whose namespace has a schema in `schemas` are checked and get default
    // attributes.
    virtual void putValidateOnParse(bool on) = 0;
    // Entities that a file declares: only files that lie beside it are read, never for texts, never the
    // network.
    virtual void putResolveExternals(bool on) = 0;
    virtual void putPreserveWhiteSpace(bool on) = 0;  // between elements, where it is dropped otherwise
    virtual void putSchemas(const IXMLDOMSchemaCollectionPtr& schemas) = 0;

    virtual bool load(std::u16string_view path) = 0;  // false: see parseError
    virtual bool loadXML(std::u16string_view xml) = 0;
    virtual XMLParseError parseError() const = 0;
    virtual IXMLDOMSchemaCollectionPtr namespaces() const = 0;  // declared or used in the document
    virtual IXMLDOMElementPtr documentElement() const = 0;

    // "SelectionNamespaces": declarations such as xmlns:fdt='x-schema:FDTDataTypesSchema.xml', for queries.
    virtual void setProperty(std::u16string_view name, std::u16string_view value) = 0;

    virtual IXMLDOMElementPtr createElement(std::u16string_view name) = 0;
    virtual IXMLDOMNodePtr createAttribute(std::u16string_view name) = 0;
    virtual IXMLDOMNodePtr createNode(DOMNodeType type, std::u16string_view name,
                                      std::u16string_view namespaceURI) = 0;
};

inline constexpr GUID CLSID_DOMDocument30 = "{F5078F32-C551-11D3-89B9-0000F81FE221}"_guid;
inline constexpr GUID CLSID_XMLSchemaCache30 = "{F5078F34-C551-11D3-89B9-0000F81FE221}"_guid;
