#pragma once

#include "engine/render/extended/VariantTechnique.h"
#include "engine/render/pipeline/RenderMethodEffect.h"

namespace kivo::render {

// A rim round objects: marks their pixels with stencil bit 1, draws three shifted copies wherever nothing is marked,
// and takes the marks away. "Width" is in pixels; "OffsetZ" moves the rim in depth; "Type" 0 lays it over everything,
// 1 lets nearer things hide it, and 2 is 0 but writes its depth.
class OutlineTechnique final : public VariantTechnique {
public:
    static OutlineTechnique &Instance();

    bool Init() override;
    void Render(SceneContext &scene) override { RenderObjects(scene, RecordPass::Scene); }
    void RenderAfterPostProcess(SceneContext &scene) override { RenderObjects(scene, RecordPass::AfterPostProcess); }

private:
    enum class Sweep { Mark, Rim, Unmark };

    OutlineTechnique();

    void RenderObjects(const SceneContext &scene, RecordPass pass);
    void OnValues(const ExtContext &record, const IParamTable &given, IParamTable &values) override;
    void OnMaterial(const ExtContext &record, IParamTable &values) override;
    void DrawRecord(const ExtContext &record) override;

    // While it draws.
    Sweep sweep_ = Sweep::Mark;
    PassStates states_;
    const ICameraBase *camera_ = nullptr;
    math3d::Vector2 pixel_; // its size in clip space
    float width_ = 0, offsetZ_ = 0;
};

// Draws objects flat into the post-process target "outline", of which the stage "smooth_outline" makes a soft rim.
class SmoothOutline final : public VariantTechnique {
public:
    static SmoothOutline &Instance();

    bool Init() override;
    void Render(SceneContext &scene) override;

private:
    SmoothOutline();
};

} // namespace kivo::render
