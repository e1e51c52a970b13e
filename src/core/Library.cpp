// What a host finds when it loads the library. The categories are those by which frames find their DTMs.
#include "core/DTMCore.h"
#include "fdt/dtm/ChannelDictionary.h"
#include "foundation/ComLibrary.h"

namespace {

HRESULT CreateDtm(const GUID& iid, void** object) {
    const auto dtm = MakeObject<Shared<CDTMCore>>();
    return dtm->Initialize() ? dtm->QueryInterface(iid, object) : E_FAIL;
}

HRESULT CreateChannelDictionary(const GUID& iid, void** object) {
    return MakeObject<Shared<CChannelDictionary>>()->QueryInterface(iid, object);
}

const CComLibrary& GetLibrary() {
    static const CComLibrary library(u"QX_Pravant_HART", u"{[APPID_RESOURCEID_UUID]}",
                                     {{CLSID_DTMCore,
                                       ProgIds::Dtm,
                                       u"DTMCore Class",
                                       CreateDtm,
                                       {u"Implemented Categories\\{036D1490-387B-11D4-86E1-00E0987270B9}",
                                        u"Implemented Categories\\{036D1491-387B-11D4-86E1-00E0987270B9}"}},
                                      {CLSID_ChannelDictionary, {}, {}, CreateChannelDictionary}});
    return library;
}

}  // namespace

#include "foundation/LibraryEntries.h"
