// A stored data set, little endian (texts as in StringUtilities.cpp):
//   text  format id
//   u32   format version           4
//   u32   number of texts at the end
//   text  device type              its fdt:DtmDeviceType element
//   u32   state of the data set    a DataSetState            from version 2 on
//   u32   modified in the device?  1 or 0                    from version 3 on
//   ...   named values             see Repository.cpp        from version 4 on
//   text  one for each part that has registered, in that order
//
// Version 0 begins with the device type and doesn't count its texts. Later versions than ours read as ours.
#include "fdt/dtm/PersistenceManager.h"

#include <algorithm>

#include "fdt/documents/DeviceType.h"
#include "fdt/dtm/ContainerServices.h"
#include "fdt/dtm/DTMBaseCallback.h"
#include "fdt/dtm/DTMStatus.h"
#include "fdt/dtm/InternalPersistenceAdapter.h"
#include "fdt/dtm/StorageHeader.h"
#include "fdt/dtm/StreamWrapper.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/Logger.h"

using Threading::CScopedLock;

CPersistenceManager::~CPersistenceManager() {
    if (lockCount_ > 0)
        GetLogger()->Log(LogLevel::Error, u"", Location(u"CPersistenceManager::~CPersistenceManager").Text(),
                         u"Missing UnlockDataSet!", u"");
}

void CPersistenceManager::Initialize(IDTMStatus* status, IDTMNotification* notification,
                                     IContainerServices* container, IDTMBaseCallback* callback,
                                     IInternalPersistenceAdapter* adapter) {
    status_ = status;
    notification_ = notification;
    container_ = container;
    callback_ = callback;
    adapter_ = adapter;
}

// ---- the lock

bool CPersistenceManager::LockDataSet() {
    const CScopedLock hold(&lockLock_);
    if (isGivenUp_ || (lockCount_ == 0 && !container_->LockDataSet())) return false;
    if (isUnlockPending_)  // the frame's lock passes on
        isUnlockPending_ = false;
    else
        ++lockCount_;
    return true;
}

void CPersistenceManager::UnlockDataSet() {
    const CScopedLock hold(&lockLock_);
    if (lockCount_ > 1) {
        --lockCount_;
    } else if (lockCount_ == 1 && isDirty_) {
        isUnlockPending_ = true;
        notification_->SignalSaveRequest();
    } else if (lockCount_ == 1) {
        ExecuteUnlock();
    }
}

void CPersistenceManager::GiveUpLock() {
    const CScopedLock hold(&lockLock_);
    isGivenUp_ = true;
    if (lockCount_ > 0) ExecuteUnlock();
}

CDataSetLock::~CDataSetLock() {
    if (dataSet_) LogErrors(u"", u"CDataSetLock::~CDataSetLock", [this] { dataSet_->UnlockDataSet(); });
}

void CPersistenceManager::ExecuteUnlock() {
    // Before the call: the frame may come back in from it.
    lockCount_ = 0;
    isUnlockPending_ = false;
    if (!container_->UnlockDataSet())
        notification_->SignalError(
            CBaseException(u"CPersistenceManager::ExecuteUnlock", ErrorCode::UnlockRefused).GetMessage());
}

// ---- the published copy

bool CPersistenceManager::IsDirty() const {
    const CScopedLock hold(&dataLock_);
    return isDirty_;
}

void CPersistenceManager::SetDirty() {
    const CScopedLock hold(&dataLock_);
    isDirty_ = true;
}

uint32_t CPersistenceManager::GetSizeMax() const {
    const CScopedLock hold(&dataLock_);
    return published_.size;
}

bool CPersistenceManager::IsModified() const {
    return adapter_->IsDirty() || repository_.IsModified() ||
           std::ranges::any_of(objects_, [](const IPersistence* object) { return object->IsModified(); });
}

void CPersistenceManager::Publish(bool notify, bool force) {
    if (notify) {
        const CScopedLock hold(&lockLock_);
        if (lockCount_ == 0) {
            GetLogger()->Log(LogLevel::Error, status_->GetDeviceTag(),
                             Location(u"CPersistenceManager::Publish").Text(),
                             u"Publish was called without having a lock!", u"");
            return;
        }
    }
    CScopedLock hold(&dataLock_);
    if (force || isPublishingDue_ || IsModified()) WriteDataSet();
    const bool isSaveDue = isDirty_;
    hold.Unlock();
    if (notify && isSaveDue) notification_->SignalSaveRequest();
}

// Each part is told that it counts as stored before its text is taken: what another thread changes in between
// is then published once more instead of never.
//
// A part may call the frame, which may publish or load from inside. Its copy stays: ours begins with older
// texts.
void CPersistenceManager::WriteDataSet() {
    const com_ptr<IStream> last = published_.stream;
    isPublishingDue_ = true;
    Copy copy;
    CStreamWrapper writer(copy.stream);
    CStorageHeader header;
    header.SetCount(static_cast<uint32_t>(objects_.size()));
    header.Write(copy.stream);

    adapter_->ResetDirty();
    writer.WriteString(adapter_->GetDeviceTypeXML());
    writer.WriteDWORD(static_cast<uint32_t>(adapter_->GetDataSetState()));
    writer.WriteDWORD(adapter_->IsModifiedInDevice());
    repository_.ResetModified();
    repository_.Save(writer);
    for (IPersistence* object : objects_) {
        object->ResetModified();
        writer.WriteString(object->WriteToXML());
    }

    copy.size = writer.GetDataSizeInBytes();
    isPublishingDue_ = published_.stream != last;
    if (!isPublishingDue_) published_ = copy;
    isDirty_ = true;
}

// ---- the frame's stream

namespace {

DataSetState ReadDataSetState(CStreamWrapper& reader) {
    const uint32_t state = reader.ReadDWORD();
    return state > static_cast<uint32_t>(DataSetState::AllDataLoaded) ? DataSetState::Default
                                                                      : static_cast<DataSetState>(state);
}

bool IsEmpty(IStream& stream) {
    uint64_t size = 0;
    return stream.Seek(0, STREAM_SEEK_END, &size) == S_OK && size == 0;
}

void CopyAll(const Location& caller, const com_ptr<IStream>& source, const com_ptr<IStream>& target,
             uint32_t count) {
    if (CStreamWrapper::CopyStream(source, target, count) != count)
        throw CBaseException(caller, ErrorCode::StreamError);
}

}  // namespace

void CPersistenceManager::Tell(StorageEvent event) {
    LogErrors(u"", u"CPersistenceManager::Tell", [&] { callback_->OnStatusChanged(event); });
}

void CPersistenceManager::Save(const com_ptr<IStream>& target, bool clearDirty) {
    const Location here = u"CPersistenceManager::WriteToStream";
    const CBaseException error = HoldErrors(here, [&] {
        Tell(StorageEvent::SaveBegins);
        com_ptr<IStream> saved;
        bool isSaved = false;  // for the first time
        {
            const CScopedLock hold(&dataLock_);
            saved = published_.stream;
            const uint32_t size = published_.size;
            // Apart, because the frame's stream may call back, and publish or save once more from inside.
            const com_ptr<IStream> bytes = CreateMemoryStream();
            CStreamWrapper(saved).ResetSeekPointer();
            CopyAll(here, saved, bytes, size);
            CStreamWrapper(bytes).ResetSeekPointer();
            CopyAll(here, bytes, target, size);
            if (clearDirty && published_.stream == saved) isSaved = isDirty_.exchange(false);
        }
        if (isSaved) notification_->SignalParameterChanged();
        {
            // A newer copy may even be saved by now. But the frame keeps last what it gets last: this one.
            const CScopedLock hold(&dataLock_);
            if (clearDirty && published_.stream != saved) isDirty_ = true;
        }
        const CScopedLock hold(&lockLock_);
        const bool isSaveToCome = clearDirty && isDirty_;
        if (isUnlockPending_ && !isSaveToCome) ExecuteUnlock();
    });
    Tell(StorageEvent::SaveEnds);
    if (error.IsSet()) throw error;
}

void CPersistenceManager::Load(const com_ptr<IStream>& source) {
    const CBaseException error =
        HoldErrors(u"CPersistenceManager::ReadFromStream", [&] { HandleReadStream(source); });
    hasFailedToLoad_ = error.IsSet() && !IsEmpty(*source);
    Tell(StorageEvent::LoadEnds);
    if (error.IsSet()) throw error;
}

void CPersistenceManager::HandleReadStream(const com_ptr<IStream>& source) {
    const Location here = u"CPersistenceManager::HandleReadStream";
    CStreamWrapper reader(source);
    reader.FindInitialReadPosition();
    const uint32_t start = reader.StoreSeekPointer();
    CStorageHeader header;
    header.Read(source);
    const uint32_t version = header.GetVersion();
    CDeviceType deviceType(reader.ReadString(), status_);
    if (!callback_->IsDeviceTypeSupported(deviceType))
        throw CBaseException(here, ErrorCode::DeviceTypeNotSupported);

    // All of it has arrived, and can be read, before anything changes. But a new DTM has to be set up first:
    // only its parts know their texts, and how many there are in version 0.
    DataSetState state{};
    bool isModifiedInDevice = false;
    CRepository::Items items;
    std::vector<std::u16string> texts;
    Copy copy;
    const auto readTexts = [&](size_t count) {
        while (texts.size() < count)
            texts.push_back(reader.ReadString());
        copy.size = reader.GetDataSizeInBytes() - start;
        reader.RestoreSeekPointer();
        CopyAll(here, source, copy.stream, copy.size);
    };
    if (version >= 2) state = ReadDataSetState(reader);
    if (version >= 3) isModifiedInDevice = reader.ReadDWORD() != 0;
    if (version >= 4) items = CRepository::ReadItems(reader);
    const bool isNew = adapter_->IsDeviceTypeEmpty();
    if (version >= 1) readTexts(header.GetCount());
    if (objects_.empty()) {
        if (status_->GetState() == DTMState::Zombie)
            throw CBaseException(here, ErrorCode::RejectedByStateMachine,
                                 u"Reload in state Zombie not allowed!");
        callback_->OnInitNew(deviceType);
    }
    if (version == 0) readTexts(objects_.size());
    const size_t count = std::min(texts.size(), objects_.size());
    for (size_t i = 0; i < count; ++i)
        objects_[i]->Check(texts[i]);
    // A DTM with fewer parts has stored it, or the number is damaged: then there is one that needs its text.
    for (size_t i = count; version >= 4 && i < objects_.size(); ++i)
        objects_[i]->Check(u"");
    Tell(StorageEvent::LoadBegins);

    const CScopedLock hold(&dataLock_);
    isDirty_ = !isNew;
    adapter_->AssignDeviceType(deviceType);
    if (version >= 2) adapter_->SetDataSetState(state);
    if (version >= 3) adapter_->SetIsModifiedInDevice(isModifiedInDevice);
    // A new DTM has nothing yet that would be worth another publish.
    if (version >= 4 || isNew) repository_.Load(std::move(items));
    adapter_->ResetDirty();
    for (size_t i = 0; i < count; ++i) {
        objects_[i]->ResetModified();
        objects_[i]->ReadFromXML(texts[i]);
    }
    published_ = copy;
    isPublishingDue_ = false;
}
