/*
 * Manages a scene's named navigation meshes and connects them to streaming, scripts and the debug
 * view. New tiles are built in a DetourSegment, away from the meshes, and AddSegment then merges
 * them on the main thread; Rebuild and the streamed segments both take this path. Viewers are
 * stored here as well as in the tile streams, so that a stream created later can catch up. Changes
 * set isDebugStale_, and DrawMeshes rebuilds the debug geometry when it next runs.
 */
#include "engine/detour/SceneDetour.h"

#include "engine/common/log/LogPrint.h"
#include "engine/detour/DetourSystem.h"
#include "engine/detour/build/DetourSegment.h"
#include "engine/detour/build/DetourTriQuery.h"
#include "engine/world/model/IModel.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/scenefile/ISceneFiles.h"

namespace kivo::detour {

using common::LogError;

namespace {

// Shared by the navigations of all scenes, so an id is not reused in another scene. The first one
// handed out is 1, as 0 is the viewer that each navigation starts with.
uint32_t g_lastViewerId = 0;

// The navigation outlives this, because the scene deletes its tasks first.
class StreamedSegment final : public world::IStreamedNavigation::ISegment {
public:
    explicit StreamedSegment(SceneDetour &navigation) : navigation_(navigation) {}

    DetourSegment segment;
    std::vector<std::pair<std::string, RecastConfig>> meshes;

    // Works on the segment and on copied settings, without touching the navigation, whose meshes
    // may change meanwhile.
    void Build() override {
        for (const auto &[name, config] : meshes) segment.BuildTiles(name, config);
    }
    void Merge() override { navigation_.AddSegment(segment); }

private:
    SceneDetour &navigation_;
};

} // namespace

SceneDetour::SceneDetour(world::IScene *scene) : scene_(scene) {
    if (scene_) scene_->GetFiles().SetStreamedNavigation(this);
}

// Undoes the registrations before the object goes away: first the script link, then the scene's
// streaming pointer, then the entry in DetourSystem. Nothing may use the object afterwards.
void SceneDetour::Release() {
    link_.Detach();
    if (scene_) scene_->GetFiles().SetStreamedNavigation(nullptr);
    DetourSystem::Instance().RemoveSceneDetour(*this);
    delete this;
}

void SceneDetour::Prerelease() {
    isDrawing_ = false;
    debug_.Clear();
}

// --- Meshes

bool SceneDetour::AddMesh(const std::string &name) {
    // The check comes first so that no mesh is constructed just to be thrown away when the name is
    // taken.
    return !meshes_.contains(name) && meshes_.emplace(name, std::make_unique<DetourMesh>(name, scene_)).second;
}

bool SceneDetour::RemoveMesh(std::string_view name) {
    isDebugStale_ = true;
    return meshes_.erase(std::string(name));
}

DetourMesh *SceneDetour::FindMesh(std::string_view name) const {
    const auto found = meshes_.find(name);
    return found == meshes_.end() ? nullptr : found->second.get();
}

DetourMesh *SceneDetour::RequireMesh(const char *name) const {
    DetourMesh *mesh = FindMesh(name);
    if (!mesh) LogError("detour mesh %s is not found!", name);
    return mesh;
}

std::vector<std::string> SceneDetour::GetMeshNames() const {
    std::vector<std::string> names;
    for (const auto &[name, mesh] : meshes_) names.push_back(name);
    return names;
}

bool SceneDetour::Load(const char *name, const char *path, const Vector3 &offset) {
    DetourMesh *mesh = FindMesh(name);
    if (!mesh) return LogError("mesh name %s is not initialized!", name), false;
    isDebugStale_ = true;
    return mesh->Load(path, offset);
}

bool SceneDetour::LoadAsync(const char *name, const char *path) {
    DetourMesh *mesh = FindMesh(name);
    if (!mesh || !mesh->LoadAsync(path)) return false;
    // The new stream has not seen earlier moves, so it is given the known viewers. Those that were
    // never moved have no position yet and are skipped.
    for (const auto &[id, viewer] : viewers_)
        if (viewer) mesh->GetStream()->UpdateViewer(id, viewer->position, viewer->range);
    return true;
}

bool SceneDetour::LoadMeshConfig(const char *name, const char *path) {
    DetourMesh *mesh = FindMesh(name);
    if (!mesh) return LogError("SceneDetour::LoadMeshConfig() failed: invalid name or filename"), false;
    common::LogPrint(common::LogLevel::Info, "loading recast mesh config for: %s, config path: %s", name, path);
    isDebugStale_ = true;
    return mesh->LoadConfig(path);
}

// --- Tiles

bool SceneDetour::Rebuild(const std::string &name) {
    const DetourMesh *mesh = FindMesh(name);
    if (!mesh || !scene_) return false;
    LogMissingShapes();
    DetourSegment segment;
    segment.SetBuildBox(kEverywhere); // also removes the old tiles where nothing is left
    segment.CollectTriangles(kEverywhere, *scene_, scene_->GetDetourColor());
    // The existing tiles are passed along so that unchanged ones can be kept. On failure, the mesh
    // is left as it was.
    if (!segment.BuildTiles(name, mesh->GetBuildConfig(), mesh->GetTiles())) return false;
    AddSegment(segment);
    return true;
}

// Logs the models that are marked for navigation but have no shape: their author expects them to be in the way.
void SceneDetour::LogMissingShapes() {
    // Uses scene_ without a check, so callers have to make sure that there is a scene.
    world::ObjectQuery query([&](world::ISpaceObject &object, int) {
        if (!LacksNavShape(object)) return;
        const std::string name = world::AsModel(&object)->GetResName().c_str();
        // The set remembers names for the life of the navigation, so a model that is placed many
        // times, or met again in the next build, is logged once.
        if (loggedModels_.insert(name).second)
            LogError("detour: %s has no shape for collisions, so nothing is built from it", name.c_str());
    });
    if (world::IObjectMgr *models = scene_->GetObjectMgr(world::TypeId::kModel)) models->QueryObjects(query);
}

void SceneDetour::AddSegment(DetourSegment &segment) {
    for (auto &[name, built] : segment.TakeTiles()) {
        DetourMesh *mesh = FindMesh(name);
        // The mesh may have been removed while the segment was being built. Its tiles are dropped,
        // and the other meshes still get theirs.
        if (!mesh) continue;
        // The mesh may have been initialized again since the build began.
        if (!mesh->GetTiles() || mesh->GetBuildConfig().GetTileWorldSize() != built.tileSize) {
            LogError("Add detour segment failed: invalid nav mesh");
            continue;
        }
        // Moves `built` away, so its tile size has to be compared before this.
        mesh->GetTiles()->Take(std::move(built));
        mesh->SetConvexVolumes(segment.GetVolumes());
        isDebugStale_ = true;
    }
}

void SceneDetour::BuildTileAt(std::string_view name, const Vector3 &position) {
    if (scene_) LogMissingShapes();
    if (DetourMesh *mesh = FindMesh(name)) mesh->BuildTileAt(position);
    isDebugStale_ = true;
}

void SceneDetour::RemoveTilesOutside(const AABB &box) {
    for (const auto &[name, mesh] : meshes_) {
        if (!mesh->GetTiles()) continue;
        // Tiles are numbered from the mesh's origin, so the box is shifted from scene coordinates
        // first.
        const Vector3 origin = mesh->GetOrigin();
        CellRange kept =
            CellRange::Under(box.min - origin, box.max - origin, mesh->GetBuildConfig().GetTileWorldSize());
        // If the range ends at cell 2, for example, cell 3 is kept too. The lower sides get no
        // such margin.
        ++kept.last.x, ++kept.last.y;
        mesh->GetTiles()->RemoveIf([&](const TileSet::Entry &entry) { return !kept.Contains(entry.GetCell()); });
    }
    isDebugStale_ = true;
}

bool SceneDetour::SetPolyArea(std::string_view name, dtPolyRef reference, uint8_t area) {
    DetourMesh *mesh = FindMesh(name);
    if (!mesh || !mesh->SetPolyArea(reference, area)) return false;
    return isDebugStale_ = true;
}

void SceneDetour::MarkUnwalkable(std::string_view name, std::span<const dtPolyRef> seeds) {
    if (DetourMesh *mesh = FindMesh(name)) mesh->MarkUnwalkable(seeds);
    isDebugStale_ = true;
}

// --- Queries

std::span<const Vector3> SceneDetour::FindPath(std::string_view name, const Vector3 &start, const Vector3 &end,
                                               int budget) {
    DetourMesh *mesh = FindMesh(name);
    if (!mesh) return {};
    const std::span<const Vector3> path = mesh->FindPath(start, end, budget);
    if (isDrawing_) debug_.ShowPath(*mesh);
    // Drops the last corner if it coincides with the one before: three corners whose last two are
    // equal become two. The size check comes first because end()[-2] needs two corners. At most
    // one corner is removed.
    return path.first(path.size() - (path.size() >= 2 && path.back().IsEqual(path.end()[-2], math3d::kTolerance)));
}

bool SceneDetour::GetFirstMeshHeight(float x, float z, float &height) const {
    // The map is sorted by name, so begin() is the mesh whose name comes first. With no meshes,
    // nothing is found and `height` keeps its value.
    const std::optional<float> found = meshes_.empty() ? std::nullopt : meshes_.begin()->second->GetHeight(x, z);
    if (found) height = *found;
    return bool(found);
}

// --- Debug view

void SceneDetour::SetDrawMode(const std::string &name, DrawKind kind, bool isShown) {
    std::vector<std::string> &names = shown_[size_t(kind)];
    isDebugStale_ = true;
    if (!isShown) std::erase(names, name);
    // Showing a name twice adds it once, as a second entry would draw the mesh twice. Hiding the
    // last mesh does not switch drawing off.
    if (!isShown || std::ranges::count(names, name) > 0) return;
    names.push_back(name);
    if (kind == DrawKind::Mesh) SetDrawing(true);
}

void SceneDetour::DrawTiles(std::string_view name, std::span<const Cell> marked) {
    const DetourMesh *mesh = FindMesh(name);
    if (!mesh || !mesh->GetTiles() || marked.empty()) return;
    // Brings the geometry up to date before the tiles are added. If it were still stale, the next
    // DebugRender would start it afresh and the tiles would be lost.
    DrawMeshes();
    debug_.DrawTiles(*mesh, marked);
}

void SceneDetour::DrawMeshes() {
    const Vector3 origin = GetNavOrigin(scene_);
    // The geometry also has to be rebuilt if the navigation origin has moved since it was last
    // drawn.
    isDebugStale_ |= std::exchange(shownOrigin_, origin) != origin;
    if (!std::exchange(isDebugStale_, false)) return;
    debug_.BeginGeometry();
    for (size_t kind = 0; kind < shown_.size(); ++kind)
        for (const std::string &name : shown_[kind])
            if (const DetourMesh *mesh = FindMesh(name)) debug_.DrawMesh(*mesh, DrawKind(kind));
}

void SceneDetour::DebugRender() {
    // While drawing is off, the stale flag stays set, so changes made in the meantime appear once
    // it is switched on.
    if (!isDrawing_) return;
    DrawMeshes();
    debug_.Render();
}

// --- Streaming

template <class Call>
void SceneDetour::ForEachStream(Call call) {
    for (const auto &[name, mesh] : meshes_) {
        if (!mesh->GetStream()) continue;
        // Comparing revisions avoids a rebuild of the debug geometry when a call has left the
        // tiles alone, as most viewer moves and updates may do. Relies on a mesh with a stream
        // also having tiles.
        const uint64_t before = mesh->GetTiles()->GetRevision();
        call(*mesh->GetStream(), name);
        isDebugStale_ |= mesh->GetTiles()->GetRevision() != before;
    }
}

uint32_t SceneDetour::AddViewer() {
    // Creates an empty entry. Streams hear of the viewer when it first moves, or when they are
    // created after that.
    viewers_[++g_lastViewerId];
    return g_lastViewerId;
}

void SceneDetour::RemoveViewer(uint32_t viewer) {
    viewers_.erase(viewer);
    ForEachStream([&](TileStream &stream, const std::string &) { stream.RemoveViewer(viewer); });
}

void SceneDetour::MoveViewer(uint32_t viewer, const Vector3 &position, float range) {
    // Stored relative to the navigation origin, which is also what the streams are given here and
    // in LoadAsync.
    const Vector3 place = position - GetNavOrigin(scene_);
    const auto known = viewers_.find(viewer);
    if (known != viewers_.end()) known->second = {place, range};
    ForEachStream([&](TileStream &stream, const std::string &name) {
        // An unknown viewer is reported once for each streamed mesh and is not added.
        if (known == viewers_.end()) return LogError("can't find viewer %d in mesh %s", int(viewer), name.c_str());
        stream.UpdateViewer(viewer, place, range);
    });
}

void SceneDetour::Clear() {
    // Empties the meshes but keeps them, with their names and settings, so that new segments can
    // still be merged.
    for (const auto &[name, mesh] : meshes_)
        if (mesh->GetTiles()) mesh->GetTiles()->RemoveIf([](const TileSet::Entry &) { return true; });
    isDebugStale_ = true;
}

void SceneDetour::Update() {
    ForEachStream([](TileStream &stream, const std::string &) { stream.CollectLoadedTiles(); });
}

std::vector<float> SceneDetour::GetTileSizes() const {
    std::vector<float> sizes;
    for (const auto &[name, mesh] : meshes_)
        if (mesh->GetTiles()) sizes.push_back(mesh->GetBuildConfig().GetTileWorldSize());
    return sizes;
}

// Returns the widest border among the meshes that have tiles, as one collected segment serves them
// all. Without such a mesh it is 0.
float SceneDetour::GetTileBorder() const {
    float widest = 0;
    for (const auto &[name, mesh] : meshes_)
        if (mesh->GetTiles()) widest = std::max(widest, detour::GetTileBorder(mesh->GetBuildConfig()));
    return widest;
}

std::unique_ptr<SceneDetour::ISegment> SceneDetour::CreateSegment(const AABB &bounds, const AABB &region,
                                                                  int32_t detourColor) {
    auto streamed = std::make_unique<StreamedSegment>(*this);
    // Geometry is collected right here, while the scene may be read; Build needs just the result.
    // Streaming reaches this through the registration in the constructor, which requires a scene,
    // so scene_ is not checked.
    streamed->segment.CollectTriangles(bounds, *scene_, detourColor);
    streamed->segment.SetBuildBox(region);
    // Copies the settings as they are now. If a mesh gets another tile size before Merge,
    // AddSegment rejects its tiles.
    for (const auto &[name, mesh] : meshes_)
        if (mesh->GetTiles()) streamed->meshes.emplace_back(name, mesh->GetBuildConfig());
    return streamed;
}

} // namespace kivo::detour
