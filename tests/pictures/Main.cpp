// Draws every page of both user interfaces into build/<preset>/pictures, light and dark. Needs no display.
#include <filesystem>
#include <iostream>

#include "frame/DtmSite.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "platform/com/Apartment.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/window/Lists.h"
#include "screen/QtScreen.h"
#include "ui/ControlPage.h"

namespace {

HWND FindTree(HWND window) {
    if (As<window::Window>(window)->GetClass() == u"SysTreeView32") return window;
    for (const HWND child : GetChildren(window))
        if (const HWND tree = FindTree(child); tree != HWND::None) return tree;
    return HWND::None;
}

void DrawPages(DtmSite& site, const std::string& name, const std::string& folder) {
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

}  // namespace

int main(int count, char** arguments) {
    const bool isDark = count > 1 && std::string_view(arguments[1]) == "--dark";
    screen::QtScreen screen({.isDark = isDark});
    CoInitialize();
    const std::u16string program = files::ExecutablePath();
    const std::u16string folder = program.substr(0, program.rfind(u'\\'));
    RegisterServers(folder);
    const std::string pictures = files::ToNative(folder) + "/../pictures" + (isDark ? "/dark" : "/light");
    std::filesystem::create_directories(pictures);
    {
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
        if (!site->StartNew() || !site->SetCommunication(channel.Get()) || !site->Upload()) return 1;
        for (const auto& [function, name] : {std::pair(3, "online"), std::pair(2, "offline")}) {
            site->OpenControl(function);
            DrawPages(*site, name, pictures);
            site->CloseControls();
        }
        site->ReleaseCommunication();
        site->ReleaseDtm();
    }
    CoUninitialize();
    return 0;
}
