#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace platform {

// A mouse cursor, still or animated. Main thread only.
class Cursor;
using CursorPtr = std::shared_ptr<const Cursor>;

// One frame of a cursor. Window icons use the same type, without a hot spot.
struct CursorFrame {
    int width = 0;
    int height = 0;
    int hotX = 0;
    int hotY = 0;
    std::vector<uint32_t> pixels; // 0xAARRGGBB, rows from the top
    uint32_t milliseconds = 0;    // duration of the frame in an animated cursor
};

// Returns null if no frame is usable.
CursorPtr CreateCursor(std::span<const CursorFrame> frames);
CursorPtr ArrowCursor();

// A null cursor hides the mouse.
void SetCursor(const CursorPtr &cursor);

} // namespace platform
