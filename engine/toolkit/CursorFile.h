#pragma once

#include "platform/Cursor.h"

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::toolkit {

// Reads a mouse cursor from the bytes of a .cur, .ico or .ani file: one picture, or those of an animation in their
// order. Empty when the file is damaged or holds its pictures in a form that cursors do not use (PNG).
std::vector<platform::CursorFrame> ReadCursorFile(std::span<const uint8_t> file);

} // namespace kivo::toolkit
