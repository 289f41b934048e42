/*
 * Creates Direct3D 9 textures and fills them with pixels. DoInitialize rejects what can't be
 * represented, lets CreateNative make the texture, and copies the levels of the given pyramid, if
 * there is one. These copies and the later updates all end in Write, which locks a region and lets
 * Pixels copy the rows. Two other ways don't create anything: InitTopLevelView shares the native
 * texture of another object, and InitFromDynamicTexture borrows that of a dynamic texture.
 */
#include "engine/d3d9device/D3D9Texture.h"

#include "engine/common/RoundUp.h"
#include "engine/common/log/LogPrint.h"
#include "engine/kvdyntex/DynamicTextureDx9.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/SlicedMipmap.h"
#include "engine/kvimage/Surface.h"

#include <algorithm>
#include <cstring>

namespace kivo::device {

using namespace d3d;
using common::LogError;
using rm::TextureType;

namespace {

// The index goes to Direct3D unchanged, so a pyramid must store its faces in the order +X, -X, +Y,
// -Y, +Z, -Z.
constexpr uint32_t kCubeFaces = 6;

bool LogFailure(const char *reason) {
    LogError("%s", reason);
    return false;
}

// Returns null if there is no such surface, and that level is then not filled. The pointer owns
// nothing, so `levels` must keep the surface alive while it is used.
const image::SurfaceData *FindData(const image::Pyramid &levels, uint32_t level, uint32_t face) {
    const std::shared_ptr<image::Surface> surface = levels.GetSurface(level, face);
    return surface ? surface->GetData().get() : nullptr;
}

} // namespace

// The pixels of an image. Their size comes from a file, and may differ from the texture's.
struct D3D9Texture::Pixels {
    explicit Pixels(const image::SurfaceData &data) : Pixels(data, 1, 0) {}
    explicit Pixels(const image::VolumeData &data) : Pixels(data, data.GetDepth(), data.GetSlicePitch()) {}

    D3DBOX PlaceAt(uint32_t x, uint32_t y, uint32_t z) const { return {x, y, x + width, y + height, z, z + depth}; }

    // Copies row by row. For compressed formats, these are rows of blocks.
    void CopyTo(const D3DLOCKED_BOX &locked, const D3DBOX &box) const {
        uint32_t blockWidth = 1, blockHeight = 1;
        if (format.IsCompressed()) format.GetBlockSize(blockWidth, blockHeight);
        // Copies only what both the image and the box cover. A larger image is cropped, and a
        // smaller one leaves the rest of the box as it was.
        const size_t rowSize = format.GetDataSize(std::min(width, box.Right - box.Left), 1, 0);
        // A pitch of 0 means that the rows follow each other without gaps.
        const size_t rowPitch = pitch ? pitch : format.GetDataSize(width, 1, 0);
        // With blocks of height 4, a height of 10 gives 3 rows, the last one partly used.
        const size_t rows = common::DivideUp(std::min(height, box.Bottom - box.Top), blockHeight);
        for (size_t slice = 0; slice < std::min(depth, box.Back - box.Front); ++slice)
            for (size_t row = 0; row < rows; ++row) {
                const size_t from = slice * slicePitch + row * rowPitch;
                // The data may be shorter than its dimensions promise. Copying stops at the first
                // row that is not completely there, so nothing is read past the end.
                if (from + rowSize > bytes.size()) return;
                std::memcpy(locked.pBits + slice * locked.SlicePitch + row * locked.RowPitch, &bytes[from], rowSize);
            }
    }

    // Refers to the image's own memory, so this object must not outlive the image.
    std::span<const uint8_t> bytes;
    image::PixelFormat format;
    uint32_t width, height, depth;
    uint32_t pitch, slicePitch;

private:
    Pixels(const auto &data, uint32_t depth, uint32_t slicePitch)
        : bytes(data.GetData(), data.GetSize()), format(data.GetPixelFormat()), width(data.GetWidth()),
          height(data.GetHeight()), depth(depth), pitch(data.GetPitch()), slicePitch(slicePitch) {}
};

// --- Making it

D3D9Texture::~D3D9Texture() {
    if (native_) LogError("D3D9Texture leaked.");
}

bool D3D9Texture::DoInitialize(rm::ResourceUsage, const rm::TextureDesc &desc) {
    const TextureType type = GetTextureType();
    if (type == TextureType::Array) return LogFailure("DirectX 9 don't support texture array");
    if (const image::Pyramid *levels = desc.levels.get()) {
        if (type == TextureType::Dynamic) return LogFailure("Unsupport pyramid type");
        if (levels->GetLevelCount() != 1 && levels->GetLevelCount() != levels->GetFullMipCount())
            common::LogWarning("Pyramid mipmap level is not completed!");
    } else if (format_.IsCompressed()) {
        return LogFailure("Don't create empty compressed texture!");
    }
    if (!ToD3D(format_)) {
        LogError("Dx9 don't support texture format %s", format_.ToString().c_str());
        return false;
    }
    if (type == TextureType::Cube && GetWidth() != GetHeight())
        return LogFailure("[D3D9Texture::DoInitialize]Cube texture width and height must be the same.");
    CreateNative();
    // CreateNative shows a failure only by leaving native_ null. This also happens for a Dynamic
    // texture, for which it has no branch.
    if (!native_) return false;
    // A level that can't be filled is logged, but the initialization still succeeds.
    if (desc.levels && type == TextureType::Plain) Init2D(*desc.levels);
    if (desc.levels && type == TextureType::Cube) InitCube(*desc.levels);
    if (desc.levels && type == TextureType::Volume) Init3D(*desc.levels);
    return true;
}

// No pixels are copied. Both objects hold the same native texture with all its levels, so a change
// to one shows in the other.
void D3D9Texture::InitTopLevelView(const D3D9Texture &texture) {
    isView_ = true;
    native_ = texture.native_;
    SetTopLevelShape(texture);
}

void D3D9Texture::CreateNative() {
    const bool isDepth = IsDepthOrStencil(format_);
    const uint32_t usage = isDepth ? D3DUSAGE_DEPTHSTENCIL : IsRenderable() ? D3DUSAGE_RENDERTARGET : 0;
    const D3DFORMAT format = isDepth ? D3DFMT_INTZ : ToD3D(format_); // only this depth format can be sampled
    // Direct3D accepts render targets and depth textures only in the default pool, and such
    // textures must be released before the device is reset. Managed textures survive a reset.
    const D3DPOOL pool = IsRenderable() ? D3DPOOL_DEFAULT : D3DPOOL_MANAGED;
    if (GetTextureType() == TextureType::Plain) {
        Ref<IDirect3DTexture9> made;
        Check(device_.CreateTexture(GetWidth(), GetHeight(), levelCount_, usage, format, pool, &made));
        native_ = std::move(made);
    } else if (GetTextureType() == TextureType::Cube) {
        Ref<IDirect3DCubeTexture9> made;
        Check(device_.CreateCubeTexture(GetWidth(), levelCount_, usage, format, pool, &made));
        native_ = std::move(made);
    } else if (GetTextureType() == TextureType::Volume) {
        Ref<IDirect3DVolumeTexture9> made;
        Check(
            device_.CreateVolumeTexture(GetWidth(), GetHeight(), GetDepth(), levelCount_, usage, format, pool, &made));
        native_ = std::move(made);
    }
}

// dynamic_ does not own the texture, so it must be kept alive elsewhere. Null or another kind of
// dynamic texture gives false.
bool D3D9Texture::InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) {
    dynamic_ = dynamic_cast<const dyntex::DynamicTextureDx9 *>(texture.get());
    return dynamic_ != nullptr;
}

// --- Filling it

D3DBOX D3D9Texture::GetLevelBox(uint32_t level) const {
    return {0, 0, GetLevelWidth(level), GetLevelHeight(level), 0, GetLevelDepth(level)};
}

void D3D9Texture::Init2D(const image::Pyramid &levels) {
    // Write also returns false if the pixel formats differ, so the message does not always mean a
    // failed lock.
    for (uint32_t level = 0; level < levelCount_; ++level)
        if (const auto *data = FindData(levels, level, 0); data && !Write(level, 0, GetLevelBox(level), Pixels(*data)))
            LogError("[D3D9Texture::Init2D]Failed to lock native_tex miplevel %d", int(level));
}

void D3D9Texture::InitCube(const image::Pyramid &levels) {
    for (uint32_t level = 0; level < levelCount_; ++level)
        for (uint32_t face = 0; face < kCubeFaces; ++face) {
            const image::SurfaceData *data = FindData(levels, level, face);
            if (data && !Write(level, face, GetLevelBox(level), Pixels(*data)))
                LogError("[D3D9Texture::InitCube]Failed to lock native_tex face %d miplevel %d", int(face), int(level));
        }
}

void D3D9Texture::Init3D(const image::Pyramid &levels) {
    for (uint32_t level = 0; level < levelCount_; ++level) {
        // Levels of another kind, or without a volume, are skipped without a message.
        const auto *slices = dynamic_cast<const image::SlicedMipmap *>(levels.GetLevel(level).get());
        if (slices && slices->GetVolume() && !Write(level, 0, GetLevelBox(level), Pixels(*slices->GetVolume())))
            LogError("[D3D9Texture::Init3D]Failed to lock native_tex miplevel %d", int(level));
    }
}

void D3D9Texture::Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool) {
    // The box gets the size of the image, so the whole image has to fit into the level at this
    // position.
    const Pixels pixels(data);
    if (!Write(level, 0, pixels.PlaceAt(x, y, 0), pixels)) LogError("[D3D9Texture::Update2D]Failed.");
}

void D3D9Texture::UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                             bool) {
    const Pixels pixels(data);
    if (!Write(level, face, pixels.PlaceAt(x, y, 0), pixels)) LogError("[D3D9Texture::UpdateCube]Failed.");
}

void D3D9Texture::Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data, bool) {
    const Pixels pixels(data);
    if (!Write(level, 0, pixels.PlaceAt(x, y, z), pixels)) LogError("[D3D9Texture::Update3D]Failed.");
}

bool D3D9Texture::Write(uint32_t level, uint32_t face, const D3DBOX &box, const Pixels &pixels) {
    // Nothing is converted, so pixels in another format are refused before anything is locked.
    if (pixels.format != format_) return false;
    if (GetTextureType() == TextureType::Volume) {
        auto &volume = static_cast<IDirect3DVolumeTexture9 &>(*native_);
        D3DLOCKED_BOX locked;
        if (Failed(volume.LockBox(level, &locked, &box, 0))) return false;
        pixels.CopyTo(locked, box);
        Check(volume.UnlockBox(level));
        return true;
    }
    const RECT rect{int(box.Left), int(box.Top), int(box.Right), int(box.Bottom)};
    const Ref<IDirect3DSurface9> surface = GetSurface(level, face);
    D3DLOCKED_RECT locked;
    if (!surface || Failed(surface->LockRect(&locked, &rect, 0))) return false;
    // A surface is handled as a box with one slice, so its slice pitch of 0 has no effect.
    pixels.CopyTo({locked.Pitch, 0, locked.pBits}, {box.Left, box.Top, box.Right, box.Bottom, 0, 1});
    Check(surface->UnlockRect());
    return true;
}

// --- Using it

const Ref<IDirect3DBaseTexture9> &D3D9Texture::GetNativeTexture() const {
    // Both operands must be lvalues of the same type, or the result would refer to a temporary.
    return dynamic_ ? dynamic_->GetTexture() : native_;
}

// Must not be called for a volume texture, because the cast takes everything but a cube for a
// plain texture, nor while native_ is null. If Direct3D refuses, the result is null, so callers
// have to test it.
Ref<IDirect3DSurface9> D3D9Texture::GetSurface(uint32_t level, uint32_t face) const {
    Ref<IDirect3DSurface9> surface;
    if (GetTextureType() == TextureType::Cube)
        Check(static_cast<IDirect3DCubeTexture9 &>(*native_).GetCubeMapSurface(face, level, &surface));
    else
        Check(static_cast<IDirect3DTexture9 &>(*native_).GetSurfaceLevel(level, &surface));
    return surface;
}

} // namespace kivo::device
