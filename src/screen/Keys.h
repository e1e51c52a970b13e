// Keys as the heart numbers them, from Qt's and back.
#pragma once

#include <QtWidgets>

#include "platform/window/Screen.h"

namespace screen {

window::KeyPress FromQt(const QKeyEvent& event);
std::unique_ptr<QKeyEvent> ToQt(const window::KeyPress& key);

}  // namespace screen
