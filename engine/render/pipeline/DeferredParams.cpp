/*
 * Collects the lights, the fog and the projection terms of a scene and writes them into a
 * parameter table by name. Everything passes through the camera's final view matrix first, so that
 * positions, directions and heights share one space. Point and spot lights go into parallel
 * arrays, in which one index means the same light.
 */
#include "engine/render/pipeline/DeferredParams.h"

#include "engine/render/effect/IParamTable.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/pipeline/SpotCone.h"

namespace kivo::render {

using math3d::Matrix;
using math3d::Vector3;

namespace {

using Four = std::array<float, 4>;

constexpr int32_t kMaxPointLights = 20; // including spot lights
constexpr Four kNoCone{0, 0, 0, 1};
// Has the layout of `info` in SetFog: start, end, lower and upper height. The distances lie ten
// million units away, and each pair differs by 10, so neither range is empty.
constexpr Four kNoFog{10000000, 10000010, -10000000, -10000010};

Vector3 Moved(Vector3 point, const Matrix &view) {
    TransformPointProjective(point, view);
    return point;
}

// Intensity scales the colour but not alpha. The result may exceed 1: red 0.5 at intensity 3 gives
// 1.5.
Four GetColor(const ILightBase &light, float alpha) {
    const math3d::Color &diffuse = light.GetDiffuse();
    const float intensity = light.GetIntensity();
    return {diffuse.r * intensity, diffuse.g * intensity, diffuse.b * intensity, alpha};
}

void SetLights(IParamTable &values, const ILightUsage &lights, const Matrix &view) {
    int32_t most = 0, count = 0;
    values.GetInt("MaxPointLight", most);
    // Keeps the index within the fixed arrays: a limit of 30 becomes 20, while 8 stays 8. With 0,
    // no point light is taken.
    most = std::min(most, kMaxPointLights);

    Vector3 toSun;
    Four sunColor{0, 0, 0, 1};
    std::array<Four, kMaxPointLights> colors, places, cones;
    std::array<float, kMaxPointLights> cutoffs;
    // The list ends at the first null. When the arrays are full, the loop still goes on, because a
    // directional light may follow.
    for (uint32_t index = 0; const ILightBase *light = lights.GetLight(index); ++index) {
        if (!light->IsLitEnabled()) continue;
        if (light->GetType() == LightType::Directional) {
            // Reversed, to point towards the light. Directions are only rotated, since moving the
            // camera must not change them.
            toSun = Rotated(light->GetDirection() * -1, view);
            sunColor = GetColor(*light, 1);
        } else if (count < most) {
            const Vector3 position = Moved(light->GetPosition(), view);
            colors[size_t(count)] = GetColor(*light, light->GetDiffuse().a);
            places[size_t(count)] = {position.x, position.y, position.z, light->GetRange()};
            const bool isSpot = light->GetType() == LightType::Spot;
            cones[size_t(count)] = isSpot ? GetSpotCone(*light, Rotated(light->GetDirection(), view)) : kNoCone;
            // The count goes up only here, after all four arrays have been filled at the same
            // index.
            cutoffs[size_t(count++)] = light->GetCutoffAndBias()[0];
        }
    }
    values.SetVector3("DirLightDir", &toSun.x);
    values.SetVector4("DirLightColor", sunColor.data());
    // The length is in floats, so 3 lights send 12. Entries past the count were never set and are
    // not sent.
    values.SetFloats("PointLightColor", colors[0].data(), 4 * uint32_t(count));
    values.SetFloats("PointLightPosition", places[0].data(), 4 * uint32_t(count));
    values.SetFloats("PointLightCone", cones[0].data(), 4 * uint32_t(count));
    values.SetFloats("PointLightCutoff", cutoffs.data(), uint32_t(count));
    values.SetInt("PointLightCount", count);
}

void SetFog(IParamTable &values, const SceneEnvironment *environment, const Matrix &view) {
    const Vector3 up = Rotated({0, 1, 0}, view);
    // All points of one world height have the same product with `up` in camera space, so a single
    // number describes the height. For an unrotated camera at height 10, a height of 30 becomes
    // 20.
    const auto along = [&](float height) { return up.Dot(Moved({0, height, 0}, view)); };
    Four info = kNoFog;
    if (environment && environment->fog.mode != SceneEnvironment::Fog::kNone) {
        const SceneEnvironment::Fog &fog = environment->fog;
        info = {fog.start, fog.end, along(fog.minHeight), along(fog.maxHeight)};
    }
    values.SetVector3("FogUp", &up.x);
    values.SetVector4("ViewFogInfo", info.data());
}

} // namespace

// Uses the final matrices, because the G-buffer was drawn with them. Otherwise a shaking camera would shake the lights.
void SetDeferredParams(IParamTable &values, ISceneContext &scene) {
    const ICameraBase &camera = *scene.GetCamera();
    SetLights(values, scene.GetLightUsage(0), camera.GetFinalViewMatrix());
    SetFog(values, scene.GetEnvironment(), camera.GetFinalViewMatrix());
    const auto &p = camera.GetFinalProjectionMatrix().m;
    // Enough to get a position back from depth d in perspective, as z = p[3][2] / (d - p[2][2]).
    // With near 1 and far 5, depth 0 gives 1 and depth 1 gives 5.
    values.SetVector4("ProjInfo", Four{p[0][0], p[1][1], p[2][2], p[3][2]}.data());
}

} // namespace kivo::render
