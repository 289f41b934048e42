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

// Deferred lighting of the main view. What can be drawn so is taken out of the scene and drawn into four textures, the
// G-buffer; one quad then lights all of that in the post-process target "Redirect", and the view's own step draws the
// rest against the same depth. Main thread.
class SceneLightPrepassPipeline {
public:
    static SceneLightPrepassPipeline &Instance();

    bool IsSupported() const;
    bool IsEnabled() const { return material_ != nullptr; }
    // Switch it on and off.
    bool Init();
    void Release();
    // From its file, as that is now.
    void ReloadEffect();
    // The next view makes another.
    void ReleaseGBuffer() { gBuffer_.reset(); }
    // IRenderer::CreateDeferredTechnique.
    TechniquePtr CreateTwin(const IMaterial &material) const;

    // --- A view, in this order

    // False, with nothing taken out, while the post-process pipeline has no targets.
    bool RenderGBuffer(const StepView &view);
    // Null: the scene has none.
    void SetBackgroundColor(const math3d::Color32 *color);
    // The light pass. Leaves "Redirect" bound.
    void Render(const StepView &view);
    // After the step: the scene has all its items again, for another eye.
    void PutBack(SceneContext &scene);

private:
    SceneLightPrepassPipeline();

    void LoadEffect();
    bool BindGBuffer();
    void TakeOut(SceneContext &scene);
    void DrawQuad(SceneContext &scene);

    MaterialPtr material_;
    std::unique_ptr<StageGeometry> quad_;
    OwnedTarget gBuffer_;
    const fx::States *stencil_ = nullptr;
    std::optional<math3d::Color32> background_;
    std::vector<DrawItem> surfaces_, backdrop_; // out of the scene, from RenderGBuffer to PutBack
};

} // namespace kivo::render
