#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/RenderStates.h"

namespace kivo::device {

class BufferHolder;
class GLES2Pipeline;
class GLES2SwapChain;

// The device on OpenGL. Every operation runs at once, on the thread that has the main context.
class GLES2Device : public KivoDevice {
public:
    GLES2Device();
    ~GLES2Device() override;

    bool Initialize(SwapChainParam &param) override;
    // Gives the loader thread a context, if it may create resources.
    void SetupThreads(const LoaderThread &loader) override;
    DeviceState GetDeviceState() override;

    void ApplyRenderState(uint32_t id, uint32_t value) override;
    void ApplySamplerState(uint32_t unit, uint32_t id, uint32_t value) override;
    void SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) override;
    uint32_t GetSamplerCount() const override { return uint32_t(units_.size()); }
    void ResetStates() override;
    void SetScissor(const math3d::IntRect &rect) override { states_.SetScissor(rect); }
    math3d::IntRect GetScissor() const override { return states_.GetScissor(); }
    bool SetViewport(const Viewport &viewport) override;
    Viewport GetViewport() const override { return states_.GetViewport(); }

    std::shared_ptr<fx::IPipeline> LoadPipeline(const char *data, uint32_t size, fx::PipelineContext *context) override;
    std::shared_ptr<fx::IPipeline> CompilePipeline(const std::shared_ptr<fx::ShaderSource> &vertex,
                                                   const std::shared_ptr<fx::ShaderSource> &pixel,
                                                   fx::PipelineContext *context) override;
    void SetPipeline(const std::shared_ptr<fx::IPipeline> &pipeline) override;

    using KivoDevice::Clear;
    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) override;
    void Draw(const std::shared_ptr<DrawParam> &param, bool clone = false) override;
    void FlushForDepthBuffer() override;

    bool SetBackBufferSize(uint32_t width, uint32_t height) override;
    void ReCreateFrameBuffer() override;
    void InvalidateFBO() override;

    std::shared_ptr<IVertexFormat> CreateVertexFormat(const StreamAssignment &assignment) override;
    bool IsTextureFormatSupported(image::PixelFormat format) const override;
    image::PixelFormat GetColorFormat(bool alpha) const override;
    uint32_t ConvertColor(uint32_t argb) const override;
    DeviceKind GetDeviceKind() const override { return DeviceKind::OpenGL; }
    std::shared_ptr<fx::DefineMap> GetDefineMap() override { return defines_; }
    const char *GetShaderSuffix() const override;
    const char *GetShaderFileInfix() const override;
    uint32_t GetDefaultShadowCount() const override { return 1; }

    std::unique_ptr<rm::KVResourceImpl> CreateResourceImpl(rm::ResourceType type) override;
    std::unique_ptr<rm::RenderTargetImpl> CreateRenderTargetImpl() override;
    std::shared_ptr<dyntex::IDynamicTexture> CreateDynamicTexture() override;
    std::unique_ptr<rm::RenderSurfaceImpl> CreateTextureSurfaceImpl(rm::TextureImpl &texture, uint32_t level,
                                                                    uint32_t face) override;
    bool NeedsMemoryCopy(rm::ResourceType) const override { return false; }

protected:
    void DrawVertice(const DrawVerticeParam &param) override;
    void DrawIndice(const DrawIndiceParam &param) override;
    void DrawCloneIndice(const DrawIndiceParam &param) override;
    void DrawIndiceInstance(const DrawIndiceInstanceParam &param) override;

    DeviceState DoResetDevice() override;
    void ForgetDeviceObjects() override;
    bool DoSetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain) override;
    void DoSetRenderTarget(rm::RenderTargetImpl *target) override;
    void DoCopyTargetToTexture(const TargetCopy &copy, rm::TextureImpl &texture) override;
    void DoCopyTargetToSurface(rm::RenderSurfaceImpl &) override {}
    void DoBeginRender() override;
    void DoEndRender(uint32_t frame) override;

private:
    struct TextureUnit {
        std::shared_ptr<rm::KVResource> resource;
        GLES2Texture *texture = nullptr; // of this frame
        SamplerStates states{};
    };

    void CommitTextures();
    void ApplyTextures(const DrawParam &param);
    void CountBlendedVertices(const DrawParam &param);
    bool SetupStreams(const DrawVerticeParam &param);
    void WarnOfMissing(uint64_t locations, const DrawParam &param);
    [[gnu::format(printf, 2, 3)]] void WarnOnce(const char *format, ...);
    void SetInstanceDivisors(const IVertexFormat &format, uint32_t divisor);
    void DrawElements(const DrawIndiceParam &param, uint32_t instances = 0);

    RenderStates states_;
    std::vector<TextureUnit> units_; // none before the first ResetStates with a context
    std::shared_ptr<GLES2Pipeline> pipeline_;
    std::shared_ptr<GLES2SwapChain> swapChain_;
    std::shared_ptr<fx::DefineMap> defines_;
    gl::GLuint framebuffer_ = 0; // that draws go to
    bool adreno_ = false;
    uint32_t blendedVertices_ = 0;   // since the last flush on an Adreno
    std::set<std::string> warnings_; // that were written
};

} // namespace kivo::device
