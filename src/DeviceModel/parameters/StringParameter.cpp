#include "DeviceModel/parameters/StringParameter.h"

#include <algorithm>
#include <stdexcept>

#include "DeviceModel/parameters/ByteValueWrapper.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"

// How one kind of text is entered, checked and kept. Lengths are declared lengths.
struct TextKind {
    DataType dataType;
    uint32_t (*size)(uint32_t length);  // in bytes

    std::u16string (*normalize)(std::u16string_view text);  // an entry, before it is checked
    uint32_t charactersPerUnit;                             // of the declared length
    bool mayBeShorter;
    bool (*accepts)(char16_t character);
    const char16_t* refusedCharacterKey;
    const char* refusedDefault;  // null: a default isn't checked

    std::u16string (*decode)(std::span<const uint8_t> bytes);
    std::vector<uint8_t> (*encode)(std::u16string_view text, uint32_t length);
    bool notifiesChanges;
};

namespace {

// Only a to z: other letters must not turn into ones that the device has.
std::u16string ToUpperAscii(std::u16string_view text) {
    std::u16string upper(text);
    for (char16_t& character : upper)
        if (character >= u'a' && character <= u'z') character -= u'a' - u'A';
    return upper;
}

std::u16string Unchanged(std::u16string_view text) {
    return std::u16string(text);
}
uint32_t OneByteEach(uint32_t length) {
    return length;
}

constexpr TextKind kPackedAscii = {
    .dataType = DataType::PackedAscii,
    .size = [](uint32_t length) { return length / 4 * 3; },
    .normalize =
        [](std::u16string_view text) {
            std::u16string groups = ToUpperAscii(text);
            groups.resize((groups.size() + 3) / 4 * 4, u' ');
            return groups;
        },
    .charactersPerUnit = 1,
    .mayBeShorter = true,
    .accepts = [](char16_t character) { return character >= 0x20 && character <= 0x5F; },
    .refusedCharacterKey = u"EDMERROR_INVALID_PACKED_ASCII_STRING",
    .refusedDefault = "Not a valid packed ascii string",
    .decode =
        [](std::span<const uint8_t> bytes) { return CStringUtilities::TrimRight(DecodePackedAscii(bytes)); },
    .encode =
        [](std::u16string_view text, uint32_t length) {
            std::u16string field(text);
            field.resize(length, u' ');
            return EncodePackedAscii(field);
        },
    .notifiesChanges = true,
};

constexpr TextKind kAscii = {
    .dataType = DataType::Ascii,
    .size = OneByteEach,
    .normalize = Unchanged,
    .charactersPerUnit = 1,
    .mayBeShorter = true,
    .accepts = [](char16_t character) { return character < 0xFF; },  // that one is read as nothing
    .refusedCharacterKey = u"EDMERROR_INVALID_ASCII_STRING",
    .refusedDefault = nullptr,
    .decode =
        [](std::span<const uint8_t> bytes) {
            std::u16string text(bytes.begin(), std::ranges::find(bytes, 0));
            std::erase(text, 0xFF);  // devices fill unused places with it
            return text;
        },
    .encode =
        [](std::u16string_view text, uint32_t length) {
            std::vector<uint8_t> bytes(text.begin(), text.end());
            bytes.resize(length);
            return bytes;
        },
    .notifiesChanges = false,
};

constexpr TextKind kBitString = {
    .dataType = DataType::BitString,
    .size = [](uint32_t length) { return length / 8; },
    .normalize = Unchanged,
    .charactersPerUnit = 1,
    .mayBeShorter = false,
    .accepts = [](char16_t character) { return character == u'0' || character == u'1'; },
    .refusedCharacterKey = u"EDMERROR_INVALID_BIT_STRING_FORMAT",
    .refusedDefault = "not a valid string for ff bit string",
    .decode =
        [](std::span<const uint8_t> bytes) {
            std::u16string text;
            for (const uint8_t byte : bytes)
                for (int bit = 7; bit >= 0; --bit)
                    text += byte >> bit & 1 ? u'1' : u'0';
            return text;
        },
    .encode =
        [](std::u16string_view text, uint32_t length) {
            if (text.size() != length)
                throw TextException(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_MISMATCH"));
            std::vector<uint8_t> bytes(length / 8);
            for (size_t i = 0; i < bytes.size() * 8; ++i)
                if (text[i] == u'1') bytes[i / 8] |= 0x80 >> i % 8;
            return bytes;
        },
    .notifiesChanges = true,
};

constexpr TextKind kOctetString = {
    .dataType = DataType::OctetString,
    .size = OneByteEach,
    .normalize = ToUpperAscii,
    .charactersPerUnit = 2,
    .mayBeShorter = false,
    .accepts =
        [](char16_t character) {
            return (character >= u'0' && character <= u'9') || (character >= u'A' && character <= u'F');
        },
    .refusedCharacterKey = u"FF_OCTET_PARAMETER_INVALID_FORMAT",
    .refusedDefault = "not a valid ff octet string",
    .decode =
        [](std::span<const uint8_t> bytes) {
            return CConversions::to_hex_string(bytes.data(), static_cast<uint32_t>(bytes.size()));
        },
    .encode =
        [](std::u16string_view text, uint32_t length) {
            if (text.size() != size_t{length} * 2) throw TextException("Length of strings does not match.");
            return CConversions::to_byte_array(text, false);
        },
    .notifiesChanges = true,
};

uint32_t WholeGroups(uint32_t length) {
    if (length % 4 != 0)
        throw std::range_error(text::ToUtf8(GetLanguageText(u"EDMERROR_INVALID_PACKED_ASCII_STRING_LENGTH")));
    return length;
}

}  // namespace

class CStringParameter::CStringValueWrapper final : public CByteValueWrapper {
  public:
    CStringValueWrapper(const TextKind& kind, IVirtualMemory& memory, int32_t parameterId, uint32_t length)
        : CByteValueWrapper(kind.dataType, memory, parameterId, kind.size(length)),
          kind_(kind),
          length_(length) {}

    std::u16string ToString(uint16_t) const override { return kind_.decode(Read()); }

    void SetString(std::u16string_view text, uint16_t) override {
        const ValueScope scope(GetMemory());
        if (!AddIfMissing() && text == ToString(Whole)) return;
        Write(kind_.encode(text, length_));
        if (kind_.notifiesChanges) GetMemory().NotifyValueChanged(GetParameterId());
    }

  private:
    const TextKind& kind_;
    uint32_t length_;
};

CStringParameter::CStringParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                                   const TextKind& kind, uint32_t length)
    : CPrimitiveParameter(memory, id, name, kind.dataType), kind_(kind), length_(length) {
    SetValueWrapper(std::make_unique<CStringValueWrapper>(kind, memory, id, length));
}

bool CStringParameter::IsValidValue(std::u16string_view text, std::u16string& error) const {
    const size_t characters = size_t{length_} * kind_.charactersPerUnit;
    if (text.size() > characters || (text.size() < characters && !kind_.mayBeShorter)) {
        error = text::Format(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED"), length_);
        return false;
    }
    if (!std::ranges::all_of(text, kind_.accepts)) {
        error = GetLanguageText(kind_.refusedCharacterKey);
        return false;
    }
    return true;
}

void CStringParameter::SetDefaultValue(std::u16string_view text) {
    std::u16string error;
    if (kind_.refusedDefault && !IsValidValue(text, error)) throw std::invalid_argument(kind_.refusedDefault);
    defaultValue_ = text;
}

void CStringParameter::ApplyDefaultValue() {
    std::u16string error;
    if (!defaultValue_.empty()) SetFromEngineeringValue(defaultValue_, error);
}

std::u16string CStringParameter::GetDisplayValue() const {
    return GetValueWrapper()->ToString();
}

bool CStringParameter::SetFromEngineeringValue(std::u16string_view text, std::u16string& error) {
    const std::u16string entry = kind_.normalize(text);
    if (!IsValidValue(entry, error)) return false;
    GetValueWrapper()->SetString(entry);
    return true;
}

CStringPackedAsciiParameter::CStringPackedAsciiParameter(IVirtualMemory& memory, int32_t id,
                                                         std::u16string_view name, uint32_t length)
    : CStringParameter(memory, id, name, kPackedAscii, WholeGroups(length)) {}

CStringAsciiParameter::CStringAsciiParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                                             uint32_t length)
    : CStringParameter(memory, id, name, kAscii, length) {}

CStringBitStringParameter::CStringBitStringParameter(IVirtualMemory& memory, int32_t id,
                                                     std::u16string_view name, uint32_t length)
    : CStringParameter(memory, id, name, kBitString, length) {
    SetDefaultValue(std::u16string(length, u'0'));
}

COctetStringParameter::COctetStringParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                                             uint32_t length)
    : CStringParameter(memory, id, name, kOctetString, length) {
    SetUnit(u"hex");
    SetDefaultValue(std::u16string(size_t{length} * 2, u'0'));
}

// Packed ASCII: the low six bits of four characters in three bytes, first character first.
//   aaaaaabb bbbbcccc ccdddddd

std::u16string DecodePackedAscii(std::span<const uint8_t> bytes) {
    if (bytes.size() % 3 != 0)
        throw std::runtime_error(
            text::ToUtf8(GetLanguageText(u"EDMERROR_INVALID_PACKED_ASCII_ARRAY_LENGTH")));
    // A field that was never written is shown as question marks.
    if (std::ranges::all_of(bytes, [](uint8_t byte) { return byte == 0; }))
        return std::u16string(bytes.size() / 3 * 4, u'?');

    std::u16string text;
    text.reserve(bytes.size() / 3 * 4);
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const uint32_t group = uint32_t{bytes[i]} << 16 | uint32_t{bytes[i + 1]} << 8 | bytes[i + 2];
        for (int shift = 18; shift >= 0; shift -= 6) {
            const char16_t code = group >> shift & 0x3F;
            text += code & 0x20 ? code : static_cast<char16_t>(code | 0x40);
        }
    }
    return text;
}

std::vector<uint8_t> EncodePackedAscii(std::u16string_view text) {
    if (text.size() % 4 != 0)
        throw std::runtime_error(
            text::ToUtf8(GetLanguageText(u"EDMERROR_INVALID_PACKED_ASCII_STRING_LENGTH")));
    std::vector<uint8_t> bytes;
    bytes.reserve(text.size() / 4 * 3);
    for (size_t i = 0; i < text.size(); i += 4) {
        uint32_t group = 0;
        for (const char16_t character : text.substr(i, 4))
            group = group << 6 | (character & 0x3F);
        for (int shift = 16; shift >= 0; shift -= 8)
            bytes.push_back(static_cast<uint8_t>(group >> shift));
    }
    return bytes;
}
