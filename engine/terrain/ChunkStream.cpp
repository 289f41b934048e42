/*
 * Loads, activates and caches chunks as viewers move over the grid, with one state per grid slot
 * to keep a chunk from being loaded twice. MoveViewer requests what is missing and then drops what
 * no viewer covers, while CompleteLoads turns finished loads into active or cached chunks.
 * Activate and Deactivate do not touch the list and grid of active chunks themselves: the scene
 * reports back through OnEnter and OnLeave, which do. OnEnter accepts a chunk only if its slot is
 * Absent, so the slot must be reset before a chunk is activated.
 */
#include "engine/terrain/ChunkStream.h"

#include "engine/loading/RecordData.h"
#include "engine/world/scenefile/ISceneFiles.h"
#include "engine/world/scenefile/RingOrder.h"

namespace kivo::terrain {

using common::AsyncPriority;
using common::Held;

namespace {

// Shared by all terrains, so that an id from AddViewer is not valid in two of them. The first is
// 1, because each stream starts with a viewer 0.
int g_lastViewerId = 0;

// Larger than any grid, but a cell plus a radius still fits into an int.
constexpr float kMaxRadius = 1e9f;

} // namespace

void ChunkStream::Open(const std::string &path, std::shared_ptr<TerrainStyle> style) {
    path_ = path;
    style_ = std::move(style);
    side_ = uint32_t(file_.gridSize);
    slotsPerUnit_ = 1 / file_.GetChunkSize();
    // The half is there because the origin is the center of chunk (0, 0), not its corner. With 8
    // slots of size 100 this is 4.5: x = 0 falls into slot 4, x = -50 gives 4.0 and still does,
    // and x = -51 falls into slot 3.
    originSlot_ = float(side_ / 2) + 0.5f;
    activeGrid_.resize(side_ * side_);
    states_.resize(side_ * side_);
}

bool ChunkStream::OnEnter(ChunkLod &chunk) {
    if (!file_.IsPresent(chunk.GetId()) || states_[GetSlot(chunk.GetId())] != State::Absent) return false;
    activeGrid_[GetSlot(chunk.GetId())] = &chunk;
    states_[GetSlot(chunk.GetId())] = State::Active;
    active_.push_back(&chunk);
    return true;
}

bool ChunkStream::OnLeave(ChunkLod &chunk) {
    // A chunk that OnEnter refused is not in the list. Its slot may belong to another chunk, so it
    // must stay as it is.
    if (!std::erase(active_, &chunk)) return false;
    activeGrid_[GetSlot(chunk.GetId())] = nullptr;
    states_[GetSlot(chunk.GetId())] = State::Absent;
    return true;
}

// --- Viewers

int ChunkStream::AddViewer() {
    // The new viewer has no cell yet, so it requests nothing until MoveViewer gives it one.
    viewers_.push_back({++g_lastViewerId, viewers_.empty() ? Viewer().distance : viewers_.front().distance});
    return g_lastViewerId;
}

void ChunkStream::RemoveViewer(Viewer &viewer) {
    // The last viewer takes the free place, so pointers from FindViewer must not be kept across
    // this call.
    viewer = viewers_.back();
    viewers_.pop_back();
    DropUncovered();
}

ChunkStream::Viewer *ChunkStream::FindViewer(int id) {
    const auto found = std::ranges::find(viewers_, id, &Viewer::id);
    if (found != viewers_.end()) return &*found;
    common::LogError("Invalid viewer in terrain %d", id);
    return nullptr;
}

bool ChunkStream::MoveViewer(Viewer &viewer, std::optional<ChunkId> cell, float distance) {
    viewer.distance = distance;
    // A distance of 250 with chunks of 100 gives radius 3, which is the viewer's chunk and 2 rings
    // around it. The limit applies before the conversion, because a float too large for an int has
    // no defined result.
    const int radius = distance > 0 ? int(std::min(std::ceil(distance / file_.GetChunkSize()), kMaxRadius)) : 0;
    if (cell == viewer.cell && radius == viewer.radius && !isStale_) return false;
    // Stored before the requests, because IsCovered and RequestChunksAgain read the viewers from
    // the list.
    viewer.cell = cell;
    viewer.radius = radius;
    // First take the needed chunks from the cache: the chunks that leave would push them out.
    isStale_ ? RequestChunksAgain() : RequestAround(Viewer(viewer));
    DropUncovered();
    return true;
}

bool ChunkStream::IsCovered(ChunkId chunk, int margin) const {
    return std::ranges::any_of(viewers_, [&](const Viewer &viewer) {
        // Rings are squares, so the larger of the two offsets counts. With radius 3, an offset of
        // (2, -2) is covered and (3, 0) is not, unless the margin is 1. This must agree with the
        // rings that RequestAround loads.
        const int reach = std::max(viewer.radius + margin, 1); // it always needs its own chunk
        return viewer.cell &&
               std::max(std::abs(chunk.column - viewer.cell->column), std::abs(chunk.row - viewer.cell->row)) < reach;
    });
}

// --- Loading

void ChunkStream::RequestAround(const Viewer &viewer) {
    if (!viewer.cell) return;
    const ChunkId center = *viewer.cell;
    const int rings = std::max(viewer.radius - 1, 0);
    const ChunkRange grid = file_.GetGridRange();
    std::vector<ChunkId> wanted;
    // Limited to the grid, so that a huge radius costs no more than a scan of the whole grid. The
    // ends are included.
    for (int row = std::max(center.row - rings, grid.rowBegin); row <= std::min(center.row + rings, grid.rowEnd); ++row)
        for (int column = std::max(center.column - rings, grid.columnBegin);
             column <= std::min(center.column + rings, grid.columnEnd); ++column)
            if (file_.IsPresent({column, row}) && !FindActive({column, row})) wanted.push_back({column, row});
    // Loads are taken over in the order of the requests, so this is also the order in which new
    // chunks appear.
    std::ranges::sort(wanted, {}, [&](ChunkId chunk) {
        return world::GetRingTurn(chunk.column - center.column, chunk.row - center.row);
    });
    for (const ChunkId chunk : wanted) Request(chunk, chunk == center ? AsyncPriority::High : AsyncPriority::Mid);
}

void ChunkStream::Request(ChunkId chunk, AsyncPriority priority) {
    // Pending and active chunks need nothing, so viewers may overlap. If a pending load was
    // cancelled, DropUncovered restores it.
    State &state = states_[GetSlot(chunk)];
    if (state == State::Cached) {
        const auto entry = std::ranges::find(cache_, chunk, &ChunkLod::GetId);
        Held<ChunkLod> cached = std::move(*entry);
        cache_.erase(entry);
        // Before Activate, or OnEnter would refuse the chunk. If the activation fails, the slot is
        // then free for another request.
        state = State::Absent;
        Activate(std::move(cached));
    } else if (state == State::Absent) {
        state = State::Pending;
        ++requested_;
        loads_.emplace_back(
            new AsyncChunkLoading(chunk, path_ + ChunkLod::GetNameOf(chunk) + ".chunk", file_.dimension));
        loads_.back()->priority = priority;
        loads_.back()->StartLoad();
    }
}

bool ChunkStream::CompleteLoads() {
    const auto start = Clock::now();
    if (loads_.empty() || common::RecordOrReplay(start < restEnd_)) return false;
    bool isAnyTaken = false;
    while (!loads_.empty() && !(isAnyTaken && common::RecordOrReplay(Clock::now() >= start + kMaxWork))) {
        const int32_t progress = loads_.front()->GetProgress();
        // Larger values mean that the load is not finished. Later loads have to wait for it even
        // if they are done, which keeps the order.
        if (progress > AsyncChunkLoading::kDone) break;
        isAnyTaken = true;
        const ChunkId id = loads_.front()->GetChunk();
        std::unique_ptr<ChunkData> data = progress == AsyncChunkLoading::kDone ? loads_.front()->TakeData() : nullptr;
        loads_.pop_front();
        // Activate and Request both need an absent slot. After a failed load it stays absent, so a
        // later request tries again.
        states_[GetSlot(id)] = State::Absent;
        if (data) {
            Held<ChunkLod> chunk(new ChunkLod(id, file_.GetChunkSize(), std::move(data)));
            IsCovered(id, 1) ? Activate(std::move(chunk)) : Cache(std::move(chunk));
        } else if (progress == AsyncChunkLoading::kCancelled && IsCovered(id, 0)) {
            // The viewer has come back, but the loader had already skipped the cancelled task.
            Request(id, AsyncPriority::High);
        }
    }
    // The next batch then starts with a progress of 0 instead of counting the chunks of this one.
    if (loads_.empty()) requested_ = 0;
    if (isAnyTaken) restEnd_ = Clock::now() + kRest * (Clock::now() - start);
    return isAnyTaken;
}

void ChunkStream::Activate(Held<ChunkLod> chunk) {
    const ChunkId id = chunk->GetId();
    if (!chunk->InitRenderResources(style_))
        return common::LogError("Unable to init chunk(%d, %d) rendering resource", id.column, id.row);
    // Also needed for a chunk from the cache, since the settings may have changed while it was
    // there.
    chunk->Restyle();
    world::ISpaceNode *node = scene_.AddObject(chunk.get());
    if (!node) return;
    // Replaces the position that OnAttach has set, and must precede the update of the navigation
    // mesh, which uses the final box.
    node->SetWorldPosition(origin_ + chunk->GetHome());
    // The node owns the chunk from here on. On the earlier returns, the handle still frees it.
    chunk.release();
    scene_.GetFiles().RebuildDetourArea(node->GetBounding(world::BoundsSpace::World));
}

// --- Unloading

void ChunkStream::DropUncovered() {
    for (size_t i = 0; i < active_.size();) {
        ChunkLod *chunk = active_[i];
        if (IsCovered(chunk->GetId(), 0)) {
            ++i;
            continue;
        }
        // The index stays, because OnLeave has removed this entry and the next one has moved up.
        Cache(Deactivate(*chunk));
    }
    // Cancels the loads that are not needed anymore, and restores those that are needed again. A load that has begun is
    // always finished.
    for (const Held<AsyncChunkLoading> &load : loads_) load->cancelled = !IsCovered(load->GetChunk(), 1);
}

Held<ChunkLod> ChunkStream::Deactivate(ChunkLod &chunk) {
    world::ISpaceNode &node = *chunk.GetSpaceNode();
    // Read while the node still exists, for the update after the chunk has left.
    const AABB ground = node.GetBounding(world::BoundsSpace::World);
    node.DetachObject();
    node.Release();
    scene_.GetFiles().RebuildDetourArea(ground);
    return Held<ChunkLod>(&chunk);
}

void ChunkStream::Cache(Held<ChunkLod> chunk) {
    // Evicts the chunk that has been here longest. Its slot must become absent, or Request would
    // look for it in the cache in vain.
    if (cache_.size() == kCacheSize) {
        states_[GetSlot(cache_.front()->GetId())] = State::Absent;
        cache_.pop_front();
    }
    states_[GetSlot(chunk->GetId())] = State::Cached;
    cache_.push_back(std::move(chunk));
}

// Drops the chunks that Deactivate returns instead of caching them. Pending loads go on, and
// CompleteLoads still takes them over.
void ChunkStream::UnloadAll() {
    while (!active_.empty()) Deactivate(*active_.back());
    cache_.clear();
    std::ranges::replace(states_, State::Cached, State::Absent);
    isStale_ = true;
}

void ChunkStream::RequestChunksAgain() {
    isStale_ = false;
    // The index and the copy stay valid even if the list of viewers changes during a request,
    // which a reference would not.
    for (size_t i = 0; i < viewers_.size(); ++i) RequestAround(Viewer(viewers_[i]));
}

} // namespace kivo::terrain
