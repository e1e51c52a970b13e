/*
 * Checks the registry that passes calls on to one of several memories, and the lookup between ids
 * and names. Each memory is registered by address under a kind, and calls such as
 * GetParameterCount go to the one that was selected. Before any memory is registered, or for an
 * unknown kind, an exception is raised.
 */
#include "DeviceModel/parameters/Parameters.h"

#include "DeviceModel/TestMemory.h"
#include "foundation/Exceptions.h"

TEST(ParametersTest, IsWhicheverMemoryIsCurrent) {
    CCommonServices services;
    CVirtualMemory online(nullptr, services, u"OnlineParameters", true);
    CVirtualMemory offline(nullptr, services, u"OfflineParameters", false);
    CParameters registry;
    const std::string unknown = LanguageText(u"UNKNOWN_VIRTUAL_MEMORY");
    EXPECT_EQ(RaisedText([&] { registry.GetParameterCount(); }), unknown);

    EXPECT_TRUE(registry.AddMemory(&online, MemoryKind::Online));
    EXPECT_TRUE(registry.AddMemory(&offline, MemoryKind::Offline));
    EXPECT_FALSE(registry.AddMemory(&offline, MemoryKind::Online));
    EXPECT_EQ(registry.GetMemory(MemoryKind::Online), &online);
    EXPECT_EQ(RaisedText([&] { registry.SelectMemory(MemoryKind{3}); }), unknown);
    EXPECT_EQ(RaisedText([&] { registry.IsModified(MemoryKind{3}); }), unknown);

    registry.SelectMemory(MemoryKind::Offline);
    CParameterFactory(offline, nullptr).CreateNumericParameter(1, u"", DataType::UInt8);
    EXPECT_EQ(registry.GetParameterCount(), 1);
    EXPECT_EQ(registry.GetCurrentKind(), MemoryKind::Offline);

    // The copy isn't registered itself. It shares its name and its flag with the online memory,
    // and that is enough to select the registered one.
    CVirtualMemory copy(nullptr, services, u"OnlineParameters", true);
    registry.SelectMemoryLike(copy);
    EXPECT_EQ(registry.GetCurrentMemory(), &online);
    EXPECT_EQ(registry.GetParameterCount(), 0);
    EXPECT_EQ(&offline.GetLock(), &registry.GetLock());

    offline.CreateWorkingCopy();
    // This goes into the working copy, so the memory counts as modified only after the commit.
    offline.GetPrimitiveParameter(1)->GetValueWrapper()->SetUChar(1);
    EXPECT_FALSE(registry.IsModified(MemoryKind::Offline));
    offline.CommitWorkingCopy();
    EXPECT_TRUE(registry.IsModified(MemoryKind::Offline));
}

TEST(LookupServiceTest, TheFirstNameAndTheFirstIdStay) {
    CLookupService lookup;
    lookup.AddName(5, u"A");
    lookup.AddName(5, u"B");
    lookup.AddName(6, u"A");
    EXPECT_EQ(lookup.GetName(5), u"A");
    EXPECT_EQ(lookup.GetName(6), u"A");
    EXPECT_EQ(lookup.GetIDForName(u"A"), 5);
    EXPECT_EQ(lookup.GetIDForName(u"B"), 5);

    // Removing A leaves 5 without a name instead of falling back to B, though B still leads to 5.
    lookup.RemoveName(u"A");
    EXPECT_EQ(lookup.GetName(5), u"No name for 5");
    EXPECT_EQ(lookup.GetIDForName(u"B"), 5);
    try {
        lookup.GetIDForName(u"A");
        ADD_FAILURE();
    } catch (const CBaseException& error) {
        EXPECT_EQ(error.GetErrorCode(), ErrorCode::NotSpecified);
        EXPECT_EQ(error.GetMessage(), u"no id for name A found");
    }
}
