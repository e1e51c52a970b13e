// Numbers, booleans and bytes to text and back. Refused input raises standard exceptions with fixed texts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/com/Types.h"

class CConversions {
  public:
    static int32_t to_long(std::u16string_view text, int radix);
    static int32_t to_int(std::u16string_view text, int radix);
    static uint32_t to_ulong(std::u16string_view text, int radix);
    static uint32_t to_uint(std::u16string_view text, int radix);
    static uint16_t to_ushort(std::u16string_view text, int radix);
    static uint8_t to_byte(std::u16string_view text, int radix);
    static double to_double(std::u16string_view text);
    static bool to_bool(std::u16string_view text);
    // Decimal, with blanks around and a sign; also a sign alone, which is 0. Beyond 64 bits the format is not
    // valid.
    static int64_t to_int64(std::u16string_view text);
    static uint64_t to_uint64(std::u16string_view text);

    static std::u16string to_string(bool value);          // "1" or "0"
    static std::u16string to_string(VARIANT_BOOL value);  // "VARIANT_TRUE" or "VARIANT_FALSE"
    static std::u16string to_string(int32_t value);
    static std::u16string to_string(uint32_t value);
    static std::u16string to_string(int64_t value);
    static std::u16string to_string(uint64_t value);
    static std::u16string to_string(double value);  // 18 significant digits
    static std::u16string to_string(char value);    // both as numbers
    static std::u16string to_string(unsigned char value);

    // Upper-case, two characters a byte.
    static std::u16string to_hex_string(const uint8_t* bytes, uint32_t count);
    static std::vector<uint8_t> to_byte_array(std::u16string_view text, bool removeBlanks);
    static std::u16string RemoveBlanks(std::u16string_view text);
};

VARIANT_BOOL ToVariantBool(bool value);
bool IsVariantTrue(VARIANT_BOOL value);
