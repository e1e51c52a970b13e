// An engineer in front of the whole frame application.
#pragma once

#include "frame/window/FrameWindow.h"
#include "support/TemporaryFolder.h"
#include "ui/Engineer.h"

// Drives a FrameWindow by clicks, keys and menu picks, and reads back what its windows show. SetUp
// and TearDown replace those of Engineer, so the site there is neither started nor released; the
// frame works on the bench's actuator and channel instead. Steps for a menu or a question are
// queued with user.Then, and Settle runs them, so they have to be queued before it.
class FrameUser : public Engineer {
  protected:
    using Engineer::Engineer;
    void SetUp() override {
        OpenFrame();
        WaitForCheck();
    }
    void TearDown() override {
        // No refuses what the frame offers at the end, so that leftover changes can't keep the
        // window open.
        if (HWND(*frame) != HWND::None) CloseFrame(MessageResult::No);
        EXPECT_EQ(HWND(*frame), HWND::None);
    }
    HWND GetWindow() const override { return *frame; }
    bool WaitUntil(const std::function<bool()>& isTrue) override {
        // The frame gets its turn at each look. Once Work returns false the wait ends as if the
        // condition held, so true alone doesn't prove isTrue.
        return Engineer::WaitUntil([&] { return !frame->Work() || isTrue(); });
    }

    void OpenFrame() {
        // Folder, actuator and channel stay the same, so a second call finds what the first frame
        // saved. The new frame is built before the assignment destroys the old one.
        frame = std::make_unique<FrameWindow>(Project(folder.Path(), u"FV-101"),
                                              GetLibraryFolder() + u"\\schemas\\1.2.1", bench.actuator,
                                              bench.channel);
        Settle();
    }
    void AnswerNext(MessageResult answer) {
        user.Then([=, this] {
            // Kept before the answer is given; empty if no question was open.
            asked = user.GetQuestion().value_or(Question());
            user.Answer(answer);
        });
    }
    // Those that come by themselves, after a while.
    std::vector<std::string> ReadBoxes() {
        std::vector<std::string> texts;
        // The first box may take 10'000 looks, a further one 300. The queued copies of look refer
        // to these locals, so Settle must run them before the return.
        int32_t looks = 0;  // since the last one
        const std::function<void()> look = [&] {
            if (const std::optional<Question> box = user.GetQuestion()) {
                texts.push_back(text::ToUtf8(box->text));
                user.Answer(MessageResult::Ok);
                looks = 0;
            }
            SystemClock().Sleep(1);
            if (++looks < (texts.empty() ? 10'000 : 300)) user.Then(look);
        };
        user.Then(look);
        Settle();
        return texts;
    }
    void CloseFrame(MessageResult answer) {
        user.Close(*frame);
        AnswerNext(answer);
        Settle();
    }
    void Press(std::u16string_view button) {
        user.Click(FindText(button));
        Settle();
    }
    // In the menu that opens next.
    void PickItem(std::u16string_view item) {
        user.Then([=, this] {
            const std::vector<MenuItem> items = user.GetMenu();
            // Only the start has to match. A disabled item fails the test but is chosen all the
            // same.
            const auto found =
                std::ranges::find_if(items, [&](const MenuItem& one) { return one.text.starts_with(item); });
            ASSERT_NE(found, items.end());
            EXPECT_TRUE(found->isEnabled);
            user.Choose(found->id);
        });
    }
    // The answers are for the questions that follow.
    void Choose(std::u16string_view menu, std::u16string_view item,
                std::same_as<MessageResult> auto... answers) {
        // Clicking, picking and answering are queued in this order before Settle.
        user.Click(FindText(menu));
        PickItem(item);
        (AnswerNext(answers), ...);
        Settle();
    }
    void CancelTransfer() {
        user.Click(Find([](const window::Window& one) {  // the settings have such a button, too
            return one.GetText() == u"Cancel" &&
                   As<window::Window>(GetChildren(GetParent(one.GetHandle())).back())->GetClass() ==
                       u"SysTreeView32";
        }));
        Settle();
    }
    bool IsReported(std::u16string_view text) { return FindReports(text) != HWND::None; }
    // Their list, of which a line ends so.
    HWND FindReports(std::u16string_view text) {
        return Find([&](const window::Window& one) {
            // Only root lines count, and only their ends.
            const auto* const list = dynamic_cast<const window::TreeView*>(&one);
            return list && std::ranges::any_of(list->GetRoots(), [&](window::HTREEITEM line) {
                       return list->GetItem(line)->text.ends_with(text);
                   });
        });
    }
    std::string ReadPrintout() {
        for (const files::FolderEntry& entry : files::ListFolder(folder.Path()))
            if (entry.name.ends_with(u".html")) return files::ReadFile(folder.In(entry.name)).bytes;
        return {};
    }
    std::u16string ReadClosingTorqueOfDataSet() {
        // Leaves the offline Torque page in front, where tests go on to enter values.
        Choose(u"Actuator ▾", u"Offline");
        ChoosePage(u"Torque");
        return Read(u"Closing torque");
    }

    // Declared before the frame and so destroyed after it.
    const TemporaryFolder folder;
    std::unique_ptr<FrameWindow> frame;
    Question asked;  // the last one that was answered so
};
