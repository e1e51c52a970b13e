#include "ui/controls/CustomDialogControl.h"

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "ui/ApplicationView.h"
#include "ui/UIController.h"

CFdtCustomDialogControl::CFdtCustomDialogControl(const LayoutElement& element, CGenericApplicationView& view)
    : view_(view), id_(CConversions::to_uint(element.tag, 10)) {
    if (!view.GetController().GetWindowObject(id_))
        throw CBaseException(u"CFdtCustomDialogControl::Create", ErrorCode::ItemNotFound, element.tag);
    isNewRow = element.isNewRow;
    column = element.column;
    ShowDialog();
}

// Outside code may do anything, even remove the dialog.
template <class Call>
void CFdtCustomDialogControl::Ask(Call call) const {
    if (const auto dialog = view_.GetController().GetWindowObject(id_))
        LogErrors({}, u"CFdtCustomDialogControl::Ask", [&] { call(*dialog); });
}

HWND CFdtCustomDialogControl::GetDialog() const {
    HWND window = HWND::None;
    Ask([&](const IWindowObject& dialog) { window = dialog.GetWindow(); });
    return window;
}

void CFdtCustomDialogControl::MoveTo(Point position) {
    position_ = position;
    const Point scrolled = view_.GetScrollPosition();
    const Size size = GetSize();
    MoveWindow(GetDialog(), {position.x - scrolled.x, position.y - scrolled.y, size.width, size.height});
}

void CFdtCustomDialogControl::ShowDialog() {
    Ask([&](IWindowObject& dialog) {
        dialog.AttachToView(view_);
        MoveTo(position_);
        dialog.Show();
        ShowWindow(dialog.GetWindow(), true);
    });
}

void CFdtCustomDialogControl::HideDialog() {
    Ask([](IWindowObject& dialog) { dialog.Hide(); });
}

// Another view may have it by now.
void CFdtCustomDialogControl::ReleaseDialog() {
    if (!IsChild(view_, GetDialog())) return;
    HideDialog();
    Ask([&](IWindowObject& dialog) { dialog.SetParentWindow(view_.GetController().GetHostWindow()); });
}
