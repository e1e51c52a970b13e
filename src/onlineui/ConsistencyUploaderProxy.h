// Shows that the DTM looks whether it is still the same actuator, and reads its values so that they belong
// together. The tree waits meanwhile.
#pragma once

#include <functional>
#include <string>

#include "contracts/ControlNotification.h"
#include "ui/DtmServices.h"
#include "ui/UIController.h"

namespace onlineui {

class CConsistencyUploaderProxy {
  public:
    CConsistencyUploaderProxy(CUIController& controller, CDtmServices& dtm,
                              std::function<void(bool isOutdated)> onEnded)
        : controller_(controller), dtm_(dtm), onEnded_(std::move(onEnded)) {}

    bool IsIdle() const { return phase_ == Phase::Idle; }
    bool IsActuatorKnown() const { return isActuatorKnown_; }  // else another one may be there
    void Expect();                                             // the DTM will begin soon
    void ExpectNothing();                                      // it can't, without communication
    // True: nobody else has to do anything about it.
    bool OnNotification(ControlNotification kind, const std::u16string& data);

  private:
    enum class Phase { Idle, Expecting, Running };

    void Begin(std::u16string_view textKey);
    void End(std::u16string_view textKey);
    void ShowText(std::u16string_view key);

    CUIController& controller_;
    CDtmServices& dtm_;
    const std::function<void(bool isOutdated)> onEnded_;
    Phase phase_ = Phase::Idle;
    bool isActuatorKnown_ = true;
    bool isOutdated_ = false;  // the user interface should have been reloaded meanwhile
};

}  // namespace onlineui
