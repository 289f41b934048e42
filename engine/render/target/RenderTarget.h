#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/render/target/IRenderTarget.h"
#include "engine/rm/IFeedbackResolver.h"

#include <optional>
#include <string>
#include <vector>

namespace kivo::rm {
class KVRenderTarget;
}
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// Scales a width or height for dynamic resolution. At least one pixel, unless `length` is 0.
int32_t ScaleLength(int32_t length, float scale);

// Base class of all kinds of render targets: binds and clears them, and shares depth buffers. The kinds in
// TargetKinds.h only create their color surfaces.
class RenderTarget : public IRenderTarget, rm::IFeedbackResolver {
public:
    using Surface = std::shared_ptr<rm::KVResource>;

    // Creates a texture that can be drawn into, with one mip level.
    static TexturePtr MakeTexture(const char *name, TextureSize size, image::PixelFormat format);

    virtual ~RenderTarget();

    TargetId GetId() const final { return id_; }
    void SetClearColor(math3d::Color32 color) final { clearColor_ = color; }
    math3d::Color32 GetClearColor() const final { return clearColor_; }
    void SetAutoClear(bool on) final { autoClear_ = on; }
    void RequestClear() final { clearState_ = ClearState::Requested; }
    const Viewport &GetViewport() const final { return viewport_; }
    void SetViewport(const Viewport &viewport) final { viewport_ = viewport; }
    // Limits all drawing and clearing to this area, until an empty one is set.
    void SetClip(const Viewport &area) { clip_ = area; }
    std::optional<Viewport> GetClip() const { return IsClipped() ? std::optional(clip_) : std::nullopt; }
    Surface GetColorSurface() const final { return colors_.empty() ? nullptr : colors_[0]; }
    image::PixelFormat GetDepthFormat() const final { return depthFormat_; }
    bool SetDepthTexture(ITexture *texture) final;
    bool ShareDepthSurface(TargetId other) final;

    // Binds the target, and sets its viewport. False if the device cannot create its surfaces.
    bool Apply();
    // Call after Apply. Clears the target on the first call of a frame, with `color` or else the target's own, and does
    // nothing on later calls. A call for a part of the target clears it as well, but does not count: the first call for
    // the whole target still clears. Nothing else decides whether a target is cleared.
    void ClearOnce(const math3d::Color32 *color = nullptr, bool isForPart = false);
    // Call after Apply. Always clears, with the target's own color. Does not count as the frame's clear.
    void ForceClear();
    // Call if something else, such as a command list, clears the target in this frame.
    void MarkCleared() { clearState_ = ClearState::Cleared; }
    // device::ClearFlags. A new depth buffer resets them.
    void SetClearFlags(uint32_t flags) { clearFlags_ = flags; }
    uint32_t GetClearFlags() const { return clearFlags_; }
    // If on, the picture shrinks with the renderer's dynamic resolution.
    void SetDynamicResolution(bool on) { dynamicResolution_ = on; }
    // From now on positions and sizes in the target are given in pixels of the window, whatever the target's own size.
    void UseWindowPixels() { usesWindowPixels_ = true; }
    // The viewport, or the whole target if there is none.
    Viewport GetArea() const;
    // Convert between the pixels that callers use and the ones that are drawn. They differ after UseWindowPixels and
    // under dynamic resolution.
    device::Viewport ToPhysicalPixels(const Viewport &logical) const;
    Viewport ToLogicalPixels(const device::Viewport &own) const;
    bool IsUsedThisFrame() const { return usedThisFrame_; }
    // True if the target draws to the window, also if only to a part of it.
    virtual bool IsBackBuffer() const { return false; }
    // Marks an OwnedTarget. Scripts may still have an old id, and ids are used again: they must not be able to release
    // this target or to share its depth buffer.
    void MarkInternal() { isInternal_ = true; }
    bool IsInternal() const { return isInternal_; }

    // Call while the target is bound. Copies the picture to GetResolveTexture, if there is one, and updates the smaller
    // mip levels.
    void Resolve();
    // Returns a copy of what has been drawn so far. The target owns the copy. Null if the target is not bound.
    ITexture *GetCopyTexture();
    // The texture of a color surface, or null if it has none.
    virtual ITexture *GetTexture(uint32_t /*index*/ = 0) const { return nullptr; }
    // The texture that Resolve copies the picture to. Null if that is not necessary.
    virtual ITexture *GetResolveTexture() const { return nullptr; }

    const Surface &GetDepthSurface() const { return depth_; }
    // Uses a depth surface of another owner, until the device is lost. False if it is null, and for the back buffer.
    bool SetDepthSurface(const Surface &surface);
    // Removes the depth surface. False if there is none.
    bool ClearDepthSurface();

    const std::string &GetName() const { return name_; }
    TextureSize GetSize() const final;
    uint64_t GetColorMemorySize() const; // bytes
    uint64_t GetMemorySize() const;      // including the depth surface
    virtual void WriteReport(const utils::XmlDoc &entry) const;

protected:
    RenderTarget(std::string_view name, TargetId id, image::PixelFormat depthFormat);

    virtual bool HasOwnColor() const { return false; }
    // Calls AddColorSurface for each surface. False if the device fails.
    virtual bool CreateColorSurfaces() { return true; }
    virtual bool CreateDeviceObjects();
    virtual void ReleaseDeviceObjects();
    virtual const char *GetTypeName() const = 0;
    // The cube face that color surface 0 belongs to.
    virtual uint32_t GetFace() const { return 0; }

    // Returns level 0 of the texture as a surface. Null if it cannot be drawn to.
    static Surface MakeSurface(const ITexture &texture, uint32_t face = 0);
    static TextureSize GetWindowSize();
    // False if the surface is null or has a depth format.
    bool AddColorSurface(Surface surface);
    void SetDepth(Surface surface, image::PixelFormat format, bool isShared);

private:
    friend class RenderTargetMgr;
    enum class ClearState : uint32_t { NotYet, Requested, Cleared, ForParts }; // these values appear in the report

    bool CreateOwnDepth();
    bool RestoreSharedDepth();
    bool BuildDeviceTarget();
    bool IsBound() const;
    TextureSize GetLogicalSize() const;
    TextureSize GetPhysicalSize() const;
    bool IsClipped() const { return clip_.width > 0 && clip_.height > 0; }
    void DropDeviceTarget();
    void ClearWith(math3d::Color32 color) const;
    void SavePreviousFrame();
    std::shared_ptr<rm::KVResource> FindReadableCopy(const rm::KVResource &texture) final;

    const std::string name_;
    const TargetId id_;
    Viewport viewport_;
    Viewport clip_;
    bool dynamicResolution_ = false;
    bool usedThisFrame_ = false;
    bool isInternal_ = false;
    bool usesWindowPixels_ = false;

    bool autoClear_ = true;
    ClearState clearState_ = ClearState::NotYet, stateBeforeRun_ = ClearState::NotYet;
    uint32_t clearFlags_ = 0;
    math3d::Color32 clearColor_;

    std::vector<Surface> colors_;
    Surface depth_;
    image::PixelFormat depthFormat_;
    image::PixelFormat ownDepthFormat_; // of the depth surface that the target creates; 0: none
    bool isDepthShared_ = false;
    TexturePtr depthTexture_;               // texture of the shared depth surface
    TargetId sharedDepthOwner_ = kNoTarget; // while the device is lost: owner of the shared surface

    std::shared_ptr<rm::KVRenderTarget> deviceTarget_; // null: the window's surfaces
    bool dirty_ = true;                                // surfaces have changed since deviceTarget_ was created
    TexturePtr copyTexture_;
    // The previous frame's picture, for draws that read this target while drawing into it.
    TexturePtr previousFrameTexture_;
    bool hasFeedbackLoop_ = false;
    std::array<const rm::KVResource *, 2> ownTextures_ = {}; // its own draws must not read these textures
};

} // namespace kivo::render
