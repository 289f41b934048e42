#pragma once

#include "engine/kvimage/PixelFormat.h"
#include "platform/d3d9/Device.h"

#include <source_location>

namespace kivo::image {
class Surface;
}

// Declarations shared by all files of the Direct3D 9 back end.

namespace kivo::device {

namespace d3d = platform::d3d9;

void LogD3DError(d3d::HRESULT result, const std::source_location &where);

// If `result` is an error, logs it with the name of the caller and returns false. Hot path.
inline bool Check(d3d::HRESULT result, const std::source_location &where = std::source_location::current()) {
    if (!d3d::Failed(result)) [[likely]]
        return true;
    LogD3DError(result, where);
    return false;
}

// Returns D3DFMT_UNKNOWN if Direct3D does not support the format.
d3d::D3DFORMAT ToD3D(image::PixelFormat format);
inline bool IsDepthOrStencil(image::PixelFormat format) {
    return !format.IsCompressed() && (format.IsDepth() || format.HasStencil());
}

// Reads the contents of a surface in the given format, with the top row first. Returns null if it cannot be read. Waits
// for the GPU.
std::shared_ptr<image::Surface> ReadSurface(d3d::IDirect3DDevice9 &device, d3d::Ref<d3d::IDirect3DSurface9> surface,
                                            d3d::D3DFORMAT format);

} // namespace kivo::device
