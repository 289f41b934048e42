#pragma once

#include "platform/Window.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace platform::dialog {

using Colour = uint32_t; // 0xRRGGBB

inline constexpr int kTextSize = 15;   // pixels
inline constexpr int kLineHeight = 16; // pixels

// Draws into pixels that it borrows, with smooth edges. Texts are UTF-8, in which what is invalid shows as U+FFFD; a
// character that the usual font lacks comes from the next one. Main thread only.
class Canvas {
public:
    Canvas(std::span<uint32_t> pixels, Size size)
        : pixels_(pixels), size_(size), clip_{0, 0, size.width, size.height} {}

    // Nothing is drawn outside.
    void SetClip(const Rect &area);
    void Fill(const Rect &area, Colour colour, int cornerRadius = 0);
    // One line, with the upper left corner there.
    void DrawText(Point corner, std::string_view text, Colour colour, int size = kTextSize);
    static int MeasureText(std::string_view text, int size = kTextSize);

private:
    void Blend(int x, int y, Colour colour, int coverage); // of 255

    std::span<uint32_t> pixels_;
    Size size_;
    Rect clip_;
};

} // namespace platform::dialog
