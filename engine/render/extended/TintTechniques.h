#pragma once

#include "engine/render/extended/VariantTechnique.h"

namespace kivo::render {

// Shows objects where something hides them. Drawn before the objects themselves, so that they do not count as hidden by
// their own pixels.
class XRayTechnique final : public VariantTechnique {
public:
    static XRayTechnique &Instance();

    void Render(SceneContext &scene) override;

private:
    XRayTechnique() : VariantTechnique(ext::XRay, "<XRay>", "被遮挡时高亮", "shader/xray_mobile.fx", "TShader") {}

    void OnMaterial(const ExtContext &record, IParamTable &values) override;
};

// Tints objects with a color, most strongly at their rims.
class EmphasizeTechnique final : public VariantTechnique {
public:
    static EmphasizeTechnique &Instance();

    void Render(SceneContext &scene) override { RenderObjects(scene, RecordPass::Scene); }
    void RenderAfterPostProcess(SceneContext &scene) override { RenderObjects(scene, RecordPass::AfterPostProcess); }

private:
    EmphasizeTechnique()
        : VariantTechnique(ext::Emphasize, "<Emphasize>", "强调", "common/pipeline/emphasize.fx", "TShader") {}

    void RenderObjects(const SceneContext &scene, RecordPass pass);
    void OnMaterial(const ExtContext &record, IParamTable &values) override;
};

} // namespace kivo::render
