#pragma once

#include "engine/render/extended/PlanarMirror.h"

namespace kivo::render {

// The advanced water of one scene: a single water level, with its reflection and refraction. Main thread only.
class SceneWater {
public:
    explicit SceneWater(const SceneContext &scene);

    // Null after the scene is destroyed.
    const SceneContext *GetScene() const { return *scene_; }
    // Counts a surface for this frame. The water level does not change as long as any surface is at its height.
    void AddSurface(float height, const ICameraBase &viewer, bool refracts);
    int32_t GetCount() const { return count_; }
    float GetHeight() const { return height_; }

    PlanarMirror &GetMirror() { return mirror_; }
    SceneContext &GetRefractionContext() { return refraction_; }
    // Null until a surface with `refracts` was added.
    ITexture *GetRefractionTexture() const { return refractionTarget_ ? refractionTarget_->GetTexture() : nullptr; }
    const math3d::Matrix &GetRefractionMatrix() const { return refractionMatrix_; }

    void RenderReflection();
    void RenderRefraction();
    void EndViews();

private:
    const SceneContext::Handle scene_;
    PlanarMirror mirror_;
    CameraBase viewer_; // a copy, because the scene's camera may be gone when the frame is drawn
    SceneContext refraction_;
    OwnedTarget refractionTarget_;
    math3d::Matrix refractionMatrix_;
    float height_ = 0;
    bool isHeightInUse_ = false;
    int32_t count_ = 0;
};

} // namespace kivo::render
