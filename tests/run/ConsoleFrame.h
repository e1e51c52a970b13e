// Stands where the DTM's frame side will stand: keeps the DTM's life cycle and leads to the parent channel.
// What a frame would show in windows becomes text, and questions get the answer they were told to get.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "fdt/dtm/FdtInterfaceAccess.h"
#include "fdt/dtm/FunctionControls.h"
#include "run/Console.h"
#include "support/SilentDTMStatus.h"
#include "support/SilentFrame.h"

class CConsoleFrame final : public CSilentDTMStatus,
                            public CSilentDTMNotification,
                            public CSilentContainerServices,
                            public IControlNotifications,
                            public IFunctionControls,
                            public IFdtInterfaceAccess {
  public:
    // The DTM is configured and has been given its parent channel, which may be called from any thread.
    CConsoleFrame(Console& console, com_ptr<IFdtCommunication> channel);

    // Before that, a question gets the answer that it proposes itself.
    void SetAnswer(DefaultButton button) { answer_ = button; }
    // What it does when the DTM asks it to save, on any thread; true: that's done. Before that, nothing.
    void SetSave(std::function<bool()> save) { save_ = std::move(save); }
    // The user-interface control that is open; null: none. It is left alone as soon as this returns.
    void SetControl(IControlNotifications* control);

    std::u16string GetDeviceTag() const override { return u"Pravant"; }
    bool SignalSaveRequest() override { return save_ && save_(); }
    bool LockDataSet() override { return true; }  // nobody else has it open
    bool UnlockDataSet() override { return true; }
    void SignalError(std::u16string_view message) override;
    void SignalProgress(std::u16string_view title, uint16_t percent, bool show) override;
    std::u16string UserDialog(std::u16string_view userMessage) override;
    com_ptr<IFdtCommunication> GetCommunication() override { return channel_; }
    void NotifyControl(std::u16string_view key, ControlNotification kind,
                       std::u16string_view payload) override;
    void NotifyAllControls(ControlNotification kind, std::u16string_view payload) override;
    // There are no windows.
    bool IsControlRegistered(std::u16string_view, int32_t) const override { return false; }
    using CSilentContainerServices::OpenActiveXRequest;
    bool OpenActiveXRequest(const IFunction&) override { return false; }

  private:
    Console& console_;
    const com_ptr<IFdtCommunication> channel_;
    std::atomic<std::optional<DefaultButton>> answer_;
    std::function<bool()> save_;
    std::mutex controlLock_;  // held while the control is told, which only queues
    IControlNotifications* control_ = nullptr;
};
