#pragma once

#include "engine/render/extended/VariantTechnique.h"
#include "engine/render/pipeline/RenderMethodEffect.h"

namespace kivo::render {

// Draws a rim around objects. First marks their pixels with stencil bit 1, then draws three shifted copies where
// nothing is marked, then removes the marks. "Width" is in pixels. "OffsetZ" moves the rim in depth. "Type" 0 draws it
// over everything. With 1, closer objects hide it. 2 is like 0, but writes the rim's depth.
class OutlineTechnique final : public VariantTechnique {
public:
    static OutlineTechnique &Instance();

    bool Init() override;
    void Render(SceneContext &scene) override { RenderObjects(scene, RecordPass::Scene); }
    void RenderAfterPostProcess(SceneContext &scene) override { RenderObjects(scene, RecordPass::AfterPostProcess); }

private:
    enum class OutlinePass { Mark, Rim, Unmark };

    OutlineTechnique();

    void RenderObjects(const SceneContext &scene, RecordPass pass);
    void OnValues(const ExtContext &record, const IParamTable &given, IParamTable &values) override;
    void OnMaterial(const ExtContext &record, IParamTable &values) override;
    void DrawRecord(const ExtContext &record) override;

    // Used only while drawing.
    OutlinePass outlinePass_ = OutlinePass::Mark;
    PassStates states_;
    const ICameraBase *camera_ = nullptr;
    math3d::Vector2 pixel_; // size of a pixel in clip space
    float width_ = 0, offsetZ_ = 0;
};

// Draws the silhouettes of objects into the post-process target "outline". The stage "smooth_outline" turns them into a
// soft rim.
class SmoothOutline final : public VariantTechnique {
public:
    static SmoothOutline &Instance();

    bool Init() override;
    void Render(SceneContext &scene) override;

private:
    SmoothOutline();
};

} // namespace kivo::render
