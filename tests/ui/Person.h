// Somebody in front of a window, who finds things there by their texts.
#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "platform/window/Edit.h"
#include "platform/window/Lists.h"
#include "support/User.h"

class Person : public testing::Test {
  protected:
    explicit Person(std::unique_ptr<User> acting = std::make_unique<User>()) : acting_(std::move(acting)) {}

    virtual HWND GetWindow() const = 0;
    // Until everything has been dealt with.
    virtual void Settle() { user.Run(); }

    // What is hidden doesn't count.
    HWND FindText(std::u16string_view text) const {
        return Find([&](const window::Window& one) { return one.GetText() == text; });
    }
    HWND Find(const std::function<bool(const window::Window&)>& isIt) const {
        return Find(GetWindow(), isIt);
    }
    static HWND Find(HWND window, const std::function<bool(const window::Window&)>& isIt) {
        for (const HWND child : GetChildren(window)) {
            if (!IsWindowVisible(child)) continue;
            if (isIt(*As<window::Window>(child))) return child;
            if (const HWND below = Find(child, isIt); below != HWND::None) return below;
        }
        return HWND::None;
    }
    // The window that comes so many places after a text.
    HWND FindBehind(std::u16string_view text, ptrdiff_t distance) const {
        const HWND found = FindText(text);
        if (found == HWND::None) return found;
        const std::vector<HWND> siblings = GetChildren(GetParent(found));
        const auto place = std::ranges::find(siblings, found);
        return siblings.end() - place > distance ? place[distance] : HWND::None;
    }

    // A value, by the label in front of it, and what the mark beside it says. One that isn't known is hidden.
    HWND FindValue(std::u16string_view label) const { return FindBehind(label, 2); }
    std::u16string Read(std::u16string_view label) const {
        const HWND value = FindValue(label);
        return IsWindowVisible(value) ? GetWindowText(value) : u"";
    }
    std::u16string ReadMark(std::u16string_view label) const {
        return As<window::Window>(FindBehind(label, 1))->GetTip();
    }
    void Enter(std::u16string_view label, std::u16string_view text) {
        user.Click(FindValue(label));
        user.Press('A', {.control = true});
        user.Type(text);
        Settle();
    }

  private:
    const std::unique_ptr<User> acting_;

  protected:
    User& user = *acting_;
};
