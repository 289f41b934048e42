#pragma once

#include "platform/d3d9/Device.h"

namespace platform::d3d9 {

// The part of the device that any thread may call. It checks the parameters and creates resources in memory, without
// OpenGL.
class Factory : public IDirect3DDevice9 {
public:
    HRESULT CreateVertexBuffer(uint32_t size, D3DPOOL pool, Ref<IDirect3DVertexBuffer9> *buffer) final;
    HRESULT CreateIndexBuffer(uint32_t size, D3DFORMAT format, D3DPOOL pool, Ref<IDirect3DIndexBuffer9> *buffer) final;
    HRESULT CreateTexture(uint32_t width, uint32_t height, uint32_t levels, uint32_t usage, D3DFORMAT format,
                          D3DPOOL pool, Ref<IDirect3DTexture9> *texture) final;
    HRESULT CreateCubeTexture(uint32_t edge, uint32_t levels, uint32_t usage, D3DFORMAT format, D3DPOOL pool,
                              Ref<IDirect3DCubeTexture9> *texture) final;
    HRESULT CreateVolumeTexture(uint32_t width, uint32_t height, uint32_t depth, uint32_t levels, uint32_t usage,
                                D3DFORMAT format, D3DPOOL pool, Ref<IDirect3DVolumeTexture9> *texture) final;
    HRESULT CreateRenderTarget(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) final;
    HRESULT CreateDepthStencilSurface(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) final;
    HRESULT CreateOffscreenPlainSurface(uint32_t width, uint32_t height, D3DFORMAT format,
                                        Ref<IDirect3DSurface9> *surface) final;
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9 *elements,
                                    Ref<IDirect3DVertexDeclaration9> *declaration) final;
    HRESULT CreateVertexShader(std::string_view byteCode, Ref<IDirect3DVertexShader9> *shader) final;
    HRESULT CreatePixelShader(std::string_view byteCode, Ref<IDirect3DPixelShader9> *shader) final;
};

} // namespace platform::d3d9
