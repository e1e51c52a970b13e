/*
 * Drives a page of controls as a user and a DTM would, and checks what is drawn, marked and sent
 * back. Values go in as ControlData XML through Tell; entries come out of TakeEntered as
 * "tag=value" strings, and taking them empties the list. Input from the simulated user is followed
 * by Run before the result is read. Most tests use the page that the fixture makes, while others
 * put in their own layout, place outside dialogs on it, or use its window to host a whole ActiveX
 * control.
 */
#include "foundation/Exceptions.h"
#include "platform/com/Apartment.h"
#include "ui/ControlPage.h"
#include "ui/FdtActiveXImpl.h"
#include "ui/Person.h"

namespace {

using testing::ElementsAre;

// The page is optional because it must be made after COM is initialised and end before COM does. A
// test may also emplace it again to work with another layout.
class Controls : public Person {
  protected:
    void SetUp() override {
        CoInitialize();
        page.emplace();
        page->Tell(ControlPage::kValues);
        user.Run();
    }
    void TearDown() override {
        // The page goes first, as whatever COM objects it holds must be released while COM is
        // still initialised.
        page.reset();
        CoUninitialize();
    }
    HWND GetWindow() const override { return *page; }

    // What a gauge has drawn last.
    template <class Drawn>
    static Drawn See(HWND host) {
        // The last drawing command counts. A gauge that has drawn nothing gives a default Drawn,
        // and one that has drawn something of another kind makes std::get throw, which fails the
        // test.
        const Drawing& drawing = As<window::Window>(GetDlgItem(host, 0))->GetDrawing();
        return drawing.empty() ? Drawn() : std::get<Drawn>(drawing.back());
    }
    // The lamp stands one place before its label, hence the -1.
    COLORREF SeeLamp(std::u16string_view label) { return See<DrawnArea>(FindBehind(label, -1)).color; }
    // Value and limits are told together, so 75 is a valid entry for this control and 750 is not.
    static std::string Number(const std::string& value) {
        return "<ControlData tag='number' value='" + value +
               "' valueType='EUInt8'><Validator type='numericRange' min='0' max='100'/></ControlData>";
    }

    std::optional<ControlPage> page;
};

TEST_F(Controls, ShowBitsAsLampsAndNumbersInADisplay) {
    // A lamp that is off is drawn in its own colour at 63 instead of 255, so it is dim yellow here
    // and not black.
    EXPECT_EQ(SeeLamp(u"Warm"), RGB(63, 63, 0));
    EXPECT_EQ(SeeLamp(u"Much too hot"), RGB(255, 0, 0));
    EXPECT_EQ(FindText(u"Wet"), HWND::None) << "nobody knows";
    EXPECT_EQ(SeeLamp(u"Just this"), RGB(0, 255, 0));
    EXPECT_EQ(FindText(u"Not this"), HWND::None);
    const HWND display = GetChildren(FindValue(u"Display")).at(0);
    EXPECT_EQ(See<DrawnText>(display).text, u"3.14");

    // The value 1 has just the lowest bit set, which lights "Warm" and puts out "Much too hot". An
    // enumerator with the value 0 has no bit to test, so its lamp is lit when the whole value is
    // 0. The display keeps its two decimals: -7 becomes "-7.00".
    page->Tell(R"(<ControlData tag='lamps' value='1'/>
                  <ControlData tag='headed' value='0'><BitEnumerator label='Dry' value='0'/></ControlData>
                  <ControlData tag='bit' value='2'/>
                  <ControlData tag='display' value='-7'/>)");
    user.Run();
    EXPECT_EQ(SeeLamp(u"Warm"), RGB(255, 255, 0));
    EXPECT_EQ(SeeLamp(u"Much too hot"), RGB(63, 0, 0));
    EXPECT_EQ(SeeLamp(u"Dry"), RGB(0, 255, 0)) << "no bit is set";
    EXPECT_EQ(FindText(u"Wet"), HWND::None);
    EXPECT_EQ(SeeLamp(u"Just this"), RGB(0, 63, 0));
    EXPECT_EQ(See<DrawnText>(display).text, u"-7.00");
}

TEST_F(Controls, SendWhatIsTypedWhileItIsValid) {
    // Ten letters are typed and eight fit.
    Enter(u"Text", u"abcdefghij");
    EXPECT_EQ(page->TakeEntered().back(), "text=abcdefgh") << "there is no room for more";
    // Of the five characters, the brace and the umlaut are dropped and the small letters become
    // capitals. Three keys are left, and each of them sends the text so far.
    Enter(u"Packed", u"a{b\u00DC1");
    EXPECT_THAT(page->TakeEntered(), ElementsAre("packed=A", "packed=AB", "packed=AB1"));

    Enter(u"Number", u"75");
    EXPECT_THAT(page->TakeEntered(), ElementsAre("number=7", "number=75"));
    // The third key makes 750, which is above the maximum of 100. It is held back and marked while
    // the user may still be typing.
    user.Type(u"0");
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre());
    EXPECT_EQ(ReadMark(u"Number"), u"Numeric value must be within 0 and 100");
    EXPECT_TRUE(page->GetView().HasInvalidControls());
    // Return ends the typing, so the entry is sent after all, but flagged as invalid.
    user.Press(VK_RETURN);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("number=750 (invalid)"));
}

// A key that goes missing makes another number of it.
TEST_F(Controls, KeepEveryKeyOfANumber) {
    // Enter with an empty text focuses and clears the field, so what it holds afterwards comes
    // from the clipboard alone. Pasting has to keep the same characters as typing does.
    const auto paste = [&](std::u16string_view text) {
        SetClipboardText(text);
        Enter(u"Number", u"");
        user.Press('V', {.control = true});
        user.Run();
    };
    // Dropping a character would make valid numbers of most of these: "1,5" would become 15, "-55"
    // would become 55, "1000" cut to three digits would be 100, and "7x" would be 7, all between 0
    // and 100. So the text must stay as entered and be marked instead.
    for (const std::u16string_view text : {u"1,5", u"12.5", u"-55", u"1000", u"7x"}) {
        Enter(u"Number", text);
        EXPECT_EQ(Read(u"Number"), text);
        EXPECT_NE(ReadMark(u"Number"), u"") << text::ToUtf8(text);
        EXPECT_TRUE(page->GetView().HasInvalidControls()) << text::ToUtf8(text);
        paste(text);
        EXPECT_EQ(Read(u"Number"), text);
        EXPECT_TRUE(page->GetView().HasInvalidControls()) << text::ToUtf8(text);
    }
    // As a floating point number the value may have a comma for its decimal point. It is sent with
    // a point, and the field shows it that way too.
    page->Tell("<ControlData tag='number' value='1' valueType='EFloat'/>");
    Enter(u"Number", u"1,25");
    EXPECT_EQ(page->TakeEntered().back(), "number=1.25");
    EXPECT_EQ(Read(u"Number"), u"1.25");
    paste(u"1,000");  // one, or a thousand?
    EXPECT_TRUE(page->GetView().HasInvalidControls());
}

// A page with live values gets them all the time.
TEST_F(Controls, KeepWhatTheDtmDoesNotHave) {
    // Enter leaves the focus in the field, so the values told next arrive while the user is still
    // typing.
    Enter(u"Number", u"75");
    page->Tell(Number("12"));
    EXPECT_EQ(Read(u"Number"), u"75") << "it is still being typed";
    // The DTM's value now equals the entry, which settles it. From here on the field follows the
    // DTM again, and the 13 told next replaces the 75 although the focus hasn't moved.
    page->Tell(Number("75"));
    EXPECT_EQ(ReadMark(u"Number"), u"") << "the DTM has it, and doesn't call it modified";
    page->Tell(Number("13"));
    EXPECT_EQ(Read(u"Number"), u"13") << "so it has given it up";
    Enter(u"Number", u"76");
    page->Tell(Number("14"));
    EXPECT_EQ(ReadMark(u"Number"), u"This value is modified!");
    // Leaving the field ends the typing. As the 76 was not refused, it gives way to the DTM's 14.
    user.Click(FindValue(u"Text"));
    user.Run();
    EXPECT_EQ(Read(u"Number"), u"14") << "nobody types any more";
    page->Tell(Number("75"));

    // A refused entry is kept even when the field has lost the focus and the DTM tells its own
    // value, or the user would lose both the text and the reason. Entering the 75 that the DTM has
    // takes the mark away.
    page->refused = {u"99"};
    Enter(u"Number", u"99");
    user.Click(FindValue(u"Text"));
    user.Run();
    page->Tell(Number("75"));
    EXPECT_EQ(Read(u"Number"), u"99");
    EXPECT_EQ(ReadMark(u"Number"), u"Refused");
    Enter(u"Number", u"75");
    EXPECT_EQ(ReadMark(u"Number"), u"");
    user.Click(FindValue(u"Text"));
    user.Run();
    // The value "perhaps" is no boolean. It must not keep the control data after it from being
    // read.
    page->Tell("<ControlData tag='text' enabled='perhaps'/>" + Number("5"));
    EXPECT_EQ(Read(u"Number"), u"5");
}

TEST_F(Controls, SendAChoiceAtOnceOrWhenItIsMade) {
    // The index and the value differ here: the first item stands for the value 1. In the late list
    // the first item stands for 0.
    user.Pick(FindValue(u"List"), 0);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("list=1"));

    const HWND late = FindValue(u"Late list");
    user.Pick(late, 0);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("late=0"));
    // The value 2 is refused, and that mark outlasts the DTM's telling 1. Picking 1 then agrees
    // with the DTM, so there is nothing left to complain about.
    page->refused = {u"2"};
    user.Pick(late, 2);
    user.Run();
    page->Tell("<ControlData tag='late' value='1'/>");
    EXPECT_EQ(ReadMark(u"Late list"), u"Refused");
    user.Pick(late, 1);
    user.Run();
    EXPECT_EQ(ReadMark(u"Late list"), u"") << "that is what the DTM has";
    page->TakeEntered();
    // The DTM now holds a modified 0, while 1 was the last value it told as unmodified. When 2 is
    // refused, 1 is sent after it, so the 0 isn't left standing as if the user still wanted it.
    page->Tell("<ControlData tag='late' value='0' modified='1'/>");
    user.Pick(late, 2);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("late=2", "late=1"))
        << "nobody wants the first choice any more";
    page->refused.clear();
    page->Tell("<ControlData tag='late' value='0' modified='1'/>");
    // Moving with the arrow keys is no choice yet, so nothing is sent. The value told in between
    // must not move the selection back either: Return still sends the 2 that two steps down from 0
    // have reached.
    user.Press(VK_DOWN);
    user.Press(VK_DOWN);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre());
    page->Tell("<ControlData tag='late' value='0' modified='1'/>");
    user.Press(VK_RETURN);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("late=2"));

    user.Click(late);
    user.Run();
    // A new value leaves an open list open, but taking away the right to edit closes it.
    page->Tell("<ControlData tag='late' value='1'/>");
    EXPECT_TRUE(As<window::ComboBox>(late)->IsDroppedDown());
    page->SetEditable(false);
    EXPECT_FALSE(As<window::ComboBox>(late)->IsDroppedDown());
}

TEST_F(Controls, ChangeNothingWhileTheyMayNotBeEdited) {
    page->SetEditable(false);
    const HWND late = FindValue(u"Late list");
    user.Pick(late, 2);
    user.PickDate(FindValue(u"Date"), {.wYear = 2024, .wMonth = 3, .wDay = 1});
    // One option, one bit and two actions are tried, so that every kind of button is shown to
    // ignore a click.
    for (const std::u16string_view text : {u"Left", u"Both", u"Run", u"Reset it"})
        user.Click(FindText(text));
    Enter(u"Text", u"new");
    EXPECT_THAT(page->TakeEntered(), ElementsAre());
    EXPECT_EQ(As<window::ComboBox>(late)->GetCurSel(), 1) << "it can be looked at, and is put back";
    EXPECT_FALSE(IsWindowEnabled(FindValue(u"List")));
    // Being locked is not final: the same field takes an entry as soon as the page may be edited
    // again.
    page->SetEditable(true);
    Enter(u"Text", u"1");
    EXPECT_THAT(page->TakeEntered(), ElementsAre("text=1"));
}

TEST_F(Controls, TakeClicksOnOptionsAndBits) {
    const auto isChecked = [&](std::u16string_view text) {
        return As<window::Button>(FindText(text))->IsChecked();
    };
    // Three clicks give two entries: "Left" sends 1, "Right" sends 3, and "Middle" sends nothing.
    page->refused = {u"3"};
    for (const std::u16string_view text : {u"Middle", u"Left", u"Right"})
        user.Click(FindText(text));
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("option=1", "option=3"));
    // The refused choice stays checked although the DTM tells another one, as a refused text does.
    // Once the DTM tells 3 itself, the mark goes.
    page->Tell("<ControlData tag='option' value='1'/>");
    EXPECT_TRUE(isChecked(u"Right"));
    EXPECT_EQ(ReadMark(u"Option"), u"Refused");
    page->Tell("<ControlData tag='option' value='3'/>");
    EXPECT_EQ(ReadMark(u"Option"), u"");
    // No option stands for 7, so none is checked. Tab normally reaches a group of radio buttons
    // through the checked one, so "Left" must be a tab stop here.
    page->Tell("<ControlData tag='option' value='7'/>");
    EXPECT_FALSE(isChecked(u"Right"));
    EXPECT_TRUE(GetStyle(FindText(u"Left")) & WS_TABSTOP) << "or the keyboard never gets there";

    page->refused.clear();
    // "Both" stands for two bits and sets them, giving 3. "One" then clears its own bit, which
    // leaves 2, and "Both" is unchecked because it needs all of its bits.
    user.Click(FindText(u"Both"));
    user.Click(FindText(u"One"));
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("bits=3", "bits=2"));
    EXPECT_FALSE(isChecked(u"Both"));
    page->Tell("<ControlData tag='bits' value='3' inconsistentFlag='Odd'/>");
    EXPECT_TRUE(isChecked(u"Both"));
    EXPECT_EQ(ReadMark(u"Bits"), u"Odd");
}

TEST_F(Controls, TakeDatesAndAddresses) {
    const HWND date = FindValue(u"Date");
    user.PickDate(date, {.wYear = 2024, .wMonth = 2, .wDay = 29});
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre()) << "that is what it was";
    user.PickDate(date, {.wYear = 2024, .wMonth = 3, .wDay = 1});
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("date=2024-03-01"));
    // The first value equals the entry and settles it. The second can then be shown at once,
    // though the date still has the focus.
    page->Tell("<ControlData tag='date' value='2024-03-01'/>");
    page->Tell("<ControlData tag='date' value='2024-03-02'/>");
    EXPECT_EQ(As<window::DatePicker>(date)->GetDate().wDay, 2) << "though it has the focus";

    const std::vector<HWND> fields = GetChildren(FindValue(u"Address"));
    // Only the third of the fields is typed over. The dot moves on to the next field but doesn't
    // finish the address, so nothing is sent until the focus leaves all of them.
    user.Click(fields[2]);
    user.Press('A', {.control = true});
    user.Type(u"077.");
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre()) << "the next field is still to come";
    // This comes in the middle of the entry and must not undo it. After the click on the date the
    // typed 077 is sent as 77, without its leading zero.
    page->Tell("<ControlData tag='address' value='10.1.2.3'/>");
    user.Click(date);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("address=10.1.77.3"));
    // 2023 was no leap year, and the address lacks a part. Neither may turn into an entry when the
    // focus merely passes through the fields.
    page->Tell("<ControlData tag='date' value='2023-02-29'/><ControlData tag='address' value='10.1.2'/>");
    user.Click(fields[0]);
    user.Click(date);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre()) << "nobody has changed anything";
}

TEST_F(Controls, RunActions) {
    page->Tell("<ControlData tag='run' enabled='0' tooltip='Not now'/>");
    EXPECT_EQ(As<window::Window>(FindText(u"Run"))->GetTip(), u"Not now");
    const HWND image = FindBehind(u"Not available", -1);
    // "Run" is disabled and does nothing, which leaves two results of three clicks. The image has
    // no tag, so its result starts with a space.
    for (const HWND button : {FindText(u"Run"), FindText(u"Reset it"), image})
        user.Click(button);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("reset runs 8", " runs 9"));
    // Control data without an enabled attribute enables the button again. A click and the space
    // bar then run the same action.
    page->Tell("<ControlData tag='run'/>");
    user.Click(FindText(u"Run"));
    user.Press(VK_SPACE);
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre("run runs 7", "run runs 7"));
}

TEST_F(Controls, MarkHowAValueStands) {
    // The rows fix which attribute wins. A modified value outranks a refreshing one, and an entry
    // that is modified is shown even if the value is not available. A semantic error becomes the
    // state only together with modified; otherwise just its text is shown. In the last row the
    // words "true" and "false" don't count as 1 and 0.
    const struct {
        std::string attributes;
        ControlState state;
        std::u16string_view mark;
    } cases[] = {
        {"", ControlState::Normal, u""},
        {"refreshing='1'", ControlState::Refreshing, u"This value is read from device periodically!"},
        {"refreshing='1' modified='1'", ControlState::Modified, u"This value is modified!"},
        {"modified='1' semanticError='Odd'", ControlState::SemanticError, u"Odd"},
        {"semanticError='Odd'", ControlState::Normal, u"Odd"},  // the device's own value
        {"modified='1' available='0'", ControlState::Modified, u"This value is modified!"},
        {"semanticError='Odd' available='0'", ControlState::NotAvailable, u"Value is not available!"},
        {"modified='1' semanticError='Odd' available='0'", ControlState::SemanticError, u"Odd"},
        {"available='0' outdated='1'", ControlState::Normal, u""},
        {"modified='true' available='false'", ControlState::Normal, u""},
    };
    // With a single control on the page, the state of the view is the state of that control.
    page.emplace("<GenericView viewId='1'><FdtTextControl tag='text' label='Text'/></GenericView>");
    for (const auto& c : cases) {
        page->Tell("<ControlData tag='text' value='abc' " + c.attributes + "/>");
        EXPECT_EQ(page->GetView().GetState(), c.state) << c.attributes;
        EXPECT_EQ(ReadMark(u"Text"), c.mark) << c.attributes;
    }
    // The text is no number between 0 and 150, but as the control is disabled, nobody can have
    // entered it and it gets no mark.
    page->Tell(
        "<ControlData tag='text' value='-/-' valueType='EFloat' enabled='0'>"
        "<Validator type='numericRange' min='0' max='150'/></ControlData>");
    EXPECT_EQ(ReadMark(u"Text"), u"") << "a sensor that measures nothing is no wrong entry";
}

// Before it has come from the device there is only an initial value.
TEST_F(Controls, SayThatAValueIsntKnownInPlaceOfIt) {
    // Each of these tags must show "Not available" exactly once, as the windows with that text are
    // counted against the length of this list.
    constexpr std::string_view kTags[] = {"text",   "packed",  "number", "list",    "late",
                                          "option", "bits",    "date",   "address", "word",
                                          "bar",    "display", "lamps",  "headed",  "bit"};
    const auto tellAll = [&](const std::string& attributes) {
        std::string all;
        for (const std::string_view tag : kTags)
            all += "<ControlData tag='" + std::string(tag) + "' value='0' " + attributes + "/>";
        page->Tell(all);
        user.Run();
    };
    const auto count = [&](auto isIt) {
        size_t found = 0;
        // Returning false makes the search go on, so every window is counted.
        Find([&](const window::Window& one) {
            found += isIt(one);
            return false;
        });
        return found;
    };
    const auto countUnknown = [&] {
        return count([](const window::Window& one) { return one.GetText() == u"Not available"; });
    };
    const auto countUsable = [&] {
        return count([](const window::Window& one) {
            const auto* const edit = dynamic_cast<const window::Edit*>(&one);
            // A read-only edit field still takes the focus but can't change a value, so it doesn't
            // count as usable.
            return one.TakesFocusByClick() && one.IsUsable() && !(edit && edit->IsReadOnly());
        });
    };
    // Number gets the focus first, to see where the focus is once the values have gone and come
    // back.
    user.Click(FindValue(u"Number"));
    user.Run();
    const size_t usable = countUsable();
    tellAll("available='0'");
    EXPECT_EQ(countUnknown(), std::size(kTags)) << DescribeWindows(*page);
    EXPECT_EQ(countUsable(), 2u) << "the buttons that run something";
    // The key must not reach any control while the value is unknown.
    user.Type(u"5");
    user.Run();
    EXPECT_THAT(page->TakeEntered(), ElementsAre());
    tellAll("");
    EXPECT_EQ(countUnknown(), 0u);
    EXPECT_EQ(countUsable(), usable);
    EXPECT_EQ(GetFocus(), FindValue(u"Number")) << "or the next keys change another value";

    // A refused entry is the user's own text, so it is neither replaced by "Not available" nor
    // locked. That is why one control fewer shows the message.
    page->refused = {u"9"};
    Enter(u"Number", u"9");
    tellAll("available='0'");
    EXPECT_EQ(Read(u"Number"), u"9") << "an entry waits";
    EXPECT_EQ(ReadMark(u"Number"), u"Refused");
    EXPECT_FALSE(As<window::Edit>(FindValue(u"Number"))->IsReadOnly());
    EXPECT_EQ(countUnknown(), std::size(kTags) - 1);
}

TEST_F(Controls, AreScrolledAsFarAsTheirUnitsReach) {
    page->SetRoom({450, 600});
    page->Tell("<ControlData tag='number' value='12' unit='thousand litres an hour'/>");
    user.Click(FindValue(u"Text"));
    // The keyboard has to bring the focus to Number, so the page must scroll by itself. It is not
    // enough for the field to come into sight: the right edge of the long unit behind it must lie
    // within its parent, too.
    user.Press(VK_TAB);
    user.Press(VK_TAB);
    user.Run();
    EXPECT_EQ(GetFocus(), FindValue(u"Number"));
    const HWND unit = FindText(u"thousand litres an hour");
    EXPECT_LE(GetPlace(unit).Right(), GetClientRect(GetParent(unit)).width) << DescribeWindows(*page);
}

// An outside dialog, which makes its window anew wherever it is put.
class Dialog final : public IWindowObject {
  public:
    HWND GetWindow() const override { return window_; }
    bool IsOpen() const override { return IsWindowVisible(window_); }
    void Show() override { ShowWindow(window_, true); }
    void Hide() override { ShowWindow(window_, false); }
    void UpdateUI(ControlNotification, const std::u16string& data) override { onUpdate(data); }
    void AttachToView(IApplicationView& view) override { SetParentWindow(view.GetWindow()); }
    // Called again with the same parent it does nothing. Otherwise the old window is destroyed and
    // a hidden one is made, so a handle taken earlier is no longer valid and GetWindow has to be
    // asked again.
    void SetParentWindow(HWND window) override {
        if (IsWindow(window_) && GetParent(window_) == window) return;
        window_.Destroy();
        window_.Create({u"", window, {0, 0, 120, 300}, WS_CHILD});
    }

    // Must be set before UpdateUI is called, as calling an empty std::function throws.
    std::function<void(const std::u16string& data)> onUpdate;

  private:
    CWindowImpl window_;
};

TEST_F(Controls, LeaveTheirPlaceToOutsideDialogs) {
    CUIController& controller = page->GetController();
    const auto dialog = std::make_shared<Dialog>();
    // An id can be taken once; a second dialog under the same id is turned down.
    EXPECT_TRUE(controller.AddWindowObject(7, dialog));
    EXPECT_FALSE(controller.AddWindowObject(7, std::make_shared<Dialog>()));
    // The same dialog has a place in two views, but there is only one window of it, so it has to
    // move to whichever view shows it.
    page->ShowLayout(R"(
        <GenericView viewId='1' layoutManager='SingleColumnLayout'>
            <FdtTextControl label='First'/><FdtCustomDialogControl tag='7'/><FdtTextControl label='Last'/>
        </GenericView>
        <TabbedContainer viewId='2'>
            <GenericView viewId='21' label='Empty'/>
            <GenericView viewId='22' label='Same'><FdtCustomDialogControl tag='7'/></GenericView>
        </TabbedContainer>)");
    const auto getPlace = [&] { return GetPlace(dialog->GetWindow()); };
    EXPECT_TRUE(dialog->IsOpen());
    EXPECT_EQ(getPlace().y, GetPlace(FindText(u"First")).Bottom() + 8);
    EXPECT_EQ(GetPlace(FindText(u"Last")).y, getPlace().Bottom() + 8);

    // With less height the first view can be scrolled, and the dialog has to move along with the
    // controls: 30 down the page puts it 30 higher.
    page->SetRoom({450, 300});
    const int32_t top = getPlace().y;
    controller.GetView(1)->SetScrollPosition({0, 30});
    EXPECT_EQ(getPlace().y, top - 30);
    // The first tab of the second view is empty, so the dialog is hidden until the tab with its
    // place is picked.
    controller.ActivateView(2);
    EXPECT_FALSE(dialog->IsOpen());
    user.Pick(GetChildren(controller.GetView(2)->GetWindow()).front(), 1);
    user.Run();
    EXPECT_TRUE(dialog->IsOpen());
    // Back in the first view, the dialog stands where it was, with the scroll position kept.
    controller.ActivateView(1);
    EXPECT_TRUE(dialog->IsOpen());
    EXPECT_EQ(getPlace().y, top - 30);

    controller.RemoveView(2);
    EXPECT_TRUE(dialog->IsOpen()) << "it stands elsewhere";
    controller.RemoveView(1);
    EXPECT_TRUE(IsWindow(dialog->GetWindow())) << "it outlives its view";
    EXPECT_FALSE(dialog->IsOpen());
}

TEST_F(Controls, StandWithoutTheDialogThatHasGone) {
    CUIController& controller = page->GetController();
    const auto dialog = std::make_shared<Dialog>();
    controller.AddWindowObject(7, dialog);
    page->ShowLayout("<GenericView viewId='1'><FdtCustomDialogControl tag='7'/></GenericView>");
    EXPECT_TRUE(dialog->IsOpen());
    std::u16string heard;
    // The dialog is removed during the very call that notifies it, so the controller must cope
    // with its collection changing meanwhile. The data is copied first, as it is only passed by
    // reference.
    dialog->onUpdate = [&](const std::u16string& data) {
        heard = data;
        controller.RemoveWindowObject(7);
    };
    controller.UpdateWindowObjects(ControlNotification::DTMInfo, u"news");
    EXPECT_EQ(heard, u"news");
    EXPECT_FALSE(IsWindow(dialog->GetWindow()));
    // The view still has a place for the dialog. Showing and removing it must work with nobody
    // there.
    controller.ActivateView(1);
    controller.RemoveView(1);
    EXPECT_FALSE(IsWindow(dialog->GetWindow()));
}

// Also when its edit model can't be made.
TEST_F(Controls, TellOutsideDialogsAllAndEndThemWithTheUserInterface) {
    // Static, so that makeEditModel can use it without capturing anything.
    static const auto dialog = std::make_shared<Dialog>();
    std::vector<std::u16string> heard;
    dialog->onUpdate = [&](const std::u16string& data) { heard.push_back(data); };
    // The dialog is registered before the exception, so the control knows it although it gets no
    // edit model.
    const auto makeEditModel = [](CUIController& controller, CDtmServices&) -> std::unique_ptr<IUIEditModel> {
        controller.AddWindowObject(7, dialog);
        throw TextException("There is none");
    };
    const auto control =
        MakeObject<CFdtActiveXImpl>(CFdtActiveXImpl::Kind{u"", GUID(), 0, {467, 321}, makeEditModel});
    control->DoVerb(OLEIVERB_INPLACEACTIVATE, *page, {0, 0, 467, 321});
    VARIANT_BOOL done = VARIANT_FALSE;
    const _bstr_t call = u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml'/>";
    control->Init(nullptr, call.GetBSTR(), static_cast<IDtmActiveXControl*>(control.Get()), &done);
    // No layout has given the dialog a place, so it is given a window here. Otherwise there would
    // be none to check after Close.
    dialog->SetParentWindow(HWND::None);
    for (const auto kind : {ControlNotification::ValueChanged, ControlNotification::ResponseCode})
        control->UpdateUI(static_cast<int32_t>(kind), _variant_t(u"news"));
    EXPECT_THAT(heard, ElementsAre(u"news", u"news"));
    EXPECT_TRUE(IsWindow(dialog->GetWindow()));
    // The dialog object lives on, being static, so its window has gone because the control ended
    // it.
    control->Close();
    EXPECT_FALSE(IsWindow(dialog->GetWindow()));
}

// What can't be made leaves neither windows nor room behind.
TEST_F(Controls, AreMadeAsFarAsTheLayoutCanBeRead) {
    // Between "First" and "Last" stand five controls with something wrong: a repeated id, a column
    // and a number of items that are no numbers, an image, and a dialog that nobody has added.
    // "Last" must follow "First" with the usual gap of 8, as if they weren't there.
    page.emplace(R"(<GenericView viewId='1' layoutManager='SingleColumnLayout'>
        <FdtTextControl controlId='5' label='First'/>
        <FdtTextControl controlId='5' label='Same id'/>
        <FdtTextControl label='Misplaced'><Location column='left'/></FdtTextControl>
        <FdtOptionControl label='Odd' itemsEachLine='many'><Choice caption='Choice'/></FdtOptionControl>
        <FdtImageControl imagePath='images\none.bmp'/>
        <FdtCustomDialogControl tag='5'/>
        <FdtNumericControl tag='last' label='Last' stringLength='0' editFormat='%4X'/>
    </GenericView>)");
    const HWND last = FindText(u"Last");
    EXPECT_EQ(GetPlace(last).y, GetPlace(FindText(u"First")).Bottom() + 8);
    EXPECT_EQ(GetChildren(GetParent(last)).size(), 8u) << DescribeWindows(*page);
    // The format makes the entry hexadecimal, while it is sent in decimal: F is 15 and Ff is 255.
    // A string length of 0 doesn't keep the two characters out.
    Enter(u"Last", u"Ff");
    EXPECT_THAT(page->TakeEntered(), ElementsAre("last=15", "last=255"));
}

}  // namespace
