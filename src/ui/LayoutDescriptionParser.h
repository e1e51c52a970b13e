// Makes views of a UILayoutDescription.
#pragma once

#include <string>

#include "platform/xml/Dom.h"

class CUIController;

// What the element looks like, without what says only how its values stand at this moment.
std::u16string GetLayoutShape(const IXMLDOMNodePtr& element);

// Each GenericView or TabbedContainer becomes a view of the controller, unless one with its id and shape
// stands.
void BuildViews(const IXMLDOMNodePtr& layout, CUIController& controller);
