// Edits the actuator itself: values move, and what the user changes is written with Apply.
#pragma once

#include <set>

#include "onlineui/ConsistencyUploaderProxy.h"
#include "onlineui/Health.h"
#include "onlineui/PageValues.h"
#include "ui/EditModel.h"

namespace onlineui {

class CEditModel final : public CEditModelBase {
  public:
    CEditModel(CUIController& controller, CDtmServices& dtm);

    void Start() override;
    void Shutdown() override;
    void InternalUpdateUI(ControlNotification kind, const std::u16string& data) override;
    void OnConnectionLost() override;
    bool IsEditable() const override;
    bool CanClose() override;
    void OnViewSelected() override;

  protected:
    bool ApplyChanges() override;
    bool HandleAction(const CActionEvent& event) override;
    void RefreshActiveView(bool reads = false) override;
    void OnValueSet(const CValueEvent& event) override;
    bool OnStatusAreaEvent(CStatusAreaEvent& event) override;
    bool OnViewActivated(CViewActivatedEvent& event) override;
    bool OnViewChanging(CViewChangingEvent& event) override;

  private:
    // Ticks come through the queue of the window's thread.
    class Timers : public CWindowImpl {
      public:
        explicit Timers(CEditModel& owner) : owner_(owner) {}

      protected:
        bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

      private:
        CEditModel& owner_;
    };

    void ShowWriting(bool hasBegun);
    void SetApplying(bool isApplying);
    bool HasEdits();           // that wait, on any page
    bool MayCloseWithEdits();  // asks what is to become of them
    std::u16string ReadDtmState() const;
    bool AreChecksNeeded();
    void ResumeAfterChecks(bool isOutdated);
    void OnStateChanged(std::u16string_view state);
    void OnDtmStateDocument(const std::u16string& data);
    void ForgetLiveValues();
    void ShowHealth(std::u16string_view newValueId);
    void OnMessage(uint32_t message, WPARAM wParam);
    void OnTimer(uint32_t id);
    void CancelReads();
    void Show(int32_t viewId, const IXMLDOMDocument2Ptr& values);
    void ShowValue(uint32_t id);
    void RequestValues(const std::set<uint32_t>& ids);
    void OnValueReceived(uint32_t id);

    Timers timers_{*this};
    CHealth health_;
    CPageValues values_;
    CConsistencyUploaderProxy checks_;
    bool isOnline_ = false;
    bool isStarting_ = true;          // no state of the DTM has been seen yet
    bool closesWhenWritten_ = false;  // OK was clicked
    uint32_t cyclicInterval_ = 5000;
};

}  // namespace onlineui
