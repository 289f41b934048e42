/*
 * Maps the engine's pixel formats to the GL enums that create textures and renderbuffers. Desktop
 * drivers are served from the native table first, and everything else from the engine's own GL
 * mapping.
 */
#include "engine/gles2device/GLStorage.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/NativeFormat.h"
#include "engine/gl/Formats.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/PixelFormats.h"

namespace kivo::device {

bool GetPixelLayout(image::PixelFormat format, PixelLayout &layout) {
    if (const platform::gl::Format *known = gl::HasDesktopFormats() ? FindNativeFormat(format) : nullptr) {
        // A format that cannot be drawn to gets 0 as its sized format.
        layout = {known->channels, known->type, known->internal, known->CanBeDrawnTo() ? known->internal : 0};
        return true;
    }
    if (!image::GetGLFormat(format, layout.format, layout.type)) return false;
    gl::GetInternalFormat(layout.format, layout.type, layout.internal, layout.sized);
    return true;
}

gl::GLenum FindCompressedFormat(image::PixelFormat format) {
    const platform::gl::Format *known = FindNativeFormat(format);
    const gl::GLenum own = image::ToGLInternalFormat(format);
    // The native format is preferred to the engine's own. Without a table entry, the list holds
    // the own format twice.
    for (const gl::GLenum internal : {known ? known->internal : own, own})
        if (gl::IsCompressedFormatSupported(internal)) return internal;
    return 0;
}

bool FallBackFromD24S8(image::PixelFormat &format, PixelLayout &layout) {
    if (format != image::PF_D24S8) return false;
    for (image::PixelFormat other : {image::PF_D24X8, image::PF_D32, image::PF_D16}) {
        // Every attempt overwrites the layout, so on success it belongs to the format chosen
        // below.
        if (!GetPixelLayout(other, layout) || !layout.internal) continue;
        common::LogPrint(0, "Fallback D24S8 to %s", other.ToString().c_str());
        format = other;
        return true;
    }
    common::LogError("Fallback D24S8 failed!");
    return false;
}

} // namespace kivo::device
