// The XML loader over the platform's documents. Loads don't wait for one another.
#pragma once

#include <string>

#include "foundation/Exceptions.h"
#include "foundation/Threading.h"
#include "foundation/XMLLoader.h"

// Each load works on a document of its own, so the lock is held just to read the settings or to
// store an error text, not while parsing. Adding schemas holds it for the whole batch, and a load
// that starts meanwhile waits for that.
class CXMLLoaderImpl : public CXMLLoader {
  public:
    bool IsValid(std::u16string_view where, std::u16string_view xml, bool validate) override;
    void Validate(std::u16string_view where, std::u16string_view xml, bool validate) override;
    IXMLDOMDocument2Ptr LoadFromFile(std::u16string_view path, bool validate,
                                     const INamespaceManager& namespaces) override;
    IXMLDOMDocument2Ptr LoadFromString(std::u16string_view xml, bool validate,
                                       const INamespaceManager& namespaces) override;
    std::u16string GetLastErrorText() const override;

    void ReleaseSchemaCache() override;
    IXMLDOMSchemaCollectionPtr GetSchemaCache() const override;
    void SetSchemaCache(const IXMLDOMSchemaCollectionPtr& collection) override;
    bool AddSchemas(std::u16string_view folder, const std::vector<std::u16string>& names) override;
    bool AddSchemaFolder(std::u16string_view folder, bool recursive) override;
    void CheckNamespace(const IXMLDOMDocument2Ptr& document, std::u16string_view uri) const override;
    void SetResolveExternals(bool on) override;
    void SetPreserveWhiteSpace(bool on);  // that stands alone in an element, for texts; else it is layout

  private:
    // The body stands in the source file, so only code there can instantiate it. loadInto gets the
    // new document and returns whether it could be filled.
    template <class LoadInto>
    IXMLDOMDocument2Ptr Load(const Location& caller, bool validate, const INamespaceManager& namespaces,
                             const LoadInto& loadInto);
    IXMLDOMDocument2Ptr CreateDOMDocument(bool validate) const;
    CBaseException TryLoad(std::u16string_view xml, bool validate);
    bool AddSchemaFiles(const std::vector<std::u16string>& paths);
    // Call it with lock_ held and schemaCache_ set; it checks neither.
    bool AddSchema(const std::u16string& path);

    // Guards the fields below. Take it for each access, also for reading.
    Threading::CCriticalSection lock_;
    // Stays until schemas are added or the cache is released, so a text here doesn't mean that the
    // latest load failed.
    std::u16string lastErrorText_;
    IXMLDOMSchemaCollectionPtr schemaCache_;  // null until the first schema is added
    bool resolveExternals_ = false;           // for loads without validation
    bool preserveWhiteSpace_ = false;
};
