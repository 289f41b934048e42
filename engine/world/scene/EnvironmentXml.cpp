// Reads the environment of a scene, from scene files and environment files.

#include "engine/world/scene/EnvironmentXml.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/material/MaterialDiagnostics.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/WorldState.h"
#include "engine/world/lighting/DynamicGiMap.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/SkyBox.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scenefile/SceneXml.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using common::g_interfaces;
using utils::XmlDoc;
using Four = SceneEnvironment::Four;

namespace {

constexpr Four kOnes = {1, 1, 1, 1};

// Returns false and keeps the old texture if the attribute does not name one.
bool LoadTexture(const XmlDoc &element, const char *attribute, TextureRef &out) {
    const std::string path = xml::String(element, attribute);
    if (path.empty()) return false;
    // If the texture cannot be created, the old one stays too, but the result is still true.
    // ReadBakedLight relies on the difference: it clears its texture only if none is named.
    if (render::TexturePtr texture = g_interfaces.renderer->CreateTexture(path.c_str())) out = std::move(texture);
    return true;
}

// Files for blend_env only contain the tint.
bool HasWholeMaterial(const XmlDoc &sky) {
    const XmlDoc outer = sky.FindChild("Material");
    // The technique may be in the outer Material element or in a second one nested inside it. The
    // tint, in contrast, is looked up in the nested one only (see FindSkyTint).
    return outer.FindChild("Technique") || outer.FindChild("Material/Technique");
}

void LoadSky(Scene &scene, const XmlDoc &element) {
    // Both attributes are read before it is known whether there is a sky, so that they do not
    // remain as unread entries if there is none. Skip does the same for the material.
    const float rotation = xml::Float(element, "RotationY"), fogDensity = xml::Float(element, "FogDensity");
    scene.SetSkyBox(xml::String(element, "Path").c_str());
    SkyBox *sky = scene.GetSkyBox();
    if (!sky) return element->Skip("Material");
    sky->rotationY = rotation;
    sky->fogDensity = fogDensity;
    if (const XmlDoc material = element.FindChild("Material"); HasWholeMaterial(element)) {
        sky->LoadMaterial(material);
        // The macros go to the model after its material has been loaded, since they have to reach
        // the new material.
        scene.ApplyMacros(*sky->GetModel());
    } else if (const XmlDoc tint = FindSkyTint(element)) {
        const Four color = xml::Floats(tint, "Value", kOnes);
        // Without a technique, the sky keeps the material it has, and just the tint in its
        // parameter table changes. A tint element without a value gives white.
        if (render::IParamTable *params = GetSkyParams(scene)) params->SetVector4(kSkyTint, color.data());
    }
    sky->ApplyParams();
}

std::optional<UserProperty> ReadUserProperty(const XmlDoc &element) {
    // The type selects how the value attribute is parsed: 0 is a string, 1 and 2 are vectors, 3 is
    // a float and 4 an integer. For any other number the result is empty, and LoadEnv does not set
    // the property.
    switch (xml::Kind(element, "type", 0, 4)) {
    case 0:
        return xml::String(element, "value");
    case 1:
        return xml::Vector2(element, "value");
    case 2:
        return xml::Vector3(element, "value");
    case 3:
        return xml::Float(element, "value");
    case 4:
        return xml::Int(element, "value", -1);
    }
    return {};
}

void ReadColors(const XmlDoc &element, const char *path, SceneEnvironment &out) {
    // The child element and the attribute are two different keys, each with its own spelling, and
    // both must stay as the files have them. The element wins if both exist.
    const XmlDoc background = element.FindChild("BackgroudColor");
    out.isBackgroundSet = background || element->HasAttribute({}, "BackGroundColor");
    // The attribute's alpha is forced to opaque: 0x00112233 becomes 0xFF112233. A color from the
    // element keeps its own alpha.
    out.backgroundColor =
        background ? xml::Color32(background, "Color") : uint32_t(xml::Int(element, "BackGroundColor")) | 0xFF000000;
    if (const XmlDoc bake = element.FindChild("BakeInfoTex")) {
        // The present values serve as defaults here, so a missing attribute, like a missing
        // BakeInfoTex element, leaves the setting of the previous environment.
        out.giEnabled = xml::Bool(bake, "enable_GI", out.giEnabled);
        out.skyLightColor = xml::Color(bake, "sky_light_color", out.skyLightColor);
        out.globalAmbientColor = xml::Color(bake, "globalAmbientColor", out.globalAmbientColor);
    } else {
        common::LogPrint(common::LogLevel::Info, "env without bakeinfo, forget to update %s ?", path);
    }
}

void ReadBakedLight(const XmlDoc &element, SceneEnvironment &out) {
    // The tint, the character factor and the main light flag are assigned even if the file does
    // not mention them, so they do not carry over from the previous environment. The blocks below
    // change nothing if their element is missing.
    const XmlDoc tint = element.FindChild("LightmapTintInfo");
    out.lightmapTintColor = xml::Color32(tint, "TintColor");
    out.lightmapTintFactor = xml::Float(tint, "TintFactor");
    out.characterLightFactor = xml::Float(element.FindChild("CharacterLightFactor"), "CharacterLightFactor", 1);
    out.mainLightInLightmap = xml::Bool(element, "MainlightLightmap");
    if (const XmlDoc light = element.FindChild("CharacterLight")) {
        out.characterLightCustom = xml::Bool(light, "CustomAttr");
        // The factors are read only if the custom flag is set; otherwise the old numbers remain
        // beside a cleared flag. A factor that is missing becomes -1.
        for (size_t i = 0; out.characterLightCustom && i < out.characterLightFactors.size(); ++i)
            out.characterLightFactors[i] = xml::Float(light, "CharacterLight" + std::to_string(i), -1);
    }
    if (const XmlDoc illumination = element.FindChild("SceneIllum")) {
        // An element that names no texture removes the previous one, unlike the other users of
        // LoadTexture, which keep it.
        if (!LoadTexture(illumination, "TextureFile", out.illuminationTexture)) out.illuminationTexture = {};
        out.illuminationParams = xml::Floats(illumination, "Param", kOnes);
    }
    if (const XmlDoc time = element.FindChild("SceneTime")) {
        out.lightmapWeight = xml::Floats(time, "LightmapWeight", kOnes);
        out.shadowColor = xml::Color(time, "ShadowColor");
    }
    if (const XmlDoc pbr = element.FindChild("AmbientLight/PBR")) {
        ReadReflection(pbr, out);
        out.shRed = xml::Floats<16>(pbr, "SHR");
        out.shGreen = xml::Floats<16>(pbr, "SHG");
        out.shBlue = xml::Floats<16>(pbr, "SHB");
        out.exposure = xml::Float(pbr, "Exposure", 1);
    }
}

// In older files, the fog is in attributes of the environment element.
void ReadOldFog(const XmlDoc &element, FogDesc &fog) {
    // LoadEnv also gets here if the file has no fog at all. The mode then becomes kNone, which
    // turns off the previous fog.
    fog.type = xml::Int(element, "Type", 2);
    fog.mode = xml::Int(element, "FogMode", FogDesc::kNone);
    // The color is stored as a signed integer. The cast keeps its bits, so -1 becomes 0xFFFFFFFF.
    fog.color.SetTarget(math3d::Color32(uint32_t(xml::Int(element, "FogColor"))));
    // Color, start and custom0 are set through SetTarget because they can have overrides and
    // transitions. The plain fields keep their present value if the attribute is missing.
    fog.start.SetTarget(xml::Float(element, "FogStart"));
    fog.end = xml::Float(element, "FogEnd", fog.end);
    fog.density = xml::Float(element, "FogDensity", fog.density);
    fog.custom0.SetTarget(xml::Float(element, "FogMinHeight"));
    fog.custom1 = xml::Float(element, "FogMaxHeight", fog.custom1);
}

void LoadDynamicGi(Scene &scene, const XmlDoc &element, const math3d::Vector3 &position) {
    if (const std::string folder = xml::String(element.FindChild("DynamicGiMap"), "Path"); !folder.empty()) {
        const std::string path = folder + "/dynamicGiMap.bin";
        const game::FilePtr file = common::g_interfaces.resFileSystem->Open(path);
        // A map that is missing or does not load is not moved, and does not prevent the radiance
        // below from being set.
        if (!file)
            common::LogError("can't find dynamic gi map file:%s", path.c_str());
        else if (scene.GetDynamicGi().Load(game::GetBytes(*file)))
            scene.GetDynamicGi().MoveWithScene(position);
    }
    // If the environment has no radiance, this clears that of the previous one.
    const XmlDoc sides = element.FindChild("SceneRadiance");
    DynamicGiMap::Cube radiance;
    // The order of the names defines the index in the cube: PX is 0, NX is 1, and so on up to NZ
    // at 5.
    for (size_t i = 0; const char *side : {"PX", "NX", "PY", "NY", "PZ", "NZ"})
        radiance[i++] = xml::Vector3(sides, side);
    scene.GetDynamicGi().SetDefaultRadiance(radiance);
}

void ChangeLight(const Scene &scene, const XmlDoc &element) {
    const LightRecord record = ReadLight(element);
    const float range = xml::Float(element, "Range"); // the record only contains it for some lights
    ILight *light = FindLight(scene, record.info.name);
    // A light that the scene does not have is passed over here; RejectMissingLights marks it
    // afterwards.
    if (!light) return;
    light->SetIntensity(record.intensity);
    // A record without a color leaves the light's color alone, while the other properties are
    // overwritten.
    if (record.diffuse) light->SetDiffuse(*record.diffuse);
    light->SetCustomAttr(record.customAttr);
    light->SetDirection(record.info.direction);
    light->SetRange(range);
}

// Entries that may remain unread: some only matter in combination with others, or in scene files, and some are read
// elsewhere.
constexpr std::string_view kNotNeeded[] = {
    // Fog and background of older files.
    ".BackGroundColor", ".Type", ".FogMode", ".FogColor", ".FogStart", ".FogEnd", ".FogDensity", ".FogMinHeight",
    ".FogMaxHeight",
    // Height fog, the light of characters, and lights.
    ".fog_info_ex", ".CharacterLight0", ".CharacterLight1", ".CharacterLight2", ".CharacterLight3", ".Attenuation_0",
    ".Attenuation_1", ".Attenuation_2", ".InnerConeAngle", ".OuterConeAngle", ".Range", ".Time", ".ContentPath",
    "<Fog>", "<Mirrors>", "<PresetCameras>", "<Collision>", "<Global>"};
// These are added to the list above for blends only, because EnvBlend does not read them. The
// light map weights and the shadow color of SceneTime, for example, reach it through
// EnvBlendOptions. If LoadEnv learns to read an entry that blends ignore, add it here.
constexpr std::string_view kNotBlended[] = {"Sky.Path",
                                            "Sky.RotationY",
                                            "<UserProperty>",
                                            "<BackgroudColor>",
                                            "<BakeInfoTex>",
                                            "<PostProcess>",
                                            "<LightmapTintInfo>",
                                            "<CharacterLightFactor>",
                                            "<CharacterLight>",
                                            "<SceneIllum>",
                                            "<SceneTime>",
                                            "<DynamicGiMap>",
                                            "<SceneRadiance>",
                                            "<Cameras>",
                                            "<Background>",
                                            "AmbientLight.Color",
                                            ".SHR",
                                            ".SHG",
                                            ".SHB",
                                            ".MainlightLightmap"};

} // namespace

Four ReadWeather(const XmlDoc &environment) {
    const XmlDoc weather = environment.FindChild("WeatherIntensity");
    // The order is rain, ripple, snow, and EnvBlend pairs the components by index with those of
    // the scene. The fourth has no entry in the files and is 0.
    return {xml::Float(weather, "RainIntensity"), xml::Float(weather, "RippleIntensity"),
            xml::Float(weather, "SnowIntensity"), 0};
}

void LoadFog(const XmlDoc &element, SceneEnvironment &environment) {
    // What a missing attribute means depends on the fog passed in: several fields fall back to its
    // values. FadeFog passes a copy of the present environment, and LoadEnv may have reset the fog
    // before.
    FogDesc &fog = environment.fog;
    environment.fogCulling = xml::Bool(element, "Culling", environment.fogCulling);
    fog.mode = xml::Kind(element, "Mode", FogDesc::kNone, FogDesc::kHeight, fog.mode);
    fog.color.SetTarget(xml::Color32(element, "Color"));
    fog.start.SetTarget(xml::Float(element, "Start"));
    fog.end = xml::Float(element, "End", fog.end);
    fog.density = xml::Float(element, "Density", fog.density);
    fog.shaderDensity = xml::Float(element, "ShaderDensity", fog.shaderDensity);
    fog.distantColor = xml::Color32(element, "DistantColor", 0xFF888888);
    // This must follow the line that reads the end, which may just have changed: with an end of
    // 100 and no Distant attribute, the result is 200.
    fog.distant = xml::Float(element, "Distant", 2 * fog.end);
    fog.custom0.SetTarget(xml::Float(element, "Custom0"));
    fog.custom1 = xml::Float(element, "Custom1", fog.custom1);
    fog.custom2 = xml::Float(element, "Custom2", fog.custom2);
    fog.power = xml::Float(element, "power", 1);
    LoadTexture(element, "texture", fog.texture);
    // In other modes the attribute stays unread, which is why kNotNeeded lists it.
    if (fog.mode == FogDesc::kHeight) fog.heightInfo = xml::Floats<4>(element, "fog_info_ex");
}

void ReadReflection(const XmlDoc &pbr, SceneEnvironment &environment) {
    // Without a Reflect attribute the old texture stays, whereas the rotation falls back to
    // kNoRotation. Both LoadEnv and EnvBlend call this, and in a blend it takes effect at once.
    LoadTexture(pbr, "Reflect", environment.reflectionTexture);
    pbr.GetMatrix3({}, "ReflectRot", environment.reflectionRotation, Transform::kNoRotation);
}

void LogEnvironmentDiagnostics(const XmlDoc &element, const char *path, bool isForBlend) {
    // Call this after everything else has read the element, since it looks at what has remained
    // unread.
    std::vector<std::string_view> notNeeded(std::begin(kNotNeeded), std::end(kNotNeeded));
    if (isForBlend) notNeeded.insert(notNeeded.end(), std::begin(kNotBlended), std::end(kNotBlended));
    notNeeded.insert(notNeeded.end(), std::begin(render::kMaterialNotNeeded), std::end(render::kMaterialNotNeeded));
    // A blend takes just the tint from the sky, so the rest of a whole material would count as
    // unread.
    if (isForBlend && HasWholeMaterial(element.FindChild("Sky"))) element->Skip("Sky");
    xml::LogDiagnostics("Environment", path, element, notNeeded);
}

void RejectMissingLights(const Scene &scene, const XmlDoc &element) {
    xml::ForEachChild(element, "Lights", [&](const XmlDoc &light) {
        // Static lights that the world settings leave out are expected to be missing, so they are
        // not rejected. The bit test binds more tightly than the logical operator, so it applies
        // to the usage alone.
        const bool isLeftOut = g_worldSettings.ignoreStaticLight && xml::Int(light, "Usage") & LightUse::kStatic;
        if (!isLeftOut && !FindLight(scene, xml::String(light, "Name"))) light->Reject({}, "Name");
    });
}

// The same constant names the element in the file and the parameter in the material. The result is
// empty if a part of the path is missing.
XmlDoc FindSkyTint(const XmlDoc &sky) { return sky.FindChild(std::string("Material/Material/ParamTable/") + kSkyTint); }

render::IParamTable *GetSkyParams(const Scene &scene) {
    const render::IMaterial *material = scene.GetSkyMaterial(0);
    // The table belongs to the sky's present material. Look it up again for each use instead of
    // storing it, as the sky may change in between.
    return material ? material->GetParamTable() : nullptr;
}

ILight *FindLight(const Scene &scene, const std::string &name) {
    const IObjectMgr *lights = scene.GetObjectMgr(TypeId::kLight);
    // The cast relies on the manager for kLight holding nothing but lights. The result is null if
    // there is no such manager or no light with that name.
    return lights ? static_cast<ILight *>(lights->FindObject(name.c_str())) : nullptr;
}

void Scene::LoadEnv(const XmlDoc &element, const char *path, bool withLights, const math3d::Vector3 &position) {
    GraphOperation operation;
    // This has to come first: a blend that is still running would write its own values over the
    // loaded ones in its next step.
    look_.EndBlend();
    SceneEnvironment &environment = look_.environment;
    if (const XmlDoc sky = element.FindChild("Sky")) LoadSky(*this, sky);
    xml::ForEachChild(element, "UserProperty", [&](const XmlDoc &child) {
        const std::string key = xml::String(child, "key");
        if (const auto value = ReadUserProperty(child); value && !key.empty()) SetUserProperty(key.c_str(), *value);
    });
    ReadColors(element, path, environment);
    environment.postProcessConfig = xml::String(element.FindChild("PostProcess"), "config");
    // The name is stored even if it is empty, but then nothing is loaded.
    if (!environment.postProcessConfig.empty()) LoadPostProcess(environment.postProcessConfig.c_str());
    environment.weather = ReadWeather(element);
    ReadBakedLight(element, environment);

    // The fog depends on this element: without AmbientLight, the fog of the previous environment
    // stays, even if the file has a Fog element.
    if (const XmlDoc ambient = element.FindChild("AmbientLight")) {
        SetAmbientColor(xml::Color32(ambient, "Color"));
        // Remember the mode before the reset below, because SelectFogShaders needs the one that
        // was really in use.
        const int32_t fogModeBefore = environment.fog.mode;
        // A scene file contains the complete fog. Other environment files may change only a part of it.
        if (!withLights) environment.fogCulling = false, environment.fog = SceneEnvironment().fog;
        if (const XmlDoc fog = element.FindChild("Fog"))
            LoadFog(fog, environment);
        else
            ReadOldFog(element, environment.fog);
        // The heights have been read as the file states them, so the scene's own height is added
        // once, after either reader and before the shaders are selected.
        environment.fog.Raise(position.y);
        look_.SelectFogShaders(fogModeBefore);
    }
    if (const XmlDoc cameras = element.FindChild("Cameras")) {
        defaultNear_ = xml::Float(cameras, "DefaultMinZ", 1);
        defaultFar_ = xml::Float(cameras, "DefaultMaxZ", 10000);
        // The values are kept in the scene as well, so they are not lost if there is no active
        // camera.
        if (ICamera *camera = GetActiveCamera()) camera->SetNearFar(defaultNear_, defaultFar_);
    }
    if (const XmlDoc background = element.FindChild("Background")) {
        const std::string picture = xml::String(background, "TextureFile");
        SetBackground(picture.c_str(), picture.c_str(), 0);
    }
    // This is called even if the file has no such elements, because it also resets the radiance.
    LoadDynamicGi(*this, element, position);
    if (withLights) {
        xml::ForEachChild(element, "Lights", [&](const XmlDoc &child) { ChangeLight(*this, child); });
        RejectMissingLights(*this, element);
    }
    LogEnvironmentDiagnostics(element, path, false);
}

} // namespace kivo::world
