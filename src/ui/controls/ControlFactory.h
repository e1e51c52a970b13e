// Makes the controls of a view from the elements of its layout.
#pragma once

#include <memory>

#include "ui/controls/FdtControl.h"

class CGenericApplicationView;

// With its windows, placed and labelled. Null: the node is no element that shows something.
std::unique_ptr<IFdtControl> CreateControl(const IXMLDOMNodePtr& element, CGenericApplicationView& view);
