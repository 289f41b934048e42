#include "platform/dialog/EditField.h"

#include "platform/Desktop.h"
#include "platform/Utf8.h"

#include <algorithm>

namespace platform::dialog {

namespace {

constexpr int kMargin = 4; // pixels, if there is no frame

std::vector<TextRange> BreakRows(std::string_view text, int width, Font font) {
    std::vector<TextRange> rows(1);
    int used = 0;
    for (std::string_view rest = text; !rest.empty();) {
        const size_t at = text.size() - rest.size();
        const bool isLineEnd = TakeUtf8Character(rest) == '\n';
        const size_t next = text.size() - rest.size();
        const int advance = Canvas::MeasureText(text.substr(at, next - at), font);
        if (isLineEnd || (used && used + advance > width)) {
            rows.push_back({isLineEnd ? next : at, next});
            used = 0;
        }
        rows.back().end = next;
        used += advance;
    }
    return rows;
}

// Returns the scroll position nearest to `scrolled` at which `length` pixels from `position` on are visible, and no
// more than necessary is empty.
int ScrollIntoView(int scrolled, int position, int length, int whole, int seen) {
    return std::max(std::min({std::max(scrolled, position + length - seen), position, whole - seen}), 0);
}

} // namespace

void PaintRow(Canvas &canvas, Point corner, std::string_view text, TextRange row, TextRange selection,
              const TextStyle &style) {
    const auto placeOf = [&](size_t byte) {
        const TextRange before{row.begin, std::clamp(byte, row.begin, row.end)};
        return corner.x + Canvas::MeasureText(before.Of(text), style.font);
    };
    const int height = style.font.GetLineHeight();
    if (!selection.IsEmpty())
        canvas.Fill({placeOf(selection.begin), corner.y, placeOf(selection.end), corner.y + height}, style.selection);
    canvas.DrawText({corner.x, corner.y + (height - style.font.size) / 2}, row.Of(text), style.text, style.font);
}

EditField::Layout EditField::LayOut() const {
    const int margin = isFramed ? theme::kPadding : kMargin, rowHeight = style.font.GetLineHeight();
    const int width = area.right - area.left - 2 * margin, height = area.bottom - area.top;
    Layout layout{.text = GetText()};
    layout.text.insert(editor.GetCaret(), composition_);
    const std::string_view text = layout.text;
    layout.rows = isMultiLine ? BreakRows(text, width, style.font) : std::vector{TextRange{0, text.size()}};

    const size_t caret = editor.GetCaret() + composition_.size();
    const auto row = std::ranges::upper_bound(layout.rows, caret, {}, &TextRange::begin) - 1;
    const Point position{Canvas::MeasureText(TextRange{row->begin, caret}.Of(text), style.font),
                         int(row - layout.rows.begin()) * rowHeight};
    if (isMultiLine)
        scrolled_.y = ScrollIntoView(scrolled_.y, position.y, rowHeight, int(layout.rows.size()) * rowHeight,
                                     height - 2 * margin);
    else
        scrolled_.x = ScrollIntoView(scrolled_.x, position.x, 0, Canvas::MeasureText(text, style.font), width);
    layout.origin = {area.left + margin - scrolled_.x,
                     area.top + (isMultiLine ? margin - scrolled_.y : (height - rowHeight) / 2)};
    const int x = layout.origin.x + position.x, y = layout.origin.y + position.y;
    layout.caret = {x, y, x + 1, y + rowHeight};
    return layout;
}

void EditField::Paint(Canvas &canvas, Attention attention) const {
    if (isFramed) {
        FillFramed(canvas, area, style.background, attention.focused ? theme::kAccent : theme::kBorder);
        canvas.SetClip({area.left + theme::kPadding, area.top + 1, area.right - theme::kPadding + 1, area.bottom - 1});
    } else {
        canvas.Fill(area, style.background);
    }
    const Layout layout = LayOut();
    const TextRange selection = attention.focused && composition_.empty() ? editor.GetSelection() : TextRange{};
    const int rowHeight = style.font.GetLineHeight();
    for (Point corner = layout.origin; const TextRange &row : layout.rows) {
        if (corner.y + rowHeight > area.top && corner.y < area.bottom)
            PaintRow(canvas, corner, layout.text, row, selection, style);
        corner.y += rowHeight;
    }
    if (!attention.focused) return;
    const Rect &caret = layout.caret;
    canvas.Fill(caret, style.text);
    canvas.Fill(
        {caret.left - Canvas::MeasureText(composition_, style.font), caret.bottom - 1, caret.left, caret.bottom},
        style.text);
}

size_t EditField::FindByte(Point position) const {
    const Layout layout = LayOut();
    const int index = (position.y - layout.origin.y) / style.font.GetLineHeight();
    const TextRange &row = layout.rows[size_t(std::clamp(index, 0, int(layout.rows.size()) - 1))];
    return row.begin + Canvas::FindGap(row.Of(layout.text), position.x - layout.origin.x, style.font);
}

void EditField::OnPress(Point position, int clicks) {
    composition_.clear();
    const size_t at = FindByte(position);
    const TextRange range = clicks > 1 ? FindWord(GetText(), at) : TextRange{at, at};
    editor.MoveCaret(range.begin, false);
    editor.MoveCaret(range.end, true);
}

void EditField::OnKey(Key key, bool shift) {
    const TextRange selection = editor.GetSelection();
    if ((key == Key::Copy || key == Key::Cut) && !selection.IsEmpty()) {
        SetClipboardText(std::string(selection.Of(GetText())));
        if (key == Key::Cut) editor.Press(Key::Delete);
    }
    if (key == Key::Paste) OnText(GetClipboardText().value_or(""));
    editor.Press(key, shift);
}

void EditField::OnKeyUp(Key key) {
    if (onKeyUp) onKeyUp(key);
}

void EditField::OnText(std::string_view typed) {
    composition_.clear();
    editor.Type(isMultiLine ? typed : typed.substr(0, typed.find_first_of("\r\n")));
}

void EditField::SetText(std::string_view text) {
    composition_.clear();
    editor.SetText(text);
}

} // namespace platform::dialog
