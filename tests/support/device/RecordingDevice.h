/*
 * Offers the engine's device interface without a graphics library behind it, so that drawing code
 * can run in a plain test. The current states live in private members; the protected draw methods
 * copy them into the public `draws`, and the swap chain, a friend, adds its own lines to `calls`
 * through the device. Public fields serve as switches: a test sets them before the call that
 * should behave differently, and some of them are used up or changed by that call.
 */
#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/fx/IPipeline.h"
#include "engine/fx/States.h"

#include <array>
#include <string>
#include <vector>

namespace kivo::tests {

// A pipeline that can be recognized by the names of its source files.
class RecordingPipeline final : public fx::IPipeline {
public:
    // Takes the two file names joined by CompilePipeline, or the bytes that were given to
    // LoadPipeline.
    explicit RecordingPipeline(std::string sources) : name(std::move(sources)) {}

    const std::string name; // "water.vs water.ps"

    void BindParams(const fx::ParamVector &, const fx::SamplerTextures &) override {}
    // Replaces the list from the call before, so only the latest one can be checked; the sampler
    // textures are not kept.
    void CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &) override { committed = params; }
    void ExportParams(fx::Effect *) override {}
    std::shared_ptr<char> ToBinary(uint32_t *size) override;

    fx::ParamVector committed; // parameters of the last pass that was applied
};

// A device that draws nothing and records everything. To test code that draws, check `draws`, and the order of `calls`:
//
//     RecordingDevice device;
//     renderer.RenderFrame();
//     ASSERT_EQ(device.draws.size(), 1u);
//     EXPECT_EQ(device.draws[0].renderStates[fx::RS_Blend], 1u);
class RecordingDevice : public device::KivoDevice {
public:
    using Units = std::vector<std::shared_ptr<rm::KVResource>>;
    using SamplerStates = std::array<uint32_t, fx::kSamplerStateCount>;

    // A draw call, with all states that were set at that time.
    struct DrawCall {
        std::string operation; // "DrawIndice"
        // A clone made at the time of the draw, since the caller keeps its own object and may go
        // on using it.
        std::shared_ptr<device::DrawParam> param;
        // Null if no pipeline was set before the draw, or none since ForgetDeviceObjects.
        std::shared_ptr<fx::IPipeline> pipeline;
        std::array<uint32_t, fx::kRenderStateCount> renderStates;
        // The first index is the sampler, the second the id of the state.
        std::vector<SamplerStates> samplerStates;
        // Has an entry for each of the kSamplerCount units, null where no texture is set.
        Units textures;
        // Shares ownership, so the target lives at least as long as this entry.
        std::shared_ptr<rm::KVRenderTarget> target;
        device::Viewport viewport;
        math3d::IntRect scissor;
    };

    // Gives the size of the tables for samplers and textures, and the limit that their setters
    // check.
    static constexpr uint32_t kSamplerCount = 16;

    // Creates an initialized device, with a swap chain of this size.
    explicit RecordingDevice(uint32_t width = 640, uint32_t height = 480);
    ~RecordingDevice() override;

    // The recorded calls, for example "Clear 7 ff102030 1 0", "DoSetRenderTarget 64x64", "Present". States, textures,
    // and pipelines are only recorded in `draws`.
    std::vector<std::string> calls;
    // Emptied by ForgetDeviceObjects, because its entries hold on to resources.
    std::vector<DrawCall> draws;
    // The setters go on storing states while this is false, so the first draw after turning it on
    // again also shows what was set in between.
    bool recording = true; // false: records nothing, for measurements

    // --- Settings ---

    uint32_t defaultShadowCount = 1;
    bool needsMemoryCopy = false; // for buffers
    bool finishesFrames = true;   // if false, Present does not report the frame as done, and the test has to
    bool acceptsSwapChains = true;
    // CreateResourceImpl counts this down for each resource it is asked for. It is 0 after the
    // failure, so later resources work again until a test sets a new value.
    uint32_t failingCreation = 0; // initializing the n-th resource from now on fails; 1 is the next
    // If false, CompilePipeline returns null; LoadPipeline does not look at it.
    bool compiles = true;
    // IsTextureFormatSupported refuses these, and also a format of 0, which need not be listed.
    std::set<image::PixelFormat> unsupportedFormats;
    device::DeviceKind kind = device::DeviceKind::OpenGL;
    // GetDeviceState returns this as it is. A test can set another state, and DoResetDevice puts
    // it back to Ok.
    device::DeviceState state = device::DeviceState::Ok;
    // Not owned: the test has to keep the surface alive while the device may hand it out.
    rm::RenderSurfaceImpl *systemColorSurface = nullptr;
    std::shared_ptr<dyntex::IDynamicTexture> dynamicTexture; // the next CreateDynamicTexture returns it
    uint32_t frame = 0;                                      // the last frame that has ended

    // --- The device ---

    void ApplyRenderState(uint32_t id, uint32_t value) override;
    void ApplySamplerState(uint32_t sampler, uint32_t id, uint32_t value) override;
    std::shared_ptr<fx::IPipeline> LoadPipeline(const char *data, uint32_t size, fx::PipelineContext *) override;
    std::shared_ptr<fx::IPipeline> CompilePipeline(const std::shared_ptr<fx::ShaderSource> &vertex,
                                                   const std::shared_ptr<fx::ShaderSource> &pixel,
                                                   fx::PipelineContext *) override;
    // Adds nothing to `calls`; the pipeline shows up in the next recorded draw.
    void SetPipeline(const std::shared_ptr<fx::IPipeline> &pipeline) override { pipeline_ = pipeline; }
    void SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) override;
    uint32_t GetSamplerCount() const override { return kSamplerCount; }

    bool Initialize(device::SwapChainParam &param) override;
    device::DeviceState GetDeviceState() override { return state; }
    void SetScissor(const math3d::IntRect &rect) override { scissor_ = rect; }
    math3d::IntRect GetScissor() const override { return scissor_; }
    bool SetViewport(const device::Viewport &viewport) override;
    device::Viewport GetViewport() const override { return viewport_; }
    using KivoDevice::Clear;
    // This overload would hide the other Clear methods of the base class if they were not brought
    // in above.
    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) override;
    void FlushForDepthBuffer() override { Record("FlushForDepthBuffer"); }
    void BeginEvent(const char16_t *name) override;
    void EndEvent() override { Record("EndEvent"); }

    std::shared_ptr<device::IVertexFormat> CreateVertexFormat(const device::StreamAssignment &assignment) override;
    bool IsTextureFormatSupported(image::PixelFormat format) const override {
        return format && !unsupportedFormats.contains(format);
    }
    image::PixelFormat GetColorFormat(bool alpha) const override;
    // Leaves the channels in their order, so a converted color can be compared with the ARGB value
    // that went in.
    uint32_t ConvertColor(uint32_t argb) const override { return argb; }
    device::DeviceKind GetDeviceKind() const override { return kind; }
    std::shared_ptr<fx::DefineMap> GetDefineMap() override { return defines_; }
    // Stays the same when a test changes `kind`, and so does the infix.
    const char *GetShaderSuffix() const override { return "_gl"; }
    const char *GetShaderFileInfix() const override { return "_gl."; }
    uint32_t GetDefaultShadowCount() const override { return defaultShadowCount; }

    std::unique_ptr<rm::KVResourceImpl> CreateResourceImpl(rm::ResourceType type) override;
    std::unique_ptr<rm::RenderTargetImpl> CreateRenderTargetImpl() override;
    // The move empties the field, so a second call returns null unless the test has set a new
    // texture.
    std::shared_ptr<dyntex::IDynamicTexture> CreateDynamicTexture() override { return std::move(dynamicTexture); }
    rm::RenderSurfaceImpl *GetSystemColorSurfaceImpl() override { return systemColorSurface; }
    std::unique_ptr<rm::RenderSurfaceImpl> CreateTextureSurfaceImpl(rm::TextureImpl &texture, uint32_t level,
                                                                    uint32_t face) override;
    std::unique_ptr<rm::TextureImpl> CreateTopLevelViewImpl(rm::TextureImpl &texture) override;
    bool NeedsMemoryCopy(rm::ResourceType type) const override;

protected:
    // The draw methods differ only in the name they record, which is what tells the entries apart.
    void DrawVertice(const device::DrawVerticeParam &param) override { RecordDraw("DrawVertice", param); }
    void DrawIndice(const device::DrawIndiceParam &param) override { RecordDraw("DrawIndice", param); }
    void DrawCloneIndice(const device::DrawIndiceParam &param) override { RecordDraw("DrawCloneIndice", param); }
    void DrawIndiceInstance(const device::DrawIndiceInstanceParam &param) override {
        RecordDraw("DrawIndiceInstance", param);
    }
    device::DeviceState DoResetDevice() override;
    void ForgetDeviceObjects() override;
    bool DoSetCurrentSwapChain(const std::shared_ptr<device::ISwapChain> &chain) override;
    void DoSetRenderTarget(rm::RenderTargetImpl *target) override;
    bool DoCopyTargetToTexture(const device::TargetCopy &copy, rm::TextureImpl &texture) override;
    bool DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) override;
    void DoBeginRender() override { Record("DoBeginRender"); }
    void DoEndRender(uint32_t endedFrame) override;

private:
    // Present has to call the private Record.
    friend class RecordingSwapChain;

    // Lets the compiler check the arguments against the format. The positions are 2 and 3 because
    // the hidden `this` counts as 1.
    [[gnu::format(printf, 2, 3)]] void Record(const char *format, ...);
    void RecordDraw(const char *operation, const device::DrawParam &param);

    std::shared_ptr<fx::IPipeline> pipeline_;
    // The braces set all states to 0; without them the values would be undefined until they are
    // first set.
    std::array<uint32_t, fx::kRenderStateCount> renderStates_{};
    // A number does not convert to an element, so the braces give the length here: 16 sets of
    // states, all 0. The same holds for the textures, which start as 16 null pointers.
    std::vector<SamplerStates> samplerStates_{kSamplerCount};
    Units textures_{kSamplerCount};
    device::Viewport viewport_;
    math3d::IntRect scissor_;
    std::shared_ptr<fx::DefineMap> defines_;
};

// Has no buffers to swap. Its size matters only for the pictures that Present hands to capture
// requests.
class RecordingSwapChain final : public foundation::Implements<RecordingSwapChain, device::ISwapChain> {
public:
    static constexpr uint32_t kTypeId = 9001;
    static constexpr const char *kTypeName = "RecordingSwapChain";

    RecordingSwapChain(RecordingDevice &owner, bool primary, const device::SwapChainParam &param);

    void Present() override;
    bool Resize(uint32_t width, uint32_t height) override;
    bool EnableFullScreen(bool on) override { return param_.fullScreen = on; }
    bool Reset(const device::SwapChainParam &param) override;

private:
    // A plain reference, so the chain must not be used after its device is gone.
    RecordingDevice &owner_;
};

} // namespace kivo::tests
