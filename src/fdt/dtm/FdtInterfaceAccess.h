// The frame's interfaces, fetched anew for the calling thread at every call.
#pragma once

#include "contracts/FdtCommunication.h"

class IFdtInterfaceAccess {
  public:
    virtual ~IFdtInterfaceAccess() = default;
    virtual com_ptr<IFdtCommunication>
    GetCommunication() = 0;  // the parent channel; null: the frame gave none
};
