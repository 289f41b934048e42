/*
 * Does the slow work of streaming in Execute and the work on the scene in Finish. A scene file is
 * read first, then built in slices until Finish returns true, with a second Execute in between if
 * its collision has to be finalised; TakeNode then hands over the node. A navigation task builds a
 * segment and merges it in one call of Finish. Both report through progress_, where 0 means done
 * and -1 means failed.
 */
#include "engine/world/scenefile/SceneTasks.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/loading/RecordData.h"
#include "engine/world/scene/SceneListeners.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/NodeCollision.h"

#include <cmath>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr int32_t kSceneRecord = 7;

// Enlarges the box to whole tiles, which start at the origin and have no limit in height.
AABB SnapToNavTiles(const AABB &box, const Vector3 &origin, float tile) {
    const float sky = AABB().SetEmpty().half.y;
    // With tiles of 32 and an origin of 100, a box from 110 to 150 covers tiles 0 and 1: floor(10
    // / 32) = 0 and ceil(50 / 32) = 2, which gives 100 to 164. The tile size must be above zero.
    const Vector3 min = (box.min - origin) / tile, max = (box.max - origin) / tile;
    return Moved(BoxBetween({std::floor(min.x) * tile, -sky, std::floor(min.z) * tile},
                            {std::ceil(max.x) * tile, sky, std::ceil(max.z) * tile}),
                 origin);
}

} // namespace

SceneAsyncTask::SceneAsyncTask() {
    progress_ = SceneUnserializer::kNotBegun;
    recordDataType_ = kSceneRecord;
    priority = common::AsyncPriority::Mid;
}

AABB NodeSource::GetWorldBox() const {
    AABB box = localBox;
    box.Transform(placement);
    return box;
}

// Any lod other than 0 counts as coarse.
StreamKind NodeSource::GetKind() const {
    return !chunk ? StreamKind::File : chunk->lod == 0 ? StreamKind::Chunk : StreamKind::CoarseChunk;
}

// --- Scene files

SceneLoadingTask::SceneLoadingTask(NodeSource source, bool collectCollision)
    : source_(std::move(source)), path_(source_.path), collectCollision_(collectCollision) {
    worldBox = source_.GetWorldBox();
}

// Runs up to twice. Finish creates builder_, so if there is one, the file has been read and this
// is the second run, for the collision.
void SceneLoadingTask::Execute() {
    if (builder_) {
        builder_->GetCollision()->Finalize();
        return progress_.store(0, std::memory_order_release);
    }
    SceneUnserializer::Options options = {
        .collectCollision = collectCollision_, .progress = &progress_, .cancelled = &cancelled};
    if (source_.chunk) options.chunk = {source_.chunk->x, source_.chunk->z};
    // A cancelled task skips the load and counts as done, so it is not taken for a failure. The
    // release order publishes the contents of file_ to a thread that reads progress_ with acquire.
    progress_.store(cancelled || file_.Load(source_.path, options) ? 0 : -1, std::memory_order_release);
}

bool SceneLoadingTask::Finish(double deadline) {
    if (cancelled || !file_.HasContent()) return true;
    // Created once and kept, so that the next call goes on where the deadline stopped this one.
    if (!builder_) builder_.emplace(file_, source_.placement);
    const SceneBuilder::Result result = builder_->Build(deadline);
    if (result == SceneBuilder::Result::Failed) ReportFailure();
    if (const NodeCollision *collision = builder_->GetCollision(); collision && !collision->IsFinal()) {
        // Has to be set before StartLoad, otherwise it could overwrite the 0 with which Execute
        // reports that it is done.
        progress_ = 1;
        priority = common::AsyncPriority::High;
        StartLoad();
        return false;
    }
    return result != SceneBuilder::Result::Unfinished;
}

common::Held<SceneNode> SceneLoadingTask::TakeNode() {
    common::Held<SceneNode> node = builder_ ? builder_->TakeNode() : nullptr;
    if (!node) return nullptr;
    // The node was built with the placement of the request, which stays unchanged in source_. The
    // moves since then are summed up in movedBy_ and applied here once.
    if (!movedBy_.IsZero()) world::MoveWithScene(*node, movedBy_);
    node->SetName(source_.name.c_str());
    node->fileId = source_.fileId;
    node->SetBounding(source_.localBox, BoundsSpace::Local);
    if (const auto &chunk = source_.chunk) node->chunkX = chunk->x, node->chunkZ = chunk->z, node->lod = chunk->lod;
    return node;
}

void SceneLoadingTask::MoveWithScene(const Vector3 &offset) {
    SceneAsyncTask::MoveWithScene(offset);
    movedBy_ += offset;
}

void SceneLoadingTask::ReportFailure() const { common::LogError("Failed to load scene file: %s", path_.c_str()); }

// --- Navigation

DetourBuildingTask *DetourBuildingTask::Create(IStreamedNavigation &navigation, const AABB &box, const Vector3 &origin,
                                               int32_t detourColor) {
    const std::vector<float> tiles = navigation.GetTileSizes();
    if (tiles.empty()) return nullptr;
    const double start = sys::GetTimeMs();
    // The tiles around the box were built while it was empty, so they have to be built again.
    const float border = navigation.GetTileBorder(), margin = std::max(border, 10.f);
    const AABB reached = Grown(box, {border, 0, border});
    // Grows to whole tiles of each size, so that no tile is built from a part of its area.
    // worldBox stays the smaller box, without tiles and margin.
    AABB bounds = reached;
    for (const float tile : tiles)
        if (tile > 0) bounds = Joined(bounds, SnapToNavTiles(reached, origin, tile));
    auto *task = new DetourBuildingTask;
    task->worldBox = reached;
    task->segment_ =
        navigation.CreateSegment(Grown(bounds, {margin, 10, margin}), Grown(reached, {0, 50, 0}), detourColor);
    common::LogPrint(common::LogLevel::Statistics, "use %f ms to create detour building task",
                     sys::GetTimeMs() - start);
    return task;
}

// Height is ignored, and equal boxes count as covered. On one axis, 0 to 100 replaces 10 to 90,
// but not 50 to 120.
bool DetourBuildingTask::Replaces(const DetourBuildingTask &older) const {
    const AABB &box = older.worldBox;
    return worldBox.min.x <= box.min.x && worldBox.min.z <= box.min.z && worldBox.max.x >= box.max.x &&
           worldBox.max.z >= box.max.z;
}

void DetourBuildingTask::Execute() {
    // A skipped build still ends with progress 0, because a missing segment is the one failure
    // here. Finish then has nothing to merge.
    isBuilt_ = segment_ && !CanSkip();
    if (isBuilt_) segment_->Build();
    progress_.store(segment_ ? 0 : -1, std::memory_order_release);
}

bool DetourBuildingTask::Finish(double) {
    if (common::RecordOrReplay(isBuilt_)) segment_->Merge();
    return true;
}

void DetourBuildingTask::ReportFailure() const {
    const Vector3 &min = worldBox.min, &max = worldBox.max;
    common::LogError("Failed to build detour data: (%f, %f, %f) ~ (%f, %f, %f)", min.x, min.y, min.z, max.x, max.y,
                     max.z);
}

} // namespace kivo::world
