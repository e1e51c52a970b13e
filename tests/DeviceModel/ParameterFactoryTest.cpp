/*
 * Checks which parameter a type code or an index size yields, how many bytes it takes in the
 * memory's buffer and whether its name reaches the lookup. The factory creates each parameter
 * straight in the test memory, so the tests compare the returned object with the buffer's length
 * and the memory's count. An unsupported type code gives a null pointer and leaves no trace in
 * either.
 */
#include "DeviceModel/parameters/ParameterFactory.h"

#include "DeviceModel/TestMemory.h"
#include "DeviceModel/parameters/IndexParameter.h"

namespace {

using ParameterFactoryTest = MemoryTest;

// The buffer of every stored data set is laid out by these sizes.
TEST_F(ParameterFactoryTest, EachTypeCodeMakesOneKindOfParameterOfItsSize) {
    const std::map<int32_t, uint32_t> sizes = {
        {10, 1}, {11, 2}, {12, 3}, {13, 4}, {18, 1}, {19, 2}, {20, 3}, {21, 4}, {50, 4}, {51, 8}, {60, 1},
        {61, 2}, {62, 3}, {63, 4}, {70, 1}, {71, 2}, {72, 3}, {73, 4}, {80, 6}, {81, 8}, {82, 1}, {83, 8}};
    for (int32_t id = -1; id <= 100; ++id) {
        const DataType type{id};
        const uint32_t before = memory.GetBuffer(false)->GetLength();
        // All four creators get the same id and code, and at most one may return a parameter. The
        // string length of 8 decides some of the sizes: eight 6-bit characters take 6 bytes, eight
        // single bits take 1.
        std::vector<const CPrimitiveParameter*> made = {
            factory.CreateNumericParameter(id, u"", type), factory.CreateEnumParameter(id, u"", type),
            factory.CreateBitEnumParameter(id, u"", type), factory.CreateStringParameter(id, u"", type, 8)};
        std::erase(made, nullptr);
        const auto expected = sizes.find(id);
        ASSERT_EQ(made.size(), expected == sizes.end() ? 0u : 1u) << id;
        if (made.empty()) continue;
        EXPECT_EQ(made[0]->GetDataType(), type);
        EXPECT_EQ(made[0]->GetSize(), expected->second) << id;
        EXPECT_EQ(memory.GetBuffer(false)->GetLength() - before, expected->second) << id;
        EXPECT_EQ(memory.LookupParameter(id), made[0]);
    }
    EXPECT_EQ(memory.GetParameterCount(), static_cast<int32_t>(sizes.size()));
}

TEST_F(ParameterFactoryTest, AnIndexParameterKnowsItsArray) {
    for (uint32_t size = 1; size <= 4; ++size) {
        const auto* parameter = factory.CreateIndexParameter(static_cast<int32_t>(size), u"", size, 46000);
        // Sizes 1 to 4 give the codes 40 to 43, none of which the creators in the test above
        // accept.
        EXPECT_EQ(parameter->GetDataType(), DataType{39 + static_cast<int32_t>(size)});
        EXPECT_EQ(parameter->GetSize(), size);
        EXPECT_EQ(dynamic_cast<const IIndexParameter&>(*parameter).GetIndexArrayId(), 46000);
    }
    EXPECT_EQ(factory.CreateIndexParameter(5, u"", 5, 46000), nullptr);
}

TEST_F(ParameterFactoryTest, NamesAreRegisteredWhereThereIsALookup) {
    factory.CreateNumericParameter(1, u"", DataType::UInt8);
    factory.CreateStringParameter(2, u"octets", DataType::OctetString, 2);
    CParameterFactory(memory, nullptr).CreateDateParameter(3, u"date");
    EXPECT_FALSE(services.GetLookup()->HasId(1));
    EXPECT_EQ(services.GetLookup()->GetIDForName(u"octets"), 2);
    EXPECT_FALSE(services.GetLookup()->HasName(u"date"));
}

}  // namespace
