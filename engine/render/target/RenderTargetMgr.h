#pragma once

#include "engine/render/target/RenderTarget.h"

#include <array>

namespace kivo::render {

// A target with a colour surface that is no texture, which can therefore be multisampled.
struct SurfaceTargetDesc {
    ITexture *resolveTexture = nullptr; // where Resolve puts the picture
    uint32_t width = 0;
    uint32_t height = 0;
    image::PixelFormat colorFormat; // 0: the device's own with alpha
    image::PixelFormat depthFormat; // 0: none
    uint32_t samples = 0;
};

// Owns all render targets and finds them by their ids. Main thread.
class RenderTargetMgr {
public:
    static RenderTargetMgr &Instance();

    // The first of all: without it there are no ids.
    bool CreateBackBuffer();
    // These give the lowest id that is free. Null when there is none, or the device refuses. They hold their textures.
    //
    // Into `texture`, or into `renderTexture` with Resolve copying it over. Without a texture: the back buffer with a
    // viewport of its own, which is not cleared by itself.
    RenderTarget *CreateTextureTarget(std::string_view name, ITexture *texture, ITexture *renderTexture = nullptr,
                                      image::PixelFormat depthFormat = {}, uint32_t cubeFace = 0);
    RenderTarget *CreateSurfaceTarget(std::string_view name, const SurfaceTargetDesc &desc);
    // Four textures at once, without depth; of the window's size unless another is given.
    RenderTarget *CreateMultipleTarget(std::string_view name, image::PixelFormat colorFormat, TextureSize size = {});
    // No surfaces until it is given a depth buffer; a shadow map's has to be given again after a reset of the device.
    RenderTarget *CreateShadowMapTarget(std::string_view name, image::PixelFormat depthFormat = {});
    RenderTarget *CreateNullTarget(std::string_view name, image::PixelFormat depthFormat = {});

    RenderTarget *GetRenderTarget(TargetId id) const { return targets_[id].get(); }
    void ReleaseRenderTarget(TargetId id);
    // The last that was applied in this frame, or null.
    RenderTarget *GetCurrent() const { return current_; }

    // Of the size and the samples of a colour surface. Empty, with an error in the log, when the device refuses.
    static RenderTarget::Surface CreateDepthStencilSurface(const rm::KVResource &color, image::PixelFormat format);
    // Stretches the first colour surface of one over that of the other. What is bound stays. False when the destination
    // has none. Its depth goes into `depth`, if that is given.
    bool CopyTarget(RenderTarget &source, RenderTarget &destination, ITexture *depth = nullptr);

    // Of dynamic resolution, for the targets that follow it while it is on.
    void SetResolutionScale(float scale) { resolutionScale_ = scale; }
    float GetResolutionScale() const { return resolutionScale_; }

    // No target has been cleared yet.
    void BeginFrame();
    // What has been cleared since the first is to be cleared again: the same steps are run once more.
    void BeginRun();
    void RepeatRun();
    // Binds the back buffer and clears it with its own colour, unless this frame has cleared it: before what draws
    // there without a background of its own, and at the end of a frame in which nothing has.
    void ClearAllTargets();
    // When the frame has been presented.
    void Tick() { current_ = nullptr; }
    void UpdateMemoryCounters() const;
    void WriteReport(const utils::XmlDoc &parent) const;

    // The device is lost.
    void ReleaseDeviceObjects();
    // It is back, and the textures have been restored. False when a target has not come back.
    bool RecreateDeviceObjects();
    // Before the textures and the device go.
    void DestroyAll();

private:
    friend class RenderTarget;

    RenderTargetMgr() = default;
    ~RenderTargetMgr() = delete; // lives as long as the process

    TargetId AllocateId() const;
    template <class Kind, class... Arguments>
    RenderTarget *Create(std::string_view name, const Arguments &...arguments);
    // In place of what has that id; null for nothing.
    void Put(TargetId id, std::unique_ptr<RenderTarget> target);
    std::vector<const rm::KVResource *> GetDepthSurfaces() const;

    std::array<std::unique_ptr<RenderTarget>, 256> targets_; // by id
    std::vector<RenderTarget *> all_;                        // those that are there, in the order of their ids
    RenderTarget *current_ = nullptr;
    float resolutionScale_ = 1;
};

} // namespace kivo::render
