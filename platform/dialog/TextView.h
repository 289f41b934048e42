#pragma once

#include "platform/dialog/EditField.h"

#include <algorithm>

namespace platform::dialog {

// A text that the user can scroll, select and copy, but not change.
class TextView final : public Widget {
public:
    using Widget::Widget;
    void Paint(Canvas &canvas, Attention attention) const override;
    bool TakesInput() const override { return true; }
    void OnPress(Point position, int clicks) override;
    void OnDrag(Point position) override;
    void OnWheel(int notchesUp) override;
    void OnKey(Key key, bool shift) override;

    // Scrolls to the end, and clears the selection.
    void SetText(std::string_view text);
    // The view follows the end, unless something is selected.
    void Append(std::string_view text);
    void SetStyle(const TextStyle &style);

    const std::string &GetText() const { return text_; }
    TextRange GetSelection() const { return {std::min(anchor_, caret_), std::max(anchor_, caret_)}; }
    int GetFirstLine() const { return GetScrolled(Down); }

private:
    // Positions across are in pixels, positions down in lines.
    enum Axis { Across, Down };
    struct Extent {
        int whole, seen;
        int GetScrollRange() const { return std::max(whole - seen, 0); }
    };
    Extent GetExtent(Axis axis) const;
    int GetScrolled(Axis axis) const { return std::min(scrolled_[axis], GetExtent(axis).GetScrollRange()); }
    void ScrollTo(Axis axis, int position);
    void ScrollBy(Axis axis, int distance) { ScrollTo(axis, GetScrolled(axis) + distance); }
    Rect GetTrack(Axis axis) const;
    Rect GetThumb(Axis axis) const;

    TextRange GetLine(size_t index) const;
    void Measure(size_t firstLine);
    size_t FindByte(Point position) const;

    TextStyle style_;
    std::string text_;
    std::vector<size_t> lineStarts_{0};
    int widest_ = 0;       // pixels
    int scrolled_[2] = {}; // INT_MAX: at the end, whatever the size becomes
    size_t anchor_ = 0, caret_ = 0;
    std::optional<Axis> draggedBar_;
    int grip_ = 0; // pixels from the start of the dragged thumb to the mouse
};

} // namespace platform::dialog
