/*
 * Finds the platform's entry for a pixel format by its Direct3D code, else by its OpenGL internal
 * format if compressed, else by channels and type.
 */
#include "engine/device/NativeFormat.h"

#include "engine/kvimage/FormatTables.h"

namespace kivo::device {

const platform::gl::Format *FindNativeFormat(image::PixelFormat format) {
    format = format.SetSRGB(false); // sRGB formats are shown without conversion
    // A nonzero code settles the result, even if FindFormat returns null.
    if (const uint32_t code = image::ToD3DFormat(format)) return platform::gl::FindFormat(code);
    if (format.IsCompressed()) return platform::gl::FindFormat(image::ToGLInternalFormat(format));
    uint32_t channels = 0, type = 0;
    return image::GetGLFormat(format, channels, type) ? platform::gl::FindFormat(channels, type) : nullptr;
}

} // namespace kivo::device
