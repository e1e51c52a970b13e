// Who works with the DTM, as the frame has told it.
#pragma once

#include <string_view>

#include "foundation/FdtEnumTexts.h"
#include "foundation/Location.h"
#include "platform/xml/Dom.h"

class CUserInfo {
  public:
    virtual ~CUserInfo() = default;

    // An FDT user information. One that can't be used raises InvalidXml, and the user stays who it was.
    void LoadFromXML(std::u16string_view xml);

    UserLevel GetUserLevel() const;  // an observer until the frame says more
    // Both raise NotInitialized until the frame has told who the user is.
    bool IsAdministrator() const;
    bool IsOEMService() const;

  private:
    bool HasRight(const Location& caller, std::u16string_view xpath) const;

    IXMLDOMDocument2Ptr document_;
};
