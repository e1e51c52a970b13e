/*
 * Offers the offline user interface as a COM control. GetLibrary describes the library and its one
 * class, whose factory makes a CUICtrl; this hands its base class a function that creates the
 * offline edit model. The class identifier has to be the same in both places, hence the constant.
 */
#include "foundation/ComLibrary.h"
#include "offlineui/EditModel.h"
#include "ui/FdtActiveXImpl.h"

namespace {

constexpr GUID kClassId = "{ede378c6-a162-4f9b-b727-8766c9650d59}"_guid;

class CUICtrl : public CFdtActiveXImpl {
  public:
    CUICtrl()
        : CFdtActiveXImpl({ProgIds::OfflineUI,
                           kClassId,
                           kOfflineUI,
                           {467, 321},
                           [](CUIController& controller, CDtmServices& dtm) -> std::unique_ptr<IUIEditModel> {
                               return std::make_unique<offlineui::CEditModel>(controller, dtm);
                           }}) {}
};

const CComLibrary& GetLibrary() {
    // Built at the first call and then kept; the language makes sure that threads calling at once
    // build it one time.
    static const CComLibrary library(
        u"QX_Pravant_HART_OfflineUI", u"{F5DC8765-0AE3-4D8F-B1A4-9A40FEAA2D2E}",
        {{kClassId,
          ProgIds::OfflineUI,
          u"QX_Pravant_HART_OfflineUI.UICtrl Class",
          [](const GUID& iid, void** object) {
              // Makes a new control for each request; if it lacks the interface asked for, the
              // caller gets QueryInterface's error.
              return MakeObject<Shared<CUICtrl>>()->QueryInterface(iid, object);
          },
          {u"Control", u"MiscStatus=0", u"MiscStatus\\1=131473", u"Version=1.0"}}});
    return library;
}

}  // namespace

#include "foundation/LibraryEntries.h"
