#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/DrawItem.h"
#include "engine/render/target/OwnedTarget.h"

#include <optional>

namespace kivo::render {

class SceneContext;
class StageGeometry;
struct StepView;

// Deferred lighting of the main view. Takes all draws that support it out of the scene, and draws them into the
// G-buffer, which has four textures. One quad then lights them in the post-process target "Redirect", and the view's
// own step draws the rest with the same depth buffer. Main thread.
class SceneLightPrepassPipeline {
public:
    static SceneLightPrepassPipeline &Instance();

    bool IsSupported() const;
    bool IsEnabled() const { return material_ != nullptr; }
    // Switch deferred lighting on and off.
    bool Init();
    void Release();
    // Loads the effect from its file again.
    void ReloadEffect();
    // The next view creates a new one.
    void ReleaseGBuffer() { gBuffer_.reset(); }
    // See IRenderer::CreateDeferredTechnique.
    TechniquePtr CreateDeferredTechnique(const IMaterial &material) const;

    // --- For each view, in this order

    // Returns false and takes nothing out of the scene while the post-process pipeline has no targets.
    bool RenderGBuffer(const StepView &view);
    // Null if the scene has none.
    void SetBackgroundColor(const math3d::Color32 *color);
    // Draws the light pass. Leaves "Redirect" bound.
    void Render(const StepView &view);
    // Call after the step. Returns all items to the scene, which may be drawn again for another eye.
    void RestoreItems(SceneContext &scene);

private:
    SceneLightPrepassPipeline();

    void LoadEffect();
    bool BindGBuffer();
    void ExtractItems(SceneContext &scene);
    void DrawQuad(SceneContext &scene);

    MaterialPtr material_;
    std::unique_ptr<StageGeometry> quad_;
    OwnedTarget gBuffer_;
    const fx::States *stencil_ = nullptr;
    std::optional<math3d::Color32> background_;
    std::vector<DrawItem> surfaces_, backdrop_; // taken out of the scene, from RenderGBuffer to RestoreItems
};

} // namespace kivo::render
