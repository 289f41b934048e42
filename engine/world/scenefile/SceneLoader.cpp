/*
 * Turns added scene files and moving viewers into requests for nodes. Adding a file with bounds,
 * moving a viewer or changing its range leads to RequestAround, which stores the regions that the
 * viewer keeps, requests what is missing there and then drops nodes that no viewer keeps. nodes_
 * reports a new node through OnAttached, which updates the coarse models and the navigation. Chunk
 * numbers and placements depend on grid_.origin, which has to follow files_.GetOrigin().
 */
#include "engine/world/scenefile/SceneLoader.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/model/IModel.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/SceneFiles.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/trigger/SceneTrigger.h"

#include <cfloat>
#include <cmath>

namespace kivo::world {

using common::AsyncPriority;
using common::LogError;
using math3d::Matrix;
using math3d::Vector3;
using utils::XmlDoc;

namespace {

// Shared by the loaders of all scenes. Counting starts at 1, because 0 is the viewer that each
// loader creates for itself.
int32_t g_lastViewerId = 0;

std::string GetSceneFileName(int32_t id) { return "scene_file_" + std::to_string(id); }

// Written as a negated "less than" so that NaN counts as different.
bool Differs(float a, float b) { return !(std::abs(a - b) < math3d::kTolerance); }

} // namespace

// nodes_ is the last member of the class, so the others exist before its callbacks, which capture
// this, can run, and they are destroyed after it.
SceneLoader::SceneLoader(Scene &scene, SceneFiles &files)
    : scene_(scene), files_(files),
      nodes_(
          scene, [this](SceneNode &node) { OnAttached(node); }, [this](const AABB &box) { RebuildNavigation(box); }) {
    grid_.origin = files_.GetOrigin();
    // Viewer 0 cannot be removed, so from here on viewers_ is never empty and its front stays
    // viewer 0.
    NewViewer(0);
}

SceneLoader::~SceneLoader() = default;

// The files must hold the shifted origin before this runs. The positions move by the same offset
// as the grid, so the chunk stored in each viewer stays right and no request is needed.
void SceneLoader::MoveWithScene(const Vector3 &offset) {
    grid_.origin = files_.GetOrigin();
    for (NodeSource &file : sceneFiles_) file.placement.SetRow(3, file.placement.GetRow(3) + offset);
    for (Viewer &viewer : viewers_) {
        if (viewer.position) *viewer.position += offset;
        for (AABB &region : viewer.kept) region = Moved(region, offset);
    }
    nodes_.MoveWithScene(offset);
}

void SceneLoader::OnOriginChanged() {
    grid_.origin = files_.GetOrigin();
    // Waiting navigation tasks were cut to tiles counted from the old origin.
    nodes_.DropNavigationTasks();
    RefreshViewers();
}

// --- Files

bool SceneLoader::AddSceneFile(const std::string &path, int32_t *id, const Matrix &placement) {
    const XmlDoc root = game::LoadXmlDocument(path);
    if (!root) return LogError("Unable to open file %s", path.c_str()), false;
    if (root.FindChild("SceneHeader")) return AddHeader(root, path, id, placement);

    const XmlDoc element = root.FindChild("Scene"), bounding = element.FindChild("Bounding");
    if (!element) {
        LogDiagnostics(root, path);
        return LogError("Invalid scene file: %s", path.c_str()), false;
    }
    const std::optional<AABB> bounds = ReadBounding(bounding);
    // A missing element is accepted and makes this a file of settings. One that is there but
    // cannot be read is an error.
    if (bounding && !bounds) {
        LogDiagnostics(bounding, path);
        return LogError("Invalid scene bounding: %s!", path.c_str()), false;
    }

    const bool isFirst = !HasFiles();
    const auto terrain = isFirst && !scene_.GetTerrain() ? ReadTerrain(element) : std::nullopt;
    // Checked before an id is taken and the layer begins, so that a refused file changes nothing.
    if (terrain && !SceneFiles::IsValidForGrid(placement, path.c_str())) return false;
    const int32_t fileId = files_.TakeId();
    if (id) *id = fileId;
    if (isFirst) {
        files_.BeginLayer(terrain ? std::optional(placement.GetRow(3)) : std::nullopt);
        if (element.FindChild("Global")) files_.SetContentPath(ReadContentPath(element, path).value_or(path).c_str());
        if (terrain) files_.MakeTerrain(*terrain, fileId);
        ReadGlobal(element, path, placement, false);
        LogDiagnostics(root, path);
    } else if (!bounds) {
        LogError("Invalid scene which has no bounding attribute: %s!", path.c_str());
    }
    if (!bounds) {
        environmentFiles_.push_back(fileId);
        return true;
    }
    sceneFiles_.push_back({GetSceneFileName(fileId), path, placement, *bounds, {}, fileId});
    // With a header, the chunk size comes from the header and must not shrink to fit a file.
    if (!header_) FitGridTo(sceneFiles_.back());
    common::LogPrint(common::LogLevel::Statistics, "Scn file was add to async loader: %s", path.c_str());
    RefreshViewers();
    return true;
}

bool SceneLoader::AddHeader(const XmlDoc &root, const std::string &path, int32_t *id, const Matrix &placement) {
    // A header has to come before the streamed files, but it may follow files without bounds, and
    // it replaces an earlier header.
    if (!sceneFiles_.empty()) return LogError("can not add two \"big scene file\" into one scene!"), false;
    const XmlDoc header = root.FindChild("SceneHeader");
    const std::string contentPath = xml::String(header, "ContentPath");
    if (contentPath.empty()) {
        LogDiagnostics(root, path);
        return LogError("No scene contect output path was found!"), false;
    }
    if (!SceneFiles::IsValidForGrid(placement, path.c_str())) return false;
    if (header_) files_.Unload(*header_);
    auto terrain = ReadTerrain(header);
    // Without room the scene goes on without terrain, whereas a failure of MakeTerrain further
    // down fails the whole file.
    if (terrain && !files_.MakeRoomFor(*terrain)) terrain.reset();
    files_.BeginLayer(placement.GetRow(3));
    const int32_t fileId = files_.TakeId();
    files_.SetContentPath(contentPath.c_str());
    grid_.Read(header);
    if (terrain && !files_.MakeTerrain(*terrain, fileId)) return false;

    // A path in "Global" replaces that of the header once the terrain is made. It has to be set by
    // now, since ReadGlobal and LoadPreload both use the content path.
    if (const std::string named = xml::String(root.FindChild("Global"), "ContentPath"); !named.empty())
        files_.SetContentPath(named.c_str());
    Matrix land;
    land.MakeTranslation(grid_.origin.x, grid_.origin.y, grid_.origin.z);
    ReadGlobal(root, path, land, true);
    common::Held<SceneNode> preload = LoadPreload();
    // These triggers belong to no chunk. They hang on the preload node, which is added to the root
    // directly and not through nodes_.
    std::vector<TriggerRecord> triggers = ReadTriggers(root);
    RecordForeignTargets(triggers, {}, path);
    for (const TriggerRecord &trigger : triggers)
        preload->AddTrigger(std::make_unique<SceneTrigger>(trigger, Transform{grid_.origin}));
    ReplacePreload(std::move(preload));
    LogDiagnostics(root, path);
    header_ = fileId;
    if (id) *id = fileId;
    RefreshViewers();
    return true;
}

void SceneLoader::ReadGlobal(const XmlDoc &element, const std::string &path, const Matrix &placement, bool isLand) {
    SceneSettings settings = {.audio = ReadAudio(element, files_.GetContentPath(), {})};
    ReadSettings(element, settings);
    files_.ApplySettings(settings, path.c_str(), placement, isLand);
}

// Returns an empty node if there is no such file.
common::Held<SceneNode> SceneLoader::LoadPreload() const {
    const std::string path = JoinPath(files_.GetContentPath(), "preload.scn");
    SceneUnserializer file;
    // Built without a deadline. If the result is not whole, it is discarded for an empty node, so
    // that the caller can still add triggers.
    if (common::g_interfaces.resFileSystem->Exists(path) && file.Load(path, {}) && file.HasContent()) {
        SceneBuilder builder(file, DescribeChunk({}).placement);
        if (builder.Build() == SceneBuilder::Result::Whole) return builder.TakeNode();
    }
    return common::Held<SceneNode>(new SceneNode);
}

// The old node goes first, because both have the same name. Held gives up the new node only once
// the root has accepted it.
void SceneLoader::ReplacePreload(common::Held<SceneNode> node) {
    ISpaceNode &root = *scene_.GetRootNode();
    if (ISpaceNode *old = root.FindChild(SceneNode::kPreloadName)) old->Release();
    node->SetName(SceneNode::kPreloadName);
    if (root.AddChild(node.get(), false)) node.release();
}

void SceneLoader::RemoveSceneFile(int32_t id) {
    std::erase(environmentFiles_, id);
    std::erase_if(sceneFiles_, [&](const NodeSource &file) { return file.fileId == id; });
    nodes_.Discard(GetSceneFileName(id));
    if (id == header_) {
        header_.reset();
        // The default grid loses the origin and the sizes of the header. The remaining files then
        // shrink the chunks as if they had been added without one.
        grid_ = {};
        grid_.origin = files_.GetOrigin();
        for (const NodeSource &file : sceneFiles_) FitGridTo(file);
        nodes_.ClearChunks();
        ReplacePreload(common::Held<SceneNode>(new SceneNode));
    }
}

// If there is no chunked scene, chunks that scripts create are as small as the smallest file.
void SceneLoader::FitGridTo(const NodeSource &file) {
    // The size can only shrink here: with a size of 100, half extents of 75.5 and 120 give
    // min(100, 75, 120) = 75. Height plays no part.
    const Vector3 &half = file.localBox.half;
    grid_.SetSize(0, std::min({grid_.GetSize(0), std::trunc(half.x), std::trunc(half.z)}));
}

// --- Viewers

SceneLoader::Viewer *SceneLoader::FindViewer(int32_t id) {
    // The pointer is valid until viewers_ grows or shrinks.
    const auto found = std::ranges::find(viewers_, id, &Viewer::id);
    return found == viewers_.end() ? nullptr : &*found;
}

void SceneLoader::NewViewer(int32_t id) {
    Viewer viewer = {id};
    // New viewers start with the ranges of viewer 0, which itself starts with the defaults of the
    // class.
    if (!viewers_.empty()) viewer.range = viewers_.front().range, viewer.terrainRange = viewers_.front().terrainRange;
    if (IStreamedTerrain *terrain = files_.GetStreamedTerrain()) viewer.terrainViewer = terrain->AddViewer();
    if (IStreamedNavigation *navigation = files_.GetStreamedNavigation())
        viewer.navigationViewer = navigation->AddViewer();
    viewers_.push_back(viewer);
}

int32_t SceneLoader::AddViewer() {
    NewViewer(++g_lastViewerId);
    return g_lastViewerId;
}

bool SceneLoader::RemoveViewer(int32_t id) {
    if (id == 0) return LogError("unable to remove viewer 0"), false;
    Viewer *viewer = FindViewer(id);
    if (!viewer) return LogError("viewer not found: id == %d", id), false;
    if (IStreamedTerrain *terrain = files_.GetStreamedTerrain()) terrain->RemoveViewer(viewer->terrainViewer);
    if (IStreamedNavigation *navigation = files_.GetStreamedNavigation())
        navigation->RemoveViewer(viewer->navigationViewer);
    *viewer = viewers_.back();
    // The last viewer now fills the gap, so the order of the others changes, but viewer 0 stays in
    // front.
    viewers_.pop_back();
    DropUnneeded();
    return true;
}

// A handle belongs to one terrain, so each viewer gets a new one and is moved to its place at
// once.
void SceneLoader::RegisterTerrainViewers() {
    IStreamedTerrain *terrain = files_.GetStreamedTerrain();
    if (!terrain) return;
    for (Viewer &viewer : viewers_) {
        viewer.terrainViewer = terrain->AddViewer();
        MoveLinkedViewers(viewer);
    }
}

void SceneLoader::RegisterNavigationViewers() {
    // Even if there is no new navigation the waiting tasks must go, as their segments were created
    // by the old one.
    nodes_.DropNavigationTasks();
    IStreamedNavigation *navigation = files_.GetStreamedNavigation();
    if (!navigation) return;
    for (Viewer &viewer : viewers_) {
        viewer.navigationViewer = navigation->AddViewer();
        MoveLinkedViewers(viewer);
    }
}

void SceneLoader::UpdateViewer(int32_t id, const Vector3 &position) {
    Viewer *viewer = FindViewer(id);
    if (!viewer) return LogError("viewer not found: id == %d", id);
    // The comparison is with the last accepted position, so tiny steps add up until they count as
    // a move.
    if (viewer->position && viewer->position->IsEqual(position, math3d::kTolerance)) return;
    viewer->position = position;
    RequestAround(*viewer, false);
}

void SceneLoader::GetViewerPosition(int32_t id, Vector3 &out) {
    // A viewer without a position is reported as far away on x and z. For an unknown id, out stays
    // as it was.
    if (const Viewer *viewer = FindViewer(id)) out = viewer->position.value_or(Vector3{FLT_MAX, 0, FLT_MAX});
}

void SceneLoader::SetViewRange(int32_t id, float range, int32_t lod) {
    if (lod != 0) {
        // Shared by all viewers, so the id plays no part. Nothing is requested here: the new range
        // counts when a viewer next enters another chunk or is refreshed.
        coarseRange_ = range;
        return;
    }
    Viewer *viewer = FindViewer(id);
    if (!viewer || !Differs(viewer->range, range)) return;
    viewer->range = range;
    // The terrain follows the view range, so SetTerrainRange has to be called afterwards if it
    // shall differ.
    viewer->terrainRange = range;
    RequestAround(*viewer, true);
}

float SceneLoader::GetViewRange(int32_t id, int32_t lod) {
    const Viewer *viewer = FindViewer(id);
    return lod != 0 ? coarseRange_ : viewer ? viewer->range : 0;
}

void SceneLoader::SetTerrainRange(int32_t id, float range) {
    Viewer *viewer = FindViewer(id);
    if (!viewer || !Differs(viewer->terrainRange, range)) return;
    viewer->terrainRange = range;
    RequestAround(*viewer, true);
}

float SceneLoader::GetTerrainRange(int32_t id) { return FindViewer(id) ? FindViewer(id)->terrainRange : 0; }

void SceneLoader::RefreshViewers() {
    for (size_t i = 0; i < viewers_.size(); ++i) RequestAround(viewers_[i], true);
}

// --- Requests

void SceneLoader::MoveLinkedViewers(const Viewer &viewer) const {
    // If the grid has no chunk for the position, the terrain and navigation viewers stay where
    // they were.
    if (!viewer.position || !grid_.WorldToChunk(*viewer.position, 0)) return;
    if (IStreamedNavigation *navigation = files_.GetStreamedNavigation())
        navigation->MoveViewer(viewer.navigationViewer, *viewer.position, viewer.range);
    if (IStreamedTerrain *terrain = files_.GetStreamedTerrain())
        terrain->MoveViewer(viewer.terrainViewer, *viewer.position, viewer.terrainRange);
}

// Scene files are checked by exact position at each move. Chunks are checked only if the viewer
// has entered another one or isForced is set, which keeps small moves cheap.
void SceneLoader::RequestAround(Viewer &viewer, bool isForced) {
    if (!viewer.position) return;
    GraphOperation operation;
    MoveLinkedViewers(viewer);
    const std::optional<ChunkId> chunk = grid_.WorldToChunk(*viewer.position, 0);
    // The exchange has to stand first: behind isForced, a forced call would skip it and not store
    // the new chunk.
    const bool isElsewhere = std::exchange(viewer.chunk, chunk) != chunk || isForced;
    if (!isElsewhere && sceneFiles_.empty()) return;

    const auto keep = [&](StreamKind kind, const AABB &region) { viewer.kept[size_t(kind)] = region; };
    keep(StreamKind::File, CubeAround(*viewer.position, viewer.range));
    if (isElsewhere) {
        const std::optional<ChunkId> coarse = grid_.WorldToChunk(*viewer.position, 1);
        const AABB nowhere = AABB().SetEmpty();
        // Outside the grid the region is empty, so that this viewer keeps no chunks.
        keep(StreamKind::Chunk, chunk ? grid_.GetKeptRegion(*chunk, viewer.range) : nowhere);
        keep(StreamKind::CoarseChunk, coarse ? grid_.GetKeptRegion(*coarse, coarseRange_) : nowhere);
    }

    // Cached nodes that are needed have to return first. Otherwise the nodes that leave would push them out of the
    // cache.
    const Viewer asking = viewer;
    RequestFiles(asking);
    if (!isElsewhere) return DropFiles();
    RequestChunks(asking);
    DropUnneeded();
}

bool SceneLoader::IsNeeded(const AABB &box, StreamKind kind) const {
    return std::ranges::any_of(viewers_,
                               [&](const Viewer &viewer) { return viewer.kept[size_t(kind)].Intersects(box); });
}

// Only affects scene files. Chunks stay until a viewer enters another chunk.
void SceneLoader::DropFiles() {
    nodes_.Keep([&](const AABB &box, StreamKind kind) { return kind != StreamKind::File || IsNeeded(box, kind); });
}

void SceneLoader::DropUnneeded() {
    nodes_.Keep([&](const AABB &box, StreamKind kind) { return IsNeeded(box, kind); });
    // The coarse model has to show its part again for a chunk that has just gone.
    UpdateLodParts();
}

void SceneLoader::RequestFiles(const Viewer &viewer) {
    for (const NodeSource &file : sceneFiles_)
        if (file.GetWorldBox().Intersects(viewer.kept[size_t(StreamKind::File)]) && !nodes_.IsChunkLoaded(file.name))
            nodes_.Request(file, AsyncPriority::Mid);
}

void SceneLoader::RequestChunks(const Viewer &viewer) {
    if (const std::optional<ChunkId> coarse = grid_.WorldToChunk(*viewer.position, 1))
        RequestRings(*coarse, coarseRange_);
    if (viewer.chunk) RequestRings(*viewer.chunk, viewer.range);
}

void SceneLoader::RequestRings(const ChunkId &center, float range) {
    for (const ChunkId &chunk : grid_.ListAround(center, range))
        if (!nodes_.IsChunkLoaded(chunk.GetName()))
            nodes_.Request(DescribeChunk(chunk), chunk == center ? AsyncPriority::High : AsyncPriority::Mid);
}

// --- Chunks

NodeSource SceneLoader::DescribeChunk(const ChunkId &chunk) const {
    // The placement puts the node at the centre of the chunk, so the box lies around zero and is
    // made with half the size: 100 for a chunk size of 200.
    NodeSource source = {
        .name = chunk.GetName(), .localBox = CubeAround({}, grid_.GetSize(chunk.lod) / 2), .chunk = chunk};
    source.path = JoinPath(files_.GetContentPath(), source.name + ".scn");
    Transform{grid_.GetCenter(chunk)}.ToMatrix(source.placement);
    return source;
}

SceneNode *SceneLoader::GetChunkNode(const ChunkId &chunk, bool create) {
    const auto isInside = [](int32_t number) { return number > -ChunkGrid::kReach && number < ChunkGrid::kReach; };
    if (!isInside(chunk.x) || !isInside(chunk.z)) return nullptr;
    SceneNode *node = nodes_.FindInUse(chunk.GetName());
    // A chunk that the grid already has gets no empty node, even if create is set. The result is
    // then null until its own node is in use.
    if (!node && create && !grid_.HasChunk(chunk)) {
        common::Held<SceneNode> empty(new SceneNode(chunk.GetName().c_str()));
        empty->chunkX = chunk.x, empty->chunkZ = chunk.z;
        empty->SetWorldPosition(grid_.GetCenter(chunk));
        empty->SetBounding(CubeAround({}, grid_.GetSize(0)), BoundsSpace::Local);
        node = nodes_.AttachChunkNode(std::move(empty));
    }
    if (node) grid_.SetChunkFlag(chunk, true);
    return node;
}

// The coarse parts come first, because the navigation below may have to wait for the ground and
// return early.
void SceneLoader::OnAttached(SceneNode &node) {
    UpdateLodParts();
    AABB box = node.GetBounding(BoundsSpace::World);
    const IStreamedTerrain *terrain = files_.GetLandTerrain();
    if (terrain && node.lod == 0 && terrain->HasChunk(node.chunkX, node.chunkZ)) {
        // The terrain requests this when its own chunk is loaded.
        const std::optional<AABB> ground = terrain->GetChunkBox(node.chunkX, node.chunkZ);
        if (!ground) return;
        box = Joined(box, *ground);
    }
    RebuildNavigation(box);
}

// A coarse model has a sub-mesh for each chunk that it replaces, with the name of that chunk.
void SceneLoader::UpdateLodParts() {
    constexpr uint32_t kMaxParts = 9;
    if (!grid_.HasCoarseLevel()) return;
    const IStreamedTerrain *terrain = files_.GetLandTerrain();
    // A chunk is present if its node is in use, or if the grid has no such chunk and its ground is
    // loaded. While a chunk of the grid is still loading, its coarse part stays visible, even if
    // the ground is there.
    const auto isPresent = [&](const ChunkId &chunk) {
        return nodes_.FindInUse(chunk.GetName()) ||
               (terrain && !grid_.HasChunk(chunk) && terrain->GetChunkBox(chunk.x, chunk.z));
    };
    static_cast<SceneRoot *>(scene_.GetRootNode())->ForEachSceneNode([&](const SceneNode &node) {
        // The test of lod ends the loop at once for nodes that are not coarse.
        for (uint32_t i = 0; node.lod == 1 && node.GetChild(i); ++i) {
            IModel *model = AsModel(node.GetChild(i)->GetObject());
            if (!model || model->GetSubmeshCount() > kMaxParts) continue;
            for (uint32_t part = 0; part < model->GetSubmeshCount(); ++part)
                if (const std::optional<ChunkId> chunk = ChunkId::ParseChunkName(model->GetSubmeshName(part)))
                    model->SetSubmeshVisible(part, !isPresent(*chunk));
        }
    });
}

// Does nothing unless the scene has streamed navigation and builds it automatically. Create also
// returns null if the navigation has no tile sizes.
void SceneLoader::RebuildNavigation(const AABB &box) {
    IStreamedNavigation *navigation = files_.GetStreamedNavigation();
    if (!navigation || !scene_.GetDetourAutoBuild()) return;
    if (DetourBuildingTask *task =
            DetourBuildingTask::Create(*navigation, box, files_.GetOrigin(), scene_.GetDetourColor()))
        nodes_.SubmitNavigation(common::Held<DetourBuildingTask>(task));
}

} // namespace kivo::world
