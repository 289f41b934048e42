/*
 * Connects the Direct3D resource classes to the Buffer, Image and Shader objects that do the work.
 * Calls are forwarded, and failures become HRESULT values. Surfaces and textures share ownership
 * of one Image, so a lock taken through either one acts on the same pixels.
 */
#include "platform/d3d9/Resources.h"

#include "platform/d3d9/gl/Buffer.h"
#include "platform/d3d9/gl/Image.h"
#include "platform/d3d9/gl/Program.h"

namespace platform::d3d9 {
namespace {

// Negative coordinates turn into very large ones, which are refused.
HRESULT LockFlat(Image &image, Image::Part part, D3DLOCKED_RECT *locked, const RECT *rect, uint32_t flags) {
    D3DBOX box;
    // A flat image is a box one slice deep, from 0 to 1. Without a rectangle, a null box is passed
    // on instead. A left edge of -1 becomes 4294967295.
    if (rect) box = {uint32_t(rect->left), uint32_t(rect->top), uint32_t(rect->right), uint32_t(rect->bottom), 0, 1};
    D3DLOCKED_BOX bits;
    const HRESULT result = image.Lock(part, rect ? &box : nullptr, flags, bits);
    *locked = {bits.RowPitch, bits.pBits};
    return result;
}

} // namespace

BufferResource::BufferResource(std::unique_ptr<Buffer> buffer) : buffer_(std::move(buffer)) {}
// Defined here because the header only declares Buffer, and unique_ptr needs the complete type to
// delete it. The same holds for ShaderResource.
BufferResource::~BufferResource() = default;

HRESULT BufferResource::Lock(uint32_t offset, uint32_t size, void **data, uint32_t /*flags*/) {
    *data = buffer_->Lock(offset, size);
    return *data ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT BufferResource::Unlock() { return buffer_->Unlock() ? D3D_OK : D3DERR_INVALIDCALL; }

IDirect3DIndexBuffer9::IDirect3DIndexBuffer9(std::unique_ptr<Buffer> buffer, D3DFORMAT format)
    : BufferResource(std::move(buffer)), format(format) {}

D3DSURFACE_DESC IDirect3DSurface9::GetDesc() const {
    // Right and Bottom serve as width and height, which relies on the box starting at 0.
    const D3DBOX whole = image_->GetBox(level);
    return {whole.Right, whole.Bottom, D3DFORMAT(image_->shape.format->code), image_->shape.samples};
}

HRESULT IDirect3DSurface9::LockRect(D3DLOCKED_RECT *locked, const RECT *rect, uint32_t flags) {
    return LockFlat(*image_, {level, face}, locked, rect, flags);
}

HRESULT IDirect3DSurface9::UnlockRect() { return image_->Unlock({level, face}); }

void IDirect3DBaseTexture9::GenerateMipSubLevels() { image_->RegenerateMipmaps(); }

HRESULT IDirect3DBaseTexture9::GetSurface(uint32_t level, uint32_t face, Ref<IDirect3DSurface9> *surface) const {
    // On failure the caller's reference stays as it was. Each success makes a new surface object,
    // so two calls for the same level give different pointers. The surface keeps the image alive
    // after the texture is gone.
    if (!image_->Has({level, face})) return D3DERR_INVALIDCALL;
    *surface = std::make_shared<IDirect3DSurface9>(image_, level, face);
    return D3D_OK;
}

HRESULT IDirect3DTexture9::LockRect(uint32_t level, D3DLOCKED_RECT *locked, const RECT *rect, uint32_t flags) {
    return LockFlat(*image_, {level}, locked, rect, flags);
}

HRESULT IDirect3DTexture9::UnlockRect(uint32_t level) { return image_->Unlock({level}); }

HRESULT IDirect3DVolumeTexture9::LockBox(uint32_t level, D3DLOCKED_BOX *locked, const D3DBOX *box, uint32_t flags) {
    // Needs no LockFlat, since box and slice pitch are already in the form that Image uses.
    return image_->Lock({level}, box, flags, *locked);
}

HRESULT IDirect3DVolumeTexture9::UnlockBox(uint32_t level) { return image_->Unlock({level}); }

// The byte code is copied into a string, so the caller may free its own afterwards.
ShaderResource::ShaderResource(std::string_view byteCode, std::unique_ptr<Shader> shader)
    : byteCode_(byteCode), shader_(std::move(shader)) {}
ShaderResource::~ShaderResource() = default;

} // namespace platform::d3d9
