// The actuator's parameters as a service engineer wants to see them: settings, state and identity.
#pragma once

class Console;
class IVirtualMemory;

void PrintOverview(Console& console, const IVirtualMemory& memory);
