/*
 * Holds a version as four numbers that are compared from left to right and can be read from a
 * short text.
 */
#include "fdt/HART/SchemaVersion.h"

#include <algorithm>
#include <iterator>

#include "fdt/HART/ErrorCodes.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/StringUtilities.h"

SchemaVersion::SchemaVersion(int32_t major, int32_t minor, int32_t release, int32_t build)
    : numbers_{major, minor, release, build} {}

void SchemaVersion::Set(int32_t major, int32_t minor, int32_t release, int32_t build) {
    *this = SchemaVersion(major, minor, release, build);
}

int SchemaVersion::Compare(const SchemaVersion& other) const {
    const auto [ours, theirs] =
        std::mismatch(std::begin(numbers_), std::end(numbers_), std::begin(other.numbers_));
    if (ours == std::end(numbers_)) return 0;
    return *ours < *theirs ? -1 : 1;
}

void SchemaVersion::Parse(std::u16string_view text) {
    const Location here = u"SchemaVersion::Parse";
    LogErrors(u"", here, [&] {
        if (!CStringUtilities::Contains(text, u"."))
            throw CBaseException(here, CommunicationErrorCode::SchemaVersion);
        numbers_[0] = CConversions::to_long(CStringUtilities::BeforeFirstOf(text, u"."), 10);

        // At most three digits count, and a character that isn't a digit gives 0. With "1.21" the
        // first three numbers become 1, 2 and 1, and the build keeps its old value.
        const std::u16string digits = CStringUtilities::AfterLastOf(text, u".");
        for (size_t i = 0; i < std::min<size_t>(digits.size(), 3); ++i)
            numbers_[i + 1] = digits[i] >= u'0' && digits[i] <= u'9' ? digits[i] - u'0' : 0;
    });
}
