/*
 * Selects nodes of a tree by a query in a small part of XPath. Parser turns the text into paths of
 * steps with conditions; Follow applies the steps one after the other, each through a Collector,
 * to the nodes that the step before has found. Conditions contain paths, so Holds and Follow call
 * each other. Between steps the nodes stay in document order, each once, and are sorted only when
 * a step can break this. The parsed paths hold views of the query and the namespaces, so both must
 * outlive them.
 */
#include "platform/xml/Selection.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

#include "platform/text/Numbers.h"
#include "platform/xml/Node.h"

namespace xml {

namespace {

struct NameTest {
    std::u16string_view written;  // empty: any name
    std::u16string_view local;    // with `uri`, where the prefix is declared
    std::u16string_view uri;

    // With a declared prefix the namespace decides: x:a in the query finds y:a in the document if
    // both prefixes stand for the same URI. With an undeclared one the name must be written the
    // same.
    bool Matches(const Node& node) const {
        if (written.empty()) return true;
        const Name& name = *node.GetName();
        if (uri.empty()) return name.written == written;
        return name.Local() == local && node.NamespaceUri() == uri;
    }
};

// Step, Condition and Path contain one another. A vector can be declared while its element type is
// incomplete, so this line is enough for Path.
struct Step;
struct Path {
    bool absolute = false;
    std::vector<Step> steps;
};

struct Condition {
    enum Kind { Position, Exists, Equals, Not } kind = Exists;
    // Counted from zero: a[0] is the first a.
    int32_t position = 0;
    Path path;
    std::u16string_view value;
    std::vector<Condition> refused;  // Not: these don't all hold
};

struct Step {
    enum Axis { Self, Parent, Child, Attribute } axis = Child;
    bool deep = false;  // from the node and everything below it
    NameTest name;
    std::vector<Condition> conditions;
    bool counts = false;  // one of them is a position
};

class Parser {
  public:
    Parser(std::u16string_view query, const SelectionNamespaces& namespaces)
        : query_(query), namespaces_(namespaces) {}

    std::vector<Path> Parse() {
        std::vector<Path> paths;
        ParseUnion(paths);
        // Take has already skipped blanks at the end, so what is left can't be read. (a)[0] is
        // refused at the bracket, since parentheses only group whole paths.
        if (at_ < query_.size()) Refuse();
        return paths;
    }

  private:
    static constexpr int kDeepest = 32;  // of conditions in conditions

    void ParseUnion(std::vector<Path>& paths) {
        do {
            if (Take(u"(")) {
                Enter();
                ParseUnion(paths);
                Leave();
                Expect(u")");
            } else {
                paths.push_back(ParsePath());
            }
        } while (Take(u"|"));
    }

    Path ParsePath() {
        Path path;
        // The longer token is tried first, as "/" also fits the start of "//". The same goes for
        // ".." and "." in ParseStep.
        bool deep = Take(u"//");
        path.absolute = deep || Take(u"/");
        if (path.absolute && !deep && !StartsStep()) return path;  // "/": the document itself
        do {
            path.steps.push_back(ParseStep(deep));
            deep = Take(u"//");
        } while (deep || Take(u"/"));
        return path;
    }

    Step ParseStep(bool deep) {
        Step step;
        step.deep = deep;
        if (Take(u".."))
            step.axis = Step::Parent;
        else if (Take(u"."))
            step.axis = Step::Self;
        else {
            if (Take(u"@")) step.axis = Step::Attribute;
            step.name = ParseName();
        }
        // The conditions of all brackets go into one list, in the order written. That matters for
        // positions: a[@x][0] is the first a that has an x, a[0][@x] is the first a, provided it
        // has an x.
        while (Take(u"[")) {
            Enter();
            if (const auto number = ParseNumber()) {
                step.conditions.emplace_back().kind = Condition::Position;
                step.conditions.back().position = *number;
                step.counts = true;
            } else {
                ParseConditions(step.conditions);
            }
            Leave();
            Expect(u"]");
        }
        return step;
    }

    NameTest ParseName() {
        if (Take(u"*")) return {};
        const std::u16string_view written = TakeName();
        // Refusing a digit here keeps positions to brackets of their own: in [@x and 0] or not(0)
        // the 0 would otherwise pass for an element's name.
        if (written.empty() || (written[0] >= u'0' && written[0] <= u'9')) Refuse();
        if (const size_t colon = written.find(u':'); colon != written.npos) {
            const auto declared =
                std::ranges::find(namespaces_, written.substr(0, colon), &SelectionNamespace::prefix);
            if (declared != namespaces_.end()) return {written, written.substr(colon + 1), declared->uri};
        }
        return {written, {}, {}};
    }

    // All of them have to hold, as if each stood in brackets of its own.
    void ParseConditions(std::vector<Condition>& conditions) {
        do
            conditions.push_back(ParseCondition());
        while (TakeWord(u"and"));
    }

    Condition ParseCondition() {
        Condition condition;
        // An element may be called "not" as well. If no parenthesis follows, the parser returns to
        // this place and reads a path.
        const size_t start = at_;
        if (TakeWord(u"not") && Take(u"(")) {
            condition.kind = Condition::Not;
            Enter();
            ParseConditions(condition.refused);
            Leave();
            Expect(u")");
            return condition;
        }
        at_ = start;
        condition.path = ParsePath();
        if (Take(u"=")) {
            condition.kind = Condition::Equals;
            condition.value = ParseText();
        }
        return condition;
    }

    std::u16string_view ParseText() {
        SkipBlanks();
        const char16_t quote = at_ < query_.size() ? query_[at_] : u'\0';
        if (quote != u'\'' && quote != u'"') Refuse();
        // The text runs to the next quote of the same kind. There is no escape, but quotes of the
        // other kind may stand in it.
        const size_t end = query_.find(quote, at_ + 1);
        if (end == query_.npos) Refuse();
        const std::u16string_view value = query_.substr(at_ + 1, end - at_ - 1);
        at_ = end + 1;
        return value;
    }

    // Without a digit it returns nothing and has skipped only blanks, so ParseStep can go on to
    // read conditions from the same place.
    std::optional<int32_t> ParseNumber() {
        SkipBlanks();
        if (at_ == query_.size() || query_[at_] < u'0' || query_[at_] > u'9') return std::nullopt;
        const auto number = text::ParseInt32(query_.substr(at_), 10);
        at_ += number.length;
        return number.value;
    }

    // Whatever isn't listed belongs to a name, including dots, hyphens and the colon after a
    // prefix.
    static bool IsNameUnit(char16_t unit) {
        constexpr std::u16string_view kOthers = u" \t\r\n/|()[]@='\"*,!<>+$";
        return kOthers.find(unit) == kOthers.npos;
    }

    bool StartsStep() {
        SkipBlanks();
        return at_ < query_.size() && (IsNameUnit(query_[at_]) || query_[at_] == u'@' || query_[at_] == u'*');
    }

    std::u16string_view TakeName() {
        SkipBlanks();
        const size_t start = at_;
        while (at_ < query_.size() && IsNameUnit(query_[at_]))
            ++at_;
        return query_.substr(start, at_ - start);
    }

    // Compares the whole name, so "android" isn't taken for "and" and the rest.
    bool TakeWord(std::u16string_view word) {
        const size_t start = at_;
        if (TakeName() == word) return true;
        at_ = start;
        return false;
    }

    bool Take(std::u16string_view token) {
        SkipBlanks();
        if (!query_.substr(at_).starts_with(token)) return false;
        at_ += token.size();
        return true;
    }

    void Expect(std::u16string_view token) {
        if (!Take(token)) Refuse();
    }

    // Keeps at_ from passing the end, where substr(at_) would throw.
    void SkipBlanks() { at_ = std::min(query_.find_first_not_of(u" \t\r\n", at_), query_.size()); }

    // Parentheses, brackets and not(...) share one depth, which bounds the recursion of the parser
    // and later that of Holds.
    void Enter() {
        if (++depth_ > kDeepest) Refuse();
    }
    void Leave() { --depth_; }

    [[noreturn]] void Refuse() const {
        Fail(E_INVALIDARG, u"The query \"" + std::u16string(query_) + u"\" is malformed near \"" +
                               std::u16string(query_.substr(at_)) + u"\".");
    }

    std::u16string_view query_;
    const SelectionNamespaces& namespaces_;
    size_t at_ = 0;
    int depth_ = 0;
};

// Document order: an element before what it holds, its attributes before its children. The deeper
// node is raised to the depth of the other; if they meet, one holds the other and the higher comes
// first. Otherwise both climb until they share a parent, and their places under it decide. A node
// doesn't precede itself, as sort demands.
bool Precedes(const Node* a, const Node* b) {
    const auto countParents = [](const Node* node) {
        size_t count = 0;
        while ((node = node->Parent()))
            ++count;
        return count;
    };
    size_t depthA = countParents(a);
    size_t depthB = countParents(b);
    const bool aIsHigher = depthA < depthB;
    for (; depthA > depthB; --depthA)
        a = a->Parent();
    for (; depthB > depthA; --depthB)
        b = b->Parent();
    if (a == b) return aIsHigher;
    while (a->Parent() != b->Parent()) {
        a = a->Parent();
        b = b->Parent();
    }
    const bool aIsAttribute = a->Type() == NODE_ATTRIBUTE;
    return aIsAttribute != (b->Type() == NODE_ATTRIBUTE) ? aIsAttribute : a->Index() < b->Index();
}

void PutInOrder(std::vector<Node*>& nodes) {
    std::ranges::sort(nodes, Precedes);
    // unique drops only neighbours that are equal, so it depends on the sorting before it.
    const auto repeated = std::ranges::unique(nodes);
    nodes.erase(repeated.begin(), repeated.end());
}

// The nodes must be in document order without repeats; only then is it enough to compare
// neighbours.
bool HasNested(const std::vector<Node*>& ordered) {
    // A node that stands in another one follows it or another one that does.
    return std::ranges::adjacent_find(ordered, [](const Node* outer, const Node* node) {
               while (node && node != outer)
                   node = node->Parent();
               return node == outer;
           }) != ordered.end();
}

bool Holds(const Condition& condition, Node& node);

// Collects what one step selects from one node, in document order.
class Collector {
  public:
    Collector(const Step& step, std::vector<Node*>& found, size_t limit)
        : step_(step), found_(found), limit_(limit) {}

    // True: that's enough.
    bool Visit(Node& node) {
        // Each visited node starts a new count, also in a deep step: //a[0] gives the first a
        // under every parent, not just the first in the document.
        std::vector<int32_t> seen;  // by each condition, among what is selected from this node
        if (step_.counts) seen.resize(step_.conditions.size());

        if (step_.axis == Step::Self && Take(node, seen)) return true;
        if (step_.axis == Step::Parent && node.Parent() && Take(*node.Parent(), seen)) return true;
        if (step_.axis == Step::Attribute)
            for (const auto& attribute : node.Attributes())
                if (step_.name.Matches(*attribute) && Take(*attribute, seen)) return true;
        if (step_.axis != Step::Child && !step_.deep) return false;
        for (const auto& child : node.Children()) {
            if (child->Type() != NODE_ELEMENT) continue;
            // The child is taken before the search goes down into it; the other way round, nodes
            // would come before the one that holds them.
            if (step_.axis == Step::Child && step_.name.Matches(*child) && Take(*child, seen)) return true;
            if (step_.deep && Visit(*child)) return true;
        }
        return false;
    }

  private:
    bool Take(Node& node, std::vector<int32_t>& seen) {
        // Ends at the first condition that fails, so a position counts only nodes that passed
        // everything before it. In a[@x][0], an a without x leaves the count at 0.
        for (size_t i = 0; i < step_.conditions.size(); ++i) {
            const Condition& condition = step_.conditions[i];
            const bool holds = condition.kind == Condition::Position ? seen[i]++ == condition.position
                                                                     : Holds(condition, node);
            if (!holds) return false;
        }
        found_.push_back(&node);
        return found_.size() >= limit_;
    }

    const Step& step_;
    std::vector<Node*>& found_;
    const size_t limit_;
};

// Whether what the step selects from these nodes comes in document order, and each node once.
bool SelectsInOrder(const Step& step, const std::vector<Node*>& nodes) {
    if (step.axis == Step::Parent) return nodes.size() < 2 && !step.deep;  // several nodes can share theirs
    // Starts that stand in one another spoil the order: from a and its child b, all children of a
    // are found before those of b, which belong right after b. A deep step would also find some
    // nodes twice.
    const bool looksBelow = step.axis == Step::Child || step.deep;
    return !looksBelow || !HasNested(nodes);
}

std::vector<Node*> Follow(const Path& path, Node& from, size_t limit) {
    std::vector<Node*> nodes{path.absolute ? &from.Top() : &from};
    for (const Step& step : path.steps) {
        const bool orderly = SelectsInOrder(step, nodes);
        std::vector<Node*> found;
        // The limit applies to the last step alone, as nodes of an earlier one may lead nowhere.
        // It also needs an orderly step: otherwise the first nodes found needn't be the first in
        // the document.
        Collector collector(step, found, orderly && &step == &path.steps.back() ? limit : SIZE_MAX);
        for (Node* node : nodes)
            if (collector.Visit(*node)) break;
        if (!orderly) PutInOrder(found);
        nodes = std::move(found);
    }
    return nodes;
}

// A relative path starts from the node being tested. For Exists one node is enough, so the search
// stops there; for Equals all are collected, as any of them may have the value.
bool Holds(const Condition& condition, Node& node) {
    switch (condition.kind) {
        case Condition::Exists:
            return !Follow(condition.path, node, 1).empty();
        case Condition::Equals:
            return std::ranges::any_of(Follow(condition.path, node, SIZE_MAX), [&](const Node* found) {
                return found->Type() == NODE_ATTRIBUTE ? found->Value() == condition.value
                                                       : found->Text() == condition.value;
            });
        case Condition::Not:
            // not(a and b) holds as soon as one of the two fails.
            return !std::ranges::all_of(condition.refused,
                                        [&](const Condition& refused) { return Holds(refused, node); });
        // Positions are counted in Collector::Take and don't come here.
        default:
            return false;
    }
}

}  // namespace

SelectionNamespaces ReadSelectionNamespaces(std::u16string_view declarations) {
    constexpr std::u16string_view kBlanks = u" \t\r\n";
    constexpr std::u16string_view kStart = u"xmlns:";
    SelectionNamespaces namespaces;
    for (std::u16string_view rest = declarations;;) {
        rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size()));
        if (rest.empty()) return namespaces;
        // For xmlns:a='u' the equals sign is at 7 and the quotes at 8 and 10. The prefix is the
        // one unit from 6, the URI the one from 9, and 11 units are removed before the next round.
        const size_t equals = rest.find(u'=');
        const size_t quote = rest.find_first_not_of(kBlanks, equals == rest.npos ? equals : equals + 1);
        const size_t end = quote == rest.npos ? quote : rest.find(rest[quote], quote + 1);
        // The test of end comes first: it is npos also when the equals sign or the opening quote
        // is missing, and only after it can rest[quote] be read. Since "xmlns:" contains no equals
        // sign, the one found lies behind it and the prefix can't get a negative length.
        if (end == rest.npos || (rest[quote] != u'\'' && rest[quote] != u'"') || !rest.starts_with(kStart))
            Fail(E_INVALIDARG, u"\"" + std::u16string(declarations) + u"\" doesn't declare namespaces.");
        std::u16string_view prefix = rest.substr(kStart.size(), equals - kStart.size());
        prefix = prefix.substr(0, prefix.find_first_of(kBlanks));
        namespaces.push_back(
            {std::u16string(prefix), std::u16string(rest.substr(quote + 1, end - quote - 1))});
        rest.remove_prefix(end + 1);
    }
}

std::vector<Node*> Select(Node& from, std::u16string_view query, const SelectionNamespaces& namespaces,
                          size_t limit) {
    const std::vector<Path> paths = Parser(query, namespaces).Parse();
    std::vector<Node*> found;
    // A single path comes out of Follow in order, so the limit can end the search early. Several
    // have to be followed to the end and merged, as a later path may find an earlier node or the
    // same one again.
    if (paths.size() == 1) {
        found = Follow(paths.front(), from, limit);
    } else {
        for (const Path& path : paths) {
            const std::vector<Node*> some = Follow(path, from, SIZE_MAX);
            found.insert(found.end(), some.begin(), some.end());
        }
        PutInOrder(found);
    }
    // Follow can return more than the limit: a step that needs sorting collects everything, and
    // with a limit of 0 one node is added before the size is tested.
    if (found.size() > limit) found.resize(limit);
    return found;
}

}  // namespace xml
