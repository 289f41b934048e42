#include "engine/gles2device/GLStorage.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/Formats.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/PixelFormats.h"

namespace kivo::device {

bool GetPixelLayout(image::PixelFormat format, PixelLayout &layout) {
    if (format == image::PF_G32fR32f) { // of post-process targets; the image library's table is that of files
        layout.format = gl::GL_RG;
        layout.type = gl::GL_FLOAT;
    } else if (!image::GetGLFormat(format, layout.format, layout.type)) {
        return false;
    }
    gl::GetInternalFormat(layout.format, layout.type, layout.internal, layout.sized);
    return true;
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
