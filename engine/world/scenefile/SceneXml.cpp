// Reads all sections of a scene file except the entities.

#include "engine/world/scenefile/SceneXml.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Path.h"
#include "engine/game/ResourceFiles.h"
#include "engine/utils/xml/Diagnostics.h"
#include "engine/utils/xml/XmlFields.h"

#include <cmath>

namespace kivo::world {

using math3d::Vector3;
using utils::XmlDoc;

namespace {

template <class T>
struct LightField {
    const char *name;
    T LightRecord::*member;
    T fallback = {};
};

constexpr LightField<float> kLightNumbers[] = {
    {"Intensity", &LightRecord::intensity, 1},
    {"LispsmRate", &LightRecord::lispsmRate, 1},
    {"ShadowDepthBias", &LightRecord::shadowDepthBias},
    {"ShadowAlpha", &LightRecord::shadowAlpha, 1},
    {"ShadowWidth", &LightRecord::shadowWidth, 1},
    {"ShadowCasterCenter", &LightRecord::shadowCasterCenter},
    {"ShadowCasterRadius", &LightRecord::shadowCasterRadius},
};

constexpr LightField<bool> kLightSwitches[] = {
    {"BakeBindRealtime", &LightRecord::bakeBindRealtime, true},
    {"DeferedLitEnable", &LightRecord::deferredLit, true},
    {"DeferedShadowEnable", &LightRecord::deferredShadow},
    {"LispsmEnable", &LightRecord::lispsm},
    {"ShadowDuplex", &LightRecord::shadowDuplex},
    {"IsShadowBlur", &LightRecord::shadowBlur},
    {"ShadowBlendAll", &LightRecord::shadowBlendAll},
};

LightInfo ReadLightInfo(const XmlDoc &element) {
    LightInfo info = {.name = xml::String(element, "Name"),
                      .type = LightType(xml::Kind(element, "Type", int(LightType::Point), int(LightType::Directional),
                                                  int(LightType::Directional))),
                      .usage = xml::Int(element, "Usage", LightUse::kRealtime),
                      .position = xml::Vector3(element, "Position"),
                      .direction = xml::Vector3(element, "Direction", {0, -1, 0})};
    info.enabled = xml::Bool(element, "Enable", true) && (info.usage & LightUse::kRealtime);
    if (info.type == LightType::Directional) return info;

    constexpr float kUsualFalloff = 0.045f;
    info.range = xml::Float(element, "Range");
    for (int i = 0; i < 3; ++i) info.attenuation[i] = xml::Float(element, "Attenuation_" + std::to_string(i));
    if (std::ranges::count(info.attenuation, 0.f) == 3) info.attenuation[1] = kUsualFalloff;
    if (info.type != LightType::Spot) return info;

    info.innerAngle = xml::Float(element, "InnerConeAngle");
    info.outerAngle = xml::Float(element, "OuterConeAngle");
    return info;
}

Transform ReadPlacement(const XmlDoc &element, std::string_view name) {
    return Transform::FromMatrix(xml::Matrix(element, name));
}

// --- Sound

SoundSlots ReadSounds(const XmlDoc &element) {
    const auto read = [&](const char *path, const char *cue) {
        SoundRecord sound = {xml::String(element, path)};
        return sound.name.empty() ? SoundRecord{xml::String(element, cue), true} : sound;
    };
    return {read("Path", "CueName"), read("EffectPath", "EffectCueName")};
}

SpeakerRecord ReadSpeaker(const XmlDoc &element) {
    return {ReadSounds(element), xml::UInt(element, "SoundType"),
            AreaType(xml::Kind(element, "AreaShape", -1, int(AreaType::Box), -1)),
            ReadPlacement(element, "WorldMatrix")};
}

ReverbRecord ReadReverb(const XmlDoc &element) {
    return {xml::String(element, "Name"), xml::Float(element, "InnerRadius"), xml::Float(element, "OuterRadius"),
            ReadPlacement(element, "WorldMatrix")};
}

constexpr std::string_view kChunkPart = "chunk_"; // in a music file, followed by the chunk's indices

XmlDoc LoadMusicFile(const std::string &path) {
    if (common::g_interfaces.resFileSystem->Exists(path)) return game::LoadXmlDocument(path);
    common::LogPrint(common::LogLevel::FrameTrace, "unable to open file %s -.-#", path.c_str());
    return {};
}

void LogMusicDiagnostics(const XmlDoc &element, const std::string &path) {
    std::vector<std::string> others;
    xml::ForEachChild(element, {}, [&](const XmlDoc &child) {
        if (const std::string name = xml::Name(child); name.starts_with(kChunkPart)) others.push_back('<' + name + '>');
    });
    std::vector<std::string_view> notNeeded(others.begin(), others.end());
    notNeeded.insert(notNeeded.end(), {".CueName", ".EffectCueName"});
    xml::LogDiagnostics("Music file", path.c_str(), element, notNeeded);
}

// --- Triggers, tracks and decals

TriggerEventRecord ReadEvent(const XmlDoc &element) {
    TriggerEventRecord event = {.kind = TriggerEventKind(xml::Kind(element, "type", int(TriggerEventKind::Sfx),
                                                                   int(TriggerEventKind::Sky), -1)),
                                .target = xml::String(element, "target"),
                                .function = uint32_t(xml::Int(element, "function")),
                                .start = xml::Vector3(element, "start"),
                                .end = xml::Vector3(element, "end")};
    for (size_t i = 0; i < event.values.size(); ++i)
        event.values[i] = xml::UInt(element, "value" + std::to_string(i), event.kNoValue);
    return event;
}

TriggerRecord ReadTrigger(const XmlDoc &element) {
    TriggerRecord trigger = {xml::String(element, "name"), {}, xml::ReadEach(element, {}, ReadEvent)};
    math3d::Matrix3 rotation;
    element.GetMatrix3({}, "rot", rotation, Transform::kNoRotation);
    trigger.transform.Set(xml::Vector3(element, "pos"), rotation, xml::Vector3(element, "scale", {1, 1, 1}));
    return trigger;
}

std::vector<TrackRecord> ReadTracks(const XmlDoc &section) {
    if (!section.FindChild("Files")) return {};
    const std::vector<std::string> paths = ReadPaths(section, "Files");
    return xml::ReadEach(section, "Tracks", [&](const XmlDoc &track) {
        const uint32_t file = ReadIndex(track, "FilePathIndex", paths.size(), 0);
        return TrackRecord{file < paths.size() ? paths[file] : "", xml::String(track, "Name"),
                           ReadPlacement(track, "BaseMatrix")};
    });
}

std::vector<DecalRecord> ReadDecals(const XmlDoc &scene) {
    constexpr int32_t kUsualLevel = -3;
    const XmlDoc section = scene.FindChild(scene.FindChild("DecalObjects") ? "DecalObjects" : "DecalObjs");
    const std::vector<std::string> textures = ReadPaths(section, "Textures");
    std::vector<DecalRecord> decals;
    xml::ForEachChild(section, "Objs", [&](const XmlDoc &decal) {
        const auto flags = uint32_t(xml::Int(decal, "Flag"));
        const uint32_t texture = ReadIndex(decal, "TextureID", flags ? textures.size() : kNoIndex);
        DecalRecord record = {texture < textures.size() ? textures[texture] : "",
                              xml::String(decal, "Name"),
                              xml::String(decal, "Effect"),
                              flags,
                              ReadPlacement(decal, "Transform"),
                              xml::Vector2(decal, "UV1"),
                              xml::Vector2(decal, "UV2", {1, 1}),
                              xml::Int(decal, "RenderLevel", kUsualLevel),
                              xml::Bool(decal, "Quad", true)};
        if (!record.texture.empty() && record.flags != 0) decals.push_back(std::move(record));
    });
    return decals;
}

// --- Settings

MirrorRecord ReadMirror(const XmlDoc &element) {
    return {xml::String(element, "Name"),
            xml::String(element, "BackGround"),
            xml::Bool(element, "asReflection"),
            xml::Int(element, "Quality", -1),
            xml::Floats<4>(element, "BackGroundProp", {1, 0, 0, 1}),
            xml::Floats<4>(element, "BackGroundMove"),
            ReadPlacement(element, "Transform"),
            ReadUuid(element)};
}

std::pair<std::string, LodDistances> ReadLodLevel(const XmlDoc &element) {
    std::string name;
    element->GetValueString({}, name, {});
    return {name, {xml::Float(element, "InvisibleDistance", INFINITY), xml::Float(element, "LODDistance")}};
}

} // namespace

std::optional<AABB> ReadBounding(const XmlDoc &bounding) {
    constexpr float kEndless = 0x1p126f;
    const Vector3 center = xml::Vector3(bounding, "Center"), half = xml::Vector3(bounding, "HalfSize");
    if (half.IsEqual({}, math3d::kTolerance) || !(half.x <= kEndless && half.z <= kEndless)) return {};
    return AABB{center + half, center - half, half};
}

LightRecord ReadLight(const XmlDoc &element) {
    LightRecord light = {.info = ReadLightInfo(element),
                         .track = xml::String(element, "Track"),
                         .customAttr = xml::Floats<4>(element, "CustomAttr", {1, 1, 1, 1}),
                         .customAttr2 = xml::Floats<4>(element, "CustomAttr2", {1, 1, 1, 1}),
                         .priority = xml::Int(element, "Priority"),
                         .channel = int32_t(xml::UInt(element, "LightChannel", ~0u)),
                         .shadowQuality = int32_t(xml::UInt(element, "ShadowQuality", 1))};
    for (const auto &[name, member, fallback] : kLightNumbers) light.*member = xml::Float(element, name, fallback);
    for (const auto &[name, member, fallback] : kLightSwitches) light.*member = xml::Bool(element, name, fallback);
    xml::ForEachChild(element, "Diffuse", [&](const XmlDoc &key) {
        if (const math3d::Color color = xml::Color(key, "Color"); !light.diffuse) light.diffuse = color;
    });
    if (const XmlDoc bake = element.FindChild("BakeAttr"))
        light.bake = {xml::Color(bake, "BakeColor"), xml::Float(bake, "BakeIntensity"), xml::Float(bake, "BakeRange"),
                      xml::Float(bake, "BakeCutoffPower"), xml::Bool(bake, "BakeCastShadow")};
    return light;
}

std::vector<LightRecord> ReadLights(const XmlDoc &element) { return xml::ReadEach(element, "Lights", ReadLight); }

std::vector<TriggerRecord> ReadTriggers(const XmlDoc &root) { return xml::ReadEach(root, "Triggers", ReadTrigger); }

void RecordForeignTargets(std::vector<TriggerRecord> &triggers, const std::set<std::string> &own,
                          const std::string &path) {
    for (TriggerRecord &trigger : triggers)
        for (TriggerEventRecord &event : trigger.events)
            if (!event.target.empty() && !own.contains(event.target)) event.file = path;
}

std::optional<TerrainRecord> ReadTerrain(const XmlDoc &scene) {
    const XmlDoc element = scene.FindChild("Terrain");
    TerrainRecord terrain = {xml::String(element, "File"), xml::Int(element, "DetourColor", -1)};
    terrain.lodDistances =
        xml::ReadEach(element, "LODs", [](const XmlDoc &lod) { return xml::Float(lod, "Distance"); });
    return terrain.file.empty() ? std::nullopt : std::optional(std::move(terrain));
}

AudioRecord ReadAudio(const XmlDoc &scene, const std::string &contentPath, std::optional<ChunkPlace> chunk) {
    XmlDoc element = scene.FindChild("Audio");
    const bool isFromMusicFile = !element;
    const std::string musicPath = isFromMusicFile ? JoinPath(contentPath, "music.scn") : "";
    if (isFromMusicFile) {
        const XmlDoc music = LoadMusicFile(musicPath);
        element = music.FindChild("Audio");
        if (!element) LogMusicDiagnostics(music, musicPath);
    }

    AudioRecord audio = {.defaultSounds = ReadSounds(element.FindChild("DefaultMusic"))};
    xml::ForEachChild(element, "FMODProjects", [&](const XmlDoc &project) {
        if (std::string path = xml::String(project, "FilePath"); !path.empty()) audio.projects.push_back(path);
    });
    if (isFromMusicFile && chunk)
        element =
            element.FindChild(std::string(kChunkPart) + std::to_string(chunk->x) + '_' + std::to_string(chunk->z));
    audio.speakers = xml::ReadEach(element, "Speakers", ReadSpeaker);
    audio.reverbs = xml::ReadEach(element, "AreaReverbs", ReadReverb);
    if (isFromMusicFile) LogMusicDiagnostics(element, musicPath);
    return audio;
}

bool ReadContent(const XmlDoc &root, const std::string &path, const std::string &contentPath, SceneRecords &out) {
    const XmlDoc scene = root.FindChild("Scene");
    out.lights = ReadLights(scene);
    out.tracks = ReadTracks(scene.FindChild("Tracks"));
    out.triggers = ReadTriggers(root);
    out.decals = ReadDecals(scene);
    out.hasCollision = bool(scene.FindChild("Collision"));
    out.pointCloud = xml::String(scene.FindChild("PointCloud"), "Path");
    if (!out.pointCloud.empty() && out.pointCloud.find_first_of("/\\") == std::string::npos)
        out.pointCloud = JoinPath(contentPath, "lightmap/" + out.pointCloud);
    return ReadEntities(scene, path, contentPath, out);
}

void ReadSettings(const XmlDoc &scene, SceneSettings &out) {
    const XmlDoc &global = out.environment = scene.FindChild("Global");
    out.lights = ReadLights(global);
    out.mirrors = xml::ReadEach(global, "Mirrors", ReadMirror);
    out.lodLevels = xml::ReadEach(scene, "LODConfig", ReadLodLevel);
    out.hasDetour = bool(scene.FindChild("Detour"));
    out.hasTerrainDetour = bool(scene.FindChild("TerrainDetour"));
    for (const XmlDoc *holder : {&global, &scene}) {
        out.hasCollision |= bool(holder->FindChild("Collision"));
        xml::ForEachChild(*holder, "PresetCameras", [&](const XmlDoc &camera) {
            const math3d::Matrix transform = xml::Matrix(camera, "Transform");
            if (std::string name = xml::String(camera, "Name"); !name.empty())
                out.cameras.emplace_back(name, transform);
        });
    }
}

std::optional<std::string> ReadContentPath(const XmlDoc &scene, std::string_view filePath) {
    if (std::string named = xml::String(scene.FindChild("Global"), "ContentPath"); !named.empty()) return named;
    if (framework::ExtensionOf(filePath).empty()) return {};
    return framework::WithExtension(filePath, "_content");
}

void LogDiagnostics(const XmlDoc &element, const std::string &path) {
    // Entries that only some lights, sounds, and models have, and those that are read elsewhere: by the scene, or in
    // another pass over the file.
    constexpr std::string_view kNotNeeded[] = {
        ".Range",         ".Attenuation_0", ".Attenuation_1",  ".Attenuation_2",   ".InnerConeAngle", ".OuterConeAngle",
        ".Time",          ".CueName",       ".EffectCueName",  ".DetourModelType", ".DetourAreaType", ".ChunkRecord",
        ".ChunkSize",     ".LODChunkSize",  "<LODChunk>",      "<Audio>",          "<Bounding>",      "<Collision>",
        "<DecalObjects>", "<DecalObjs>",    "<Detour>",        "<Entities>",       "<Global>",        "<LODConfig>",
        "<Lights>",       "<PointCloud>",   "<PresetCameras>", "<Terrain>",        "<TerrainDetour>", "<Tracks>",
        "<Triggers>"};
    for (const char *scene : {"", "Scene/"})
        for (const char *part : {"Global", "Collision", "Detour", "TerrainDetour"})
            element->Skip(std::string(scene) + part);
    xml::LogDiagnostics("Scene file", path.c_str(), element, kNotNeeded);
}

std::string JoinPath(std::string_view folder, std::string_view name) {
    while (folder.ends_with('/') || folder.ends_with('\\')) folder.remove_suffix(1);
    return std::string(folder) + '/' + std::string(name);
}

} // namespace kivo::world
