#pragma once

#include <cstdint>

namespace kivo::gl {

// The names of a constant's value, for log lines: "GL_TEXTURE_2D", or up to four joined by "|". Null for a value that
// has none; the log shows "(null)". The text lives as long as the program.
const char *GLEnumName(uint32_t value);

} // namespace kivo::gl
