// The DTM, as its documents and channels see it.
#pragma once

#include "contracts/FdtChannel.h"

class CDeviceType;
class CPersistenceManager;
class IContainerServices;
class IDTMBaseCallback;
class IDTMNotification;
class IDTMStatus;

class IDTMOwner {
  public:
    virtual ~IDTMOwner() = default;
    virtual IDTMBaseCallback& GetCallback() = 0;
    virtual IDTMStatus& GetStatus() = 0;
    virtual IDTMNotification& GetNotification() = 0;
    virtual IContainerServices& GetContainerServices() = 0;
    virtual CPersistenceManager& GetPersistenceManager() = 0;
    virtual CDeviceType& GetDeviceType() = 0;
    virtual com_ptr<IChannelCollection> GetChannelCollection() = 0;

    // Publishes the data set under its lock. Failures are logged.
    virtual void LockPublishUnlockSequence() = 0;
};
