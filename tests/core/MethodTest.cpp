/*
 * Runs methods of the device from an online user interface and plays the user who answers them.
 * The fixture opens the control and passes each page that arrives to Answer(), which keeps it,
 * fills in the next of the choices and sends it back. A test sets its choices before
 * StartMethod(), then waits for the pages or ends it needs.
 */
#include "core/WorkingDtm.h"
#include "platform/xml/Dom.h"

namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

class MethodThreads : public WorkingDtm {
  protected:
    void SetUp() override {
        WorkingDtm::SetUp();
        online = &Open(kOnlineFunction);
        online->onNotification = [this](ControlNotification kind, std::u16string_view page) {
            if (kind == ControlNotification::MethodPage) Answer(page);
        };
    }
    // As a user who presses OK on each page, until there are no more choices left to make.
    void Answer(std::u16string_view page) {
        // Kept before any of the returns below, so a test also sees the page that nobody answers.
        pages.push_back(text::ToUtf8(page));
        const auto document = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
        document->loadXML(page);
        const IXMLDOMNodePtr value = document->selectSingleNode(u"//Response/Value");
        // With no choices left, the method stays at its question. The tests that cancel it or
        // close its control depend on that.
        if (value && choices.empty()) return;
        if (!document->selectSingleNode(u"//FdtButtonControl[@tag='ok']")) return;  // it goes on by itself
        if (value) {
            value.As<IXMLDOMElement>()->setAttribute(u"value", choices.front());
            choices.erase(choices.begin());
        }
        document->selectSingleNode(u"//Response").As<IXMLDOMElement>()->setAttribute(u"clicked", u"ok");
        online->Answer(document->xml());
    }
    // Counts over the whole life of the control, so a test expects 1, then 2, then 3.
    auto CountEnds() const {
        return std::ranges::count(online->notifications, ControlNotification::MethodEnded,
                                  [](const auto& each) { return each.first; });
    }

    static constexpr char16_t kLoopTest[] = u"transmitter_loop_test";
    static constexpr char16_t kEndTheTest[] = u"3";

    ScriptedControl* online = nullptr;
    std::vector<std::u16string> choices;
    std::vector<std::string> pages;
};

TEST_F(MethodThreads, GoPageByPage) {
    choices = {u"1", kEndTheTest};
    ASSERT_TRUE(online->StartMethod(kLoopTest));
    ASSERT_TRUE(WaitFor(*online, ControlNotification::MethodEnded));
    // Both choices are used up, so the method has asked twice and nothing was left over.
    EXPECT_THAT(choices, IsEmpty());
    EXPECT_THAT(pages, Contains(HasSubstr("holds the loop current at 20.000 mA")));
    EXPECT_THAT(bench.actuator->TakeCommands(), Contains(40));
    EXPECT_EQ(CountEnds(), 1);
}

TEST_F(MethodThreads, EndOnceWhateverBecomesOfThem) {
    ASSERT_TRUE(online->StartMethod(kLoopTest));
    EXPECT_TRUE(online->StartMethod(kLoopTest));  // waits for the first
    // The printout has to be tried while the method really waits for an answer, not while it is
    // still on its way there.
    EXPECT_TRUE(DtmSite::WaitUntil(
        [&] { return !pages.empty() && pages.back().find("<Choice ") != pages.back().npos; }));
    EXPECT_EQ(site->Print(kOfflineFunction), u"");  // it would have to wait for the user
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    online->CancelMethod();
    // One cancel ends the running method and the waiting one, and each reports its own end.
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return CountEnds() == 2; }, 10'000));
    online->CancelMethod();  // nothing runs

    // A method that doesn't exist is taken as well and reports its end like any other.
    EXPECT_TRUE(online->StartMethod(u"open_sesame"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return CountEnds() == 3; }, 10'000));
    EXPECT_NE(site->Print(kOfflineFunction), u"");
    // Still 3: cancelling when nothing ran has not reported a further end.
    EXPECT_EQ(CountEnds(), 3);
}

// The communication couldn't be released any more.
TEST_F(MethodThreads, EndWithTheControlThatStartedThem) {
    ASSERT_TRUE(online->StartMethod(kLoopTest));
    EXPECT_TRUE(DtmSite::WaitUntil(
        [&] { return !pages.empty() && pages.back().find("<Choice ") != pages.back().npos; }));
    // Nobody answers or cancels here, so closing has to end the waiting method.
    EXPECT_TRUE(site->CloseControls());
}

}  // namespace
