#include "DeviceModel/parameters/ValueWrapper.h"

#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/IVirtualMemory.h"

namespace {

[[noreturn]] void RaiseUnsupported() {
    throw std::exception();
}

}  // namespace

CValueWrapper::CValueWrapper(DataType type, IVirtualMemory& memory, int32_t parameterId)
    : type_(type), parameterId_(parameterId), memory_(memory) {}

std::span<const uint8_t> CValueWrapper::GetRawData(uint16_t) const {
    return memory_.GetBuffer(false)->View(offset_, GetSize());
}

void CValueWrapper::SetRawData(std::span<const uint8_t> bytes, uint16_t index) {
    if (index != Whole) RaiseUnsupported();
    const uint32_t size = GetSize();
    if (bytes.size() != size) throw std::invalid_argument("Raw value of a wrong size");
    AddIfMissing();
    if (EqualsWorkingCopy()) memory_.GetBuffer(true)->Write(bytes.data(), offset_, size);
    memory_.GetBuffer(false)->Write(bytes.data(), offset_, size);
}

std::span<const uint8_t> CValueWrapper::FindIn(const CBinaryBuffer& buffer) const {
    const auto bytes = buffer.Bytes();
    const uint32_t size = GetSize();
    if (offset_ > bytes.size() || size > bytes.size() - offset_) return {};
    return bytes.subspan(offset_, size);
}

bool CValueWrapper::IsMissing() const {
    return FindIn(*memory_.GetBuffer(true)).empty();
}

bool CValueWrapper::AddIfMissing() {
    if (!IsMissing()) return false;
    for (const bool working : {false, true})
        memory_.GetBuffer(working)->Extend(offset_ + GetSize());
    return true;
}

bool CValueWrapper::HasRawData(std::span<const uint8_t> bytes) const {
    return std::ranges::equal(FindIn(*memory_.GetBuffer(false)), bytes);
}

bool CValueWrapper::IsEqual(const CValueWrapper& other) const {
    return GetSize() == other.GetSize() && std::ranges::equal(FindIn(*memory_.GetBuffer(false)),
                                                              other.FindIn(*other.memory_.GetBuffer(false)));
}

bool CValueWrapper::IsEqualToBuffer(const CBinaryBuffer& buffer) const {
    return HasRawData(FindIn(buffer));
}

bool CValueWrapper::EqualsWorkingCopy() const {
    return IsEqualToBuffer(*memory_.GetBuffer(true));
}

bool CValueWrapper::IsNumeric() const {
    return type_ < DataType::Enum8;
}

void CValueWrapper::CopyWorkingToMain() {
    CopyToMain(*memory_.GetBuffer(true));
}

void CValueWrapper::CopyToMain(const CBinaryBuffer& source) {
    const auto bytes = source.View(offset_, GetSize());
    memory_.GetBuffer(false)->Write(bytes.data(), offset_, GetSize());
}

void CValueWrapper::CopyToWorking(const CBinaryBuffer& source) {
    const auto bytes = source.View(offset_, GetSize());
    memory_.GetBuffer(true)->Write(bytes.data(), offset_, GetSize());
}

void CValueWrapper::CopyMainToWorking() {
    CopyToWorking(*memory_.GetBuffer(false));
}

uint32_t CValueWrapper::GetSize(uint16_t) const {
    RaiseUnsupported();
}

std::u16string CValueWrapper::ToString(uint16_t) const {
    RaiseUnsupported();
}
void CValueWrapper::SetString(std::u16string_view, uint16_t) {
    RaiseUnsupported();
}

int16_t CValueWrapper::GetShort(uint16_t) const {
    RaiseUnsupported();
}
int32_t CValueWrapper::GetInt(uint16_t) const {
    RaiseUnsupported();
}
int8_t CValueWrapper::GetChar(uint16_t) const {
    RaiseUnsupported();
}
uint16_t CValueWrapper::GetUShort(uint16_t) const {
    RaiseUnsupported();
}
uint32_t CValueWrapper::GetUInt(uint16_t) const {
    RaiseUnsupported();
}
uint8_t CValueWrapper::GetUChar(uint16_t) const {
    RaiseUnsupported();
}
double CValueWrapper::GetDouble(uint16_t) const {
    RaiseUnsupported();
}
float CValueWrapper::GetFloat(uint16_t) const {
    RaiseUnsupported();
}
void CValueWrapper::SetFloat(float, uint16_t) {
    RaiseUnsupported();
}
void CValueWrapper::SetDouble(double, uint16_t) {
    RaiseUnsupported();
}
void CValueWrapper::SetShort(int16_t, uint16_t) {
    RaiseUnsupported();
}
void CValueWrapper::SetInt(int32_t, uint16_t) {
    RaiseUnsupported();
}
void CValueWrapper::SetChar(int8_t, uint16_t) {
    RaiseUnsupported();
}
void CValueWrapper::SetUShort(uint16_t, uint16_t) {
    RaiseUnsupported();
}
void CValueWrapper::SetUInt(uint32_t, uint16_t) {
    RaiseUnsupported();
}
void CValueWrapper::SetUChar(uint8_t, uint16_t) {
    RaiseUnsupported();
}

void CValueWrapper::SetDay(uint8_t, uint16_t) {
    RaiseUnsupported();
}
uint8_t CValueWrapper::GetDay(uint16_t) const {
    RaiseUnsupported();
}
void CValueWrapper::SetMonth(uint8_t, uint16_t) {
    RaiseUnsupported();
}
uint8_t CValueWrapper::GetMonth(uint16_t) const {
    RaiseUnsupported();
}
void CValueWrapper::SetYear(int16_t, uint16_t) {
    RaiseUnsupported();
}
int16_t CValueWrapper::GetYear(uint16_t) const {
    RaiseUnsupported();
}
