#include "platform/dialog/TextView.h"

#include "platform/Desktop.h"

#include <algorithm>
#include <climits>

namespace platform::dialog {

static constexpr int kMargin = 4, kBarWidth = 12, kMinThumbSize = 24; // pixels
static constexpr int kLinesPerNotch = 3;
static constexpr Color kThumb = 0x6B7280;

// --- the text

void TextView::SetText(std::string_view text) {
    text_.clear();
    lineStarts_ = {0};
    anchor_ = caret_ = 0;
    widest_ = 0;
    Append(text);
}

void TextView::Append(std::string_view text) {
    scrolled_[Down] = GetSelection().IsEmpty() ? INT_MAX : GetFirstLine();
    const size_t lastLine = lineStarts_.size() - 1;
    size_t at = text_.size();
    text_ += text;
    while ((at = text_.find('\n', at)) != text_.npos) lineStarts_.push_back(++at);
    Measure(lastLine);
}

void TextView::SetStyle(const TextStyle &style) {
    style_ = style;
    widest_ = 0;
    Measure(0);
}

TextRange TextView::GetLine(size_t index) const {
    return {lineStarts_[index], index + 1 < lineStarts_.size() ? lineStarts_[index + 1] - 1 : text_.size()};
}

void TextView::Measure(size_t firstLine) {
    for (size_t i = firstLine; i < lineStarts_.size(); ++i)
        widest_ = std::max(widest_, Canvas::MeasureText(GetLine(i).Of(text_), style_.font));
}

size_t TextView::FindByte(Point position) const {
    const int below = position.y - area.top - kMargin;
    const int index = GetFirstLine() + (below < 0 ? -1 : below / style_.font.GetLineHeight());
    const TextRange line = GetLine(size_t(std::clamp(index, 0, int(lineStarts_.size()) - 1)));
    return line.begin +
           Canvas::FindGap(line.Of(text_), position.x - area.left - kMargin + GetScrolled(Across), style_.font);
}

// --- scrolling

TextView::Extent TextView::GetExtent(Axis axis) const {
    if (axis == Across) return {widest_, std::max(area.right - area.left - kBarWidth - 2 * kMargin, 1)};
    const int height = area.bottom - area.top - kBarWidth - kMargin;
    return {int(lineStarts_.size()), std::max(height / style_.font.GetLineHeight(), 1)};
}

void TextView::ScrollTo(Axis axis, int position) {
    scrolled_[axis] = std::clamp(position, 0, GetExtent(axis).GetScrollRange());
}

Rect TextView::GetTrack(Axis axis) const {
    if (axis == Across) return {area.left, area.bottom - kBarWidth, area.right - kBarWidth, area.bottom};
    return {area.right - kBarWidth, area.top, area.right, area.bottom - kBarWidth};
}

// Empty if everything is visible.
Rect TextView::GetThumb(Axis axis) const {
    const Extent extent = GetExtent(axis);
    if (!extent.GetScrollRange()) return {};
    Rect thumb = GetTrack(axis);
    int &begin = axis == Across ? thumb.left : thumb.top, &end = axis == Across ? thumb.right : thumb.bottom;
    const int64_t track = end - begin, length = std::max<int64_t>(track * extent.seen / extent.whole, kMinThumbSize);
    begin += int((track - length) * GetScrolled(axis) / extent.GetScrollRange());
    end = begin + int(length);
    return thumb;
}

// --- the user

void TextView::Paint(Canvas &canvas, Attention) const {
    canvas.Fill(area, style_.background);
    for (const Axis axis : {Across, Down}) {
        const Rect thumb = GetThumb(axis);
        canvas.Fill({thumb.left + 3, thumb.top + 3, thumb.right - 3, thumb.bottom - 3}, kThumb, 3);
    }
    const int bottom = area.bottom - kBarWidth;
    canvas.SetClip({area.left + kMargin, area.top, area.right - kBarWidth, bottom});
    Point corner{area.left + kMargin - GetScrolled(Across), area.top + kMargin};
    for (auto i = size_t(GetFirstLine()); i < lineStarts_.size() && corner.y < bottom; ++i) {
        PaintRow(canvas, corner, text_, GetLine(i), GetSelection(), style_);
        corner.y += style_.font.GetLineHeight();
    }
}

void TextView::OnPress(Point position, int clicks) {
    draggedBar_.reset();
    for (const Axis axis : {Across, Down}) {
        if (!Contains(GetTrack(axis), position)) continue;
        const Rect thumb = GetThumb(axis);
        const int length = axis == Across ? thumb.right - thumb.left : thumb.bottom - thumb.top;
        // A press beside the thumb moves the middle of the thumb there.
        grip_ = !Contains(thumb, position) ? length / 2
                : axis == Across           ? position.x - thumb.left
                                           : position.y - thumb.top;
        draggedBar_ = axis;
        return OnDrag(position);
    }
    const size_t at = FindByte(position);
    const TextRange range = clicks > 1 ? FindWord(text_, at) : TextRange{at, at};
    anchor_ = range.begin;
    caret_ = range.end;
}

void TextView::OnDrag(Point position) {
    if (!draggedBar_) {
        caret_ = FindByte(position);
        if (position.y < area.top || position.y >= area.bottom) ScrollBy(Down, position.y < area.top ? -1 : 1);
        return;
    }
    const Axis axis = *draggedBar_;
    const Rect track = GetTrack(axis), thumb = GetThumb(axis);
    const int play = axis == Across ? track.right - track.left - (thumb.right - thumb.left)
                                    : track.bottom - track.top - (thumb.bottom - thumb.top);
    const int moved = (axis == Across ? position.x - track.left : position.y - track.top) - grip_;
    if (play > 0) ScrollTo(axis, int(int64_t(std::clamp(moved, 0, play)) * GetExtent(axis).GetScrollRange() / play));
}

void TextView::OnWheel(int notchesUp) { ScrollBy(Down, -notchesUp * kLinesPerNotch); }

void TextView::OnKey(Key key, bool) {
    const int page = GetExtent(Down).seen, all = GetExtent(Down).whole, step = 4 * style_.font.size;
    const struct {
        Key key;
        Axis axis;
        int distance;
    } moves[] = {{Key::Up, Down, -1},         {Key::Down, Down, 1},      {Key::PageUp, Down, -page},
                 {Key::PageDown, Down, page}, {Key::Home, Down, -all},   {Key::End, Down, all},
                 {Key::Left, Across, -step},  {Key::Right, Across, step}};
    for (const auto &move : moves)
        if (move.key == key) ScrollBy(move.axis, move.distance);
    if (key == Key::SelectAll) {
        anchor_ = 0;
        caret_ = text_.size();
    }
    if (key == Key::Copy && !GetSelection().IsEmpty()) SetClipboardText(std::string(GetSelection().Of(text_)));
}

} // namespace platform::dialog
