#pragma once

#include "engine/kvimage/PixelFormat.h"
#include "platform/gl/Formats.h"

namespace kivo::device {

// Returns how both devices store pixels of this format. Returns null if they would have to convert them.
const platform::gl::Format *FindNativeFormat(image::PixelFormat format);

} // namespace kivo::device
