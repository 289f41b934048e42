#pragma once

#include "engine/render/extended/ExtTechnique.h"
#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

class RenderContext;

// Base class of the two techniques that draw records with the records' own materials and lights. Records without lights
// use the scene's first light set.
class MaterialTechnique : public ExtTechnique {
public:
    bool Init() override;
    void Release() override;

protected:
    MaterialTechnique(int32_t kind, const char *name, const char *description);
    ~MaterialTechnique() override;

    // The record must have a material. A null camera means the scene's. Hot path.
    void Draw(const ExtContext &record, SceneContext &scene, const ICameraBase *camera = nullptr);
    // Call after the last Draw, to release its material.
    void EndDraws();

private:
    std::unique_ptr<RenderContext> context_;
};

// Draws objects into the post-process target "BloomTarget", with "bloom_switch" set to 1 in their materials. Leaves out
// materials without that parameter.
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

// Draws objects mirrored at the height of their own origin, into a texture of a quarter of the window's size. In the
// next frame materials get this texture as SceneReflectMap, and the height of the last object as SceneReflectHeight.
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
    size_t count_ = 0; // objects in this frame; 0 while the target is new
    float height_ = 0;
};

} // namespace kivo::render
