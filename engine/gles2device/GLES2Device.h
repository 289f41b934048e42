#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/device/RenderThread.h"
#include "engine/gles2device/GLES2DrawResolver.h"
#include "engine/gles2device/GLES2StatesSnapshot.h"

namespace kivo::device {

class GLES2Pipeline;
class GLES2SwapChain;

// The OpenGL device. It records states and commits resources, and its GLES2CommandExecutor makes the GL calls. In this
// class that happens immediately, on the calling thread, which has the main context. GLES2DeviceWrapper adds a render
// thread.
class GLES2Device : public KivoDevice {
public:
    GLES2Device();
    ~GLES2Device() override;

    bool Initialize(SwapChainParam &param) override;
    // If `loader` is set, gives the loader thread its own context, so that it can create resources.
    void SetupThreads(const LoaderThread &loader) override;
    DeviceState GetDeviceState() override;

    void ApplyRenderState(uint32_t id, uint32_t value) override;
    void ApplySamplerState(uint32_t unit, uint32_t id, uint32_t value) override;
    void SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) override;
    uint32_t GetSamplerCount() const override { return resolver_.GetUnitCount(); }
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
    std::shared_ptr<image::Surface> ReadRenderTarget(rm::KVRenderTarget &target) override;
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
    std::unique_ptr<rm::TextureImpl> CreateTopLevelViewImpl(rm::TextureImpl &texture) override;
    bool NeedsMemoryCopy(rm::ResourceType) const override { return false; }

protected:
    virtual std::unique_ptr<GLES2Pipeline> CreatePipelineObject();
    virtual void Submit(const GLES2Draw &draw);
    // All work for the executor goes through here. Enqueues `work`(executor, data) as a render command, after the
    // states that have changed. `fill` writes the data. `work` must not capture the device.
    template <class Fill, class Work>
    void EnqueueWork(const char *name, size_t dataSize, Fill fill, Work work);
    // Null before initialization.
    const std::shared_ptr<GLES2SwapChain> &GetSwapChain() const { return swapChain_; }

    DeviceState DoResetDevice() override;
    void ForgetDeviceObjects() override;
    bool DoSetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain) override;
    void DoSetRenderTarget(rm::RenderTargetImpl *target) override;
    bool DoCopyTargetToTexture(const TargetCopy &copy, rm::TextureImpl &texture) override;
    bool DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) override;
    void DoBeginRender() override;
    void DoEndRender(uint32_t frame) override;

private:
    // For everything except draws.
    template <class Work>
    void EnqueueWork(const char *name, Work work);
    std::shared_ptr<GLES2Pipeline> NewPipeline();
    bool CanCopy(TargetCopy::Source source, image::PixelFormat format) const;

    GLES2StatesSnapshot states_;
    GLES2DrawResolver resolver_{GetMissingInputs()}; // has no units until ResetStates is called with a context
    std::shared_ptr<GLES2Pipeline> pipeline_;
    // The last draw, without its attributes. Its pipeline is null if the next draw cannot repeat it and needs
    // Resolve().
    GLES2Draw lastDraw_;
    std::shared_ptr<GLES2SwapChain> swapChain_;
    std::shared_ptr<fx::DefineMap> defines_;
    GLES2CommandExecutor::Driver driver_;
    alignas(64) GLES2CommandExecutor executor_; // used by the render thread
};

template <class Fill, class Work>
void GLES2Device::EnqueueWork(const char *name, size_t dataSize, Fill fill, Work work) {
    const size_t statesSize = states_.GetSize();
    auto fillAll = [&](std::byte *to) {
        if (statesSize) states_.TakeSnapshot(to);
        fill(to + statesSize);
    };
    EnqueueRenderCommand(name, statesSize + dataSize, fillAll,
                         [&executor = executor_, statesSize, work](const std::byte *data) mutable {
                             if (statesSize) GLES2StatesSnapshot::Replay(data, executor);
                             work(executor, data + statesSize);
                         });
}

} // namespace kivo::device
