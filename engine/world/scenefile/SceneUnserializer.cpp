#include "engine/world/scenefile/SceneUnserializer.h"

#include "engine/common/log/LogOnce.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "engine/game/ResourceFiles.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/SharedObject.h"
#include "engine/render/IRenderer.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/scene/PointCloudData.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackDataMgr.h"

#include <set>

namespace kivo::world {

using common::g_interfaces;
using common::LogError;
using utils::XmlDoc;

namespace {

template <class... Arguments>
bool Fail(const char *format, Arguments... arguments) {
    LogError(format, arguments...);
    return false;
}

} // namespace

SceneUnserializer::SceneUnserializer() = default;
SceneUnserializer::~SceneUnserializer() = default;

bool SceneUnserializer::Load(const std::string &path, const Options &options) {
    const game::FilePtr file = g_interfaces.resFileSystem->Open(path);
    if (!file) LogError("Unable to open file %s", path.c_str());
    const XmlDoc root = game::ParseXmlDocument(file.get(), path);
    if (!root) return Fail("%s", "Unable to read scene file");

    const common::TraceLogScope trace("loading scene %s", path.c_str());
    const double start = sys::GetTimeMs();
    if (!Read(root, path, options)) return false;
    if (!hasContent_) return true;
    LoadResources(options);
    common::LogPrint(common::LogLevel::Info, "%.2f ms used for loading %d entities", sys::GetTimeMs() - start,
                     int(records_.models.size() + records_.effects.size()));
    return true;
}

bool SceneUnserializer::Read(const XmlDoc &root, const std::string &path, const Options &options) {
    path_ = path;
    const XmlDoc scene = root.FindChild("Scene");
    if (!scene) {
        LogDiagnostics(root, path);
        return Fail("%s", "Failed to load scene file! It contains no scene data!");
    }
    const std::optional<std::string> contentPath = ReadContentPath(scene, path);
    if (!contentPath) return Fail("%s", "Can not create content path! scene filename invalid");
    if (const XmlDoc bounding = scene.FindChild("Bounding"); bounding && !(records_.bounds = ReadBounding(bounding))) {
        LogDiagnostics(bounding, path);
        return true;
    }

    const bool isSound = ReadContent(root, path, *contentPath, records_);
    records_.hasCollision &= options.collectCollision;
    records_.audio = ReadAudio(scene, *contentPath, options.chunk);
    if (options.withSettings) {
        settings_ = {.contentPath = *contentPath, .terrain = ReadTerrain(scene), .audio = records_.audio};
        ReadSettings(scene, settings_);
    }
    RecordForeignTargets();
    LogDiagnostics(root, path);
    if (!isSound) return Fail("Invalid component group in %s", path.c_str());
    resources_.resize(records_.files.size());
    lightMaps_.resize(records_.lightMaps.size());
    return hasContent_ = true;
}

void SceneUnserializer::RecordForeignTargets() {
    std::set<std::string> names;
    const auto addObjects = [&](const auto &objects) {
        for (const auto &object : objects) names.insert(object.name);
    };
    const auto addLights = [&](const std::vector<LightRecord> &lights) {
        for (const LightRecord &light : lights) names.insert(light.info.name);
    };
    addObjects(records_.models), addObjects(records_.effects), addObjects(records_.groups);
    for (const ComponentGroupRecord &group : records_.components) addObjects(group.entities);
    addLights(records_.lights), addLights(settings_.lights);
    world::RecordForeignTargets(records_.triggers, names, path_);
}

// --- Resources

void SceneUnserializer::LoadResources(const Options &options) {
    std::vector<const EntityRecord *> entities;
    for (const auto *list : {&records_.models, &records_.effects})
        for (const EntityRecord &entity : *list)
            if (!(entity.flags & EntityFlag::kOmitted)) entities.push_back(&entity);
    for (const ComponentGroupRecord &group : records_.components)
        for (const EntityRecord &entity : group.entities)
            if (!(entity.flags & EntityFlag::kOmittedInGroup)) entities.push_back(&entity);

    for (size_t done = 0; const EntityRecord *entity : entities) {
        if (options.cancelled && *options.cancelled) return;
        LoadResourcesOf(*entity);
        const auto share = int32_t(++done * (kNotBegun - kNearlyDone) / entities.size());
        if (options.progress) options.progress->store(kNotBegun - share, std::memory_order_relaxed);
    }
    PlanVegetation();
    for (const TrackRecord &track : records_.tracks) LoadTrackData(track.path);
    for (const LightRecord &light : records_.lights) LoadTrackData(light.track);
    for (const DecalRecord &decal : records_.decals)
        decalTextures_.push_back(g_interfaces.renderer->CreateTexture(decal.texture.c_str()));
    LoadSky();
    if (records_.pointCloud.empty()) return;
    pointCloud_ = std::make_unique<PointCloudData>();
    pointCloud_->Load(records_.pointCloud.c_str());
}

void SceneUnserializer::LoadResourcesOf(const EntityRecord &entity) {
    if (entity.flags & EntityFlag::kModel) {
        LoadFile(entity.file, ResType::Mesh);
        if (entity.lod) LoadFile(entity.lod->coarseFile, ResType::Mesh);
        if (entity.lightMaps)
            for (const LightMapRecord &lightMap : *entity.lightMaps) LoadLightMap(lightMap.texture);
    } else if (entity.flags & EntityFlag::kEffect) {
        LoadFile(entity.file, ResType::Sfx);
    }
}

void SceneUnserializer::PlanVegetation() {
    VegetationPlan plan;
    for (const auto &[file, capacity, lightMap] : records_.vegetation) {
        LoadFile(file, ResType::Mesh);
        LoadLightMap(lightMap);
        // The replacement for a missing model must not be planted everywhere.
        IMeshData *mesh = AsMeshData(GetResource(file));
        const bool isThere = mesh && mesh->GetName().View() == game::NormalizeResourcePath(records_.files[file]);
        if (mesh) plan.Reserve(*mesh, GetLightmapTexture(lightMap), isThere ? capacity : 0);
    }
    const LightMapRecord unlit;
    for (const EntityRecord &entity : records_.models) {
        IMeshData *mesh = entity.IsPlant() ? AsMeshData(GetResource(entity.file)) : nullptr;
        if (!mesh || (entity.flags & EntityFlag::kOmitted)) continue;
        const LightMapRecord &lit = entity.lightMaps && !entity.lightMaps->empty() ? entity.lightMaps->front() : unlit;
        if (!plan.AddInstance(*mesh, GetLightmapTexture(lit.texture), entity.transform, lit.region, entity.flags))
            common::WarnOnce("Scene file " + path_ + ": <Vegetation> does not allow " + records_.files[entity.file]);
    }
    plants_ = plan.Build();
}

void SceneUnserializer::LoadFile(uint32_t file, ResType type) {
    if (file >= resources_.size() || resources_[file]) return;
    resources_[file].emplace(g_interfaces.asyncLoader->LoadImmediate(records_.files[file].c_str(), type));
}

void SceneUnserializer::LoadSky() {
    const XmlDoc sky = settings_.environment ? settings_.environment.FindChild("Sky") : XmlDoc();
    const std::string path = sky ? xml::String(sky, "Path") : "";
    if (!path.empty() && g_interfaces.resFileSystem->Exists(path))
        sky_ = common::Held<SharedObject>(g_interfaces.asyncLoader->LoadImmediate(path.c_str(), ResType::Unknown));
}

void SceneUnserializer::LoadLightMap(uint32_t index) {
    if (index >= lightMaps_.size() || lightMaps_[index] || records_.lightMaps[index].empty()) return;
    lightMaps_[index] = g_interfaces.renderer->CreateTexture(records_.lightMaps[index].c_str(), {.mipLevels = 1});
}

void SceneUnserializer::LoadTrackData(const std::string &path) {
    if (path.empty() || !g_interfaces.resFileSystem->Exists(path)) return;
    const std::optional<TrackFileHeader> header = TrackFileHeader::Load(path.c_str());
    if (header && header->type == TrackType::Sampled) trackData_.push_back(TrackDataMgr::Instance().Load(path.c_str()));
}

SharedObject *SceneUnserializer::GetResource(uint32_t file) const {
    SharedObject *resource = file < resources_.size() && resources_[file] ? resources_[file]->get() : nullptr;
    return resource && resource->GetLoadState() == LoadState::Loaded ? resource : nullptr;
}

render::ITexture *SceneUnserializer::GetLightmapTexture(uint32_t index) const {
    return index < lightMaps_.size() ? lightMaps_[index].get() : nullptr;
}

bool SceneUnserializer::GetRnmTextures(uint32_t index, std::array<render::ITexture *, 3> &out) {
    if (index >= lightMaps_.size() || records_.lightMaps[index].empty()) return false;
    rnmTextures_.resize(out.size() * lightMaps_.size());
    const std::string &path = records_.lightMaps[index];
    for (size_t i = 0; i < out.size(); ++i) {
        render::TexturePtr &texture = rnmTextures_[out.size() * index + i];
        const std::string name = framework::WithExtension(path, "_rnm" + std::to_string(i) + ".dds");
        if (!texture) texture = g_interfaces.renderer->CreateTexture(name.c_str());
        out[i] = texture.get();
    }
    return true;
}

std::unique_ptr<PointCloudData> SceneUnserializer::TakePointCloud() { return std::move(pointCloud_); }

} // namespace kivo::world
