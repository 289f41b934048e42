#pragma once

#include "engine/kvimage/PixelFormat.h"
#include "platform/gl/Formats.h"

namespace kivo::device {

// How both devices keep the pixels of a format; null when they do not take them as they are.
const platform::gl::Format *FindNativeFormat(image::PixelFormat format);

} // namespace kivo::device
