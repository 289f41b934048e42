#pragma once

#include "engine/render/target/RenderTarget.h"

#include <array>

namespace kivo::render {

// Describes a target whose color surface is not a texture, and can therefore be multisampled.
struct SurfaceTargetDesc {
    ITexture *resolveTexture = nullptr; // where Resolve puts the picture
    uint32_t width = 0;
    uint32_t height = 0;
    image::PixelFormat colorFormat; // 0: the device's default with alpha
    image::PixelFormat depthFormat; // 0: none
    uint32_t samples = 0;
};

// Owns all render targets, and finds them by id. Main thread only.
class RenderTargetMgr {
public:
    static RenderTargetMgr &Instance();

    // Call this first: without a back buffer no target gets an id.
    bool CreateBackBuffer();
    // The functions below create a target with the lowest free id. It keeps references to its textures. Null if all ids
    // are in use, or if the device fails.
    //
    // Draws into `texture`, or into `renderTexture`, which Resolve then copies to `texture`. Without a texture, the
    // target is the back buffer with a viewport of its own, and is not cleared automatically.
    RenderTarget *CreateTextureTarget(std::string_view name, ITexture *texture, ITexture *renderTexture = nullptr,
                                      image::PixelFormat depthFormat = {}, uint32_t cubeFace = 0);
    RenderTarget *CreateSurfaceTarget(std::string_view name, const SurfaceTargetDesc &desc);
    // Draws into four textures at once, without a depth buffer. An empty size means the window's.
    RenderTarget *CreateMultipleTarget(std::string_view name, image::PixelFormat colorFormat, TextureSize size = {});
    // These have no surfaces until a depth buffer is set. For a shadow map it must be set again after a device reset.
    RenderTarget *CreateShadowMapTarget(std::string_view name, image::PixelFormat depthFormat = {});
    RenderTarget *CreateNullTarget(std::string_view name, image::PixelFormat depthFormat = {});

    RenderTarget *GetRenderTarget(TargetId id) const { return targets_[id].get(); }
    void ReleaseRenderTarget(TargetId id);
    // The target that was applied last in this frame, or null.
    RenderTarget *GetCurrent() const { return current_; }

    // Creates a depth surface with the size and sample count of a color surface. Logs an error and returns null if the
    // device fails.
    static RenderTarget::Surface CreateDepthStencilSurface(const rm::KVResource &color, image::PixelFormat format);
    // Copies the first color surface of `source` to that of `destination`, stretched to its size, and the depth of
    // `source` to `depth`, unless that is null. The bound target does not change. False if `destination` has no color
    // surface.
    bool CopyTarget(RenderTarget &source, RenderTarget &destination, ITexture *depth = nullptr);

    // Scale of dynamic resolution, for the targets that use it (see RenderTarget::SetDynamicResolution).
    void SetResolutionScale(float scale) { resolutionScale_ = scale; }
    float GetResolutionScale() const { return resolutionScale_; }

    // Marks all targets as not cleared.
    void BeginFrame();
    // For running the same render steps several times in a frame. RepeatRun marks the targets that have been cleared
    // since BeginRun as not cleared.
    void BeginRun();
    void RepeatRun();
    // Binds the back buffer, and clears it with its own color unless it was cleared in this frame.
    void ClearAllTargets();
    // Call after the frame has been shown.
    void Tick() { current_ = nullptr; }
    void UpdateMemoryCounters() const;
    void WriteReport(const utils::XmlDoc &parent) const;

    // Call when the device is lost.
    void ReleaseDeviceObjects();
    // Call when the device is back and the textures are restored. False if a target could not be created again.
    bool RecreateDeviceObjects();
    // Call before the textures and the device are released.
    void DestroyAll();

private:
    friend class RenderTarget;

    RenderTargetMgr() = default;
    ~RenderTargetMgr() = delete; // lives as long as the process

    TargetId AllocateId() const;
    template <class Kind, class... Arguments>
    RenderTarget *Create(std::string_view name, const Arguments &...arguments);
    // Replaces the target with this id. Null removes it.
    void Put(TargetId id, std::unique_ptr<RenderTarget> target);
    std::vector<const rm::KVResource *> GetDepthSurfaces() const;

    std::array<std::unique_ptr<RenderTarget>, 256> targets_; // by id
    std::vector<RenderTarget *> all_;                        // the existing ones, ordered by id
    RenderTarget *current_ = nullptr;
    float resolutionScale_ = 1;
};

} // namespace kivo::render
