#include "engine/world/scene/EnvBlend.h"

#include "engine/render/material/IMaterial.h"
#include "engine/render/material/IParamTable.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/EnvironmentXml.h"
#include "engine/world/scene/Scene.h"

namespace kivo::world {

using math3d::Color;
using utils::XmlDoc;

namespace {

constexpr int kMostLights = 2;
constexpr float kLeastFog = 1e-4f; // a share of it that nobody sees
constexpr const char *kSkyTint = "SkyboxTintColor";

Color RoundToBytes(const Color &color) {
    const auto round = [](float channel) {
        return channel > 0 ? std::floor(std::min(channel, 1.f) * 255 + 0.5f) / 255 : 0;
    };
    return {round(color.r), round(color.g), round(color.b), round(color.a)};
}

render::IParamTable *GetSkyParams(const Scene &scene) {
    const render::IMaterial *material = scene.GetSkyMaterial(0);
    return material ? material->GetParamTable() : nullptr;
}

} // namespace

template <class Value, class Show>
void EnvBlend::Fade(const Value &from, const Value &to, Show show) {
    fades_.push_back([=](float progress) { show(Mix(from, to, progress)); });
}

void EnvBlend::Fade(float &value, float to) {
    Fade(value, to, [&value](float now) { value = now; });
}

EnvBlend::EnvBlend(Scene &scene, const XmlDoc &target, const EnvBlendOptions &options, double now) : scene_(scene) {
    progress_.FadeTo(1, now, options.duration);
    SceneEnvironment &environment = scene.GetEnvironment();
    const SceneEnvironment::Four weather = ReadWeather(target);
    for (size_t i = 0; i < weather.size(); ++i) {
        Fade(environment.weather[i], weather[i]);
        Fade(environment.lightmapWeight[i], options.lightmapWeight[i]);
    }
    Fade(environment.shadowColor, RoundToBytes(options.shadowColor),
         [&environment](const Color &color) { environment.shadowColor = color; });
    FadeLights(target.FindChild("Lights"));
    if (const XmlDoc fog = target.FindChild("Fog")) FadeFog(fog);
    if (const XmlDoc pbr = target.FindChild("AmbientLight/PBR")) {
        ReadReflection(pbr, environment);
        Fade(environment.exposure, xml::Float(pbr, "Exposure", 1));
    }
    if (const XmlDoc tint = target.FindChild("Sky/Material/Material/ParamTable/SkyboxTintColor")) FadeSkyTint(tint);
}

void EnvBlend::FadeLights(const XmlDoc &lights) {
    for (int i = 0; i < kMostLights; ++i) {
        const XmlDoc element = lights.GetChild({}, i), diffuse = element.GetChild("Diffuse", 0);
        const std::string name = xml::String(element, "Name");
        const ILight *light = diffuse ? FindLight(scene_, name) : nullptr;
        if (!light) continue;
        // The light may go meanwhile.
        const auto setter = [&scene = scene_, name](auto set) {
            return [&scene, name, set](const auto &value) {
                if (ILight *found = FindLight(scene, name)) (found->*set)(value);
            };
        };
        Fade(light->GetDiffuse(), RoundToBytes(xml::Color(diffuse, "Color")), setter(&ILight::SetDiffuse));
        Fade(light->GetIntensity(), xml::Float(element, "Intensity", 1), setter(&ILight::SetIntensity));
    }
}

// Two formulas cannot be mixed. Where the mode changes, the old fog thins out, and then the new one comes.
void EnvBlend::FadeFog(const XmlDoc &element) {
    SceneEnvironment &environment = scene_.GetEnvironment();
    SceneEnvironment loaded = environment;
    LoadFog(element, loaded);
    environment.fogCulling = loaded.fogCulling;
    const FogDesc from = environment.fog, to = loaded.fog;
    const bool isMixed = from.mode == to.mode;
    const float change = isMixed || from.mode == FogDesc::kNone ? 0 : to.mode == FogDesc::kNone ? 1 : 0.5f;
    fades_.push_back([=, &scene = scene_](float progress) {
        FogDesc fog = progress < change ? from : to;
        const float startNow = isMixed ? Mix(from.start.target, to.start.target, progress) : fog.start.target;
        const float lowest = isMixed ? Mix(from.custom0.target, to.custom0.target, progress) : fog.custom0.target;
        if (isMixed) {
            fog.density = Mix(from.density, to.density, progress);
            fog.end = Mix(from.end, to.end, progress);
            fog.custom1 = Mix(from.custom1, to.custom1, progress);
        } else {
            const float left = progress < change ? 1 - progress / change
                               : progress < 1    ? (progress - change) / (1 - change)
                                                 : 1;
            fog.density *= left;
            fog.end += (fog.end - startNow) * (1 / std::max(left, kLeastFog) - 1);
        }
        fog.shaderDensity = Mix(from.shaderDensity, to.shaderDensity, progress);
        // As what a trigger's fade returns to.
        const auto setTarget = [](auto &transition, const auto &running, const auto &value) {
            transition = running;
            transition.SetTarget(value);
        };
        setTarget(fog.color, scene.GetFog().color, Mix(from.color.target, to.color.target, progress));
        setTarget(fog.start, scene.GetFog().start, startNow);
        setTarget(fog.custom0, scene.GetFog().custom0, lowest);
        scene.SetFog(fog);
    });
}

void EnvBlend::FadeSkyTint(const XmlDoc &tint) {
    using Four = SceneEnvironment::Four;
    Four from;
    const render::IParamTable *params = GetSkyParams(scene_);
    if (!params || !params->GetVector4(kSkyTint, from.data())) return;
    Fade(std::bit_cast<Color>(from), RoundToBytes(xml::Color(tint, "Value")), [&scene = scene_](const Color &color) {
        if (render::IParamTable *table = GetSkyParams(scene))
            table->SetVector4(kSkyTint, std::bit_cast<Four>(color).data());
    });
}

bool EnvBlend::Step(double now) {
    const bool goesOn = progress_.Advance(now);
    for (const auto &fade : fades_) fade(progress_.current);
    return goesOn;
}

} // namespace kivo::world
