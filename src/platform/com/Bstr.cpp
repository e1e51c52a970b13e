#include "platform/com/Bstr.h"

#include <cstdlib>
#include <cstring>
#include <limits>
#include <utility>

#include "platform/com/Error.h"

// A block:
//   u32    byte count, of the text alone
//   units  the text; a BSTR points here
//   zeros  one unit at least, so that the text can be read as a plain C text too
namespace {

constexpr size_t kPrefix = sizeof(uint32_t);
constexpr uint32_t kMaxUnits = std::numeric_limits<uint32_t>::max() / sizeof(char16_t);

}  // namespace

BSTR SysAllocStringByteLen(const char* bytes, uint32_t count) {
    const size_t terminator = sizeof(char16_t) + count % 2;
    auto* block = static_cast<char*>(std::calloc(kPrefix + count + terminator, 1));
    if (!block) return nullptr;
    std::memcpy(block, &count, kPrefix);
    if (bytes) std::memcpy(block + kPrefix, bytes, count);
    return reinterpret_cast<BSTR>(block + kPrefix);
}

BSTR SysAllocStringLen(const char16_t* text, uint32_t units) {
    if (units > kMaxUnits) return nullptr;
    return SysAllocStringByteLen(reinterpret_cast<const char*>(text), units * sizeof(char16_t));
}

void SysFreeString(BSTR text) {
    if (text) std::free(reinterpret_cast<char*>(text) - kPrefix);
}

uint32_t SysStringByteLen(const char16_t* text) {
    uint32_t count = 0;
    if (text) std::memcpy(&count, reinterpret_cast<const char*>(text) - kPrefix, kPrefix);
    return count;
}

uint32_t SysStringLen(const char16_t* text) {
    return SysStringByteLen(text) / sizeof(char16_t);
}

_bstr_t::_bstr_t(std::u16string_view text) {
    if (text.empty()) return;
    if (text.size() <= kMaxUnits) text_ = SysAllocStringLen(text.data(), static_cast<uint32_t>(text.size()));
    if (!text_) throw _com_error(E_OUTOFMEMORY);
}

_bstr_t& _bstr_t::operator=(_bstr_t other) noexcept {
    std::swap(text_, other.text_);
    return *this;
}

BSTR* _bstr_t::GetAddress() {
    Attach(nullptr);
    return &text_;
}

BSTR _bstr_t::Detach() noexcept {
    return std::exchange(text_, nullptr);
}

void _bstr_t::Attach(BSTR text) noexcept {
    SysFreeString(std::exchange(text_, text));
}
