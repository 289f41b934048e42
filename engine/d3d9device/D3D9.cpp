/*
 * Holds the helpers that the rest of the Direct3D 9 back end shares: error logging, conversion of
 * pixel formats and reading a surface back into system memory. ReadSurface reports each failure
 * only by returning null, so its callers decide whether that deserves a message.
 */
#include "engine/d3d9device/D3D9.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/NativeFormat.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/Surface.h"

#include <cstring>

namespace kivo::device {

using namespace d3d;

void LogD3DError(HRESULT result, const std::source_location &where) {
    common::LogError("Dx9 Error 0x%08x in %s at line %i in %s", unsigned(result), where.function_name(),
                     int(where.line()), where.file_name());
}

// The table of native formats takes precedence; the general conversion is used only for formats
// missing from it.
D3DFORMAT ToD3D(image::PixelFormat format) {
    const platform::gl::Format *known = FindNativeFormat(format);
    return D3DFORMAT(known ? known->code : image::ToD3DFormat(format));
}

// `surface` must not be null. It is taken by value, so the function can replace it with an
// intermediate copy without affecting the caller's reference.
std::shared_ptr<image::Surface> ReadSurface(IDirect3DDevice9 &device, Ref<IDirect3DSurface9> surface,
                                            D3DFORMAT format) {
    const D3DSURFACE_DESC desc = surface->GetDesc();
    // GetRenderTargetData cannot read a multisampled surface and does not convert formats. In both
    // cases, StretchRect first resolves or converts the picture into a plain target of the same
    // size.
    if (desc.MultiSampleType != D3DMULTISAMPLE_NONE || desc.Format != format) {
        Ref<IDirect3DSurface9> plain;
        if (Failed(device.CreateRenderTarget({desc.Width, desc.Height, format}, &plain)) ||
            Failed(device.StretchRect(*surface, nullptr, *plain)))
            return nullptr;
        surface = std::move(plain);
    }
    Ref<IDirect3DSurface9> memory;
    if (Failed(device.CreateOffscreenPlainSurface(desc.Width, desc.Height, format, &memory)) ||
        Failed(device.GetRenderTargetData(*surface, *memory)))
        return nullptr;

    const bool lacksAlpha = format == D3DFMT_X8R8G8B8; // what was drawn is opaque
    auto picture = std::make_shared<image::Surface>(desc.Width, desc.Height,
                                                    image::FromD3DFormat(lacksAlpha ? D3DFMT_A8R8G8B8 : format), 2);
    D3DLOCKED_RECT locked;
    // The picture is tested before the lock, so a failed allocation returns without leaving the
    // surface locked.
    if (!picture->GetData() || Failed(memory->LockRect(&locked, nullptr, D3DLOCK_READONLY | D3DLOCK_NOSYSLOCK)))
        return nullptr;
    image::SurfaceData &pixels = *picture->GetData();
    const uint32_t rowSize = pixels.GetPixelFormat().GetPitch(desc.Width, 0);
    // The two pitches may differ, so the rows are copied singly, and only the bytes that hold
    // pixels.
    for (size_t y = 0; y < desc.Height; ++y) {
        uint8_t *row = pixels.GetData() + y * pixels.GetPitch();
        std::memcpy(row, locked.pBits + y * locked.Pitch, rowSize);
        // Alpha is the last of the four bytes of a pixel. In a row of 8 bytes, this sets bytes 3
        // and 7.
        for (uint32_t alpha = 3; lacksAlpha && alpha < rowSize; alpha += 4) row[alpha] = 0xFF;
    }
    memory->UnlockRect();
    return picture;
}

} // namespace kivo::device
