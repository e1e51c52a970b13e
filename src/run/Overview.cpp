/*
 * Prints the data set view by view and finds a parameter's id by its name, both from XML that the
 * DTM returns. GetViewIds takes the views from the layout's navigation area, ReadView joins the
 * layout of a view with its values into captioned groups, and PrintValues decides which values get
 * a line of their own. FindParameter walks the same views but needs only the values. Nothing is
 * kept between calls, so each one asks the DTM again.
 */
#include "run/Overview.h"

#include <algorithm>
#include <map>
#include <vector>

#include "contracts/DtmServices.h"
#include "frame/Documents.h"
#include "platform/text/Numbers.h"
#include "run/Console.h"
#include "run/ParameterText.h"

namespace {

constexpr std::u16string_view kIndent = u"  ";
constexpr size_t kValueColumn = 36, kListColumn = 8;
constexpr size_t kMany = 4;

// What stands below one caption.
struct Group {
    std::u16string caption;
    std::vector<ParameterText> values = {};
};

constexpr int32_t kDataSet = 1;

// The request works on raw BSTRs that belong to the two locals here, so it must not keep them. The
// answer is parsed before they go out of scope.
template <class Request>
IXMLDOMDocument2Ptr Ask(const Request& request) {
    const _bstr_t control(ProgIds::OnlineUI);
    _bstr_t answer;
    request(control.GetBSTR(), answer.GetAddress());
    return LoadDocument(answer.view());
}

IXMLDOMNodeListPtr GetValuesOfView(IParameterAccess& dtm, int32_t viewId) {
    return Ask([&](BSTR control, BSTR* answer) { dtm.GetViewData(control, kDataSet, viewId, answer); })
        ->selectNodes(u"/ViewData/ControlData");
}

std::vector<int32_t> GetViewIds(IParameterAccess& dtm) {
    std::vector<int32_t> viewIds;
    const IXMLDOMNodeListPtr menus = Ask([&](BSTR control, BSTR* answer) {
                                         dtm.GetLayoutDescription(control, kDataSet, answer);
                                     })->selectNodes(u"//NavigationArea//Entry");
    while (const IXMLDOMNodePtr menu = menus->nextNode())
        viewIds.push_back(text::ParseInt32(GetAttribute(menu, u"assignedApplicationViewId"), 10).value);
    return viewIds;
}

// Layout and values come from two requests and are joined by position alone, so both must be for
// the same view.
std::vector<Group> ReadView(IParameterAccess& dtm, int32_t viewId) {
    const IXMLDOMDocument2Ptr layout = Ask([&](BSTR control, BSTR* answer) {
        dtm.GetLayoutDescriptionForView(control, kDataSet, viewId, answer);
    });
    const IXMLDOMNodeListPtr descriptions = GetValuesOfView(dtm, viewId);

    std::vector<Group> groups;
    const IXMLDOMNodeListPtr controls = layout->selectNodes(u"//GenericView/*");
    while (const IXMLDOMNodePtr control = controls->nextNode()) {
        if (control->nodeName() == u"FdtCaptionControl") {
            groups.push_back({GetAttribute(control, u"label")});
        } else if (!GetAttribute(control, u"tag").empty()) {              // pictures have none
            // This has to advance for each control with a tag, also for one that is then skipped.
            // Otherwise the later labels and values would slip by one.
            const IXMLDOMNodePtr description = descriptions->nextNode();  // one a control, in the same order
            if (GetAttribute(description, u"parameterID").empty()) continue;  // the button of a procedure
            ParameterText text(description);
            // Replaced before the text is stored, so no group holds the password itself.
            if (GetAttribute(control, u"isPassword") == u"1") text.value = u"***";
            // Values go to the latest caption, so a caption control has to precede the first
            // parameter.
            groups.back().values.push_back(text);
        }
    }
    // A caption with only pictures or procedure buttons below it would be a heading over nothing.
    std::erase_if(groups, [](const Group& group) { return group.values.empty(); });
    return groups;
}

// Only lengthens: a text that is already longer than the length stays whole.
std::u16string Pad(std::u16string text, size_t length) {
    text.resize(std::max(text.size(), length), u' ');
    return text;
}

// A value that has no room beside its label goes below it.
void PrintValue(Console& console, const ParameterText& text, const std::u16string& indent) {
    // On a console 80 wide the column is 36, on one 40 wide it is 30. At 80, a value of 44
    // characters still fits beside its label and one of 45 goes below.
    const size_t column = std::min(kValueColumn, console.GetWidth() * 3 / 4);
    const std::u16string label = indent + text.label, value = text.GetValueAndUnit();
    if (label.size() < column && column + value.size() <= console.GetWidth())
        return console.Print(Pad(label, column) + value);
    console.Print(label);
    const size_t below = indent.size() + 2 * kIndent.size();
    console.Print(std::u16string(below, u' ') + value, below);
}

// Many indications say the same. Those are told in one go, the rare ones first.
void PrintValues(Console& console, const std::vector<ParameterText>& values, const std::u16string& indent) {
    std::map<std::u16string, std::vector<std::u16string>> indications;  // labels by their value
    for (const ParameterText& text : values)
        if (text.isChoice) indications[text.value].push_back(text.label);
    // The values dropped here aren't lost: the next loop prints a choice on its own line if its
    // value is no longer in the map. Three labels with "Off" thus get three lines, four share one.
    std::erase_if(indications, [](const auto& each) { return each.second.size() < kMany; });

    for (const ParameterText& text : values)
        if (!text.isChoice || !indications.contains(text.value)) PrintValue(console, text, indent);

    // Sorted by the number of labels. It is a multimap because two values can have equally many,
    // and a map would drop one of the lists.
    std::multimap<size_t, std::pair<std::u16string, std::u16string>> lists;
    for (const auto& [value, labels] : indications) {
        std::u16string list;
        for (const std::u16string& label : labels)
            list += (list.empty() ? u"" : u"; ") + label;
        lists.emplace(labels.size(), std::pair(value, list));
    }
    for (const auto& [size, list] : lists)
        console.Print(Pad(indent + list.first + u' ', kListColumn) + list.second, kListColumn);
}

}  // namespace

void PrintOverview(Console& console, IParameterAccess& dtm) {
    for (const int32_t viewId : GetViewIds(dtm)) {
        // The first caption is the menu's own; later ones divide it.
        std::u16string indent;
        // An empty indent marks the first group of a view, which gets a blank line before it. The
        // others are indented by one step, and their values by two.
        for (const Group& group : ReadView(dtm, viewId)) {
            if (indent.empty()) console.Print();
            console.Print(indent + group.caption);
            PrintValues(console, group.values, std::u16string(indent).append(kIndent));
            indent = kIndent;
        }
    }
}

// The views are searched in menu order and the first match wins. The name must match exactly,
// including its case.
int32_t FindParameter(IParameterAccess& dtm, std::u16string_view name) {
    for (const int32_t viewId : GetViewIds(dtm)) {
        const IXMLDOMNodeListPtr values = GetValuesOfView(dtm, viewId);
        while (const IXMLDOMNodePtr value = values->nextNode())
            if (GetAttribute(value, u"name") == name)
                return text::ParseInt32(GetAttribute(value, u"parameterID"), 10).value;
    }
    return 0;
}
