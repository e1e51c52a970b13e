/*
 * Checks the tables that lead from a parameter to the HART command that carries it. A command
 * holds numbered transactions and response codes, a store keeps commands by number and enters
 * their names in the shared lookup, and a selector finds the command and transaction that read or
 * write a parameter. Duplicates are settled differently: the last response code of a value counts,
 * but the first command of a number and the first one registered for a parameter stay.
 */
#include "DeviceModel/hart/Command.h"

#include "DeviceModel/hart/CommandSelector.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "foundation/Exceptions.h"

TEST(HartCommandTable, TransactionsAreNumberedAndReplaced) {
    CHARTCommand command(5);
    EXPECT_EQ(command.GetName(), u"5");
    ASSERT_TRUE(command.FindTransaction(0));
    EXPECT_FALSE(command.FindTransaction(1));

    // Number 0 is taken, and asking for it gives the next free number instead of replacing it. An
    // existing number other than 0, as below, is replaced by an empty transaction.
    EXPECT_EQ(command.AddTransaction(0), 1);
    command.AddResponseItem(7, 1, 0, -1, 0);
    EXPECT_EQ(command.FindTransaction(1)->GetResponseItems().size(), 1u);
    EXPECT_EQ(command.AddTransaction(1), 1);
    EXPECT_TRUE(command.FindTransaction(1)->GetResponseItems().empty());
    EXPECT_EQ(command.AddTransaction(0), 2);

    command.AddResponseItem(7, 9, 0, -1, 0);  // there is no transaction 9
    EXPECT_FALSE(command.FindTransaction(9));
}

TEST(HartCommandTable, TheLastResponseCodeOfAValueCounts) {
    CHARTCommand command(5);
    command.AddResponseCode(
        std::make_unique<CHARTResponseCode>(32, ResponseType::MiscWarning, u"first", u""));
    command.AddResponseCode(std::make_unique<CHARTResponseCode>(32, ResponseType::ModeError, u"second", u""));
    EXPECT_EQ(command.FindResponseCode(32)->GetNameKey(), u"second");
    EXPECT_FALSE(command.FindResponseCode(33));
}

TEST(HartCommandTable, TheFirstCommandOfANumberStaysAndIsKnownByName) {
    CCommonServices services;
    CCommandStore store(services);
    // Up to 29998 the lookup's id is the number plus 30000, so 48 becomes 30048. From 29999 on the
    // number itself is the id.
    for (const int32_t number : {48, 29998, 29999, 30001})
        store.AddCommand(std::make_unique<CHARTCommand>(number), number);
    EXPECT_EQ(services.GetLookup()->GetIDForName(u"48"), 30048);
    EXPECT_EQ(services.GetLookup()->GetIDForName(u"29998"), 59998);
    EXPECT_EQ(services.GetLookup()->GetIDForName(u"29999"), 29999);
    EXPECT_EQ(services.GetLookup()->GetIDForName(u"30001"), 30001);

    const CCommand* first = store.FindCommand(48);
    store.AddCommand(std::make_unique<CHARTCommand>(48), 48);
    // Comparing the pointers shows that the second command was dropped, which an equal number
    // could not.
    EXPECT_EQ(store.FindCommand(48), first);
    store.RemoveCommand(48);
    EXPECT_FALSE(store.FindCommand(48));
    EXPECT_FALSE(services.GetLookup()->HasName(u"48"));
}

TEST(HartCommandSelection, TheFirstCommandRegisteredForAParameterIsUsed) {
    CCommonServices services;
    CCommandSelector selector(services);
    // The last argument separates writing from reading, so one parameter can have a command for
    // each.
    selector.AddCommandIdentifier(10, 1, 0, false);
    selector.AddCommandIdentifier(10, 3, 0, false);
    selector.AddCommandIdentifier(10, 38, 1, true);
    selector.AddCommandIdentifier(11, 38, 1, true);
    EXPECT_EQ(selector.GetCommandIdentifierForParameter(10, false).commandNumber, 1);
    EXPECT_EQ(selector.GetCommandIdentifierForParameter(10, true).commandNumber, 38);
    EXPECT_EQ(selector.GetCommandIdentifierForParameter(10, true).transactionNumber, 1);
    EXPECT_FALSE(selector.HasCommandIdentifier(11, false));
    // Asking for a command that isn't registered throws, so callers check with
    // HasCommandIdentifier first.
    EXPECT_THROW(selector.GetCommandIdentifierForParameter(11, false), CBaseException);
}

TEST(HartCommandSelection, ACommandIsNamedByADocument) {
    CCommandIdentifierHelper helper;
    ASSERT_TRUE(helper.Parse(u"<CommandIdentifier commandNumber='48' commandTransaction='1'/>"));
    EXPECT_EQ(helper.GetCommandNumber(), 48);
    EXPECT_EQ(helper.GetTransactionNumber(), 1);

    // Another element is merely not a match, but a bad number, a missing attribute or broken
    // markup throws. None of them touches what was parsed before.
    EXPECT_FALSE(helper.Parse(u"<Command commandNumber='1' commandTransaction='0'/>"));
    for (const char16_t* refused : {u"<CommandIdentifier commandNumber='300' commandTransaction='0'/>",
                                    u"<CommandIdentifier commandNumber='3'/>", u"<CommandIdentifier"})
        EXPECT_ANY_THROW(helper.Parse(refused));
    EXPECT_EQ(helper.GetCommandNumber(), 48);
}
