// A small growable byte array, filled from hexadecimal text.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class CBinaryData {
  public:
    virtual ~CBinaryData() = default;

    void EnsureCapacity(uint32_t capacity);
    void Clear();
    uint8_t* operator[](uint32_t index);  // raises std::invalid_argument beyond the end
    void Set(const uint8_t* data, uint32_t length);
    void SetFromHexString(std::u16string_view text, bool removeBlanks);
    uint32_t GetSize() const { return static_cast<uint32_t>(data_.size()); }

  private:
    std::vector<uint8_t> data_;
};
