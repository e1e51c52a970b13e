/*
 * Keeps the user information that the frame hands over and answers questions about level and
 * rights from it with XPath queries.
 */
#include "fdt/documents/UserInfo.h"

#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

void CUserInfo::LoadFromXML(std::u16string_view xml) {
    RethrowErrors(u"CUserInfo::LoadFromXML", [&] {
        IXMLDOMDocument2Ptr document = LoadValidXml(xml);
        GetXMLLoader()->CheckNamespace(document, u"x-schema:FDTUserInformationSchema.xml");
        // Reached only after the text and its namespace have passed, so a refused one leaves the
        // earlier user in place.
        document_ = std::move(document);
    });
}

UserLevel CUserInfo::GetUserLevel() const {
    return document_ ? UserLevelFromString(CXMLUtilities::GetNodeValue(document_, u"//@userLevel", false))
                     : UserLevel::Observer;
}

bool CUserInfo::IsAdministrator() const {
    return HasRight(u"CUserInfo::IsAdministrator", u"//@administrator");
}

bool CUserInfo::IsOEMService() const {
    return HasRight(u"CUserInfo::IsOEMService", u"//@oemService");
}

bool CUserInfo::HasRight(const Location& caller, std::u16string_view xpath) const {
    if (!document_) throw CBaseException(caller, ErrorCode::NotInitialized);
    // Only the exact text 1 grants the right; any other value gives false.
    return CXMLUtilities::GetNodeValue(document_, xpath, false) == u"1";
}
