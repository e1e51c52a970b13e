#include "DeviceModel/hart/AutoHARTAccessRelease.h"

#include <utility>

#include "fdt/HART/HartAccessSynchron.h"
#include "foundation/Guards.h"

CAutoHARTAccessRelease::CAutoHARTAccessRelease(CHartAccessSynchron& access, uint32_t milliseconds)
    : access_(access), held_(access.ObtainOwnership(milliseconds)) {
    if (!held_)
        throw CBaseException(u"CAutoHARTAccessRelease::CAutoHARTAccessRelease",
                             u"Timeout on Device Access object occured.", {});
}

CAutoHARTAccessRelease::~CAutoHARTAccessRelease() {
    LogErrors(u"", u"CAutoHARTAccessRelease::~CAutoHARTAccessRelease", [this] { Release(); });
}

void CAutoHARTAccessRelease::Release() {
    if (std::exchange(held_, false)) access_.ReleaseOwnership();
}
