/*
 * Keeps a Detour mesh and a flat list of its tiles in step: a successful Add extends both and
 * raises the revision. A finished build enters through Take, which removes outdated tiles, adds
 * the new ones and records the source hashes last. The hashes and the list of built regions tell
 * it which cells to leave alone.
 */
#include "engine/detour/mesh/TileSet.h"

#include "engine/common/log/LogOnce.h"
#include "engine/math3d/Components.h"

namespace kivo::detour {

std::unique_ptr<TileSet> TileSet::Create(const dtNavMeshParams &params) {
    std::unique_ptr<TileSet> set(new TileSet);
    return dtStatusSucceed(set->mesh_.init(&params)) ? std::move(set) : nullptr;
}

bool TileSet::Add(TileData tile, dtTileRef wanted) {
    const dtTileRef added = tile.MoveInto(mesh_, wanted);
    if (added == 0) return false;
    // The mesh owns the bytes now, so the cell is read from the mesh's tile. The bounds are
    // members of TileData itself.
    tiles_.push_back({tile.GetMin(), tile.GetMax(), mesh_.getTileByRef(added)});
    OnChanged(tiles_.back().GetCell());
    ++revision_;
    return true;
}

void TileSet::Take(BuiltTiles built) {
    // An equal gathering is not newer. If regions were built at 5 and 7, a result of 6 yields only
    // in the second one.
    const auto isNewer = [&](Cell cell) {
        return std::ranges::any_of(regions_, [&](const auto &region) {
            return region.second > built.gathering && region.first.Contains(cell);
        });
    };
    const auto isKept = [&](Cell cell) {
        const auto source = built.sources.find(cell);
        return (source != built.sources.end() && IsBuiltFrom(cell, source->second)) || isNewer(cell);
    };
    RemoveIf([&](const Entry &entry) {
        return entry.tile->header->layer == 0 && built.region.Contains(entry.GetCell()) && !isKept(entry.GetCell());
    });
    bool isFull = false;
    for (TileData &tile : built.tiles) {
        const Cell cell = tile.GetCell();
        if (isKept(cell) || Add(std::move(tile))) continue;
        common::LogError("Unable to add tile: (%d, %d)", cell.x, cell.y);
        // Without a hash, IsBuiltFrom does not report the cell as up to date.
        built.sources.erase(cell);
        isFull |= std::ssize(tiles_) >= mesh_.getMaxTiles();
    }
    if (isFull)
        common::LogErrorOnce("detour: this terrain needs more than " + std::to_string(mesh_.getMaxTiles()) +
                             " tiles: increase MaxTile in the mesh's settings");
    // Must come after the adding, because Add and RemoveIf erase the hashes of the cells they
    // change.
    for (const auto &[cell, source] : built.sources)
        if (!isNewer(cell)) sources_[cell] = source;
    std::erase_if(regions_, [&](const auto &region) {
        return region.second <= built.gathering && built.region.Contains(region.first);
    });
    regions_.emplace_back(built.region, built.gathering);
}

std::pair<Vector3, Vector3> GetBox(const dtMeshTile &tile, const dtPoly &poly) {
    Vector3 min = GetCorner(tile, poly, 0), max = min;
    for (int corner = 1; corner < poly.vertCount; ++corner)
        min = Min(min, GetCorner(tile, poly, corner)), max = Max(max, GetCorner(tile, poly, corner));
    return {min, max};
}

Triangle GetTriangle(const dtMeshTile &tile, const dtPoly &poly, int index) {
    // The index comes from the address, so `poly` must be an element of the tile's array and not a
    // copy.
    const dtPolyDetail &detail = tile.detailMeshes[&poly - tile.polys];
    const uint8_t *corners = tile.detailTris + 4 * (detail.triBase + unsigned(index));
    // The polygon's own corners have the first indices.
    const auto get = [&](uint8_t corner) {
        // With 4 polygon corners, index 5 means the detail vertex at vertBase + 1.
        return corner < poly.vertCount ? GetCorner(tile, poly, corner)
                                       : ToVector(tile.detailVerts + 3 * (detail.vertBase + corner - poly.vertCount));
    };
    return {get(corners[0]), get(corners[1]), get(corners[2])};
}

} // namespace kivo::detour
