#pragma once

#include "engine/kvimage/PixelFormat.h"
#include "platform/d3d9/Device.h"

#include <source_location>

namespace kivo::image {
class Surface;
}

// What all files of the Direct3D 9 back end need.

namespace kivo::device {

namespace d3d = platform::d3d9;

void LogD3DError(d3d::HRESULT result, const std::source_location &where);

// False, with an error in the log that names the caller, when the call has failed. Hot.
inline bool Check(d3d::HRESULT result, const std::source_location &where = std::source_location::current()) {
    if (!d3d::Failed(result)) [[likely]]
        return true;
    LogD3DError(result, where);
    return false;
}

// D3DFMT_UNKNOWN when Direct3D has no such format.
d3d::D3DFORMAT ToD3D(image::PixelFormat format);
inline bool IsDepthOrStencil(image::PixelFormat format) {
    return !format.IsCompressed() && (format.IsDepth() || format.HasStencil());
}

// What has been drawn to a surface, in that format and with the top row first. Empty when it cannot be read. Waits for
// the GPU.
std::shared_ptr<image::Surface> ReadSurface(d3d::IDirect3DDevice9 &device, d3d::Ref<d3d::IDirect3DSurface9> surface,
                                            d3d::D3DFORMAT format);

} // namespace kivo::device
