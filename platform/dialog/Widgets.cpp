#include "platform/dialog/Widgets.h"

#include <algorithm>

namespace platform::dialog {

namespace {

constexpr int kCornerRadius = 5;
constexpr int kPadding = 6;

void FillFramed(Canvas &canvas, const Rect &area, Colour inside, Colour border) {
    canvas.Fill(area, border, kCornerRadius);
    canvas.Fill({area.left + 1, area.top + 1, area.right - 1, area.bottom - 1}, inside, kCornerRadius - 1);
}

int CentredTop(const Rect &area) { return (area.top + area.bottom - kTextSize) / 2; }

} // namespace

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
    canvas.DrawText({area.left + kPadding, CentredTop(area)}, text, theme::kText);
}

void Button::Paint(Canvas &canvas, Attention attention) const {
    const Colour face = !enabled                                 ? theme::kBackground
                        : attention.hovered && attention.pressed ? theme::kPressed
                        : attention.hovered                      ? theme::kHovered
                                                                 : theme::kField;
    const bool standsOut = enabled && (attention.hovered || attention.focused);
    FillFramed(canvas, area, face, standsOut ? theme::kAccent : enabled ? theme::kBorder : theme::kTrack);
    canvas.DrawText({(area.left + area.right - Canvas::MeasureText(text)) / 2, CentredTop(area)}, text,
                    enabled ? theme::kText : theme::kDisabled);
}

void ProgressBar::Paint(Canvas &canvas, Attention) const {
    canvas.Fill(area, theme::kTrack, kCornerRadius);
    const int done = (area.right - area.left) * std::clamp(percent, 0, 100) / 100;
    canvas.Fill({area.left, area.top, area.left + done, area.bottom}, theme::kAccent, kCornerRadius);
}

} // namespace platform::dialog
