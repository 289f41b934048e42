#include "platform/dialog/Widgets.h"

#include <algorithm>
#include <utility>

namespace platform::dialog {

namespace {

using theme::kCornerRadius;
using theme::kPadding;
constexpr int kRowHeight = 22, kRowsPerNotch = 3;

int GetCenteredTop(const Rect &area) { return (area.top + area.bottom - kTextSize) / 2; }

} // namespace

void FillFramed(Canvas &canvas, const Rect &area, Color inside, Color border) {
    canvas.Fill(area, border, kCornerRadius);
    canvas.Fill({area.left + 1, area.top + 1, area.right - 1, area.bottom - 1}, inside, kCornerRadius - 1);
}

void Label::Paint(Canvas &canvas, Attention) const {
    std::string_view rest = text;
    for (int y = area.top; !rest.empty(); y += kLineHeight) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        canvas.DrawText({area.left, y}, line, theme::kText);
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    }
}

void ReadOnlyLine::Paint(Canvas &canvas, Attention) const {
    FillFramed(canvas, area, theme::kBackground, theme::kTrack);
    canvas.DrawText({area.left + kPadding, GetCenteredTop(area)}, text, theme::kText);
}

void Button::Paint(Canvas &canvas, Attention attention) const {
    const Color face = !enabled                                 ? theme::kBackground
                       : attention.hovered && attention.pressed ? theme::kPressed
                       : attention.hovered                      ? theme::kHovered
                                                                : theme::kField;
    const bool standsOut = enabled && (attention.hovered || attention.focused);
    FillFramed(canvas, area, face, standsOut ? theme::kAccent : enabled ? theme::kBorder : theme::kTrack);
    canvas.DrawText({(area.left + area.right - Canvas::MeasureText(text)) / 2, GetCenteredTop(area)}, text,
                    enabled ? theme::kText : theme::kDisabled);
}

int List::CountVisibleRows() const { return (area.bottom - area.top - kPadding) / kRowHeight; }

void List::Paint(Canvas &canvas, Attention attention) const {
    FillFramed(canvas, area, theme::kField, attention.focused ? theme::kAccent : theme::kBorder);
    const int count = int(lines_.size()), shown = std::min(CountVisibleRows(), count), top = area.top + kPadding / 2;
    if (shown < count) {
        const int height = shown * kRowHeight, thumb = std::max(height * shown / count, kRowHeight);
        const int y = top + (height - thumb) * first_ / (count - shown);
        canvas.Fill({area.right - 8, y, area.right - 3, y + thumb}, theme::kBorder, 2);
    }
    canvas.SetClip({area.left, area.top, area.right - 10, area.bottom});
    for (int i = 0; i < shown; ++i) {
        const Rect row{area.left + 3, top + i * kRowHeight, area.right - 10, top + (i + 1) * kRowHeight};
        if (first_ + i == selected_) canvas.Fill(row, theme::kPressed, 3);
        canvas.DrawText({row.left + kPadding, GetCenteredTop(row)}, lines_[size_t(first_ + i)], theme::kText);
    }
}

void List::SetLines(std::vector<std::string> lines) {
    lines_ = std::move(lines);
    first_ = 0;
    selected_ = -1;
}

void List::Select(int line) {
    if (line < 0 || line >= int(lines_.size())) return;
    selected_ = line;
    first_ = std::clamp(first_, line - CountVisibleRows() + 1, line);
    if (onSelect) onSelect(lines_[size_t(line)]);
}

void List::OnPress(Point position, int clicks) {
    const int line = first_ + (position.y - area.top - kPadding / 2) / kRowHeight;
    isDoubleClick_ = clicks > 1 && line == selected_;
    Select(line);
}

void List::Activate() {
    if (std::exchange(isDoubleClick_, false) && onDoubleClick) onDoubleClick();
}

void List::OnWheel(int notchesUp) {
    first_ = std::clamp(first_ - notchesUp * kRowsPerNotch, 0, std::max(int(lines_.size()) - CountVisibleRows(), 0));
}

void List::OnKey(Key key, bool) {
    if (key == Key::PageUp) Select(std::max(selected_ - CountVisibleRows(), 0));
    if (key == Key::PageDown) Select(std::min(selected_ + CountVisibleRows(), int(lines_.size()) - 1));
    if (key == Key::Up) Select(selected_ - 1);
    if (key == Key::Down) Select(selected_ + 1);
    if (key == Key::Home) Select(0);
    if (key == Key::End) Select(int(lines_.size()) - 1);
}

void ProgressBar::Paint(Canvas &canvas, Attention) const {
    canvas.Fill(area, theme::kTrack, kCornerRadius);
    const int done = (area.right - area.left) * std::clamp(percent, 0, 100) / 100;
    canvas.Fill({area.left, area.top, area.left + done, area.bottom}, theme::kAccent, kCornerRadius);
}

} // namespace platform::dialog
