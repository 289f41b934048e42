#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/extended/VariantTechnique.h"

namespace kivo::render {

// Both darken a pixel once, however many shadows lie on it, by the "Alpha" of the first.

// For geometry that is flat already: darkens where its depth is that of the scene.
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

    TechniquePtr technique_; // from the first draw on
};

// Its effect flattens objects onto the height "plane_height", along "LightDir". It spares pixels with stencil bit 64,
// which models set that receive no shadows.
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
