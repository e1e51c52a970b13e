// Draws the frame's window and every page of both user interfaces into build/<preset>/pictures, light and
// dark. Needs no display.
#include <filesystem>
#include <iostream>

#include "frame/window/FrameWindow.h"
#include "platform/com/Apartment.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/window/Lists.h"
#include "screen/QtUser.h"
#include "support/TemporaryFolder.h"
#include "ui/ControlPage.h"

namespace {

// Searches depth first, beginning with the window itself, and returns None if there is no tree in
// it.
HWND FindTree(HWND window) {
    if (As<window::Window>(window)->GetClass() == u"SysTreeView32") return window;
    for (const HWND child : GetChildren(window))
        if (const HWND tree = FindTree(child); tree != HWND::None) return tree;
    return HWND::None;
}

// Takes one picture for each item of the tree, named by its number: online1.png, online2.png and
// so on. Items are addressed by the numbers 1, 2, 3 as handles; the first number without an item
// ends the loop.
void DrawPages(DtmSite& site, const std::string& name, const std::string& folder) {
    // The condition is never met, so this waits the full 400 ms, which gives a page time to show
    // its values.
    const auto settle = [] { DtmSite::WaitUntil([] { return false; }, 400); };
    settle();
    const HWND top = site.GetControlWindow();
    const auto tree = As<window::TreeView>(FindTree(top));
    for (uint64_t item = 1; tree->GetItem(window::HTREEITEM{item}); ++item) {
        tree->Select(window::HTREEITEM{item});
        settle();
        SavePicture(top, files::FromNative(folder + "/" + name + std::to_string(item) + ".png"));
    }
}

// Compares only the beginning of the text, and looks at a child before what is inside it. The
// window that is passed in is not compared itself.
HWND FindText(HWND window, std::u16string_view text) {
    for (const HWND child : GetChildren(window)) {
        if (GetWindowText(child).starts_with(text)) return child;
        if (const HWND below = FindText(child, text); below != HWND::None) return below;
    }
    return HWND::None;
}

// Walks through one session with the frame; each step needs the state that the steps before it
// have left.
void DrawFrame(const screen::QtScreen& screen, const std::u16string& schemas, const std::string& folder) {
    // Declared before the frame, so the folder is removed only after the frame is gone.
    const TemporaryFolder project;
    const auto actuator = std::make_shared<SimulatedActuator>();
    actuator->TurnTo(35);
    const auto channel = MakeObject<SimulatedChannel>(SimulatedLine{actuator});
    FrameWindow frame({project.Path(), u"FV-101"}, schemas, actuator, channel);
    QtUser user(screen);
    const auto settle = [&](uint32_t milliseconds = 400) {
        // Unlike the one in DrawPages, this can end early, as soon as Work returns false. The time
        // is only the limit.
        DtmSite::WaitUntil([&] { return !frame.Work(); }, milliseconds);
    };
    // Numbers the pictures in the order they are drawn, beginning with frame1-open.png. Each call
    // of choose takes a number too, for its picture of the menu.
    int count = 0;
    const auto draw = [&](const char* name) {
        SavePicture(frame, files::FromNative(folder + "/frame" + std::to_string(++count) + name + ".png"));
    };
    // Opens a menu, draws it while it is open and picks the entries whose text begins with the
    // given one.
    const auto choose = [&](std::u16string_view menu, std::u16string_view item) {
        user.Click(FindText(frame, menu));
        user.Then([&, item] {
            draw("-menu");
            for (const MenuItem& one : user.GetMenu())
                if (one.text.starts_with(item)) user.Choose(one.id);
        });
        settle();
    };
    settle();
    draw("-open");
    for (const char16_t* const alarm : {u"Motor overheated", u"Battery low"}) {
        user.Click(FindText(frame, alarm), Point{8, 10});
        settle(50);
    }
    const auto tree = As<window::TreeView>(FindTree(frame));
    tree->Select(window::HTREEITEM{6});
    settle(2500);
    draw("-alarms");
    choose(u"Actuator", u"Offline");
    // Makes the upload slow enough to be caught halfway in the picture below.
    user.Click(FindText(frame, u"At real speed"), Point{8, 10});
    settle(100);
    choose(u"Data set", u"Upload");
    settle(2000);
    draw("-upload");
    // Begins at the parent of the progress text, so that the Cancel beside it is found and not
    // another one in the frame.
    user.Click(FindText(GetParent(FindText(frame, u"Reading")), u"Cancel"));
    settle(4000);
    user.Click(FindText(frame, u"Quick"), Point{8, 10});
    choose(u"Data set", u"Upload");
    choose(u"Data set", u"Print");
    settle(2000);
    draw("-reports");
    user.Close(frame);
    // The answer is given from here because closing brings up a question, which has to be drawn
    // before it goes away.
    user.Then([&] {
        draw("-asking");
        user.Answer(6);
    });
    settle(5000);
    std::cout << (IsWindow(frame) ? "The frame is still open.\n" : "");
}

}  // namespace

int main(int count, char** arguments) {
    const bool isDark = count > 1 && std::string_view(arguments[1]) == "--dark";
    screen::QtScreen screen({.isDark = isDark});
    CoInitialize();
    const std::u16string program = files::ExecutablePath();
    // Everything before the last backslash: the folder that holds the program, the schemas and the
    // servers.
    const std::u16string folder = program.substr(0, program.rfind(u'\\'));
    RegisterServers(folder);
    const std::string pictures = files::ToNative(folder) + "/../pictures" + (isDark ? "/dark" : "/light");
    std::filesystem::create_directories(pictures);
    DrawFrame(screen, folder + u"\\schemas\\1.2.1", pictures);
    {
        // In a block of its own, so this page is gone before the DTM's pages are opened.
        ControlPage page;
        page.Tell(ControlPage::kValues);
        DtmSite::WaitUntil([] { return false; }, 100);
        SavePicture(page, files::FromNative(pictures + "/controls.png"));
    }
    {
        const auto actuator = std::make_shared<SimulatedActuator>();
        actuator->TurnTo(35);
        const auto channel = MakeObject<SimulatedChannel>(SimulatedLine{actuator});
        const auto site = MakeObject<DtmSite>(u"FV-101", folder + u"\\schemas\\1.2.1");
        // The order matters: the upload needs the communication, and that needs a started DTM. The
        // first step that fails ends the program with 1.
        if (!site->StartNew() || !site->SetCommunication(channel.Get()) || !site->Upload()) return 1;
        // The number selects the user interface, the name begins its file names, so the two sets
        // don't overwrite each other.
        for (const auto& [function, name] : {std::pair(3, "online"), std::pair(2, "offline")}) {
            site->OpenControl(function);
            DrawPages(*site, name, pictures);
            site->CloseControls();
        }
        // Both are released while the block still holds the site and the channel. The block then
        // lets go of these before CoUninitialize.
        site->ReleaseCommunication();
        site->ReleaseDtm();
    }
    CoUninitialize();
    return 0;
}
