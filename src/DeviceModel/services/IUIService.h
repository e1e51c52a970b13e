// How the DTM core gets the layouts, views and parameter descriptions that its user interfaces show, all as
// XML. A memory kind is that of the user interface which asks: offline or online.
//
// Any thread may ask. Each request holds the lock of the values from beginning to end, so that a document
// never mixes two states of the data set; the two that run edit actions hold none, because device methods run
// in them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "DeviceModel/layout/ParameterDescription.h"

class CUserInfo;
enum class MemoryKind;
class IDevicePictures;

class IUIService {
  public:
    virtual ~IUIService() = default;
    virtual std::u16string GetViewData(MemoryKind memoryKind, std::u16string_view listOfControls) = 0;
    virtual std::u16string GetViewData(const CUserInfo& user, std::u16string_view uiProgId,
                                       MemoryKind memoryKind, uint32_t viewId) = 0;
    virtual std::u16string GetLayoutDescription(const CUserInfo& user, std::u16string_view uiProgId,
                                                MemoryKind memoryKind) = 0;
    virtual std::u16string GetLayoutDescriptionForView(const CUserInfo& user, std::u16string_view uiProgId,
                                                       MemoryKind memoryKind, uint32_t viewId) = 0;
    virtual std::u16string GetParameterDescription(MemoryKind memoryKind, int32_t parameterId,
                                                   ParameterCategory& category) = 0;
    virtual std::u16string GetParameterDescription(MemoryKind memoryKind, int32_t parameterId) = 0;
    // An error text, empty when the value was accepted.
    virtual std::u16string SetEngineeringValue(MemoryKind memoryKind, int32_t parameterId,
                                               std::u16string_view value) = 0;
    // Describes data types that only one device has. Null is refused.
    virtual void SetCustomDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) = 0;

    // What fails is logged and passed over.
    virtual void ExecutePreEditActions(MemoryKind memoryKind, std::u16string_view layout,
                                       uint32_t viewId) = 0;
    virtual void ExecutePreEditActions(MemoryKind memoryKind, std::u16string_view listOfControls) = 0;
    virtual bool ExecutePostEditAction(MemoryKind memoryKind, int32_t parameterId) = 0;

    virtual void SetBrandingManager(const IDevicePictures* pictures) = 0;
    // From which age on, in seconds, an online value counts as not available.
    virtual void SetDescriptionOption(int32_t seconds) = 0;
};
