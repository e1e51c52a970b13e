// The tree of views at the left. Choosing an item shows its view.
#pragma once

#include <map>
#include <optional>

#include "platform/window/Lists.h"
#include "platform/window/WindowImpl.h"
#include "platform/xml/Dom.h"
#include "ui/controls/FdtControl.h"

class CUIController;

class CNavigationArea : public CWindowImpl {
  public:
    explicit CNavigationArea(CUIController& controller) : controller_(controller) {}

    void Create(HWND parent);
    void Enable(bool enable);
    // Each item shows the highest state of its view and of all below it. From the DTM come only edits that
    // wait, but also those of views that aren't there: these show them in any case.
    enum class StateSource { Views, Dtm };
    void ShowStates(StateSource source);
    void SetDataStatus(const IXMLDOMNodeListPtr& entries);  // as the DTM's layout has it
    void RefreshStates();
    ControlState GetHighestRootState() const;
    // "Collapse" and "Expand", by the right mouse button.
    void OfferMenu() { hasMenu_ = true; }

    // Builds the tree from Entry elements, all of it open, and goes back to the view that was selected.
    void SetEntries(const IXMLDOMNodeListPtr& entries);
    bool HasView(int32_t viewId) const { return FindItem(viewId) != window::HTREEITEM::None; }
    bool SelectView(int32_t viewId);  // as the user would; false: no item shows it
    void SelectFirst();               // with edits that wait, if there are some
    std::optional<int32_t> FindEntryByTag(std::u16string_view tag) const;  // the view that it shows

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    struct TreeItemInfo {
        int32_t viewId;
        std::u16string tag;
        bool hasEdits = false;  // that wait in the DTM
        ControlState state = ControlState::Normal;
    };

    void ExpandAll(bool expand);
    void AddEntry(const IXMLDOMNodePtr& entry, window::HTREEITEM parent);
    window::HTREEITEM FindItem(int32_t viewId) const;
    ControlState GetOwnState(const TreeItemInfo& entry) const;
    ControlState RefreshState(window::HTREEITEM item);
    bool OnSelectionChanging(const window::TreeNotification& change);
    void OpenMenu();

    CUIController& controller_;
    std::map<window::HTREEITEM, TreeItemInfo> entries_;
    std::optional<StateSource> stateSource_;  // none: the tree shows no states
    bool hasMenu_ = false;
    bool hadFocus_ = false;  // when it was disabled
};
