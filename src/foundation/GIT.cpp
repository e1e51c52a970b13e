#include "foundation/GIT.h"

#include "foundation/Exceptions.h"
#include "platform/com/Classes.h"

CGIT::CGIT() {
    GetTable();
}

com_ptr<IGlobalInterfaceTable> CGIT::GetTable() {
    const std::lock_guard lock(lock_);
    if (!table_) table_ = CreateInstance<IGlobalInterfaceTable>(CLSID_StdGlobalInterfaceTable);
    return table_;
}

uint32_t CGIT::RegisterInterface(IUnknown* object, const GUID& interfaceId) {
    uint32_t cookie = 0;
    if (FAILED(GetTable()->RegisterInterfaceInGlobal(object, interfaceId, &cookie)))
        throw CBaseException(u"CGIT::RegisterInterface", ErrorCode::GitRegistrationFailed);
    return cookie;
}

void CGIT::Fetch(uint32_t cookie, const GUID& interfaceId, void** object) {
    if (cookie != 0) GetTable()->GetInterfaceFromGlobal(cookie, interfaceId, object);
}

void CGIT::RevokeInterface(uint32_t cookie) {
    if (const auto table = GetTable(); table && cookie != 0) table->RevokeInterfaceFromGlobal(cookie);
}
