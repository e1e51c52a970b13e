// A parameter that only carries the text key of an image.
#pragma once

#include "DeviceModel/parameters/ValuelessParameter.h"

class CImageParameter final : public CValuelessParameter {
  public:
    CImageParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                    std::u16string_view imageKey)
        : CValuelessParameter(ParameterKind::Image, memory, id, name), imageKey_(imageKey) {}

    std::u16string GetImagePath() const { return imageKey_; }

  private:
    std::u16string imageKey_;
};
