#pragma once

#include "platform/dialog/TextEditor.h"

namespace platform::dialog {

struct TextStyle {
    Font font;
    Color text = theme::kText;
    Color background = theme::kField;
    Color selection = theme::kPressed;
};

// Paints one row of a text, and marks the selected part of it.
void PaintRow(Canvas &canvas, Point corner, std::string_view text, TextRange row, TextRange selection,
              const TextStyle &style);

// A text field with selection, clipboard and undo. It scrolls to keep the caret visible.
class EditField final : public Widget {
public:
    using Widget::Widget;
    void Paint(Canvas &canvas, Attention attention) const override;
    bool TakesInput() const override { return true; }
    void OnPress(Point position, int clicks) override;
    void OnDrag(Point position) override { editor.MoveCaret(FindByte(position), true); }
    void OnKey(Key key, bool shift) override;
    void OnKeyUp(Key key) override;
    void OnText(std::string_view typed) override;
    void OnComposition(std::string_view text) override { composition_ = text; }
    std::optional<Rect> GetCaret() const override { return LayOut().caret; }

    const std::string &GetText() const { return editor.GetText(); }
    void SetText(std::string_view text); // and moves the caret to its end

    TextEditor editor;
    TextStyle style;
    bool isFramed = true;
    bool isMultiLine = false; // rows break at the right edge, and pasted text keeps its line ends
    std::function<void(Key)> onKeyUp;

private:
    struct Layout {
        std::string text; // including the composition
        std::vector<TextRange> rows;
        Point origin; // of the first row
        Rect caret;
    };
    Layout LayOut() const;
    size_t FindByte(Point position) const;

    std::string composition_;
    mutable Point scrolled_; // pixels; changes only to keep the caret visible
};

} // namespace platform::dialog
