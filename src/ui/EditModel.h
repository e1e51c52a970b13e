// The deciding half of a user interface: turns what the user does and what the DTM tells into calls of the
// DTM and orders to the controller.
#pragma once

#include <deque>
#include <string>

#include "contracts/ControlNotification.h"
#include "foundation/AutoFlag.h"
#include "ui/Commands.h"
#include "ui/DtmServices.h"
#include "ui/Events.h"
#include "ui/MethodProxy.h"
#include "ui/TextProvider.h"
#include "ui/UIController.h"

class IUIEditModel {
  public:
    virtual ~IUIEditModel() = default;
    virtual void Start() = 0;     // builds the user interface
    virtual void Shutdown() = 0;  // ends what it has begun in the DTM
    virtual bool HandleEvent(const UIEvent& event) = 0;
    virtual void InternalUpdateUI(ControlNotification kind, const std::u16string& data) = 0;
    virtual void OnConnectionLost() {}  // while the user interface is busy: the notification waits
    virtual bool IsEditable() const = 0;
    virtual bool CanClose() = 0;        // may ask the user
    virtual void OnViewSelected() = 0;  // the state of a view has changed
};

// What both edit models do alike.
class CEditModelBase : public IUIEditModel, protected IUIEventCallback {
  public:
    CEditModelBase(CUIController& controller, CDtmServices& dtm, int32_t fewestStaleViews)
        : controller_(controller), dtm_(dtm), fewestStaleViews_(fewestStaleViews) {}

    bool HandleEvent(const UIEvent& event) override;
    bool IsEditable() const override;
    void OnViewSelected() override;

  protected:
    virtual bool ApplyChanges();  // false: that failed, as the status text says
    // What differs.
    virtual bool HandleAction(const CActionEvent& event) = 0;  // Ok, Cancel or Apply
    // Its values as the DTM has them. With `reads`, those that only the device can tell are asked for.
    virtual void RefreshActiveView(bool reads = false) = 0;
    virtual bool MayDiscard() const { return true; }  // the edits that wait in the DTM
    // The user has given up what is still marked, for a transfer, and isn't asked about it again. The DTM has
    // it: it is back when that fails.
    virtual bool AreChangesGivenUp() const { return false; }
    virtual void OnValueSet(const CValueEvent&) {}
    void RefreshMarks();  // edits have come or gone

    std::u16string GetText(std::u16string_view key) const {
        return controller_.GetTextResource().GetText(key);
    }
    void SetupAreas(EditSource source);  // what surrounds the pages, in the DTM's language
    void EnableOkAndApply(bool enable);  // never for an observer
    void DiscardChanges();
    // The whole layout and the active view's, anew where they differ from what stands; the other views go.
    // While a method has the window it is done afterwards.
    void ReloadUserInterface();
    bool SetValue(CValueEvent& event);
    void RequestClose();
    bool MayLeave(const IApplicationView& view);  // asks about changes that aren't applied
    // Yes applies them, No discards them. Any other answer leaves everything as it is, and NoButton is none.
    MessageResult AskAboutChanges(bool areInvalid, bool areModified, DefaultButton defaultButton);
    bool Settle(MessageResult answer);  // false: there still are changes to ask about
    bool IsObserver() const { return controller_.GetUserLevel() == u"observer"; }

    bool OnTextDataSet(CTextDataSetEvent& event) override { return SetValue(event); }
    bool OnComboBoxSet(CComboBoxSetEvent& event) override { return SetValue(event); }
    bool OnOptionSet(COptionSetEvent& event) override { return SetValue(event); }
    bool OnBitEnumSet(CBitEnumSetEvent& event) override { return SetValue(event); }
    bool OnGenericSet(CGenericSetEvent& event) override { return SetValue(event); }
    bool OnAction(CActionEvent& event) override;
    bool OnViewRequest(CViewRequestEvent& event) override;
    bool OnViewActivated(CViewActivatedEvent& event) override;
    bool OnViewChanging(CViewChangingEvent& event) override;

    CUIController& controller_;
    CDtmServices& dtm_;
    CMethodProxy methods_{controller_, dtm_};
    bool isReloading_ = false;    // the tree and its views are being built: nobody is asked about leaving one
    bool isApplying_ = false;     // what the user has changed is being written
    bool hasOwnChanges_ = false;  // entered here; the DTM may have some of another user interface, too
    bool isClosingConfirmed_ = false;  // by OK or Cancel
    std::deque<int32_t> viewHistory_;  // most recent first

  private:
    void SetupActionButtons();
    void SetupToolbar();
    void LoadIdentificationData();
    bool HasFocusInTree() const;

    const int32_t fewestStaleViews_;
};
