#include "foundation/ComLibrary.h"
#include "onlineui/EditModel.h"
#include "ui/FdtActiveXImpl.h"

namespace {

constexpr GUID kClassId = "{400af225-9223-4455-b749-9d3c87de4a00}"_guid;

class CUICtrl : public CFdtActiveXImpl {
  public:
    CUICtrl()
        : CFdtActiveXImpl({ProgIds::OnlineUI,
                           kClassId,
                           kOnlineUI,
                           {443, 320},
                           [](CUIController& controller, CDtmServices& dtm) -> std::unique_ptr<IUIEditModel> {
                               return std::make_unique<onlineui::CEditModel>(controller, dtm);
                           }}) {}
};

const CComLibrary& GetLibrary() {
    static const CComLibrary library(
        u"QX_Pravant_HART_OnlineUI", "{233b0f2f-c6a1-4e2d-91b0-8e0c101b4837}"_guid,
        {{kClassId,
          ProgIds::OnlineUI,
          u"QX_Pravant_HART_OnlineUI.UICtrl Class",
          [](const GUID& iid, void** object) {
              return MakeObject<Shared<CUICtrl>>()->QueryInterface(iid, object);
          },
          {u"Control", u"MiscStatus=0", u"MiscStatus\\1=131473", u"Version=1.0"}}});
    return library;
}

}  // namespace

#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED HRESULT DllCanUnloadNow() {
    return CComLibrary::CanUnloadNow();
}

EXPORTED HRESULT DllGetClassObject(const GUID& classId, const GUID& iid, void** object) {
    return GetLibrary().GetClassObject(classId, iid, object);
}

EXPORTED HRESULT DllRegisterServer() {
    return GetLibrary().Register();
}

EXPORTED HRESULT DllUnregisterServer() {
    return GetLibrary().Unregister();
}
