/*
 * Hosts a registered control in a window and checks its size, its lifetime and failures to create
 * it. The fixture registers the Hosted class and its ProgID; CreateControlHost goes by that name
 * and hands back the host window. The tests watch the object through two statics, a count of
 * living objects and a handler called with its messages.
 */
#include "platform/com/Classes.h"
#include "platform/window/Hosting.h"

namespace {

constexpr std::u16string_view kProgId = u"Test.Hosted";
// A hosted control takes the size of its host, 200 by 100 in the first test, whatever size stands
// here.
constexpr DialogTemplate kDialog = {{100, 50}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT};

class Hosted final : public DialogControl {
  public:
    static constexpr GUID classId = "{5E0B1C52-7C7A-4F0E-9C1A-3D5B1B0A9E01}"_guid;
    static inline int32_t alive = 0;
    static inline std::function<void(HWND window, uint32_t message)> on;

    Hosted() : DialogControl(classId, kDialog) { ++alive; }
    ~Hosted() override { --alive; }

  protected:
    bool HandleMessage(uint32_t message, WPARAM, LPARAM, LRESULT&) override {
        if (on) on(*this, message);
        return false;
    }
};

class HostedControl : public testing::Test {
  protected:
    HostedControl() {
        RegisterClass(Hosted::classId, [](const GUID& iid, void** object) {
            return MakeObject<Hosted>()->QueryInterface(iid, object);
        });
        SetClassesRootValue(std::u16string(kProgId) + u"\\CLSID", StringFromGUID(Hosted::classId));
        top.Create({u"", HWND::None, {0, 0, 400, 300}, WS_VISIBLE});
    }
    ~HostedControl() override {
        // on is static and would outlive the test, whose members its captures refer to.
        Hosted::on = nullptr;
        DeleteClassesRootKey(kProgId);
    }

    CWindowImpl top;
    HWND host = HWND::None;
};

TEST_F(HostedControl, FollowsItsHostAndEndsWithIt) {
    ASSERT_EQ(CreateControlHost(top, {10, 10, 200, 100}, WS_VISIBLE, kProgId, &host), S_OK);
    const HWND window = GetDlgItem(host, 0);
    EXPECT_EQ(GetPlace(window), (Rect{0, 0, 200, 100}));
    MoveWindow(host, {0, 0, 300, 200});
    EXPECT_EQ(GetPlace(window), (Rect{0, 0, 300, 200}));
    EXPECT_TRUE(GetHostedControl(host).As<IPersistStreamInit>());

    // Even from inside the control.
    Hosted::on = [&](HWND, uint32_t message) {
        if (message == WM_SIZE) DestroyWindow(host);
    };
    MoveWindow(host, {0, 0, 100, 200});
    EXPECT_FALSE(IsWindow(host) || IsWindow(window));
    // Counted once MoveWindow has returned, so the object may last until the call that destroyed
    // its window is over.
    EXPECT_EQ(Hosted::alive, 0);
}

TEST_F(HostedControl, LeavesNoWindowWhenItCannotBeMade) {
    EXPECT_TRUE(FAILED(CreateControlHost(top, {}, WS_VISIBLE, u"Test.Unknown", &host)));
    Hosted::on = [](HWND window, uint32_t message) {
        // The control ends its own window while it is being made, so the creation has to fail and
        // take the host down as well.
        if (message == WM_INITDIALOG) DestroyWindow(window);
    };
    EXPECT_TRUE(FAILED(CreateControlHost(top, {}, WS_VISIBLE, kProgId, &host)));
    EXPECT_EQ(host, HWND::None);
    EXPECT_TRUE(GetChildren(top).empty());
    EXPECT_EQ(Hosted::alive, 0);
}

}  // namespace
