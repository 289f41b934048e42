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

// Options for a blend to another environment.
struct EnvBlendOptions {
    std::array<float, 4> lightmapWeight = {};
    math3d::Color shadowColor;
    float duration = 0; // milliseconds; 0: the new values apply immediately
};

// Blends a scene's current environment into another one: weather, light maps, shadows, two lights, fog, exposure, and
// the tint of the sky. Times are those of Scene::GetClock.
class EnvBlend {
public:
    EnvBlend(Scene &scene, const utils::XmlDoc &target, const EnvBlendOptions &options, double now);
    // Returns false when the blend has ended.
    bool Step(double now);
    // Moves height fog along with the ground.
    void RaiseFog(float height);
    // Call when the scene has been given another fog during the blend.
    void StopFog() { hasFog_ = false; }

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
