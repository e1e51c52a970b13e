#include "ui/areas/ResourceIcons.h"

#include <map>

#include "foundation/Paths.h"

Icon GetResourceIcon(int32_t number) {
    static std::map<int32_t, Icon> icons;  // user interfaces live on one thread
    const auto known = icons.find(number);
    if (known != icons.end()) return known->second;
    const std::string name = std::to_string(number) + ".svg";
    const std::u16string path =
        CombinePath(GetDllFolder(), u"icons\\" + std::u16string(name.begin(), name.end()));
    return icons[number] = LoadIcon(path, {16, 16});
}
