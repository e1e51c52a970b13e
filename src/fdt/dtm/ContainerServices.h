// What the DTM asks of the frame's container.
#pragma once

#include <string>
#include <string_view>

class IContainerServices {
  public:
    virtual ~IContainerServices() = default;
    // Shows an FDT user message and waits for the user; returns the answer document, empty when nobody could
    // be asked.
    virtual std::u16string UserDialog(std::u16string_view userMessage) = 0;
};
