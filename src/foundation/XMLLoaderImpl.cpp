/*
 * Parses XML from a file or a text into a new document each time, checks it against a shared
 * schema cache on request, and reports failures by exception, log or flag. Both public loads run
 * through Load, which takes a prepared document from CreateDOMDocument, fills it and then applies
 * the namespaces; IsValid and Validate go the same way through TryLoad. Schemas have to be added
 * or set before a validating load, which otherwise checks only that the text is well-formed. A
 * change to the settings or the cache counts for documents created after it.
 */
#include "foundation/XMLLoaderImpl.h"

#include <set>

#include "foundation/Guards.h"
#include "foundation/Logger.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"

namespace {

// It goes into the log, and the document may hold a password: so it says where the fault is and not what
// stands there.
std::u16string FormatParseError(const XMLParseError& error) {
    // The cast makes a negative code print as plain hex digits: -1 becomes ffffffff.
    std::u16string text =
        text::Format(u"Error #: %x\n Line #: %d\n LinePos #: %d\n Position in File #: %d",
                     static_cast<uint32_t>(error.errorCode), error.line, error.linepos, error.filepos);
    if (!error.reason.empty()) text += u"\n Reason in File #: " + error.reason;
    if (!error.url.empty()) text += u"\n Document URL #: " + error.url;
    return text;
}

// Puts the caller's name in front of the parse error, so that the log entry of IsValid and the
// exception of Validate read alike.
std::u16string DescribeFailure(std::u16string_view where, const CBaseException& error) {
    return u"XML validation at -->" + std::u16string(where) + u"<-- failed!\n" + error.GetDetail();
}

// A folder is read once: links can lead back to one that was read before.
void CollectSchemaFiles(const std::u16string& folder, bool recursive, std::set<std::u16string>& read,
                        std::vector<std::u16string>& paths) {
    // insert reports false for a folder whose resolved path is already in the set. That ends a
    // cycle of links and keeps the files of one folder from being listed twice.
    if (!read.insert(files::ResolveLinks(CombinePath(folder, u""))).second) return;
    for (const files::FolderEntry& entry : files::ListFolder(CombinePath(folder, u""))) {
        // Passes over entries like . and .. as well as files and folders hidden by a leading dot.
        if (entry.name.starts_with(u'.')) continue;
        const std::u16string path = CombinePath(folder, entry.name);
        if (entry.isFolder) {
            if (recursive) CollectSchemaFiles(path, recursive, read, paths);
        } else if (CStringUtilities::ToLower(entry.name).ends_with(u".xml")) {
            // The order of the paths matters later, because AddSchema takes the first of two files
            // with the same name.
            paths.push_back(path);
        }
    }
}

}  // namespace

IXMLDOMDocument2Ptr CXMLLoaderImpl::CreateDOMDocument(bool validate) const {
    const auto document = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
    if (!document)
        throw CBaseException(u"CXMLLoaderImpl::CreateDOMDocument", ErrorCode::ComCreationFailed,
                             u"CLSID_DOMDocument30");
    // Fetched before the lock below is taken, because GetSchemaCache takes the same lock itself.
    const IXMLDOMSchemaCollectionPtr schemas = validate ? GetSchemaCache() : nullptr;
    if (validate && !schemas)
        GetLogger()->Log(LogLevel::Warning, u"", Location(u"CXMLLoaderImpl::LoadFromString").Text(),
                         u"XML validation not possible. Schema cache is not available yet!", u"");
    // Without a schema cache the document is still loaded, only unchecked, so a missing cache
    // doesn't turn every text into an invalid one. These settings go in before the load, because
    // the parser works by them.
    document->putValidateOnParse(static_cast<bool>(schemas));
    document->putSchemas(schemas);
    const CAutoLock lock(lock_.GetCriticalSection());
    // A validating load resolves externals even when resolveExternals_ is false.
    document->putResolveExternals(validate || resolveExternals_);
    document->putPreserveWhiteSpace(preserveWhiteSpace_);
    return document;
}

template <class LoadInto>
IXMLDOMDocument2Ptr CXMLLoaderImpl::Load(const Location& caller, bool validate,
                                         const INamespaceManager& namespaces, const LoadInto& loadInto) {
    IXMLDOMDocument2Ptr document = CreateDOMDocument(validate);
    // loadInto returns false when the parser gives up; the reason then stands in the document
    // itself and has to be read before the document goes.
    if (!loadInto(*document)) {
        const std::u16string error = FormatParseError(document->parseError());
        // Only the storing is locked, not the parsing. The text is that of whichever load failed
        // last on any thread, and a later successful load leaves it standing.
        const CAutoLock lock(lock_.GetCriticalSection());
        lastErrorText_ = error;
        throw CBaseException(caller, ErrorCode::InvalidXml, error);
    }
    namespaces.ApplyToDocument(document);
    return document;
}

IXMLDOMDocument2Ptr CXMLLoaderImpl::LoadFromFile(std::u16string_view path, bool validate,
                                                 const INamespaceManager& namespaces) {
    return Load(u"CXMLLoaderImpl::LoadFromFile", validate, namespaces,
                [&](IXMLDOMDocument2& document) { return document.load(path); });
}

IXMLDOMDocument2Ptr CXMLLoaderImpl::LoadFromString(std::u16string_view xml, bool validate,
                                                   const INamespaceManager& namespaces) {
    return Load(u"CXMLLoaderImpl::LoadFromString", validate, namespaces,
                [&](IXMLDOMDocument2& document) { return document.loadXML(xml); });
}

// Turns an exception of the load into a returned error, which is unset on success. No query runs
// on the document, so it gets no prefixes.
CBaseException CXMLLoaderImpl::TryLoad(std::u16string_view xml, bool validate) {
    return HoldErrors(Location::Plain(u""),
                      [&] { LoadFromString(xml, validate, GetNullNamespaceManager()); });
}

bool CXMLLoaderImpl::IsValid(std::u16string_view where, std::u16string_view xml, bool validate) {
    const CBaseException error = TryLoad(xml, validate);
    if (error.IsSet())
        GetLogger()->Log(LogLevel::Warning, u"", Location(u"CXMLLoaderImpl::IsValid").Text(),
                         error.GetMessage(), DescribeFailure(where, error));
    return !error.IsSet();
}

// Whatever error was held comes out as InvalidXml, with its own detail kept inside the new one.
void CXMLLoaderImpl::Validate(std::u16string_view where, std::u16string_view xml, bool validate) {
    const CBaseException error = TryLoad(xml, validate);
    if (error.IsSet())
        throw CBaseException(u"CXMLLoaderImpl::Validate", ErrorCode::InvalidXml,
                             DescribeFailure(where, error));
}

std::u16string CXMLLoaderImpl::GetLastErrorText() const {
    const CAutoLock lock(lock_.GetCriticalSection());
    return lastErrorText_;
}

// Until schemas are added or set again, validating loads go unchecked and log a warning.
void CXMLLoaderImpl::ReleaseSchemaCache() {
    const CAutoLock lock(lock_.GetCriticalSection());
    lastErrorText_.clear();
    schemaCache_ = nullptr;
}

IXMLDOMSchemaCollectionPtr CXMLLoaderImpl::GetSchemaCache() const {
    const CAutoLock lock(lock_.GetCriticalSection());
    return schemaCache_;
}

void CXMLLoaderImpl::SetSchemaCache(const IXMLDOMSchemaCollectionPtr& collection) {
    const CAutoLock lock(lock_.GetCriticalSection());
    schemaCache_ = collection;
}

void CXMLLoaderImpl::SetResolveExternals(bool on) {
    const CAutoLock lock(lock_.GetCriticalSection());
    resolveExternals_ = on;
}

void CXMLLoaderImpl::SetPreserveWhiteSpace(bool on) {
    const CAutoLock lock(lock_.GetCriticalSection());
    preserveWhiteSpace_ = on;
}

bool CXMLLoaderImpl::AddSchemas(std::u16string_view folder, const std::vector<std::u16string>& names) {
    std::vector<std::u16string> paths;
    for (const std::u16string& name : names)
        paths.push_back(CombinePath(folder, name));
    return AddSchemaFiles(paths);
}

bool CXMLLoaderImpl::AddSchemaFolder(std::u16string_view folder, bool recursive) {
    std::set<std::u16string> read;
    std::vector<std::u16string> paths;
    CollectSchemaFiles(std::u16string(folder), recursive, read, paths);
    return AddSchemaFiles(paths);
}

// Holds the lock for the whole batch, since AddSchema uses schemaCache_ without locking. A false
// result can mean that the cache couldn't be created, that the files failed, or that their names
// were there already.
bool CXMLLoaderImpl::AddSchemaFiles(const std::vector<std::u16string>& paths) {
    const CAutoLock lock(lock_.GetCriticalSection());
    lastErrorText_.clear();
    if (!schemaCache_) schemaCache_ = CreateInstance<IXMLDOMSchemaCollection>(CLSID_XMLSchemaCache30);
    if (!schemaCache_) return false;
    // The |= calls AddSchema for each path; a short-circuiting || would stop after the first
    // success.
    bool added = false;
    for (const std::u16string& path : paths)
        added |= AddSchema(path);
    return added;
}

// The first file of a name wins, whatever folder it lies in.
bool CXMLLoaderImpl::AddSchema(const std::u16string& path) {
    // The key is made from the file name alone: C:\a\FDTDataTypesSchema.xml becomes
    // x-schema:FDTDataTypesSchema.xml, the form in which a document names its schema in xmlns.
    const std::u16string uri = u"x-schema:" + CStringUtilities::AfterLastOf(path, u"\\");
    if (schemaCache_->get(uri)) return false;
    // A file that can't be added is logged with its path and passed over, so that it doesn't keep
    // out the ones after it.
    const CBaseException error =
        HoldErrors(u"CXMLLoaderImpl::AddSchema", [&] { schemaCache_->add(uri, path); });
    if (!error.IsSet()) return true;
    LogError(u"", error);
    GetLogger()->WriteLine(path);
    return false;
}

void CXMLLoaderImpl::CheckNamespace(const IXMLDOMDocument2Ptr& document, std::u16string_view uri) const {
    const IXMLDOMSchemaCollectionPtr namespaces = document->namespaces();
    // A document without a collection counts as one with no namespaces, so the loop is skipped and
    // the exception follows.
    const int32_t count = namespaces ? namespaces->length() : 0;
    for (int32_t i = 0; i < count; ++i)
        if (namespaces->namespaceURI(i) == uri) return;
    throw CBaseException(u"CXMLLoaderImpl::CheckNamespace", ErrorCode::InvalidXml, std::u16string(uri));
}

IXMLDOMDocument2Ptr LoadXml(std::u16string_view xml, const INamespaceManager& namespaces) {
    return GetXMLLoader()->LoadFromString(xml, false, namespaces);
}

IXMLDOMDocument2Ptr LoadValidXml(std::u16string_view xml, const INamespaceManager& namespaces) {
    return GetXMLLoader()->LoadFromString(xml, true, namespaces);
}
