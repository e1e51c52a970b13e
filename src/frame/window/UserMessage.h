// What a DTM has its user asked or told by the frame.
#pragma once

#include <string>
#include <string_view>

#include "platform/window/Windows.h"

Question ReadUserMessage(std::u16string_view userMessage);
std::u16string GetButtonName(MessageResult answer);  // as FDT names it; empty: there was none
