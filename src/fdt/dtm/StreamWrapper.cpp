/*
 * Puts numbers, texts and typed values into a COM stream and takes them out again, which has to
 * happen in the order of writing. Numbers and values pass through Write and Read, where Check
 * turns a short or refused transfer into StreamError; texts go through CStringUtilities. Reading
 * and writing start at the stream's current position, which the remaining methods report, move or
 * restore.
 */
#include "fdt/dtm/StreamWrapper.h"

#include <array>
#include <utility>

#include "foundation/Conversions.h"
#include "foundation/Exceptions.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"

namespace {

// S_FALSE is refused as well: it stands for a partial transfer, so a cut-off number doesn't pass
// for a whole one.
void Check(const Location& caller, HRESULT hr) {
    if (hr != S_OK) throw CBaseException(caller, ErrorCode::StreamError, CConversions::to_string(hr));
}

// What the platform's conversions refuse can't be stored either.
template <class Conversion>
auto Convert(const Location& caller, const Conversion& conversion) {
    try {
        return conversion();
    } catch (const _com_error& error) {
        throw CBaseException(caller, ErrorCode::StreamError, CConversions::to_string(error.Error()));
    }
}

}  // namespace

IStream& CStreamWrapper::Stream(const Location& caller) const {
    if (!stream_) throw CBaseException(caller, ErrorCode::NotInitialized);
    return *stream_;
}

void CStreamWrapper::Write(const Location& caller, const void* bytes, uint32_t count) {
    uint32_t written;
    Check(caller, WriteAll(Stream(caller), bytes, count, written));
}

void CStreamWrapper::Read(const Location& caller, void* bytes, uint32_t count) {
    uint32_t read;
    Check(caller, ReadAll(Stream(caller), bytes, count, read));
}

void CStreamWrapper::WriteDWORD(uint32_t value) {
    Write(u"CStreamWrapper::WriteDWORD", &value, sizeof value);
}

uint32_t CStreamWrapper::ReadDWORD() {
    uint32_t value;
    Read(u"CStreamWrapper::ReadDWORD", &value, sizeof value);
    return value;
}

void CStreamWrapper::WriteString(std::u16string_view text) {
    // Called for its check alone: without a stream it raises NotInitialized before the utility
    // gets the pointer.
    Stream(u"CStreamWrapper::WriteString");
    CStringUtilities::WriteToStream(text, stream_);
}

std::u16string CStreamWrapper::ReadString() {
    Stream(u"CStreamWrapper::ReadString");
    return CStringUtilities::ReadFromStream(stream_);
}

// A stored value, little endian:
//   u16   VARTYPE
//   ...   a type of fixed width: its bytes. Any other:
//   u32   byte count of the text that follows; 0: there is none
//   ...   UTF-16 units and a final 0

namespace {
constexpr uint32_t kLongestText = 0x100000;  // in bytes, with the final 0
}

void CStreamWrapper::WriteVariant(const _variant_t& value) {
    const Location here = u"CStreamWrapper::WriteVariant";
    const VARTYPE type = value.GetType();
    if (const size_t width = _variant_t::GetWidth(type)) {
        const uint64_t bits = value.GetBits();
        Write(here, &type, sizeof type);
        // The low bytes lie first in memory, so the first width bytes of bits are the value: 5 in
        // a type of width 4 gives 05 00 00 00.
        Write(here, &bits, static_cast<uint32_t>(width));
        return;
    }
    // Conversion and size check come before the first Write, so a value refused by them leaves
    // nothing half written in the stream.
    const std::u16string text = Convert(here, [&] { return value.ToText(); });
    // The final 0 counts: "AB" takes (2 + 1) * 2 = 6 bytes, and an empty text 2, not 0.
    const size_t size = (text.size() + 1) * sizeof(char16_t);
    if (size > kLongestText) Check(here, E_INVALIDARG);
    const auto byteCount = static_cast<uint32_t>(size);
    Write(here, &type, sizeof type);
    Write(here, &byteCount, sizeof byteCount);
    Write(here, text.c_str(), byteCount);
}

_variant_t CStreamWrapper::ReadVariant() {
    const Location here = u"CStreamWrapper::ReadVariant";
    VARTYPE type;
    Read(here, &type, sizeof type);
    if (const size_t width = _variant_t::GetWidth(type)) {
        // Read fills only the low width bytes; the others have to be 0 already.
        uint64_t bits = 0;
        Read(here, &bits, static_cast<uint32_t>(width));
        return _variant_t::FromBits(type, bits);
    }
    uint32_t byteCount;
    Read(here, &byteCount, sizeof byteCount);
    // Checked before the buffer is made: a damaged count could otherwise ask for up to 4 GB, and
    // an odd one would leave a byte behind for the next read.
    if (byteCount > kLongestText || byteCount % sizeof(char16_t) != 0) Check(here, E_INVALIDARG);
    std::u16string text(byteCount / sizeof(char16_t), u'\0');
    Read(here, text.data(), byteCount);
    if (!text.empty()) {
        if (text.back() != u'\0') Check(here, E_INVALIDARG);
        text.pop_back();
    }
    return Convert(here, [&] { return _variant_t::FromText(type, text); });
}

uint64_t CStreamWrapper::Seek(const Location& caller, int64_t offset, uint32_t origin) const {
    uint64_t position = 0;
    Check(caller, Stream(caller).Seek(offset, origin, &position));
    return position;
}

uint32_t CStreamWrapper::GetDataSizeInBytes() const {
    return static_cast<uint32_t>(Seek(u"CStreamWrapper::GetDataSizeInBytes", 0, STREAM_SEEK_CUR));
}

uint32_t CStreamWrapper::StoreSeekPointer() {
    storedPosition_ = Seek(u"CStreamWrapper::StoreSeekPointer", 0, STREAM_SEEK_CUR);
    return static_cast<uint32_t>(storedPosition_);
}

void CStreamWrapper::RestoreSeekPointer() {
    Seek(u"CStreamWrapper::RestoreSeekPointer", static_cast<int64_t>(storedPosition_), STREAM_SEEK_SET);
}

void CStreamWrapper::ResetSeekPointer() {
    Seek(u"CStreamWrapper::ResetSeekPointer", 0, STREAM_SEEK_SET);
}

void CStreamWrapper::FindInitialReadPosition() {
    const Location here = u"CStreamWrapper::FindInitialReadPosition";
    const auto warn = [&](std::u16string_view text) {
        GetLogger()->Log(LogLevel::Warning, u"", here.Text(), text, u"");
    };
    const uint64_t position = Seek(here, 0, STREAM_SEEK_CUR);
    if (position == 0) return;
    warn(u"Stream pointer is not 0!");
    // Measuring the end moves the pointer there, so the other branch has to put it back, which
    // overwrites a position kept by StoreSeekPointer. In a stream of 100 bytes, position 100
    // becomes 0 and 40 stays 40.
    if (position == Seek(here, 0, STREAM_SEEK_END)) {
        warn(u"Stream pointer was at the end of the stream. Set pointer to 0!");
        ResetSeekPointer();
    } else {
        storedPosition_ = position;
        RestoreSeekPointer();
    }
}

uint32_t CStreamWrapper::CopyStream(const com_ptr<IStream>& source, const com_ptr<IStream>& target,
                                    uint32_t count) {
    const Location here = u"CStreamWrapper::CopyStream";
    std::array<uint8_t, 0x10000> block;
    uint32_t copied = 0;
    while (copied < count) {
        // A count of 0x18000 goes in blocks of 0x10000 and 0x8000.
        const uint32_t wanted = std::min<uint32_t>(count - copied, block.size());
        uint32_t read, written;
        const HRESULT readResult = ReadAll(*source, block.data(), wanted, read);
        const HRESULT writeResult = WriteAll(*target, block.data(), read, written);
        copied += written;
        // A source that ends early, or a target that takes only part, is no error here: the caller
        // sees it from a result below count. Other failures raise, after the bytes that were read
        // have been passed on.
        if (readResult == S_FALSE || writeResult == S_FALSE) break;
        Check(here, readResult);
        Check(here, writeResult);
    }
    return copied;
}
