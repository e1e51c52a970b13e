// Language file: every text is a key with one `locale` element a language.
//
//     <languages><language lcid="1033" code="en"/></languages>
//     <text key="ERROR_TEXT_526"><locale code="en">Invalid XML format</locale></text>
//
// Binary text file, little endian:
//
//     u32   LCID
//     then, up to the end of the file, pairs of
//     text  key          (text = u32 number of UTF-16 units, the units, a zero unit)
//     text  text
#include "foundation/LanguageSupportImpl.h"

#include <cstring>
#include <optional>

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoaderImpl.h"
#include "platform/files/Files.h"

namespace {

class BinaryTextReader {
  public:
    explicit BinaryTextReader(std::string_view bytes) : rest_(bytes) {}

    std::optional<uint32_t> ReadNumber() {
        if (rest_.size() < 4) return std::nullopt;
        uint32_t number = 0;
        for (int i = 3; i >= 0; --i)
            number = number << 8 | static_cast<uint8_t>(rest_[static_cast<size_t>(i)]);
        rest_.remove_prefix(4);
        return number;
    }

    std::optional<std::u16string> ReadText() {
        const auto units = ReadNumber();
        const uint64_t size = 2 * (uint64_t{units.value_or(0)} + 1);  // with the closing zero
        if (!units || rest_.size() < size) return std::nullopt;
        std::u16string text(*units, u'\0');
        std::memcpy(text.data(), rest_.data(), 2 * text.size());
        rest_.remove_prefix(size);
        return text.substr(0, text.find(u'\0'));  // a zero unit ends it early
    }

  private:
    std::string_view rest_;
};

}  // namespace

bool CLanguageSupportImpl::HasText(std::u16string_view key) const {
    const CAutoLock lock(lock_.GetCriticalSection());
    return texts_.contains(key);
}

std::u16string CLanguageSupportImpl::GetText(std::u16string_view key) const {
    const CAutoLock lock(lock_.GetCriticalSection());
    const auto found = texts_.find(key);
    return found != texts_.end() ? found->second : missingTextPrefix_ + std::u16string(key);
}

std::u16string CLanguageSupportImpl::GetErrorTextKey(uint16_t code) const {
    return u"ERROR_TEXT_" + CConversions::to_string(static_cast<uint32_t>(code));
}

std::u16string CLanguageSupportImpl::GetLanguage() const {
    const CAutoLock lock(lock_.GetCriticalSection());
    return language_;
}

void CLanguageSupportImpl::Clear() {
    const CAutoLock lock(lock_.GetCriticalSection());
    texts_.clear();
    source_.clear();
    language_.clear();
}

void CLanguageSupportImpl::SetMissingTextPrefix(std::u16string_view prefix) {
    const CAutoLock lock(lock_.GetCriticalSection());
    missingTextPrefix_ = prefix;
}

void CLanguageSupportImpl::AddText(std::u16string_view key, std::u16string_view text) {
    const CAutoLock lock(lock_.GetCriticalSection());
    texts_.insert_or_assign(std::u16string(key), text);
}

void CLanguageSupportImpl::SetLanguageFromFile(std::u16string_view path, std::u16string_view lcid,
                                               bool keep) {
    const CAutoLock lock(lock_.GetCriticalSection());
    RethrowErrors(u"CLanguageSupportImpl::SetLanguageFromFile", [&] {
        if (path == source_ && lcid == language_) return;
        CXMLLoaderImpl loader;  // of its own, because the global one resolves nothing
        loader.SetResolveExternals(true);
        loader.SetPreserveWhiteSpace(true);
        AddTexts(u"CLanguageSupportImpl::SetLanguage",
                 loader.LoadFromFile(path, false, GetNullNamespaceManager()), lcid, keep);
        source_ = path;
    });
}

void CLanguageSupportImpl::SetLanguageFromString(std::u16string_view xml, std::u16string_view lcid,
                                                 bool keep) {
    const CAutoLock lock(lock_.GetCriticalSection());
    RethrowErrors(u"CLanguageSupportImpl::SetLanguageFromString", [&] {
        CXMLLoaderImpl loader;
        loader.SetPreserveWhiteSpace(true);
        AddTexts(u"CLanguageSupportImpl::SetLanguageFromString",
                 loader.LoadFromString(xml, false, GetNullNamespaceManager()), lcid, keep);
        source_.clear();
    });
}

void CLanguageSupportImpl::AddTexts(const Location& caller, const IXMLDOMDocument2Ptr& document,
                                    std::u16string_view lcid, bool keep) {
    // The texts are looked up here and not by a query: a code from a file may hold quotes.
    const _variant_t language(lcid);
    _variant_t code = _variant_t::Null();
    const IXMLDOMNodeListPtr languages = document->selectNodes(u"//languages/language[@code]");
    while (const auto entry = languages->nextNode().As<IXMLDOMElement>())
        if (code.IsNull() && entry->getAttribute(u"lcid") == language) code = entry->getAttribute(u"code");
    if (code.IsNull()) throw CBaseException(caller, ErrorCode::LanguageNotSupported, language.ToText());

    if (!keep) Clear();
    const IXMLDOMNodeListPtr entries = document->selectNodes(u"//*[@key]/locale");
    while (const auto entry = entries->nextNode().As<IXMLDOMElement>())
        if (entry->getAttribute(u"code") == code)
            AddText(entry->parentNode().As<IXMLDOMElement>()->getAttribute(u"key").ToText(), entry->text());
    language_ = lcid;
}

void CLanguageSupportImpl::SetLanguageFromBinaryFile(std::u16string_view path, bool keep) {
    const CAutoLock lock(lock_.GetCriticalSection());
    RethrowErrors(u"CLanguageSupportImpl::SetLanguageFromBinaryFile", [&] {
        const Location here = u"CLanguageSupportImpl::SetLanguage";
        if (path == source_) return;
        if (files::FileSize(path).value_or(0) > UINT32_MAX)
            throw CBaseException(here, ErrorCode::OutOfMemory);
        const files::FileContent file = files::ReadFile(path);
        if (file.error != files::ERROR_SUCCESS) throw CBaseException(here, static_cast<uint16_t>(file.error));

        if (!keep) Clear();
        BinaryTextReader reader(file.bytes);
        if (file.bytes.size() > 4) {
            language_ = CConversions::to_string(*reader.ReadNumber());
            while (const auto key = reader.ReadText()) {
                const auto text = reader.ReadText();
                if (!text) break;
                AddText(*key, *text);
            }
        }
        source_ = path;
    });
}
