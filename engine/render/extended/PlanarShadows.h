#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/extended/VariantTechnique.h"

namespace kivo::render {

// Both techniques darken a pixel only once, however many shadows cover it. The "Alpha" of the first shadow counts.

// For geometry that is already flat. Darkens the pixels where it has the same depth as the scene.
class ShadowOnPlaneTechnique final : public ExtTechnique {
public:
    static ShadowOnPlaneTechnique &Instance();

    bool IsPlanarShadow() const override { return true; }
    bool Init() override;
    void Release() override;
    void Render(SceneContext &scene) override;

private:
    ShadowOnPlaneTechnique() : ExtTechnique(ext::ShadowOnPlane, "<ShadowOnPlane>", "平面阴影") {}

    void DrawRecords(std::span<ExtContext *const> records, bool withAlpha);

    TechniquePtr technique_; // created for the first draw
};

// The effect projects objects onto a plane at the height "plane_height", along "LightDir". It leaves out pixels with
// stencil bit 64, which is set by models that do not receive shadows.
class ShadowOnPlaneShaderTechnique final : public VariantTechnique {
public:
    static ShadowOnPlaneShaderTechnique &Instance();

    bool IsPlanarShadow() const override { return true; }
    void Render(SceneContext &scene) override { RenderObjects(scene, RecordPass::Scene); }
    void RenderAfterPostProcess(SceneContext &scene) override { RenderObjects(scene, RecordPass::AfterPostProcess); }

private:
    ShadowOnPlaneShaderTechnique()
        : VariantTechnique(ext::ShadowOnPlaneShader, "<ShadowOnPlaneShader>", "平面阴影",
                           "common/pipeline/shadow_on_plane.fx", "TShader") {}

    void RenderObjects(const SceneContext &scene, RecordPass pass);
};

} // namespace kivo::render
