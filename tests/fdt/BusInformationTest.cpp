/*
 * Reads bus information from XML and writes it back, chiefly the polling address of a slave.
 * Document wraps a child element in the two namespaces the readers expect. The slave's object is
 * stored, restored and given bad input while its modified flag is followed. The last test takes
 * its objects from the registry of buses and compares the kinds.
 */
#include "fdt/HART/BusInformation.h"

#include "support/ErrorOf.h"

namespace {

std::u16string Document(std::u16string_view child) {
    return u"<FDT><BusInformation xmlns='x-schema:DTMParameterSchema.xml'"
           u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>" +
           std::u16string(child) + u"</BusInformation></FDT>";
}

TEST(BusInformation, APollingAddressIsStoredAndRestored) {
    CSlaveAddressInfo info;
    EXPECT_TRUE(info.IsModified());
    info.SetSlaveAddress(5);
    info.ResetModified();
    // Setting the value that is already there leaves the flag clear.
    info.SetSlaveAddress(5);
    EXPECT_FALSE(info.IsModified());
    EXPECT_EQ(text::ToUtf8(info.WriteToXML()),
              "<BusInformation xmlns=\"x-schema:DTMParameterSchema.xml\"><SlaveAddress slaveAddress=\"5\"/>"
              "</BusInformation>");

    CSlaveAddressInfo restored;
    restored.ReadFromXML(info.WriteToXML());
    EXPECT_EQ(restored.GetSlaveAddress(), 5);
    EXPECT_FALSE(restored.IsModified());
    EXPECT_TRUE(restored.IsEqual(info));
    EXPECT_TRUE(restored.Clone()->IsModified());
    EXPECT_EQ(restored.GetClonedNode()->xml(), info.WriteToXML());

    // Parse keeps the text as given, so '05' reads as 5 but is written back as 05, and the flag
    // stays set, unlike after ReadFromXML.
    restored.Parse(Document(u"<SlaveAddress slaveAddress='05' fdt:writeAccess='1'/>"));
    EXPECT_TRUE(restored.IsModified());
    EXPECT_EQ(restored.GetSlaveAddress(), 5);
    EXPECT_FALSE(restored.IsEqual(info)) << "the texts differ";
    EXPECT_THAT(
        text::ToUtf8(restored.WriteToXML()),
        testing::AllOf(testing::HasSubstr(" xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\""),
                       testing::HasSubstr("<SlaveAddress slaveAddress=\"05\" fdt:writeAccess=\"1\"/>")));
}

TEST(BusInformation, AMalformedDocumentCostsNoAddress) {
    CSlaveAddressInfo info;
    info.SetSlaveAddress(5);
    info.ResetModified();
    // The three fail differently: an unclosed element, an address that is no number, and no
    // address at all. ReadFromXML must have checked the document before it gives up the old
    // address.
    for (const auto& [document, error] : {
             std::pair(std::u16string(u"<FDT>"), "526"),
             std::pair(Document(u"<SlaveAddress slaveAddress='five'/>"), "550"),
             std::pair(Document(u"<SlaveAddress/>"), "558"),
         }) {
        EXPECT_EQ(Raised([&] { info.ReadFromXML(document); }).substr(0, 3), error);
        EXPECT_EQ(info.GetSlaveAddress(), 5);
        EXPECT_FALSE(info.IsModified());
    }
    // Parse takes 300 without complaint; the range is checked when the address is asked for.
    info.Parse(Document(u"<SlaveAddress slaveAddress='300'/>"));
    EXPECT_EQ(Raised([&] { info.GetSlaveAddress(); }), "550 Value is out of range");
    info.Parse(u"<FDT/>");
    EXPECT_EQ(Raised([&] { info.GetSlaveAddress(); }), "550 Input is empty");
    EXPECT_EQ(Raised([&] { info.ReadFromXML(info.WriteToXML()); }), "") << "or a data set would be lost";
}

TEST(BusInformation, EachBusHasItsKind) {
    const CUserDefinedBusInfos& buses = *GetUserDefinedBusInfos();
    // Identifiers match in either case: this one is in lower case, the next in upper.
    const auto slave = buses.CreateBusInformation(u"036d1498-387b-11d4-86e1-00e0987270b9");
    const auto bus = buses.CreateBusInformation(u"036D1499-387B-11D4-86E1-00E0987270B9");
    ASSERT_TRUE(slave && bus);
    EXPECT_EQ(buses.CreateBusInformation(u""), nullptr);

    // The master's address is written as a number, so 007 comes back as 7.
    bus->Parse(
        Document(u"<MasterSlaveBus busAddress='007' busMasterConfigurationPart='AB' fdt:readAccess='1'/>"));
    EXPECT_THAT(text::ToUtf8(bus->CreateXML()),
                testing::HasSubstr("<MasterSlaveBus busAddress=\"7\" busMasterConfigurationPart=\"AB\" "
                                   "fdt:readAccess=\"1\"/>"));
    EXPECT_TRUE(bus->IsEqual(*bus->Clone()));
    EXPECT_FALSE(bus->IsEqual(*slave));
    EXPECT_FALSE(slave->IsEqual(*bus));
}

}  // namespace
