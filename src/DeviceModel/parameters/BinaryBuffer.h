// The growable byte block that holds the raw values of a parameter memory and carries the data bytes of
// commands.
#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Raised by every read beyond the end: an older data set ends before the latest parameters.
class MissingValue : public std::runtime_error {
  public:
    MissingValue() : std::runtime_error("Invalid index at CBinaryBuffer::Read") {}
};

class CBinaryBuffer {
  public:
    // Machine: multi-byte values lie least significant byte first; Reversed: most significant first.
    enum class ByteOrder : int32_t { Machine = 0, Reversed = 1 };

    CBinaryBuffer() = default;
    explicit CBinaryBuffer(ByteOrder order) : order_(order) {}
    CBinaryBuffer(const CBinaryBuffer&) = default;
    virtual ~CBinaryBuffer() = default;
    CBinaryBuffer& operator=(const CBinaryBuffer&) = default;
    void Assign(const CBinaryBuffer& other) { *this = other; }

    uint32_t GetLength() const { return length_; }
    uint32_t GetCapacity() const { return static_cast<uint32_t>(block_.size()); }
    std::span<const uint8_t> Bytes() const { return {block_.data(), length_}; }
    bool IsEqual(const CBinaryBuffer& other) const;

    void EnsureSize(uint32_t capacity);
    // Copies what is there, up to count bytes, and returns how many; an offset at or beyond the length
    // raises.
    uint32_t Read(void* destination, uint32_t offset, uint32_t count) const;
    // All count bytes at the offset, or the same error as Read.
    std::span<const uint8_t> View(uint32_t offset, uint32_t count) const;
    void Write(const void* data, uint32_t offset, uint32_t count);  // grows
    // To at least this length. What a shorter text has cut off comes back as it was.
    void Extend(uint32_t length);

    // Integers of 1 to 8 bytes, in the buffer's byte order. A read that isn't wholly there raises.
    uint64_t ReadBits(uint32_t offset, uint32_t size) const;
    void WriteBits(uint64_t bits, uint32_t offset, uint32_t size);

    void WriteInt16(int32_t value, uint32_t offset);
    void WriteInt24(int32_t value, uint32_t offset);
    void WriteUInt24(uint32_t value, uint32_t offset);
    void WriteInt32(uint32_t value, uint32_t offset);
    void WriteDouble(double value, uint32_t offset);
    int32_t ReadInt24(uint32_t offset) const;
    uint32_t ReadUInt24(uint32_t offset) const;

    // Each returns the offset at which the value starts.
    uint32_t AppendInt16(int32_t value);
    uint32_t AppendInt24(int32_t value);
    uint32_t AppendInt32(uint32_t value);
    uint32_t AppendFloat(float value);
    uint32_t AppendDouble(double value);
    uint32_t AppendBytes(const void* data, uint32_t count);

    std::u16string ToHexString() const;
    void FromHexString(std::u16string_view text);  // refused text leaves the buffer as it was

  private:
    std::vector<uint8_t> block_;  // as large as the capacity; zero behind the length when it grows
    uint32_t length_ = 0;
    ByteOrder order_ = ByteOrder::Machine;
};
