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
// These values are used by scripts and shaders.
enum class DeviceKind : int32_t { Direct3D9 = 0, OpenGL = 2 };

// In pixels from the top left. `right` and `bottom` are exclusive.
struct Viewport {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    float minDepth = 0;
    float maxDepth = 1;
    bool operator==(const Viewport &) const = default;
};

// Flags for Clear.
enum ClearFlags : uint32_t { ClearColor = 1, ClearDepth = 2, ClearStencil = 4 };

// Copies from the current render target, or from the swap chain's surfaces if there is none, to a level of a texture.
struct TargetCopy {
    enum Source : int32_t { Color, Color1, Depth };
    Source source = Color;
    math3d::IntRect rect; // empty: the whole target
    uint32_t level = 0;
    uint32_t face = 0; // face of a cube map
    bool generateMipmaps = false;
    bool topRowFirst = false; // row order as in a texture from a file, even if DeviceCaps::bottomLeftTargets is set
};

// Runs a function on the loader thread before any later loads. Empty if that thread does not create resources.
using LoaderThread = std::function<void(std::function<void()> work)>;

// The graphics device. There is only one, and all drawing goes through it: set the states, then call Draw. Use it on
// the thread that owns the device; resources can be created on any thread.
//
// Back ends implement the abstract functions. Their destructors must call Uninitialize while the graphics API is still
// available.
class KivoDevice : public fx::IApplied, public rm::IResourceFactory {
public:
    // Null if there is no device.
    static KivoDevice *Current();

    KivoDevice();
    ~KivoDevice() override;
    KivoDevice(const KivoDevice &) = delete;
    KivoDevice &operator=(const KivoDevice &) = delete;

    // Creates the device and the swap chain for its window. If it fails, it logs the reason and can be called again.
    virtual bool Initialize(SwapChainParam &param) = 0;
    // Releases the swap chains, and finishes all frames.
    void Uninitialize();
    bool IsInitialized() const { return initialized_; }
    // Call once, after Initialize. Starts the threads with which the back end draws and loads.
    virtual void SetupThreads(const LoaderThread & /*loader*/) {}

    virtual DeviceState GetDeviceState() = 0;
    // Applies new window settings, then calls ResetDevice.
    virtual DeviceState Reset(SwapChainParam &param);
    // Recovers a lost device. Call again until it returns Ok.
    DeviceState ResetDevice();

    // --- Frames ---

    void BeginRender();
    // Presents the current swap chain.
    void EndRender();
    bool IsInFrame() const { return inFrame_; }

    void SetStateBlock(const fx::States *states);
    void SetSamplerStateBlock(uint32_t unit, const fx::States *states);
    virtual void SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) = 0;
    // Sets the texture parameters that the effect assigns to the units. Hot path.
    void SetTextures(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures);
    virtual uint32_t GetSamplerCount() const = 0; // number of texture units
    // Sets all states to their defaults.
    virtual void ResetStates();

    virtual void SetScissor(const math3d::IntRect &rect) = 0;
    virtual math3d::IntRect GetScissor() const = 0;
    virtual bool SetViewport(const Viewport &viewport) = 0;
    virtual Viewport GetViewport() const = 0;

    void Clear(uint32_t flags, const math3d::Color &color, float depth, uint32_t stencil) {
        Clear(flags, color.ToARGB32(), depth, stencil);
    }
    virtual void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) = 0;
    // If `clone` is true, this must be an indexed draw, and it uses the streams of the previous draw. Hot path.
    virtual void Draw(const std::shared_ptr<DrawParam> &param, bool clone = false);

    // Null selects the surfaces of the current swap chain.
    void SetRenderTarget(std::shared_ptr<rm::KVRenderTarget> target);
    const std::shared_ptr<rm::KVRenderTarget> &GetRenderTarget() const { return renderTarget_; }
    // Both return false if nothing was copied, because the target does not have this surface, or because the
    // destination does not support it.
    bool CopyTargetToTexture(const TargetCopy &copy, const std::shared_ptr<rm::KVResource> &texture);
    bool CopyTargetToSurface(const std::shared_ptr<rm::KVResource> &surface);
    // Returns the contents of the target's first color surface as A8B8G8R8, with the top row first. Returns null if it
    // cannot be read. The target does not have to be bound, and must not be multisampled. Waits for the GPU.
    virtual std::shared_ptr<image::Surface> ReadRenderTarget(rm::KVRenderTarget & /*target*/) { return nullptr; }
    // Call before the depth buffer is reused for another purpose.
    virtual void FlushForDepthBuffer() {}

    // Markers for graphics debuggers.
    virtual void BeginEvent(const char16_t * /*name*/) {}
    virtual void EndEvent() {}

    // --- Swap chains ---

    // If the back end does not support this, returns false and changes nothing.
    bool SetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain);
    const std::shared_ptr<ISwapChain> &GetCurrentSwapChain() const { return currentSwapChain_; }
    const std::shared_ptr<ISwapChain> &GetPrimarySwapChain() const { return primarySwapChain_; }
    // Requests a screenshot of the next frame that the current swap chain presents.
    void RequestCapture(std::shared_ptr<ICaptureCallback> callback);
    virtual bool SetBackBufferSize(uint32_t /*width*/, uint32_t /*height*/) { return false; }
    virtual void ReCreateFrameBuffer() {}
    virtual void InvalidateFBO() {}

    // --- Properties and resources ---

    // Returns null if the device does not support the layout.
    virtual std::shared_ptr<IVertexFormat> CreateVertexFormat(const StreamAssignment &assignment) = 0;
    const DeviceCaps &GetCaps() const { return caps_; }
    bool CheckCaps(const CapsRequirement &requirement) const;
    DeviceOptions &GetOptions() { return options_; }
    const AdapterInfoList &GetAdapterInfoList() const { return adapters_; }
    // Used by back ends and their pipelines.
    MissingInputs &GetMissingInputs() { return missingInputs_; }
    virtual bool IsTextureFormatSupported(image::PixelFormat format) const = 0;
    // Returns the back end's preferred format with 8 bits per channel.
    virtual image::PixelFormat GetColorFormat(bool alpha) const = 0;
    // Converts 0xAARRGGBB to the byte order of vertex colors.
    virtual uint32_t ConvertColor(uint32_t argb) const = 0;

    virtual DeviceKind GetDeviceKind() const = 0;
    // Defines for all effects that are compiled for this device.
    virtual std::shared_ptr<fx::DefineMap> GetDefineMap() = 0;
    virtual const char *GetShaderSuffix() const = 0;    // "", "_gl", "_gl2"
    virtual const char *GetShaderFileInfix() const = 0; // the suffix followed by a period

    // Number of copies of each dynamic resource. 0 in SetShadowCount selects the back end's default.
    uint32_t GetShadowCount() const { return shadowCount_ ? shadowCount_ : GetDefaultShadowCount(); }
    void SetShadowCount(uint32_t count) { shadowCount_ = count; }
    virtual uint32_t GetDefaultShadowCount() const = 0;

    void FinishRecordedDraws() final;

protected:
    // Called by Draw, depending on the type of the parameter, after its buffers were looked up. The parameter is only
    // valid during the call. Not used by back ends that override Draw.
    virtual void DrawVertice(const DrawVerticeParam &) {}
    virtual void DrawIndice(const DrawIndiceParam &) {}
    virtual void DrawCloneIndice(const DrawIndiceParam &) {}
    virtual void DrawIndiceInstance(const DrawIndiceInstanceParam &) {}

    virtual DeviceState DoResetDevice() = 0;
    // Releases all textures, buffers, and pipelines that the back end has bound.
    virtual void ForgetDeviceObjects() = 0;
    virtual bool DoSetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain) = 0; // may fail
    // `target` is null for the current swap chain's surfaces.
    virtual void DoSetRenderTarget(rm::RenderTargetImpl *target) = 0;
    virtual bool DoCopyTargetToTexture(const TargetCopy &copy, rm::TextureImpl &texture) = 0;
    virtual bool DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) = 0;
    virtual void DoBeginRender() = 0;
    // The swap chain must report this frame when the GPU has finished it.
    virtual void DoEndRender(uint32_t frame) = 0;

    // Call at the end of a successful Initialize. Makes `primary` the primary and current swap chain.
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
    // Default values of all render states, and of all sampler states of one unit.
    std::shared_ptr<fx::States> renderStates_;
    std::shared_ptr<fx::States> samplerStates_;
};

} // namespace kivo::device
