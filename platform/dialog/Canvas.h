#pragma once

#include "platform/Window.h"

#include <compare>
#include <cstdint>
#include <span>
#include <string_view>

namespace platform::dialog {

using Color = uint32_t; // 0xRRGGBB

inline constexpr int kTextSize = 15;   // pixels
inline constexpr int kLineHeight = 16; // pixels

struct Font {
    int size = kTextSize; // pixels
    bool isFixedWidth = false;

    int GetLineHeight() const { return size + (size + 3) / 4; }
    auto operator<=>(const Font &) const = default;
};

constexpr bool Contains(const Rect &area, Point position) {
    return position.x >= area.left && position.x < area.right && position.y >= area.top && position.y < area.bottom;
}

// Draws into pixels that it does not own, with smooth edges. Strings are UTF-8; invalid bytes are shown as U+FFFD.
// Characters that the font lacks are taken from another font. Main thread only.
class Canvas {
public:
    // `origin` is the position of the first pixel. Everything is drawn `scale` times as large, and text stays sharp.
    Canvas(std::span<uint32_t> pixels, Size size, Point origin = {}, int scale = 1)
        : pixels_(pixels), whole_{origin.x, origin.y, origin.x + size.width, origin.y + size.height}, clip_(whole_),
          scale_(scale) {}

    Rect ToPixels(const Rect &area) const;
    // Limits drawing to this area.
    void SetClip(const Rect &area);
    void Fill(const Rect &area, Color color, int cornerRadius = 0);
    // Draws one line of text. `corner` is its upper left corner.
    void DrawText(Point corner, std::string_view text, Color color, Font font = {});
    static int MeasureText(std::string_view text, Font font = {});
    // Returns how many bytes are before the gap between two characters that is nearest to `x`.
    static size_t FindGap(std::string_view text, int x, Font font);

private:
    uint32_t &At(int x, int y) {
        return pixels_[size_t((y - whole_.top) * (whole_.right - whole_.left) + x - whole_.left)];
    }
    void Blend(int x, int y, Color color, int coverage); // coverage: 0 to 255

    std::span<uint32_t> pixels_;
    Rect whole_, clip_; // pixels
    int scale_;
};

} // namespace platform::dialog
