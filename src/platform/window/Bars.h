// "ToolbarWindow32" and "msctls_statusbar32".
#pragma once

#include "platform/window/Window.h"

namespace window {

struct ToolButton {
    uint32_t id = 0;  // 0: a line between two
    Icon icon = {};
    bool isCheck = false;
    bool isChecked = false;
    bool isEnabled = true;
    std::u16string text = {};  // beside the icon
};

// Asks for the text of a tip each time it shows one (TTN_GETDISPINFO).
struct TipNotification : NMHDR {
    std::u16string text;
};

class Toolbar final : public Window {
  public:
    static constexpr int32_t kHeight = 28;

    void Add(const ToolButton& button);
    void EnableButton(uint32_t id, bool enable);
    void CheckButton(uint32_t id, bool isChecked);
    const ToolButton* GetButton(uint32_t id) const;  // null: there is none
    const std::vector<ToolButton>& GetButtons() const { return buttons_; }

    // By the user.
    void Press(uint32_t id);  // a check button toggles first
    std::u16string AskForTip(uint32_t id);

    std::string DescribeState() const override;

  protected:
    int32_t GetOwnHeight() const override { return kHeight; }

  private:
    ToolButton* Find(uint32_t id);

    std::vector<ToolButton> buttons_;
};

struct StatusPane {
    int32_t width = 0;  // the last one takes what is left
    std::u16string text = {};
    Icon icon = {};
    std::u16string tip = {};
};

struct PaneNotification : NMHDR {
    int32_t pane = -1;
};

class StatusBar final : public Window {
  public:
    static constexpr int32_t kHeight = 20;
    static constexpr int32_t kGap = 2;  // between panes

    void SetPanes(const std::vector<int32_t>& widths);
    const std::vector<StatusPane>& GetPanes() const { return panes_; }
    StatusPane GetPane(size_t pane) const;  // an empty one outside
    void SetPane(size_t pane, std::u16string_view text, const Icon& icon, std::u16string_view tip);
    Rect GetPaneRect(size_t pane) const;

    void ClickPane(size_t pane);  // by the user: NM_CLICK

    void ClickAt(Point point) override;
    std::string DescribeState() const override;

  protected:
    int32_t GetOwnHeight() const override { return kHeight; }

  private:
    std::vector<StatusPane> panes_;
};

}  // namespace window
