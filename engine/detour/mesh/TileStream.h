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

    std::optional<TileData> tile; // when it has run well

    void Execute() override;
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return folder_; }

private:
    const common::SharedString folder_;
    const Cell cell_;
};

// Keeps the tiles of a folder around viewers in a mesh. Main thread only.
class TileStream {
public:
    // The tiles outlive it. Only the names of the first layer count.
    TileStream(TileSet &tiles, float tileSize, std::string folder, std::span<const std::string> names);

    // One that it does not know is added. Asks for the square around it, and drops what no viewer covers.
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
