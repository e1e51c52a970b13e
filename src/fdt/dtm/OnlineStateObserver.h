// Tells the frame and the user interfaces when the DTM gets and loses its communication, as it does.
#pragma once

#include <string>
#include <vector>

#include "fdt/dtm/DTMStateMachine.h"

class CDTMBaseImpl;

class COnlineStateObserver final : public IStateObserver {
  public:
    explicit COnlineStateObserver(CDTMBaseImpl& dtm) : dtm_(dtm) {}
    void Initialize(CStateTracker& tracker);
    void Terminate();

    void OnStateChanged(DTMState oldState, DTMState newState, std::u16string_view reason) override;

  private:
    void UseIDtmEvents(DTMState oldState, DTMState newState) const;
    void UseIDtmEvents2(DTMState oldState, DTMState newState, std::u16string_view reason) const;
    std::u16string MakeTransitionDocument(DTMState oldState, DTMState newState,
                                          std::u16string_view reason) const;

    CDTMBaseImpl& dtm_;
    CStateTracker* tracker_ = nullptr;
    std::vector<uint32_t> triggers_;
};
