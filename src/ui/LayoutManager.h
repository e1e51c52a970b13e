// Where the controls of a view stand.
#pragma once

#include <optional>
#include <span>

#include "ui/controls/FdtControl.h"

enum class LayoutManager {
    None,          // they stay where they were created, and there is nothing to scroll
    Dummy,         // they stay, too
    SingleColumn,  // one below the other; those of a group side by side
    DoubleColumn,
    DoubleColumnWithDivider,
};

// "SingleColumnLayout", "DoubleColumnLayout", "DummyLayout".
LayoutManager GetLayoutManager(std::u16string_view name, bool hasDivider);

struct Arrangement {
    Size content;
    std::optional<Rect> divider = {};  // between the columns
};
Arrangement Arrange(LayoutManager manager, std::span<IFdtControl* const> items);
