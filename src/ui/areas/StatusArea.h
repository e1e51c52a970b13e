// The bar at the bottom: how the DTM is connected, what is being edited, what is modified, how the device is,
// and progress.
#pragma once

#include "platform/window/Bars.h"
#include "platform/window/WindowImpl.h"
#include "ui/TextProvider.h"
#include "ui/controls/FdtControl.h"

class CUIController;

enum class EditSource { DataSet, DataSetLocked, Device };

// What the device says of itself. Nothing here deactivates the diagnosis.
enum class DeviceHealth {
    DiagnosisDeactivated,
    Failure,
    FunctionalCheck,
    OffSpecification,
    MaintenanceRequired,
    Ok,
    Unknown
};

class CStatusArea : public CWindowImpl {
  public:
    explicit CStatusArea(CUIController& controller) : controller_(controller) {}

    void Create(HWND parent);
    void SetText(std::u16string_view text);
    void SetEditSource(EditSource source);
    void SetModificationState(ControlState highest);  // of all views
    void SetHealth(DeviceHealth status);              // once it is known, it can be clicked
    void ShowProgress(bool show);
    void SetProgressRange(int32_t maximum);
    void SetProgressPos(int32_t position);
    // A DTMInfo element, with whatever has changed.
    void OnDtmInfo(const IXMLDOMNodePtr& info);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    enum Pane : size_t {
        Connection,
        Communicating,
        Source,
        DataSetDiffers,
        Modification,
        Spare,
        Device,
        UserRole,
        Progress,
        Text,
        Count
    };

    void Set(Pane pane, int32_t icon, std::u16string_view text, std::u16string_view tip = {});
    void SetCommunicating(bool isCommunicating);
    void PlaceProgress();
    bool IsOverHealth() const;

    CUIController& controller_;
    CWindowImpl progress_;
    bool isBlinking_ = false;
    bool isDataSetModified_ = false;  // since both were the same
    bool isDeviceModified_ = false;
    DeviceHealth health_ = DeviceHealth::Unknown;
};
