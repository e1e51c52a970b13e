#include "ui/controls/ControlFactory.h"

#include <map>

#include "ui/ApplicationView.h"
#include "ui/controls/BoxControls.h"
#include "ui/controls/ButtonControls.h"
#include "ui/controls/CaptionControl.h"
#include "ui/controls/CustomDialogControl.h"
#include "ui/controls/LampControls.h"
#include "ui/controls/LayoutElement.h"
#include "ui/controls/ListControls.h"
#include "ui/controls/PictureControls.h"
#include "ui/controls/TextControls.h"

namespace {

using Maker = std::unique_ptr<IFdtControl> (*)(const LayoutElement& element, CGenericApplicationView& view);

template <class Control>
std::unique_ptr<IFdtControl> Make(const LayoutElement& element, CGenericApplicationView& view) {
    return std::make_unique<Control>(element, view);
}

template <>
std::unique_ptr<IFdtControl> Make<CFdtImageControl>(const LayoutElement& element,
                                                    CGenericApplicationView& view) {
    auto control = std::make_unique<CFdtImageControl>(element, view);
    if (!control->HasPicture()) return nullptr;
    return control;
}

const std::map<std::u16string_view, Maker> kControls = {
    {u"FdtAnalogDisplayControl", Make<CFdtAnalogDisplayControl>},
    {u"FdtBitControl", Make<CFdtBitControl>},
    {u"FdtBitEnumeratedControl", Make<CFdtBitEnumeratedControl>},
    {u"FdtButtonControl", Make<CFdtButtonControl>},
    {u"FdtCaptionControl", Make<CFdtCaptionControl>},
    {u"FdtComboBoxControl", Make<CFdtComboBoxControl>},
    {u"FdtCustomComboBoxControl", Make<CFdtCustomComboBoxControl>},
    {u"FdtCustomDialogControl", Make<CFdtCustomDialogControl>},
    {u"FdtDatePickerControl", Make<CFdtDatePickerControl>},
    {u"FdtEnumTextControl", Make<CFdtEnumTextControl>},
    {u"FdtFloatBarControl", Make<CFdtFloatBarControl>},
    {u"FdtIPAddressControl", Make<CFdtIPAddressControl>},
    {u"FdtImageControl", Make<CFdtImageControl>},
    {u"FdtLEDControl", Make<CFdtLEDControl>},
    {u"FdtLEDControl2", Make<CFdtLEDControl2>},
    {u"FdtLabelButtonControl", Make<CFdtLabelButtonControl>},
    {u"FdtNumericControl", Make<CFdtNumericControl>},
    {u"FdtOptionControl", Make<CFdtOptionControl>},
    {u"FdtPackedAsciiControl", Make<CFdtPackedAsciiControl>},
    {u"FdtStaticControl", Make<CFdtStaticControl>},
    {u"FdtStaticTextControl", Make<CFdtStaticTextControl>},
    {u"FdtTextControl", Make<CFdtTextControl>},
};

}  // namespace

std::unique_ptr<IFdtControl> CreateControl(const IXMLDOMNodePtr& element, CGenericApplicationView& view) {
    if (element->nodeType() != NODE_ELEMENT) return nullptr;
    const auto known = kControls.find(element->nodeName());
    if (known == kControls.end()) return nullptr;
    const LayoutElement layout(element);
    std::unique_ptr<IFdtControl> control = known->second(layout, view);
    if (control && layout.position != Point()) control->MoveTo(layout.position);
    return control;
}
