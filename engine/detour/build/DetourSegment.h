#pragma once

#include "engine/detour/IDetourSegment.h"
#include "engine/detour/build/TileBuilder.h"

#include <map>

namespace kivo::detour {

class DetourSegment final : public IDetourSegment {
public:
    // They take the place of all that a mesh has in the region.
    struct BuiltTiles {
        float tileSize;
        CellRange region;
        std::vector<TileData> tiles;
    };

    void Release() override { delete this; }
    void SetBuildBox(const AABB &box) override { buildBox_ = box; }
    void CollectFromObject(world::ISpaceObject &object) override;
    void CollectTriangles(const AABB &box, world::IScene &scene, int32_t mask) override;
    bool BuildTiles(const std::string &meshName, const RecastConfig &config) override;

    const NavGeometry &GetGeometry() const { return geometry_; }
    // By the meshes' names.
    std::map<std::string, BuiltTiles> TakeTiles() { return std::exchange(built_, {}); }

private:
    void OnCollected();
    // Row by row. Nothing when they are too many.
    std::optional<std::vector<Cell>> ListReachedCells(const CellRange &region, float tileSize) const;

    NavGeometry geometry_;
    Vector3 origin_; // as it was when that was gathered
    std::optional<AABB> buildBox_;
    std::optional<ChunkyTriMesh> chunks_; // from the first build on
    std::map<std::string, BuiltTiles> built_;
};

} // namespace kivo::detour
