#include "platform/com/Variant.h"

#include "platform/com/Error.h"
#include "platform/text/Format.h"

std::u16string _variant_t::ToText() const {
    struct {
        std::u16string operator()(std::monostate) const { return {}; }
        std::u16string operator()(Null) const { throw _com_error(DISP_E_TYPEMISMATCH); }
        std::u16string operator()(const std::u16string& value) const { return value; }
        std::u16string operator()(bool value) const { return value ? u"-1" : u"0"; }
        std::u16string operator()(int32_t value) const { return text::Format(u"%d", value); }
        std::u16string operator()(uint32_t value) const { return text::Format(u"%u", value); }
    } const toText;
    return std::visit(toText, value_);
}
