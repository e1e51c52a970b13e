// One element of a view, as the view and the layout managers see it.
#pragma once

#include <cstdint>
#include <string>

#include "platform/threads/Queue.h"
#include "platform/window/Geometry.h"
#include "platform/xml/Dom.h"

// How a value stands. The highest one of a view shows in the tree and in the status bar: what the user has
// entered is never hidden by a value that is missing.
enum class ControlState { Normal, Refreshing, InstanceDataSet, NotAvailable, Modified, SemanticError };

class IFdtControl {
  public:
    virtual ~IFdtControl() = default;

    virtual uint32_t GetControlId() const = 0;
    virtual const std::u16string& GetTag() const = 0;     // the key of its ControlData element
    virtual bool GetShowInstanceDatasetIcon() const = 0;  // its value goes into the data set at once
    virtual void SetControlData(const IXMLDOMNodePtr& element) = 0;
    virtual void UpdateEnabledState() = 0;  // whether it may be edited has changed
    virtual ControlState GetState() const = 0;
    virtual bool IsInvalid() = 0;  // by an entry, so the user can set it right
    virtual bool IsModified() const = 0;
    virtual HWND GetInputWindow() const = 0;  // that takes the focus; None: it has none

    // Where it stands, in the view's client coordinates.
    virtual Size GetSize() const = 0;
    virtual Point GetPosition() const = 0;
    virtual void MoveTo(Point position) = 0;
    virtual void SetLabelColumnWidth(int32_t) {}  // of the column that it stands in

    // Only of a custom dialog, which outlives the view.
    virtual void ShowDialog() {}
    virtual void HideDialog() {}
    virtual void ReleaseDialog() {}  // the view's window is about to go

    // What the layout managers look at.
    int32_t groupType = 0;  // 0: it is in no group
    bool isNewRow = true;
    int32_t column = 0;
};
