/*
 * Hands an event to the callback method for its type and returns whether that one handled it.
 * UIEvent holds pointers, so what a handler writes, such as `allow` or `failed`, lands in the
 * sender's own event.
 */
#include "ui/Events.h"

namespace {

// std::visit doesn't compile if an alternative of UIEvent has no matching overload here. The
// pointers are dereferenced unchecked and must not be null.
struct Dispatcher {
    IUIEventCallback& callback;

    bool operator()(CTextDataSetEvent* event) const { return callback.OnTextDataSet(*event); }
    bool operator()(CComboBoxSetEvent* event) const { return callback.OnComboBoxSet(*event); }
    bool operator()(COptionSetEvent* event) const { return callback.OnOptionSet(*event); }
    bool operator()(CBitEnumSetEvent* event) const { return callback.OnBitEnumSet(*event); }
    bool operator()(CGenericSetEvent* event) const { return callback.OnGenericSet(*event); }
    bool operator()(CActionEvent* event) const { return callback.OnAction(*event); }
    bool operator()(CStatusAreaEvent* event) const { return callback.OnStatusAreaEvent(*event); }
    bool operator()(CViewRequestEvent* event) const { return callback.OnViewRequest(*event); }
    bool operator()(CViewActivatedEvent* event) const { return callback.OnViewActivated(*event); }
    bool operator()(CViewChangingEvent* event) const { return callback.OnViewChanging(*event); }
};

}  // namespace

bool Dispatch(const UIEvent& event, IUIEventCallback& callback) {
    return std::visit(Dispatcher{callback}, event);
}
