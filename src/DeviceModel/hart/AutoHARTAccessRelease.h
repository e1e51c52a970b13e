// Holds the access to the device for one exchange. Nobody else talks to it meanwhile.
#pragma once

#include <cstdint>

class CHartAccessSynchron;

class CAutoHARTAccessRelease {
  public:
    CAutoHARTAccessRelease(CHartAccessSynchron& access, uint32_t milliseconds);  // raises when time is over
    virtual ~CAutoHARTAccessRelease();
    CAutoHARTAccessRelease(const CAutoHARTAccessRelease&) = delete;
    CAutoHARTAccessRelease& operator=(const CAutoHARTAccessRelease&) = delete;
    void Release();

  private:
    CHartAccessSynchron& access_;
    bool held_;
};
