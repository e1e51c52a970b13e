// The plain types that every interface of the system is written in.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

using HRESULT = int32_t;
using VARIANT_BOOL = int16_t;
inline constexpr VARIANT_BOOL VARIANT_TRUE = -1;
inline constexpr VARIANT_BOOL VARIANT_FALSE = 0;

constexpr HRESULT Hresult(uint32_t code) {
    return static_cast<HRESULT>(code);
}
inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = Hresult(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = Hresult(0x80004002);
inline constexpr HRESULT E_POINTER = Hresult(0x80004003);
inline constexpr HRESULT E_FAIL = Hresult(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = Hresult(0x8000FFFF);
inline constexpr HRESULT E_OUTOFMEMORY = Hresult(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = Hresult(0x80070057);
inline constexpr HRESULT DISP_E_TYPEMISMATCH = Hresult(0x80020005);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = Hresult(0x80040154);
inline constexpr HRESULT CLASS_E_NOAGGREGATION = Hresult(0x80040110);
inline constexpr HRESULT CO_E_NOTINITIALIZED = Hresult(0x800401F0);
inline constexpr HRESULT RPC_E_CHANGED_MODE = Hresult(0x80010106);
inline constexpr HRESULT RPC_E_DISCONNECTED = Hresult(0x80010108);  // the object's apartment has ended

constexpr bool SUCCEEDED(HRESULT hr) {
    return hr >= 0;
}
constexpr bool FAILED(HRESULT hr) {
    return hr < 0;
}

struct GUID {
    uint32_t Data1 = 0;
    uint16_t Data2 = 0;
    uint16_t Data3 = 0;
    std::array<uint8_t, 8> Data4{};

    friend constexpr auto operator<=>(const GUID&, const GUID&) = default;
};

namespace com {

// Reads the 36 characters between the braces; false: they aren't an id.
template <class Character>
constexpr bool ReadId(const Character* text, GUID& id) {
    std::array<uint8_t, 16> bytes{};
    size_t digits = 0;
    for (size_t at = 0; at < 36; ++at) {
        const Character c = text[at];
        if (at == 8 || at == 13 || at == 18 || at == 23) {
            if (c != '-') return false;
            continue;
        }
        int digit = 0;
        if (c >= '0' && c <= '9')
            digit = c - '0';
        else if (c >= 'a' && c <= 'f')
            digit = c - 'a' + 10;
        else if (c >= 'A' && c <= 'F')
            digit = c - 'A' + 10;
        else
            return false;
        uint8_t& byte = bytes[digits++ / 2];
        byte = static_cast<uint8_t>(byte << 4 | digit);
    }
    id.Data1 = uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
    id.Data2 = static_cast<uint16_t>(bytes[4] << 8 | bytes[5]);
    id.Data3 = static_cast<uint16_t>(bytes[6] << 8 | bytes[7]);
    for (size_t i = 0; i < 8; ++i)
        id.Data4[i] = bytes[8 + i];
    return true;
}

}  // namespace com

// "{b97e4a1d-00a3-434a-9379-f41a09bc87c9}"_guid; anything else doesn't compile.
consteval GUID operator""_guid(const char* text, size_t length) {
    GUID id;
    if (length != 38 || text[0] != '{' || text[37] != '}' || !com::ReadId(text + 1, id))
        throw "not a class or interface id";
    return id;
}

std::u16string StringFromGUID(const GUID& id);            // with braces, upper case
bool GUIDFromString(std::u16string_view text, GUID& id);  // braces may be missing; false: not an id
