#pragma once

#include "platform/d3d9/Direct3D9.h"
#include "platform/d3d9/Resources.h"

namespace platform::d3d9 {

// Draws into a window. Any thread may create resources; everything else is for the thread that created the device.
//
// Depth ranges from 0 to 1, pixel centers are at whole numbers, and the first row of every image is the top one. The
// device keeps a reference to everything that is bound. Setting a state only stores it; the next draw sends what has
// changed. Hot path.
class IDirect3DDevice9 {
public:
    virtual ~IDirect3DDevice9() = default;

    // --- The window

    // Returns an error while the device is lost, as do Present and GetRenderTargetData. Draws, copies and states are
    // accepted then, but nothing is drawn.
    virtual HRESULT TestCooperativeLevel() = 0;
    // Creates new surfaces for the window, and makes them the targets. Resets all states to their defaults, and unbinds
    // everything else. Fails while there are other references to the old surfaces. After a failure, the device is lost
    // until a reset succeeds.
    virtual HRESULT Reset(D3DPRESENT_PARAMETERS *parameters) = 0;
    // Shows the back buffer, stretched to the window.
    virtual HRESULT Present() = 0;
    virtual HRESULT BeginScene() = 0;
    virtual HRESULT EndScene() = 0;

    // --- Resources

    virtual HRESULT CreateVertexBuffer(uint32_t size, D3DPOOL pool, Ref<IDirect3DVertexBuffer9> *buffer) = 0;
    virtual HRESULT CreateIndexBuffer(uint32_t size, D3DFORMAT format, D3DPOOL pool,
                                      Ref<IDirect3DIndexBuffer9> *buffer) = 0;
    virtual HRESULT CreateTexture(uint32_t width, uint32_t height, uint32_t levels, uint32_t usage, D3DFORMAT format,
                                  D3DPOOL pool, Ref<IDirect3DTexture9> *texture) = 0;
    virtual HRESULT CreateCubeTexture(uint32_t edge, uint32_t levels, uint32_t usage, D3DFORMAT format, D3DPOOL pool,
                                      Ref<IDirect3DCubeTexture9> *texture) = 0;
    virtual HRESULT CreateVolumeTexture(uint32_t width, uint32_t height, uint32_t depth, uint32_t levels,
                                        uint32_t usage, D3DFORMAT format, D3DPOOL pool,
                                        Ref<IDirect3DVolumeTexture9> *texture) = 0;
    // If the driver does not support the number of samples, the next higher one is used, or the highest.
    virtual HRESULT CreateRenderTarget(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) = 0;
    virtual HRESULT CreateDepthStencilSurface(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) = 0;
    // Creates a surface in system memory, for GetRenderTargetData.
    virtual HRESULT CreateOffscreenPlainSurface(uint32_t width, uint32_t height, D3DFORMAT format,
                                                Ref<IDirect3DSurface9> *surface) = 0;
    // The elements end with D3DDECL_END.
    virtual HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9 *elements,
                                            Ref<IDirect3DVertexDeclaration9> *declaration) = 0;
    // Accepts only byte code from D3DXCompileShader.
    virtual HRESULT CreateVertexShader(std::string_view byteCode, Ref<IDirect3DVertexShader9> *shader) = 0;
    virtual HRESULT CreatePixelShader(std::string_view byteCode, Ref<IDirect3DPixelShader9> *shader) = 0;
    // Links the two shaders in advance, so that the first draw with them does not have to wait for the driver. For any
    // thread that does not draw.
    virtual void PrepareShaders(const IDirect3DVertexShader9 &vertex, const IDirect3DPixelShader9 &pixel) = 0;

    // --- Targets

    // Any target may be null, even the first. Setting the first target, or a depth surface while there is none, resets
    // the viewport and the scissor rectangle to the whole surface.
    virtual HRESULT SetRenderTarget(uint32_t index, const Ref<IDirect3DSurface9> &surface) = 0;
    virtual HRESULT SetDepthStencilSurface(const Ref<IDirect3DSurface9> &surface) = 0;
    virtual HRESULT GetRenderTarget(uint32_t index, Ref<IDirect3DSurface9> *surface) = 0;
    virtual HRESULT GetDepthStencilSurface(Ref<IDirect3DSurface9> *surface) = 0;
    // Clears only inside the viewport and, if the scissor test is on, inside the scissor rectangle. Ignores write
    // masks.
    virtual HRESULT Clear(uint32_t flags, uint32_t argb, float depth, uint32_t stencil) = 0;

    // These copy colors or depths on the GPU. Without a rectangle, they copy the whole source. UpdateSurface keeps the
    // size and copies to the top left corner, StretchRect fills the destination.
    virtual HRESULT UpdateSurface(IDirect3DSurface9 &source, const RECT *rect, IDirect3DSurface9 &destination) = 0;
    virtual HRESULT StretchRect(IDirect3DSurface9 &source, const RECT *rect, IDirect3DSurface9 &destination) = 0;
    // Copies to an offscreen plain surface of the same size and format. The source must not be multisampled. Waits for
    // the GPU.
    virtual HRESULT GetRenderTargetData(IDirect3DSurface9 &source, IDirect3DSurface9 &destination) = 0;

    // --- States

    virtual HRESULT SetViewport(const D3DVIEWPORT9 &viewport) = 0;
    virtual HRESULT SetScissorRect(const RECT &rect) = 0;
    virtual HRESULT SetRenderState(D3DRENDERSTATETYPE state, uint32_t value) = 0;
    // Vertex and pixel shader use the same samplers.
    virtual HRESULT SetSamplerState(uint32_t sampler, D3DSAMPLERSTATETYPE state, uint32_t value) = 0;
    virtual HRESULT SetTexture(uint32_t sampler, const Ref<IDirect3DBaseTexture9> &texture) = 0;

    virtual HRESULT SetVertexShader(const Ref<IDirect3DVertexShader9> &shader) = 0;
    virtual HRESULT SetPixelShader(const Ref<IDirect3DPixelShader9> &shader) = 0;
    // These set `count` registers, starting with `first`.
    virtual HRESULT SetVertexShaderConstantB(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetVertexShaderConstantI(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetVertexShaderConstantF(uint32_t first, const float *values, uint32_t count) = 0;
    virtual HRESULT SetPixelShaderConstantB(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetPixelShaderConstantI(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetPixelShaderConstantF(uint32_t first, const float *values, uint32_t count) = 0;

    // --- Draws

    // Shader inputs that the vertices do not have are read as (0, 0, 0, 1).
    virtual HRESULT SetVertexDeclaration(const Ref<IDirect3DVertexDeclaration9> &declaration) = 0;
    virtual HRESULT SetStreamSource(uint32_t stream, const Ref<IDirect3DVertexBuffer9> &buffer, uint32_t offset,
                                    uint32_t stride) = 0;
    virtual HRESULT SetStreamSourceFreq(uint32_t stream, uint32_t frequency) = 0;
    virtual HRESULT SetIndices(const Ref<IDirect3DIndexBuffer9> &buffer) = 0;
    virtual HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, uint32_t firstVertex, uint32_t primitiveCount) = 0;
    // The range of the vertices is only a hint.
    virtual HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, int32_t baseVertex, uint32_t minVertex,
                                         uint32_t vertexCount, uint32_t firstIndex, uint32_t primitiveCount) = 0;
    // Returns the driver's errors about the shaders, after a draw that failed. The line numbers are those of the
    // translated shader.
    virtual std::string GetShaderErrors() const = 0;
};

// Simulates a lost device, to test how a program recovers. On this system, no device is lost otherwise.
struct Loss {
    uint32_t polls = 0;         // calls of TestCooperativeLevel that find it not yet ready for a reset
    uint32_t failedResets = 0;  // number of resets that fail after that
    bool isDriverError = false; // the polls return a driver error
};
// Makes the calling thread's device lose everything that it has on the GPU. False if there is no device.
bool LoseDevice(const Loss &loss = {});

} // namespace platform::d3d9
