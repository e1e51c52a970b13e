/*
 * Turns an XDR schema document into tables of element and attribute types, and checks element
 * trees against them. Reader collects the attribute types before the element types, whose uses
 * copy from them; an element's content becomes a tree of particles. Validator walks the document
 * from the top down, fills in default attributes as it goes, and hands the declared children of an
 * element to a ContentMatcher. The first fault is kept and ends the walk. Names from other schemas
 * are settled only during validation, by a look-up in the SchemaSet, so schemas can be read in any
 * sequence.
 */
#include "platform/xml/Schema.h"

#include <libxml/xmlerror.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/text/Numbers.h"
#include "platform/xml/Node.h"

namespace xml {

namespace {

constexpr std::u16string_view kSchemaNamespace = u"urn:schemas-microsoft-com:xml-data";
constexpr std::u16string_view kBlanks = u" \t\r\n";
constexpr int kDeepestGroup = 10;  // the time to check a document can double with each level

// The attribute's value by its local name: data types carry a prefix.
std::optional<std::u16string> Get(const Node& element, std::u16string_view name) {
    // Only the local name counts, so both type and dt:type answer to "type"; if an element has
    // both, the first in its list wins.
    for (const auto& attribute : element.Attributes())
        if (!attribute->GetName()->declares && attribute->GetName()->Local() == name)
            return attribute->Value();
    return std::nullopt;
}

bool Has(const Node& element, std::u16string_view name, std::u16string_view value) {
    // A missing attribute equals no value, not even an empty one.
    return Get(element, name) == value;
}

std::vector<std::u16string> Split(std::u16string_view text) {
    std::vector<std::u16string> words;
    while (true) {
        // Both searches yield npos when nothing is found, and the min turns that into the length.
        // " a  b " gives "a" and "b"; the blank left at the end is cut off before the test for
        // empty.
        text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
        if (text.empty()) return words;
        const size_t end = std::min(text.find_first_of(kBlanks), text.size());
        words.emplace_back(text.substr(0, end));
        text.remove_prefix(end);
    }
}

class Reader {
  public:
    explicit Reader(std::u16string_view namespaceUri) : uri_(namespaceUri) {}

    // Good for one call, since the result is moved out. The attribute types must come first,
    // wherever they stand in the file: ReadAttribute copies from schema_.attributes, and a type
    // not yet there would leave the use without data type or default. Of two types with the same
    // name the later replaces the earlier; one without a name is skipped.
    Schema Read(const Node& root) {
        ForEach(root, u"AttributeType", [&](const Node& type) { Add(type, schema_.attributes); });
        ForEach(root, u"ElementType", [&](const Node& type) {
            if (auto name = Get(type, u"name")) schema_.elements[*name] = ReadElement(type);
        });
        return std::move(schema_);
    }

  private:
    using AttributeTypes = std::map<std::u16string, AttributeType, std::less<>>;

    // Looks at direct children only, so an AttributeType inside an ElementType isn't taken for one
    // of the whole schema.
    template <class Action>
    static void ForEach(const Node& parent, std::u16string_view name, const Action& action) {
        for (const auto& child : parent.Children())
            if (child->Type() == NODE_ELEMENT && child->GetName()->Local() == name &&
                child->NamespaceUri() == kSchemaNamespace)
                action(*child);
    }

    static void Add(const Node& type, AttributeTypes& types) {
        if (auto name = Get(type, u"name"))
            types[*name] = {Get(type, u"type").value_or(u""), Split(Get(type, u"values").value_or(u"")),
                            Get(type, u"default"), Has(type, u"required", u"yes")};
    }

    ElementType ReadElement(const Node& type) {
        const std::u16string content = Get(type, u"content").value_or(u"mixed");
        ElementType element;
        element.allowsText = content == u"mixed" || content == u"textOnly";
        element.closed = Has(type, u"model", u"closed");
        element.content = ReadGroup(type, 0);
        // ReadGroup takes a missing order for a sequence; mixed content without one allows its
        // elements in any order and number instead. An order that is written stays as ReadGroup
        // read it.
        if (content == u"mixed" && !Get(type, u"order")) element.content.order = Order::Many;

        // Filled before the uses are read, so that an attribute can name a type declared further
        // down in the same element.
        AttributeTypes own;
        ForEach(type, u"AttributeType", [&](const Node& inner) { Add(inner, own); });
        ForEach(type, u"attribute",
                [&](const Node& use) { element.attributes.push_back(ReadAttribute(use, own)); });
        return element;
    }

    // Lays the use's own default and required flag over the type found by name. A use can make an
    // attribute required, but its required="no" doesn't undo that of the type. A foreign use gets
    // only what it says itself; TypeOf finds the rest.
    AttributeUse ReadAttribute(const Node& use, const AttributeTypes& own) const {
        AttributeUse attribute;
        attribute.written = Get(use, u"type").value_or(u"");
        attribute.name = Resolve(use, attribute.written);
        attribute.foreign = attribute.written.find(u':') != attribute.written.npos;
        if (!attribute.foreign) {
            // The element's own types hide those of the schema with the same name. The type is
            // copied, so the changes below stay with this use.
            for (const AttributeTypes* types : {&own, &schema_.attributes}) {
                const auto found = types->find(attribute.written);
                if (found == types->end()) continue;
                attribute.type = found->second;
                break;
            }
        }
        if (auto value = Get(use, u"default")) attribute.type.defaultValue = value;
        if (Has(use, u"required", u"yes")) attribute.type.required = true;
        return attribute;
    }

    Particle ReadGroup(const Node& group, int depth) {
        // The element type itself has depth 0, so ten groups inside one another are read and the
        // eleventh is refused. This also bounds the recursion of Mentions and ContentMatcher.
        if (depth > kDeepestGroup) Fail(E_FAIL, u"The groups of the schema are nested too deeply.");
        Particle particle = ReadOccurrence(group);
        particle.order = Has(group, u"order", u"one")    ? Order::One
                         : Has(group, u"order", u"many") ? Order::Many
                                                         : Order::Sequence;
        for (const auto& child : group.Children()) {
            if (child->Type() != NODE_ELEMENT || child->NamespaceUri() != kSchemaNamespace) continue;
            if (child->GetName()->Local() == u"element") {
                particle.parts.push_back(ReadOccurrence(*child));
                particle.parts.back().element = Resolve(*child, Get(*child, u"type").value_or(u""));
            } else if (child->GetName()->Local() == u"group") {
                particle.parts.push_back(ReadGroup(*child, depth + 1));
            }
        }
        return particle;
    }

    // Values other than 0 and * leave the usual "exactly once". Both together allow any number,
    // none included.
    static Particle ReadOccurrence(const Node& element) {
        Particle particle;
        particle.optional = Has(element, u"minOccurs", u"0");
        particle.repeated = Has(element, u"maxOccurs", u"*");
        return particle;
    }

    // A name without a prefix belongs to the namespace this schema is read for. A prefix is looked
    // up from the element where it is written, as a declaration holds only from its own element
    // downwards: "x:b" gives the namespace of x and the local name "b".
    QualifiedName Resolve(const Node& place, std::u16string_view written) const {
        const size_t colon = written.find(u':');
        if (colon == written.npos) return {uri_, std::u16string(written)};
        return {std::u16string(place.LookUpNamespace(written.substr(0, colon))),
                std::u16string(written.substr(colon + 1))};
    }

    const std::u16string uri_;
    Schema schema_;
};

// Both limits are inclusive. A double holds all 32-bit integers exactly, so the ranges of ui4 and
// i4 lose nothing.
struct NumberType {
    std::u16string_view name;
    double least, greatest;
    bool whole;
};
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr NumberType kNumberTypes[] = {
    {u"ui1", 0, 255, true},
    {u"ui4", 0, 4294967295.0, true},
    {u"i4", -2147483648.0, 2147483647.0, true},
    {u"number", -kInfinity, kInfinity, false},
};
constexpr std::u16string_view kTruthValues[] = {u"0", u"1", u"false", u"true"};

bool IsValueOf(const AttributeType& type, const std::u16string& value) {
    // Comes before the test for empty: an empty value passes an enumeration only if the list
    // contains it.
    if (type.dataType == u"enumeration") return std::ranges::find(type.values, value) != type.values.end();
    if (value.empty()) return true;  // a number or truth value that nobody has filled in yet
    if (type.dataType == u"boolean") return std::ranges::find(kTruthValues, value) != std::end(kTruthValues);
    const auto number = std::ranges::find(kNumberTypes, type.dataType, &NumberType::name);
    // A string, a missing data type and an unknown one accept everything.
    if (number == std::end(kNumberTypes)) return true;
    const auto parsed = text::ParseDouble(value);
    // The number must take up the whole value, so "12x" fails on its length. For ui1, "255"
    // passes, "256" is above the limit and "1.5" changes when truncated.
    return parsed.length == value.size() && parsed.value >= number->least &&
           parsed.value <= number->greatest && (!number->whole || std::trunc(parsed.value) == parsed.value);
}

bool Is(const Node& element, const QualifiedName& name) {
    return element.GetName()->Local() == name.local && element.NamespaceUri() == name.uri;
}

// Tells whether the content names the element at all, in whatever group and place. CheckContent
// uses it to part the elements whose order matters from those the schema doesn't name there.
bool Mentions(const Particle& particle, const Node& element) {
    if (!particle.element.local.empty()) return Is(element, particle.element);
    return std::ranges::any_of(particle.parts, [&](const Particle& part) { return Mentions(part, element); });
}

// Finds out whether a row of elements fits a type's content. It follows every way to read the row at once: a
// set of positions holds how far the ways have come.
class ContentMatcher {
  public:
    explicit ContentMatcher(std::vector<const Node*> elements) : elements_(std::move(elements)) {}

    // A position is the number of elements read so far, and the row fits if some way reads all of
    // them. A way that got past the last failed comparison has used up the content, so nothing is
    // expected there: for content a and the row a b, the ways end at 1, furthest_ becomes 1 and b
    // is misplaced.
    bool Matches(const Particle& content) {
        const Positions ends = Match(content, {0});
        if (!ends.empty() && ends.back() > furthest_) furthest_ = ends.back(), expected_.clear();
        return !ends.empty() && ends.back() == elements_.size();
    }

    // After a mismatch: where it was found (null: at the end), and what could have stood there.
    const Node* Misplaced() const { return furthest_ < elements_.size() ? elements_[furthest_] : nullptr; }
    const std::u16string& Expected() const { return expected_; }

  private:
    using Positions = std::vector<size_t>;  // in ascending order

    // Keeps the positions sorted and free of repeats, on which binary_search and back() rely.
    static void Add(Positions& positions, size_t position) {
        const auto at = std::ranges::lower_bound(positions, position);
        if (at == positions.end() || *at != position) positions.insert(at, position);
    }

    // Applies optional and repeated around MatchOnce. For a repeated element a, the row a a b and
    // the start 0, it reaches 1, then 2, then nothing, as b isn't a. The result is 1 and 2, and
    // also 0 if the particle is optional.
    Positions Match(const Particle& particle, const Positions& starts) {
        Positions ends = particle.optional ? starts : Positions();
        for (Positions reached = MatchOnce(particle, starts); !reached.empty();) {
            Positions fresh;
            for (const size_t position : reached) {
                if (!std::ranges::binary_search(ends, position)) fresh.push_back(position);
                Add(ends, position);
            }
            // Only positions not seen before are followed further. Otherwise a repeated group that
            // can match nothing would reach the same position for ever.
            reached = particle.repeated && !fresh.empty() ? MatchOnce(particle, fresh) : Positions();
        }
        return ends;
    }

    Positions MatchOnce(const Particle& particle, const Positions& starts) {
        Positions ends;
        if (!particle.element.local.empty()) {
            // A failed comparison is remembered if it lies further on than the earlier ones; at
            // the same place the first name stays. If b or c may follow a, a wrong element there
            // is reported with b expected.
            for (const size_t position : starts) {
                if (position < elements_.size() && Is(*elements_[position], particle.element))
                    ends.push_back(position + 1);
                else if (position > furthest_ || expected_.empty())
                    furthest_ = position, expected_ = particle.element.local;
            }
            return ends;
        }
        switch (particle.order) {
            case Order::Sequence:
                ends = starts;
                for (const Particle& part : particle.parts)
                    ends = Match(part, ends);
                return ends;
            case Order::One:
                for (const Particle& part : particle.parts)
                    for (const size_t position : Match(part, starts))
                        Add(ends, position);
                // A choice without parts reads nothing and passes the starts on; the empty ends
                // would turn down every row.
                return particle.parts.empty() ? starts : ends;
            case Order::Many:  // any of them, in any order and number
                ends = starts;
                // Each round tries all parts from the positions that the last round added, until
                // none is new. With the parts a and b and the row b a, it goes from 0 to 1 to 2.
                // Positions can't exceed the length of the row, so this ends.
                for (Positions reached = starts; !reached.empty();) {
                    Positions fresh;
                    for (const Particle& part : particle.parts)
                        for (const size_t position : Match(part, reached))
                            if (!std::ranges::binary_search(ends, position)) Add(fresh, position);
                    for (const size_t position : fresh)
                        Add(ends, position);
                    reached = fresh;
                }
                return ends;
        }
        return ends;
    }

    const std::vector<const Node*> elements_;
    // The place of the furthest failure, or where the content ended before the row did.
    size_t furthest_ = 0;
    std::u16string expected_;
};

class Validator {
  public:
    explicit Validator(const SchemaSet& schemas) : schemas_(schemas) {}

    // Without a schema for the root's namespace there is nothing to check. A root unknown to its
    // schema is a fault, whereas CheckElement passes over an unknown child, since the content of
    // its parent has already decided whether it may stand there.
    std::optional<SchemaFault> Check(Node& root) {
        const auto schema = schemas_.find(root.NamespaceUri());
        if (schema == schemas_.end() || !schema->second) return std::nullopt;
        if (const ElementType* type = Find(root))
            CheckElement(root, *type);
        else
            Report(root, XML_DTD_UNKNOWN_ELEM, u"The schema doesn't know " + Quote(root) + u".");
        return std::move(fault_);
    }

  private:
    static std::u16string Quote(const Node& node) { return u"'" + node.GetName()->written + u"'"; }

    // Later faults are dropped, so callers needn't ask whether there is one already. The fault
    // points into the checked tree and is of use only while that lives.
    void Report(const Node& element, int32_t code, std::u16string reason) {
        if (!fault_) fault_ = SchemaFault{&element, code, std::move(reason)};
    }

    const Schema* FindSchema(std::u16string_view uri) const {
        const auto schema = schemas_.find(uri);
        return schema == schemas_.end() ? nullptr : schema->second.get();
    }

    const ElementType* Find(const Node& element) const {
        const Schema* const schema = FindSchema(element.NamespaceUri());
        if (!schema) return nullptr;
        const auto type = schema->elements.find(element.GetName()->Local());
        return type == schema->elements.end() ? nullptr : &type->second;
    }

    // Goes down only into children that have a type; whatever lies below another child stays
    // unchecked. The test of fault_ in the loop also ends it before the first child if the element
    // itself has failed.
    void CheckElement(Node& element, const ElementType& type) {
        CheckAttributes(element, type);
        CheckContent(element, type);
        for (const auto& child : element.Children()) {
            if (fault_) return;
            if (child->Type() != NODE_ELEMENT) continue;
            if (const ElementType* childType = Find(*child)) CheckElement(*child, *childType);
        }
    }

    void CheckContent(const Node& element, const ElementType& type) {
        std::vector<const Node*> declared;
        for (const auto& child : element.Children()) {
            // The kind of node decides, not its text: a text node of nothing but blanks counts
            // too.
            if ((child->Type() == NODE_TEXT || child->Type() == NODE_CDATA_SECTION) && !type.allowsText)
                return Report(element, XML_DTD_NOT_PCDATA, Quote(element) + u" can't hold text.");
            if (child->Type() != NODE_ELEMENT) continue;
            // In an open type, elements that the content doesn't mention are left out of the row,
            // so they may stand anywhere between the declared ones.
            if (Mentions(type.content, *child))
                declared.push_back(child.get());
            else if (type.closed)
                return Report(*child, XML_DTD_CONTENT_MODEL,
                              Quote(*child) + u" isn't allowed in " + Quote(element) + u".");
        }
        ContentMatcher matcher(std::move(declared));
        if (matcher.Matches(type.content)) return;
        const std::u16string expected =
            matcher.Expected().empty() ? u"." : u"; expected is '" + matcher.Expected() + u"'.";
        if (const Node* misplaced = matcher.Misplaced())
            Report(*misplaced, XML_DTD_CONTENT_MODEL, Quote(*misplaced) + u" isn't allowed here" + expected);
        else
            Report(element, XML_DTD_CONTENT_MODEL, Quote(element) + u" isn't complete" + expected);
    }

    // Checks the attributes that are there and only then adds the missing ones: FillIn changes the
    // attribute list, which mustn't happen while the loop runs over it.
    void CheckAttributes(Node& element, const ElementType& type) {
        std::vector<bool> present(type.attributes.size());
        for (const auto& attribute : element.Attributes()) {
            const Name& name = *attribute->GetName();
            if (name.declares || name.Prefix() == u"xml") continue;
            const std::u16string_view uri = attribute->NamespaceUri();
            // An attribute without a namespace fits a use written without a prefix, although
            // Resolve gave that use the schema's namespace. One with a namespace must agree with
            // the use in it.
            const auto use = std::ranges::find_if(type.attributes, [&](const AttributeUse& candidate) {
                return candidate.name.local == name.Local() &&
                       (uri.empty() ? !candidate.foreign : uri == candidate.name.uri);
            });
            if (use == type.attributes.end()) {
                if (!type.closed) continue;
                return Report(element, XML_DTD_UNKNOWN_ATTRIBUTE,
                              Quote(element) + u" can't have the attribute " + Quote(*attribute) + u".");
            }
            present[static_cast<size_t>(use - type.attributes.begin())] = true;
            if (!IsValueOf(TypeOf(*use), attribute->Value()))
                return Report(element, XML_DTD_ATTRIBUTE_VALUE,
                              u"The attribute " + Quote(*attribute) + u" can't have this value.");
        }
        for (size_t i = 0; i < present.size(); ++i)
            if (!present[i]) FillIn(element, type.attributes[i]);
    }

    // A default goes before the demand: a required attribute that has one is filled in and not
    // reported. The use's own default beats that of the type.
    void FillIn(Node& element, const AttributeUse& use) {
        const AttributeType& type = TypeOf(use);
        const auto& value = use.type.defaultValue ? use.type.defaultValue : type.defaultValue;
        if (value)
            element.Adopt(MakeNode(
                NODE_ATTRIBUTE,
                std::make_shared<const Name>(use.written, use.foreign ? use.name.uri : std::u16string()),
                *value));
        else if (use.type.required || type.required)
            Report(element, XML_DTD_MISSING_ATTRIBUTE,
                   Quote(element) + u" needs the attribute '" + use.written + u"'.");
    }

    // A use without a prefix already holds its complete type. For a foreign one the other schema
    // is asked at the time of checking; if it or the type isn't there, what the use says has to
    // do, and its empty data type takes any value.
    const AttributeType& TypeOf(const AttributeUse& use) const {
        if (!use.foreign) return use.type;
        const Schema* const schema = FindSchema(use.name.uri);
        if (!schema) return use.type;
        const auto type = schema->attributes.find(use.name.local);
        return type == schema->attributes.end() ? use.type : type->second;
    }

    // Find and TypeOf hand out pointers and references into this set, so it must stay unchanged
    // during Check.
    const SchemaSet& schemas_;
    std::optional<SchemaFault> fault_;
};

}  // namespace

Schema ReadSchema(const Node& document, std::u16string_view namespaceUri) {
    const auto root =
        std::ranges::find(document.Children(), NODE_ELEMENT, [](const auto& child) { return child->Type(); });
    // Only the first element of the document is looked at. The test for the end must come first,
    // as a document without elements has no root to ask.
    if (root == document.Children().end() || (*root)->GetName()->Local() != u"Schema" ||
        (*root)->NamespaceUri() != kSchemaNamespace)
        Fail(E_FAIL, u"The file isn't a schema.");
    return Reader(namespaceUri).Read(**root);
}

std::optional<SchemaFault> Validate(Node& root, const SchemaSet& schemas) {
    return Validator(schemas).Check(root);
}

}  // namespace xml
