// A page with every control that a layout can name, and somebody behind it who takes or refuses what is
// entered.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/text/Text.h"
#include "ui/EditModel.h"

// Hosts a real controller in a window of its own and acts as the edit model behind it. A test
// passes in a layout, sends values with Tell, works the controls, and reads back with TakeEntered
// what reached the model. Values listed in refused are turned down, and SetEditable switches the
// whole page. Layout and values are wrapped in their outer elements here, so callers give just the
// inner part. Both are addressed to view 1.
class ControlPage : public CWindowImpl, public IUIEditModel {
  public:
    // The tags tie these controls to the entries in kValues; rename them in both places. The late
    // list has no choices here, since they come with its value.
    static constexpr std::string_view kEverything = R"(
        <GenericView viewId='1' layoutManager='SingleColumnLayout' autoSizeLables='1'>
            <FdtCaptionControl label='To enter'/>
            <FdtTextControl tag='text' label='Text' stringLength='8'/>
            <FdtPackedAsciiControl tag='packed' label='Packed'/>
            <FdtNumericControl tag='number' label='Number'/>
            <FdtComboBoxControl tag='list' label='List'>
                <ChoiceCollection><Choice caption='Open' tag='1'/><Choice caption='Shut' tag='2'/></ChoiceCollection>
            </FdtComboBoxControl>
            <FdtCustomComboBoxControl tag='late' label='Late list'/>
            <FdtOptionControl tag='option' label='Option' horizontal='1' itemsEachLine='2'>
                <ChoiceCollection>
                    <Choice caption='Left' tag='1'/><Choice caption='Middle' tag='2'/><Choice caption='Right' tag='3'/>
                </ChoiceCollection>
            </FdtOptionControl>
            <FdtBitEnumeratedControl tag='bits' label='Bits'>
                <BitEnumerator label='One' value='1'/><BitEnumerator label='Both' value='3'/>
            </FdtBitEnumeratedControl>
            <FdtDatePickerControl tag='date' label='Date'/>
            <FdtIPAddressControl tag='address' label='Address'/>
            <FdtButtonControl tag='run' label='Run' actionId='7'/>
            <FdtLabelButtonControl tag='reset' label='Reset' actionId='8' buttonText='Reset it'/>
            <FdtStaticControl label='To read'/>
            <FdtStaticTextControl label='An explanation'/>
            <FdtEnumTextControl tag='word' label='Word'/>
            <FdtFloatBarControl tag='bar' label='Bar'/>
            <FdtAnalogDisplayControl tag='display' label='Display' unit='bar'/>
            <FdtLEDControl tag='lamps' label='Lamps'>
                <BitEnumerator label='Warm' value='1'/><BitEnumerator label='Hot' value='2'/>
            </FdtLEDControl>
            <FdtLEDControl2 tag='headed' label='Headed lamps'>
                <BitEnumerator label='Wet' value='1'/>
            </FdtLEDControl2>
            <FdtBitControl tag='bit' bitMask='4'/>
            <FdtImageControl imagePath='images\DeviceIcon.bmp' actionId='9'/>
            <FdtCustomDialogControl tag='5'/>
        </GenericView>)";
    // A run of elements without a root, which Tell supplies. Some entries bring more than a value:
    // a numeric range from 0 to 100, the choices of the late list, or new labels and states for
    // the lamps. The entry for bit has the value 6, which is 4 + 2, so both of its enumerators are
    // set, but the control's mask of 4 covers only the second.
    static constexpr std::string_view kValues = R"(
        <ControlData tag='text' value='abc'/>
        <ControlData tag='packed' value='ABC' modified='1'/>
        <ControlData tag='number' value='12' valueType='EUInt8' unit='mm'>
            <Validator type='numericRange' min='0' max='100'/>
        </ControlData>
        <ControlData tag='list' value='2'/>
        <ControlData tag='late' value='1'>
            <ChoiceCollection>
                <Choice caption='Low' tag='0'/><Choice caption='High' tag='1'/><Choice caption='Off' tag='2'/>
            </ChoiceCollection>
        </ControlData>
        <ControlData tag='option' value='2'/>
        <ControlData tag='bits' value='1'/>
        <ControlData tag='date' value='2024-02-29'/>
        <ControlData tag='address' value='10.1.2.3'/>
        <ControlData tag='word' value='1'><Choice caption='Running' tag='1'/></ControlData>
        <ControlData tag='bar' value='25.5' min='0' max='200' unit=' %' refreshing='1'/>
        <ControlData tag='display' value='3.14159' editFormat='%8.2f'/>
        <ControlData tag='lamps' value='2'>
            <BitEnumerator label='Warm' value='1' status='warning'/>
            <BitEnumerator label='Much too hot' value='2' status='failure' tooltip='Let it cool'/>
        </ControlData>
        <ControlData tag='headed' value='0' available='0'/>
        <ControlData tag='bit' value='6'>
            <BitEnumerator label='Not this' value='2'/><BitEnumerator label='Just this' value='4' status='ok'/>
        </ControlData>)";

    // The order counts: the page's window has to exist before the controller creates its own in
    // it, and the model is set before the layout, so that the controls have somebody to ask from
    // the start.
    explicit ControlPage(std::string_view view = kEverything) {
        Create({u"", HWND::None, {40, 40, 700, 1100}, WS_OVERLAPPEDWINDOW, WS_EX_CONTROLPARENT});
        controller_.CreateWindows(*this);
        controller_.SetEditModel(this);
        controller_.PlaceWindows(GetClientRect(*this).GetSize());
        controller_.HideNavigationArea(true);
        ShowLayout(view);
        ShowWindow(*this, true);
    }
    // The controller is a member and outlives this body, so it must let go of the model before the
    // rest of the page is taken down.
    ~ControlPage() override { controller_.SetEditModel(nullptr); }

    // What is passed in needs a view with viewId='1', because that one is activated right away.
    void ShowLayout(std::string_view views) {
        controller_.SetLayout(text::FromUtf8("<UILayoutDescription><ApplicationArea enableIconTooltip='1'>" +
                                             std::string(views) +
                                             "</ApplicationArea></UILayoutDescription>"));
        controller_.ActivateView(1);
    }
    CUIController& GetController() { return controller_; }
    void Tell(std::string_view controlData) {
        controller_.SetViewControlData(1, text::FromUtf8("<Data>" + std::string(controlData) + "</Data>"));
    }
    // Refers to the view that is active now; don't keep it across ShowLayout, which sets a new
    // layout.
    const IApplicationView& GetView() const { return *controller_.GetActiveView(); }
    // Empties the list as well, so the next call returns only what was entered since.
    std::vector<std::string> TakeEntered() { return std::exchange(entered_, {}); }  // "tag=value"

    void SetEditable(bool isEditable) {
        isEditable_ = isEditable;
        // Changing the flag tells nobody; the refresh makes the views take notice.
        controller_.RefreshAllViews();
    }

    void SetRoom(Size size) { controller_.PlaceWindows(size); }

    // Compared with the entered text exactly and whatever the tag, so "5" is refused in any
    // control.
    std::set<std::u16string> refused;  // values

  private:
    // Gives back the key or the English text itself, so expectations don't depend on a
    // translation.
    struct Texts : ITextResource {
        std::u16string GetText(std::u16string_view key) const override { return std::u16string(key); }
        std::u16string GetUiText(const UiText& text) const override { return std::u16string(text.english); }
    };

    // Noted before it is judged, so refused entries appear in the list too. A value of 120 for
    // number that is marked invalid reads "number=120 (invalid)".
    void Take(CValueEvent* event) {
        entered_.push_back(
            text::ToUtf8(event->tag + u"=" + event->value + (event->valid ? u"" : u" (invalid)")));
        event->failed = refused.contains(event->value);
        if (event->failed) event->message = u"Refused";
    }
    // The value abc with action 8 is noted as "abc runs 8".
    void Take(CActionEvent* event) {
        entered_.push_back(text::ToUtf8(event->value) + " runs " + std::to_string(event->actionId));
    }
    // Takes the kinds of event without an overload of their own, as their pointers convert to
    // void*; they are dropped without a trace.
    void Take(void*) {}

    void Start() override {}
    void Shutdown() override {}
    bool HandleEvent(const UIEvent& event) override {
        std::visit([&](auto* one) { Take(one); }, event);
        // Handled even when refused: the refusal travels in the event's failed and message, not in
        // this result.
        return true;
    }
    void InternalUpdateUI(ControlNotification, const std::u16string&) override {}
    bool IsEditable() const override { return isEditable_; }
    bool CanClose() override { return true; }
    void OnViewSelected() override {}

    const Texts texts_;
    bool isEditable_ = true;
    std::vector<std::string> entered_;
    // Declared after texts_, which it is given on construction, so the texts exist before it and
    // are destroyed after it.
    CUIController controller_{texts_, [] {}};
};
