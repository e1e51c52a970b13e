/*
 * Checks the words in which a parameter's label, value and unit reach a person. Each test uploads
 * the actuator's values first, then has the UI service describe parameters of the offline memory
 * as XML and joins the parts to a line such as "Measured stroke: 90 °".
 */
#include "run/ParameterText.h"

#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "platform/text/Text.h"
#include "run/ActuatorSession.h"

namespace {

class ParameterTexts : public ActuatorSession {
  protected:
    ParameterText Read(int32_t id) {
        IUIService& service = *session->GetModel().GetUIService();
        return ParameterText(
            LoadXml(service.GetParameterDescription(MemoryKind::Offline, id))->documentElement());
    }
    std::string ReadLine(int32_t id) {
        const ParameterText text = Read(id);
        return text::ToUtf8(text.label + u": " + text.GetValueAndUnit());
    }
};

TEST_F(ParameterTexts, SayInWordsWhatTheActuatorHas) {
    ASSERT_TRUE(session->Upload());
    int labelled = 0;
    for (const int32_t id : DataSet().GetParameterIds()) {
        const auto* parameter = dynamic_cast<const CPrimitiveParameter*>(DataSet().GetParameter(id));
        // The cast gives null for a parameter that isn't primitive. The count below keeps the test
        // from passing when too many are skipped.
        if (!parameter || parameter->GetLabel().empty()) continue;
        ++labelled;
        const std::string line = ReadLine(id);
        EXPECT_EQ(line.find("##"), line.npos) << line;  // a text is missing
        EXPECT_FALSE(Read(id).value.empty()) << line;
        EXPECT_NE(Read(id).value, GetLanguageText(u"UNKNOWN_VALUE")) << line;
    }
    EXPECT_GT(labelled, 150);
}

TEST_F(ParameterTexts, HaveAFormForEachKindOfValue) {
    ASSERT_TRUE(session->Upload());
    // Used after the upload, so that the actuator's own values don't replace these.
    const auto set = [&](int32_t id, uint32_t value) {
        DataSet().GetPrimitiveParameter(id)->GetValueWrapper()->SetUInt(value);
    };
    set(43, 1);
    set(223, 2);
    EXPECT_EQ(ReadLine(43), "Full breakout torque: No limit: on");
    EXPECT_EQ(ReadLine(73), "Valve fully closed: Yes");
    EXPECT_EQ(ReadLine(123), "Measured stroke: 90 °");  // the unit is a parameter of its own
    EXPECT_EQ(ReadLine(223), "Primary variable: Present torque");
}

}  // namespace
