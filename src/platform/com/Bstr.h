// Texts as interfaces carry them: a length-prefixed block of UTF-16 units that one side allocates and the
// other frees.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

using BSTR = char16_t*;

BSTR SysAllocStringLen(const char16_t* text, uint32_t units);  // text may be null: the units are zero then
BSTR SysAllocStringByteLen(const char* bytes, uint32_t count);
void SysFreeString(BSTR text);
uint32_t SysStringLen(const char16_t* text);  // units; null has length 0
uint32_t SysStringByteLen(const char16_t* text);

// Owns one BSTR. Null and empty are the same text. Out of memory raises _com_error(E_OUTOFMEMORY).
class _bstr_t {
  public:
    _bstr_t() = default;
    _bstr_t(std::u16string_view text);
    _bstr_t(const std::u16string& text) : _bstr_t(std::u16string_view(text)) {}
    _bstr_t(const char16_t* text) : _bstr_t(std::u16string_view(text ? text : u"")) {}
    _bstr_t(const _bstr_t& other) : _bstr_t(other.view()) {}
    _bstr_t(_bstr_t&& other) noexcept : text_(other.Detach()) {}
    _bstr_t& operator=(_bstr_t other) noexcept;
    ~_bstr_t() { SysFreeString(text_); }

    std::u16string_view view() const { return {text_ ? text_ : u"", SysStringLen(text_)}; }
    std::u16string str() const { return std::u16string(view()); }
    operator std::u16string() const { return str(); }
    uint32_t length() const { return SysStringLen(text_); }

    BSTR GetBSTR() const { return text_; }  // for "in" arguments: stays ours
    BSTR* GetAddress();                     // for "out" arguments: frees what was there first
    BSTR Detach() noexcept;
    void Attach(BSTR text) noexcept;

    friend bool operator==(const _bstr_t& a, const _bstr_t& b) { return a.view() == b.view(); }

  private:
    BSTR text_ = nullptr;
};

// The text of an "in" argument, whoever owns it.
inline std::u16string_view TextOf(const char16_t* text) {
    return {text ? text : u"", SysStringLen(text)};
}
