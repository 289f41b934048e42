#pragma once

#include "engine/render/pipeline/IRenderContext.h"

// What the engine tells shaders: each function writes one group of semantics into a technique's effect, as far as the
// effect declares them, and never more than a parameter holds. All are hot, and for the thread that draws.

namespace kivo::render {

class EffectTechnique;
class IParamTable;
struct DrawTransform;
struct SceneEnvironment;
struct Viewport;

// What holds for the whole frame. Each value is kept up to date by whoever makes it; textures are borrowed or null.
struct FrameParams {
    double runningTime = 0; // milliseconds, as is the next
    float frameTime = 0;
    ITexture *video = nullptr;
    ITexture *reflectionMap = nullptr;
    float reflectionHeight = 0;
    ITexture *volumeFogColor = nullptr, *volumeFogFront = nullptr, *volumeFogBack = nullptr;
};
inline FrameParams g_frameParams;

// A camera's matrices as a draw takes them.
struct DrawView {
    // The transform's own camera, or else the scene's, which may be null.
    DrawView(const DrawTransform &transform, const ICameraBase *sceneCamera);
    DrawView() = default;

    bool hasCamera = false;
    math3d::Matrix view, projection, viewProjection;
    // For places that count from a point near the camera: ICameraBase::GetNearView.
    math3d::Vector3 origin;
    math3d::Matrix originView, originViewProjection;
    const ICameraBase *sceneCamera = nullptr;
};

// Fog, ambient light, sky and reflections. No environment is one without fog and light.
void ApplySceneParams(EffectTechnique &technique, const SceneEnvironment *environment,
                      const std::array<float, 11> &staticEnvironment);
// Sizes, times and the textures of FrameParams.
void ApplyFrameParams(EffectTechnique &technique);
// The device's viewport, in the pixels that draws count in: RenderTarget::StandForWindow.
Viewport GetCountedViewport();
// From those to clip space.
void SetViewportTransform(EffectTechnique &technique);
// The transforms that are the same for all objects, and those that are not. Without a camera, those that need one stay.
void SetViewTransforms(EffectTechnique &technique, const DrawView &view);
void SetWorldTransforms(EffectTechnique &technique, const DrawView &view, const math3d::Matrix &world);

// The main light with its shadow, one more directional light and four point lights. Both may be null.
void ApplyLights(EffectTechnique &technique, const ILightUsage *lights, const LightOrder *order);
void SetDynamicGi(EffectTechnique &technique, const AmbientCube &light);
// Null: the one that `values` hold.
void SetLightMap(EffectTechnique &technique, ITexture *lightMap, const IParamTable &values);
void SetLightMapParams(EffectTechnique &technique, const InstanceRecord &instance);
void SetSkinBones(EffectTechnique &technique, const float *rows, uint32_t count);

} // namespace kivo::render
