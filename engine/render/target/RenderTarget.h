#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/render/target/IRenderTarget.h"
#include "engine/rm/ITargetPast.h"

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

// A side under dynamic resolution; one pixel at least.
int32_t ScaleLength(int32_t length, float scale);

// What all kinds of targets do, as the render module sees them: bind, clear, lend and borrow depth. A kind only makes
// its colour surfaces (TargetKinds.h).
class RenderTarget : public IRenderTarget, rm::ITargetPast {
public:
    using Surface = std::shared_ptr<rm::KVResource>;

    // One that can be drawn into, with one level.
    static TexturePtr MakeTexture(const char *name, TextureSize size, image::PixelFormat format);

    virtual ~RenderTarget();

    TargetId GetId() const final { return id_; }
    void SetClearColor(math3d::Color32 color) final { clearColor_ = color; }
    math3d::Color32 GetClearColor() const final { return clearColor_; }
    void SetAutoClear(bool on) final { autoClear_ = on; }
    void RequestClear() final { clearState_ = ClearState::Requested; }
    const Viewport &GetViewport() const final { return viewport_; }
    void SetViewport(const Viewport &viewport) final { viewport_ = viewport; }
    // Until it is given an empty one, nothing is drawn or cleared beyond this area.
    void SetClip(const Viewport &area) { clip_ = area; }
    std::optional<Viewport> GetClip() const { return IsClipped() ? std::optional(clip_) : std::nullopt; }
    Surface GetColorSurface() const final { return colors_.empty() ? nullptr : colors_[0]; }
    image::PixelFormat GetDepthFormat() const final { return depthFormat_; }
    bool SetDepthTexture(ITexture *texture) final;
    bool ShareDepthSurface(TargetId other) final;

    // Draws go here from now on, into its viewport. False when the device refuses its surfaces.
    bool Apply();
    // After Apply. The one place that decides whether a target is cleared: the first call of a frame does it, with
    // `color` or the target's own, and the later ones do nothing. What is only for a part of it leaves the frame's
    // clear to the first that is for all.
    void ClearOnce(const math3d::Color32 *color = nullptr, bool isForPart = false);
    // After Apply: with its own colour, whatever has been and without counting as the frame's clear.
    void ForceClear();
    // Somebody else sees to this frame's clear, such as a command list.
    void MarkCleared() { clearState_ = ClearState::Cleared; }
    // device::ClearFlags. They follow the depth buffer again when that changes.
    void SetClearFlags(uint32_t flags) { clearFlags_ = flags; }
    uint32_t GetClearFlags() const { return clearFlags_; }
    // Its picture shrinks with the renderer's dynamic resolution.
    void SetDynamicResolution(bool on) { dynamicResolution_ = on; }
    // What is drawn into it counts in the window's pixels, whatever its own size.
    void StandForWindow() { standsForWindow_ = true; }
    // Its viewport or, without one, all of it.
    Viewport GetArea() const;
    // Between the pixels that its users count and those that it has.
    device::Viewport ToOwnPixels(const Viewport &counted) const;
    Viewport ToCountedPixels(const device::Viewport &own) const;
    bool IsUsedThisFrame() const { return usedThisFrame_; }
    // The window's surfaces, if only with a viewport of its own.
    virtual bool IsBackBuffer() const { return false; }
    // An OwnedTarget. Ids are used again: a script's stale one must neither release nor lend it.
    void MarkEnginesOwn() { enginesOwn_ = true; }
    bool IsEnginesOwn() const { return enginesOwn_; }

    // While it is bound: copies the picture to the texture that is to show it, if that is not where it was drawn, and
    // into all smaller levels.
    void Resolve();
    // While it is bound: a copy of the picture so far, which the target keeps. Else null.
    ITexture *GetCopyTexture();
    // Behind a colour surface; null when there is none.
    virtual ITexture *GetTexture(uint32_t /*index*/ = 0) const { return nullptr; }
    // Where Resolve puts the picture; null when it has nothing to do.
    virtual ITexture *GetResolveTexture() const { return nullptr; }

    const Surface &GetDepthSurface() const { return depth_; }
    // Borrows it until the device is lost. False for an empty one, and on the back buffer.
    bool SetDepthSurface(const Surface &surface);
    // False when it has none.
    bool ClearDepthSurface();

    const std::string &GetName() const { return name_; }
    TextureSize GetSize() const final;
    uint64_t GetColorMemorySize() const; // bytes
    uint64_t GetMemorySize() const;      // with the depth surface
    virtual void WriteReport(const utils::XmlDoc &entry) const;

protected:
    RenderTarget(std::string_view name, TargetId id, image::PixelFormat depthFormat);

    virtual bool HasOwnColor() const { return false; }
    // By AddColorSurface. False when the device refuses.
    virtual bool CreateColorSurfaces() { return true; }
    virtual bool CreateDeviceObjects();
    virtual void ReleaseDeviceObjects();
    virtual const char *GetTypeName() const = 0;
    // Of a cube, that colour surface 0 is.
    virtual uint32_t GetFace() const { return 0; }

    // Level 0 of it; empty when it can't be drawn to.
    static Surface MakeSurface(const ITexture &texture, uint32_t face = 0);
    static TextureSize GetWindowSize();
    // False for an empty one, and for one of depths.
    bool AddColorSurface(Surface surface);
    void SetDepth(Surface surface, image::PixelFormat format, bool borrowed);

private:
    friend class RenderTargetMgr;
    enum class ClearState : uint32_t { NotYet, Requested, Cleared, ForParts }; // the report gives the numbers

    bool CreateOwnDepth();
    bool RestoreBorrowedDepth();
    bool BuildDeviceTarget();
    bool IsBound() const;
    TextureSize GetCountedSize() const;
    TextureSize GetDrawnSize() const;
    bool IsClipped() const { return clip_.width > 0 && clip_.height > 0; }
    void DropDeviceTarget();
    void ClearWith(math3d::Color32 color) const;
    void RememberPast();
    std::shared_ptr<rm::KVResource> FindPast(const rm::KVResource &texture) final;

    const std::string name_;
    const TargetId id_;
    Viewport viewport_;
    Viewport clip_;
    bool dynamicResolution_ = false;
    bool usedThisFrame_ = false;
    bool enginesOwn_ = false;
    bool standsForWindow_ = false;

    bool autoClear_ = true;
    ClearState clearState_ = ClearState::NotYet, stateBeforeRun_ = ClearState::NotYet;
    uint32_t clearFlags_ = 0;
    math3d::Color32 clearColor_;

    std::vector<Surface> colors_;
    Surface depth_;
    image::PixelFormat depthFormat_;
    image::PixelFormat ownDepthFormat_; // of the depth surface that it makes for itself; 0: none
    bool depthBorrowed_ = false;
    TexturePtr depthTexture_;          // behind a borrowed depth surface
    TargetId depthLender_ = kNoTarget; // while the device is lost: whose surface it had

    std::shared_ptr<rm::KVRenderTarget> deviceTarget_; // empty: the window's surfaces
    bool dirty_ = true;                                // the surfaces have changed since it was built
    TexturePtr copyTexture_;
    // The picture of the frame before, for whoever shows it in the next one.
    TexturePtr pastTexture_;
    bool showsItself_ = false;
    std::array<const rm::KVResource *, 2> ownTextures_ = {}; // that draws would read
};

} // namespace kivo::render
