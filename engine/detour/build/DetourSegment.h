#pragma once

#include "engine/detour/IDetourSegment.h"
#include "engine/detour/build/TileBuilder.h"
#include "engine/detour/mesh/TileSet.h"
#include "engine/terrain/ITerrain.h"

#include <map>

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
    // Only those that `known`, if it is given, has not been built with already.
    bool BuildTiles(const std::string &meshName, const RecastConfig &config, const TileSet *known);

    const std::vector<ConvexVolume> &GetVolumes() const { return geometry_.volumes; }
    // By the meshes' names.
    std::map<std::string, BuiltTiles> TakeTiles() { return std::exchange(built_, {}); }

private:
    // By one call. The ground is thousands of triangles, which the build reads.
    struct Gathered {
        AABB box;
        int32_t mask;
        Vector3 origin; // as it was then
        std::unique_ptr<const terrain::ITerrain::IGround> ground;
        NavGeometry models;
    };

    void ReadGathered();
    // Row by row. Nothing when they are too many.
    std::optional<std::vector<Cell>> ListReachedCells(const CellRange &region, float tileSize) const;

    std::vector<Gathered> gathered_; // since the last build
    NavGeometry geometry_;
    Vector3 origin_;         // of what was gathered last
    uint64_t gathering_ = 0; // its number
    std::optional<AABB> buildBox_;
    std::optional<ChunkyTriMesh> chunks_; // from the first build on
    std::map<std::string, BuiltTiles> built_;
};

} // namespace kivo::detour
