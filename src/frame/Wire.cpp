/*
 * Reads and writes big-endian numbers, floats, bit fields and texts inside a byte vector, and
 * turns whole vectors into hex digits and back. The writers don't enlarge the vector: at() throws
 * where it is too short.
 */
#include "frame/Wire.h"

#include <bit>

#include "platform/text/Text.h"

namespace wire {

namespace {

constexpr std::u16string_view kDigits = u"0123456789ABCDEF";

}  // namespace

uint32_t GetNumber(const Bytes& bytes, size_t at, size_t width) {
    uint32_t value = 0;
    for (size_t i = 0; i < width; ++i)
        value = value << 8 | bytes.at(at + i);
    return value;
}

// Goes from the last byte to the first: 0x1234 in two bytes puts 34, then 12 before it. Higher
// bytes beyond the width are dropped.
void PutNumber(Bytes& bytes, size_t at, size_t width, uint32_t value) {
    for (size_t i = width; i-- > 0; value >>= 8)
        bytes.at(at + i) = static_cast<uint8_t>(value);
}

float GetFloat(const Bytes& bytes, size_t at) {
    return std::bit_cast<float>(GetNumber(bytes, at, 4));
}

void PutFloat(Bytes& bytes, size_t at, float value) {
    PutNumber(bytes, at, 4, std::bit_cast<uint32_t>(value));
}

// Mask 0x30 shifts a value of 2 by four bits to 0x20; bits outside the mask stay as they were.
void PutBits(Bytes& bytes, size_t at, uint8_t mask, uint8_t value) {
    uint8_t& byte = bytes.at(at);
    byte = static_cast<uint8_t>((byte & ~mask) | ((value << std::countr_zero(mask)) & mask));
}

void PutText(Bytes& bytes, size_t at, std::string_view text) {
    for (const char character : text)
        bytes.at(at++) = static_cast<uint8_t>(character);
}

// Keeps the low six bits of each character: ABCD is 1, 2, 3, 4 and becomes 04 20 C4.
void PutPackedText(Bytes& bytes, size_t at, std::string_view text) {
    for (; text.size() >= 4; text.remove_prefix(4), at += 3) {
        uint32_t packed = 0;
        for (const char character : text.substr(0, 4))
            packed = packed << 6 | (static_cast<uint8_t>(character) & 0x3F);
        PutNumber(bytes, at, 3, packed);
    }
}

std::u16string ToHex(const Bytes& bytes) {
    std::u16string digits;
    for (const uint8_t byte : bytes) {
        digits += kDigits[byte >> 4];
        digits += kDigits[byte & 0x0F];
    }
    return digits;
}

std::optional<Bytes> FromHex(std::u16string_view digits) {
    if (digits.size() % 2 != 0) return std::nullopt;
    Bytes bytes(digits.size() / 2);
    for (size_t i = 0; i < digits.size(); ++i) {
        const size_t value = kDigits.find(text::ToUpper(digits[i]));
        if (value == kDigits.npos) return std::nullopt;
        // The second digit pushes the first up: 2C goes through 02 to 2C.
        bytes[i / 2] = static_cast<uint8_t>(bytes[i / 2] << 4 | value);
    }
    return bytes;
}

}  // namespace wire
