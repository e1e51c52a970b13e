/*
 * Makes views of the ApplicationArea of a layout and hands them to the controller. BuildViews
 * walks the area's children and compares each one's shape with that of the view already standing
 * under its id. Only a new or changed element goes on to BuildView, which makes a single page or a
 * tabbed container, with BuildPage filling each page with controls. A view that stands unchanged
 * keeps its windows and whatever is in them.
 */
#include "ui/LayoutDescriptionParser.h"

#include <algorithm>

#include "foundation/Guards.h"
#include "foundation/XMLUtilities.h"
#include "ui/UIController.h"
#include "ui/XmlHelpers.h"
#include "ui/controls/ControlFactory.h"

namespace {

int32_t ReadViewId(const IXMLDOMNodePtr& element) {
    return static_cast<int32_t>(StringToULong(SelectNodeValue(element, u"./@viewId")));
}

// Labels get the width that the widest of them needs, when the element asks for that.
int32_t GetLabelWidth(const IXMLDOMNodePtr& element, int32_t usual) {
    const std::u16string isMeasured = SelectNodeValue(element, u"./@autoSizeLables");
    if (isMeasured != u"1" && isMeasured != u"true") return usual;
    int32_t widest = 0;
    // Only labels of direct children count. If there are none, the result is 0, not the usual
    // width.
    const IXMLDOMNodeListPtr labels = element->selectNodes(u"./*/@label");
    for (int32_t i = 0; i < labels->length(); ++i)
        widest = std::max(widest, MeasureText(labels->item(i)->text()).width);
    return widest;
}

// A page in a tabbed container inherits the container's label width, unless it asks for measuring
// itself. Its window has to exist before the controls are made, as they are created for this view.
std::unique_ptr<CGenericApplicationView> BuildPage(const IXMLDOMNodePtr& element, HWND parent,
                                                   int32_t labelWidth, CUIController& controller) {
    auto view =
        std::make_unique<CGenericApplicationView>(ReadViewId(element), GetLayoutShape(element), controller);
    view->Create(parent);
    view->SetLabelWidth(GetLabelWidth(element, labelWidth));
    view->SetLayoutManager(GetLayoutManager(SelectNodeValue(element, u"./@layoutManager", u"DummyLayout"),
                                            SelectNodeValue(element, u"./@verticalDivider", u"0") != u"0"));
    const IXMLDOMNodeListPtr children = element->childNodes();
    // Each child is guarded by itself, so one that fails is logged and the others still get their
    // place.
    for (int32_t i = 0; i < children->length(); ++i)
        LogErrors({}, u"CLayoutDescriptionParser::CreateGenericView",
                  [&] { view->AddControl(CreateControl(children->item(i), *view)); });
    // Only now are all controls there; the columns depend on the widest of them.
    view->Arrange();
    return view;
}

std::unique_ptr<IApplicationView> BuildView(const IXMLDOMNodePtr& element, CUIController& controller) {
    const HWND host = controller.GetHostWindow();
    if (element->nodeName() == u"GenericView") return BuildPage(element, host, kUsualLabelWidth, controller);
    // The shape covers the pages, too, so a change in one of them rebuilds the whole container.
    auto view = std::make_unique<CGenericTabbedApplicationView>(ReadViewId(element), GetLayoutShape(element),
                                                                controller);
    view->Create(host);
    const int32_t labelWidth = GetLabelWidth(element, kUsualLabelWidth);
    const IXMLDOMNodeListPtr pages = element->selectNodes(u"./GenericView");
    for (int32_t i = 0; i < pages->length(); ++i)
        view->AddPage(SelectNodeValue(pages->item(i), u"./@label", u"GenericView"),
                      BuildPage(pages->item(i), view->GetWindow(), labelWidth, controller));
    return view;
}

}  // namespace

std::u16string GetLayoutShape(const IXMLDOMNodePtr& element) {
    // A copy, because removing the attributes from the element itself would lose them for the
    // caller: SetLayout still reads the status of the entries afterwards. Entries that differ in
    // dataStatus alone give the same shape.
    const IXMLDOMNodePtr copy = element->cloneNode(true);
    const IXMLDOMNodeListPtr entries = copy->selectNodes(u".//Entry");
    for (int32_t i = 0; i < entries->length(); ++i)
        for (const std::u16string_view state : {u"dataStatus", u"semanticError"})
            CXMLUtilities::RemoveXMLAttribute(entries->item(i), state);
    return copy->xml();
}

void BuildViews(const IXMLDOMNodePtr& layout, CUIController& controller) {
    const IXMLDOMNodePtr area = layout->selectSingleNode(u"//ApplicationArea");
    // Without an area all views stay as they are.
    if (!area) return;
    const IXMLDOMNodeListPtr elements = area->childNodes();
    for (int32_t i = 0; i < elements->length(); ++i) {
        const IXMLDOMNodePtr element = elements->item(i);
        if (element->nodeName() != u"GenericView" && element->nodeName() != u"TabbedContainer") continue;
        const IApplicationView* const known = controller.GetView(ReadViewId(element));
        // AddView removes the old view with this id first. Views that the layout doesn't mention
        // are not touched here.
        if (!known || known->GetShape() != GetLayoutShape(element))
            controller.AddView(BuildView(element, controller));
    }
}
