/*
 * Writes the start of a stored data set, format id, version and count, and recognises it again by
 * the id.
 */
#include "fdt/dtm/StorageHeader.h"

#include "fdt/dtm/StreamWrapper.h"
#include "foundation/Guards.h"

namespace {
constexpr std::u16string_view kFormatId = u"786733B6-1A38-4008-8279-35199C31106C";
}

void CStorageHeader::Write(const com_ptr<IStream>& stream) {
    version_ = kCurrentVersion;
    CStreamWrapper writer(stream);
    writer.WriteString(kFormatId);
    writer.WriteDWORD(version_);
    writer.WriteDWORD(count_);
}

void CStorageHeader::Read(const com_ptr<IStream>& stream) {
    CStreamWrapper reader(stream);
    reader.StoreSeekPointer();
    std::u16string id;
    // A text that can't be read means no header, like a foreign one; past a matching id, errors
    // get out.
    const CBaseException error = HoldErrors(u"CStorageHeader::Read", [&] { id = reader.ReadString(); });
    if (!error.IsSet() && id == kFormatId) {
        version_ = reader.ReadDWORD();
        count_ = reader.ReadDWORD();
    } else {
        version_ = 0;
        reader.RestoreSeekPointer();
    }
}
