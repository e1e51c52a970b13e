#include "DeviceModel/services/ObserveService.h"

#include <algorithm>

#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XmlBuilder.h"

void CObserveService::TellControls() const {
    if (environment_.uiManager)
        environment_.uiManager->NotifyAllControls(ControlNotification::ObservedParametersChanged, u"");
}

void CObserveService::AddObserved(int32_t parameterId) {
    if (std::ranges::find(observed_, parameterId) != observed_.end()) return;
    observed_.push_back(parameterId);
    TellControls();
}

void CObserveService::RemoveObserved(int32_t parameterId) {
    if (std::erase(observed_, parameterId) > 0) TellControls();
}

// <ObserveUIParams>
//     <Parameter parameterID="21" name="actuator_position_var" label="Position" unit="%"/>
// </ObserveUIParams>
std::u16string CObserveService::GetObserveXML() {
    try {
        const CXmlBuilder observed(u"<ObserveUIParams/>");
        const IVirtualMemory& online = *environment_.parameters.GetMemory(MemoryKind::Online);
        // A device reply may be changing a label, or the parameter that a unit is the value of.
        const ValueScope scope(environment_.parameters);
        for (const int32_t id : observed_) {
            const CParameterBase* parameter = online.GetParameter(id);
            if (!parameter) continue;
            observed.AddElement(u"Parameter", {{u"parameterID", id},
                                               {u"name", parameter->GetName()},
                                               {u"label", GetLanguageText(parameter->GetLabel())},
                                               {u"unit", parameter->GetUnit()}});
        }
        return observed.GetXML();
    } catch (...) {
        return {};
    }
}
