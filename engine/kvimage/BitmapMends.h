#pragma once

#include "engine/kvimage/BitmapFile.h"

#include <optional>
#include <span>
#include <string>

namespace kivo::image {

// The same picture in the form that FreeImage reads safely and rightly; nothing when the file has that form already.
// JPEG and WebP lose their metadata, which the engine never uses and the library trusts blindly. BMP gets the one
// header, the colour masks and the end of run lengths that the library knows.
std::optional<std::string> MendBitmapFile(ImageFileType type, std::span<const uint8_t> file);

} // namespace kivo::image
