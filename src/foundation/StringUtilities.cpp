#include "foundation/StringUtilities.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "foundation/Conversions.h"
#include "platform/text/Text.h"

namespace {

constexpr std::u16string_view kWhiteSpace = u"\t\n\r ";

[[noreturn]] void RaiseStreamError(std::u16string_view text, HRESULT hr) {
    throw std::runtime_error(
        text::ToUtf8(CStringUtilities::ReplaceFirst(text, u"{0}", CConversions::to_string(hr))));
}

void Write(IStream& stream, const void* bytes, uint32_t count) {
    uint32_t written;
    const HRESULT hr = WriteAll(stream, bytes, count, written);
    if (hr != S_OK)
        RaiseStreamError(u"CStringUtilities::WriteToStream: Failed writing to stream. HRESULT={0}", hr);
}

[[noreturn]] void RaiseReadError(HRESULT hr) {
    RaiseStreamError(u"CStringUtilities::ReadFromStream: Failed writing to stream. HRESULT={0}", hr);
}

void Read(IStream& stream, void* bytes, uint32_t count) {
    uint32_t read;
    const HRESULT hr = ReadAll(stream, bytes, count, read);
    if (hr != S_OK) RaiseReadError(hr);
}

}  // namespace

bool CStringUtilities::IsWhiteSpace(char16_t character) {
    return kWhiteSpace.find(character) != kWhiteSpace.npos;
}

bool CStringUtilities::IsEqual(std::u16string_view a, std::u16string_view b, bool ignoreCase) {
    return ignoreCase ? text::EqualsIgnoringCase(a, b) : a == b;
}

std::u16string CStringUtilities::ToLower(std::u16string_view text) {
    return text::ToLower(text);
}

std::u16string CStringUtilities::ToUpper(std::u16string_view text) {
    return text::ToUpper(text);
}

std::u16string CStringUtilities::TrimLeft(std::u16string_view text) {
    return std::u16string(text.substr(std::min(text.find_first_not_of(kWhiteSpace), text.size())));
}

std::u16string CStringUtilities::TrimRight(std::u16string_view text) {
    return std::u16string(text.substr(0, text.find_last_not_of(kWhiteSpace) + 1));
}

std::u16string CStringUtilities::Trim(std::u16string_view text) {
    return TrimLeft(TrimRight(text));
}

std::u16string CStringUtilities::ReplaceFirst(std::u16string_view text, std::u16string_view search,
                                              std::u16string_view replacement) {
    std::u16string result(text);
    const size_t at = result.find(search);
    if (at != result.npos) result.replace(at, search.size(), replacement);
    return result;
}

bool CStringUtilities::Contains(std::u16string_view text, std::u16string_view part) {
    return text.find(part) != text.npos;
}

bool CStringUtilities::StartsWith(std::u16string_view text, std::u16string_view part) {
    return text.starts_with(part);
}

bool CStringUtilities::EndsWith(std::u16string_view text, std::u16string_view part) {
    return text.ends_with(part);
}

std::u16string CStringUtilities::AfterLastOf(std::u16string_view text, std::u16string_view characters) {
    return std::u16string(text.substr(text.find_last_of(characters) + 1));  // npos + 1: the whole text
}

std::u16string CStringUtilities::BeforeFirstOf(std::u16string_view text, std::u16string_view characters) {
    return std::u16string(text.substr(0, text.find_first_of(characters)));
}

std::vector<std::u16string> CStringUtilities::Split(std::u16string_view text,
                                                    std::u16string_view separators) {
    std::vector<std::u16string> parts;
    for (size_t end; (end = text.find_first_of(separators)) != text.npos; text.remove_prefix(end + 1))
        parts.emplace_back(text.substr(0, end));
    parts.emplace_back(text);
    return parts;
}

std::u16string CStringUtilities::Mid(std::u16string_view text, uint32_t start, uint32_t count) {
    if (uint64_t{start} + count > text.size()) return {};
    return std::u16string(text.substr(start, count));
}

// A text in a stream, as the stored data set keeps it:
//   u32   byte count, little endian: twice the number of UTF-16 units
//   ...   the units, little endian, without terminator
static_assert(std::endian::native == std::endian::little,
              "counts and units are stored as they lie in memory");

void CStringUtilities::WriteToStream(std::u16string_view text, com_ptr<IStream> stream) {
    if (!stream) throw std::invalid_argument("CStringUtilities::WriteToStream: Stream is null");
    const uint32_t byteCount = static_cast<uint32_t>(text.size() * sizeof(char16_t));
    Write(*stream, &byteCount, sizeof byteCount);
    if (byteCount > 0) Write(*stream, text.data(), byteCount);
}

std::u16string CStringUtilities::ReadFromStream(com_ptr<IStream> stream) {
    if (!stream) throw std::invalid_argument("CStringUtilities::ReadFromStream: Stream is null");
    uint32_t byteCount = 0;
    Read(*stream, &byteCount, sizeof byteCount);
    if (byteCount % sizeof(char16_t) != 0) RaiseReadError(S_FALSE);

    // In blocks: a damaged count must not claim gigabytes before the stream proves to hold them.
    constexpr size_t kBlockUnits = 0x10000;
    std::u16string text;
    try {
        for (size_t left = byteCount / sizeof(char16_t); left > 0;) {
            const size_t start = text.size();
            const size_t units = std::min(left, kBlockUnits);
            text.resize(start + units);
            Read(*stream, text.data() + start, static_cast<uint32_t>(units * sizeof(char16_t)));
            left -= units;
        }
    } catch (const std::bad_alloc&) {
        throw std::runtime_error("CStringUtilities::ReadFromStream: Out of memory");
    }
    return text;
}

std::u16string JoinWithSlash(std::u16string_view base, std::u16string_view tail) {
    std::u16string joined(base);
    if (!joined.ends_with(u'/')) joined += u'/';
    return joined.append(tail);
}
