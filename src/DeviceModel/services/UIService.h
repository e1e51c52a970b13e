// How the DTM core gets the layouts, views and parameter descriptions that its user interfaces show, all as
// XML.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class CBrandingManager;
class CUserInfo;
class IParameterDescriptionBuilder;

class IUIService {
  public:
    virtual ~IUIService() = default;
    virtual std::u16string GetViewData(int32_t memoryKind, std::u16string_view controls) = 0;
    virtual std::u16string GetViewData(const CUserInfo* user, std::u16string_view uiProgId,
                                       int32_t memoryKind, std::u16string_view viewId) = 0;
    virtual std::u16string GetLayoutDescription(const CUserInfo* user, std::u16string_view uiProgId,
                                                int32_t memoryKind) = 0;
    virtual std::u16string GetLayoutDescriptionForView(const CUserInfo* user, std::u16string_view uiProgId,
                                                       int32_t memoryKind, std::u16string_view viewId) = 0;
    virtual std::u16string GetParameterDescription(int32_t memoryKind, int32_t parameterId,
                                                   int32_t& category) = 0;
    virtual std::u16string GetParameterDescription(int32_t memoryKind, int32_t parameterId) = 0;
    // An error text, empty when the value was accepted.
    virtual std::u16string SetEngineeringValue(int32_t memoryKind, int32_t parameterId,
                                               std::u16string_view value) = 0;
    virtual void SetCustomDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) = 0;
    virtual void ExecutePreEditActions(int32_t memoryKind, std::u16string_view layout,
                                       std::u16string_view viewId) = 0;
    virtual void ExecutePreEditActions(int32_t memoryKind, std::u16string_view controls) = 0;
    virtual bool ExecutePostEditAction(int32_t memoryKind, int32_t parameterId) = 0;
    virtual void SetBrandingManager(CBrandingManager* manager) = 0;
    // From which age on an online value is out of date.
    virtual void SetDescriptionOption(int32_t seconds) = 0;
};
