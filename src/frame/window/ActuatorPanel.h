// What somebody standing beside the simulated actuator could do and see: it turns the valve, goes wrong, and
// the line to it is slow, silent or broken.
#pragma once

#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "platform/window/WindowImpl.h"

class ActuatorPanel final : public CWindowImpl {
  public:
    static constexpr int32_t kWidth = 210;

    ActuatorPanel(std::shared_ptr<SimulatedActuator> actuator, com_ptr<SimulatedChannel> channel)
        : actuator_(std::move(actuator)), channel_(std::move(channel)) {}

    void Open(HWND parent);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void AddHeading(std::u16string_view text, int32_t y);
    void OnClick(uint32_t id);
    void ShowValve();
    void SetLine(uint32_t choice);

    const std::shared_ptr<SimulatedActuator> actuator_;
    const com_ptr<SimulatedChannel> channel_;
    HWND position_ = HWND::None;
    HWND bar_ = HWND::None;
    HWND meter_ = HWND::None;
};
