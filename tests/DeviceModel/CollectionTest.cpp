/*
 * Tests how collections and index arrays lead to a parameter, by fixed indices or by one that
 * another parameter holds. The fixture builds a nest of them, and ResolveIndexedParameter or the
 * access methods walk through it. The second test adds entries that lead nowhere and expects the
 * error at the access, not when they are added.
 */
#include "DeviceModel/parameters/Collection.h"

#include <limits>

#include "DeviceModel/TestMemory.h"
#include "foundation/Exceptions.h"

namespace {

constexpr int32_t kValue = 1;
constexpr int32_t kUnit = 2;
constexpr int32_t kIndex = 3;
constexpr int32_t kVariable = 41000;
constexpr int32_t kOuter = 41001;
constexpr int32_t kVariables = 46000;

// The default entry selects nothing further: the element is the collection as a whole.
constexpr IndexEntry kItself = {};
constexpr IndexEntry Literal(int32_t value) {
    return {value, IndexEntry::Kind::Literal};
}
// The index is the value that this parameter has at the time of the access.
constexpr IndexEntry ValueOf(int32_t id) {
    return {id, IndexEntry::Kind::Parameter};
}

// A device variable with value and unit, a collection around it, and an array of both.
class CollectionTest : public MemoryTest {
  protected:
    CollectionTest() {
        factory.CreateNumericParameter(kValue, u"value", DataType::Float);
        factory.CreateNumericParameter(kUnit, u"unit", DataType::UInt8);
        factory.CreateNumericParameter(kIndex, u"index", DataType::Float);
        variable = factory.CreateStandardCollection(kVariable, u"variable");
        variable->AddMember(0, kValue, u"", u"");
        variable->AddMember(1, kUnit, u"", u"");
        outer = factory.CreateStandardCollection(kOuter, u"outer");
        outer->AddCollectionMember(0, kVariable, kItself, u"", u"");
        // Member 1 is a member of the variable, picked by kIndex: with the value 1 it is kUnit.
        outer->AddCollectionMember(1, kVariable, ValueOf(kIndex), u"", u"");
        variables = factory.CreateHARTIndexArray(kVariables, u"variables");
        variables->AddElement(1, kOuter, kItself, u"pv", u"");
        // Leads straight to member 1 of the variable, so element 0 is kUnit and no collection.
        variables->AddElement(0, kVariable, Literal(1), u"sv", u"");
    }

    // Dereferences the result, so it is only for ids that exist; an unknown one gives null and is
    // tested directly.
    int32_t Resolve(int32_t id, const std::vector<IndexEntry>& path) const {
        return ResolveIndexedParameter(memory, id, path)->GetId();
    }

    CStandardCollectionParameter* variable;
    CStandardCollectionParameter* outer;
    CHARTIndexArray* variables;
};

TEST_F(CollectionTest, APathLeadsToTheParameterItSelects) {
    // The fraction is cut off, not rounded: 1.9 selects index 1.
    Value(kIndex).SetFloat(1.9f);
    EXPECT_EQ(Resolve(kVariables, {}), kVariables);
    EXPECT_EQ(Resolve(kVariables, {Literal(0)}), kUnit);
    EXPECT_EQ(Resolve(kVariables, {ValueOf(kIndex)}), kOuter);
    // Element 1 is kOuter, its member 0 is kVariable, and member 0 of that is kValue.
    EXPECT_EQ(Resolve(kVariables, {ValueOf(kIndex), Literal(0), Literal(0)}), kValue);
    EXPECT_EQ(Resolve(kVariables, {Literal(1), Literal(1)}), kUnit);
    // A plain parameter has nothing to select from, so the rest of the path is ignored.
    EXPECT_EQ(Resolve(kValue, {Literal(7)}), kValue);
    EXPECT_EQ(ResolveIndexedParameter(memory, 99, {Literal(0)}), nullptr);

    Value(kUnit).SetUChar(39);
    EXPECT_EQ(outer->GetMember(1)->GetRawData().front(), 39);
    EXPECT_EQ(variable->GetMemberRawData(1).front(), 39);
    EXPECT_EQ(variables->GetElements().front().labelKey, u"pv");
}

TEST_F(CollectionTest, WhatIsNotThereIsAnError) {
    // Four ways to lead nowhere: member 2 names an unknown parameter, 3 selects within one that is
    // no collection, 4 takes its index from an unknown parameter, and 5 was not added.
    outer->AddMember(2, 99, u"", u"");
    outer->AddCollectionMember(3, kValue, Literal(0), u"", u"");
    outer->AddCollectionMember(4, kVariable, ValueOf(99), u"", u"");
    variables->AddElement(2, 99, kItself, u"", u"");

    const std::string notFound = LanguageText(u"COLLECTION_PARAMETER_NOT_FOUND");
    for (const int32_t memberId : {2, 3, 4, 5})
        EXPECT_EQ(RaisedText([&] { outer->GetMember(memberId); }), notFound) << memberId;
    // Neither fits into an int32_t, where a plain cast would be undefined, so they have to be
    // sorted out before the conversion.
    for (const float index : {std::numeric_limits<float>::quiet_NaN(), 1e30f}) {  // as a device may send it
        Value(kIndex).SetFloat(index);
        EXPECT_EQ(RaisedText([&] { outer->GetMember(1); }), notFound) << index;
    }
    for (const int32_t index : {2, 3})
        EXPECT_THROW(variables->GetParameterAtIndex(index), CBaseException) << index;

    const std::string duplicate = LanguageText(u"COLLECTION_DUPLICATE_PARAMETER");
    // The member's number counts, not the parameter: 0 is taken, although kUnit would be another
    // one there.
    EXPECT_EQ(RaisedText([&] { variable->AddMember(0, kUnit, u"", u""); }), duplicate);
    EXPECT_EQ(RaisedText([&] { variables->AddElement(0, kOuter, kItself, u"", u""); }), duplicate);
    EXPECT_EQ(variable->GetMemberCount(), 2);
    // Two from the fixture and the element 2 from above; the refused one isn't counted.
    EXPECT_EQ(variables->GetElementCount(), 3);

    // Member 0 is a whole collection, which has no raw bytes of its own.
    EXPECT_EQ(RaisedText([&] { outer->GetMemberRawData(0); }), LanguageText(u"DATATYPE_NOT_SUPPORTED"));
    EXPECT_EQ(RaisedText([&] { variables->GetDisplayValue(); }),
              LanguageText(u"DATATYPE_UNSUPPORTED_OPERATION"));
}

}  // namespace
