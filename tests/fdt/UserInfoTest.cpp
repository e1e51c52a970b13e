/*
 * Tests how the frame's user document becomes a level and two rights, what holds before one is
 * loaded, and that a refused document changes nothing.
 */
#include "fdt/documents/UserInfo.h"

#include "support/FrameSchemas.h"

namespace {

std::u16string User(std::u16string_view attributes) {
    return u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation " +
           std::u16string(attributes) + u"/></FDT>";
}

TEST(UserInfo, TellsLevelAndRights) {
    const FrameSchemas frame("1.2");
    CUserInfo user;
    // Before any document the level falls back to Observer, while asking for a right raises an
    // error instead of answering no.
    EXPECT_EQ(user.GetUserLevel(), UserLevel::Observer);
    EXPECT_EQ(ErrorOf([&] { user.IsAdministrator(); }), ErrorCode::NotInitialized);
    EXPECT_EQ(ErrorOf([&] { user.IsOEMService(); }), ErrorCode::NotInitialized);

    user.LoadFromXML(User(u"userLevel='planningEngineer' administrator='1' oemService='0'"));
    EXPECT_EQ(user.GetUserLevel(), UserLevel::PlanningEngineer);
    EXPECT_TRUE(user.IsAdministrator());
    EXPECT_FALSE(user.IsOEMService());

    // Values are taken literally. "Maintenance" with a capital is no known level and gives
    // Observer, not the earlier PlanningEngineer; "true" doesn't count as "1", so the right is
    // withheld.
    user.LoadFromXML(User(u"userLevel='Maintenance' administrator='true' oemService='1'"));
    EXPECT_EQ(user.GetUserLevel(), UserLevel::Observer);
    EXPECT_FALSE(user.IsAdministrator());
    EXPECT_TRUE(user.IsOEMService());
}

TEST(UserInfo, ARefusedDocumentGivesNobodyRights) {
    const FrameSchemas frame("1.2");
    CUserInfo user;
    user.LoadFromXML(User(u"userLevel='operator' administrator='0' oemService='0'"));
    // One isn't closed, one lacks the namespace and the FDTUserInformation element, and one has an
    // unknown attribute. Each would grant both rights if its values were taken over before the
    // document is accepted as a whole.
    for (const std::u16string_view refused : {
             u"<FDT userLevel='planningEngineer' administrator='1' oemService='1'",
             u"<FDT userLevel='planningEngineer' administrator='1' oemService='1'/>",
             u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation "
             u"userLevel='maintenance' "
             u"administrator='1' oemService='1' other=''/></FDT>",
         }) {
        EXPECT_EQ(ErrorOf([&] { user.LoadFromXML(refused); }), ErrorCode::InvalidXml);
        EXPECT_EQ(user.GetUserLevel(), UserLevel::Operator);
        EXPECT_FALSE(user.IsAdministrator());
        EXPECT_FALSE(user.IsOEMService());
    }
}

}  // namespace
