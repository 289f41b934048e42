#pragma once

#include "engine/kvimage/PixelFormat.h"
#include "platform/gl/Formats.h"

namespace kivo::device {

// Returns how the devices for OpenGL ES and Direct3D 9 store pixels of this format. Returns null if they would have to
// convert the pixels.
const platform::gl::Format *FindNativeFormat(image::PixelFormat format);

} // namespace kivo::device
