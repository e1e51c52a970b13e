// Device texts of a fixed length: packed ASCII, ASCII, bit strings and octet strings.
#pragma once

#include <span>
#include <vector>

#include "DeviceModel/parameters/ParameterBase.h"

struct TextKind;

class CStringParameter : public CPrimitiveParameter {
  public:
    void SetDefaultValue(std::u16string_view text);  // std::invalid_argument for what a user couldn't enter
    const std::u16string& GetDefaultValue() const { return defaultValue_; }
    void ApplyDefaultValue() override;

    uint32_t GetLength() const { return length_; }  // as the derived types count it

    std::u16string GetDisplayValue() const override;
    bool SetFromEngineeringValue(std::u16string_view text, std::u16string& error) override;

  protected:
    CStringParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, const TextKind& kind,
                     uint32_t length);

  private:
    class CStringValueWrapper;

    bool IsValidValue(std::u16string_view text, std::u16string& error) const;

    const TextKind& kind_;
    uint32_t length_;
    std::u16string defaultValue_;
};

// HART's own character set, four characters in three bytes: upper-case letters, digits and punctuation. The
// length counts characters and must be a multiple of 4.
class CStringPackedAsciiParameter final : public CStringParameter {
  public:
    CStringPackedAsciiParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                                uint32_t length);
};

// One byte a character. The length counts characters.
class CStringAsciiParameter final : public CStringParameter {
  public:
    CStringAsciiParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, uint32_t length);
};

// Shown as zeros and ones. The length counts bits.
class CStringBitStringParameter final : public CStringParameter {
  public:
    CStringBitStringParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, uint32_t length);
};

// Shown as hexadecimal digits. The length counts bytes.
class COctetStringParameter final : public CStringParameter {
  public:
    COctetStringParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, uint32_t length);
};

// Both raise std::runtime_error for input that isn't made of whole groups.
std::u16string DecodePackedAscii(std::span<const uint8_t> bytes);
std::vector<uint8_t> EncodePackedAscii(std::u16string_view text);
