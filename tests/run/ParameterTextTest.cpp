#include "run/ParameterText.h"

#include "foundation/LanguageSupport.h"
#include "platform/text/Text.h"
#include "run/ActuatorSession.h"

namespace {

class ParameterTexts : public ActuatorSession {
  protected:
    std::string Read(int32_t id) {
        const ParameterText text(*DataSet().GetPrimitiveParameter(id));
        return text::ToUtf8(text.label + u": " + text.GetValueAndUnit());
    }
};

TEST_F(ParameterTexts, SayInWordsWhatTheActuatorHas) {
    ASSERT_TRUE(session->Upload());
    int labelled = 0;
    for (const int32_t id : DataSet().GetParameterIds()) {
        const auto* parameter = dynamic_cast<const CPrimitiveParameter*>(DataSet().GetParameter(id));
        if (!parameter || parameter->GetLabel().empty()) continue;
        ++labelled;
        const ParameterText text(*parameter);
        const std::string line = Read(id);
        EXPECT_EQ(line.find("##"), line.npos) << line;  // a text is missing
        EXPECT_FALSE(text.value.empty()) << line;
        EXPECT_NE(text.value, GetLanguageText(u"UNKNOWN_VALUE")) << line;
    }
    EXPECT_GT(labelled, 150);
}

TEST_F(ParameterTexts, HaveAFormForEachKindOfValue) {
    ASSERT_TRUE(session->Upload());
    const auto set = [&](int32_t id, uint32_t value) {
        DataSet().GetPrimitiveParameter(id)->GetValueWrapper()->SetUInt(value);
    };
    set(16, 0x82);
    set(43, 1);
    set(223, 2);
    EXPECT_EQ(Read(16), "Relays: Relay 2, Relay 8");
    EXPECT_EQ(Read(40), "Local password: ***");
    EXPECT_EQ(Read(43), "Full breakout torque: Allowed: on");
    EXPECT_EQ(Read(73), "Valve fully closed: Yes");
    EXPECT_EQ(Read(123), "Measured stroke: 90 °");  // the unit is a parameter of its own
    EXPECT_EQ(Read(223), "Primary variable: Present torque");
}

}  // namespace
