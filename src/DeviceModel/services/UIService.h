// The answers to the user-interface controls. What all user interfaces share is here; where the layout comes
// from is the derived class's business.
#pragma once

#include "DeviceModel/layout/LayoutBuilder.h"
#include "DeviceModel/layout/ViewBuilder.h"
#include "DeviceModel/services/IUIService.h"

class ICommonServices;
class IDTMNotification;
class IOperations;
class IParameters;

class CUIServiceBase : public IUIService {
  public:
    CUIServiceBase(IParameters& parameters, ICommonServices& services, IOperations* operations);
    ~CUIServiceBase() override;

    std::u16string GetViewData(MemoryKind memoryKind, std::u16string_view listOfControls) override;
    std::u16string GetViewData(const CUserInfo& user, std::u16string_view uiProgId, MemoryKind memoryKind,
                               uint32_t viewId) override;
    std::u16string GetParameterDescription(MemoryKind memoryKind, int32_t parameterId,
                                           ParameterCategory& category) override;
    std::u16string GetParameterDescription(MemoryKind memoryKind, int32_t parameterId) override;
    std::u16string SetEngineeringValue(MemoryKind memoryKind, int32_t parameterId,
                                       std::u16string_view value) override;
    void SetCustomDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) override;
    void ExecutePreEditActions(MemoryKind memoryKind, std::u16string_view layout, uint32_t viewId) override;
    void ExecutePreEditActions(MemoryKind memoryKind, std::u16string_view listOfControls) override;
    bool ExecutePostEditAction(MemoryKind memoryKind, int32_t parameterId) override;
    void SetBrandingManager(const IDevicePictures* pictures) override;
    void SetDescriptionOption(int32_t seconds) override;

  protected:
    IParameters& GetParameters() const { return parameters_; }
    IOperations* GetOperations() const { return operations_; }        // null: there are no methods
    const IDevicePictures* GetPictures() const { return pictures_; }  // null: none are known yet
    int32_t GetMaxValueAge() const { return maxValueAge_; }
    void LogError(std::u16string_view message, std::u16string_view detail = {}) const;

  private:
    void ExecutePreEditAction(MemoryKind memoryKind, std::u16string_view tag) const;

    IParameters& parameters_;
    ICommonServices& services_;
    IOperations* operations_;
    const IDevicePictures* pictures_ = nullptr;
    int32_t maxValueAge_;
    std::unique_ptr<IParameterDescriptionBuilder> descriptionBuilder_;  // for the memory of the request
    CParameterDescriptionBuilder instanceBuilder_;                      // for the data set
    CViewBuilder viewBuilder_;
};

// Takes the layout from a file. Without a usable one the frame is told, and the user interfaces stay empty.
class CUIService final : public CUIServiceBase {
  public:
    CUIService(IParameters& parameters, ICommonServices& services, IOperations* operations,
               IDTMNotification* notification, std::u16string_view layoutFile);

    std::u16string GetLayoutDescription(const CUserInfo& user, std::u16string_view uiProgId,
                                        MemoryKind memoryKind) override;
    // The file has no views of their own.
    std::u16string GetLayoutDescriptionForView(const CUserInfo&, std::u16string_view, MemoryKind,
                                               uint32_t) override {
        return u"<UILayoutDescription />";
    }

  private:
    std::unique_ptr<CLayoutBuilder> layoutBuilder_;  // null: the file couldn't be loaded
};
