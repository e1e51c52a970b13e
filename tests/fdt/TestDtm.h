// A DTM for a valve, with a tag and an address of its own, and a frame that does what the test has told it.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "fdt/HART/BusInformation.h"
#include "fdt/documents/DeviceType.h"
#include "fdt/dtm/DTMOwner.h"
#include "fdt/dtm/InternalPersistenceAdapter.h"
#include "fdt/dtm/PersistenceManager.h"
#include "support/ErrorOf.h"
#include "support/SilentDTMBaseCallback.h"
#include "support/SilentDTMStatus.h"
#include "support/SilentFrame.h"
#include "support/Storage.h"

// Joins a real data set, device type and persistence adapter to silent frame interfaces, so that
// tests can save, load, lock and publish without a frame. The constructor wires the adapter first
// and then the data set that is given it; InitNew reads the device type and registers the tag and
// address through OnInitNew. Requests that reach the frame's side leave short words in one shared
// list, which a test takes and compares.
inline constexpr std::u16string_view kValve =
    u"<fdt:DtmDeviceType xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\">"
    u"<fdt:VersionInformation name=\"Valve\"/></fdt:DtmDeviceType>";

class Dtm : public IDTMOwner,
            public CSilentDTMStatus,
            public CSilentDTMBaseCallback,
            public CSilentContainerServices,
            public CSilentDTMNotification {
  public:
    Dtm() {
        adapter.Initialize(this, &deviceType);
        dataSet.Initialize(this, this, this, this, &adapter);
    }

    // As after IDtm::InitNew.
    void InitNew() {
        // The type is read before OnInitNew, and the two values are set after it, when both
        // objects are already registered with the data set.
        deviceType.ReadFromXML(kValve);
        OnInitNew(deviceType);
        tag.SetValue(u"V-1");
        address.SetSlaveAddress(5);
    }

    IDTMBaseCallback& GetCallback() override { return *this; }
    IDTMStatus& GetStatus() override { return *this; }
    IDTMNotification& GetNotification() override { return *this; }
    IContainerServices& GetContainerServices() override { return *this; }
    CPersistenceManager& GetPersistenceManager() override { return dataSet; }
    CDeviceType& GetDeviceType() override { return deviceType; }
    com_ptr<IChannelCollection> GetChannelCollection() override { return nullptr; }
    void LockPublishUnlockSequence() override {
        // The lock lasts until the end of the function and so covers Publish. If it wasn't gained,
        // nothing is published.
        const CDataSetLock lock(dataSet);
        if (lock) dataSet.Publish(true, false);
    }

    bool IsDeviceTypeSupported(CDeviceType& type) override { return type.GetVerInfo_Name() == u"Valve"; }
    void OnInitNew(CDeviceType&) override {
        calls.push_back("set up");
        dataSet.RegisterPersistentObject(tag);
        dataSet.RegisterPersistentObject(address);
    }
    std::u16string GetDeviceTag() const override { return u"V-1"; }
    bool LockDataSet() override {
        calls.push_back("lock");
        return grantsLock;
    }
    bool UnlockDataSet() override {
        calls.push_back("unlock");
        return takesUnlock;
    }
    bool SignalSaveRequest() override {
        calls.push_back("save");
        return true;
    }
    // Differs by one letter from the "save" of SignalSaveRequest: that is the request, this the
    // change signalled.
    void SignalParameterChanged() override { calls.push_back("saved"); }
    void SignalError(std::u16string_view message) override { calls.push_back(text::ToUtf8(message)); }

    // Leaves an empty list, so the next call tells just what happened since this one.
    std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }
    std::string Save(bool clearDirty = true) {
        const auto storage = MakeObject<Storage>();
        dataSet.Save(storage, clearDirty);
        return storage->Bytes();
    }
    // Reads from a new storage made of the bytes that Save returned, and gives what was raised as
    // text.
    std::string Load(const std::string& bytes) {
        return Raised([&] { dataSet.Load(MakeObject<Storage>(bytes)); });
    }

    // Set to false, these make the lock or unlock report a refusal; the call is recorded all the
    // same.
    bool grantsLock = true, takesUnlock = true;
    std::vector<std::string> calls;

    CDeviceType deviceType;
    CInternalPersistenceAdapter adapter;
    CStringObject tag;
    CSlaveAddressInfo address;
    // Declared last and so destroyed first, while the adapter, tag and address it was given still
    // exist.
    CPersistenceManager dataSet;
};
