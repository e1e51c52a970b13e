/*
 * Bytes become UTF-8 first, then libxml2 reads them and calls back into a Builder, which grows a
 * tree of its own from elements, text, comments and instructions. The callbacks run behind
 * wrappers that catch exceptions, and after the first fault or exception the builder ignores
 * whatever still arrives. Faults are kept as byte offsets in the source and become lines and
 * columns at the end. An optional schema check runs on the finished tree, and only then do the
 * nodes move into the caller's document, so a failed parse leaves nothing in it.
 */
#include "platform/xml/Parser.h"

#include <iconv.h>
#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <cstring>
#include <exception>
#include <optional>
#include <unordered_map>
#include <utility>

#include "platform/files/Files.h"
#include "platform/text/Text.h"
#include "platform/xml/Node.h"

namespace xml {

namespace {

// Parse passes the source's size to libxml2 as an int, so this limit has to stay within an int's
// range.
constexpr size_t kLongest = 16'000'000;     // bytes of a document and the files that it refers to,
                                            // written as they are or with its entities filled in
constexpr size_t kDeepest = 256;            // levels of elements
constexpr size_t kMostNames = 1'000'000;    // bytes of all different ones
constexpr size_t kMostAttributes = 1000;    // of an element and those around it
constexpr size_t kExpansionFactor = 10;     // entities may make a document this many times as long,
constexpr size_t kFreeExpansion = 1000000;  // and this long anyway
constexpr size_t kLongestSourceText = 400;

// libxml2 passes null for what is absent, such as the data of an instruction that has none; here
// that reads as empty text.
std::string_view View(const xmlChar* text) {
    return text ? reinterpret_cast<const char*>(text) : "";
}

// The blank after "<?xml" tells a declaration from an instruction such as "<?xml-stylesheet
// ...?>". The size is tested before source[5] is read. The result is a view into the source.
std::string_view DeclarationOf(std::string_view source) {  // "<?xml ... ?>" at its start, or nothing
    if (!source.starts_with("<?xml") || source.size() < 6 || !std::strchr(" \t\r\n", source[5])) return {};
    const size_t end = source.find("?>");
    return end == source.npos ? std::string_view() : source.substr(0, end + 2);
}

// The value ends at the same kind of quote that opened it, so encoding='ISO-8859-1' gives
// ISO-8859-1. Without the word "encoding" the rest becomes empty and so does the result; without a
// closing quote the value runs to the end of the declaration.
std::string DeclaredEncoding(std::string_view source) {
    std::string_view rest = DeclarationOf(source);
    rest.remove_prefix(std::min(rest.find("encoding"), rest.size()));
    const size_t quote = rest.find_first_of("'\"");
    if (quote == rest.npos) return {};
    return std::string(rest.substr(quote + 1, rest.find(rest[quote], quote + 1) - quote - 1));
}

// Nothing comes back for an encoding that iconv doesn't know, and for bytes that are invalid or
// break off within a character.
std::optional<std::string> Convert(std::string_view bytes, const std::string& encoding) {
    const iconv_t converter = iconv_open("UTF-8", encoding.c_str());
    if (converter == reinterpret_cast<iconv_t>(-1)) return std::nullopt;
    // 10 bytes get room for 44. A buffer that is too small would make iconv fail, and the text
    // would be taken for one that can't be converted.
    std::string converted(bytes.size() * 4 + 4, '\0');  // no encoding packs a character tighter
    char* in = const_cast<char*>(bytes.data());
    char* out = converted.data();
    size_t inLeft = bytes.size();
    size_t outLeft = converted.size();
    const bool done = iconv(converter, &in, &inLeft, &out, &outLeft) != static_cast<size_t>(-1);
    iconv_close(converter);
    if (!done) return std::nullopt;
    converted.resize(converted.size() - outLeft);
    return converted;
}

// The file's text in UTF-8: its byte order mark decides, then its declaration. Nothing: it can't be
// converted.
std::optional<std::string> Decode(std::string bytes) {
    if (bytes.starts_with("\xEF\xBB\xBF")) return bytes.substr(3);
    // The mark stays in the bytes here: the name UTF-16 leaves the byte order open, and the
    // converter learns it from the mark.
    if (bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF")) return Convert(bytes, "UTF-16");
    const std::string encoding = DeclaredEncoding(bytes);
    const std::u16string name = text::ToUpper(text::FromUtf8(encoding));
    // A declaration that could be read up to here isn't UTF-16, whatever it says.
    if (encoding.empty() || name == u"UTF-8" || name.starts_with(u"UTF-16")) return bytes;
    // The declaration is converted along with the rest and goes on naming the old encoding, which
    // is why Parse tells libxml2 to ignore it.
    return Convert(bytes, encoding);
}

// Counts quoted values, one for each attribute. Jumping to the closing quote passes over a '>' or
// the other kind of quote inside a value: <a b="x>y" c='"'> gives 2. A value that is never closed
// counts as well and ends the loop.
size_t CountAttributes(std::string_view tag) {
    size_t count = 0;
    for (size_t at = 0; at < tag.size() && tag[at] != '>'; ++at) {
        if (tag[at] != '"' && tag[at] != '\'') continue;
        at = std::min(tag.find(tag[at], at + 1), tag.size());
        ++count;
    }
    return count;
}

// Whether a start tag has more attributes, or the declaration of one more values, than there may be. It is
// found out before libxml2 reads them: that compares each with all others before it tells of any.
bool HasCrowdedTag(std::string_view source) {
    // At two bytes each, 1000 values fill 2000 bytes, so a tag up to that length can't have too
    // many and isn't counted.
    constexpr size_t kShortest = 2;  // "a|"
    size_t next;
    for (size_t start = source.find('<'); start != source.npos; start = next) {
        next = source.find('<', start + 1);  // a tag holds no other, not even in its values
        const std::string_view tag = source.substr(start, next - start);
        if (tag.size() <= kMostAttributes * kShortest) continue;
        // The alternatives of an enumerated attribute type are separated by bars, so the bars
        // stand for the values of a declaration.
        const size_t count = tag.starts_with("<!ATTLIST") ? static_cast<size_t>(std::ranges::count(tag, '|'))
                                                          : CountAttributes(tag);
        if (count > kMostAttributes) return true;
    }
    return false;
}

// Each byte that doesn't continue a character starts one and counts once; the first byte of a
// four-byte character counts again, for its surrogate pair. Characters of one, three and four
// bytes make 1 + 1 + 2 = 4 units.
size_t CountUnits(std::string_view utf8) {  // of UTF-16
    return static_cast<size_t>(std::ranges::count_if(utf8, [](char c) { return (c & 0xC0) != 0x80; }) +
                               std::ranges::count_if(utf8, [](char c) { return (c & 0xF8) == 0xF0; }));
}

XMLParseError ErrorAt(std::string_view source, size_t offset, int32_t code, std::u16string reason) {
    const std::string_view before = source.substr(0, offset);
    const size_t lineStart = before.rfind('\n') + 1;  // 0 on the first line
    std::string_view line = source.substr(lineStart, source.find_first_of("\r\n", lineStart) - lineStart);
    if (line.size() > kLongestSourceText) {
        const size_t column = before.size() - lineStart;
        // Keeps a window of 400 bytes around the fault: at byte 1000 of its line it begins at byte
        // 800. Near the start of the line it begins with the line.
        line = line.substr(column > kLongestSourceText / 2 ? column - kLongestSourceText / 2 : 0,
                           kLongestSourceText);
    }
    XMLParseError error;
    error.errorCode = code;
    error.line = static_cast<int32_t>(std::ranges::count(before, '\n') + 1);
    error.linepos = static_cast<int32_t>(CountUnits(before.substr(lineStart)) + 1);
    error.filepos = static_cast<int32_t>(CountUnits(before));
    error.reason = std::move(reason);
    error.srcText = text::FromUtf8(line);
    return error;
}

XMLParseError TooLarge() {
    return ErrorAt({}, 0, XML_ERR_NO_MEMORY, u"The document is too large.");
}

// Builds the tree while libxml2 reads. Element and attribute names come with a namespace at once, and all
// that are written alike share it.
class Builder {
  public:
    // Source and options are only referred to and have to outlive the builder. Parse doesn't reset
    // the state below, so each document takes a new builder.
    Builder(std::string_view source, const ParseOptions& options, std::u16string folder = {})
        : source_(source), options_(options), folder_(std::move(folder)) {}

    XMLParseError Parse(Node& document);

    bool IsStopped() const { return fault_ || exception_; }
    void Stop(std::exception_ptr exception) { exception_ = std::move(exception); }
    xmlParserCtxt* MainParser() const { return parser_; }

    void StartElement(xmlParserCtxt& parser, const xmlChar* name, const xmlChar** attributes);
    void EndElement(xmlParserCtxt& parser, const xmlChar* name);
    void Characters(xmlParserCtxt& parser, const xmlChar* text, int length);
    void CData(xmlParserCtxt& parser, const xmlChar* text, int length);
    void Comment(xmlParserCtxt& parser, const xmlChar* text);
    void Instruction(xmlParserCtxt& parser, const xmlChar* target, const xmlChar* data);
    void DeclareEntity(xmlParserCtxt& parser, const xmlChar* name, int type, const xmlChar* publicId,
                       const xmlChar* systemId, xmlChar* content);
    void FetchEntity(xmlParserCtxt& parser, const xmlChar* name);
    void Note(const xmlError& error);

  private:
    // The offset counts bytes of `source_`, also when the fault lies in the text of an entity.
    struct Fault {
        size_t offset;
        int32_t code;
        std::u16string reason;
    };
    struct Scope {  // of one namespace declaration
        std::u16string prefix, uri;
        size_t depth;
    };
    using Names = std::unordered_map<const xmlChar*, NamePtr>;  // libxml2 keeps one copy of each name

    // The first input is the document itself. While an entity is read, the main parser stands at
    // the reference, so that is the place reported. `consumed` adds the bytes that libxml2 has
    // already dropped from its buffer.
    size_t Offset() const {
        const xmlParserInput& input = *parser_->inputTab[0];
        return std::min(source_.size(), input.consumed + static_cast<size_t>(input.cur - input.base));
    }
    // Keeps the first fault, since later ones may only follow from it. It doesn't halt the parser:
    // Call does so once the handler has returned, so a handler that can't go on must return by
    // itself.
    void Refuse(int32_t code, std::u16string reason) {
        if (!fault_) fault_ = Fault{Offset(), code, std::move(reason)};
    }
    void Produce(size_t amount);
    void FlushText();
    Node& Append(std::unique_ptr<Node> node);
    void DeclareNamespaces(const xmlChar** attributes);
    const NamePtr& NameOf(const xmlChar* written, Names& names);
    void CheckTags(std::string_view source) {
        if (HasCrowdedTag(source)) Refuse(XML_ERR_INTERNAL_ERROR, u"An element has too many attributes.");
    }
    std::optional<std::string> ReadEntity(std::string_view systemId);

    const std::string_view source_;
    const ParseOptions& options_;
    const std::u16string folder_;  // that entities are read from; empty: none are

    xmlParserCtxt* parser_ = nullptr;
    std::optional<Fault> fault_;
    std::exception_ptr exception_;  // libxml2 can't pass one on

    // What stands outside of all elements, and the root element. It is kept apart from the
    // document until the parse has succeeded.
    Node::Row top_;
    // The innermost open element; null before the root element starts and after it ends.
    Node* current_ = nullptr;
    size_t depth_ = 0;
    size_t attributes_ = 0;  // of the current element and those around it
    std::vector<Scope> scopes_;
    // Two maps, since the same name without a prefix takes the default namespace as an element but
    // none as an attribute.
    Names elementNames_, attributeNames_;  // as the declarations in `scopes_` have it
    std::string text_;                     // not in the tree yet
    bool keepsBlanks_ = false;
    std::unordered_map<std::string, std::string> unreadEntities_;  // the address by the name
    size_t entityFiles_ = 0;                                       // bytes of those that were read
    size_t produced_ = 0;
    std::vector<std::pair<const Node*, size_t>>
        places_;  // where the elements' tags end, for the schema check
};

void Builder::StartElement(xmlParserCtxt&, const xmlChar* name, const xmlChar** attributes) {
    FlushText();
    if (++depth_ > kDeepest) return Refuse(XML_ERR_INTERNAL_ERROR, u"The elements are nested too deeply.");
    // Declarations come before any name is looked up, because a tag may use a prefix that it
    // declares itself, as <p:a xmlns:p="u"/> does. They are stored with the depth that was just
    // raised.
    DeclareNamespaces(attributes);

    // The reference stays valid through the loop: attribute names go to the other map, and neither
    // map is cleared before the next tag.
    const NamePtr& elementName = NameOf(name, elementNames_);
    if (!elementName) return;
    std::unique_ptr<Node> element = MakeNode(NODE_ELEMENT, elementName);
    size_t size = elementName->written.size() + 3;  // with its brackets
    for (; attributes && attributes[0]; attributes += 2) {
        const NamePtr& attributeName = NameOf(attributes[0], attributeNames_);
        if (!attributeName) return;
        const std::string_view value = View(attributes[1]);
        size += attributeName->written.size() + value.size();
        element->Adopt(MakeNode(NODE_ATTRIBUTE, attributeName, text::FromUtf8(value)));
    }
    Produce(size);
    // The sum covers all open elements until EndElement takes each share off again: with 600
    // attributes on an element and 401 on its child, the child is refused.
    attributes_ += element->Attributes().size();
    if (attributes_ > kMostAttributes)
        return Refuse(XML_ERR_INTERNAL_ERROR, u"An element and those around it have too many attributes.");
    current_ = &Append(std::move(element));
    if (options_.schemas) places_.emplace_back(current_, Offset());
}

void Builder::EndElement(xmlParserCtxt&, const xmlChar*) {
    // The pending text belongs to the element that is closing, so it has to be placed before
    // `current_` moves up.
    FlushText();
    // Scopes are stored in the order of their depth, so if the last isn't from this element, none
    // is. When some go, the names found through them must be looked up again.
    if (!scopes_.empty() && scopes_.back().depth == depth_) {
        std::erase_if(scopes_, [&](const Scope& scope) { return scope.depth == depth_; });
        elementNames_.clear();
        attributeNames_.clear();
    }
    --depth_;
    // `current_` can't be null here: a refused start tag stops the builder, and its end tag never
    // arrives. The root element has no parent yet, so closing it sets `current_` back to null.
    attributes_ -= current_->Attributes().size();
    current_ = current_->Parent();
}

// A default declaration is stored under the empty prefix, which is what an element name without a
// prefix looks for. The name maps are cleared only if the tag declares something, so other tags go
// on sharing names.
void Builder::DeclareNamespaces(const xmlChar** attributes) {
    const size_t before = scopes_.size();
    for (; attributes && attributes[0]; attributes += 2) {
        const std::string_view name = View(attributes[0]);
        if (name == "xmlns")
            scopes_.push_back({u"", text::FromUtf8(View(attributes[1])), depth_});
        else if (name.starts_with("xmlns:"))
            scopes_.push_back({text::FromUtf8(name.substr(6)), text::FromUtf8(View(attributes[1])), depth_});
    }
    if (scopes_.size() == before) return;
    elementNames_.clear();
    attributeNames_.clear();
}

// Null, after refusing, for a prefix that nobody declared.
const NamePtr& Builder::NameOf(const xmlChar* written, Names& names) {
    NamePtr& name = names[written];
    if (name) return name;
    Name candidate(text::FromUtf8(View(written)));
    const std::u16string_view prefix = candidate.Prefix();
    // Declarations and names with the prefix xml keep an empty namespace and need no scope. An
    // attribute without a prefix doesn't take the default namespace.
    if (!candidate.declares && prefix != u"xml" && (candidate.local || &names == &elementNames_)) {
        // The search runs backwards so that the innermost declaration wins: if p is "a" outside
        // and "b" inside, p:x inside gets "b".
        const auto scope = std::find_if(scopes_.rbegin(), scopes_.rend(),
                                        [&](const Scope& declared) { return declared.prefix == prefix; });
        if (scope != scopes_.rend()) candidate.uri = scope->uri;
        // This also refuses a prefix that was declared with an empty namespace. A name without a
        // prefix may stay without one.
        if (candidate.local && candidate.uri.empty()) {
            Refuse(XML_NS_ERR_UNDEFINED_NAMESPACE,
                   u"The prefix of '" + candidate.written + u"' isn't declared.");
            return name;
        }
    }
    return name = std::make_shared<const Name>(std::move(candidate));
}

// One run of text can arrive in several pieces, so they are gathered until something else begins.
// A single piece under xml:space="preserve" keeps the whole run.
void Builder::Characters(xmlParserCtxt& parser, const xmlChar* text, int length) {
    Produce(static_cast<size_t>(length));
    text_.append(reinterpret_cast<const char*>(text), static_cast<size_t>(length));
    keepsBlanks_ = keepsBlanks_ || (parser.space && *parser.space == 1);
}

// Has to run before another node is added or `current_` changes, or the text would land in the
// wrong place. Blanks are judged by the whole run: "\n  " between two tags is dropped, while "\n
// a" is kept with its blanks. Outside of the root element text is dropped.
void Builder::FlushText() {
    if (text_.empty()) return;
    if (current_ &&
        (keepsBlanks_ || options_.keepsBlanks || text_.find_first_not_of(" \t\r\n") != text_.npos))
        current_->Adopt(MakeNode(NODE_TEXT, nullptr, text::FromUtf8(text_)));
    text_.clear();
    keepsBlanks_ = false;
}

void Builder::CData(xmlParserCtxt&, const xmlChar* text, int length) {
    const std::string_view value(reinterpret_cast<const char*>(text), static_cast<size_t>(length));
    Produce(value.size() + 12);  // with its brackets
    FlushText();
    // Stays a node of its own and isn't tested for blanks, so a section of nothing but blanks is
    // kept.
    Append(MakeNode(NODE_CDATA_SECTION, nullptr, text::FromUtf8(value)));
}

void Builder::Comment(xmlParserCtxt& parser, const xmlChar* text) {
    // Comments within the document type declaration have no place in the tree. The same goes for
    // instructions there.
    if (parser.inSubset) return;
    Produce(View(text).size() + 7);  // with its brackets
    FlushText();
    Append(MakeNode(NODE_COMMENT, nullptr, text::FromUtf8(View(text))));
}

void Builder::Instruction(xmlParserCtxt& parser, const xmlChar* target, const xmlChar* data) {
    if (parser.inSubset) return;
    Produce(View(target).size() + View(data).size() + 4);
    FlushText();
    Append(MakeNode(NODE_PROCESSING_INSTRUCTION, std::make_shared<const Name>(text::FromUtf8(View(target))),
                    text::FromUtf8(View(data))));
}

Node& Builder::Append(std::unique_ptr<Node> node) {
    if (current_) return current_->Adopt(std::move(node));
    return *top_.emplace_back(std::move(node));
}

// Without entities a document makes no more text than it is long.
void Builder::Produce(size_t amount) {
    produced_ += amount;
    // A document of 10,000 bytes may make 1,100,000. From 1,500,000 bytes on, 1,000,000 + 10 *
    // 1,500,000 reaches 16,000,000 and the fixed limit takes over. Files that were read for
    // entities raise the allowance like the source does.
    if (produced_ > std::min(kLongest, kFreeExpansion + kExpansionFactor * (source_.size() + entityFiles_)))
        Refuse(XML_ERR_ENTITY_LOOP, u"The entities make too much of the document.");
}

// libxml2 never opens a file: the text of an entity that may be read is declared in place of its address,
// once something refers to it. A reference to any other is an error, since nobody declared it. So is one to a
// parameter entity: they only serve to write declarations, and a few lines of them can keep the parser busy
// for ever.
void Builder::DeclareEntity(xmlParserCtxt& parser, const xmlChar* name, int type, const xmlChar* publicId,
                            const xmlChar* systemId, xmlChar* content) {
    if (type == XML_INTERNAL_PARAMETER_ENTITY || type == XML_EXTERNAL_PARAMETER_ENTITY) return;
    const std::string key(View(name));
    if (unreadEntities_.contains(key)) return;  // the first declaration counts
    if (type == XML_EXTERNAL_GENERAL_PARSED_ENTITY) {
        unreadEntities_.emplace(key, View(systemId));
    } else {
        // Character references in the content are already replaced, so a tag written with &#60;
        // becomes visible only here and not in the check of the source.
        CheckTags(View(content));
        xmlSAX2EntityDecl(&parser, name, type, publicId, systemId, content);
    }
}

void Builder::FetchEntity(xmlParserCtxt& parser, const xmlChar* name) {
    Produce(1);  // a reference takes time, even to nothing
    // Taking the entry out means that a file is tried once. If that fails, the entity stays
    // undeclared and the reference becomes an error.
    const auto unread = unreadEntities_.extract(std::string(View(name)));
    // An earlier declaration may have given the text itself; then it counts, and the address is
    // dropped unread.
    if (!unread || xmlSAX2GetEntity(&parser, name)) return;
    const std::optional<std::string> text = ReadEntity(unread.mapped());
    if (!text) return;
    CheckTags(*text);
    xmlAddDocEntity(parser.myDoc, name, XML_INTERNAL_GENERAL_ENTITY, nullptr, nullptr,
                    reinterpret_cast<const xmlChar*>(text->c_str()));
}

// Only a plain file name is accepted: a slash, backslash or colon would lead to another folder, a
// drive or a URL.
std::optional<std::string> Builder::ReadEntity(std::string_view systemId) {
    if (folder_.empty() || systemId.empty() || systemId.find_first_of("/\\:") != systemId.npos)
        return std::nullopt;
    const std::u16string path = folder_ + text::FromUtf8(systemId);
    // Sizes add up before anything is read: with a document of 10 million bytes, a first file of 4
    // million passes and a second one makes 18 million and is refused. A file without a known size
    // adds nothing and is left to ReadFile.
    entityFiles_ += files::FileSize(path).value_or(0);
    if (source_.size() + entityFiles_ > kLongest) {
        Refuse(XML_ERR_NO_MEMORY, u"The document is too large with the files that it refers to.");
        return std::nullopt;
    }
    files::FileContent file = files::ReadFile(path);
    if (file.error != files::ERROR_SUCCESS) return std::nullopt;
    std::optional<std::string> text = Decode(std::move(file.bytes));
    // The declaration at the top of such a file isn't part of its text, and within the document it
    // would be a syntax error.
    if (text) text->erase(0, DeclarationOf(*text).size());
    return text;
}

void Builder::Note(const xmlError& error) {
    // An entity that isn't declared is only a warning in some documents; to us its text would be missing.
    if (error.level != XML_ERR_FATAL && error.code != XML_WAR_UNDECLARED_ENTITY) return;
    std::u16string reason = text::FromUtf8(error.message ? error.message : "");
    // libxml2 ends its messages with a line break.
    while (reason.ends_with(u'\n'))
        reason.pop_back();
    // Reaching the limit of the dictionary is reported as a lack of memory; the size of the
    // dictionary tells the two apart.
    if (error.code == XML_ERR_NO_MEMORY && xmlDictGetUsage(parser_->dict) > kMostNames)
        reason = u"The document has too many different names.";
    Refuse(error.code, std::move(reason));
}

// Turns a method of Builder into a callback for libxml2. That is C code, which an exception must
// not pass through, so it is stored here and thrown again at the end of Parse.
template <auto Handler, class... Arguments>
void Call(void* context, Arguments... arguments) {
    xmlParserCtxt& parser = *static_cast<xmlParserCtxt*>(context);
    // The parsers that libxml2 makes for entities carry the same pointer, so they all feed one
    // builder.
    Builder& builder = *static_cast<Builder*>(parser._private);
    try {
        if (!builder.IsStopped()) (builder.*Handler)(parser, arguments...);
    } catch (...) {
        builder.Stop(std::current_exception());
    }
    // This is also reached when an earlier error stopped the builder: NoteError only records it,
    // and the next callback halts the parser here.
    if (!builder.IsStopped()) return;
    xmlStopParser(&parser);  // entities are read by parsers of their own
    // Otherwise the main parser would go on behind the reference once the entity's own parser has
    // returned.
    if (&parser != builder.MainParser()) xmlStopParser(builder.MainParser());
}

// FetchEntity first declares the text of an unread entity, so that the ordinary lookup after it
// finds it.
xmlEntity* GetEntity(void* context, const xmlChar* name) {
    Call<&Builder::FetchEntity>(context, name);
    const xmlParserCtxt& parser = *static_cast<xmlParserCtxt*>(context);
    // Without the text, libxml2 has nothing to go on with after a stop.
    return static_cast<Builder*>(parser._private)->IsStopped() ? nullptr : xmlSAX2GetEntity(context, name);
}

void NoteError(void* context, const char*, ...) {
    const xmlParserCtxt& parser = *static_cast<xmlParserCtxt*>(context);
    Builder& builder = *static_cast<Builder*>(parser._private);
    try {
        if (!builder.IsStopped()) builder.Note(parser.lastError);
    } catch (...) {
        builder.Stop(std::current_exception());
    }
}

// Handlers that aren't set here remain libxml2's own. They build the parser's document, which
// keeps the declarations of entities, while elements and text go to the builder alone.
void SetHandlers(xmlSAXHandler& sax) {
    // The first version of the interface hands attributes over in their order, declarations among them.
    sax.initialized = 1;
    sax.startElement = Call<&Builder::StartElement>;
    sax.endElement = Call<&Builder::EndElement>;
    sax.characters = Call<&Builder::Characters>;
    // Blanks take the same way as other text, since FlushText decides which of them stay.
    sax.ignorableWhitespace = sax.characters;
    sax.cdataBlock = Call<&Builder::CData>;
    sax.comment = Call<&Builder::Comment>;
    sax.processingInstruction = Call<&Builder::Instruction>;
    sax.entityDecl = Call<&Builder::DeclareEntity>;
    sax.getEntity = GetEntity;
    sax.reference = nullptr;
    sax.externalSubset = nullptr;
    sax.resolveEntity = nullptr;
    sax.warning = nullptr;
    sax.error = NoteError;
}

XMLParseError Builder::Parse(Node& document) {
    static const bool initialised = (xmlInitParser(), true);
    static_cast<void>(initialised);
    // Freeing a parser doesn't free its document, so the document goes first, while the parser can
    // still tell where it is.
    constexpr auto free = [](xmlParserCtxt* parser) {
        xmlFreeDoc(parser->myDoc);
        xmlFreeParserCtxt(parser);
    };
    if (source_.empty()) return ErrorAt(source_, 0, XML_ERR_DOCUMENT_EMPTY, u"The document is empty.");
    if (source_.size() > kLongest) return TooLarge();
    const std::unique_ptr<xmlParserCtxt, decltype(free)> parser(
        xmlCreateMemoryParserCtxt(source_.data(), static_cast<int>(source_.size())));
    if (!parser) throw std::bad_alloc();

    parser_ = parser.get();
    parser->_private = this;
    SetHandlers(*parser->sax);
    xmlDictSetLimit(parser->dict, kMostNames);
    // Entities are filled in where they are referred to, nothing is fetched from the network, and
    // the declared encoding is ignored because the source is UTF-8 by now.
    xmlCtxtUseOptions(parser.get(), XML_PARSE_NOENT | XML_PARSE_NONET | XML_PARSE_IGNORE_ENC);
    // libxml2 doesn't report the declaration as an instruction, so its node is made here, ahead of
    // all others. It gets this fixed text whatever the source says.
    if (!DeclarationOf(source_).empty())
        Append(
            MakeNode(NODE_PROCESSING_INSTRUCTION, std::make_shared<const Name>(u"xml"), u"version=\"1.0\""));
    CheckTags(source_);
    if (!fault_) xmlParseDocument(parser.get());

    // No frame of libxml2 is left on the stack here, so the exception can go on to the caller. It
    // comes before any fault.
    if (exception_) std::rethrow_exception(exception_);
    // Catches a failure that left no fault behind. After this, a document without a fault is
    // well-formed and has the root element that the schema check relies on.
    if (!fault_ && !parser->wellFormed) Refuse(parser->errNo, u"The document isn't well-formed.");
    if (!fault_ && options_.schemas) {
        const auto root =
            std::ranges::find(top_, NODE_ELEMENT, [](const auto& node) { return node->Type(); });
        if (const auto invalid = Validate(**root, *options_.schemas)) {
            const auto place =
                std::ranges::find(places_, invalid->element, &decltype(places_)::value_type::first);
            // A start tag holds no other '<', so the last one before its end is its beginning: in
            // "<a><b/>" the tag of b ends at 5, and the search from there finds 3.
            fault_ = Fault{source_.rfind('<', place->second), invalid->code, invalid->reason};
        }
    }
    if (fault_) return ErrorAt(source_, fault_->offset, fault_->code, fault_->reason);
    for (std::unique_ptr<Node>& node : top_)
        document.Adopt(std::move(node));
    return {};
}

}  // namespace

// The text is already UTF-16, so an encoding in its declaration has no effect. No folder is
// passed, which leaves entities with an address unread.
XMLParseError ParseText(Node& document, std::u16string_view text, const ParseOptions& options) {
    if (text.starts_with(u'\uFEFF')) text.remove_prefix(1);
    const std::string source = text::ToUtf8(text);
    return Builder(source, options).Parse(document);
}

XMLParseError ParseFile(Node& document, std::u16string_view path, const ParseOptions& options) {
    XMLParseError error;
    // The size is asked first so that a huge file is never loaded. If it can't be told, ReadFile
    // gets to report why.
    if (files::FileSize(path).value_or(0) > kLongest) {
        error = TooLarge();
    } else if (files::FileContent file = files::ReadFile(path); file.error != files::ERROR_SUCCESS) {
        // Packs a system error code into an HRESULT: 2 becomes 0x80070002.
        error.errorCode = Hresult(0x80070000 | file.error);
        error.reason = file.error == files::ERROR_FILE_NOT_FOUND || file.error == files::ERROR_PATH_NOT_FOUND
                           ? u"The file doesn't exist."
                           : u"The file can't be read.";
    } else if (const std::optional<std::string> source = Decode(std::move(file.bytes))) {
        std::u16string folder(path.substr(0, path.find_last_of(u"\\/") + 1));
        // The folder keeps its last separator, so "C:\data\a.xml" gives "C:\data\". For a bare
        // file name it would be empty, which to the builder means that no entities are read; hence
        // the current folder.
        if (folder.empty()) folder = u".\\";
        error = Builder(*source, options, options.readsEntities ? folder : std::u16string()).Parse(document);
    } else {
        error = ErrorAt({}, 0, XML_ERR_UNSUPPORTED_ENCODING, u"The file isn't written in its encoding.");
    }
    if (error.errorCode != 0) error.url = path;
    return error;
}

// The check works on a C string and would end at a null character, taking "a", a null and "b" for
// the valid name "a"; such names are turned down first. Blanks around the name aren't accepted.
bool IsQualifiedName(std::u16string_view name) {
    return name.find(u'\0') == name.npos &&
           xmlValidateQName(reinterpret_cast<const xmlChar*>(text::ToUtf8(name).c_str()), 0) == 0;
}

}  // namespace xml
