// The ways in which a device method ends early.
#pragma once

#include <cstdint>
#include <exception>
#include <string>

// The method gives up by itself.
class method_abort_exception : public std::exception {
  public:
    const char* what() const noexcept override { return "Method aborted"; }
};

// The user, or whoever closes the control or the DTM, ends it at one of its pages.
class cancel_exception : public std::exception {
  public:
    const char* what() const noexcept override { return "BuiltIn canceled!"; }
};

// A message refers to something that isn't there or can't be read.
class invalid_message_exception : public std::exception {
  public:
    const char* what() const noexcept override { return "Input message is invalid!"; }
};

// Talking to the device, or what its reply says, ends the method.
struct CBuiltInAbortException {
    enum class Code : int32_t {
        MoreStatusNotSupported = 0,
        WrongProtocol = 1,
        AbortMask = 2,
        RetriesExceeded = 3,
        WrongDevice = 4,
        Failure = 5,
        EndAbortList = 7,  // raised inside an abort method: the rest of the list isn't run
    };

    Code code;
    std::u16string message;
};
