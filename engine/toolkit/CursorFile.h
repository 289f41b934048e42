#pragma once

#include "platform/Cursor.h"

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::toolkit {

// Reads a mouse cursor from the bytes of a .cur, .ico or .ani file: one image, or the images of an animation in their
// order. Empty if the file is damaged, or if its images have a format that cursors do not use (PNG).
std::vector<platform::CursorFrame> ReadCursorFile(std::span<const uint8_t> file);

} // namespace kivo::toolkit
