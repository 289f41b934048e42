#pragma once

#include <cstdint>

namespace kivo::gl {

// Returns the name of a GL constant for log messages, such as "GL_TEXTURE_2D". If several constants have this value, up
// to four names are joined by "|". Returns null if there is none; the log then shows "(null)". The string is never
// freed.
const char *GLEnumName(uint32_t value);

} // namespace kivo::gl
