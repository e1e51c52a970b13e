// An engineer in front of one user interface, whose DTM does what a test wants.
#pragma once

#include "frame/ControlWindow.h"
#include "ui/Engineer.h"
#include "ui/MeddlingDtm.h"

inline constexpr char16_t kCall[] = u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml'/>";

class DifficultDtm : public Engineer {
  protected:
    using Engineer::Engineer;
    void SetUp() override {
        Engineer::SetUp();
        dtm = MakeObject<MeddlingDtm>(site->GetDtm());
    }
    void TearDown() override {
        EXPECT_TRUE(!control || Close());
        Engineer::TearDown();
    }
    HWND GetWindow() const override { return window; }

    bool OpenWith(std::u16string_view progId, const char16_t* call = kCall) {
        control = window.Open(u"FV-101", progId);
        return Init(call);
    }
    bool Init(const char16_t* call = kCall) {
        VARIANT_BOOL result = VARIANT_TRUE;
        EXPECT_EQ(control->Init(_bstr_t(u"difficult").GetBSTR(), _bstr_t(call).GetBSTR(),
                                static_cast<IParameterAccess*>(dtm.Get()), &result),
                  S_OK);
        Settle();
        return result == VARIANT_TRUE;
    }
    bool Close() {
        VARIANT_BOOL result = VARIANT_FALSE;
        EXPECT_EQ(control->PrepareToRelease(&result), S_OK);
        if (result == VARIANT_TRUE) {
            control = nullptr;
            window.Destroy();
        }
        return result == VARIANT_TRUE;
    }
    void Notify(ControlNotification kind, std::u16string_view text = {}) const {
        control.As<IUpdateUI>()->UpdateUI(static_cast<int32_t>(kind), _variant_t(text));
    }

    com_ptr<MeddlingDtm> dtm;
    ControlWindow window{[] {}};
    com_ptr<IDtmActiveXControl> control;
};

// No page of the actuator has a button for a method, so the torque's gets one.
class DeviceMethod : public DifficultDtm {
  protected:
    using DifficultDtm::DifficultDtm;
    void SetUp() override {
        DifficultDtm::SetUp();
        dtm->onDocument = [](std::u16string& document) {
            constexpr std::u16string_view kEnd = u"</GenericView>";
            const size_t end = document.find(kEnd);
            if (end != std::u16string::npos)
                document.insert(end, u"<FdtButtonControl tag='transmitter_loop_test' label='Loop test'/>");
        };
        ASSERT_TRUE(OpenWith(ProgIds::OnlineUI));
        ChoosePage(u"Torque");
    }
    // Of the page that is shown; the window has some of the same name.
    HWND FindButton(std::u16string_view text) {
        return Find([&](const window::Window& one) {
            return one.GetText() == text &&
                   As<window::Window>(GetParent(one.GetHandle()))->GetClass() == u"ScrollView";
        });
    }
};
