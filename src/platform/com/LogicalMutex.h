// A mutex for work that calls others while it owns it. Those can take it, too, as can every call that is
// served in the middle of that work: the owner can't go on before they have ended. Nobody else can.
#pragma once

#include "platform/threads/Handles.h"

HANDLE CreateLogicalMutex();
// In the call that took it last. False: that was another one.
bool ReleaseLogicalMutex(const HANDLE& mutex);
