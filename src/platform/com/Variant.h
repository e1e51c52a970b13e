// A value of one of the types that documents, interfaces and stored data sets exchange.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

enum VARTYPE : uint16_t {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6,
    VT_DATE = 7,
    VT_BSTR = 8,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_DECIMAL = 14,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23,
};

class _variant_t {
  public:
    struct Null {};

    _variant_t() = default;  // empty
    _variant_t(Null) : type_(VT_NULL) {}
    _variant_t(std::u16string_view value) : type_(VT_BSTR), text_(value) {}
    _variant_t(const std::u16string& value) : type_(VT_BSTR), text_(value) {}
    _variant_t(const char16_t* value) : type_(VT_BSTR), text_(value ? value : u"") {}
    _variant_t(bool value) : type_(VT_BOOL), bits_(value ? 0xFFFF : 0) {}
    _variant_t(int32_t value) : type_(VT_I4), bits_(static_cast<uint32_t>(value)) {}
    _variant_t(uint32_t value) : type_(VT_UI4), bits_(value) {}

    // A type has either a fixed width in bytes, or a text; 0: it has none.
    static size_t GetWidth(VARTYPE type);
    static _variant_t FromBits(VARTYPE type, uint64_t bits);  // more than the width are dropped
    static _variant_t FromText(VARTYPE type,
                               std::u16string_view text);  // else _com_error(DISP_E_TYPEMISMATCH)

    VARTYPE GetType() const { return type_; }
    uint64_t GetBits() const { return bits_; }
    bool IsNull() const { return type_ == VT_NULL; }

    // A bool gives "-1" or "0", empty the empty text; null, currencies, dates and error codes raise
    // _com_error(DISP_E_TYPEMISMATCH).
    std::u16string ToText() const;

    friend bool operator==(const _variant_t&, const _variant_t&) = default;

  private:
    VARTYPE type_ = VT_EMPTY;
    std::u16string text_;
    uint64_t bits_ = 0;  // as the value lies in memory
};
