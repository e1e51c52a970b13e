#include "foundation/GIT.h"

#include "foundation/Exceptions.h"
#include "platform/com/Classes.h"

CGIT::CGIT() : table_(CreateInstance<IGlobalInterfaceTable>(CLSID_StdGlobalInterfaceTable)) {}

uint32_t CGIT::RegisterInterface(IUnknown* object, const GUID& interfaceId) {
    uint32_t cookie = 0;
    if (FAILED(table_->RegisterInterfaceInGlobal(object, interfaceId, &cookie)))
        throw CBaseException(u"CGIT::RegisterInterface", ErrorCode::GitRegistrationFailed);
    return cookie;
}

void CGIT::Fetch(uint32_t cookie, const GUID& interfaceId, void** object) {
    if (cookie != 0) table_->GetInterfaceFromGlobal(cookie, interfaceId, object);
}

void CGIT::RevokeInterface(uint32_t cookie) {
    if (cookie != 0) table_->RevokeInterfaceFromGlobal(cookie);
}
