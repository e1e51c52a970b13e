/*
 * Offers one COM class, an ActiveX control that gets its edit model from a factory lambda.
 * GetLibrary ties the class ID to a function that makes a new control for each request.
 */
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
        u"QX_Pravant_HART_OnlineUI", u"{233B0F2F-C6A1-4E2D-91B0-8E0C101B4837}",
        {{kClassId,
          ProgIds::OnlineUI,
          u"QX_Pravant_HART_OnlineUI.UICtrl Class",
          [](const GUID& iid, void** object) {
              // The pointer from MakeObject is temporary, so the reference that QueryInterface
              // gives the caller keeps the control alive. When the interface isn't offered, the
              // control goes at once.
              return MakeObject<Shared<CUICtrl>>()->QueryInterface(iid, object);
          },
          {u"Control", u"MiscStatus=0", u"MiscStatus\\1=131473", u"Version=1.0"}}});
    return library;
}

}  // namespace

#include "foundation/LibraryEntries.h"
