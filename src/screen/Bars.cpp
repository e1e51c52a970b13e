#include "platform/window/Bars.h"

#include "screen/View.h"

namespace screen {

namespace {}  // namespace

const std::map<std::u16string_view, ViewMaker> kBars = {};

}  // namespace screen
