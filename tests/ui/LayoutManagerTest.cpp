/*
 * Checks where the layout managers put controls. Each row of a table names a manager and lists
 * items; Arrange moves a Block for each item, and the positions, followed by the size of the
 * content, are compared as one string.
 */
#include "ui/LayoutManager.h"

namespace {

struct Item {
    Size size;
    int32_t groupType = 0;
    int32_t column = 0;
    bool isNewRow = false;
};

// Has a size and the layout properties of its item, and keeps the position it is moved to. The
// other methods return fixed values.
class Block final : public IFdtControl {
  public:
    explicit Block(const Item& item) : size_(item.size) {
        groupType = item.groupType;
        column = item.column;
        isNewRow = item.isNewRow;
    }

    uint32_t GetControlId() const override { return 0; }
    const std::u16string& GetTag() const override { return tag_; }
    bool GetShowInstanceDatasetIcon() const override { return false; }
    void SetControlData(const IXMLDOMNodePtr&) override {}
    void UpdateEnabledState() override {}
    ControlState GetState() const override { return ControlState::Normal; }
    bool IsInvalid() override { return false; }
    bool IsModified() const override { return false; }
    HWND GetInputWindow() const override { return HWND::None; }
    Size GetSize() const override { return size_; }
    Point GetPosition() const override { return position_; }
    void MoveTo(Point position) override { position_ = position; }

  private:
    const Size size_;
    const std::u16string tag_;
    Point position_;
};

std::string Describe(Point point) {
    return std::to_string(point.x) + "," + std::to_string(point.y);
}

TEST(LayoutManager, PlacesControlsInRowsAndColumns) {
    // In a single column, heights 20, 30 and 10 with gaps of 8 give y = 20, 48 and 86, and 96 in
    // all. Neighbours of the same group share a row: 22 + 50 + 22 puts the second at x = 94. A new
    // row in the second column starts below both columns, at 76 instead of 58.
    const struct {
        std::u16string_view manager;
        std::vector<Item> items;
        std::string places;  // and the size of it all
    } cases[] = {
        {u"SingleColumnLayout", {}, "22,8"},
        {u"SingleColumnLayout", {{{50, 20}}, {{90, 30}}, {{10, 10}}}, "22,20 22,48 22,86 112,96"},
        {u"SingleColumnLayout",
         {{{50, 20}, 5}, {{30, 40}, 5}, {{10, 10}, 7}, {{10, 10}}, {{10, 10}, 7}},
         "22,20 94,20 22,68 22,86 22,104 124,114"},
        {u"DoubleColumnLayout", {{{300, 20}}, {{50, 20}}}, "22,20 22,48 322,76"},
        {u"DoubleColumnLayout",
         {{{50, 20}}, {{60, 20}}, {{70, 30}, 0, 1}, {{80, 30}, 0, 1, true}},
         "22,20 22,48 170,20 170,76 250,114"},
        {u"DummyLayout", {{{50, 20}}, {{40, 30}}}, "0,0 0,0 50,30"},
        {u"dummylayout", {{{50, 20}}}, "0,0 0,0"},
    };
    for (const auto& c : cases) {
        // Owns the blocks, whose addresses in items stay valid while this vector grows.
        std::vector<std::unique_ptr<Block>> blocks;
        std::vector<IFdtControl*> items;
        for (const Item& item : c.items)
            items.push_back(blocks.emplace_back(std::make_unique<Block>(item)).get());
        const Size content = Arrange(GetLayoutManager(c.manager, false), items).content;
        std::string places;
        for (const IFdtControl* const item : items)
            places += Describe(item->GetPosition()) + " ";
        EXPECT_EQ(places + Describe({content.width, content.height}), c.places);
    }
}

}  // namespace
