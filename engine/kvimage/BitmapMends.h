#pragma once

#include "engine/kvimage/BitmapFile.h"

#include <optional>
#include <span>
#include <string>

namespace kivo::image {

// The same picture in the form that FreeImage 3.18 reads safely and rightly; nothing when the file has that form
// already. Each mend names the fault that it is for, so that it can go when a later version has none.
std::optional<std::string> MendBitmapFile(ImageFileType type, std::span<const uint8_t> file);

} // namespace kivo::image
