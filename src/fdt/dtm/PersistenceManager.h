// The DTM's data set as the frame sees it: the lock on it, the published copy that the frame saves, and the
// way back from a stored one.
//
//     const CDataSetLock lock(dataSet);
//     if (!lock) return;              // the frame refused
//     ...                             // change it
//     dataSet.Publish(true, false);   // the frame is asked to save the new copy; then its lock ends
//
// What goes wrong leaves the published copy whole, and a data set that wasn't saved dirty and locked.
//
// Any thread may call. The frame is called with the lock of the lock state held, the parts of the data set
// with that of the data: both let in whom the holder calls, and the first is never taken inside the second.
#pragma once

#include <atomic>
#include <vector>

#include "fdt/dtm/DataSetPublisher.h"
#include "fdt/dtm/Repository.h"
#include "foundation/Threading.h"
#include "platform/com/Stream.h"

class IContainerServices;
class IDTMBaseCallback;
class IDTMNotification;
class IDTMStatus;
class IInternalPersistenceAdapter;
class IPersistence;
enum class StorageEvent;

class CPersistenceManager final : public IDataSetPublisher {
  public:
    ~CPersistenceManager() override;
    void Initialize(IDTMStatus* status, IDTMNotification* notification, IContainerServices* container,
                    IDTMBaseCallback* callback, IInternalPersistenceAdapter* adapter);
    // The order of registration is that of the texts in every stored data set. One that older data sets lack
    // has to take an empty text.
    void RegisterPersistentObject(IPersistence& object) { objects_.push_back(&object); }
    CRepository& GetRepository() { return repository_; }

    // Counted: the frame is asked by the first one only. False: it refused.
    bool LockDataSet();
    void UnlockDataSet();
    void GiveUpLock();  // for good, whoever still counts on it and whether the frame has saved or not

    void Publish(bool notify, bool force) override;
    bool IsDirty() const;
    void SetDirty() override;

    uint32_t GetSizeMax() const;  // of the published copy, in bytes
    // What is published while the frame saves stays dirty, and locked, until it saves again.
    void Save(const com_ptr<IStream>& target, bool clearDirty);
    // Into a new DTM, which is set up for the stored device type, or over the data of one that is. Nothing is
    // taken of a stream that can't be read as a whole.
    void Load(const com_ptr<IStream>& source);
    // The frame has a data set that couldn't be loaded: a new one would replace it.
    bool HasFailedToLoad() const { return hasFailedToLoad_; }

  private:
    struct Copy {  // as it lies in a frame's stream
        com_ptr<IStream> stream = CreateMemoryStream();
        uint32_t size = 0;
    };

    void ExecuteUnlock();
    void Tell(StorageEvent event);
    bool IsModified() const;
    void WriteDataSet();
    void HandleReadStream(const com_ptr<IStream>& source);

    IDTMStatus* status_ = nullptr;
    IDTMNotification* notification_ = nullptr;
    IContainerServices* container_ = nullptr;
    IDTMBaseCallback* callback_ = nullptr;
    IInternalPersistenceAdapter* adapter_ = nullptr;

    Threading::CLogicalThreadLock lockLock_;  // over the next three
    uint32_t lockCount_ = 0;
    bool isUnlockPending_ = false;  // until the frame has saved; the count stays 1
    bool isGivenUp_ = false;

    mutable Threading::CLogicalThreadLock dataLock_;  // over the rest
    std::vector<IPersistence*> objects_;
    CRepository repository_;
    Copy published_;
    bool isPublishingDue_ = false;      // changes that no longer count as such never got into the copy
    std::atomic<bool> isDirty_ = true;  // not saved as it was published; changes under the lock
    std::atomic<bool> hasFailedToLoad_ = false;
};

// Holds the data set for its scope, unless the frame refuses.
class [[nodiscard]] CDataSetLock {
  public:
    explicit CDataSetLock(CPersistenceManager& dataSet)
        : dataSet_(dataSet.LockDataSet() ? &dataSet : nullptr) {}
    ~CDataSetLock();
    CDataSetLock(const CDataSetLock&) = delete;
    CDataSetLock& operator=(const CDataSetLock&) = delete;
    explicit operator bool() const { return dataSet_ != nullptr; }

  private:
    CPersistenceManager* dataSet_;
};
