// What the user does and the edit model has to react to. An event is made where it happens, fired through the
// controller, and read again afterwards; nobody keeps it.
//
//     CTextDataSetEvent event{{.tag = tag, .value = text, .valid = Validate()}};
//     controller.FireEvent(&event);
//     if (event.failed) SetSemanticError(event.message);
#pragma once

#include <cstdint>
#include <string>
#include <variant>

// A value was entered.
struct CValueEvent {
    std::u16string tag;    // the control's: a parameter id, or a key on the page of a method
    std::u16string value;  // as the DTM takes it: a text, the tag of a choice, bits as a decimal number
    bool valid = true;     // by the control's own check; false for the null choice
    bool applyImmediately = false;  // goes into the data set at once and never is an edit

    bool failed = false;  // the edit model's answer: refused, and why
    std::u16string message = {};
};
struct CTextDataSetEvent : CValueEvent {};
struct CComboBoxSetEvent : CValueEvent {};
struct COptionSetEvent : CValueEvent {};
struct CBitEnumSetEvent : CValueEvent {};
struct CGenericSetEvent : CValueEvent {};  // a date

// A button was pressed.
struct CActionEvent {
    int32_t actionId = -1;
    std::u16string value = {};  // of a button in a view: the method to run, or the answer to its page
    bool isPressed = false;     // a button that stays pressed, and now does
};

// The device's status was clicked.
struct CStatusAreaEvent {};

// A view is to be shown that doesn't exist yet, or was shown.
struct CViewRequestEvent {
    int32_t viewId = -1;
};
struct CViewActivatedEvent {
    int32_t viewId = -1;
};

// The user is about to leave a view.
struct CViewChangingEvent {
    int32_t oldViewId = -1;
    int32_t newViewId = -1;
    bool allow = true;  // the edit model's answer
};

// Each returns whether the event was handled.
class IUIEventCallback {
  public:
    virtual ~IUIEventCallback() = default;
    virtual bool OnTextDataSet(CTextDataSetEvent&) { return false; }
    virtual bool OnComboBoxSet(CComboBoxSetEvent&) { return false; }
    virtual bool OnOptionSet(COptionSetEvent&) { return false; }
    virtual bool OnBitEnumSet(CBitEnumSetEvent&) { return false; }
    virtual bool OnGenericSet(CGenericSetEvent&) { return false; }
    virtual bool OnAction(CActionEvent&) { return false; }
    virtual bool OnStatusAreaEvent(CStatusAreaEvent&) { return false; }
    virtual bool OnViewRequest(CViewRequestEvent&) { return false; }
    virtual bool OnViewActivated(CViewActivatedEvent&) { return false; }
    virtual bool OnViewChanging(CViewChangingEvent&) { return false; }
};

using UIEvent = std::variant<CTextDataSetEvent*, CComboBoxSetEvent*, COptionSetEvent*, CBitEnumSetEvent*,
                             CGenericSetEvent*, CActionEvent*, CStatusAreaEvent*, CViewRequestEvent*,
                             CViewActivatedEvent*, CViewChangingEvent*>;

// Calls the one that belongs to the event.
bool Dispatch(const UIEvent& event, IUIEventCallback& callback);
