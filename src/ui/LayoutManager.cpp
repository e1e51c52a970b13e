/*
 * Moves the controls of a view to their places and reports how much room they take.
 * GetLayoutManager turns the layout's name into a kind, and Arrange chooses the calculation for
 * it. The column layouts move the controls and set their label widths, while Dummy only measures
 * where they stand.
 */
#include "ui/LayoutManager.h"

#include <algorithm>
#include <array>

namespace {

constexpr int32_t kLeft = 22;
constexpr int32_t kTop = 20;
constexpr int32_t kBetweenRows = 8;
constexpr int32_t kBetweenItems = 22;
constexpr int32_t kToDivider = 66;  // from the width of the left column
constexpr int32_t kToColumn = 110;

Arrangement ArrangeInOneColumn(std::span<IFdtControl* const> items) {
    Point next = {kLeft, kTop};
    int32_t right = kLeft;
    int32_t bottom = kBetweenRows;
    // One gap above the top, so that the first row begins at 12 + 8 = 20.
    int32_t rowBottom = kTop - kBetweenRows;
    int32_t group = 0;
    for (IFdtControl* const item : items) {
        const Size size = item->GetSize();
        // Group 0 means none, so two such neighbours don't share a row. Two of group 1, each 100
        // wide, stand at x = 22 and 22 + 100 + 22 = 144.
        const bool isInRow = item->groupType != 0 && item->groupType == group;
        if (!isInRow) next = {kLeft, rowBottom + kBetweenRows};
        item->MoveTo(next);
        // A row is as high as its tallest control; a new row forgets the one before.
        rowBottom = std::max(isInRow ? rowBottom : 0, next.y + size.height);
        right = std::max(right, next.x + size.width);
        bottom = std::max(bottom, rowBottom);
        next.x += size.width + kBetweenItems;
        group = item->groupType;
    }
    for (IFdtControl* const item : items)
        item->SetLabelColumnWidth(right);
    return {{right, bottom}};
}

Arrangement ArrangeInTwoColumns(std::span<IFdtControl* const> items, bool hasDivider) {
    // The widths come first, since the right column begins beyond the widest control of the left.
    // If that is 200, the left column ends at 222, the divider stands at 266 and the right column
    // begins at 310.
    std::array<int32_t, 2> widths = {};
    for (const IFdtControl* const item : items) {
        int32_t& width = widths[item->column != 0];
        width = std::max(width, item->GetSize().width);
    }
    std::array<int32_t, 2> tops = {kTop, kTop};
    int32_t right = kLeft;
    int32_t bottom = kBetweenRows;
    for (IFdtControl* const item : items) {
        const size_t column = item->column != 0;
        const Size size = item->GetSize();
        // Both columns go on below the longer one: tops of 76 and 48 both become 76.
        if (item->isNewRow) tops = {std::max(tops[0], tops[1]), std::max(tops[0], tops[1])};
        const int32_t left = column == 0 ? kLeft : widths[0] + kToColumn;
        item->SetLabelColumnWidth(widths[column]);
        item->MoveTo({left, tops[column]});
        right = std::max(right, left + size.width);
        tops[column] += size.height + kBetweenRows;
        // This includes the gap below the last control.
        bottom = std::max(bottom, tops[column]);
    }
    Arrangement arrangement = {{right, bottom}};
    if (hasDivider)
        arrangement.divider = {widths[0] + kToDivider, kTop, 1, std::max(tops[0], tops[1]) - kTop};
    return arrangement;
}

}  // namespace

LayoutManager GetLayoutManager(std::u16string_view name, bool hasDivider) {
    if (name == u"SingleColumnLayout") return LayoutManager::SingleColumn;
    if (name == u"DummyLayout") return LayoutManager::Dummy;
    // An unknown name gives None, and the divider matters for two columns only.
    if (name != u"DoubleColumnLayout") return LayoutManager::None;
    return hasDivider ? LayoutManager::DoubleColumnWithDivider : LayoutManager::DoubleColumn;
}

Arrangement Arrange(LayoutManager manager, std::span<IFdtControl* const> items) {
    if (manager == LayoutManager::SingleColumn) return ArrangeInOneColumn(items);
    if (manager == LayoutManager::DoubleColumn) return ArrangeInTwoColumns(items, false);
    if (manager == LayoutManager::DoubleColumnWithDivider) return ArrangeInTwoColumns(items, true);
    Size content;
    if (manager == LayoutManager::Dummy)
        for (const IFdtControl* const item : items)
            content = {std::max(content.width, item->GetPosition().x + item->GetSize().width),
                       std::max(content.height, item->GetPosition().y + item->GetSize().height)};
    return {content};
}
