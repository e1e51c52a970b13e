// Runs the DTM's methods in the window of a user interface: device methods, and those that belong to an edit.
// Each page comes as a MethodPage document, is shown as a view of its own, and goes back with the user's
// answer. The rest of the window waits meanwhile.
#pragma once

#include <optional>
#include <string>

#include "contracts/ControlNotification.h"
#include "ui/DtmServices.h"
#include "ui/Events.h"
#include "ui/UIController.h"

class CMethodProxy {
  public:
    static constexpr int32_t kViewId = 999999;

    CMethodProxy(CUIController& controller, CDtmServices& dtm) : controller_(controller), dtm_(dtm) {}

    bool IsMethodRunning() const { return running_ != Running::None; }
    // A page is for every user, but only until it is answered.
    bool HasPage() const { return bool(page_); }
    bool IsAnswered() const { return isAnswered_; }
    void StartMethod(std::u16string_view name);
    void BeginEditAction();  // the DTM has said that its pages will follow
    void CancelMethod();
    // True: nobody else has to do anything about it.
    bool OnNotification(ControlNotification kind, const std::u16string& data);
    bool FilterEvent(const UIEvent& event);
    void EnableDialogOk(bool enable);

    // Once a method has ended; true when the user interface should have been reloaded meanwhile.
    std::function<void(bool isOutdated)> onEnded;

  private:
    enum class Running { None, Method, EditActions };

    void TakeWindow(Running running);
    void GiveWindowBack();
    void ShowPage(const std::u16string& methodPage);
    bool IsOnShow(const IXMLDOMDocument2Ptr& page) const;
    void GoOnByEnter(const MSG& message) const;
    void SetAnswered(bool isAnswered);
    void SetValue(const CValueEvent& event);
    void Answer(std::u16string_view clicked);

    CUIController& controller_;
    CDtmServices& dtm_;
    Running running_ = Running::None;
    IXMLDOMDocument2Ptr page_;  // as it goes back
    bool isAnswered_ = false;
    int32_t previousViewId_ = -1;
    bool isOutdated_ = false;
    const MessageHook enterHook_{[this](const MSG& message) { GoOnByEnter(message); }};
};
