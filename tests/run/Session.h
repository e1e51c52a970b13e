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
#include "fdt/documents/FunctionManager.h"
#include "fdt/documents/UserInfo.h"
#include "fdt/dtm/InternalPersistenceAdapter.h"
#include "fdt/dtm/PersistenceManager.h"
#include "foundation/WorkerQueue.h"
#include "run/ConsoleFrame.h"
#include "support/SilentDTMBaseCallback.h"

class Session : private CSilentDTMBaseCallback {
  public:
    // The user interfaces, and the functions by which a frame opens or prints them.
    static constexpr char16_t OfflineUI[] = u"QX_Pravant_HART_OfflineUI.UICtrl";
    static constexpr char16_t OnlineUI[] = u"QX_Pravant_HART_OnlineUI.UICtrl";
    static constexpr int32_t OfflineFunction = 2;
    static constexpr int32_t OnlineFunction = 3;

    // A new DTM, or one that the frame has saved: that brings its polling address along.
    explicit Session(CConsoleFrame& frame, uint8_t pollingAddress = 0, const Clock& clock = SystemClock(),
                     const com_ptr<IStream>& saved = nullptr);
    // Cancels a running method and lets it end. Whoever then still waits for the device is told that no
    // answer will come.
    ~Session() override;

    IDeviceModel& GetModel() { return model_; }
    IVirtualMemory& GetMemory(MemoryKind kind) { return *model_.GetParameters()->GetMemory(kind); }
    CHartAccessSynchron& GetAccess() { return access_; }
    const CUserInfo& GetUser() const { return user_; }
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
    void AddUserInterfaces();

    void OnInitNew(CDeviceType& deviceType) override;
    bool Transfer(const std::function<bool()>& work);

    CDeviceType deviceType_;
    CInternalPersistenceAdapter adapter_;
    CStringObject tag_;
    CSlaveAddressInfo address_;
    CPersistenceManager dataSet_;
    CCommunicationProviderEx provider_;
    CHartAccessSynchron access_;
    CUserInfo user_;
    CFunctionManagerImpl functions_;
    CActuatorDeviceModel model_;
    std::atomic<std::chrono::nanoseconds> workingTime_{};
    Threading::CWorkerQueue<Session, Job> worker_{Threading::ComMode::Apartment};
};
