// The one place where XML documents are loaded, and the process-wide cache of the schemas they are checked
// against.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/NamespaceManager.h"
#include "platform/xml/Dom.h"

class CXMLLoader {
  public:
    // `where` names the caller in the error. Both load the text and throw the document away.
    virtual bool IsValid(std::u16string_view where, std::u16string_view xml, bool validate) = 0;
    virtual void Validate(std::u16string_view where, std::u16string_view xml, bool validate) = 0;

    // Never null: a document that can't be loaded raises InvalidXml with the parse error as detail.
    virtual IXMLDOMDocument2Ptr LoadFromFile(std::u16string_view path, bool validate,
                                             const INamespaceManager& namespaces) = 0;
    virtual IXMLDOMDocument2Ptr LoadFromString(std::u16string_view xml, bool validate,
                                               const INamespaceManager& namespaces) = 0;
    virtual std::u16string GetLastErrorText() const = 0;

    virtual void ReleaseSchemaCache() = 0;
    virtual IXMLDOMSchemaCollectionPtr GetSchemaCache() const = 0;
    virtual void SetSchemaCache(const IXMLDOMSchemaCollectionPtr& collection) = 0;
    // Both: true when at least one schema was added.
    virtual bool AddSchemas(std::u16string_view folder, const std::vector<std::u16string>& names) = 0;
    virtual bool AddSchemaFolder(std::u16string_view folder, bool recursive) = 0;
    // Raises InvalidXml for a document that neither declares nor uses the namespace.
    virtual void CheckNamespace(const IXMLDOMDocument2Ptr& document, std::u16string_view uri) const = 0;
    virtual void SetResolveExternals(bool on) = 0;
    virtual ~CXMLLoader() = default;
};

CXMLLoader* GetXMLLoader();

// Load a text for reading, the second one checked against the schemas. Queries may use the prefixes of the
// FDT schemas whatever the document calls them, or others where `namespaces` says so.
IXMLDOMDocument2Ptr LoadXml(std::u16string_view xml,
                            const INamespaceManager& namespaces = GetFdtNamespaceManager());
IXMLDOMDocument2Ptr LoadValidXml(std::u16string_view xml,
                                 const INamespaceManager& namespaces = GetFdtNamespaceManager());
