// Stands where the DTM's frame side will stand: keeps the DTM's life cycle and leads to the parent channel.
// What a frame would show in windows becomes text, and questions get the answer they were told to get.
#pragma once

#include <atomic>
#include <optional>
#include <string>

#include "fdt/dtm/ContainerServices.h"
#include "fdt/dtm/DTMStateMachine.h"
#include "fdt/dtm/DataSetPublisher.h"
#include "fdt/dtm/FdtInterfaceAccess.h"
#include "foundation/ControlNotifications.h"
#include "foundation/SilentDTMNotification.h"
#include "run/Console.h"

class CConsoleFrame final : public IDTMStatus,
                            public CSilentDTMNotification,
                            public IContainerServices,
                            public IFdtInterfaceAccess,
                            public IControlNotifications,
                            public IDataSetPublisher {
  public:
    // The DTM is configured and has been given its parent channel, which may be called from any thread.
    CConsoleFrame(Console& console, com_ptr<IFdtCommunication> channel);

    // Before that, a question gets the answer that it proposes itself.
    void SetAnswer(DefaultButton button) { answer_ = button; }
    DataSetState GetDataSetState() const { return dataSetState_; }

    void SetState(DTMState newState, bool skipCheck, std::u16string_view reason) override;
    DTMState GetState() const override { return machine_.GetState(); }
    bool VerifyCondition(DTMCondition incomingCall) const override;
    std::u16string GetDeviceTag() const override { return u"Pravant"; }
    void SetDataSetState(DataSetState state) override { dataSetState_ = state; }
    void SetIsModifiedInDevice(bool) override {}

    void SignalError(std::u16string_view message) override;
    void SignalProgress(std::u16string_view title, uint16_t percent, bool show) override;
    std::u16string UserDialog(std::u16string_view userMessage) override;
    com_ptr<IFdtCommunication> GetCommunication() override { return channel_; }

    // There are no windows that could show it, and nobody else has this data set open.
    void NotifyControl(std::u16string_view, ControlNotification, std::u16string_view) override {}
    void NotifyAllControls(ControlNotification, std::u16string_view) override {}
    void SetDirty() override {}
    void Publish(bool, bool) override {}

  private:
    Console& console_;
    const com_ptr<IFdtCommunication> channel_;
    CDTMStateMachine machine_;
    std::atomic<DataSetState> dataSetState_ = DataSetState::Default;
    std::atomic<std::optional<DefaultButton>> answer_;
};
