/*
 * Computes what the renderer needs from a scene's stored lighting, fog and background. While the
 * fog's share is below 1, its density shrinks and its end moves away, and both culling and
 * rendering use these adjusted values, so they agree on where the fog ends. Background overrides
 * replace the scene's own color for a time, and that color is kept aside to come back later.
 */
#include "engine/world/scene/SceneEnvironment.h"

#include "engine/render/pipeline/ISceneContext.h"

#include <cmath>

namespace kivo::world {

float FogDesc::GetEffectiveEnd() const {
    // Keeps the division finite when the share is 0.
    constexpr float kMinShare = 1e-4f; // not visible
    // With a start of 100, an end of 300 and a share of 0.5, the end becomes 100 + 200 / 0.5 =
    // 500.
    return share < 1 ? start.current + (end - start.current) / std::max(share, kMinShare) : end;
}

void FogDesc::Raise(float height) {
    if (mode != kHeight) return;
    // The values of the transition move together, so a running one goes on at the new height
    // without a jump.
    for (float *value : {&custom0.target, &custom0.from, &custom0.to, &custom0.current, &custom1}) *value += height;
}

void SceneEnvironment::OverrideBackground(const void *by, std::optional<math3d::Color32> color) {
    // If the color has changed since the last override, that was a new color of the scene itself.
    if (backgroundColor != backgroundOverrides.GetActive(ownBackground)) ownBackground = backgroundColor;
    if (color)
        backgroundOverrides.Add(by, *color);
    else
        backgroundOverrides.Remove(by);
    // With an own color A and an override B, this shows B; once B is removed, it shows A again.
    backgroundColor = backgroundOverrides.GetActive(ownBackground);
}

std::optional<float> SceneEnvironment::GetFogCullingDepth() const {
    // At this thickness, e^-5 of a color is left.
    constexpr float kThickness = 5;
    if (!fogCulling || fog.type == FogDesc::kNoType) return {};
    const float end = fog.GetEffectiveEnd(), density = fog.GetEffectiveDensity();
    if (fog.mode == FogDesc::kLinear && end > 0) return end;
    // A density of 0.01 gives a depth of 5 / 0.01 = 500.
    if (fog.mode == FogDesc::kExponential && density > 0) return kThickness / density;
    // The thickness is the square of density times depth here, hence the root: a density of 0.01
    // gives about 224.
    if (fog.mode == FogDesc::kExponentialSquared && density > 0) return std::sqrt(kThickness) / density;
    // Height fog gets no limit, nor does fog whose end or density is not above 0.
    return {};
}

void SceneEnvironment::Describe(render::SceneEnvironment &out) const {
    // Shaders only have one ambient light. Scripts and events set one of these colors, and the baking tool writes the
    // other.
    const math3d::Color &set = ambientColor.current, &baked = globalAmbientColor;
    out.ambient = {set.r + baked.r, set.g + baked.g, set.b + baked.b, set.a};
    out.background = backgroundColor;
    out.skyColor = skyLightColor;
    out.shadowColor = shadowColor;
    out.weather = weather;
    out.fog = {.mode = fog.mode,
               .color = fog.color.current,
               .density = fog.GetEffectiveDensity(),
               .start = fog.start.current,
               .end = fog.GetEffectiveEnd(),
               .minHeight = fog.custom0.current,
               .maxHeight = fog.custom1,
               .power = fog.power,
               .heightDensity = fog.shaderDensity,
               .extra = fog.heightInfo,
               .texture = fog.texture.Get(),
               .distantColor = fog.distantColor,
               .distance = fog.distant};

    out.illuminationMap = illuminationTexture.Get();
    out.illuminationParams = illuminationParams;
    out.lightMapWeights = lightmapWeight;
    out.lightMapTint = lightmapTintColor;
    out.lightMapTintFactor = lightmapTintFactor;
    out.characterLightFactor = characterLightFactor;
    out.mainLightInLightMap = mainLightInLightmap;

    out.reflection = reflectionTexture.Get();
    out.reflectionRotation = reflectionRotation;
    out.exposure = exposure;
    out.shRed = shRed;
    out.shGreen = shGreen;
    out.shBlue = shBlue;
}

} // namespace kivo::world
