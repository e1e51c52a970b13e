#include "platform/com/Apartment.h"
#include "platform/window/User.h"
#include "ui/ControlPage.h"

namespace {

using testing::ElementsAre;

class Controls : public testing::Test {
  protected:
    void SetUp() override {
        CoInitialize();
        page.emplace();
        page->Tell(ControlPage::kValues);
        user.Run();
    }
    void TearDown() override {
        page.reset();
        CoUninitialize();
    }

    // By what stands before it: a label, an icon and the value; or a lamp and its label.
    HWND FindBeside(std::u16string_view text, ptrdiff_t distance) {
        const HWND label = FindText(*page, text);
        const std::vector<HWND> siblings = GetChildren(GetParent(label));
        return siblings[std::ranges::find(siblings, label) - siblings.begin() + distance];
    }
    static HWND FindText(HWND window, std::u16string_view text) {
        for (const HWND child : GetChildren(window)) {
            if (GetWindowText(child) == text) return child;
            if (const HWND below = FindText(child, text); below != HWND::None) return below;
        }
        return HWND::None;
    }
    // What a gauge has drawn last.
    template <class Drawn>
    static Drawn See(HWND host) {
        const Drawing& drawing = As<window::Window>(GetDlgItem(host, 0))->GetDrawing();
        return drawing.empty() ? Drawn() : std::get<Drawn>(drawing.back());
    }
    COLORREF SeeLamp(std::u16string_view label) { return See<DrawnArea>(FindBeside(label, -1)).color; }

    User user;
    std::optional<ControlPage> page;
};

TEST_F(Controls, ShowBitsAsLampsAndNumbersInADisplay) {
    EXPECT_EQ(SeeLamp(u"Warm"), RGB(63, 63, 0));
    EXPECT_EQ(SeeLamp(u"Much too hot"), RGB(255, 0, 0));
    EXPECT_EQ(SeeLamp(u"Wet"), RGB(0, 63, 0));
    EXPECT_EQ(SeeLamp(u"Just this"), RGB(0, 255, 0));
    EXPECT_EQ(FindText(*page, u"Not this"), HWND::None);
    const HWND display = GetChildren(FindBeside(u"Display", 2)).at(0);
    EXPECT_EQ(See<DrawnText>(display).text, u"3.14");

    page->Tell(R"(<ControlData tag='lamps' value='1'/>
                  <ControlData tag='headed' value='0'><BitEnumerator label='Dry' value='0'/></ControlData>
                  <ControlData tag='bit' value='2'/>
                  <ControlData tag='display' value='-7'/>)");
    user.Run();
    EXPECT_EQ(SeeLamp(u"Warm"), RGB(255, 255, 0));
    EXPECT_EQ(SeeLamp(u"Much too hot"), RGB(63, 0, 0));
    EXPECT_EQ(SeeLamp(u"Dry"), RGB(0, 255, 0)) << "no bit is set";
    EXPECT_EQ(FindText(*page, u"Wet"), HWND::None);
    EXPECT_EQ(SeeLamp(u"Just this"), RGB(0, 63, 0));
    EXPECT_EQ(See<DrawnText>(display).text, u"-7.00");
}

}  // namespace
