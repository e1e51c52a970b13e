// The DTM-side services that the device model works with. Nothing here is owned; what may be absent is a
// pointer.
#pragma once

#include <string>

class CDeviceType;
class CFunctionManagerImpl;
class CHartAccessSynchron;
class CUserInfo;
class IContainerServices;
class IControlNotifications;
class IDTMNotification;
class IDTMStatus;
class IDataSetPublisher;

class CBaseLibraryInterfaces {
  public:
    virtual ~CBaseLibraryInterfaces() = default;

    IDTMNotification* dtmBase = nullptr;  // events to the frame
    IControlNotifications* uiManager = nullptr;
    std::u16string moduleFolder;
    const CDeviceType* deviceType = nullptr;
    IContainerServices* containerServices = nullptr;
    const CFunctionManagerImpl* functionManager = nullptr;
    const CUserInfo* userInfo = nullptr;
    IDTMStatus* dtmStatus = nullptr;
    IDataSetPublisher* persistenceManager = nullptr;
};

class CHartBaseLibraryInterfaces : public CBaseLibraryInterfaces {
  public:
    CHartAccessSynchron* hartAccess = nullptr;
};
