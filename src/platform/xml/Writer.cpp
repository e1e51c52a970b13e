/*
 * Turns a node tree into XML text by walking it recursively and appending to one string. Values
 * pass through WriteValue, which escapes by place and drops what XML can't hold. Elements also
 * keep scope_, a stack of the namespace declarations in force: a start tag adds its own and those
 * its names still lack, and they come off again after the end tag. The free function at the end
 * starts the walk with alone set, so a top element also gets what its ancestors declare; children
 * go without it because the stack has all that by then.
 */
#include "platform/xml/Writer.h"

#include <algorithm>
#include <ranges>

#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/xml/Node.h"

namespace xml {

namespace {

using text::IsHighSurrogate;
using text::IsLowSurrogate;

enum class Place { Text, Attribute, Verbatim };

// Empty means that the unit stands as it is or can't be held at all; WriteValue tells the two
// apart. Verbatim places such as comments and CDATA sections know no references, so nothing is
// escaped there.
std::u16string_view Escape(char16_t unit, Place place) {
    if (place == Place::Verbatim) return {};
    switch (unit) {
        case u'&':
            return u"&amp;";
        case u'<':
            return u"&lt;";
        case u'>':
            return u"&gt;";
        // A parser reads a plain carriage return as a line feed; only the reference brings it
        // back.
        case u'\r':
            return u"&#13;";
        case u'"':
            return place == Place::Attribute ? u"&quot;" : u"";
        // In an attribute value a parser turns a plain line feed or tab into a space; in text both
        // survive.
        case u'\n':
            return place == Place::Attribute ? u"&#10;" : u"";
        case u'\t':
            return place == Place::Attribute ? u"&#9;" : u"";
        default:
            return {};
    }
}

// Judges one unit by itself. Half a surrogate pair fails here, so WriteValue has to look for whole
// pairs first.
constexpr bool IsHoldable(char16_t unit) {
    if (unit < 0x20) return unit == u'\t' || unit == u'\n' || unit == u'\r';
    return !IsHighSurrogate(unit) && !IsLowSurrogate(unit) && unit < 0xFFFE;
}

class Writer {
  public:
    std::u16string Take() { return std::move(out_); }

    void Write(const Node& node, bool alone) {
        switch (node.Type()) {
            case NODE_DOCUMENT:
                for (const auto& child : node.Children()) {
                    if (child->Index() > 0) out_ += u'\n';
                    Write(*child, false);
                }
                break;
            case NODE_ELEMENT:
                WriteElement(node, alone);
                break;
            case NODE_ATTRIBUTE:
                WriteAttribute(node.GetName()->written, node.Value());
                break;
            case NODE_TEXT:
                WriteValue(node.Value(), Place::Text);
                break;
            case NODE_CDATA_SECTION:
                WriteCData(node.Value());
                break;
            case NODE_COMMENT:
                out_ += u"<!--";
                WriteValue(node.Value(), Place::Verbatim);
                out_ += u"-->";
                break;
            case NODE_PROCESSING_INSTRUCTION:
                out_.append(u"<?").append(node.GetName()->written).append(u" ");
                WriteValue(node.Value(), Place::Verbatim);
                out_ += u"?>";
                break;
        }
    }

  private:
    // Views, not copies: the strings behind them must last as long as the entry stays in scope_.
    struct Declaration {
        std::u16string_view prefix, uri;
    };

    void WriteElement(const Node& element, bool alone) {
        const size_t outer = scope_.size();
        out_.append(u"<").append(element.GetName()->written);
        std::vector<const Node*> clashing;
        for (const auto& attribute : element.Attributes()) {
            const Name& name = *attribute->GetName();
            // Waits for a prefix from WriteUnderNewPrefixes; under the one it has, it would land
            // in another namespace.
            if (IsClashing(*attribute)) {
                clashing.push_back(attribute.get());
                continue;
            }
            out_ += u' ';
            WriteAttribute(name.written, attribute->Value());
            if (name.declares) scope_.push_back({name.DeclaredPrefix(), attribute->Value()});
        }
        // Comes after the loop because a declaration may follow the names that use it, as when
        // xmlns:p stands behind p:b.
        DeclareWhatItNeeds(element, outer);
        WriteUnderNewPrefixes(clashing);
        // Goes from the nearest ancestor outwards and after the element's own declarations, so
        // that for each prefix the innermost one wins.
        if (alone)
            for (const Node* up = element.Parent(); up && up->Type() == NODE_ELEMENT; up = up->Parent())
                DeclareWhatItOffers(*up);

        if (element.Children().empty()) {
            out_ += u"/>";
        } else {
            out_ += u'>';
            for (const auto& child : element.Children())
                Write(*child, false);
            out_.append(u"</").append(element.GetName()->written).append(u">");
        }
        // The declarations end with their element; its next sibling must not find them.
        scope_.resize(outer);
    }

    // The namespaces that the element's names were given, as far as its surroundings don't declare them.
    void DeclareWhatItNeeds(const Node& element, size_t outer) {
        // Take prefix p with namespace u. If p means u further out, nothing is written; if it
        // means v there, or nothing, xmlns:p is written here. If this element has declared p
        // itself, nothing is added, since a tag can't carry the same attribute twice. The prefix
        // xml is bound by the standard.
        const auto need = [&](const Name& name) {
            if (name.uri.empty() || name.Prefix() == u"xml") return;
            const auto known = Find(name.Prefix());
            const bool here = known && known >= scope_.data() + outer;
            if (!here && !(known && known->uri == name.uri)) Declare({name.Prefix(), name.uri});
        };
        need(*element.GetName());
        for (const auto& attribute : element.Attributes())
            if (!IsClashing(*attribute)) need(*attribute->GetName());
    }

    // On the attribute's element its prefix stands for another namespace.
    static bool IsClashing(const Node& attribute) {
        const Name& name = *attribute.GetName();
        return !name.uri.empty() && attribute.Parent()->LookUpNamespace(name.Prefix()) != name.uri;
    }

    void DeclareWhatItOffers(const Node& ancestor) {
        const auto offer = [&](const Declaration& declaration) {
            if (Find(declaration.prefix)) return;
            if (declaration.uri.empty())
                scope_.push_back(declaration);  // hides what stands further up
            else
                Declare(declaration);
        };
        for (const auto& attribute : ancestor.Attributes())
            if (attribute->GetName()->declares)
                offer({attribute->GetName()->DeclaredPrefix(), attribute->Value()});
        // The name can carry a namespace that no attribute here declares. Attributes are offered
        // first, so for the same prefix they win.
        const Name& name = *ancestor.GetName();
        if (!name.uri.empty()) offer({name.Prefix(), name.uri});
    }

    void WriteUnderNewPrefixes(const std::vector<const Node*>& attributes) {
        // Runs on over all the attributes: with only ns1 in scope, the first two get ns2 and ns3.
        int32_t number = 0;
        for (const Node* attribute : attributes) {
            std::u16string prefix;
            do
                prefix = text::Format(u"ns%d", ++number);
            while (Find(prefix));
            out_ += u' ';
            WriteAttribute(u"xmlns:" + prefix, attribute->GetName()->uri);
            out_ += u' ';
            WriteAttribute(prefix.append(u":").append(attribute->GetName()->Local()), attribute->Value());
        }
    }

    // Searches from the back, so the innermost declaration of a prefix is found. The pointer leads
    // into scope_ and holds only until the next push_back.
    const Declaration* Find(std::u16string_view prefix) const {
        const auto inwards = scope_ | std::views::reverse;
        const auto found = std::ranges::find(inwards, prefix, &Declaration::prefix);
        return found == inwards.end() ? nullptr : &*found;
    }

    void Declare(const Declaration& declaration) {
        out_ += u" xmlns";
        if (!declaration.prefix.empty()) out_.append(u":").append(declaration.prefix);
        out_ += u"=\"";
        WriteValue(declaration.uri, Place::Attribute);
        out_ += u'"';
        scope_.push_back(declaration);
    }

    void WriteAttribute(std::u16string_view name, std::u16string_view value) {
        out_.append(name).append(u"=\"");
        WriteValue(value, Place::Attribute);
        out_ += u'"';
    }

    void WriteCData(std::u16string_view value) {
        constexpr std::u16string_view kEnd = u"]]>";
        out_ += u"<![CDATA[";
        // The end mark is split over two sections: a]]>b becomes one with a]] and one with >b.
        // Moving on by end + 2 leaves the > for the next round.
        for (size_t end; (end = value.find(kEnd)) != value.npos; value.remove_prefix(end + 2)) {
            WriteValue(value.substr(0, end + 2), Place::Verbatim);
            out_ += u"]]><![CDATA[";
        }
        WriteValue(value, Place::Verbatim);
        out_ += kEnd;
    }

    // Copies in runs, with written as the start of what isn't appended yet. For a<b the loop stops
    // at 1, appends a and the escape and sets written to 2; the last line adds b.
    void WriteValue(std::u16string_view value, Place place) {
        size_t written = 0;  // up to here
        for (size_t at = 0; at < value.size(); ++at) {
            const char16_t unit = value[at];
            // Whatever Escape or IsHoldable could object to lies outside this range, so ordinary
            // letters take the short way.
            if (unit > u'>' && unit < 0xD800) continue;
            const std::u16string_view escaped = Escape(unit, place);
            if (escaped.empty()) {
                const bool pair =
                    IsHighSurrogate(unit) && at + 1 < value.size() && IsLowSurrogate(value[at + 1]);
                if (pair) ++at;
                if (pair || IsHoldable(unit)) continue;
            }
            // For a unit that XML can't hold, escaped is empty: the run ends before it, the next
            // starts behind it, and it drops out.
            out_.append(value.substr(written, at - written)).append(escaped);
            written = at + 1;
        }
        out_.append(value.substr(written));
    }

    std::u16string out_;
    std::vector<Declaration> scope_;  // what is declared for the element being written, innermost last
};

}  // namespace

std::u16string Write(const Node& node) {
    Writer writer;
    writer.Write(node, true);
    return writer.Take();
}

}  // namespace xml
