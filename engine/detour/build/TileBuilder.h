#pragma once

#include "engine/detour/build/NavGeometry.h"
#include "engine/detour/mesh/NavConfig.h"
#include "engine/detour/mesh/TileData.h"
#include "engine/math3d/AABB.h"

#include <Recast.h>

// Builds one tile from triangles. These functions have no state, so any thread may call them.

namespace kivo::detour {

struct NavBuildInput {
    const NavGeometry &geometry;
    const ChunkyTriMesh &chunks;
};

// The intermediate results of a build. Only the last two are kept, unless `keepsSteps` is set.
struct NavBuildResults {
    template <class T, void (*free)(T *)>
    struct Free {
        void operator()(T *step) const { free(step); }
    };
    template <class T, void (*free)(T *)>
    using Step = std::unique_ptr<T, Free<T, free>>;

    bool keepsSteps = false;
    Step<rcHeightfield, rcFreeHeightField> solid;
    Step<rcCompactHeightfield, rcFreeCompactHeightfield> compact;
    Step<rcContourSet, rcFreeContourSet> contours;
    Step<rcPolyMesh, rcFreePolyMesh> polys;
    Step<rcPolyMeshDetail, rcFreePolyMeshDetail> details;
};

// Returns the flag of an area type. Plain ground has type 0. There are 16 flags, so the types from 16 to 31 have none.
constexpr uint16_t GetAreaFlag(uint8_t area) { return uint16_t(1u << (area & 31)); }

// Logs an error and returns false if the Recast library cannot handle the settings.
bool CanBuildWith(const RecastConfig &config);
// Returns how far outside its square a tile is affected by triangles, in world units.
float GetTileBorder(const RecastConfig &config);
// Returns the space that affects a tile: its square with that border, at any height.
AABB GetTileColumn(Cell cell, const RecastConfig &config);

// Returns a hash of all input that affects the tile, to find out whether the tile must be built again. The order of the
// triangles does not matter.
uint64_t GetTileInputHash(const NavBuildInput &input, Cell cell, const RecastConfig &config);
// Requires settings that pass CanBuildWith. Returns nothing if there is no walkable ground, or after an error, which is
// logged.
std::optional<TileData> buildNavigation(const NavBuildInput &input, NavBuildResults &results, Cell cell,
                                        const RecastConfig &config);

} // namespace kivo::detour
