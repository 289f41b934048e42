#pragma once

#include "engine/common/memory/Held.h"
#include "engine/detour/mesh/TileSet.h"
#include "engine/loading/AsyncRecordTask.h"

#include <map>
#include <set>

namespace kivo::detour {

// Reads and checks one tile on the loader thread.
class TileLoadingTask final : public common::AsyncRecordTask {
public:
    TileLoadingTask(const std::string &folder, Cell cell);

    std::optional<TileData> tile; // empty if loading has failed

    void Execute() override;
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return folder_; }

private:
    const common::SharedString folder_;
    const Cell cell_;
};

// Keeps the tiles around viewers in a mesh, and loads them from a folder. Main thread only.
class TileStream {
public:
    // `tiles` must outlive the stream. Only names of tiles in the first layer are used.
    TileStream(TileSet &tiles, float tileSize, std::string folder, std::span<const std::string> names);

    // Adds the viewer if it is new. Requests the tiles in the square around it, and removes those that no viewer needs.
    void UpdateViewer(uint32_t id, const Vector3 &position, float range);
    void RemoveViewer(uint32_t id);
    void CollectLoadedTiles();
    bool IsLoading() const { return !loads_.empty(); }

private:
    bool IsCovered(Cell cell) const;
    void Request(const CellRange &square);
    void DropUncovered();

    TileSet &tiles_;
    const float tileSize_;
    const std::string folder_;
    std::set<Cell> stored_;
    std::map<uint32_t, CellRange> viewers_;
    std::map<Cell, common::Held<TileLoadingTask>> loads_;
};

} // namespace kivo::detour
