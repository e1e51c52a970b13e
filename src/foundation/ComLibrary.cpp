#include "foundation/ComLibrary.h"

#include <algorithm>

#include "platform/files/Files.h"

std::atomic<int32_t> CComLibrary::uses = 0;

namespace {

class ServerFactory : public ComObject<IClassFactory, IFreeThreaded> {
  public:
    explicit ServerFactory(HRESULT (*create)(const GUID& iid, void** object)) : create_(create) {}

    HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        return outer ? CLASS_E_NOAGGREGATION : create_(iid, object);
    }
    HRESULT LockServer(int32_t lock) override {
        CComLibrary::uses += lock ? 1 : -1;
        return S_OK;
    }

  private:
    HRESULT (*const create_)(const GUID& iid, void** object);
};

std::u16string KeyOf(const GUID& classId) {
    return u"CLSID\\" + StringFromGUID(classId);
}

std::u16string WithVersion(std::u16string_view progId) {
    return std::u16string(progId) + u".1";
}

}  // namespace

HRESULT CComLibrary::GetClassObject(const GUID& classId, const GUID& iid, void** object) const {
    if (!object) return E_POINTER;
    *object = nullptr;
    const auto offered = std::ranges::find(classes_, classId, &LibraryClass::classId);
    if (offered == classes_.end()) return REGDB_E_CLASSNOTREG;
    return MakeObject<Shared<ServerFactory>>(offered->create)->QueryInterface(iid, object);
}

HRESULT CComLibrary::Register() const {
    static const char here = 0;
    SetClassesRootValue(u"AppID\\" + appId_, name_);
    SetClassesRootValue(u"AppID\\" + name_ + u".DLL", appId_, u"AppID");
    for (const LibraryClass& offered : classes_) {
        const std::u16string classKey = KeyOf(offered.classId);
        DeleteClassesRootKey(classKey);
        SetClassesRootValue(classKey + u"\\InprocServer32", files::ModulePath(&here));
        SetClassesRootValue(classKey + u"\\InprocServer32", u"Apartment", u"ThreadingModel");
        for (const std::u16string& key : offered.keys) {
            const size_t end = std::min(key.find(u'='), key.size());
            SetClassesRootValue(classKey + u"\\" + key.substr(0, end),
                                key.substr(std::min(end + 1, key.size())));
        }
        if (offered.progId.empty()) continue;
        const std::u16string progId(offered.progId);
        for (const std::u16string& name : {progId, WithVersion(progId)}) {
            SetClassesRootValue(name, offered.description);
            SetClassesRootValue(name + u"\\CLSID", StringFromGUID(offered.classId));
        }
        SetClassesRootValue(progId + u"\\CurVer", WithVersion(progId));
        SetClassesRootValue(classKey, offered.description);
        SetClassesRootValue(classKey, appId_, u"AppID");
        SetClassesRootValue(classKey + u"\\ProgID", WithVersion(progId));
        SetClassesRootValue(classKey + u"\\VersionIndependentProgID", progId);
        SetClassesRootValue(classKey + u"\\Programmable", u"");
    }
    return S_OK;
}

HRESULT CComLibrary::Unregister() const {
    DeleteClassesRootKey(u"AppID\\" + appId_);
    DeleteClassesRootKey(u"AppID\\" + name_ + u".DLL");
    for (const LibraryClass& offered : classes_) {
        DeleteClassesRootKey(KeyOf(offered.classId));
        if (offered.progId.empty()) continue;
        DeleteClassesRootKey(offered.progId);
        DeleteClassesRootKey(WithVersion(offered.progId));
    }
    return S_OK;
}
