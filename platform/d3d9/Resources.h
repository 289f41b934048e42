#pragma once

#include "platform/d3d9/Types.h"

#include <array>
#include <string_view>
#include <vector>

// Resources of a device. Any thread may fill and release them, because that happens only in memory. The thread that
// draws creates the OpenGL objects when it first needs them. Only one lock at a time; unlock on the same thread.

namespace platform::d3d9 {

class Buffer;
class Image;
class Shader;

// --- Buffers

class BufferResource {
public:
    explicit BufferResource(std::unique_ptr<Buffer> buffer);
    ~BufferResource();

    // Size 0 means up to the end. Fails if the range is not inside the buffer.
    HRESULT Lock(uint32_t offset, uint32_t size, void **data, uint32_t flags);
    HRESULT Unlock();

    Buffer &GetBuffer() const { return *buffer_; }

private:
    const std::unique_ptr<Buffer> buffer_;
};

class IDirect3DVertexBuffer9 : public BufferResource {
public:
    using BufferResource::BufferResource;
};

class IDirect3DIndexBuffer9 : public BufferResource {
public:
    IDirect3DIndexBuffer9(std::unique_ptr<Buffer> buffer, D3DFORMAT format);

    const D3DFORMAT format;
};

// --- Images. Render targets cannot be locked, and compressed images only as a whole.

// An image of its own, or one level and face of a texture.
class IDirect3DSurface9 {
public:
    explicit IDirect3DSurface9(std::shared_ptr<Image> image, uint32_t level = 0, uint32_t face = 0)
        : level(level), face(face), image_(std::move(image)) {}

    D3DSURFACE_DESC GetDesc() const;
    HRESULT LockRect(D3DLOCKED_RECT *locked, const RECT *rect, uint32_t flags);
    HRESULT UnlockRect();

    Image &GetImage() const { return *image_; }
    const uint32_t level, face;

private:
    const std::shared_ptr<Image> image_;
};

class IDirect3DBaseTexture9 {
public:
    explicit IDirect3DBaseTexture9(std::shared_ptr<Image> image) : image_(std::move(image)) {}

    // Generates all smaller levels from the first one.
    void GenerateMipSubLevels();

    Image &GetImage() const { return *image_; }

protected:
    HRESULT GetSurface(uint32_t level, uint32_t face, Ref<IDirect3DSurface9> *surface) const;

    const std::shared_ptr<Image> image_;
};

class IDirect3DTexture9 : public IDirect3DBaseTexture9 {
public:
    using IDirect3DBaseTexture9::IDirect3DBaseTexture9;

    HRESULT LockRect(uint32_t level, D3DLOCKED_RECT *locked, const RECT *rect, uint32_t flags);
    HRESULT UnlockRect(uint32_t level);
    HRESULT GetSurfaceLevel(uint32_t level, Ref<IDirect3DSurface9> *surface) { return GetSurface(level, 0, surface); }
};

// The faces are in the order +X, -X, +Y, -Y, +Z, -Z.
class IDirect3DCubeTexture9 : public IDirect3DBaseTexture9 {
public:
    using IDirect3DBaseTexture9::IDirect3DBaseTexture9;

    HRESULT GetCubeMapSurface(uint32_t face, uint32_t level, Ref<IDirect3DSurface9> *surface) {
        return GetSurface(level, face, surface);
    }
};

class IDirect3DVolumeTexture9 : public IDirect3DBaseTexture9 {
public:
    using IDirect3DBaseTexture9::IDirect3DBaseTexture9;

    HRESULT LockBox(uint32_t level, D3DLOCKED_BOX *locked, const D3DBOX *box, uint32_t flags);
    HRESULT UnlockBox(uint32_t level);
};

// --- Vertex layouts and shaders

class IDirect3DVertexDeclaration9 {
public:
    // By usage and usage index. Elements that the vertices do not have are of type D3DDECLTYPE_UNUSED.
    std::array<std::array<D3DVERTEXELEMENT9, kUsageIndexCount>, kUsageCount> elements;
};

class ShaderResource {
public:
    ShaderResource(std::string_view byteCode, std::unique_ptr<Shader> shader);
    ~ShaderResource();

    // The byte code, as it was given.
    std::string_view GetFunction() const { return byteCode_; }

    Shader &GetShader() const { return *shader_; }

private:
    const std::string byteCode_;
    const std::unique_ptr<Shader> shader_;
};

class IDirect3DVertexShader9 : public ShaderResource {
public:
    using ShaderResource::ShaderResource;
};

class IDirect3DPixelShader9 : public ShaderResource {
public:
    using ShaderResource::ShaderResource;
};

} // namespace platform::d3d9
