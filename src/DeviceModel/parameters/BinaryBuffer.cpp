/*
 * Stores multi-byte values in one growable block and reads them back in the buffer's byte order.
 * The typed writers go through WriteBits to Write, which grows the block and moves the length,
 * while the 24-bit reads go through ReadBits to View, which checks the range. The length counts
 * the valid bytes; the block may be larger, so bytes behind the length can be leftovers of earlier
 * data.
 */
#include "DeviceModel/parameters/BinaryBuffer.h"

#include <bit>
#include <cstring>

#include "foundation/Conversions.h"
#include "foundation/Exceptions.h"

bool CBinaryBuffer::IsEqual(const CBinaryBuffer& other) const {
    // Only the valid bytes count: spare capacity and byte order make no difference.
    return std::ranges::equal(Bytes(), other.Bytes());
}

void CBinaryBuffer::EnsureSize(uint32_t capacity) {
    if (capacity <= GetCapacity()) return;
    try {
        block_.resize(capacity);
    } catch (const std::exception&) {
        throw MemoryException("No memory at CBinaryBuffer::EnsureSize");
    }
    // Starts at the length, not at the old capacity, so leftovers are cleared too whenever the
    // block grows.
    std::fill(block_.begin() + length_, block_.end(), uint8_t{0});
}

uint32_t CBinaryBuffer::Read(void* destination, uint32_t offset, uint32_t count) const {
    if (offset >= length_) throw MissingValue();
    const uint32_t available = std::min(count, length_ - offset);
    std::memcpy(destination, block_.data() + offset, available);
    return available;
}

std::span<const uint8_t> CBinaryBuffer::View(uint32_t offset, uint32_t count) const {
    // Subtracting avoids the overflow that offset + count could have; the first test keeps the
    // difference from wrapping.
    if (offset >= length_ || count > length_ - offset) throw MissingValue();
    return {block_.data() + offset, count};
}

void CBinaryBuffer::Write(const void* data, uint32_t offset, uint32_t count) {
    // Zero bytes leave the length alone, even at an offset beyond it.
    if (count == 0) return;
    if (count > UINT32_MAX - offset) throw MemoryException("No memory at CBinaryBuffer::EnsureSize");
    const uint32_t end = offset + count;
    EnsureSize(end);
    // What a longer data set left behind the length must not come back as values.
    if (offset > length_) std::fill(block_.begin() + length_, block_.begin() + offset, uint8_t{0});
    std::memmove(block_.data() + offset, data, count);
    // Overwriting inside the data keeps the length.
    length_ = std::max(length_, end);
}

void CBinaryBuffer::Extend(uint32_t length) {
    EnsureSize(length);
    length_ = std::max(length_, length);
}

uint64_t CBinaryBuffer::ReadBits(uint32_t offset, uint32_t size) const {
    const auto bytes = View(offset, size);
    uint64_t bits = 0;
    // With size 3, the bytes 01 02 03 give 0x030201 in Machine order and 0x010203 in Reversed.
    for (uint32_t i = 0; i < size; ++i)
        bits |= uint64_t{bytes[i]} << 8 * (order_ == ByteOrder::Machine ? i : size - 1 - i);
    return bits;
}

// Bits above the size are dropped. The size must not exceed the 8 bytes of the local array.
void CBinaryBuffer::WriteBits(uint64_t bits, uint32_t offset, uint32_t size) {
    uint8_t bytes[sizeof bits];
    for (uint32_t i = 0; i < size; ++i)
        bytes[order_ == ByteOrder::Machine ? i : size - 1 - i] = static_cast<uint8_t>(bits >> 8 * i);
    Write(bytes, offset, size);
}

void CBinaryBuffer::WriteInt16(int32_t value, uint32_t offset) {
    WriteBits(static_cast<uint32_t>(value), offset, 2);
}

void CBinaryBuffer::WriteInt24(int32_t value, uint32_t offset) {
    if (value > 0x7FFFFF) throw std::range_error("Value is too large for Int24");
    WriteBits(static_cast<uint32_t>(value), offset, 3);
}

void CBinaryBuffer::WriteUInt24(uint32_t value, uint32_t offset) {
    if (value > 0xFFFFFF) throw std::range_error("Value is too large for UInt24");
    WriteBits(value, offset, 3);
}

void CBinaryBuffer::WriteInt32(uint32_t value, uint32_t offset) {
    WriteBits(value, offset, 4);
}

void CBinaryBuffer::WriteDouble(double value, uint32_t offset) {
    WriteBits(std::bit_cast<uint64_t>(value), offset, 8);
}

int32_t CBinaryBuffer::ReadInt24(uint32_t offset) const {
    const auto value = static_cast<int32_t>(ReadUInt24(offset));
    // 0xFFFFFE is 16777214, which is at least 0x800000, so it becomes 16777214 - 16777216 = -2.
    return value >= 0x800000 ? value - 0x1000000 : value;
}

uint32_t CBinaryBuffer::ReadUInt24(uint32_t offset) const {
    return static_cast<uint32_t>(ReadBits(offset, 3));
}

uint32_t CBinaryBuffer::AppendInt16(int32_t value) {
    const uint32_t offset = length_;
    WriteInt16(value, offset);
    return offset;
}

uint32_t CBinaryBuffer::AppendInt24(int32_t value) {
    const uint32_t offset = length_;
    WriteBits(static_cast<uint32_t>(value), offset, 3);
    return offset;
}

uint32_t CBinaryBuffer::AppendInt32(uint32_t value) {
    const uint32_t offset = length_;
    WriteInt32(value, offset);
    return offset;
}

uint32_t CBinaryBuffer::AppendFloat(float value) {
    return AppendInt32(std::bit_cast<uint32_t>(value));
}

uint32_t CBinaryBuffer::AppendDouble(double value) {
    const uint32_t offset = length_;
    WriteDouble(value, offset);
    return offset;
}

uint32_t CBinaryBuffer::AppendBytes(const void* data, uint32_t count) {
    const uint32_t offset = length_;
    Write(data, offset, count);
    // Write has just ended the data at offset + count, so this turns only the new bytes round: 01
    // 02 03 is stored as 03 02 01.
    if (order_ == ByteOrder::Reversed) std::reverse(block_.begin() + offset, block_.begin() + length_);
    return offset;
}

std::u16string CBinaryBuffer::ToHexString() const {
    return CConversions::to_hex_string(block_.empty() ? nullptr : block_.data(), length_);
}

void CBinaryBuffer::FromHexString(std::u16string_view text) {
    const std::vector<uint8_t> bytes = CConversions::to_byte_array(text, false);
    if (bytes.empty()) {
        // The block goes too, so a later Extend yields zeros and not the old bytes.
        block_ = {};
        length_ = 0;
        return;
    }
    EnsureSize(static_cast<uint32_t>(bytes.size()));
    std::ranges::copy(bytes, block_.begin());
    // A shorter text lowers the length but keeps the block, so the cut-off bytes stay behind it
    // for Extend.
    length_ = static_cast<uint32_t>(bytes.size());
}
