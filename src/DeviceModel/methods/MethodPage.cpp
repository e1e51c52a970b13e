/*
 * Builds the XML document of a method page and reads the answer that comes back as such a
 * document. The constructor lays out the view with its caption, and derived pages add text, a
 * list, buttons and a preset response through the protected helpers. SetResponse then takes over
 * the button that was pressed and the response node, from which GetResponseValue reads the value.
 */
#include "DeviceModel/methods/MethodPage.h"

#include "foundation/Conversions.h"
#include "foundation/Exceptions.h"
#include "foundation/IdGenerator.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr std::u16string_view kStaticText = u"static_control";
constexpr std::u16string_view kSelection = u"user_selection";

}  // namespace

CBuiltInUIBase::CBuiltInUIBase(std::u16string_view captionKey)
    : number_(CConversions::to_string(CIdGenerator().GetId())),
      document_(LoadXml(u"<MethodPage><UILayoutDescription/><ControlData/><Response/></MethodPage>")),
      layout_(document_) {
    layout_.AddView(1);
    layout_.AddCaptionControl(1, CStringUtilities::Trim(GetLanguageText(captionKey)));
    GetResponse().SetAttribute(u"page", number_);
}

bool CBuiltInUIBase::SetResponse(std::u16string_view answer) {
    constexpr struct {
        std::u16string_view clicked;
        Answer answer;
    } kAnswers[] = {
        {u"cancel", Answer::Cancel}, {u"ok", Answer::Ok}, {u"yes", Answer::Yes}, {u"No", Answer::No}};
    const IXMLDOMNodePtr response = LoadXml(answer)->selectSingleNode(u"/MethodPage/Response");
    if (!response)
        throw CBaseException(u"CBuiltInUIBase::SetResponse", ErrorCode::InvalidXml, u"It is no method page");
    const std::u16string page = CXMLUtilities::GetNodeValue(response, u"@page", false);
    if (!page.empty() && page != number_) return false;

    const std::u16string clicked = CXMLUtilities::GetNodeValue(response, u"@clicked", false);
    // Both checks are passed by now, so a rejected answer leaves the previous one in place. A
    // button name outside the table gives None; the comparison is exact, so "No" is found and "no"
    // isn't.
    answer_ = Answer::None;
    for (const auto& known : kAnswers)
        if (clicked == known.clicked) answer_ = known.answer;
    response_ = response;
    return true;
}

std::u16string CBuiltInUIBase::GetResponseValue() const {
    // Needs a SetResponse that returned true before; until then there is no response node to read.
    return response_->selectSingleNode(u"Value/@value")->text();
}

// The parts of a page

void CBuiltInUIBase::AddStaticText(int32_t width, int32_t height, std::u16string_view text) {
    layout_.AddStaticTextControl(2, kStaticText, u"");
    layout_.SetControlSize(width, height);
    GetData().SetAttribute(u"tag", kStaticText);
    GetData().SetAttribute(u"label", text);
}

void CBuiltInUIBase::AddList(int32_t controlId, std::u16string_view label, std::u16string_view options) {
    layout_.AddComboBoxControl(controlId, kSelection, label, false);
    int32_t index = 0;
    while (!options.empty()) {
        const std::u16string_view option = options.substr(0, options.find(u';'));
        // Empty entries get no number: "low;;high" gives low the value 0 and high the value 1.
        if (!option.empty()) layout_.AddChoice(option, CConversions::to_string(index++));
        // The last option has no semicolon after it, so the step is cut to what is left;
        // remove_prefix must not go beyond the end.
        options.remove_prefix(std::min(option.size() + 1, options.size()));
    }
    GetData().SetAttribute(u"tag", kSelection);
    GetData().SetAttribute(u"value", u"0");
    // Preset to the first choice, matching the value in the control data.
    AddResponse(u"ok", kSelection, u"0");
}

void CBuiltInUIBase::AddOkButton(int32_t controlId, int32_t group) {
    layout_.AddButtonControl(controlId, u"ok", GetLanguageText(u"METHOD_LABEL_OK"), 0);
    layout_.SetGroupType(group);
}

void CBuiltInUIBase::AddCancelButton(int32_t controlId, int32_t group) {
    layout_.AddButtonControl(controlId, u"cancel", GetLanguageText(u"METHOD_LABEL_CANCEL"), 0);
    layout_.SetGroupType(group);
}

void CBuiltInUIBase::AddResponse(std::u16string_view clicked, std::u16string_view tag,
                                 std::u16string_view value) {
    GetResponse().SetAttribute(u"clicked", clicked);
    GetResponse().AddElement(u"Value", {{u"tag", tag}, {u"value", value}});
}

std::u16string CMessagePage::GetMessage(bool readsFromDevice) const {
    std::u16string text = values_.ExpandMessage(prompt_, readsFromDevice);
    if (text.starts_with(u'\n')) text.erase(0, 1);
    return text;
}
