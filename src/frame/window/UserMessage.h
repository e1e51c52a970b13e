// What a DTM has its user asked or told by the frame.
#pragma once

#include <string>
#include <string_view>

#include "platform/window/Windows.h"

Question ReadUserMessage(std::u16string_view userMessage);
std::u16string GetButtonName(int32_t answer);  // of AskUser, as FDT names the button; empty: there was none
