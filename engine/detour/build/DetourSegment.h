#pragma once

#include "engine/detour/IDetourSegment.h"
#include "engine/detour/build/TileBuilder.h"
#include "engine/detour/mesh/TileSet.h"
#include "engine/terrain/ITerrain.h"

#include <map>
#include <utility>

namespace kivo::detour {

class DetourSegment final : public IDetourSegment {
public:
    void Release() override { delete this; }
    void SetBuildBox(const AABB &box) override { buildBox_ = box; }
    void CollectFromObject(world::ISpaceObject &object) override;
    void CollectTriangles(const AABB &box, world::IScene &scene, int32_t mask) override;
    bool BuildTiles(const std::string &meshName, const RecastConfig &config) override {
        return BuildTiles(meshName, config, nullptr);
    }
    // Skips the tiles that `known` already has from the same input. `known` may be null.
    bool BuildTiles(const std::string &meshName, const RecastConfig &config, const TileSet *known);

    const std::vector<ConvexVolume> &GetVolumes() const { return geometry_.volumes; }
    // The keys are the names of the meshes.
    std::map<std::string, BuiltTiles> TakeTiles() { return std::exchange(built_, {}); }

private:
    // What one call has collected. The terrain only adds its triangles in the build, because there are thousands of
    // them.
    struct Gathered {
        AABB box;
        int32_t mask;
        Vector3 origin; // the navigation origin at that time
        std::unique_ptr<const terrain::ITerrain::IGround> ground;
        NavGeometry models;
    };

    void ReadGathered();
    // Returns the cells with geometry, row by row, or nothing if there are too many.
    std::optional<std::vector<Cell>> ListReachedCells(const CellRange &region, float tileSize) const;

    std::vector<Gathered> gathered_; // since the last build
    NavGeometry geometry_;
    Vector3 origin_;         // the navigation origin when geometry was last collected
    uint64_t gathering_ = 0; // number of the last collecting call
    std::optional<AABB> buildBox_;
    std::optional<ChunkyTriMesh> chunks_; // empty before the first build
    std::map<std::string, BuiltTiles> built_;
};

} // namespace kivo::detour
