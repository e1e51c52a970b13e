// Shows every control in every state:
//     cmake --build --preset dev --target gallery && build/dev/bin/gallery
//
//     --picture FILE   draws it as PNG, also without a display, and ends
//     --open WHAT      first opens a list, a menu or a question
//     --dark, --light  whatever the desktop has
//     --font 14        in points
//     --scale 2        as on a screen that is twice as fine
#include <iostream>
#include <map>
#include <string>

#include "platform/files/Files.h"
#include "platform/text/Text.h"
#include "screen/Gallery.h"
#include "screen/QtScreen.h"
#include "support/User.h"

int main(int count, char** arguments) {
    screen::Looks looks;
    std::string picture;
    std::string opened;
    for (int i = 1; i < count; ++i) {
        const std::string argument = arguments[i];
        const std::string value = i + 1 < count ? arguments[i + 1] : "";
        if (argument == "--dark" || argument == "--light") looks.isDark = argument == "--dark";
        if (argument == "--picture") picture = value;
        if (argument == "--open") opened = value;
        if (argument == "--font") looks.fontSize = std::stoi(value);
        if (argument == "--scale") looks.scale = std::stod(value);
    }
    const screen::QtScreen screen(looks);
    Gallery gallery(files::FromNative(PROJECT_DATA));
    if (!picture.empty()) {
        bool isSaved = false;
        User user;
        user.Run();
        user.Then([&] {
            isSaved = SavePicture(gallery, text::FromUtf8(picture));
            gallery.Destroy();
        });
        const std::map<std::string, Gallery::Id> openers = {
            {"list", Gallery::kList}, {"menu", Gallery::kMenuButton}, {"question", Gallery::kAskButton}};
        if (const auto opener = openers.find(opened); opener != openers.end())
            user.Click(gallery.Get(opener->second));
        user.Run();
        return isSaved ? 0 : 1;
    }
    if (!screen.IsSeen()) {
        std::cerr << "There is no display. Try --picture FILE.\n";
        return 1;
    }
    while (IsWindow(gallery)) {
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);
        if (MSG message; PeekMessage(message)) DispatchMessage(message);
    }
}
