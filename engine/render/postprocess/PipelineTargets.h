#pragma once

#include "engine/render/target/OwnedTarget.h"

#include <functional>
#include <list>

namespace kivo::render {

class SceneContext;
struct SurfaceTargetDesc;

// The targets that every pipeline has: one for the scene, and two that the stages take turns to draw into.
inline constexpr std::string_view kRedirect = "Redirect";
inline constexpr std::string_view kPipeTargets[] = {"PipeTarget0", "PipeTarget1"};

// Returns 0 if the text does not name a format. An empty text means the device's default.
image::PixelFormat ParseTargetFormat(std::string_view text);

// The sizes of all targets are derived from these.
struct PipelineOutput {
    TextureSize window;
    TextureSize scene; // at a rate of 1
    float rate = 1;
};

// A target that stages refer to by name. Its device objects exist only while it has users.
struct PipelineTargetDesc {
    explicit PipelineTargetDesc(std::string_view name);
    ~PipelineTargetDesc();

    TextureSize GetSize(const PipelineOutput &output) const;
    // Null if there is no target, or if an external target has no texture.
    ITexture *GetTexture() const;
    bool IsExternal() const { return target && !own; }

    // --- Declaration. Does not depend on the window

    const std::string name;
    bool multisample = false;
    bool shareDepth = false; // uses the scene's depth buffer and size
    float scale = 1;         // relative to the window; 0: use width and height
    float width = 0, height = 0;
    image::PixelFormat format; // 0: the device's default
    math3d::Color32 bkColor;
    std::unique_ptr<SceneContext> container; // collects the draws whose techniques name this target

    // --- On the device

    RenderTarget *target = nullptr; // `own`, or an external one, from a script
    OwnedTarget own;
    OwnedTarget msaaTarget;  // multisampled; if it exists, draws go here instead of `own`
    int32_t useCount = 0;    // ready stages that read it, plus one if it is built in or external
    bool needsClear = false; // clear it before the next frame
};

// The pipeline's targets, and the scene's depth. Main thread only.
class PipelineTargets {
public:
    // Returns how many stages read the target of that name.
    using ReaderCount = std::function<int32_t(std::string_view name)>;

    // The reference stays valid until the target is removed. If several targets have the same name, only the first is
    // used.
    PipelineTargetDesc &Add(std::string_view name) { return all_.emplace_back(name); }
    PipelineTargetDesc *Find(std::string_view name);
    // Removes the first target of that name that has exactly one user. False if there is none, or if it is built in.
    bool Remove(std::string_view name);
    // Removes an external target under all its names. False if it is not external.
    bool RemoveExternal(const RenderTarget &target);
    auto begin() { return all_.begin(); }
    auto end() { return all_.end(); }
    ITexture *GetSceneDepth() const { return sceneDepth_.get(); }
    // Returns the multisampled target to draw into instead of `mask`. It has the samples and the depth buffer of
    // `view`. Null if the view is not multisampled.
    RenderTarget *GetSmoothMask(PipelineTargetDesc &mask, const RenderTarget *view);

    // Counts the users again, creates the targets that have users, and releases the others.
    void Update(const PipelineOutput &output, const ReaderCount &countReaders);
    // Binds and clears the targets with `needsClear`.
    void ClearPendingTargets();
    void ReleaseTarget(PipelineTargetDesc &desc);
    // Releases all targets except the external ones, which belong to others.
    void ReleaseTargets();
    // Also removes the declarations.
    void Clear();

private:
    void CreateRenderTarget(PipelineTargetDesc &desc, const PipelineOutput &output);
    static void CreateMsaaTarget(PipelineTargetDesc &desc, SurfaceTargetDesc surface);

    std::list<PipelineTargetDesc> all_;
    TexturePtr sceneDepth_;
};

} // namespace kivo::render
