#include "DeviceModel/parameters/ValuelessParameter.h"

#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"

namespace {

[[noreturn]] void ThrowUnsupported() {
    throw TextException(GetLanguageText(u"DATATYPE_UNSUPPORTED_OPERATION"));
}

}  // namespace

void CValuelessParameter::SetRawValue(std::span<const uint8_t>) {
    ThrowUnsupported();
}
std::span<const uint8_t> CValuelessParameter::GetRawData() const {
    ThrowUnsupported();
}
std::span<const uint8_t> CValuelessParameter::GetBufferData() const {
    ThrowUnsupported();
}
CValueWrapper* CValuelessParameter::GetValueWrapper() const {
    ThrowUnsupported();
}
std::u16string CValuelessParameter::GetDisplayValue() const {
    ThrowUnsupported();
}
bool CValuelessParameter::SetFromEngineeringValue(std::u16string_view, std::u16string&) {
    ThrowUnsupported();
}
std::u16string CValuelessParameter::GetUnit() const {
    ThrowUnsupported();
}
