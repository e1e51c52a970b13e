// Windows that hold others: "Splitter", "ScrollView" and "ControlHost".
#pragma once

#include "platform/com/Unknown.h"
#include "platform/window/Window.h"

struct IOleObject;

namespace window {

// Two panes, side by side, with a bar between them. What they notify goes on to the splitter's own parent.
class Splitter final : public Window {
  public:
    static constexpr int32_t kBarWidth = 4;

    void SetPane(size_t index, HWND window);  // 0 left, 1 right; it may be destroyed at any time
    HWND GetPane(size_t index) const { return panes_[index]; }
    // The bar keeps its share of the width when the splitter is resized.
    void SetPosition(int32_t x);  // until then it is in the middle
    int32_t GetPosition() const;
    void ShowOnly(std::optional<size_t> pane);  // none: both
    std::optional<size_t> GetOnlyPane() const { return only_; }
    void PlacePanes();
    bool IsDragged() const { return draggedTo_ >= 0; }
    int32_t GetDraggedPosition() const { return draggedTo_; }

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    void OnResized() override;

  private:
    Rect GetBar() const;

    HWND panes_[2] = {};
    std::optional<size_t> only_;
    double share_ = 0.5;
    int32_t draggedTo_ = -1;  // the panes move when the bar is dropped
};

// A dialog whose content may be larger than itself. The children move with the offset; the bars take their
// room from the client area. The wheel scrolls it.
class ScrollView final : public Window {
  public:
    static constexpr int32_t kBarWidth = 14;

    void SetContentSize(Size size);
    Size GetContentSize() const { return content_; }
    Point GetOffset() const { return offset_; }
    void ScrollTo(Point offset);
    void Reveal(const Rect& area);  // by the least scroll; in client coordinates

    bool HasBar(bool isVertical) const;
    Rect GetClientRect() const override;
    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    void OnResized() override;

  private:
    Size content_;
    Point offset_;
    int32_t turned_ = 0;  // of the wheel, and less than a unit: touchpads turn it very little at a time
};

// Holds a component with a window of its own; see Hosting.h.
class ControlHost final : public Window {
  public:
    HRESULT Open(const com_ptr<IOleObject>& control);
    com_ptr<IUnknown> GetControl() const;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    void OnResized() override;

  private:
    com_ptr<IOleObject> control_;
};

}  // namespace window
