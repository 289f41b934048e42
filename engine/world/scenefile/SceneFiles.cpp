/*
 * Puts scene files into a scene, either at once through a SceneBuilder or streamed through a
 * SceneLoader that is created on demand, and applies the settings they bring. Load builds the
 * objects, makes room for a terrain, sets the origin, creates the terrain, applies the settings,
 * and only then attaches the node, because the steps in between test whether the scene already has
 * files. The ids from TakeId tie a node and a terrain to their file, which is how Unload finds
 * them again. The streaming functions forward to the loader and have a fallback for when there is
 * none.
 */
#include "engine/world/scenefile/SceneFiles.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/loading/RecordData.h"
#include "engine/render/effect/PendingShaders.h"
#include "engine/terrain/ITerrain.h"
#include "engine/terrain/ITerrainSystem.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/RecordObjects.h"
#include "engine/world/scenefile/SceneBuilder.h"
#include "engine/world/scenefile/SceneLoader.h"
#include "engine/world/scenefile/ScnFileData.h"
#include "engine/world/sound/AudioService.h"
#include "engine/world/space/GraphOperation.h"

#include <cmath>

namespace kivo::world {

using common::LogError;
using math3d::Matrix;
using math3d::Vector3;

namespace {

// Nodes below the default node, for the lights and mirrors of the whole scene. They have a child for each file with
// settings.
constexpr const char *kLightsName = "SettingsLights", *kMirrorsName = "SettingsMirrors",
                     *kLandMirrorsName = "LandMirrors";
constexpr float kMaxCoordinate = 1e8f; // covers all terrain and all models

} // namespace

SceneFiles::SceneFiles(Scene &scene) : scene_(scene) {}

// Defined here because the header only declares SceneLoader, and unique_ptr needs the complete
// type to delete it.
SceneFiles::~SceneFiles() = default;

// Terrain and navigation also need viewers, even if their scene is not streamed. What a script sets for viewer 0
// applies to everything that is added later.
void SceneFiles::NeedLoader() {
    if (!loader_) loader_ = std::make_unique<SceneLoader>(scene_, *this);
}

// The viewers and their ranges go with the loader. NeedLoader can create a new one later, which
// starts without them.
void SceneFiles::StopStreaming() { loader_.reset(); }

void SceneFiles::MoveWithScene(const Vector3 &offset) {
    // landPlace_ is deliberately not moved: origin_ - landPlace_ is then the distance that the
    // scene has been moved, which BeginLayer relies on.
    origin_ += offset, groundOrigin_ += offset;
    for (auto &[name, matrix] : presetCameras_) matrix.SetRow(3, matrix.GetRow(3) + offset);
    if (terrain_) terrain_->SetOrigin(groundOrigin_);
    if (loader_) loader_->MoveWithScene(offset);
}

bool SceneFiles::IsValidForGrid(const Matrix &placement, const char *path) {
    const Vector3 position = placement.GetRow(3);
    // NaN or infinity in one component makes the sum non-finite, and so does a finite value whose
    // square overflows. In single precision, 1e20 is already too much, as 1e40 is above the
    // maximum of about 3.4e38.
    if (!std::isfinite(position.Dot(position))) return LogError("The terrain is too far away: %s", path), false;
    // A matrix that has only the translation of `placement` serves as the reference, so whatever
    // else `placement` contains shows up as a difference.
    Matrix moved;
    moved.MakeTranslation(position.x, position.y, position.z);
    return placement.NearlyEquals(moved) || (LogError("A terrain cannot be rotated or scaled: %s", path), false);
}

void SceneFiles::BeginLayer(const std::optional<Vector3> &land) {
    // This must run before the new layer counts as a file, or the first layer would not be
    // recognized.
    const bool isFirst = !HasFiles() && !terrain_;
    if (!isFirst && !land) return;
    const Vector3 position = land.value_or(Vector3());
    // Takes out the place of the previous land and puts in the new one, but keeps what
    // MoveWithScene has added. Example: the first land is at x = 10, so the origin is 10. Moving
    // the scene by 100 makes it 110. New land at x = 30 then gives 110 - 10 + 30 = 130. The first
    // layer starts from zero instead, so earlier moves do not count.
    const Vector3 origin = (isFirst ? Vector3() : origin_ - landPlace_) + position;
    landPlace_ = position;
    if (origin.IsEqual(origin_, math3d::kTolerance)) return;
    origin_ = origin;
    if (navigation_) navigation_->Clear();
    if (loader_) loader_->OnOriginChanged();
    // Rebuild the navigation for everything that has not moved.
    if (loader_ && !isFirst) loader_->RebuildNavigation(CubeAround(origin_, kMaxCoordinate));
}

const ChunkGrid *SceneFiles::GetGrid() const { return loader_ && loader_->HasLand() ? &loader_->GetGrid() : nullptr; }

IStreamedTerrain *SceneFiles::GetLandTerrain() const {
    const std::optional<int32_t> land = loader_ ? loader_->GetLand() : std::nullopt;
    // A terrain that no file has brought (groundLayer_ is -1) is taken to belong to any land. With
    // a terrain of layer 3 and land of layer 5, the result is null.
    return !land || groundLayer_ < 0 || groundLayer_ == *land ? terrain_ : nullptr;
}

bool SceneFiles::HasNodes() const {
    constexpr int kOwnNodes = 2; // "DefaultScene" and "Preload"
    return scene_.GetRootNode()->GetChildCount() > kOwnNodes;
}

// Streamed files are layers even if the viewers are too far away to load anything.
bool SceneFiles::HasLayers() const { return HasNodes() || (loader_ && loader_->HasLayers()); }

bool SceneFiles::HasFiles() const { return HasNodes() || (loader_ && loader_->HasFiles()); }

// --- Layers

ISpaceNode *SceneFiles::Load(SharedObject *data, int32_t *id, const Matrix *placement) {
    if (!data) return LogError("Scene::Load failed: invalid scene data!"), nullptr;
    if (!data->IsSettled()) return LogError("Scene::Load failed: scene data loading is not finished!"), nullptr;
    SceneUnserializer *file = ScnFileData::Of(data) ? ScnFileData::Of(data)->Take() : nullptr;
    if (!file) return LogError("Unable add loaded data to scene! [%s]", data->GetName().c_str()), nullptr;

    GraphOperation operation;
    const SceneSettings &settings = file->GetSettings();
    const Matrix transform = placement ? *placement : math3d::kIdentity;
    // HasLayers ignores files that only have settings, so this file still counts as the first
    // beside them. ApplySettings uses HasFiles instead, and therefore keeps what those files have
    // set.
    const bool isFirst = !HasLayers();
    bool bringsLand = isFirst && settings.terrain;
    // Tested before anything is built, so a refused placement leaves the scene as it was.
    if (bringsLand && !IsValidForGrid(transform, file->GetPath().c_str())) return nullptr;
    SceneBuilder builder(*file, transform);
    // The default deadline is infinite, so one call builds everything and Unfinished needs no
    // handling here.
    if (builder.Build() == SceneBuilder::Result::Failed) return nullptr;
    common::Held<SceneNode> node = builder.TakeNode();

    // The id is needed before the terrain is created, because MakeTerrain stores it as the owner.
    node->fileId = TakeId();
    if (isFirst) {
        // The old terrain has to go before BeginLayer, which looks at terrain_. If the new terrain
        // is unusable, the file is treated as one without land, but its other settings still
        // apply.
        bringsLand = bringsLand && MakeRoomFor(*settings.terrain);
        // Must precede MakeTerrain, because SetStreamedTerrain copies origin_ to the terrain at
        // the time it is called.
        BeginLayer(bringsLand ? std::optional(transform.GetRow(3)) : std::nullopt);
        SetContentPath(settings.contentPath.c_str());
        if (bringsLand) MakeTerrain(*settings.terrain, node->fileId);
        ApplySettings(settings, file->GetPath().c_str(), transform, false);
    }
    // Attached only now, because HasNodes counts the children of the root. Any earlier, BeginLayer
    // and ApplySettings would take this file for one that was already there.
    if (!scene_.GetRootNode()->AddChild(node.get(), false))
        return LogError("Unable add loaded data to scene! [%s]", file->GetPath().c_str()), nullptr;
    if (id) *id = node->fileId;
    paths_.push_back(file->GetPath());
    // Gives up the Held without releasing the node, which stays in the scene until Unload calls
    // Release on it.
    return node.release();
}

// Without an async loader, `data` is null and takes the same path as a failed load: an error is
// logged and the result is null.
ISpaceNode *SceneFiles::LoadFile(const char *path, int32_t *id, const Matrix *placement) {
    game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    const common::Held<SharedObject> data(loader ? loader->LoadRes(path, ResType::Scene, {}, nullptr) : nullptr);
    if (data && data->GetLoadState() == LoadState::Loaded) return Load(data.get(), id, placement);
    LogError("Failed to create scene data!");
    return nullptr;
}

bool SceneFiles::AddSceneFile(const char *path, int32_t *id, const Matrix *placement) {
    if (!path) return false;
    GraphOperation operation;
    NeedLoader();
    // The loader assigns the id and does the building. The path is only recorded if it accepts the
    // file.
    if (!loader_->AddSceneFile(path, id, placement ? *placement : math3d::kIdentity)) return false;
    paths_.push_back(path);
    return true;
}

void SceneFiles::Unload(int32_t id) {
    if (id < 0) return LogError("Scene::Unload() failed!, invalid scene file id %d", id);
    GraphOperation operation;
    if (loader_) loader_->RemoveSceneFile(id);
    const ISpaceNode &root = *scene_.GetRootNode();
    for (uint32_t i = 0; ISpaceNode *child = root.GetChild(i); ++i) {
        // Children that are not a SceneNode have no file id and are skipped. Ids are handed out
        // once, so the search can end at the first match, and it must not go on by index after the
        // release has changed the list.
        if (!SceneNode::Of(child) || SceneNode::Of(child)->fileId != id) continue;
        child->Release();
        break;
    }
    // `id` is not negative here, so it cannot match the -1 that stands for a terrain without a
    // layer.
    if (id == groundLayer_) DropGround();
    ModelFactory::Instance().OnSceneUnload();
}

const char *SceneFiles::GetSceneFileName(uint32_t index) const {
    return index < paths_.size() ? paths_[index].c_str() : nullptr;
}

// --- Settings

ISpaceNode &SceneFiles::AddSettingsNode(const char *name, const Matrix &placement) {
    ISpaceNode *all = scene_.GetDefaultNode().FindChild(name);
    if (!all) {
        all = NewSpaceNode();
        all->SetName(name);
        scene_.GetDefaultNode().AddChild(all, false);
    }
    SpaceNode *node = NewSpaceNode();
    node->SetLocalTransform(Transform::FromMatrix(placement));
    all->AddChild(node, false);
    return *node;
}

// Releases the common parent, which drops the settings nodes of all files under this name in one
// go.
void SceneFiles::DropSettingsNodes(const char *name) {
    if (ISpaceNode *all = scene_.GetDefaultNode().FindChild(name)) all->Release();
}

void SceneFiles::ApplySettings(const SceneSettings &settings, const char *path, const Matrix &placement, bool isLand) {
    // Read once at the start and used for all decisions below. The caller must not have added the
    // file yet.
    const bool isOnlyFile = !HasFiles();
    if (isOnlyFile) DropSettingsNodes(kMirrorsName), presetCameras_.clear();
    // Mirrors of the land have their own parent, so new land replaces those of the old land
    // without touching the mirrors of other files.
    if (isOnlyFile || isLand) DropSettingsNodes(kLandMirrorsName);
    if (isOnlyFile || settings.environment) {
        DropSettingsNodes(kLightsName);
        scene_.GetEnvironment().defaultLightsEnabled = false;
    }
    if (settings.environment) scene_.LoadEnv(settings.environment, path, false, placement.GetRow(3));

    ISpaceNode &lights = AddSettingsNode(kLightsName, placement),
               &mirrors = AddSettingsNode(isLand ? kLandMirrorsName : kMirrorsName, placement);
    // One enabled light is enough to set the flag. If the file is neither the only one nor has an
    // environment, the flag was not reset above, and keeps its value when no light is enabled.
    for (const LightRecord &record : settings.lights)
        if (const ILight *light = CreateLight(record, &lights); light && light->IsEnable())
            scene_.GetEnvironment().defaultLightsEnabled = true;
    for (const MirrorRecord &mirror : settings.mirrors) CreateMirror(mirror, mirrors);
    ApplyLodLevels(settings, isOnlyFile);
    std::map<uint32_t, Matrix> cameras;
    // `matrix` is a copy, so the placement is not multiplied into the settings themselves. If a
    // name occurs twice in the file, emplace keeps the first.
    for (auto [name, matrix] : settings.cameras) {
        matrix.PostMultiply(placement);
        cameras.emplace(common::HashString(name.c_str()), matrix);
    }
    cameras.merge(presetCameras_); // those of the new file take precedence
    presetCameras_.swap(cameras);
    // "TerrainDetour" alone does not request navigation.
    if (settings.hasDetour && !common::g_interfaces.detour)
        LogError("Detour module is required!");
    else if (settings.hasDetour)
        scene_.GetDetourScene(true);
    if (GetReadyAudio()) ApplyDefaultSounds(settings);
    if (settings.hasCollision) scene_.GetColScene(true);
}

// A level that still exists keeps its models, because they may not come from files.
void SceneFiles::ApplyLodLevels(const SceneSettings &settings, bool replacesOthers) {
    ILODGroup &levels = scene_.GetLODGroup();
    // Empties lodLevels_, which then collects the names of this file only. Example: with A and B
    // from before and B and C in the file, B is updated and C is added. A is removed if the others
    // are replaced, otherwise the result is A, B and C.
    std::set<std::string> old = std::exchange(lodLevels_, {});
    for (const auto &[name, distances] : settings.lodLevels) {
        // The second test keeps a name that the file contains twice from being updated again as an
        // old level.
        const bool isOld = old.contains(name) && !lodLevels_.contains(name);
        if ((isOld && levels.SetLevel(name.c_str(), distances)) || levels.AddLevel(name.c_str(), distances))
            lodLevels_.insert(name);
    }
    if (!replacesOthers) return lodLevels_.merge(old);
    for (const std::string &name : old)
        if (!lodLevels_.contains(name)) levels.RemoveLevel(name.c_str());
}

bool SceneFiles::MakeTerrain(const TerrainRecord &record, int32_t layer) {
    if (!common::g_interfaces.terrain) return LogError("No terrain module was loaded, unable to load terrain!"), false;
    // An existing terrain is kept and does not become the property of `layer`, so unloading the
    // layer will not release it. The color and the distances below still apply to it.
    if (!scene_.GetTerrain()) {
        common::g_interfaces.terrain->CreateTerrain(record.file.c_str(), &scene_);
        groundLayer_ = layer;
    }
    terrain::ITerrain *terrain = scene_.GetTerrain();
    if (!terrain) return LogError("Failed to load terrain file %s!", record.file.c_str()), false;
    scene_.SetDetourColor(record.detourColor);
    for (uint32_t level = 0; const float distance : record.lodDistances) terrain->SetLodDistance(level++, distance);
    return true;
}

bool SceneFiles::MakeRoomFor(const TerrainRecord &terrain) {
    // The test matters only while the terrain of a file is at stake. Without one, DropGround does
    // nothing, and a terrain from elsewhere stays.
    if (groundLayer_ >= 0 && common::g_interfaces.terrain &&
        !common::g_interfaces.terrain->IsUsable(terrain.file.c_str()))
        return false;
    DropGround();
    return true;
}

void SceneFiles::DropGround() {
    // The owner is cleared before the release, so a repeated call does nothing. A terrain that no
    // file has brought is left alone.
    if (std::exchange(groundLayer_, -1) < 0) return;
    if (terrain::ITerrain *ground = scene_.GetTerrain()) ground->Release();
}

void SceneFiles::ApplyDefaultSounds(const SceneSettings &settings) {
    for (const std::string &project : settings.audio.projects) scene_.LoadSoundProject(project.c_str());
    // The music comes last, because any later load would drop its file.
    for (const uint32_t slot : {ISpeaker::kEffectSlot, ISpeaker::kMainSlot})
        if (const auto &[name, isCue] = settings.audio.defaultSounds[slot]; !name.empty())
            scene_.SetDefaultBgm(slot, isCue, name.c_str());
}

void SceneFiles::SetContentPath(const char *path) {
    if (path) contentPath_ = path;
}

// Uses the same hash as ApplySettings. `out` is unchanged if the name is null or unknown.
bool SceneFiles::GetPresetCamera(const char *name, Matrix &out) const {
    const auto found = name ? presetCameras_.find(common::HashString(name)) : presetCameras_.end();
    if (found != presetCameras_.end()) out = found->second;
    return found != presetCameras_.end();
}

// --- Functions of the loader, which may not exist yet

int32_t SceneFiles::AddViewer() { return loader_ ? loader_->AddViewer() : -1; }

bool SceneFiles::RemoveViewer(int32_t viewer) { return loader_ && loader_->RemoveViewer(viewer); }

// Only viewer 0 creates the loader. For other viewers, the call has no effect until there is one.
void SceneFiles::SetViewerPosition(int32_t viewer, const Vector3 &position) {
    if (viewer == 0) NeedLoader();
    if (loader_) loader_->UpdateViewer(viewer, position);
}

void SceneFiles::GetViewerPosition(int32_t viewer, Vector3 &out) const {
    if (loader_) loader_->GetViewerPosition(viewer, out);
}

void SceneFiles::SetViewRange(int32_t viewer, float range, int32_t lod) {
    if (viewer == 0) NeedLoader();
    if (loader_) loader_->SetViewRange(viewer, range, lod);
}

float SceneFiles::GetViewRange(int32_t viewer, int32_t lod) const {
    return loader_ ? loader_->GetViewRange(viewer, lod) : 0;
}

void SceneFiles::SetTerrainRange(int32_t viewer, float range) {
    if (viewer == 0) NeedLoader();
    if (loader_) loader_->SetTerrainRange(viewer, range);
}

float SceneFiles::GetTerrainRange(int32_t viewer) const { return loader_ ? loader_->GetTerrainRange(viewer) : 0; }

void SceneFiles::UpdateLoading() {
    // navigation_ can still be set after StopStreaming, but is not updated then.
    if (!loader_) return;
    if (navigation_) navigation_->Update();
    loader_->GetNodes().Update();
}

// Objects are not ready before their shaders are. This is also true for those that scripts have created.
float SceneFiles::GetLoadingProgress() const {
    const float own = loader_ ? loader_->GetNodes().GetProgress() : 1;
    // The terrain counts for half. Its progress is capped so that it cannot make up for missing
    // nodes: with 0.5 for the nodes and 1.5 for the terrain, the result is 0.75 and not 1.
    const float arrived = terrain_ ? (own + std::min(terrain_->GetProgress(), 1.f)) / 2 : own;
    return common::RecordOrReplay(render::PendingShaders::Exist()) ? std::min(arrived, 0.99f) : arrived;
}

void SceneFiles::SetCacheSize(int32_t size) {
    // Stored even without a loader, and before the trimming, because TrimCache is not passed the
    // size.
    cacheSize_ = size;
    if (loader_) loader_->GetNodes().TrimCache();
}

void SceneFiles::RefreshStreaming() {
    GraphOperation operation;
    // Everything is cleared first, so that refreshing the viewers starts from an empty state.
    if (loader_) loader_->GetNodes().ClearAll();
    if (loader_) loader_->RefreshViewers();
    if (terrain_) terrain_->Refresh();
}

bool SceneFiles::GetChunkAt(const Vector3 &position, int32_t &x, int32_t &z) const {
    const std::optional<ChunkId> chunk = loader_ ? loader_->GetGrid().WorldToChunk(position, 0) : std::nullopt;
    if (chunk) x = chunk->x, z = chunk->z;
    return bool(chunk);
}

bool SceneFiles::IsChunkLoaded(int32_t x, int32_t z) const { return loader_ && loader_->GetGrid().HasChunk({x, z}); }

ISpaceNode *SceneFiles::GetChunkNode(int32_t x, int32_t z, bool create) {
    return loader_ ? loader_->GetChunkNode({x, z}, create) : nullptr;
}

bool SceneFiles::IsPositionLoaded(const Vector3 &position) {
    // Nothing has to be waited for without chunked land, without a terrain, or if the terrain
    // belongs to another layer. A non-null grid also proves that loader_ exists. Below, a position
    // outside the grid counts as not loaded.
    if (!GetGrid() || !GetLandTerrain()) return true;
    const std::optional<ChunkId> chunk = loader_->GetGrid().WorldToChunk(position, 0);
    return chunk && loader_->GetNodes().IsChunkLoaded(chunk->GetName());
}

void SceneFiles::RefreshChunkModels() {
    if (loader_) loader_->UpdateLodParts();
}

void SceneFiles::RebuildDetourArea(const AABB &box) {
    if (loader_) loader_->RebuildNavigation(box);
}

void SceneFiles::SetStreamedTerrain(IStreamedTerrain *terrain) {
    // groundOrigin_ is kept apart from origin_, because later land can change origin_ while this
    // terrain stays where it is. MoveWithScene shifts both.
    if (terrain) NeedLoader(), terrain->SetOrigin(groundOrigin_ = origin_);
    // The member is exchanged first, so the loader already sees the new terrain when it registers
    // the viewers. Setting the same terrain again does not register them twice.
    if (std::exchange(terrain_, terrain) != terrain && loader_) loader_->RegisterTerrainViewers();
}

void SceneFiles::SetStreamedNavigation(IStreamedNavigation *navigation) {
    if (navigation) NeedLoader();
    // Also runs for null, so the loader learns that the navigation is gone.
    if (std::exchange(navigation_, navigation) != navigation && loader_) loader_->RegisterNavigationViewers();
}

} // namespace kivo::world
