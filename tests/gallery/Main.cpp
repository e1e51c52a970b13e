// Shows every control in every state:
//     cmake --build --preset dev --target gallery && build/dev/bin/gallery
//
//     --picture FILE   draws it as PNG, also without a display, and ends
//     --dark, --light  whatever the desktop has
//     --font 14        in points
//     --scale 2        as on a screen that is twice as fine
#include <iostream>
#include <string>

#include "platform/files/Files.h"
#include "platform/text/Text.h"
#include "screen/Gallery.h"
#include "screen/QtScreen.h"

int main(int count, char** arguments) {
    screen::Looks looks;
    std::string picture;
    for (int i = 1; i < count; ++i) {
        const std::string argument = arguments[i];
        const std::string value = i + 1 < count ? arguments[i + 1] : "";
        if (argument == "--dark" || argument == "--light") looks.isDark = argument == "--dark";
        if (argument == "--picture") picture = value;
        if (argument == "--font") looks.fontSize = std::stoi(value);
        if (argument == "--scale") looks.scale = std::stod(value);
    }
    const screen::QtScreen screen(looks);
    Gallery gallery(files::FromNative(PROJECT_DATA "/icons"));
    if (!picture.empty()) return SavePicture(gallery, text::FromUtf8(picture)) ? 0 : 1;
    if (!screen.IsSeen()) {
        std::cerr << "There is no display. Try --picture FILE.\n";
        return 1;
    }
    while (IsWindow(gallery)) {
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);
        if (MSG message; PeekMessage(message) && !IsDialogMessage(gallery, message)) DispatchMessage(message);
    }
}
