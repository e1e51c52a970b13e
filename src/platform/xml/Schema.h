// XDR schemas, as frames install them: one file for each namespace "x-schema:" + file name. What is read of
// them (elements in "urn:schemas-microsoft-com:xml-data"; anything else is skipped):
//
//   ElementType     name, content = mixed | eltOnly | textOnly | empty, model = open | closed,
//                   order = seq | one | many (as a rule seq; many for mixed content)
//     AttributeType   as below, for this element only
//     attribute       type, required = no | yes, default
//     element         type, minOccurs = 1 | 0, maxOccurs = 1 | *
//     group           order, minOccurs, maxOccurs; holds elements and groups
//   AttributeType   name, dt:type = string | enumeration | boolean | ui1 | ui4 | i4 | number, dt:values,
//                   required, default
//
// A type with a prefix belongs to the schema of that prefix's namespace, and stands in documents with it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace xml {

class Node;

struct QualifiedName {
    std::u16string uri, local;
};

struct AttributeType {
    std::u16string dataType;
    std::vector<std::u16string> values;  // of an enumeration
    std::optional<std::u16string> defaultValue;
    bool required = false;
};

struct AttributeUse {
    QualifiedName name;
    std::u16string written;  // as a default value is written into a document
    bool foreign = false;    // `type` holds only what the use itself says; the rest stands in its schema
    AttributeType type;
};

enum class Order { Sequence, One, Many };

struct Particle {
    QualifiedName element;  // without a name: a group
    Order order = Order::Sequence;
    std::vector<Particle> parts;
    bool optional = false;
    bool repeated = false;
};

struct ElementType {
    bool allowsText = true;
    bool closed = false;
    Particle content;
    std::vector<AttributeUse> attributes;
};

struct Schema {
    std::map<std::u16string, ElementType, std::less<>> elements;
    std::map<std::u16string, AttributeType, std::less<>> attributes;
};
using SchemaSet = std::map<std::u16string, std::shared_ptr<const Schema>, std::less<>>;  // by namespace

// Raises _com_error when the document isn't a schema.
Schema ReadSchema(const Node& document, std::u16string_view namespaceUri);

struct SchemaFault {
    const Node* element;
    int32_t code;
    std::u16string reason;
};

// Checks an element and everything below it, and fills in the default attributes. Elements of namespaces
// without a schema aren't looked into.
std::optional<SchemaFault> Validate(Node& root, const SchemaSet& schemas);

}  // namespace xml
