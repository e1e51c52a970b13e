// A DTM that is set up and connected to its actuator, with the user interfaces that somebody works with. It
// is released with the test, and has to let go of everything.
#pragma once

#include "core/Bench.h"
#include "platform/text/Text.h"
#include "platform/xml/Dom.h"

namespace Setting {
inline constexpr int32_t PollingAddress = 1;
inline constexpr int32_t Tag = 2;
inline constexpr int32_t HartControlMode = 12;  // follows from others, as Stopped does
inline constexpr int32_t Relays = 16;
inline constexpr int32_t Password = 40;
inline constexpr int32_t ValveTag = 41;
inline constexpr int32_t BreakoutTorque = 42;
inline constexpr int32_t PartialStroke = 44;
inline constexpr int32_t Opening = 67;
inline constexpr int32_t StrokeUnit = 118;
inline constexpr int32_t Descriptor = 206;
inline constexpr int32_t Date = 207;
inline constexpr int32_t Stopped = 1100;
}  // namespace Setting

class WorkingDtm : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_TRUE(site->StartNew());
        ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    }
    void TearDown() override {
        EXPECT_TRUE(site->CloseControls());
        EXPECT_TRUE(site->ReleaseCommunication());
        EXPECT_TRUE(site->ReleaseDtm());
        EXPECT_EQ(site->locks, 0);
    }

    ScriptedControl& Open(int32_t functionId) {
        return *ScriptedControl::From(site->OpenControl(functionId));  // the site keeps it
    }
    // As the user interface shows it.
    static std::string Value(ScriptedControl& control, int32_t parameterId) {
        const auto description = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
        description->loadXML(control.Describe(parameterId));
        const IXMLDOMNodePtr value = description->selectSingleNode(u"ControlData/@value");
        return value ? text::ToUtf8(value->text()) : "no value";
    }
    static bool WaitFor(const ScriptedControl& control, ControlNotification kind,
                        std::u16string_view payload = {}) {
        return DtmSite::WaitUntil([&] { return control.Has(kind, payload); }, 10'000);
    }

    const Bench bench;
    const com_ptr<DtmSite> site = bench.MakeSite();
};
