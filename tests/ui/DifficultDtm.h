// An engineer in front of one user interface, whose DTM does what a test wants.
#pragma once

#include "frame/ControlWindow.h"
#include "ui/Engineer.h"
#include "ui/MeddlingDtm.h"

inline constexpr char16_t kCall[] = u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml'/>";

// SetUp puts a MeddlingDtm in front of the site's own DTM. A test sets what it lacks, refuses or
// changes, opens a user interface with OpenWith, and sends notifications with Notify.
class DifficultDtm : public Engineer {
  protected:
    using Engineer::Engineer;
    void SetUp() override {
        Engineer::SetUp();
        dtm = MakeObject<MeddlingDtm>(site->GetDtm());
    }
    void TearDown() override {
        dtm->onCall = nullptr;  // what it uses has gone with the test's body
        // Must come before Close, or an entry that a test has left could make the control refuse
        // to go.
        DiscardWhenAsked();
        EXPECT_TRUE(!control || Close());
        Engineer::TearDown();
    }
    HWND GetWindow() const override { return window; }

    bool OpenWith(std::u16string_view progId, const char16_t* call = kCall) {
        control = window.Open(u"FV-101", progId);
        return Init(call);
    }
    bool Init(const char16_t* call = kCall) {
        // Starts as true, so a failed Init is noticed only if the control itself says so.
        VARIANT_BOOL result = VARIANT_TRUE;
        EXPECT_EQ(control->Init(_bstr_t(u"difficult").GetBSTR(), _bstr_t(call).GetBSTR(),
                                static_cast<IParameterAccess*>(dtm.Get()), &result),
                  S_OK);
        Settle();
        return result == VARIANT_TRUE;
    }
    // A refusal leaves control and window as they are, so a test can go on with them and try
    // again.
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

class DeviceMethod : public DifficultDtm {
  protected:
    using DifficultDtm::DifficultDtm;
    void SetUp() override {
        DifficultDtm::SetUp();
        ASSERT_TRUE(OpenWith(ProgIds::OnlineUI));
        ChoosePage(u"Procedures");
    }
};
