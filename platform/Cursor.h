#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace platform {

// What the mouse looks like over a window. Main thread only.
class Cursor;
using CursorPtr = std::shared_ptr<const Cursor>;

// One picture of it. Icons of windows are the same, without a hot spot.
struct CursorFrame {
    int width = 0;
    int height = 0;
    int hotX = 0;
    int hotY = 0;
    std::vector<uint32_t> pixels; // 0xAARRGGBB, rows from the top
    uint32_t milliseconds = 0;    // how long it stands when there are several
};

// Null when the frames are unusable.
CursorPtr CreateCursor(std::span<const CursorFrame> frames);
CursorPtr ArrowCursor();

// A null cursor hides the mouse.
void SetCursor(const CursorPtr &cursor);

} // namespace platform
