// The frame's interfaces, fetched anew for the calling thread at every call.
#pragma once

#include "contracts/FdtCommunication.h"

class IFdtInterfaceAccess {
  public:
    virtual ~IFdtInterfaceAccess() = default;
    // The parent channel; null when the frame gave none.
    virtual com_ptr<IFdtCommunication> GetCommunication() = 0;
};
