#include "platform/com/Variant.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "platform/com/Error.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"

namespace {

template <class Number>
Number ValueOf(uint64_t bits) {
    Number value;
    std::memcpy(&value, &bits, sizeof value);
    return value;
}

template <class Integer>
std::u16string IntegerText(uint64_t bits) {
    return text::Format(u"%d", static_cast<std::conditional_t<std::is_signed_v<Integer>, int64_t, uint64_t>>(
                                   ValueOf<Integer>(bits)));
}

struct FixedType {
    VARTYPE type;
    size_t width;
    std::u16string (*toText)(uint64_t bits);  // null: it has no text
};
constexpr FixedType kFixedTypes[] = {
    {VT_I1, 1, IntegerText<int8_t>},
    {VT_UI1, 1, IntegerText<uint8_t>},
    {VT_I2, 2, IntegerText<int16_t>},
    {VT_UI2, 2, IntegerText<uint16_t>},
    {VT_BOOL, 2, IntegerText<int16_t>},
    {VT_I4, 4, IntegerText<int32_t>},
    {VT_INT, 4, IntegerText<int32_t>},
    {VT_UI4, 4, IntegerText<uint32_t>},
    {VT_UINT, 4, IntegerText<uint32_t>},
    {VT_I8, 8, IntegerText<int64_t>},
    {VT_UI8, 8, IntegerText<uint64_t>},
    {VT_R4, 4, [](uint64_t bits) { return text::Format(u"%.7g", double{ValueOf<float>(bits)}); }},
    {VT_R8, 8, [](uint64_t bits) { return text::Format(u"%.15g", ValueOf<double>(bits)); }},
    {VT_ERROR, 4, nullptr},
    {VT_CY, 8, nullptr},
    {VT_DATE, 8, nullptr},
};

const FixedType* FindFixedType(VARTYPE type) {
    const auto* found = std::ranges::find(kFixedTypes, type, &FixedType::type);
    return found == std::end(kFixedTypes) ? nullptr : found;
}

}  // namespace

size_t _variant_t::GetWidth(VARTYPE type) {
    const FixedType* fixed = FindFixedType(type);
    return fixed ? fixed->width : 0;
}

_variant_t _variant_t::FromBits(VARTYPE type, uint64_t bits) {
    _variant_t value;
    value.type_ = type;
    std::memcpy(&value.bits_, &bits, GetWidth(type));
    return value;
}

_variant_t _variant_t::FromText(VARTYPE type, std::u16string_view text) {
    const bool fits = type == VT_BSTR || (type == VT_EMPTY && text.empty()) ||
                      (type == VT_DECIMAL && !text.empty() && text::ParseDouble(text).length == text.size());
    if (!fits) throw _com_error(DISP_E_TYPEMISMATCH);
    _variant_t value(text);
    value.type_ = type;
    return value;
}

std::u16string _variant_t::ToText() const {
    const FixedType* fixed = FindFixedType(type_);
    if (!fixed && type_ != VT_NULL) return text_;
    if (!fixed || !fixed->toText) throw _com_error(DISP_E_TYPEMISMATCH);
    return fixed->toText(bits_);
}
