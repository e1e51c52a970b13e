/*
 * Paints the device picture at the left and the logo at the right of a header, with three lines of
 * text between them. The texts are child windows, while the pictures are drawn on WM_PAINT. A new
 * picture or a new window size therefore runs through Place, which fits the lines into the
 * remaining width and asks for a repaint. The logo's side of the header can also act as a link.
 */
#include "ui/areas/IdentificationArea.h"

#include <algorithm>

#include "ui/UIController.h"

namespace {

constexpr DialogTemplate kHeader = {{351, 43}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT};
constexpr COLORREF kGround = RGB(255, 255, 255);
constexpr int32_t kMargin = 3;

// No higher than the header.
std::optional<Picture> LoadFitting(std::u16string_view path, int32_t highest) {
    const std::optional<Picture> picture = Picture::Load(path);
    // Without a picture the height counts as 0, so the empty optional is returned below as long as
    // highest isn't negative.
    const Size size = picture ? picture->GetSize() : Size();
    if (size.height <= highest) return picture;
    // Multiplies before dividing to keep the proportions in whole numbers: 200 x 80 with a limit
    // of 40 becomes 100 x 40.
    return picture->Scaled({size.width * highest / size.height, highest});
}

// A missing picture takes no width, so the sums in Place need no special case.
int32_t WidthOf(const std::optional<Picture>& picture) {
    return picture ? picture->GetSize().width : 0;
}

}  // namespace

void CIdentificationArea::Create(HWND parent) {
    CreateDialog(kHeader, parent);
    for (CWindowImpl& line : lines_)
        line.Create({u"STATIC", *this, ToUnits({0, 0, 297, 8}),
                     WS_CHILD | WS_VISIBLE | SS_NOPREFIX | SS_ENDELLIPSIS});
    Place();
}

void CIdentificationArea::SetLine(size_t line, std::u16string_view text) {
    SetWindowText(lines_[line], text);
}

void CIdentificationArea::SetDevicePicture(std::u16string_view path) {
    // Fitted once, to the height the header has now; a later change of size moves things but
    // doesn't scale again. The window must exist already.
    device_ = LoadFitting(path, GetClientRect(*this).height - 2 * kMargin);
    Place();
}

void CIdentificationArea::SetLogo(std::u16string_view path, std::u16string_view link) {
    logo_ = LoadFitting(path, GetClientRect(*this).height - 2 * kMargin);
    link_ = link;
    Place();
}

void CIdentificationArea::Place() {
    const Rect client = GetClientRect(*this);
    const int32_t left = WidthOf(device_) + 20;
    // In a client area 600 wide with a device picture of 50 and a logo of 100, the lines start at
    // 70 and are 410 wide. They end at 480, before the logo at 497. A very narrow window gives
    // width 0 instead of a negative one.
    const int32_t width = std::max(client.width - WidthOf(logo_) - WidthOf(device_) - 40, 0);
    int32_t top = 10;
    for (const CWindowImpl& line : lines_) {
        const int32_t height = GetPlace(line).height;
        MoveWindow(line, {left, top, width, height});
        top += height + 4;
    }
    // Moving the lines doesn't redraw the pictures, which belong to this window itself.
    InvalidateRect(*this);
}

void CIdentificationArea::Paint(Painter& painter) const {
    const Rect client = GetClientRect(*this);
    painter.Fill(client, kGround);
    if (device_)
        painter.Stretch(*device_, {kMargin, kMargin, WidthOf(device_), device_->GetSize().height},
                        device_->GetPixel({}));
    if (logo_)
        painter.Stretch(
            *logo_,
            {client.width - WidthOf(logo_) - kMargin, kMargin, WidthOf(logo_), logo_->GetSize().height},
            logo_->GetPixel({}));
}

bool CIdentificationArea::IsOverLink() const {
    const Rect client = GetClientRect(*this);
    // Only the horizontal position counts, so the strip above and below the logo belongs to the
    // link too.
    return !link_.empty() &&
           ScreenToClient(*this, GetCursorPos()).x >= client.width - WidthOf(logo_) - kMargin;
}

bool CIdentificationArea::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT& result) {
    switch (message) {
        case WM_SIZE:
            Place();
            return false;
        case WM_PAINT:
            Paint(Painter::From(wParam));
            return true;
        case WM_CTLCOLORSTATIC:
            // Gives the text lines the same ground as the header, or they would stand out as
            // boxes.
            ControlColors::From(wParam).background = kGround;
            result = 1;
            return true;
        case WM_SETCURSOR:
            if (IsOverLink()) SetCursor(Cursor::Hand);
            return true;
        case WM_LBUTTONUP:
            // The link opens only while the controller has private dialogs enabled.
            if (IsOverLink() && controller_.IsPrivateDialogEnabled()) OpenLink(link_);
            return true;
        default:
            return false;
    }
}
