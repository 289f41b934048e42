/*
 * Declares the Direct3D 9 device and the records it keeps between draws. Requested values are in
 * `pipeline_`, `textures_`, `scissor_` and `viewport_`; `bound_` describes what Direct3D has at
 * the moment, and `states_` handles render and sampler states. Initialize must succeed before
 * device resources can be created. After a reset, `bound_` no longer describes Direct3D, so
 * DoResetDevice rebuilds it. A new kind of binding needs a place in these records and in the
 * reset.
 */
#pragma once

#include "engine/d3d9device/D3D9States.h"
#include "engine/device/KivoDevice.h"

namespace kivo::device {

class D3D9Pipeline;
class D3D9SwapChain;
struct D3D9Surfaces;

// The Direct3D 9 back end. It stores the requested states, and a draw only sends those that Direct3D does not have yet.
// There is no render thread. Draws are in D3D9DeviceDraw.cpp; targets, copies, and scenes in D3D9DeviceTargets.cpp.
class D3D9Device final : public KivoDevice {
public:
    // If `direct3D` is null, Initialize creates the platform's own.
    explicit D3D9Device(d3d::Ref<d3d::IDirect3D9> direct3D = nullptr);
    ~D3D9Device() override;

    // May change `param`: an adapter index outside the list becomes 0. On failure it logs the
    // reason and returns false.
    bool Initialize(SwapChainParam &param) override;
    DeviceState GetDeviceState() override;
    // Returns the state of the device after the attempt; only Ok means that it can be used again.
    DeviceState Reset(SwapChainParam &param) override;

    // Unknown ids are logged and ignored.
    void ApplyRenderState(uint32_t id, uint32_t value) override;
    void ApplySamplerState(uint32_t sampler, uint32_t id, uint32_t value) override;
    void SetPipeline(const std::shared_ptr<fx::IPipeline> &pipeline) override;
    // A unit beyond the last sampler is ignored without a message. Null empties the unit.
    void SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) override;
    uint32_t GetSamplerCount() const override { return kD3D9SamplerCount; }
    void ResetStates() override;
    // Empty rectangles mean the whole target. Setting a render target also selects the whole target.
    void SetScissor(const math3d::IntRect &rect) override { scissor_ = rect; }
    math3d::IntRect GetScissor() const override { return scissor_; }
    // Only stores the rectangle, so it succeeds even without a device.
    bool SetViewport(const Viewport &viewport) override;
    Viewport GetViewport() const override { return viewport_; }

    using KivoDevice::Clear;
    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) override;
    void Draw(const std::shared_ptr<DrawParam> &param, bool clone = false) override;
    std::shared_ptr<image::Surface> ReadRenderTarget(rm::KVRenderTarget &target) override;
    void BeginEvent(const char16_t *name) override;
    void EndEvent() override { d3d::D3DPERF_EndEvent(); }

    // The context is not used: the pipeline is compiled from `data` before this returns. Null
    // means that there is no device or the compilation failed.
    std::shared_ptr<fx::IPipeline> LoadPipeline(const char *data, uint32_t size, fx::PipelineContext *) override;
    std::shared_ptr<fx::IPipeline> CompilePipeline(const std::shared_ptr<fx::ShaderSource> &vertex,
                                                   const std::shared_ptr<fx::ShaderSource> &pixel,
                                                   fx::PipelineContext *) override;
    std::shared_ptr<IVertexFormat> CreateVertexFormat(const StreamAssignment &assignment) override;
    std::unique_ptr<rm::KVResourceImpl> CreateResourceImpl(rm::ResourceType type) override;
    std::unique_ptr<rm::RenderTargetImpl> CreateRenderTargetImpl() override;
    std::shared_ptr<dyntex::IDynamicTexture> CreateDynamicTexture() override;
    std::unique_ptr<rm::RenderSurfaceImpl> CreateTextureSurfaceImpl(rm::TextureImpl &texture, uint32_t level,
                                                                    uint32_t face) override;
    std::unique_ptr<rm::TextureImpl> CreateTopLevelViewImpl(rm::TextureImpl &texture) override;
    // Holds for every type. For buffers, the managed pool already keeps a copy in system memory,
    // from which Direct3D restores them.
    bool NeedsMemoryCopy(rm::ResourceType) const override { return false; }

    bool IsTextureFormatSupported(image::PixelFormat format) const override;
    image::PixelFormat GetColorFormat(bool alpha) const override;
    // Direct3D 9 colors already have the order ARGB, so 0xFFFF0000 stays opaque red.
    uint32_t ConvertColor(uint32_t argb) const override { return argb; }
    DeviceKind GetDeviceKind() const override { return DeviceKind::Direct3D9; }
    std::shared_ptr<fx::DefineMap> GetDefineMap() override { return defines_; }
    const char *GetShaderSuffix() const override { return ""; }
    const char *GetShaderFileInfix() const override { return "."; }
    uint32_t GetDefaultShadowCount() const override { return 1; }

private:
    // What is currently bound in Direct3D. The pointers can be compared safely: Direct3D holds references to these
    // objects, so their addresses are not reused.
    struct Bound {
        struct Stream {
            const d3d::IDirect3DVertexBuffer9 *buffer = nullptr;
            uint32_t offset = 0, stride = 0;
            // Compares all three fields, so the same buffer with another offset or stride counts
            // as a different binding.
            bool operator==(const Stream &) const = default;
        };

        const d3d::IDirect3DVertexShader9 *vertexShader = nullptr;
        const d3d::IDirect3DPixelShader9 *pixelShader = nullptr;
        const d3d::IDirect3DVertexDeclaration9 *declaration = nullptr;
        const d3d::IDirect3DIndexBuffer9 *indexBuffer = nullptr;
        std::array<Stream, kStreamCount> streams;
        // The braces set every entry to null. Without them, the pointers of a new Bound would be
        // indeterminate, and emptying `bound_` relies on null.
        std::array<const d3d::IDirect3DBaseTexture9 *, kD3D9SamplerCount> textures{};
        std::optional<math3d::IntRect> scissor; // empty: unknown
        // As with the scissor, an empty value means unknown, which differs from a known viewport
        // that covers the whole target.
        std::optional<Viewport> viewport;
        const D3D9Surfaces *target = nullptr; // null: the window
    };

    bool InitDriver();
    void FillCaps(uint32_t adapter);
    // `usage` is 0 for ordinary textures, or a flag such as D3DUSAGE_RENDERTARGET. Returns false
    // while there is no `d3d_`.
    bool HasTextures(uint32_t usage, d3d::D3DFORMAT format) const;
    DeviceState DoResetDevice() override;
    // Must clear every member that points to the device or to objects made with it. A new member
    // of this kind has to be added there.
    void ForgetDeviceObjects() override;

    void UpdateShaders();
    void UpdateScissorAndViewPort();
    void UpdateTextures();
    bool SetupDeclaration(const IVertexFormat *format);
    uint32_t SetupStreams(const BufferSlots *slots, const rm::IndexBufferImpl *indices);
    d3d::HRESULT SetupIndices(const rm::IndexBufferImpl *indices);
    uint32_t SetupDraw(const char *operation, const DrawVerticeParam &param, const rm::IndexBufferImpl *indices);
    bool SetFrequencies(const std::vector<uint16_t> &streams, uint32_t frequency);
    void LogFailedDraw(const char *message) const;
    void DrawIndexed(const DrawIndiceParam &param, uint32_t minIndex, uint32_t vertexCount);
    void DrawVertice(const DrawVerticeParam &param) override;
    void DrawIndice(const DrawIndiceParam &param) override;
    void DrawCloneIndice(const DrawIndiceParam &param) override;
    void DrawIndiceInstance(const DrawIndiceInstanceParam &param) override;

    const D3D9Surfaces &GetBoundSurfaces() const;
    math3d::IntRect GetWholeTarget() const;
    void Bind(const D3D9Surfaces *target);
    d3d::IDirect3DSurface9 *FindCopySource(TargetCopy::Source source) const;
    bool CopySurface(d3d::IDirect3DSurface9 &source, const d3d::RECT *rect, d3d::IDirect3DSurface9 &destination);
    // There is nothing to switch, so any chain is accepted and `swapChain_` stays as it is.
    bool DoSetCurrentSwapChain(const std::shared_ptr<ISwapChain> &) override { return true; }
    void DoSetRenderTarget(rm::RenderTargetImpl *target) override;
    bool DoCopyTargetToTexture(const TargetCopy &copy, rm::TextureImpl &texture) override;
    bool DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) override;
    void DoBeginRender() override;
    void DoEndRender(uint32_t frame) override;

    d3d::IDirect3DDevice9 *device_ = nullptr; // owned by the swap chain
    // Shared ownership keeps the selected pipeline alive even if the caller drops it.
    std::shared_ptr<D3D9Pipeline> pipeline_;
    // This and the viewport hold what was requested. The values that Direct3D has are in `bound_`,
    // so the two can differ until they are sent.
    math3d::IntRect scissor_;
    Viewport viewport_;
    uint32_t unitsInUse_ = 0; // one bit for each unit that has a texture, here or in Direct3D
    bool drawnInScene_ = false;
    // Change it only together with the matching Direct3D call. An entry that wrongly equals a
    // requested value would make a needed call look redundant.
    Bound bound_;
    D3D9States states_;
    // These references keep requested textures alive. Reset empties the array, so callers have to
    // set their textures again afterwards.
    std::array<std::shared_ptr<rm::KVResource>, kD3D9SamplerCount> textures_;

    // May be null until InitDriver creates it. It is kept when the device goes, so a later start
    // can use it again.
    d3d::Ref<d3d::IDirect3D9> d3d_;
    // Not owned. Set by Initialize once the chain is ready; while it is null, Reset returns Lost.
    D3D9SwapChain *swapChain_ = nullptr;
    // Starts at 1 and is replaced by the limit of the chosen adapter in FillCaps, so render
    // targets should be created after that.
    uint32_t maxRenderTargets_ = 1;
    // The pointer is fixed for the life of the device, but the map itself can change, and everyone
    // who got it from GetDefineMap shares it.
    const std::shared_ptr<fx::DefineMap> defines_;
};

} // namespace kivo::device
