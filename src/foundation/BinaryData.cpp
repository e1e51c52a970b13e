#include "foundation/BinaryData.h"

#include <stdexcept>

#include "foundation/Conversions.h"

void CBinaryData::EnsureCapacity(uint32_t capacity) {
    data_.reserve(capacity);
}

void CBinaryData::Clear() {
    data_ = {};
}

uint8_t* CBinaryData::operator[](uint32_t index) {
    if (index >= data_.size()) throw std::invalid_argument("Invalid index at CBinaryData::operator[]");
    return &data_[index];
}

void CBinaryData::Set(const uint8_t* data, uint32_t length) {
    data_ = data ? std::vector<uint8_t>(data, data + length) : std::vector<uint8_t>();
}

void CBinaryData::SetFromHexString(std::u16string_view text, bool removeBlanks) {
    data_ = CConversions::to_byte_array(text, removeBlanks);
}
