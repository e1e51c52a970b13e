// The state of one window, as the program sets it and a screen shows it. The state is the truth: a screen
// only makes itself look like it.
//
// What the user does changes the state first, and is told then. A handler may do anything, so after every
// notification the window may be gone (GetHandle() is None then); its object lives as long as somebody holds
// it.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/threads/Clock.h"
#include "platform/window/Constants.h"
#include "platform/window/Drawing.h"

class CWindowImpl;
struct NewWindow;

namespace window {

class Desktop;

// A message passes the maps of its window, the newest first, and then comes to the class. A map that is taken
// out meanwhile is skipped, and the others still get it.
struct MapLink {
    CWindowImpl* map = nullptr;  // null: taken out
    std::shared_ptr<MapLink> next;
};

class Window : public std::enable_shared_from_this<Window> {
  public:
    Window() = default;
    virtual ~Window() = default;
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    HWND GetHandle() const { return handle_; }
    Window* GetParent() const { return parent_; }
    const std::vector<Window*>& GetChildren() const {
        return children_;
    }  // in the order of drawing and of Tab
    const std::u16string& GetClass() const { return class_; }
    uint32_t GetId() const { return id_; }
    const Rect& GetPlace() const { return place_; }  // in the parent's client coordinates, or on the desktop
    Rect GetScreenRect() const;
    virtual Rect GetClientRect() const { return {0, 0, place_.width, place_.height}; }
    uint32_t GetStyle() const { return style_; }
    bool HasStyle(uint32_t bits) const { return (style_ & bits) == bits; }
    uint32_t GetExStyle() const { return exStyle_; }
    bool HasExStyle(uint32_t bits) const { return (exStyle_ & bits) == bits; }
    const std::u16string& GetText() const { return text_; }
    const Font& GetFont() const { return font_; }
    uint32_t GetHelpId() const { return helpId_; }
    const std::u16string& GetTip() const { return tip_; }   // what a tooltip says while the mouse is here
    const Drawing& GetDrawing() const { return drawing_; }  // instead of the class's own look; empty: that
    const ControlColors& GetColors() const { return colors_; }  // where they differ from the screen's
    bool IsVisible() const;                                     // with all its parents
    bool IsUsable() const;                                      // also enabled, with all its parents
    bool IsEnding() const { return isEnding_ || (parent_ && parent_->IsEnding()); }
    bool IsPaintLocked() const { return paintLocks_ > 0; }
    bool Contains(const Window& other) const;  // at any depth, itself included

    void MoveTo(const Rect& place);
    void Show(bool show);
    void Enable(bool enable);
    virtual void SetStyle(uint32_t style);
    void SetExStyle(uint32_t exStyle);
    virtual void SetText(std::u16string_view text);
    void SetFont(const Font& font);
    void SetHelpId(uint32_t id) { helpId_ = id; }
    void SetTip(std::u16string_view text);
    void LockPainting(bool lock);
    void Invalidate();

    // Through the maps and the class.
    LRESULT Send(uint32_t message, WPARAM wParam = 0, LPARAM lParam = 0);
    void Paint();

    virtual bool TakesFocusByClick() const { return false; }
    virtual bool IsTransparent() const { return false; }  // the parent gets the mouse
    // What a click does that no map has swallowed and that hits the class's own parts; for screens without
    // widgets.
    virtual void ClickAt(Point) {}
    virtual std::string DescribeState() const { return {}; }

  protected:
    // The class's own procedure.
    virtual LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam);
    virtual uint32_t GetColorMessage() const { return 0; }  // that asks the parent for the colours; 0: none
    virtual int32_t GetOwnHeight() const { return 0; }      // when it is created without one
    virtual Rect AdjustPlace(const Rect& wanted) { return wanted; }
    virtual void OnResized() {}
    // Gives keys and characters to the widget, which deals with them; false: the message is neither.
    bool PassTyping(uint32_t message, WPARAM wParam);

    bool Notify(uint32_t code);  // WM_COMMAND to the parent; false: the window is gone since
    LRESULT NotifyWith(NMHDR& notification, int32_t code);  // WM_NOTIFY
    void Touch();                                           // the screen has to show something else now
    Desktop* GetDesktop() const { return desktop_; }

  private:
    friend class Desktop;
    friend class ::CWindowImpl;
    void DetachMaps();

    Desktop* desktop_ = nullptr;
    HWND handle_ = HWND::None;
    Window* parent_ = nullptr;
    std::vector<Window*> children_;
    std::shared_ptr<MapLink> maps_;
    std::u16string class_;
    uint32_t id_ = 0;
    Rect place_;
    uint32_t style_ = 0;
    uint32_t exStyle_ = 0;
    std::u16string text_;
    Font font_;
    uint32_t helpId_ = 0;
    std::u16string tip_;
    Drawing drawing_;
    ControlColors colors_;
    int32_t paintLocks_ = 0;
    char16_t highSurrogate_ = 0;  // typed, and waits for its other half; 0: none does
    bool isEnding_ = false;
    // What is due, and whether it waits in the desktop's list: what can't be seen doesn't.
    bool isTouched_ = false;
    bool isTouchedListed_ = false;
    bool isInvalid_ = false;
    bool isInvalidListed_ = false;
};

// ---- classes without much behaviour

class Static final : public Window {
  public:
    void SetImage(const Image& image);  // takes the image's size
    const Image& GetImage() const { return image_; }

    bool IsTransparent() const override { return !HasStyle(SS_NOTIFY); }
    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    uint32_t GetColorMessage() const override { return WM_CTLCOLORSTATIC; }

  private:
    Image image_;
};

class Button final : public Window {
  public:
    bool IsChecked() const { return isChecked_; }
    void SetCheck(bool isChecked);
    void SetImage(const Image& image);  // beside the text
    const Image& GetImage() const { return image_; }
    bool IsRadio() const { return (GetStyle() & BS_TYPEMASK) == BS_AUTORADIOBUTTON; }
    bool IsCheckBox() const { return (GetStyle() & BS_TYPEMASK) == BS_AUTOCHECKBOX; }

    void Click();  // by the user

    bool TakesFocusByClick() const override { return true; }
    void ClickAt(Point) override { Click(); }
    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    uint32_t GetColorMessage() const override {
        return IsRadio() || IsCheckBox() ? WM_CTLCOLORSTATIC : WM_CTLCOLORBTN;
    }

  private:
    std::vector<Button*> GetGroup() const;
    void MoveInGroup(int32_t step);

    bool isChecked_ = false;
    Image image_;
};

class ProgressBar final : public Window {
  public:
    void SetRange(int32_t minimum, int32_t maximum);
    void SetPosition(int32_t position);
    int32_t GetMinimum() const { return minimum_; }
    int32_t GetMaximum() const { return maximum_; }
    int32_t GetPosition() const { return position_; }

    std::string DescribeState() const override { return std::to_string(position_); }

  private:
    int32_t minimum_ = 0;
    int32_t maximum_ = 100;
    int32_t position_ = 0;
};

class DatePicker final : public Window {
  public:
    DatePicker();
    const SYSTEMTIME& GetDate() const { return date_; }
    void SetDate(const SYSTEMTIME& date);

    void Change(const SYSTEMTIME& date);  // by the user, with keys or in the calendar
    void CloseCalendar();                 // by the user; says nothing about a choice

    bool TakesFocusByClick() const override { return true; }
    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    uint32_t GetColorMessage() const override { return WM_CTLCOLOREDIT; }

  private:
    SYSTEMTIME date_;
};

class TabControl final : public Window {
  public:
    static constexpr int32_t kRowHeight = 24;  // of the tabs, above the pages

    int32_t Add(std::u16string_view label);  // gives its index
    const std::vector<std::u16string>& GetLabels() const { return labels_; }
    void SetLabels(const std::vector<std::u16string>& labels);  // of all tabs there shall be
    int32_t GetCurSel() const { return selected_; }             // -1: there is no tab
    void SetCurSel(int32_t index);

    void Pick(int32_t index);  // by the user

    std::string DescribeState() const override;

  protected:
    LRESULT HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;

  private:
    std::vector<std::u16string> labels_;
    int32_t selected_ = -1;
};

}  // namespace window
