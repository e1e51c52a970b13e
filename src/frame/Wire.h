// Numbers and texts as they stand among the data bytes of HART commands.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace wire {

using Bytes = std::vector<uint8_t>;

// Whole numbers of 1 to 4 bytes, the most significant one first.
uint32_t GetNumber(const Bytes& bytes, size_t at, size_t width);
void PutNumber(Bytes& bytes, size_t at, size_t width, uint32_t value);

float GetFloat(const Bytes& bytes, size_t at);
void PutFloat(Bytes& bytes, size_t at, float value);

// A value that shares its byte with others; the mask tells which bits are its own.
void PutBits(Bytes& bytes, size_t at, uint8_t mask, uint8_t value);

void PutText(Bytes& bytes, size_t at, std::string_view text);
// Upper-case letters, digits and signs in six bits each. The length must be a multiple of four.
void PutPackedText(Bytes& bytes, size_t at, std::string_view text);

// Data bytes as they travel through a channel's documents. Not an even number of digits: nothing.
std::u16string ToHex(const Bytes& bytes);
std::optional<Bytes> FromHex(std::u16string_view digits);

}  // namespace wire
