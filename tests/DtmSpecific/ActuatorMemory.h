// A parameter memory with everything the actuator has, as the device model sets it up.
#pragma once

#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DtmSpecific/ParameterInitializer.h"
#include "foundation/LanguageSupport.h"
#include "support/ParameterMemory.h"

struct ActuatorMemory : ParameterMemory {
    ActuatorMemory() {
        // Has to be there before Initialize runs, which sets up the parameters.
        GetLanguageSupport()->AddText(u"user_password_var_Default", u"000");
        CHARTParameterInitializer(memory, &services, nullptr).Initialize();
        memory.SetMenuBuilderOnUpdaters(nullptr);
    }

    template <class Parameter = CPrimitiveParameter>
    Parameter& At(int32_t id) const {
        // Casting to a reference throws std::bad_cast when the parameter has another type, so a
        // wrong id ends the test at once.
        return dynamic_cast<Parameter&>(*memory.GetPrimitiveParameter(id));
    }
    uint32_t Get(int32_t id) const { return At(id).GetValueWrapper()->GetUInt(); }
    // Takes text as a user would type it; a refusal fails the test but does not stop it.
    void Enter(int32_t id, std::u16string_view text) const {
        std::u16string error;
        EXPECT_TRUE(At(id).SetFromEngineeringValue(text, error));
    }
    // Sends a single byte, so it suits one-byte parameters only.
    void Receive(int32_t id, uint8_t value) { memory.SetValueBytes(id, {&value, 1}); }
};
