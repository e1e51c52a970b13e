// Another DTM of the frame's topology, for the length of one request: the frame hands it out when it is first
// needed, and gets it back at the end.
#pragma once

#include <string>
#include <string_view>

#include "foundation/Location.h"
#include "platform/com/Unknown.h"

class CBusInformation;
class CDTMParameterDocumentImpl;
class IContainerServices;
struct IDtmParameter;

class CDTMProxy {
  public:
    CDTMProxy(IContainerServices& container, std::u16string_view systemTag)
        : container_(container), systemTag_(systemTag) {}
    virtual ~CDTMProxy() { Release(); }
    CDTMProxy(const CDTMProxy&) = delete;
    CDTMProxy& operator=(const CDTMProxy&) = delete;

    com_ptr<IUnknown> LoadDTM();                                  // raises DtmNotFound
    void GetBusInformation(CDTMParameterDocumentImpl& document);  // all that the DTM tells of its device
    // Both raise ParametersNotAccepted when the DTM refuses, or doesn't do as it was told.
    void SetParameterDocument(const CDTMParameterDocumentImpl& document);
    void SetBusInformation(const CBusInformation& busInformation);
    void Release();

  private:
    com_ptr<IDtmParameter> GetParameterInterface(const Location& caller);

    IContainerServices& container_;
    const std::u16string systemTag_;
    com_ptr<IUnknown> dtm_;
};
