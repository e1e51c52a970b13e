/*
 * Keeps sets of parameter IDs in step with the page documents and writes marks into their nodes.
 * FindLive rebuilds the live set and OnReceived checks arrivals against it, so a new page has to
 * go through FindLive before its arrivals can count. Arrivals outlast a change of page, until
 * AwaitAll.
 */
#include "onlineui/PageValues.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "foundation/XMLUtilities.h"
#include "ui/XmlHelpers.h"

namespace onlineui {

namespace {

std::set<uint32_t> FindIds(const IXMLDOMDocument2Ptr& values, std::u16string_view query) {
    std::set<uint32_t> ids;
    const IXMLDOMNodeListPtr found = values->selectNodes(query);
    for (int32_t i = 0; i < found->length(); ++i)
        ids.insert(StringToULong(found->item(i)->text()));
    return ids;
}

// A setting, also while it has no limit and can't be edited.
bool IsBreakoutTorque(const IXMLDOMNodePtr& value) {
    return SelectNodeValue(value, u"./@openBreakoutSetting") == u"1";
}

void MarkAsAwaited(const IXMLDOMNodePtr& value) {
    CXMLUtilities::SetAttributeValue(value, {}, u"awaited", u"1");
}

}  // namespace

std::set<uint32_t> CPageValues::FindAll(const IXMLDOMDocument2Ptr& values) {
    return FindIds(values, u"//*/@parameterID");
}

void CPageValues::MarkAsOld(const IXMLDOMDocument2Ptr& values) {
    const IXMLDOMNodeListPtr live = values->selectNodes(u"//*[@refreshing='1']");
    for (int32_t i = 0; i < live->length(); ++i) {
        const IXMLDOMNodePtr value = live->item(i);
        CXMLUtilities::SetAttributeValue(value, {}, u"refreshing", u"0");
        if (!IsBreakoutTorque(value)) MarkAsAwaited(value);
    }
}

// What nobody reads is computed from the others, so it waits for all of them.
void CPageValues::FindLive(const IXMLDOMDocument2Ptr& page) {
    live_.clear();
    // Marked only after the loop, since a computed value may stand before one that it waits for.
    std::vector<IXMLDOMNodePtr> awaited, computed;
    const IXMLDOMNodeListPtr found = page->selectNodes(u"//*[@refreshing='1']");
    for (int32_t i = 0; i < found->length(); ++i) {
        const IXMLDOMNodePtr value = found->item(i);
        if (SelectNodeValue(value, u"./@handling") == u"ParameterHandlingNone") {
            computed.push_back(value);
            continue;
        }
        const uint32_t id = StringToULong(SelectNodeValue(value, u"./@parameterID"));
        live_.insert(id);
        if (!arrived_.contains(id) && !IsBreakoutTorque(value)) awaited.push_back(value);
    }
    // With 3 and 7 live and only 3 arrived, 7 and the computed values are marked; once both have
    // arrived, none is.
    if (!awaited.empty()) std::ranges::for_each(computed, MarkAsAwaited);
    std::ranges::for_each(awaited, MarkAsAwaited);
}

bool CPageValues::OnReceived(uint32_t id) {
    const bool isNew = arrived_.insert(id).second;
    // The ID is kept even when it isn't live. With {3, 7} live and 3 arrived, 7 gives true and a
    // second 7 gives false.
    return isNew && IsLive(id) && std::ranges::includes(arrived_, live_);
}

std::set<uint32_t> CPageValues::TakeMissing(const IXMLDOMDocument2Ptr& page) {
    // With {4, 5} requested and {5, 6} now missing, the result is {6}. 4 is forgotten, so it is
    // asked for again should it go missing later.
    const std::set<uint32_t> before =
        std::exchange(requested_, FindIds(page, u"//*[@available='0']/@parameterID"));
    std::set<uint32_t> missing;
    std::ranges::set_difference(requested_, before, std::inserter(missing, missing.end()));
    return missing;
}

bool CPageValues::AskAnew() {
    // Emptying the set makes the next TakeMissing return all that its page lacks.
    return !std::exchange(requested_, {}).empty();
}

}  // namespace onlineui
