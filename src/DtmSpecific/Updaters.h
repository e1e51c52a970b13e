// The reactions that keep parameters of the actuator in step with others of the same memory.
#pragma once

class IOperations;
class IVirtualMemory;

void AddUpdaters(IVirtualMemory& memory, IOperations* operations);
