// A value that is a plain run of bytes in the memory. Texts and dates give the bytes their meaning.
#pragma once

#include <vector>

#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ValueWrapper.h"

class CByteValueWrapper : public CValueWrapper {
  public:
    // Reserves the bytes, as zero, at the end of the memory's main buffer.
    CByteValueWrapper(DataType type, IVirtualMemory& memory, int32_t parameterId, uint32_t size)
        : CValueWrapper(type, memory, parameterId), size_(size) {
        const std::vector<uint8_t> zeros(size);
        SetOffset(memory.GetBuffer(false)->AppendBytes(zeros.data(), size));
    }

    uint32_t GetSize(uint16_t = Whole) const override { return size_; }
    void SetRawData(std::span<const uint8_t> bytes, uint16_t = Whole) override {
        CValueWrapper::SetRawData(bytes);  // whatever the index is
    }

  protected:
    // As an open edit sees them.
    std::span<const uint8_t> Read() const { return GetMemory().GetBuffer(true)->View(GetOffset(), size_); }
    void Write(std::span<const uint8_t> bytes, uint32_t first = 0) {
        GetMemory().GetBuffer(true)->Write(bytes.data(), GetOffset() + first,
                                           static_cast<uint32_t>(bytes.size()));
    }

  private:
    uint32_t size_;
};
