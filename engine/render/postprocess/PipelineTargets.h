#pragma once

#include "engine/render/target/OwnedTarget.h"

#include <functional>
#include <list>

namespace kivo::render {

class SceneContext;
struct SurfaceTargetDesc;

// The targets that every pipeline has: the scene's, and the two that stages hand their pictures on in.
inline constexpr std::string_view kRedirect = "Redirect";
inline constexpr std::string_view kPipeTargets[] = {"PipeTarget0", "PipeTarget1"};

// 0 for a text that names none. The empty text is the device's own format.
image::PixelFormat ParseTargetFormat(std::string_view text);

// What the sizes of all targets follow from.
struct PipelineOutput {
    TextureSize window;
    TextureSize scene; // at the rate 1
    float rate = 1;
};

// A target that stages know by its name. It is on the device while it has users.
struct PipelineTargetDesc {
    explicit PipelineTargetDesc(std::string_view name);
    ~PipelineTargetDesc();

    TextureSize GetSize(const PipelineOutput &output) const;
    // Null without a target, and for a lent one that has none.
    ITexture *GetTexture() const;
    bool IsLent() const { return target && !own; }

    // --- As declared. None of it follows the window

    const std::string name;
    bool multisample = false;
    bool shareDepth = false; // it is tested against the scene's depth, and follows the scene's size
    float scale = 1;         // of the window; 0: width and height hold
    float width = 0, height = 0;
    image::PixelFormat format; // 0: the device's own
    math3d::Color32 bkColor;
    std::unique_ptr<SceneContext> container; // takes the draws whose techniques name this target

    // --- On the device

    RenderTarget *target = nullptr; // `own`, or one that a script has lent
    OwnedTarget own;
    OwnedTarget msaaTarget;  // what is drawn into in its place, where there is one
    int32_t useCount = 0;    // the ready stages that read it, and one more for a built-in or a lent one
    bool needsClear = false; // it shows whatever its memory held
};

// The pipeline's targets with the scene's depth. Main thread.
class PipelineTargets {
public:
    // How many stages read the target of that name.
    using ReaderCount = std::function<int32_t(std::string_view name)>;

    // It stays where it is until it is removed. Of two with one name only the first is ever used.
    PipelineTargetDesc &Add(std::string_view name) { return all_.emplace_back(name); }
    PipelineTargetDesc *Find(std::string_view name);
    // The first of that name that has one user, unless it is built in.
    bool Remove(std::string_view name);
    // Wherever it was lent. False when it was not.
    bool Forget(const RenderTarget &lent);
    auto begin() { return all_.begin(); }
    auto end() { return all_.end(); }
    ITexture *GetSceneDepth() const { return sceneDepth_.get(); }
    // What is drawn into in its place, with the view's samples and their depth. Null for a view with one a pixel.
    RenderTarget *GetSmoothMask(PipelineTargetDesc &mask, const RenderTarget *view);

    // Counts the users anew, makes the targets that have some and releases the others.
    void Update(const PipelineOutput &output, const ReaderCount &countReaders);
    // Binds those that need it, and clears them.
    void ClearNew();
    void ReleaseTarget(PipelineTargetDesc &desc);
    // All but the lent ones, which are their owners' affair.
    void ReleaseTargets();
    // And the declarations.
    void Clear();

private:
    void CreateRenderTarget(PipelineTargetDesc &desc, const PipelineOutput &output);
    static void CreateMsaaTarget(PipelineTargetDesc &desc, SurfaceTargetDesc surface);

    std::list<PipelineTargetDesc> all_;
    TexturePtr sceneDepth_;
};

} // namespace kivo::render
