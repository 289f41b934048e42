#pragma once

#include "engine/world/scene/SceneEnvironment.h"

#include <array>
#include <functional>
#include <span>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class Scene;
struct LightRecord;

// What a blend is given beside its environment element.
struct EnvBlendOptions {
    std::array<float, 4> lightmapWeight = {};
    math3d::Color shadowColor;
    float duration = 0; // milliseconds; without any, the targets show at once
};

// A scene's way from its present environment to another: weather, light maps, shadows, two lights, fog, exposure and
// the tint of the sky. Times are the milliseconds of IUtils.
class EnvBlend {
public:
    EnvBlend(Scene &scene, const utils::XmlDoc &target, const EnvBlendOptions &options, double now);
    // False when the targets have been reached.
    bool Step(double now);
    // With the ground on which it lies.
    void RaiseFog(float height);
    // Somebody has given the scene another since.
    void LeaveFog() { hasFog_ = false; }

private:
    template <class Value, class Show>
    void Fade(const Value &from, const Value &to, Show show);
    void Fade(float &value, float to);
    void FadeLights(std::span<const LightRecord> lights);
    void FadeFog(const utils::XmlDoc &fog);
    FogDesc MixFog(float progress) const;
    void FadeSkyTint(const utils::XmlDoc &tint);

    Scene &scene_;
    FloatTransition progress_;
    FogDesc oldFog_, newFog_;
    bool hasFog_ = true;
    std::vector<std::function<void(float progress)>> fades_;
};

} // namespace kivo::world
