// What a host finds when it loads the library: the classes that it offers, and how they are registered.
//
//   QX_Pravant_HART.DTMCore[.1]                      the DTM
//   CLSID\{...}\InprocServer32                       this library, one key for each class
//   CLSID\{...}\Implemented Categories\{...}         by which frames find their DTMs
//   AppID\{...}, AppID\QX_Pravant_HART.DLL
#include <atomic>

#include "core/DTMCore.h"
#include "fdt/dtm/ChannelDictionary.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"

namespace {

std::atomic<int32_t> uses = 0;  // objects that are alive, and the locks of hosts

struct Use {
    Use() { ++uses; }
    ~Use() { --uses; }
};

// What a host gets keeps the library in use until its last destructor has run.
template <class Object>
class Shared final : Use, public Object {
  public:
    using Object::Object;
};

HRESULT CreateDtm(const GUID& iid, void** object) {
    const auto dtm = MakeObject<Shared<CDTMCore>>();
    return dtm->Initialize() ? dtm->QueryInterface(iid, object) : E_FAIL;
}

HRESULT CreateChannelDictionary(const GUID& iid, void** object) {
    return MakeObject<Shared<CChannelDictionary>>()->QueryInterface(iid, object);
}

class ServerFactory : public ComObject<IClassFactory, IFreeThreaded> {
  public:
    explicit ServerFactory(HRESULT (*create)(const GUID& iid, void** object)) : create_(create) {}

    HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        return outer ? CLASS_E_NOAGGREGATION : create_(iid, object);
    }
    HRESULT LockServer(int32_t lock) override {
        uses += lock ? 1 : -1;
        return S_OK;
    }

  private:
    HRESULT (*const create_)(const GUID& iid, void** object);
};

constexpr char16_t kAppId[] = u"{[APPID_RESOURCEID_UUID]}";
constexpr char16_t kAppKey[] = u"AppID\\{[APPID_RESOURCEID_UUID]}";
constexpr char16_t kLibraryKey[] = u"AppID\\QX_Pravant_HART.DLL";
constexpr char16_t kProgId[] = u"QX_Pravant_HART.DTMCore.1";
constexpr char16_t kDescription[] = u"DTMCore Class";
constexpr std::u16string_view kCategories[] = {u"{036D1490-387B-11D4-86E1-00E0987270B9}",
                                               u"{036D1491-387B-11D4-86E1-00E0987270B9}"};

std::u16string KeyOf(const GUID& classId) {
    return u"CLSID\\" + StringFromGUID(classId);
}

void RegisterServer(const GUID& classId) {
    static const char here = 0;
    const std::u16string server = KeyOf(classId) + u"\\InprocServer32";
    SetClassesRootValue(server, files::ModulePath(&here));
    SetClassesRootValue(server, u"Apartment", u"ThreadingModel");
}

}  // namespace

#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED HRESULT DllCanUnloadNow() {
    return uses > 0 ? S_FALSE : S_OK;
}

EXPORTED HRESULT DllGetClassObject(const GUID& classId, const GUID& iid, void** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    if (classId == CLSID_DTMCore)
        return MakeObject<Shared<ServerFactory>>(CreateDtm)->QueryInterface(iid, object);
    if (classId == CLSID_ChannelDictionary)
        return MakeObject<Shared<ServerFactory>>(CreateChannelDictionary)->QueryInterface(iid, object);
    return REGDB_E_CLASSNOTREG;
}

EXPORTED HRESULT DllRegisterServer() {
    const std::u16string classId = StringFromGUID(CLSID_DTMCore), classKey = KeyOf(CLSID_DTMCore);
    SetClassesRootValue(kAppKey, u"QX_Pravant_HART");
    SetClassesRootValue(kLibraryKey, kAppId, u"AppID");
    for (const std::u16string progId : {kProgId, ProgIds::Dtm}) {
        SetClassesRootValue(progId, kDescription);
        SetClassesRootValue(progId + u"\\CLSID", classId);
    }
    SetClassesRootValue(std::u16string(ProgIds::Dtm) + u"\\CurVer", kProgId);

    DeleteClassesRootKey(classKey);
    SetClassesRootValue(classKey, kDescription);
    SetClassesRootValue(classKey, kAppId, u"AppID");
    SetClassesRootValue(classKey + u"\\ProgID", kProgId);
    SetClassesRootValue(classKey + u"\\VersionIndependentProgID", ProgIds::Dtm);
    SetClassesRootValue(classKey + u"\\Programmable", u"");
    for (const std::u16string_view category : kCategories)
        SetClassesRootValue(classKey + u"\\Implemented Categories\\" + std::u16string(category), u"");
    RegisterServer(CLSID_DTMCore);
    RegisterServer(CLSID_ChannelDictionary);
    return S_OK;
}

EXPORTED HRESULT DllUnregisterServer() {
    for (const std::u16string& key :
         {std::u16string(kAppKey), std::u16string(kLibraryKey), std::u16string(kProgId),
          std::u16string(ProgIds::Dtm), KeyOf(CLSID_DTMCore), KeyOf(CLSID_ChannelDictionary)})
        DeleteClassesRootKey(key);
    return S_OK;
}
