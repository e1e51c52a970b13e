/*
 * Checks that separate generators continue one common count, starting no lower than 2, and that
 * GUID texts are new each time and have no braces.
 */
#include "foundation/IdGenerator.h"

#include "platform/com/Types.h"
#include "platform/text/Text.h"

namespace {

TEST(IdGenerator, EveryIdIsNew) {
    const CIdGenerator ids;
    const uint32_t first = ids.GetId();
    EXPECT_GE(first, 2u);
    EXPECT_EQ(CIdGenerator().GetId(), first + 1);
    const std::u16string guid = ids.CreateGuid();
    GUID read;
    EXPECT_TRUE(guid.size() == 36 && GUIDFromString(guid, read)) << text::ToUtf8(guid);
    EXPECT_NE(guid, ids.CreateGuid());
}

}  // namespace
