#pragma once

#include "engine/detour/mesh/TileData.h"

#include <array>
#include <map>
#include <vector>

namespace kivo::detour {

using Triangle = std::array<Vector3, 3>;

// The result of building one region. `sources` has a hash of the input for each cell with geometry: equal hashes give
// equal tiles. A result with a higher `gathering` is more recent.
struct BuiltTiles {
    float tileSize = 0;
    CellRange region;
    uint64_t gathering = 0;
    std::map<Cell, uint64_t> sources;
    std::vector<TileData> tiles;
};

// The mesh of the Detour library, with a list of its tiles. The mesh's own table also has the empty slots.
class TileSet {
public:
    struct Entry {
        Vector3 min, max; // bounds of its polygons
        const dtMeshTile *tile;

        Cell GetCell() const { return {tile->header->x, tile->header->y}; }
    };

    // Returns null if the Detour library fails.
    static std::unique_ptr<TileSet> Create(const dtNavMeshParams &params);

    dtNavMesh &GetMesh() { return mesh_; }
    const dtNavMesh &GetMesh() const { return mesh_; }
    std::span<const Entry> GetTiles() const { return tiles_; }
    bool Has(Cell cell) const { return mesh_.getTileAt(cell.x, cell.y, 0); }
    // Increases whenever a tile is added or removed.
    uint64_t GetRevision() const { return revision_; }

    // Returns false if the cell is occupied, or if there is no room.
    bool Add(TileData tile, dtTileRef wanted = 0);
    // Replaces the tiles of the first layer in the built region, except those that are newer or would not change.
    void Take(BuiltTiles built);
    // Whether the cell was built from this source, and has not changed since.
    bool IsBuiltFrom(Cell cell, uint64_t source) const {
        const auto found = sources_.find(cell);
        return found != sources_.end() && found->second == source;
    }
    // Call this if something other than a build has changed the polygons of a cell.
    void OnChanged(Cell cell) { sources_.erase(cell); }
    template <class Predicate>
    void RemoveIf(Predicate isUnwanted) {
        revision_ += std::erase_if(tiles_, [&](const Entry &entry) {
            const Cell cell = entry.GetCell();
            if (!isUnwanted(entry) || dtStatusFailed(mesh_.removeTile(mesh_.getTileRef(entry.tile), nullptr, nullptr)))
                return false;
            OnChanged(cell);
            return true;
        });
    }
    // Removes the tiles of the first layer.
    void Clear(const CellRange &cells) {
        RemoveIf([&](const Entry &entry) { return entry.tile->header->layer == 0 && cells.Contains(entry.GetCell()); });
    }

    // Returns all polygons that can be reached from the seeds, through polygons for which `passes(poly)` is true.
    template <class Passes>
    std::vector<dtPolyRef> Flood(std::span<const dtPolyRef> seeds, Passes passes) const;

private:
    TileSet() = default;

    dtNavMesh mesh_;
    std::vector<Entry> tiles_;
    uint64_t revision_ = 0;
    std::map<Cell, uint64_t> sources_;                    // only of cells that nothing but a build has changed
    std::vector<std::pair<CellRange, uint64_t>> regions_; // built regions, with their gathering
};

// Without the off-mesh connections.
inline std::span<const dtPoly> GetGroundPolys(const dtMeshTile &tile) {
    return {tile.polys, size_t(tile.header->offMeshBase)};
}
inline Vector3 GetCorner(const dtMeshTile &tile, const dtPoly &poly, int corner) {
    return ToVector(tile.verts + 3 * poly.verts[corner]);
}
// The bounds of the polygon's corners.
std::pair<Vector3, Vector3> GetBox(const dtMeshTile &tile, const dtPoly &poly);
// The number of triangles in the detail mesh of a ground polygon.
inline int CountTriangles(const dtMeshTile &tile, const dtPoly &poly) {
    return tile.detailMeshes[&poly - tile.polys].triCount;
}
Triangle GetTriangle(const dtMeshTile &tile, const dtPoly &poly, int index);

template <class Passes>
std::vector<dtPolyRef> TileSet::Flood(std::span<const dtPolyRef> seeds, Passes passes) const {
    std::vector<dtPolyRef> reached;
    std::vector<std::vector<bool>> marks(size_t(mesh_.getMaxTiles()));
    const dtMeshTile *tile;
    const dtPoly *poly;
    const auto reach = [&](dtPolyRef reference) {
        if (dtStatusFailed(mesh_.getTileAndPolyByRef(reference, &tile, &poly)) || !passes(*poly)) return;
        std::vector<bool> &isMarked = marks[mesh_.decodePolyIdTile(reference)];
        isMarked.resize(size_t(tile->header->polyCount));
        if (!isMarked[size_t(poly - tile->polys)]) reached.push_back(reference);
        isMarked[size_t(poly - tile->polys)] = true;
    };
    std::ranges::for_each(seeds, reach);
    for (size_t i = 0; i < reached.size(); ++i) {
        mesh_.getTileAndPolyByRefUnsafe(reached[i], &tile, &poly);
        const dtLink *links = tile->links;
        for (unsigned link = poly->firstLink; link != DT_NULL_LINK; link = links[link].next) reach(links[link].ref);
    }
    return reached;
}

} // namespace kivo::detour
