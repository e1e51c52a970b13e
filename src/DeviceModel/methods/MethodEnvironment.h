// What device methods work with. It owns nothing and lives as long as the device model.
#pragma once

#include <functional>

#include "platform/threads/Clock.h"
#include "platform/threads/Handles.h"

class CHARTCommunicationService;
class CHartBaseLibraryInterfaces;
class CMethodStore;
class ICommonServices;
class IIdentificationService;
class IParameters;
class IVirtualMemory;

struct CMethodEnvironment {
    const CHartBaseLibraryInterfaces& interfaces;
    IParameters& parameters;
    CHARTCommunicationService& communication;
    ICommonServices& commonServices;
    IIdentificationService& identification;
    const Clock& clock;
    // Gives a new memory the same parameters, in the same order, as the device model's own ones have.
    std::function<void(IVirtualMemory& memory)> initializeParameters;

    CMethodStore* methodStore = nullptr;  // of the operations service, once that exists

    // Set by a cancel, until the run that it met isn't the running one any more.
    const HANDLE cancelled = CreateEvent(true, false);

    CMethodStore& GetMethodStore() const;  // raises a standard exception while there is none
};

struct CHARTMethodEnvironment : CMethodEnvironment {};
