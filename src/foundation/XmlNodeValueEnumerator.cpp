/*
 * Parses a text, runs a query on it and steps through the matches. Load ends with Reset, and
 * MoveNext has to return true before GetValue may read the current node.
 */
#include "foundation/XmlNodeValueEnumerator.h"

#include "foundation/XMLLoader.h"

void CXmlNodeValueEnumerator::Load(std::u16string_view xml, std::u16string_view query, bool validate,
                                   const INamespaceManager& namespaces) {
    document_ = GetXMLLoader()->LoadFromString(xml, validate, namespaces);
    query_ = query;
    Reset();
}

// Runs the query anew; current_ keeps its node until the next MoveNext.
void CXmlNodeValueEnumerator::Reset() {
    nodes_ = document_->selectNodes(query_);
}

bool CXmlNodeValueEnumerator::MoveNext() {
    current_ = nodes_->nextNode();
    return static_cast<bool>(current_);
}

_variant_t CXmlNodeValueEnumerator::GetValue() const {
    return current_->nodeValue();
}
