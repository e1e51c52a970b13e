#include "foundation/Persistence.h"

void CStringObject::ReadFromXML(std::u16string_view xml) {
    value_ = xml;
    modified_ = false;
}

std::u16string CStringObject::WriteToXML() {
    return value_;
}

bool CStringObject::IsModified() const {
    return modified_;
}

void CStringObject::ResetModified() {
    modified_ = false;
}

void CStringObject::SetValue(std::u16string_view value) {
    if (value == value_) return;
    value_ = value;
    modified_ = true;
}
