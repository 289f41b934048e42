#pragma once

#include "platform/dialog/Canvas.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace platform::dialog {

// The layout of dialogs uses units of two pixels.
constexpr Rect Units(int x, int y, int width, int height) { return {2 * x, 2 * y, 2 * (x + width), 2 * (y + height)}; }

namespace theme {
inline constexpr Color kBackground = 0xF4F5F7, kField = 0xFFFFFF, kBorder = 0xC3C8D0, kText = 0x1F2329,
                       kDisabled = 0xA4A9B2, kAccent = 0x2F7DE1, kHovered = 0xEAF2FD, kPressed = 0xD2E3FA,
                       kTrack = 0xDFE2E7;
inline constexpr int kCornerRadius = 5, kPadding = 6; // pixels
} // namespace theme

// What the user is doing with a widget.
struct Attention {
    bool hovered = false;
    bool pressed = false;
    bool focused = false;
};

enum class Key {
    Left,
    Right,
    WordLeft,
    WordRight,
    Up,
    Down,
    PageUp,
    PageDown,
    Home,
    End,
    Backspace,
    Delete,
    SelectAll,
    Copy,
    Cut,
    Paste,
    Undo,
    Redo
};

// A part of a Dialog, which owns it. After changing its members, call the dialog's Paint.
class Widget {
public:
    explicit Widget(const Rect &area) : area(area) {}
    virtual ~Widget() = default;

    virtual void Paint(Canvas &canvas, Attention attention) const = 0;
    // Whether mouse clicks and the Tab key reach the widget.
    virtual bool TakesInput() const { return false; }
    // Called for a click or the space bar. May close the dialog.
    virtual void Activate() {}
    // Mouse events over the widget, or while a button that was pressed on it is held. Unlike Activate, these and the
    // functions below must not close the dialog.
    virtual void OnPress(Point, int /*clicks*/) {}
    virtual void OnDrag(Point) {}
    virtual void OnWheel(int /*notchesUp*/) {}
    // Keyboard events while the widget has the focus.
    virtual void OnKey(Key, bool /*shift*/) {}
    virtual void OnKeyUp(Key) {}
    virtual void OnText(std::string_view) {}
    // Text that the user is composing with the input method and has not confirmed yet.
    virtual void OnComposition(std::string_view) {}
    // The position of the caret. Empty if the widget takes no text.
    virtual std::optional<Rect> GetCaret() const { return {}; }

    Rect area; // pixels
};

void FillFramed(Canvas &canvas, const Rect &area, Color inside, Color border);

// Lines of text, separated by '\n'.
class Label final : public Widget {
public:
    Label(const Rect &area, std::string text) : Widget(area), text(std::move(text)) {}
    void Paint(Canvas &canvas, Attention attention) const override;

    std::string text;
};

// A framed line of text that the user cannot change.
class ReadOnlyLine final : public Widget {
public:
    using Widget::Widget;
    void Paint(Canvas &canvas, Attention attention) const override;

    std::string text;
};

class Button final : public Widget {
public:
    Button(const Rect &area, std::string text, std::function<void()> action)
        : Widget(area), text(std::move(text)), action(std::move(action)) {}
    void Paint(Canvas &canvas, Attention attention) const override;
    bool TakesInput() const override { return enabled; }
    void Activate() override { action(); }

    std::string text;
    std::function<void()> action;
    bool enabled = true;
};

// A list of lines, one of which may be selected. The wheel and the keys scroll.
class List final : public Widget {
public:
    using Widget::Widget;
    void Paint(Canvas &canvas, Attention attention) const override;
    bool TakesInput() const override { return true; }
    void Activate() override;
    void OnPress(Point position, int clicks) override;
    void OnWheel(int notchesUp) override;
    void OnKey(Key key, bool shift) override;

    void SetLines(std::vector<std::string> lines);

    std::function<void(const std::string &line)> onSelect;
    std::function<void()> onDoubleClick; // may close the dialog

private:
    int CountVisibleRows() const;
    void Select(int line);

    std::vector<std::string> lines_;
    int first_ = 0, selected_ = -1;
    bool isDoubleClick_ = false;
};

class ProgressBar final : public Widget {
public:
    using Widget::Widget;
    void Paint(Canvas &canvas, Attention attention) const override;

    int percent = 0;
};

} // namespace platform::dialog
