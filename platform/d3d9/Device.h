#pragma once

#include "platform/d3d9/Direct3D9.h"
#include "platform/d3d9/Resources.h"

namespace platform::d3d9 {

// Draws into a window. Any thread may create; all else is for the thread that made the device.
//
// Depth runs from 0 to 1, pixel centres lie on whole numbers, and the first row of every picture is its top. The device
// keeps a reference to all that is bound. Setting a state only notes it; a draw sends what has changed. Hot.
class IDirect3DDevice9 {
public:
    virtual ~IDirect3DDevice9() = default;

    // --- The window

    // While it is lost the device takes all calls and draws nothing.
    virtual HRESULT TestCooperativeLevel() = 0;
    // New surfaces for the window; all states are the first ones again, and nothing is bound. Refused while somebody
    // holds the old surfaces. After a failure the device waits for another try.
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
    // A number of samples that the driver lacks becomes the nearest that it has.
    virtual HRESULT CreateRenderTarget(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) = 0;
    virtual HRESULT CreateDepthStencilSurface(const D3DSURFACE_DESC &desc, Ref<IDirect3DSurface9> *surface) = 0;
    // In system memory, for GetRenderTargetData.
    virtual HRESULT CreateOffscreenPlainSurface(uint32_t width, uint32_t height, D3DFORMAT format,
                                                Ref<IDirect3DSurface9> *surface) = 0;
    // The elements end with D3DDECL_END.
    virtual HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9 *elements,
                                            Ref<IDirect3DVertexDeclaration9> *declaration) = 0;
    // From what D3DXCompileShader gave; anything else is refused.
    virtual HRESULT CreateVertexShader(std::string_view byteCode, Ref<IDirect3DVertexShader9> *shader) = 0;
    virtual HRESULT CreatePixelShader(std::string_view byteCode, Ref<IDirect3DPixelShader9> *shader) = 0;
    // Does what the first draw with the two would wait for. For any thread that does not draw.
    virtual void PrepareShaders(const IDirect3DVertexShader9 &vertex, const IDirect3DPixelShader9 &pixel) = 0;

    // --- Targets

    // Any of them may be null, also the first. Setting the first, or a depth surface without one, makes viewport and
    // scissor rectangle those of the whole surface.
    virtual HRESULT SetRenderTarget(uint32_t index, const Ref<IDirect3DSurface9> &surface) = 0;
    virtual HRESULT SetDepthStencilSurface(const Ref<IDirect3DSurface9> &surface) = 0;
    virtual HRESULT GetRenderTarget(uint32_t index, Ref<IDirect3DSurface9> *surface) = 0;
    virtual HRESULT GetDepthStencilSurface(Ref<IDirect3DSurface9> *surface) = 0;
    // Stops at the viewport and, with the scissor test, at its rectangle. Write masks do not count.
    virtual HRESULT Clear(uint32_t flags, uint32_t argb, float depth, uint32_t stencil) = 0;

    // Copies on the GPU, of colours or of depths; without a rectangle, of the whole source. The first one keeps the
    // size and begins at the top left, the second one fills the destination.
    virtual HRESULT UpdateSurface(IDirect3DSurface9 &source, const RECT *rect, IDirect3DSurface9 &destination) = 0;
    virtual HRESULT StretchRect(IDirect3DSurface9 &source, const RECT *rect, IDirect3DSurface9 &destination) = 0;
    // Into a plain surface of the same size and format. Not from one with samples. Waits for the GPU.
    virtual HRESULT GetRenderTargetData(IDirect3DSurface9 &source, IDirect3DSurface9 &destination) = 0;

    // --- States

    virtual HRESULT SetViewport(const D3DVIEWPORT9 &viewport) = 0;
    virtual HRESULT SetScissorRect(const RECT &rect) = 0;
    virtual HRESULT SetRenderState(D3DRENDERSTATETYPE state, uint32_t value) = 0;
    // Both stages read the same samplers.
    virtual HRESULT SetSamplerState(uint32_t sampler, D3DSAMPLERSTATETYPE state, uint32_t value) = 0;
    virtual HRESULT SetTexture(uint32_t sampler, const Ref<IDirect3DBaseTexture9> &texture) = 0;

    virtual HRESULT SetVertexShader(const Ref<IDirect3DVertexShader9> &shader) = 0;
    virtual HRESULT SetPixelShader(const Ref<IDirect3DPixelShader9> &shader) = 0;
    // `count` registers, from `first` on.
    virtual HRESULT SetVertexShaderConstantB(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetVertexShaderConstantI(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetVertexShaderConstantF(uint32_t first, const float *values, uint32_t count) = 0;
    virtual HRESULT SetPixelShaderConstantB(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetPixelShaderConstantI(uint32_t first, const int32_t *values, uint32_t count) = 0;
    virtual HRESULT SetPixelShaderConstantF(uint32_t first, const float *values, uint32_t count) = 0;

    // --- Draws

    // An input of the shader that the vertices lack reads (0, 0, 0, 1).
    virtual HRESULT SetVertexDeclaration(const Ref<IDirect3DVertexDeclaration9> &declaration) = 0;
    virtual HRESULT SetStreamSource(uint32_t stream, const Ref<IDirect3DVertexBuffer9> &buffer, uint32_t offset,
                                    uint32_t stride) = 0;
    virtual HRESULT SetStreamSourceFreq(uint32_t stream, uint32_t frequency) = 0;
    virtual HRESULT SetIndices(const Ref<IDirect3DIndexBuffer9> &buffer) = 0;
    virtual HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, uint32_t firstVertex, uint32_t primitiveCount) = 0;
    // The range of the vertices is only a hint.
    virtual HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, int32_t baseVertex, uint32_t minVertex,
                                         uint32_t vertexCount, uint32_t firstIndex, uint32_t primitiveCount) = 0;
    // After a draw that failed: what the driver has against its shaders. Its lines are those of their translation.
    virtual std::string GetShaderErrors() const = 0;
};

// Nothing takes the screen from a program here. This does, so that the way back can be tried.
struct Loss {
    uint32_t polls = 0;         // calls of TestCooperativeLevel that find it not yet ready for a reset
    uint32_t failedResets = 0;  // of those that come after that
    bool isDriverError = false; // what the polls answer
};
// The calling thread's device loses all that it has on the GPU. False when there is none.
bool LoseDevice(const Loss &loss = {});

} // namespace platform::d3d9
