#pragma once

#include "engine/render/extended/PlanarMirror.h"

namespace kivo::render {

// What the advanced water keeps for one scene: one level, with its reflection and its refraction. Main thread.
class SceneWater {
public:
    explicit SceneWater(const SceneContext &scene);

    // Null after its end.
    const SceneContext *GetScene() const { return *scene_; }
    // Counts a surface at that height for this frame. The level stays for as long as some surface lies on it.
    void AddSurface(float height, const ICameraBase &viewer, bool refracts);
    int32_t GetCount() const { return count_; }
    float GetHeight() const { return height_; }

    PlanarMirror &GetMirror() { return mirror_; }
    SceneContext &GetRefractionContext() { return refraction_; }
    // Null until it has been asked to refract.
    ITexture *GetRefractionTexture() const { return refractionTarget_ ? refractionTarget_->GetTexture() : nullptr; }
    const math3d::Matrix &GetRefractionMatrix() const { return refractionMatrix_; }

    void RenderReflection();
    void RenderRefraction();
    void EndViews();

private:
    const SceneContext::Handle scene_;
    PlanarMirror mirror_;
    CameraBase viewer_; // a copy: the scene's may go before the frame is drawn
    SceneContext refraction_;
    OwnedTarget refractionTarget_;
    math3d::Matrix refractionMatrix_;
    float height_ = 0;
    bool isHeightInUse_ = false;
    int32_t count_ = 0;
};

} // namespace kivo::render
