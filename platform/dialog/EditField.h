#pragma once

#include "platform/dialog/TextEditor.h"

namespace platform::dialog {

struct TextLook {
    Font font;
    Colour text = theme::kText;
    Colour background = theme::kField;
    Colour selection = theme::kPressed;
};

// One row of a text, with what of it is selected marked behind it.
void PaintRow(Canvas &canvas, Point corner, std::string_view text, TextRange row, TextRange selection,
              const TextLook &look);

// A text that the user types, selects, pastes and undoes. It scrolls so that the caret is seen.
class EditField final : public Widget {
public:
    using Widget::Widget;
    void Paint(Canvas &canvas, Attention attention) const override;
    bool TakesInput() const override { return true; }
    void OnPress(Point place, int clicks) override;
    void OnDrag(Point place) override { editor.MoveCaret(FindByte(place), true); }
    void OnKey(Key key, bool shift) override;
    void OnKeyUp(Key key) override;
    void OnText(std::string_view typed) override;
    void OnComposition(std::string_view text) override { composition_ = text; }
    std::optional<Rect> GetCaret() const override { return LayOut().caret; }

    const std::string &GetText() const { return editor.GetText(); }
    void SetText(std::string_view text); // with the caret at its end

    TextEditor editor;
    TextLook look;
    bool isFramed = true;
    bool isMultiLine = false; // rows break at its right edge, and pasted line ends stay
    std::function<void(Key)> onKeyUp;

private:
    struct Layout {
        std::string text; // with the composition
        std::vector<TextRange> rows;
        Point origin; // of the first row
        Rect caret;
    };
    Layout LayOut() const;
    size_t FindByte(Point place) const;

    std::string composition_;
    mutable Point scrolled_; // pixels; changes only as far as the caret demands
};

} // namespace platform::dialog
