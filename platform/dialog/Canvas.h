#pragma once

#include "platform/Window.h"

#include <compare>
#include <cstdint>
#include <span>
#include <string_view>

namespace platform::dialog {

using Colour = uint32_t; // 0xRRGGBB

inline constexpr int kTextSize = 15;   // pixels
inline constexpr int kLineHeight = 16; // pixels

struct Font {
    int size = kTextSize; // pixels
    bool isFixedWidth = false;

    int GetLineHeight() const { return size + (size + 3) / 4; }
    auto operator<=>(const Font &) const = default;
};

constexpr bool Contains(const Rect &area, Point place) {
    return place.x >= area.left && place.x < area.right && place.y >= area.top && place.y < area.bottom;
}

// Draws into pixels that it borrows, with smooth edges. Texts are UTF-8, in which what is invalid shows as U+FFFD; a
// character that the font lacks comes from another. Main thread only.
class Canvas {
public:
    // `origin` is the place of the first pixel. What is drawn becomes `scale` times as large, and its texts stay sharp.
    Canvas(std::span<uint32_t> pixels, Size size, Point origin = {}, int scale = 1)
        : pixels_(pixels), whole_{origin.x, origin.y, origin.x + size.width, origin.y + size.height}, clip_(whole_),
          scale_(scale) {}

    Rect ToPixels(const Rect &area) const;
    // Nothing is drawn outside.
    void SetClip(const Rect &area);
    void Fill(const Rect &area, Colour colour, int cornerRadius = 0);
    // One line, with the upper left corner there.
    void DrawText(Point corner, std::string_view text, Colour colour, Font font = {});
    static int MeasureText(std::string_view text, Font font = {});
    // The bytes before the gap between two characters that is nearest to `x`.
    static size_t FindGap(std::string_view text, int x, Font font);

private:
    uint32_t &At(int x, int y) {
        return pixels_[size_t((y - whole_.top) * (whole_.right - whole_.left) + x - whole_.left)];
    }
    void Blend(int x, int y, Colour colour, int coverage); // of 255

    std::span<uint32_t> pixels_;
    Rect whole_, clip_; // pixels
    int scale_;
};

} // namespace platform::dialog
