/*
 * Streams stored tiles into a TileSet as viewers move. A viewer whose square of cells changes
 * starts a task for each stored tile that is neither in the mesh nor loading, and tiles outside
 * all squares are removed. The tasks read and check files on the loader thread, and
 * CollectLoadedTiles has to be called repeatedly to put their results into the mesh.
 */
#include "engine/detour/mesh/TileStream.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"

#include <charconv>

namespace kivo::detour {

namespace {

// A positive progress means that the task is not finished; Execute ends with 0 or -1.
constexpr int32_t kTileRecord = 5, kPending = 100;

std::optional<Cell> ParseTileFileName(const std::string &name) {
    const char *end = name.data() + name.size();
    Cell cell;
    if (const char *mark = std::from_chars(name.data(), end, cell.x).ptr; mark != end)
        std::from_chars(mark + 1, end, cell.y);
    // Formatting the cell again rejects all other spellings and layers: "3_-2_0.tile" gives (3,
    // -2), but "03_-2_0.tile" and "3_-2_1.tile" give nothing.
    return GetTileFileName(cell) == name ? std::optional(cell) : std::nullopt;
}

} // namespace

TileLoadingTask::TileLoadingTask(const std::string &folder, Cell cell) : folder_(folder), cell_(cell) {
    priority = common::AsyncPriority::Mid;
    progress_ = kPending;
    recordDataType_ = kTileRecord;
}

void TileLoadingTask::Execute() {
    const std::string path = folder_.c_str() + ('\\' + GetTileFileName(cell_));
    if (const game::FilePtr file = cancelled ? nullptr : common::g_interfaces.resFileSystem->Open(path))
        tile = TileData::FromFile(game::GetBytes(*file), path);
    else if (!cancelled)
        common::LogError("can not read file %s", path.c_str());
    // The release store comes after the write to `tile`, so a thread that acquires this progress
    // also sees the tile.
    progress_.store(tile ? 0 : -1, std::memory_order_release);
}

TileStream::TileStream(TileSet &tiles, float tileSize, std::string folder, std::span<const std::string> names)
    : tiles_(tiles), tileSize_(tileSize), folder_(std::move(folder)) {
    for (const std::string &name : names)
        if (const std::optional<Cell> cell = ParseTileFileName(name)) stored_.insert(*cell);
}

bool TileStream::IsCovered(Cell cell) const {
    return std::ranges::any_of(viewers_, [&](const auto &viewer) { return viewer.second.Contains(cell); });
}

void TileStream::UpdateViewer(uint32_t id, const Vector3 &position, float range) {
    const Cell cell = Cell::At(position, tileSize_);
    // Rounds up to whole cells: a range of 50 with tiles of 20 gives a radius of 3, a square of 7
    // x 7 cells.
    const int radius = Cell::Clamp(std::ceil(range / tileSize_));
    const CellRange square = IsWithinLimits(position)
                                 ? CellRange{{cell.x - radius, cell.y - radius}, {cell.x + radius, cell.y + radius}}
                                 : CellRange();
    if (std::exchange(viewers_[id], square) == square) return;
    Request(square);
    DropUncovered();
}

void TileStream::RemoveViewer(uint32_t id) {
    if (viewers_.erase(id)) DropUncovered();
}

void TileStream::DropUncovered() {
    // Checks every tile in the set, including those that did not come from this stream.
    tiles_.RemoveIf([&](const TileSet::Entry &entry) { return !IsCovered(entry.GetCell()); });
}

// Searches the stored tiles and not the square, which may have far more cells.
void TileStream::Request(const CellRange &square) {
    // Relies on cells being sorted by x first. For a square from (2, 2) to (4, 4), it skips (3, 9)
    // and stops at (5, 0).
    for (auto cell = stored_.lower_bound(square.first); cell != stored_.end() && cell->x <= square.last.x; ++cell) {
        if (!square.Contains(*cell) || tiles_.Has(*cell) || loads_.contains(*cell)) continue;
        loads_.emplace(*cell, new TileLoadingTask(folder_, *cell)).first->second->StartLoad();
    }
}

void TileStream::CollectLoadedTiles() {
    std::erase_if(loads_, [&](const auto &load) {
        const auto &[cell, task] = load;
        if (task->GetProgress() > 0) return false;
        // The viewers may have moved since the request, so a tile that is no longer covered is
        // dropped here.
        if (task->tile && IsCovered(cell)) tiles_.Add(std::move(*task->tile));
        return true;
    });
}

} // namespace kivo::detour
