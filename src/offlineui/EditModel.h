// Edits the data set: every entry is the DTM's at once, and Apply makes it part of the stored data.
#pragma once

#include "ui/EditModel.h"

namespace offlineui {

class CEditModel final : public CEditModelBase {
  public:
    CEditModel(CUIController& controller, CDtmServices& dtm);

    void Start() override;
    void Shutdown() override { methods_.CancelMethod(); }
    void InternalUpdateUI(ControlNotification kind, const std::u16string& data) override;
    bool IsEditable() const override;
    bool CanClose() override;
    void OnViewSelected() override;

  protected:
    bool ApplyChanges() override;
    bool HandleAction(const CActionEvent& event) override;
    void RefreshActiveView(bool reads = false) override;
    bool MayDiscard() const override { return hasOwnChanges_; }          // not another user interface's
    bool AreChangesGivenUp() const override { return isTransferring_; }  // or it wouldn't have begun
    void OnValueSet(const CValueEvent& event) override;

  private:
    EditSource GetEditSource() const;
    void RefreshView(const IApplicationView* view);
    void EnableCommands(bool enable);
    bool IsModified() const;

    bool isTransferring_ = false;  // a download or an upload of the DTM runs
};

}  // namespace offlineui
