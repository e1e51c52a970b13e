// What the online user interface shows of the data set, menu by menu.
#pragma once

#include <cstdint>
#include <string_view>

class Console;
struct IParameterAccess;

void PrintOverview(Console& console, IParameterAccess& dtm);
// The id of a parameter that its menus show; 0: none has the name.
int32_t FindParameter(IParameterAccess& dtm, std::u16string_view name);
