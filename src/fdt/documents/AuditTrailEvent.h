// One entry of the frame's audit trail: something was done to the device, or a value of it changed.
#pragma once

#include <string>
#include <string_view>

class CAuditTrailEvent {
  public:
    virtual ~CAuditTrailEvent() = default;

    // Each replaces what was prepared before.
    void InitFunctionEvent(std::u16string_view displayText);
    void InitVariableEvent(std::u16string_view variable, std::u16string_view oldDisplayText,
                           std::u16string_view newDisplayText);
    // Checked against the schema; raises NotInitialized when nothing was prepared.
    std::u16string GetXML() const;

  private:
    std::u16string xml_;  // empty: nothing is prepared
};
