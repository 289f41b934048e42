#pragma once

#include "engine/render/extended/ExtTechnique.h"
#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

class RenderContext;

// The base of the two techniques that draw records with the records' own materials, under the scene's first light set.
class MaterialTechnique : public ExtTechnique {
public:
    bool Init() override;
    void Release() override;

protected:
    MaterialTechnique(int32_t kind, const char *name, const char *description);
    ~MaterialTechnique() override;

    // The record has a material; no camera is the scene's. Hot.
    void Draw(const ExtContext &record, SceneContext &scene, const ICameraBase *camera = nullptr);
    // After the last: lets go of its material.
    void EndDraws();

private:
    std::unique_ptr<RenderContext> context_;
};

// Draws objects into the post-process target "BloomTarget", with their materials' "bloom_switch" at 1. Materials that
// lack it are left out.
class BloomTechnique final : public MaterialTechnique {
public:
    static BloomTechnique &Instance();

    void Render(SceneContext &scene) override;

private:
    BloomTechnique() : MaterialTechnique(ext::Bloom, "<Bloom>", "bloom") { bloomSwitch_->SetFloat(1); }

    void DrawRecords(SceneContext &scene);

    const RuntimeParamValuePtr bloomSwitch_ =
        std::make_shared<RuntimeParamValue>("bloom_switch", ParamValueType::Float, 1);
};

// Draws objects upside down, each about the height of its own origin, into a texture of a quarter of the window's size.
// Materials get that as SceneReflectMap in the next frame, and the last height as SceneReflectHeight.
class ReflectTechnique final : public MaterialTechnique {
public:
    static ReflectTechnique &Instance();
    static math3d::Matrix BuildReflectMatrix(float height);

    void Release() override;
    void Render(SceneContext &scene) override;
    void OnFrameEnd() override;
    float GetReflectHeight() const { return height_; }

private:
    ReflectTechnique() : MaterialTechnique(ext::Reflect, "<Reflect>", "reflect") {}

    bool BindTarget();
    void UpdateReflectCamera(const math3d::Matrix &view, float height, const math3d::Matrix &projection);

    CameraBase camera_;
    OwnedTarget target_;
    size_t count_ = 0; // of this frame's objects; 0 while the target is new
    float height_ = 0;
};

} // namespace kivo::render
