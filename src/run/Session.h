// The parts of the DTM put together as the DTM does it: one worker talks to the device, while the thread that
// made the session dispatches and serves the user.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>

#include "DtmSpecific/ActuatorDeviceModel.h"
#include "fdt/HART/BusInformation.h"
#include "fdt/HART/CommunicationProviderEx.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/documents/DeviceType.h"
#include "fdt/dtm/InternalPersistenceAdapter.h"
#include "fdt/dtm/PersistenceManager.h"
#include "fdt/dtm/SilentDTMBaseCallback.h"
#include "foundation/WorkerQueue.h"
#include "run/ConsoleFrame.h"

class Session : private CSilentDTMBaseCallback {
  public:
    // A new DTM, or one that the frame has saved: that brings its polling address along.
    explicit Session(CConsoleFrame& frame, uint8_t pollingAddress = 0, const Clock& clock = SystemClock(),
                     const com_ptr<IStream>& saved = nullptr);
    ~Session() override;  // whoever still waits for the device is told that no answer will come

    IDeviceModel& GetModel() { return model_; }
    IVirtualMemory& GetMemory(MemoryKind kind) { return *model_.GetParameters()->GetMemory(kind); }
    CHartAccessSynchron& GetAccess() { return access_; }
    CPersistenceManager& GetDataSet() { return dataSet_; }

    // The user or the device may stop a transfer; the frame says why.
    bool Upload();
    bool Download();
    void Disconnect();

    // The worker's next piece of work. What it raises is logged; the handle tells when it is done.
    HANDLE Start(std::function<void()> work);
    void Do(std::function<void()> work);  // and wait for its end

    std::chrono::nanoseconds GetWorkingTime() const { return workingTime_.load(); }  // of the worker

  private:
    struct Job {
        std::function<void()> work;
        HANDLE done;
    };
    void Handle(Job* job);

    void OnInitNew(CDeviceType& deviceType) override;
    bool Transfer(const std::function<bool()>& work);

    CDeviceType deviceType_;
    CInternalPersistenceAdapter adapter_;
    CStringObject tag_;
    CSlaveAddressInfo address_;
    CPersistenceManager dataSet_;
    CCommunicationProviderEx provider_;
    CHartAccessSynchron access_;
    CActuatorDeviceModel model_;
    std::atomic<std::chrono::nanoseconds> workingTime_{};
    Threading::CWorkerQueue<Session, Job> worker_{Threading::ComMode::Apartment};
};
