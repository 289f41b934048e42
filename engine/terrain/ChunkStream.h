#pragma once

#include "engine/terrain/AsyncChunkLoading.h"
#include "engine/terrain/ChunkLod.h"

#include <chrono>
#include <deque>

namespace kivo::terrain {

// Keeps the chunks around a terrain's viewers in its scene, and caches a few that have just left. Main thread only.
class ChunkStream {
public:
    struct Viewer {
        int id = 0;
        float distance = 800;
        std::optional<ChunkId> cell; // empty: the viewer has no position, and needs no chunks
        int radius = 0;              // of the last request, which covered radius - 1 rings
    };

    static constexpr size_t kCacheSize = 9;
    using Clock = std::chrono::steady_clock;
    // How long an update may take to add loaded chunks. At least one is always added. Then there is a pause of kRest
    // times that duration, so that this takes at most a third of the time: a game that has fallen behind makes several
    // updates per drawn frame.
    static constexpr std::chrono::milliseconds kMaxWork{4};
    static constexpr int kRest = 2; // relative to the duration of the work before

    // Both must outlive this. The file is not used before Open.
    ChunkStream(world::IScene &scene, const TerrainFile &file) : scene_(scene), file_(file) {}
    // `path` is the terrain's, without an extension.
    void Open(const std::string &path, std::shared_ptr<TerrainStyle> style);
    // Sets the center of chunk (0, 0). Active chunks do not move.
    void SetOrigin(const math3d::Vector3 &origin) { origin_ = origin; }
    const math3d::Vector3 &GetOrigin() const { return origin_; }

    // Hot path.
    ChunkLod *FindActive(ChunkId chunk) const {
        const uint32_t column = uint32_t(chunk.column) + side_ / 2, row = uint32_t(chunk.row) + side_ / 2;
        return column < side_ && row < side_ ? activeGrid_[row * side_ + column] : nullptr;
    }
    // `position` is x and z in world space. Hot path.
    ChunkLod *FindActiveAt(const math3d::Vector2 &position) const {
        const float column = (position.x - origin_.x) * slotsPerUnit_ + originSlot_,
                    row = (position.y - origin_.z) * slotsPerUnit_ + originSlot_;
        const auto side = float(int(side_));
        return column >= 0 && column < side && row >= 0 && row < side
                   ? activeGrid_[uint32_t(int(row)) * side_ + uint32_t(int(column))]
                   : nullptr;
    }
    // In the order in which they became active.
    std::span<ChunkLod *const> GetActive() const { return active_; }
    // The scene calls these for each chunk that enters or leaves it, whatever the cause.
    bool OnEnter(ChunkLod &chunk);
    bool OnLeave(ChunkLod &chunk);

    int AddViewer();
    void RemoveViewer(Viewer &viewer);
    // Logs an error and returns null if there is no such viewer.
    Viewer *FindViewer(int id);
    // Does nothing if the cell and the radius are the same as before. Like CompleteLoads, returns whether the active
    // chunks may have changed.
    bool MoveViewer(Viewer &viewer, std::optional<ChunkId> cell, float distance);
    // Takes over finished loads, in the order in which they were requested.
    bool CompleteLoads();
    float GetProgress() const { return requested_ ? float(requested_ - loads_.size()) / float(requested_) : 1; }

    // After UnloadAll, chunks are requested again when a viewer moves, or by RequestChunksAgain.
    void UnloadAll();
    void RequestChunksAgain();

private:
    enum class State : uint8_t { Absent, Pending, Active, Cached };

    size_t GetSlot(ChunkId chunk) const {
        return size_t(chunk.row + int(side_ / 2)) * side_ + size_t(chunk.column + int(side_ / 2));
    }
    // Whether a viewer needs the chunk, or would need it if its radius were larger by `margin` rings.
    bool IsCovered(ChunkId chunk, int margin) const;
    void RequestAround(const Viewer &viewer);
    void Request(ChunkId chunk, common::AsyncPriority priority);
    void DropUncovered();
    // Both also update the scene's navigation mesh in the area of the chunk.
    void Activate(common::Held<ChunkLod> chunk);
    common::Held<ChunkLod> Deactivate(ChunkLod &chunk);
    void Cache(common::Held<ChunkLod> chunk);

    world::IScene &scene_;
    const TerrainFile &file_;
    std::string path_;
    std::shared_ptr<TerrainStyle> style_;

    math3d::Vector3 origin_;
    float slotsPerUnit_ = 0, originSlot_ = 0;
    uint32_t side_ = 0; // of the next two grids
    std::vector<ChunkLod *> activeGrid_;
    std::vector<State> states_;
    std::vector<ChunkLod *> active_;
    std::deque<common::Held<ChunkLod>> cache_; // the oldest first
    std::deque<common::Held<AsyncChunkLoading>> loads_;
    size_t requested_ = 0; // since there were last no loads
    Clock::time_point restEnd_;
    std::vector<Viewer> viewers_ = {{}};
    bool isStale_ = false; // UnloadAll has been called since the viewers last requested chunks
};

} // namespace kivo::terrain
