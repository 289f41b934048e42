#pragma once

#include "engine/terrain/AsyncChunkLoading.h"
#include "engine/terrain/ChunkLod.h"

#include <chrono>
#include <deque>

namespace kivo::terrain {

// Keeps the chunks around a terrain's viewers in its scene, and a few that have just left at hand. Main thread only.
class ChunkStream {
public:
    struct Viewer {
        int id = 0;
        float distance = 800;
        std::optional<ChunkId> cell; // none: it is nowhere, and covers nothing
        int radius = 0;              // as it was last served: it asks for radius - 1 rings
    };

    static constexpr size_t kCacheSize = 9;
    using Clock = std::chrono::steady_clock;
    // Chunks that arrive may take so long at once, though one comes in any case, and then a third of all time: a game
    // that has fallen behind makes several steps for each frame that it draws.
    static constexpr std::chrono::milliseconds kLongestWork{4};
    static constexpr int kRest = 2; // times as long as the work before it

    // Both outlive it; the file is not read before Open.
    ChunkStream(world::IScene &scene, const TerrainFile &file) : scene_(scene), file_(file) {}
    // `path` is the terrain's, without an extension.
    void Open(const std::string &path, std::shared_ptr<TerrainStyle> style);
    // Where the middle of chunk (0, 0) lies. Those that are there stay.
    void SetOrigin(const math3d::Vector3 &origin) { origin_ = origin; }
    const math3d::Vector3 &GetOrigin() const { return origin_; }

    // Hot.
    ChunkLod *FindActive(ChunkId chunk) const {
        const uint32_t column = uint32_t(chunk.column) + side_ / 2, row = uint32_t(chunk.row) + side_ / 2;
        return column < side_ && row < side_ ? activeGrid_[row * side_ + column] : nullptr;
    }
    // Under the world's (x, z). Hot.
    ChunkLod *FindActiveAt(const math3d::Vector2 &place) const {
        const float column = (place.x - origin_.x) * slotsPerUnit_ + originSlot_,
                    row = (place.y - origin_.z) * slotsPerUnit_ + originSlot_;
        const auto side = float(int(side_));
        return column >= 0 && column < side && row >= 0 && row < side
                   ? activeGrid_[uint32_t(int(row)) * side_ + uint32_t(int(column))]
                   : nullptr;
    }
    // In the order of their coming.
    std::span<ChunkLod *const> GetActive() const { return active_; }
    // The scene tells of each chunk that enters or leaves it, whoever has caused that.
    bool OnEnter(ChunkLod &chunk);
    bool OnLeave(ChunkLod &chunk);

    int AddViewer();
    void RemoveViewer(Viewer &viewer);
    // Null, with an error line, when there is none.
    Viewer *FindViewer(int id);
    // Does nothing unless it has come to another cell or radius. Both answer whether the active chunks may be others.
    bool MoveViewer(Viewer &viewer, std::optional<ChunkId> cell, float distance);
    // Takes over loads that have ended, in the order of their requests.
    bool CompleteLoads();
    float GetProgress() const { return requested_ ? float(requested_ - loads_.size()) / float(requested_) : 1; }

    // Viewers ask again at their next move, or here.
    void UnloadAll();
    void AskAgain();

private:
    enum class State : uint8_t { Absent, Pending, Active, Cached };

    size_t GetSlot(ChunkId chunk) const {
        return size_t(chunk.row + int(side_ / 2)) * side_ + size_t(chunk.column + int(side_ / 2));
    }
    // By some viewer, if that reached `margin` rings farther than it asks.
    bool IsCovered(ChunkId chunk, int margin) const;
    void RequestAround(const Viewer &viewer);
    void Request(ChunkId chunk, common::AsyncPriority priority);
    void DropUncovered();
    // Both tell the scene that ways have come or gone with the ground.
    void Activate(common::Held<ChunkLod> chunk);
    common::Held<ChunkLod> Deactivate(ChunkLod &chunk);
    void Cache(common::Held<ChunkLod> chunk);

    world::IScene &scene_;
    const TerrainFile &file_;
    std::string path_;
    std::shared_ptr<TerrainStyle> style_;

    math3d::Vector3 origin_;
    float slotsPerUnit_ = 0, originSlot_ = 0;
    uint32_t side_ = 0; // of these two
    std::vector<ChunkLod *> activeGrid_;
    std::vector<State> states_;
    std::vector<ChunkLod *> active_;
    std::deque<common::Held<ChunkLod>> cache_; // the oldest first
    std::deque<common::Held<AsyncChunkLoading>> loads_;
    size_t requested_ = 0; // since nothing was on its way
    Clock::time_point restEnd_;
    std::vector<Viewer> viewers_ = {{}};
    bool isStale_ = false; // all has been unloaded since the viewers last asked
};

} // namespace kivo::terrain
