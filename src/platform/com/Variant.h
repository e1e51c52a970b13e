// A value of one of the few types that documents and interfaces exchange.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

class _variant_t {
  public:
    struct Null {
        friend bool operator==(Null, Null) = default;
    };

    _variant_t() = default;  // empty
    _variant_t(Null value) : value_(value) {}
    _variant_t(std::u16string_view value) : value_(std::u16string(value)) {}
    _variant_t(const std::u16string& value) : value_(value) {}
    _variant_t(const char16_t* value) : value_(std::u16string(value ? value : u"")) {}
    _variant_t(bool value) : value_(value) {}
    _variant_t(int32_t value) : value_(value) {}
    _variant_t(uint32_t value) : value_(value) {}

    bool IsNull() const { return std::holds_alternative<Null>(value_); }

    // A bool gives "-1" or "0", empty the empty text; null raises _com_error(DISP_E_TYPEMISMATCH).
    std::u16string ToText() const;

    friend bool operator==(const _variant_t&, const _variant_t&) = default;

  private:
    std::variant<std::monostate, Null, std::u16string, bool, int32_t, uint32_t> value_;
};
