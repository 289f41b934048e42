#include "engine/detour/mesh/TileSet.h"

#include "engine/math3d/Components.h"

namespace kivo::detour {

std::unique_ptr<TileSet> TileSet::Create(const dtNavMeshParams &params) {
    std::unique_ptr<TileSet> set(new TileSet);
    return dtStatusSucceed(set->mesh_.init(&params)) ? std::move(set) : nullptr;
}

bool TileSet::Add(TileData tile, dtTileRef wanted) {
    const dtTileRef added = tile.MoveInto(mesh_, wanted);
    if (added == 0) return false;
    tiles_.push_back({tile.GetMin(), tile.GetMax(), mesh_.getTileByRef(added)});
    ++revision_;
    return true;
}

std::pair<Vector3, Vector3> GetBox(const dtMeshTile &tile, const dtPoly &poly) {
    Vector3 min = GetCorner(tile, poly, 0), max = min;
    for (int corner = 1; corner < poly.vertCount; ++corner)
        min = Min(min, GetCorner(tile, poly, corner)), max = Max(max, GetCorner(tile, poly, corner));
    return {min, max};
}

Triangle GetTriangle(const dtMeshTile &tile, const dtPoly &poly, int index) {
    const dtPolyDetail &detail = tile.detailMeshes[&poly - tile.polys];
    const uint8_t *corners = tile.detailTris + 4 * (detail.triBase + unsigned(index));
    // The polygon's own corners count first.
    const auto get = [&](uint8_t corner) {
        return corner < poly.vertCount ? GetCorner(tile, poly, corner)
                                       : ToVector(tile.detailVerts + 3 * (detail.vertBase + corner - poly.vertCount));
    };
    return {get(corners[0]), get(corners[1]), get(corners[2])};
}

} // namespace kivo::detour
