/*
 * Tests how the byte buffer stores numbers in either byte order, where it refuses to read or
 * write, how it grows and how it takes hexadecimal text. Results are mostly compared as
 * hexadecimal text, which shows each byte in use.
 */
#include "DeviceModel/parameters/BinaryBuffer.h"

#include <stdexcept>

namespace {

std::u16string Hex(const CBinaryBuffer& buffer) {
    return buffer.ToHexString();
}

TEST(BinaryBuffer, StoresNumbersInItsByteOrder) {
    const auto fill = [](CBinaryBuffer& buffer) {
        buffer.AppendInt16(0x1234);
        buffer.AppendInt24(-2);
        // The result is the offset of the new number: 2 + 3 bytes stand before it.
        EXPECT_EQ(buffer.AppendInt32(0x89ABCDEF), 5u);
        buffer.AppendFloat(1.5f);
        buffer.AppendDouble(-2.0);
        buffer.AppendBytes("\x01\x02\x03", 3);
    };
    CBinaryBuffer machine;
    fill(machine);
    // As 24 bits, -2 is FFFFFE, stored from its low byte as FEFFFF. The reversed buffer below
    // turns plain bytes round as well: 010203 becomes 030201.
    EXPECT_EQ(Hex(machine), u"3412FEFFFFEFCDAB890000C03F00000000000000C0010203");
    CBinaryBuffer reversed(CBinaryBuffer::ByteOrder::Reversed);
    fill(reversed);
    EXPECT_EQ(Hex(reversed), u"1234FFFFFE89ABCDEF3FC00000C000000000000000030201");

    for (CBinaryBuffer* buffer : {&machine, &reversed}) {
        EXPECT_EQ(buffer->ReadInt24(2), -2);
        EXPECT_EQ(buffer->ReadUInt24(2), 0xFFFFFEu);
        // The lowest number that 24 bits hold. The refused writes after it must leave it in place.
        buffer->WriteInt24(-0x800000, 2);
        EXPECT_EQ(buffer->ReadInt24(2), -0x800000);
        EXPECT_THROW(buffer->WriteInt24(0x800000, 2), std::range_error);
        EXPECT_THROW(buffer->WriteUInt24(0x1000000, 2), std::range_error);
        EXPECT_EQ(buffer->ReadInt24(2), -0x800000);
    }
}

TEST(BinaryBuffer, NeverReadsBehindItsEnd) {
    CBinaryBuffer buffer;
    buffer.AppendInt32(0x04030201);
    uint8_t bytes[4] = {};
    // Only bytes 2 and 3 are left, so two of four are copied and the rest of the target stays 0.
    EXPECT_EQ(buffer.Read(bytes, 2, 4), 2u);
    EXPECT_EQ(bytes[1], 4);
    EXPECT_EQ(bytes[2], 0);
    EXPECT_THROW(buffer.Read(bytes, 4, 1), std::runtime_error);
    EXPECT_THROW(buffer.View(1, 4), std::runtime_error);
    // In 32 bits 1 + UINT32_MAX wraps to 0, so a check of the plain sum would let it pass.
    EXPECT_THROW(buffer.View(1, UINT32_MAX), std::runtime_error);
    EXPECT_THROW(buffer.ReadInt24(2), std::runtime_error);
    EXPECT_THROW(buffer.Write(bytes, UINT32_MAX, 4), std::bad_alloc);
}

TEST(BinaryBuffer, GrowsWithZerosAndComparesWhatIsInUse) {
    CBinaryBuffer buffer;
    buffer.AppendInt32(0x04030201);
    buffer.FromHexString(u"0102");
    CBinaryBuffer same;
    same.FromHexString(u"0102");
    EXPECT_TRUE(buffer.IsEqual(same));
    EXPECT_EQ(buffer.GetCapacity(), 4u);

    buffer.Write("\xFF", 3, 1);  // the old byte 3 doesn't come back
    EXPECT_EQ(Hex(buffer), u"010200FF");
    // Size 4 grows to 7, with zeros in the gap at 4 and 5.
    buffer.Write("\xFF", 6, 1);
    EXPECT_EQ(Hex(buffer), u"010200FF0000FF");
    EXPECT_FALSE(buffer.IsEqual(same));
}

TEST(BinaryBuffer, KeepsItsBytesWhenAHexTextIsRefused) {
    CBinaryBuffer buffer;
    buffer.FromHexString(u"0Aff");
    // An odd number of digits, a letter that is no digit, and a blank.
    for (const char16_t* text : {u"123", u"0G", u"01 02"})
        EXPECT_ANY_THROW(buffer.FromHexString(text));
    EXPECT_EQ(Hex(buffer), u"0AFF");

    // An empty text is valid, unlike those above, and leaves no capacity.
    buffer.FromHexString(u"");
    EXPECT_EQ(buffer.GetCapacity(), 0u);
    EXPECT_EQ(Hex(buffer), u"");
}

}  // namespace
