#pragma once

#include "engine/device/AdapterInfoList.h"
#include "engine/device/DeviceCaps.h"
#include "engine/device/DrawParam.h"
#include "engine/device/ISwapChain.h"
#include "engine/device/MissingInputs.h"
#include "engine/fx/IApplied.h"
#include "engine/fx/IPipeline.h"
#include "engine/math3d/Color.h"
#include "engine/math3d/Rect.h"
#include "engine/rm/IResourceFactory.h"
#include "engine/rm/KVRenderTarget.h"

#include <functional>

namespace kivo::fx {
class DefineMap;
struct States;
} // namespace kivo::fx

namespace kivo::device {

enum class DeviceState { Ok, Lost, NeedsReset, DriverError };
// Scripts and shaders know the numbers.
enum class DeviceKind : int32_t { Direct3D9 = 0, OpenGL = 2 };

// Pixels from the top left, the right and bottom edges outside.
struct Viewport {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    float minDepth = 0;
    float maxDepth = 1;
    bool operator==(const Viewport &) const = default;
};

// Bits for Clear.
enum ClearFlags : uint32_t { ClearColor = 1, ClearDepth = 2, ClearStencil = 4 };

// From the bound target, or the swap chain's surfaces when there is none, into a level of a texture.
struct TargetCopy {
    enum Source : int32_t { Color, Color1, Depth };
    Source source = Color;
    math3d::IntRect rect; // empty: the whole target
    uint32_t level = 0;
    uint32_t face = 0; // of a cube
    bool generateMipmaps = false;
    bool topRowFirst = false; // as in a texture from a file, also where DeviceCaps::bottomLeftTargets
};

// Has a piece of work run on the loader thread, before the loads that follow. Empty when that thread makes no
// resources.
using LoaderThread = std::function<void(std::function<void()> work)>;

// The one graphics device, through which everything above the back ends draws: state by state, then Draw. Used on the
// thread that owns the device; resources may be created on any.
//
// Back ends fill in the Do... and the other abstract operations. Their destructor calls Uninitialize while the graphics
// interface is still there.
class KivoDevice : public fx::IApplied, public rm::IResourceFactory {
public:
    // Null while there is no device.
    static KivoDevice *Current();

    KivoDevice();
    ~KivoDevice() override;
    KivoDevice(const KivoDevice &) = delete;
    KivoDevice &operator=(const KivoDevice &) = delete;

    // Makes the device and the swap chain of its window. A refusal is in the log, and the call may be repeated.
    virtual bool Initialize(SwapChainParam &param) = 0;
    // Drops the swap chains, and ends all frames.
    void Uninitialize();
    bool IsInitialized() const { return initialized_; }
    // Once, after Initialize: the threads that a back end draws and loads with.
    virtual void SetupThreads(const LoaderThread & /*loader*/) {}

    virtual DeviceState GetDeviceState() = 0;
    // New parameters for the window, then ResetDevice.
    virtual DeviceState Reset(SwapChainParam &param);
    // Recovers a lost device; to be repeated until it answers Ok.
    DeviceState ResetDevice();

    // --- A frame ---

    void BeginRender();
    // Presents the current swap chain.
    void EndRender();
    bool IsInFrame() const { return inFrame_; }

    void SetStateBlock(const fx::States *states);
    void SetSamplerStateBlock(uint32_t unit, const fx::States *states);
    virtual void SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) = 0;
    // Each unit's parameter, if that is a texture. Hot.
    void SetTextures(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures);
    virtual uint32_t GetSamplerCount() const = 0; // texture units
    // Back to the defaults, whatever the device was told before.
    virtual void ResetStates();

    virtual void SetScissor(const math3d::IntRect &rect) = 0;
    virtual math3d::IntRect GetScissor() const = 0;
    virtual bool SetViewport(const Viewport &viewport) = 0;
    virtual Viewport GetViewport() const = 0;

    void Clear(uint32_t flags, const math3d::Color &color, float depth, uint32_t stencil) {
        Clear(flags, color.ToARGB32(), depth, stencil);
    }
    virtual void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) = 0;
    // clone: an indexed draw that takes over the streams of the one before it. Hot.
    virtual void Draw(const std::shared_ptr<DrawParam> &param, bool clone = false);

    // Empty: the surfaces of the current swap chain.
    void SetRenderTarget(std::shared_ptr<rm::KVRenderTarget> target);
    const std::shared_ptr<rm::KVRenderTarget> &GetRenderTarget() const { return renderTarget_; }
    // False when nothing is copied: the target has no such part, or the destination can't take it.
    bool CopyTargetToTexture(const TargetCopy &copy, const std::shared_ptr<rm::KVResource> &texture);
    bool CopyTargetToSurface(const std::shared_ptr<rm::KVResource> &surface);
    // What has been drawn to a target's first colour surface, as A8B8G8R8 with the top row first; empty when it cannot
    // be read. The target need not be bound and is not multisampled. Waits for the GPU.
    virtual std::shared_ptr<image::Surface> ReadRenderTarget(rm::KVRenderTarget & /*target*/) { return nullptr; }
    // The depth buffer is about to be used for something else.
    virtual void FlushForDepthBuffer() {}

    // Marks for graphics debuggers.
    virtual void BeginEvent(const char16_t * /*name*/) {}
    virtual void EndEvent() {}

    // --- Swap chains ---

    // False, and unchanged, when the back end refuses.
    bool SetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain);
    const std::shared_ptr<ISwapChain> &GetCurrentSwapChain() const { return currentSwapChain_; }
    const std::shared_ptr<ISwapChain> &GetPrimarySwapChain() const { return primarySwapChain_; }
    // A picture of the next frame that the current swap chain presents.
    void RequestCapture(std::shared_ptr<ICaptureCallback> callback);
    virtual bool SetBackBufferSize(uint32_t /*width*/, uint32_t /*height*/) { return false; }
    virtual void ReCreateFrameBuffer() {}
    virtual void InvalidateFBO() {}

    // --- Facts ---

    // Empty when the device refuses the layout.
    virtual std::shared_ptr<IVertexFormat> CreateVertexFormat(const StreamAssignment &assignment) = 0;
    const DeviceCaps &GetCaps() const { return caps_; }
    bool CheckCaps(const CapsRequirement &requirement) const;
    DeviceOptions &GetOptions() { return options_; }
    const AdapterInfoList &GetAdapterInfoList() const { return adapters_; }
    // For back ends and their pipelines.
    MissingInputs &GetMissingInputs() { return missingInputs_; }
    virtual bool IsTextureFormatSupported(image::PixelFormat format) const = 0;
    // Of 8 bits a channel, as the back end likes it best.
    virtual image::PixelFormat GetColorFormat(bool alpha) const = 0;
    // From 0xAARRGGBB to the byte order of vertex colours.
    virtual uint32_t ConvertColor(uint32_t argb) const = 0;

    virtual DeviceKind GetDeviceKind() const = 0;
    // Every effect for this device is compiled with these.
    virtual std::shared_ptr<fx::DefineMap> GetDefineMap() = 0;
    virtual const char *GetShaderSuffix() const = 0;    // "", "_gl", "_gl2"
    virtual const char *GetShaderFileInfix() const = 0; // the same with a point behind it

    // Copies that a dynamic resource gets. Configured; 0 takes the back end's own count.
    uint32_t GetShadowCount() const { return shadowCount_ ? shadowCount_ : GetDefaultShadowCount(); }
    void SetShadowCount(uint32_t count) { shadowCount_ = count; }
    virtual uint32_t GetDefaultShadowCount() const = 0;

    void FinishRecordedDraws() final;

protected:
    // Where Draw ends, by the parameter's type, with the buffers looked up. Not for back ends that have a Draw of their
    // own: the parameter is the caller's, and of no use once the call has returned.
    virtual void DrawVertice(const DrawVerticeParam &) {}
    virtual void DrawIndice(const DrawIndiceParam &) {}
    virtual void DrawCloneIndice(const DrawIndiceParam &) {}
    virtual void DrawIndiceInstance(const DrawIndiceInstanceParam &) {}

    virtual DeviceState DoResetDevice() = 0;
    // Lets go of textures, buffers and pipelines that the back end has bound.
    virtual void ForgetDeviceObjects() = 0;
    virtual bool DoSetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain) = 0; // may refuse
    virtual void DoSetRenderTarget(rm::RenderTargetImpl *target) = 0; // null: the current swap chain's surfaces
    virtual bool DoCopyTargetToTexture(const TargetCopy &copy, rm::TextureImpl &texture) = 0;
    virtual bool DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) = 0;
    virtual void DoBeginRender() = 0;
    // The swap chain reports this frame when the GPU is through with it.
    virtual void DoEndRender(uint32_t frame) = 0;

    // For Initialize, when all is well: this chain is the primary and the current one.
    void SetInitialized(std::shared_ptr<ISwapChain> primary);

    DeviceCaps caps_;
    AdapterInfoList adapters_;

private:
    void DrawPrepared(const DrawParam &param, bool clone);

    bool initialized_ = false;
    bool inFrame_ = false;
    MissingInputs missingInputs_;
    uint32_t shadowCount_ = 0;
    DeviceOptions options_;
    std::shared_ptr<rm::KVRenderTarget> renderTarget_;
    std::shared_ptr<ISwapChain> currentSwapChain_;
    std::shared_ptr<ISwapChain> primarySwapChain_;
    // The defaults of all render states, and of all sampler states of a unit.
    std::shared_ptr<fx::States> renderStates_;
    std::shared_ptr<fx::States> samplerStates_;
};

} // namespace kivo::device
