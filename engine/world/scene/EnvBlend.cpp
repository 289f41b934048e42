/*
 * Moves a scene's environment gradually from its present values to those of a target document and
 * a set of options. The constructor reads both ends and stores a closure in fades_ for each value
 * that is blended, while the reflection and the fog culling switch at once. Step advances the
 * shared progress and runs these closures, which write to the scene. Some hold references into the
 * scene's environment and the fog's holds this object's address, so the scene must outlive the
 * blend and the blend must not move.
 */
#include "engine/world/scene/EnvBlend.h"

#include "engine/math3d/ColorChannels.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/IMaterial.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/EnvironmentXml.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scenefile/SceneXml.h"

namespace kivo::world {

using math3d::Color;
using utils::XmlDoc;

namespace {

constexpr size_t kMaxLights = 2;

Color RoundToBytes(const Color &color) { return math3d::ToColor(color.ToARGB32()); }

} // namespace

template <class Value, class Show>
void EnvBlend::Fade(const Value &from, const Value &to, Show show) {
    // The closure copies both ends, so the start stays fixed while show overwrites the live value.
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
    FadeLights(ReadLights(target));
    RejectMissingLights(scene, target);
    const XmlDoc fog = target.FindChild("Fog");
    // Without a Fog element, the present fog stays and its share goes to 1.
    fog ? FadeFog(fog) : Fade(environment.fog.share, 1);
    if (const XmlDoc pbr = target.FindChild("AmbientLight/PBR")) {
        ReadReflection(pbr, environment);
        Fade(environment.exposure, xml::Float(pbr, "Exposure", 1));
    }
    if (const XmlDoc tint = FindSkyTint(target.FindChild("Sky"))) FadeSkyTint(tint);
}

void EnvBlend::FadeLights(std::span<const LightRecord> lights) {
    // A record among the first two that has no color or no matching light still uses up its place;
    // a third is not taken instead.
    for (const LightRecord &record : lights.first(std::min(lights.size(), kMaxLights))) {
        const std::string &name = record.info.name;
        const ILight *light = record.diffuse ? FindLight(scene_, name) : nullptr;
        if (!light) continue;
        // The light may be deleted during the blend.
        const auto setter = [&scene = scene_, name](auto set) {
            return [&scene, name, set](const auto &value) {
                if (ILight *found = FindLight(scene, name)) (found->*set)(value);
            };
        };
        Fade(light->GetDiffuse(), RoundToBytes(*record.diffuse), setter(&ILight::SetDiffuse));
        Fade(light->GetIntensity(), record.intensity, setter(&ILight::SetIntensity));
    }
}

void EnvBlend::FadeFog(const XmlDoc &element) {
    // The copy supplies the present values for attributes that the element lacks, and keeps
    // LoadFog from changing the scene's own fog.
    SceneEnvironment loaded = scene_.GetEnvironment();
    LoadFog(element, loaded);
    scene_.GetEnvironment().fogCulling = loaded.fogCulling;
    oldFog_ = scene_.GetFog();
    newFog_ = loaded.fog;
    newFog_.share = 1;
    fades_.push_back([this](float progress) {
        if (!hasFog_) return;
        FogDesc fog = MixFog(progress);
        fog.color.target = Mix(oldFog_.color.target, newFog_.color.target, progress); // the sky uses it at any share
        // Values that triggers have requested stay. When those end, this value applies.
        const auto set = [](auto &value, auto running) {
            running.target = value.target;
            running.to = running.overrides.GetActive(running.target);
            // A transition that is under way continues toward the new goal; without one, the value
            // has to jump there.
            if (!running.IsFading()) running.from = running.current = running.to;
            value = std::move(running);
        };
        set(fog.color, scene_.GetFog().color);
        set(fog.start, scene_.GetFog().start);
        set(fog.custom0, scene_.GetFog().custom0);
        scene_.SetFog(fog);
    });
}

// Two fog formulas cannot be mixed. If the mode changes, the old fog fades out first, and then the new one fades in.
FogDesc EnvBlend::MixFog(float progress) const {
    const FogDesc &from = oldFog_, &to = newFog_;
    const auto thin = [](FogDesc fog, float share) {
        fog.share *= share;
        return fog;
    };
    if (from.mode != to.mode) {
        // The end must yield the new fog itself: if its mode is kNone, the next line would leave
        // the old mode with a share of 0.
        if (from.mode == FogDesc::kNone || progress == 1) return thin(to, progress);
        if (to.mode == FogDesc::kNone) return thin(from, 1 - progress);
        // At progress 0.25 the old fog has half its share, at 0.5 the new one starts from 0, and
        // at 0.75 it has half.
        return progress < 0.5f ? thin(from, 1 - 2 * progress) : thin(to, 2 * progress - 1);
    }
    // Fields that are not mixed below, such as the texture, take their new value in the first
    // step.
    FogDesc fog = to;
    for (const auto number :
         {&FogDesc::share, &FogDesc::density, &FogDesc::shaderDensity, &FogDesc::end, &FogDesc::custom1})
        fog.*number = Mix(from.*number, to.*number, progress);
    for (const auto number : {&FogDesc::start, &FogDesc::custom0})
        (fog.*number).target = Mix((from.*number).target, (to.*number).target, progress);
    return fog;
}

void EnvBlend::RaiseFog(float height) {
    // Step rebuilds the fog from these two records, so raising just the scene's fog would be
    // undone by the next step.
    oldFog_.Raise(height);
    newFog_.Raise(height);
}

void EnvBlend::FadeSkyTint(const XmlDoc &tint) {
    using Four = SceneEnvironment::Four;
    const Color to = RoundToBytes(xml::Color(tint, "Value"));
    Four from;
    const render::IParamTable *params = GetSkyParams(scene_);
    if (!params || !params->GetVector4(kSkyTint, from.data())) return;
    Fade(std::bit_cast<Color>(from), to, [&scene = scene_](const Color &color) {
        if (render::IParamTable *table = GetSkyParams(scene))
            table->SetVector4(kSkyTint, std::bit_cast<Four>(color).data());
    });
}

bool EnvBlend::Step(double now) {
    const bool continues = progress_.Advance(now);
    // The closures also run in the step that ends the blend, so the final values are in place when
    // this returns false.
    for (const auto &fade : fades_) fade(progress_.current);
    return continues;
}

} // namespace kivo::world
