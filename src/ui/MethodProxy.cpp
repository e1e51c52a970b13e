/*
 * Lends the window to a running method and takes it back at the end. StartMethod or
 * BeginEditAction sets running_, which decides what OnNotification does with the pages and the end
 * that the DTM reports. ShowPage keeps the page's document in page_, FilterEvent writes the user's
 * input into it, and Answer sends it back. GiveWindowBack then restores the view that was active
 * before.
 */
#include "ui/MethodProxy.h"

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLUtilities.h"
#include "ui/Commands.h"
#include "ui/XmlHelpers.h"

void CMethodProxy::StartMethod(std::u16string_view name) {
    if (IsMethodRunning()) return;
    // A value still being entered has to be delivered before the method starts. The window is
    // taken only once the DTM has accepted the method.
    controller_.CommitInput();
    if (!dtm_.ExecuteMethod(name)) return;
    TakeWindow(Running::Method);
    controller_.ActivateView(0);
    // The DTM may have a transfer to end first.
    controller_.GetStatusArea().SetText(controller_.GetTextResource().GetText(u"METHOD_WAITS"));
}

void CMethodProxy::BeginEditAction() {
    if (!IsMethodRunning()) TakeWindow(Running::EditActions);
}

void CMethodProxy::CancelMethod() {
    // The state goes first, so an end reported from now on finds nothing running and doesn't give
    // the window back. A second call does nothing.
    if (std::exchange(running_, Running::None) != Running::None) dtm_.CancelMethod();
}

void CMethodProxy::TakeWindow(Running running) {
    running_ = running;
    // This has to be read before a page becomes the active view, or there would be no way back.
    previousViewId_ = controller_.GetActiveViewId();
    controller_.GetNavigationArea().Enable(false);
    controller_.HideActionArea(true);  // a page has buttons of its own
    controller_.HideToolbar(true);
}

// The view that comes back must not ask for the actions that have just ended, so they count until it is
// there.
void CMethodProxy::GiveWindowBack() {
    page_ = nullptr;
    controller_.GetStatusArea().SetText({});
    controller_.RefreshAllViews();
    controller_.GetNavigationArea().Enable(true);
    controller_.HideActionArea(false);
    controller_.HideToolbar(false);
    controller_.ActivateView(previousViewId_);
    // Only after the previous view has taken its place, so the pane isn't empty in between.
    controller_.RemoveView(kViewId);
    running_ = Running::None;
    if (const IApplicationView* const view = controller_.GetActiveView()) SetFocus(view->GetWindow());
    // The flag is reset before the call, so a method started from there begins with a clear one.
    onEnded(std::exchange(isOutdated_, false));
}

void CMethodProxy::ShowPage(const std::u16string& methodPage) {
    const IXMLDOMDocument2Ptr page = LoadXmlDocument(methodPage);
    // The same page again only brings new data; its view, the focus and page_ stay.
    if (IsOnShow(page)) return controller_.SetViewControlData(kViewId, methodPage);
    // While the old page is still active, its last value goes into the old document. Once removed,
    // it reports nothing more.
    controller_.CommitInput();
    controller_.RemoveView(kViewId);
    if (page)
        LogErrors({}, u"CMethodProxy::ShowMethodDialog", [&] {
            // Whatever id the page brings, its view has to be found under kViewId.
            CXMLUtilities::SetNodeValue(page, u"//@viewId", CConversions::to_string(kViewId));
            controller_.SetLayout(page->xml());
        });
    const IApplicationView* const view = controller_.GetView(kViewId);
    if (!view) return dtm_.CancelMethod();  // it would wait for ever; its end restores the window
    page_ = page;
    controller_.GetStatusArea().SetText({});
    SetAnswered(false);
    // The view exists now, so it can take the values that the page brings along.
    controller_.SetViewControlData(kViewId, page->xml());
    controller_.ActivateView(kViewId);
    controller_.RefreshViewState();  // without what was entered in the page before
    // One that only waits has nothing but Cancel, which nobody shall press who presses Enter once too often.
    if (page->selectSingleNode(u"//FdtButtonControl[@tag='ok']")) EnterWindow(view->GetWindow());
}

// A countdown comes anew every second. Whoever has gone to its button stays there.
bool CMethodProxy::IsOnShow(const IXMLDOMDocument2Ptr& page) const {
    const auto getNumber = [](const IXMLDOMDocument2Ptr& one) {
        return one ? SelectNodeValue(one, u"//Response/@page") : u"";
    };
    const std::u16string number = getNumber(page);
    // A page without a number never counts as the same, so it always gets a new view. Number 3
    // after 3 is a refresh, 4 after 3 is a new page.
    return !number.empty() && number == getNumber(page_);
}

// From a field or list to OK, which the next Enter presses. OK can't be pressed while an entry isn't valid.
void CMethodProxy::GoOnByEnter(const MSG& message) const {
    // It acts on the release: the press has gone to the field by then, and only another one can
    // reach OK.
    if (message.message != WM_KEYUP || message.wParam != VK_RETURN) return;
    IApplicationView* const view = controller_.GetView(kViewId);
    if (!view || !IsChild(view->GetWindow(), message.window) || view->HasInvalidControls()) return;
    const std::u16string tag = view->GetFocusedTag();
    if (tag != u"ok" && tag != u"cancel") view->FocusTag(u"ok");
}

void CMethodProxy::SetAnswered(bool isAnswered) {
    isAnswered_ = isAnswered;
    controller_.RefreshAllViews();
}

// Notifications about changed data are held back while a method runs; isOutdated_ remembers them,
// and onEnded passes that on. The end of a method and the end of edit actions each count only for
// their own kind, so one can't close the other's pages.
bool CMethodProxy::OnNotification(ControlNotification kind, const std::u16string& data) {
    switch (kind) {
        case ControlNotification::ReceivedFromDevice:
            return IsMethodRunning();
        case ControlNotification::PageChanged:
        case ControlNotification::ValueChanged:
            isOutdated_ |= IsMethodRunning();
            return IsMethodRunning();
        case ControlNotification::EditActionsStarted:
            if (running_ == Running::EditActions) ShowPage(data);
            return true;
        case ControlNotification::EditActionsEnded:
            if (running_ == Running::EditActions) GiveWindowBack();
            return true;
        case ControlNotification::MethodPage:
            if (IsMethodRunning()) ShowPage(data);
            return true;
        case ControlNotification::MethodEnded:
            if (running_ == Running::Method) GiveWindowBack();
            return true;
        case ControlNotification::MethodPageRefreshed:
            if (IsMethodRunning()) controller_.SetViewControlData(kViewId, data);
            return true;
        default:
            return false;
    }
}

// True claims the event. While the page is active, its values and buttons belong to the method,
// whereas the window's own commands pass through.
bool CMethodProxy::FilterEvent(const UIEvent& event) {
    if (controller_.GetActiveViewId() != kViewId) return false;
    return std::visit(
        [&](auto* happened) {
            using Event = std::remove_pointer_t<decltype(happened)>;
            if constexpr (std::is_base_of_v<CValueEvent, Event>) {
                SetValue(*happened);
                return true;
            } else if constexpr (std::is_same_v<Event, CActionEvent>) {
                const bool isOfPage = !IsOwnCommand(happened->actionId);
                if (isOfPage) Answer(happened->value);
                return isOfPage;
            } else {
                return std::is_same_v<Event, CViewActivatedEvent>;
            }
        },
        event);
}

void CMethodProxy::SetValue(const CValueEvent& event) {
    // An invalid entry leaves the last valid value in the document.
    if (!event.valid || !page_) return;
    const IXMLDOMNodeListPtr values = page_->selectNodes(u"//Value");
    // The tags are compared here and not in the query, so a tag may contain quotes. Every Value
    // with this tag is set.
    for (int32_t i = 0; i < values->length(); ++i)
        if (SelectNodeValue(values->item(i), u"./@tag") == event.tag)
            CXMLUtilities::SetNodeValue(values->item(i), u"./@value", event.value);
}

void CMethodProxy::Answer(std::u16string_view clicked) {
    if (!page_ || isAnswered_) return;
    // The button has to be in the document before it is sent. If sending fails, the page stays
    // unanswered and can be answered again; otherwise further clicks are ignored.
    CXMLUtilities::SetNodeValue(page_, u"//@clicked", clicked);
    SetAnswered(LogErrors({}, u"CMethodProxy::FilterEvent", [&] { dtm_.Respond(page_->xml()); }));
}

void CMethodProxy::EnableDialogOk(bool enable) {
    // Without a page on show this does nothing.
    controller_.SetViewControlData(
        kViewId, enable ? u"<ControlData tag='ok' enabled='1'/>" : u"<ControlData tag='ok' enabled='0'/>");
}
