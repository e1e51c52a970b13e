#include "foundation/Persistence.h"

void CStringObject::ReadFromXML(std::u16string_view xml) {
    value_ = std::u16string(xml);
    modified_ = false;
}

std::u16string CStringObject::WriteToXML() {
    return GetValue();
}

bool CStringObject::IsModified() const {
    return modified_.Get();
}

void CStringObject::ResetModified() {
    modified_ = false;
}

void CStringObject::SetValue(std::u16string_view value) {
    if (value == value_.Get()) return;
    value_ = std::u16string(value);
    modified_ = true;
}
