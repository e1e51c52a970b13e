// What the real DTM never does: lacks interfaces, refuses calls, sends broken documents, or notifies at the
// worst moment.
#include "ui/DifficultDtm.h"

namespace {

// Each round opens and closes the same kind of user interface several times. Close has to succeed
// after a failed Init, too, or the next OpenWith would start with a control that is still there.
TEST_F(DifficultDtm, IsShownAsFarAsItHasInterfaces) {
    const auto lacks = [&](std::initializer_list<GUID> missing) {
        // The list is copied into a vector because the array behind an initializer_list ends with
        // the call, while the lambda is asked later.
        dtm->lacks = [missing = std::vector(missing)](const GUID& iid) {
            return std::ranges::find(missing, iid) != missing.end();
        };
    };
    for (const std::u16string_view progId : {ProgIds::OnlineUI, ProgIds::OfflineUI}) {
        SCOPED_TRACE(text::ToUtf8(progId));
        lacks({IDTMBaseServices::iid});
        EXPECT_FALSE(OpenWith(progId));
        EXPECT_TRUE(Close());
        // These interfaces can be missed: the window still opens and shows its header and status.
        // Without the base services above, Init fails.
        lacks({IParameterAccess::iid, IMethodInteraction::iid, IUserInteraction::iid});
        EXPECT_TRUE(OpenWith(progId));
        EXPECT_NE(FindText(u"Pravant HART"), HWND::None);
        EXPECT_TRUE(IsStatusShown(u"Planning Engineer"));
        EXPECT_TRUE(Close());
        lacks({});
        // The call document has the right element but not the namespace that kCall declares, and
        // is turned down.
        EXPECT_FALSE(OpenWith(progId, u"<FDT/>"));
        EXPECT_TRUE(Close());
        dtm->refused = {"RegisterActiveXControl"};
        EXPECT_FALSE(OpenWith(progId));
        EXPECT_TRUE(Close());
        dtm->refused = {};
        control = CreateInstance<IDtmActiveXControl>(*CLSIDFromProgID(progId));  // without a window
        EXPECT_TRUE(Init());
        EXPECT_TRUE(Close());
        EXPECT_TRUE(OpenWith(progId));
        EXPECT_TRUE(Init()) << "a second time";
        EXPECT_TRUE(Close());
    }
}

TEST_F(DeviceMethod, GoesPageByPageWhateverTheDtmTellsMeanwhile) {
    user.Click(FindText(u"Loop test"));
    Settle();
    // Both clicks come before Settle, so the second one meets the page that the first has already
    // answered. If it counted, the page checked below would have been passed unseen.
    user.Click(FindText(u"OK"));
    user.Click(FindText(u"OK"));  // answers no page that the user hasn't seen
    Settle();
    EXPECT_NE(FindText(u"Set the control loop to manual, then press OK."), HWND::None);
    // A changed language and user level, a value and a new page arrive while the procedure waits
    // for an answer. None of them may replace the procedure's page or end it.
    Notify(ControlNotification::DTMInfo, u"<DTMInfo languageChanged='1' userLevel='observer'/>");
    Notify(ControlNotification::ValueChanged, u"44");
    Notify(ControlNotification::PageChanged);
    user.Click(FindText(u"OK"));
    Settle();
    // A running procedure keeps the control from closing, and goes on afterwards.
    EXPECT_FALSE(Close());
    Settle();
    user.Press(VK_END);
    user.Click(FindText(u"OK"));
    Settle();
    EXPECT_TRUE(IsProcedureShown());
    user.Click(FindText(u"OK"));
    Settle();

    EXPECT_FALSE(IsWindowEnabled(FindText(u"Loop test"))) << "an observer by now";
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));
    EXPECT_TRUE(IsWindowEnabled(FindText(u"Cancel")));
}

TEST_F(DeviceMethod, IsCancelledWhenItsPageCantBeShown) {
    // The first page is broken XML, and the other two are well formed but have no layout to show.
    // Each time the procedure ends and the focus returns to its button, so the next round can
    // start it again.
    for (const std::u16string_view page : {u"<MethodPage", u"<MethodPage/>", u"<MethodPage viewId='1'/>"}) {
        user.Click(FindText(u"Loop test"));
        Settle();
        EXPECT_TRUE(IsProcedureShown());
        Notify(ControlNotification::MethodPage, page);
        Settle();
        EXPECT_FALSE(IsProcedureShown());
        EXPECT_EQ(GetFocus(), FindText(u"Loop test"));
    }
}

TEST_F(DifficultDtm, MayAskSomethingAfterAnEntry) {
    constexpr char16_t kPage[] =
        u"<MethodPage><UILayoutDescription><ApplicationArea>"
        u"<GenericView viewId='1' layoutManager='SingleColumnLayout'>"
        u"<FdtTextControl tag='reason' label='Why?'/><FdtButtonControl tag='ok' label='Go on'/>"
        u"</GenericView></ApplicationArea></UILayoutDescription>"
        u"<Response clicked=''><Value tag='reason' value=''/></Response></MethodPage>";
    ASSERT_TRUE(OpenWith(ProgIds::OnlineUI));
    ChoosePage(u"Torque");
    // With this granted, the entry is followed by actions of the DTM, and Cancel is disabled until
    // they have ended.
    dtm->granted = {static_cast<int32_t>(EditCode::PostEditAction)};
    Enter(u"Closing torque", u"65");
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Cancel")));
    Notify(ControlNotification::EditActionsStarted, kPage);
    // Typed without a click before, so the page must have put the focus into its field by itself.
    // The angle brackets have to be escaped in the response, which is XML.
    user.Type(u"It's <stiff>");
    user.Click(FindText(u"Go on"));
    user.Run();
    EXPECT_THAT(text::ToUtf8(dtm->response), testing::HasSubstr("clicked=\"ok\""));
    EXPECT_THAT(text::ToUtf8(dtm->response), testing::HasSubstr("It's &lt;stiff&gt;"));
    EXPECT_TRUE(As<window::Edit>(FindValue(u"Why?"))->IsReadOnly());
    // Granted just before the end, so that restoring the entry would begin new actions if it were
    // taken for a fresh one. Apply being enabled shows that none have begun.
    dtm->granted = {static_cast<int32_t>(EditCode::PreEditActions)};
    Notify(ControlNotification::EditActionsEnded);
    EXPECT_EQ(GetFocus(), FindValue(u"Closing torque"));
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    EXPECT_TRUE(IsWindowEnabled(FindText(u"Apply"))) << "and no actions have begun anew";
    dtm->granted = {};
    user.Click(FindText(u"Cancel"));
}

TEST_F(DifficultDtm, MayDescribeMoreThanThisActuatorNeeds) {
    // Replaces the first occurrence only, and leaves a document without the text as it is.
    constexpr auto replace = [](std::u16string& document, std::u16string_view text, std::u16string_view by) {
        const size_t at = document.find(text);
        if (at != std::u16string::npos) document.replace(at, text.size(), by);
    };
    // The tree is hidden until somebody wants to see it.
    dtm->onDocument = [&](std::u16string& document) { replace(document, u"hide=\"0\"", u"hide=\"1\""); };
    ASSERT_TRUE(OpenWith(ProgIds::OnlineUI));
    EXPECT_EQ(FindTree(), HWND::None);
    const HWND toolbar = FindClass(u"ToolbarWindow32");
    const auto isPressed = [&] { return As<window::Toolbar>(toolbar)->GetButton(10)->isChecked; };
    EXPECT_FALSE(isPressed());
    // The tool button follows the tree: it is up while the tree is hidden and pressed once the
    // user has asked for it.
    user.PressTool(toolbar, 10);
    Settle();
    EXPECT_TRUE(isPressed());

    // Beside the actuator's value stands that of the data set.
    dtm->onDocument = [&](std::u16string& document) {
        replace(document, u"hide=\"0\"", u"hide=\"1\"");
        // Adds a second control for the parameter 47 at the end of the first view, which shows the
        // value from the data set.
        replace(document, u"</GenericView>",
                u"<FdtNumericControl tag='47' showInstanceDatasetIcon='1'/></GenericView>");
    };
    ChoosePage(u"Torque");
    // Goes through all labels with this text and reads the window two places after each. The
    // actuator's 55 and the data set's 40 thus give "55 40 ".
    const auto readAll = [&] {
        std::u16string values;
        Find([&](const window::Window& label) {
            if (label.GetText() != u"Closing torque") return false;
            const std::vector<HWND> siblings = GetChildren(GetParent(label.GetHandle()));
            values += GetWindowText(*(std::ranges::find(siblings, label.GetHandle()) + 2)) + u" ";
            return false;
        });
        return values;
    };
    EXPECT_EQ(readAll(), u"55 40 ");
    Notify(ControlNotification::ReceivedFromDevice, u"47");
    Settle();
    EXPECT_EQ(readAll(), u"55 40 ");

    // From now on the second control is no longer added to the documents. New page values only
    // refresh the controls that exist, so both remain and the first becomes 56. A changed page
    // loads the layout anew, and the second control goes.
    dtm->onDocument = [&](std::u16string& document) { replace(document, u"value=\"55\"", u"value=\"56\""); };
    Notify(ControlNotification::PageValuesChanged);
    Settle();
    EXPECT_EQ(readAll(), u"56 40 ");
    Notify(ControlNotification::PageChanged);
    Settle();
    EXPECT_EQ(readAll(), u"56 ");
}

TEST_F(DifficultDtm, MayChangeThePageWhileItReadsAllValues) {
    ASSERT_TRUE(OpenWith(ProgIds::OnlineUI));
    ChoosePage(u"Torque");
    int32_t reloads = 0;
    // Adds 1 for each time the layout is asked for.
    dtm->onCall = [&](const std::string& call) { reloads += call == "GetLayoutDescriptionForView"; };
    // While the DTM reads all values, page changes are put off. Nothing is loaded until the end is
    // notified, and then the page is loaded once.
    Notify(ControlNotification::ConsistencyStarted);
    Notify(ControlNotification::PageChanged);
    Notify(ControlNotification::ValueChanged, u"44");
    EXPECT_EQ(reloads, 0);
    Notify(ControlNotification::ConsistencyEnded, u"success");
    EXPECT_EQ(reloads, 1);
}

TEST_F(DifficultDtm, LosesNoEntryWhenItRefusesCalls) {
    ASSERT_TRUE(OpenWith(ProgIds::OfflineUI));
    // The entry is refused, and so is the text that would say why, so a general message stands in
    // for it.
    dtm->refused = {"SetEngineeringValue", "GetText"};
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Unknown validation error");
    // Here the value is taken, but applying it fails. The mark and the status line tell the user
    // so, and the entry stays.
    dtm->refused = {"ManageEditSession 2"};
    Enter(u"Closing torque", u"66");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_TRUE(IsStatusShown(u"The changes could not be applied"));
    // The user agrees to apply, which fails again. So neither the page nor the control may be
    // left, as the 66 would be lost.
    site->onUserDialog = [](std::u16string_view) { return u"buttonYes"; };
    ChoosePage(u"Positioner");
    EXPECT_EQ(Read(u"Closing torque"), u"66");
    EXPECT_FALSE(Close());
    // When the question can't even be asked, there is no answer to act on, and the page stays as
    // well.
    dtm->refused = {"AskQuestion"};
    ChoosePage(u"Positioner");
    EXPECT_EQ(Read(u"Closing torque"), u"66");
    EXPECT_FALSE(Close());
    // Nothing is refused any more, so closing applies the entry. The user interface opened next
    // reads the 66 back from the DTM.
    dtm->refused = {};
    EXPECT_TRUE(Close());
    ASSERT_TRUE(OpenWith(ProgIds::OfflineUI));
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"66");
}

TEST_F(DifficultDtm, AndItsFrameMayCallAtAnyMoment) {
    ASSERT_TRUE(OpenWith(ProgIds::OnlineUI));
    ChoosePage(u"Torque");
    int32_t closeRequests = 0;
    // Runs inside the control's own call to the DTM. A notification for the same value must not
    // overwrite the entry, and Close is refused because the call is still under way. The control
    // asks the frame later with CloseRequest.
    dtm->onCall = [&](const std::string& call) {
        closeRequests += call == "CloseRequest";
        if (call != "SetEngineeringValue") return;
        Notify(ControlNotification::ValueChanged, u"44");
        EXPECT_FALSE(Close());
    };
    user.Click(FindValue(u"Closing torque"));
    user.Press('A', {.control = true});
    user.Type(u"65");
    user.Run();
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    EXPECT_GE(closeRequests, 1) << "it has been kept waiting";

    // This time the frame doesn't ask: window and reference go during the call. The control has to
    // return from it without its window and without the test holding it.
    dtm->onCall = [&](const std::string& call) {
        if (call != "SetEngineeringValue") return;
        window.Destroy();
        control = nullptr;
    };
    user.Press(VK_BACK);
    user.Type(u"4");
    user.Run();
    // Shows that the callback has run, as it is what empties the pointer.
    EXPECT_EQ(control, nullptr);
}

// The DTM tells the frame of an entry, and a box of the frame serves whatever else the user does.
TEST_F(DifficultDtm, MayLetTheUserLeaveThePageInTheMiddleOfAnEntry) {
    for (const auto& [progId, next] :
         {std::pair(ProgIds::OnlineUI, u"Alarms"), std::pair(ProgIds::OfflineUI, u"Positioner")}) {
        ASSERT_TRUE(OpenWith(progId));
        // The user gives up the entry when asked, so the page can be left.
        site->onUserDialog = [](std::u16string_view) { return u"buttonNo"; };
        ChoosePage(u"Torque");
        const HWND field = FindValue(u"Closing torque");
        bool isLeft = false;
        dtm->onCall = [&](const std::string& call) {
            // Only the first call leaves the page. Without the exchange, a further
            // SetEngineeringValue would choose the page again.
            if (call != "SetEngineeringValue" || std::exchange(isLeft, true)) return;
            ChoosePage(next);
            // The field is already destroyed while the call that sends its entry has yet to
            // return. Enter must get to its end all the same.
            EXPECT_FALSE(IsWindow(field));
        };
        Enter(u"Closing torque", u"65");
        EXPECT_EQ(FindText(u"Closing torque"), HWND::None) << DescribeWindows(window);
        EXPECT_TRUE(Close());
    }
}

TEST_F(DifficultDtm, MaySendAnythingInsteadOfDocuments) {
    std::u16string document;
    // Takes the document by reference, so each round below sends what it has just assigned.
    dtm->onDocument = [&](std::u16string& sent) { sent = document; };
    for (const std::u16string_view progId : {ProgIds::OnlineUI, ProgIds::OfflineUI}) {
        // Nothing at all, broken XML, an empty layout, and one with missing or unusable ids: "x"
        // is no number, and 4294967295 doesn't fit into a signed 32-bit integer.
        for (const std::u16string_view broken :
             {u"", u"<UILayoutDescription", u"<UILayoutDescription/>",
              u"<a><NavigationArea><Entry/><Entry label='x' assignedApplicationViewId='-1'/></NavigationArea>"
              u"<ApplicationArea><GenericView><FdtNumericControl controlId='x'/></GenericView>"
              u"<TabbedContainer viewId='4294967295'/></ApplicationArea></a>"}) {
            document = broken;
            EXPECT_TRUE(OpenWith(progId));
            // Twenty kinds with four texts each make 80 notifications for every document. What
            // they show isn't checked: the control must get through them and still agree to close.
            for (int32_t kind : {1,   100,  110,  120,  130,  131,  140,  142,  151,  502,
                                 503, 1600, 1601, 2000, 2001, 2002, 5000, 5001, 5002, -1})
                for (const std::u16string_view text : {u"", u"-1", u"<", u"<DTMInfo/>"})
                    Notify(static_cast<ControlNotification>(kind), text);
            user.Run();
            EXPECT_TRUE(Close());
        }
    }
}

}  // namespace
