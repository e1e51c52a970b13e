// Interface pointers for other threads: registered where they live, fetched where they are needed.
#pragma once

#include <cstdint>
#include <mutex>

#include "platform/com/Apartment.h"

class CGIT {
  public:
    CGIT();
    virtual ~CGIT() = default;
    static CGIT* GetInstance();

    // Returns a cookie, never 0; raises GitRegistrationFailed.
    uint32_t RegisterInterface(IUnknown* object, const GUID& interfaceId);
    void RevokeInterface(uint32_t cookie);  // 0 and unknown ones are ignored

    // Null for cookie 0 and for one that is not (or no longer) registered.
    template <class Interface>
    com_ptr<Interface> GetInterface(uint32_t cookie) {
        com_ptr<Interface> object;
        Fetch(cookie, Interface::iid, object.Receive());
        return object;
    }

  private:
    void Fetch(uint32_t cookie, const GUID& interfaceId, void** object);
    com_ptr<IGlobalInterfaceTable> GetTable();  // made now when there was none yet

    std::mutex lock_;
    com_ptr<IGlobalInterfaceTable> table_;
};

CGIT* GetGIT();
