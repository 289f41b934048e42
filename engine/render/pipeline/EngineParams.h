#pragma once

#include "engine/render/pipeline/IRenderContext.h"

// The shader parameters that the engine sets. Each function writes one group of semantics to a technique's effect. It
// skips semantics that the effect does not declare, and writes no more than fits into a parameter. All functions are
// hot paths, for the thread that draws.

namespace kivo::render {

class EffectTechnique;
class IParamTable;
struct DrawTransform;
struct SceneEnvironment;
struct Viewport;

// Values that apply to the whole frame. The code that produces a value also keeps it up to date. Textures are not
// owned, and may be null.
struct FrameParams {
    double runningTime = 0; // milliseconds, like frameTime
    float frameTime = 0;
    ITexture *video = nullptr;
    ITexture *reflectionMap = nullptr;
    float reflectionHeight = 0;
    ITexture *volumeFogColor = nullptr, *volumeFogFront = nullptr, *volumeFogBack = nullptr;
};
inline FrameParams g_frameParams;

// The camera matrices of a draw.
struct DrawView {
    // Uses the transform's own camera if it has one, otherwise the scene's camera, which may be null.
    DrawView(const DrawTransform &transform, const ICameraBase *sceneCamera);
    DrawView() = default;

    bool hasCamera = false;
    math3d::Matrix view, projection, viewProjection;
    // For positions relative to `origin`, a point near the camera. See ICameraBase::GetCameraRelativeView.
    math3d::Vector3 origin;
    math3d::Matrix originView, originViewProjection;
    const ICameraBase *sceneCamera = nullptr;
};

// Sets fog, ambient light, sky, and reflections. Null means no fog and no light.
void ApplySceneParams(EffectTechnique &technique, const SceneEnvironment *environment,
                      const std::array<float, 11> &staticEnvironment);
// Sets sizes, times, and the textures of FrameParams.
void ApplyFrameParams(EffectTechnique &technique);
// The device's viewport in the pixels that draws use, which may be the window's, see RenderTarget::UseWindowPixels.
Viewport GetLogicalViewport();
// Sets the transform from these pixels to clip space.
void SetViewportTransform(EffectTechnique &technique);
// Set the transforms that are the same for all objects, and those that depend on the object. Without a camera,
// transforms that need one keep their values.
void SetViewTransforms(EffectTechnique &technique, const DrawView &view);
void SetWorldTransforms(EffectTechnique &technique, const DrawView &view, const math3d::Matrix &world);

// Sets the main light with its shadow, one more directional light, and four point or spot lights. `lights` and `order`
// may be null.
void ApplyLights(EffectTechnique &technique, const ILightUsage *lights, const LightOrder *order);
void SetDynamicGi(EffectTechnique &technique, const AmbientCube &light);
// If `lightMap` is null, uses the one in `values`.
void SetLightMap(EffectTechnique &technique, ITexture *lightMap, const IParamTable &values);
void SetLightMapParams(EffectTechnique &technique, const InstanceRecord &instance);
void SetSkinBones(EffectTechnique &technique, const float *rows, uint32_t count);

} // namespace kivo::render
