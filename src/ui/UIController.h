// The middle of a user interface: areas, views, controls and the edit model reach each other only through it.
//
// The control is busy while it starts, handles an event, shows a view, takes a notification, asks something
// or is asked whether it may close. Notifications wait meanwhile, so no page is rebuilt under a handler of
// its own.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "ui/ApplicationView.h"
#include "ui/Events.h"
#include "ui/TextProvider.h"
#include "ui/WindowObject.h"
#include "ui/areas/ActionArea.h"
#include "ui/areas/IdentificationArea.h"
#include "ui/areas/NavigationArea.h"
#include "ui/areas/StatusArea.h"
#include "ui/areas/ToolbarArea.h"

class IUIEditModel;

class CUIController {
  public:
    CUIController(const ITextResource& texts, std::function<void()> onFree);
    ~CUIController();

    class Busy {
      public:
        explicit Busy(CUIController& controller) : controller_(controller) { ++controller_.busy_; }
        ~Busy() {
            if (--controller_.busy_ == 0) controller_.onFree_();
        }
        Busy(const Busy&) = delete;
        Busy& operator=(const Busy&) = delete;

      private:
        CUIController& controller_;
    };
    bool IsBusy() const { return busy_ > 0; }

    void CreateWindows(HWND control);
    void PlaceWindows(Size client);
    CNavigationArea& GetNavigationArea() { return navigation_; }
    CStatusArea& GetStatusArea() { return status_; }
    CActionArea& GetActionArea() { return action_; }
    CToolbarArea& GetToolbarArea() { return toolbar_; }
    CIdentificationArea& GetIdentificationArea() { return identification_; }
    void HideToolbar(bool hide) { HideArea(toolbar_, hide); }
    void HideActionArea(bool hide) { HideArea(action_, hide); }
    void HideNavigationArea(bool hide);
    bool IsNavigationHidden() const;

    void SetEditModel(IUIEditModel* editModel) { editModel_ = editModel; }  // null: nothing happens any more
    // True: it was handled. Lets no exception out: the event then counts as not handled.
    template <class Event>
    bool FireEvent(Event& event) {
        return Handle(&event);
    }

    // Builds tree and views from a UILayoutDescription, each only where it differs from what stands.
    void SetLayout(std::u16string_view layout);
    void AddView(std::shared_ptr<IApplicationView> view);  // in place of the one with its id
    void RemoveView(int32_t viewId);
    void RemoveOtherViews(int32_t viewId);
    IApplicationView* GetView(int32_t viewId) const;  // null: there is none
    const std::map<int32_t, std::shared_ptr<IApplicationView>>& GetViews() const { return views_; }
    IApplicationView* GetActiveView() const { return GetView(activeViewId_); }
    int32_t GetActiveViewId() const { return activeViewId_; }
    HWND GetHostWindow() const { return splitter_; }  // the parent of all views
    void ActivateView(int32_t viewId);                // asks the edit model for one that isn't there
    void CommitInput();  // a field of the page that has the focus, as on leaving it
    void SetViewControlData(int32_t viewId, std::u16string_view viewData);
    void RefreshAllViews();   // whether their controls may be edited
    void RefreshViewState();  // the state of a view has changed
    ControlState GetHighestState() const;

    // Dialogs of outside code, for the custom dialog controls of the views. Nothing here registers one.
    bool AddWindowObject(uint32_t id, std::shared_ptr<IWindowObject> object);  // false: the id is taken
    void RemoveWindowObject(uint32_t id);                                      // with its window
    void RemoveAllWindowObjects();
    std::shared_ptr<IWindowObject> GetWindowObject(uint32_t id) const;  // null: there is none
    bool HasWindowObjects() const { return !windowObjects_.empty(); }
    void UpdateWindowObjects(ControlNotification kind, const std::u16string& data);

    const ITextResource& GetTextResource() const { return texts_; }
    bool IsEditable() const;
    bool IsDataSetLocked() const { return isDataSetLocked_; }  // by this user interface
    void SetDataSetLocked(bool isLocked) { isDataSetLocked_ = isLocked; }
    bool IsPrivateDialogEnabled() const { return isPrivateDialogEnabled_; }
    const std::u16string& GetUserLevel() const { return userLevel_; }
    void OnDtmInfo(const IXMLDOMNodePtr& info);  // a DTMInfo element, with whatever has changed

  private:
    void HideArea(HWND area, bool hide);
    bool Handle(const UIEvent& event);
    std::vector<HWND> GetTabGroups() const;
    void MoveFocus(MSG& message);

    const ITextResource& texts_;
    const std::function<void()> onFree_;
    int32_t busy_ = 0;
    IUIEditModel* editModel_ = nullptr;

    CWindowImpl splitter_;
    CNavigationArea navigation_{*this};
    CStatusArea status_{*this};
    CActionArea action_{*this};
    CToolbarArea toolbar_{*this};
    CIdentificationArea identification_{*this};
    std::unique_ptr<MessageHook> tabHook_;
    std::map<HWND, int32_t> heights_;  // of the areas

    bool hasLayout_ = false;  // the first one may hide the tree; from then on the user decides
    std::u16string entries_;  // what the tree was built from
    std::map<int32_t, std::shared_ptr<IApplicationView>> views_;
    int32_t activeViewId_ = -1;
    std::map<uint32_t, std::shared_ptr<IWindowObject>> windowObjects_;

    bool isDataSetLocked_ = false;
    bool isPrivateDialogEnabled_ = false;
    std::u16string userLevel_;
};
