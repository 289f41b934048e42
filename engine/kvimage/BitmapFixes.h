#pragma once

#include "engine/kvimage/BitmapFile.h"

#include <optional>
#include <span>
#include <string>

namespace kivo::image {

// Returns a copy of the file that FreeImage 3.18 can read safely and correctly, or nothing if the file needs no
// changes. The code names the bug behind each change, so that it can be removed when a later version has fixed it.
std::optional<std::string> FixBitmapFile(ImageFileType type, std::span<const uint8_t> file);

} // namespace kivo::image
