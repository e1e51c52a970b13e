// <ListOfControls id="1005001">                                   what a control asks for
//     <Control tag="21" showInstanceDatasetIcon="0"/>             a parameter
//     <Control tag="loop_test" showInstanceDatasetIcon="0"/>      the button of a device method
// </ListOfControls>
//
// <ViewData preEditActionFlag="0">                                what it gets
//     <ControlData tag="21" .../>
//     <ControlData tag="loop_test" label="Loop test" name="" tooltip="..." onlineMethod="1"/>
// </ViewData>
#include "DeviceModel/layout/ViewBuilder.h"

#include <optional>

#include "DeviceModel/layout/ParameterDescription.h"
#include "DeviceModel/methods/Method.h"
#include "DeviceModel/methods/Operations.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Logger.h"
#include "foundation/Translator.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"
#include "platform/text/Format.h"

namespace {

// A parameter's tag is its id; the others belong to methods.
std::optional<uint32_t> ParseId(std::u16string_view tag) {
    // A tag that is no number makes to_ulong throw, which is an ordinary answer here: "21" gives
    // 21, "loop_test" gives nullopt.
    try {
        return CConversions::to_ulong(tag, 10);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

// Runs the body and turns its document into text. The result starts as the empty view and is
// replaced only once translation is through, so a failure at one control costs the whole view, not
// just that control.
template <class Body>
std::u16string BuildView(Body&& body) {
    std::u16string view = u"<ViewData />";
    const CBaseException error = HoldErrors(u"CViewBuilder::GetViewData", [&] {
        const CXmlBuilder data = body();
        // What the user or the device has written is no key, whatever it looks like.
        CTranslator::TranslateAttributeValues(data.GetElement(), u"value");
        view = data.GetElement()->xml();
    });
    if (error.IsSet())
        GetLogger()->Log(LogLevel::Error, {}, error.GetLocation(), u"Error in GetViewData()",
                         error.Format(u"%m %d"));
    return view;
}

}  // namespace

// The store is set in the body so that builder_, initialized by then, is told of it too. Builders
// and operations are held, not copied, and must outlive this object.
CViewBuilder::CViewBuilder(IVirtualMemory* store, IParameterDescriptionBuilder& builder,
                           IParameterDescriptionBuilder& instanceBuilder, const IOperations* operations)
    : builder_(&builder), instanceBuilder_(instanceBuilder), operations_(operations) {
    SetParameterStore(store);
}

// Pre-edit actions are looked up in store_ while builder_ describes the values, so both must
// change together.
void CViewBuilder::SetParameterStore(IVirtualMemory* memory) {
    store_ = memory;
    builder_->SetParameterStore(memory);
}

std::u16string CViewBuilder::GetViewData(std::u16string_view listOfControls) {
    return BuildView([&] {
        const CXmlBuilder view(u"<ViewData/>");
        bool hasPreEditAction = false;
        const IXMLDOMNodeListPtr controls =
            LoadValidXml(listOfControls)->selectNodes(u"/ListOfControls/Control");
        while (const IXMLDOMNodePtr control = controls->nextNode()) {
            const std::u16string tag = CXMLUtilities::GetAttributeValue(control, u"", u"tag", false);
            const bool showsDataSet = CConversions::to_bool(
                CXMLUtilities::GetAttributeValue(control, u"", u"showInstanceDatasetIcon", false));
            // One control with a pre-edit action sets the flag for the whole view. The lookup uses
            // store_ even where instanceBuilder_ describes the control.
            hasPreEditAction |= HasPreEditAction(tag);
            AddControl(view, tag, showsDataSet ? instanceBuilder_ : *builder_, true);
        }
        view.SetAttribute(u"preEditActionFlag", hasPreEditAction);
        return view;
    });
}

std::u16string CViewBuilder::GetViewData(std::u16string_view layout, uint32_t viewId) {
    return BuildView([&] {
        const CXmlBuilder view(u"<ViewData/>");
        const IXMLDOMNodePtr shown = LoadXml(layout)->selectSingleNode(
            text::Format(u"//UILayoutDescription/ApplicationArea/GenericView[@viewId='%u']", viewId));
        // A view id that the layout lacks is no failure: the answer is a ViewData without
        // controls.
        if (!shown) return view;
        // What lies deeper are the choices of a control: their tags are values.
        const IXMLDOMNodeListPtr controls = shown->selectNodes(u"./*[@tag]");
        while (const IXMLDOMNodePtr control = controls->nextNode()) {
            // A missing or empty attribute counts as enabled.
            const std::u16string enabled = CXMLUtilities::GetAttributeValue(control, u"", u"enabled", false);
            AddControl(view, CXMLUtilities::GetAttributeValue(control, u"", u"tag", true), *builder_,
                       enabled.empty() || CConversions::to_bool(enabled));
        }
        return view;
    });
}

// False for the name of a method, without a store, and for a parameter that isn't primitive, since
// dynamic_cast then gives null.
bool CViewBuilder::HasPreEditAction(std::u16string_view tag) const {
    const std::optional<uint32_t> id = ParseId(tag);
    const auto* parameter =
        id && store_ ? dynamic_cast<const CPrimitiveParameter*>(store_->LookupParameter(*id)) : nullptr;
    return parameter && parameter->GetPreEditAction() != 0;
}

// The id goes first: a tag that parses as a number is never looked up as a method. The builder
// answers in text, so its description is parsed into a document of its own, whose root is then
// appended to the view; appending keeps the controls in the order asked for.
void CViewBuilder::AddControl(const CXmlBuilder& view, std::u16string_view tag,
                              IParameterDescriptionBuilder& builder, bool enabled) const {
    if (const std::optional<uint32_t> id = ParseId(tag))
        view.GetElement()->appendChild(
            LoadXml(builder.GetParameterDescription(*id, enabled))->documentElement());
    else if (!tag.empty())
        AddMethod(view, tag);
}

// An unknown name, or no operations at all, adds nothing and raises nothing, so a view can hold
// fewer ControlData elements than controls were asked for.
void CViewBuilder::AddMethod(const CXmlBuilder& view, std::u16string_view name) const {
    const IMethod* const method = operations_ ? operations_->GetMethodByName(name) : nullptr;
    if (!method) return;
    // Help is optional: an empty one becomes an empty tooltip without a lookup of its text.
    const std::u16string help = method->GetHelp();
    view.AddElement(u"ControlData", {{u"tag", name},
                                     {u"label", GetLanguageText(method->GetLabel())},
                                     {u"name", u""},
                                     {u"tooltip", help.empty() ? help : GetLanguageText(help)},
                                     {u"onlineMethod", true}});
}
