#include "engine/gles2device/GLStorage.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/Formats.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/PixelFormats.h"
#include "platform/gl/Formats.h"

namespace kivo::device {

bool GetPixelLayout(image::PixelFormat format, PixelLayout &layout) {
    // The colours that Direct3D has, too, are kept as they are there.
    const platform::gl::Format *known = platform::gl::FindFormat(image::ToD3DFormat(format));
    if (known && !known->IsDepth() && gl::GetGLInterface() == gl::GLInterface::GL) {
        layout = {known->channels, known->type, known->internal, known->kind == known->Drawable ? known->internal : 0};
        return true;
    }
    if (!image::GetGLFormat(format, layout.format, layout.type)) return false;
    gl::GetInternalFormat(layout.format, layout.type, layout.internal, layout.sized);
    return true;
}

gl::GLenum FindCompressedFormat(image::PixelFormat format) {
    const platform::gl::Format *known = platform::gl::FindFormat(image::ToD3DFormat(format));
    const gl::GLenum internal = known ? known->internal : image::ToGLInternalFormat(format);
    if (gl::IsCompressedFormatSupported(internal)) return internal;
    // Whoever reads the newer format reads the older one.
    const bool isOlder = internal == gl::GL_ETC1_RGB8_OES;
    return isOlder && gl::IsCompressedFormatSupported(gl::GL_COMPRESSED_RGB8_ETC2) ? gl::GL_COMPRESSED_RGB8_ETC2 : 0;
}

bool FallBackFromD24S8(image::PixelFormat &format, PixelLayout &layout) {
    if (format != image::PF_D24S8) return false;
    for (image::PixelFormat other : {image::PF_D24X8, image::PF_D32, image::PF_D16}) {
        if (!GetPixelLayout(other, layout) || !layout.internal) continue;
        common::LogPrint(0, "Fallback D24S8 to %s", other.ToString().c_str());
        format = other;
        return true;
    }
    common::LogError("Fallback D24S8 failed!");
    return false;
}

} // namespace kivo::device
