#pragma once

#include "engine/detour/build/NavGeometry.h"
#include "engine/detour/mesh/NavConfig.h"
#include "engine/detour/mesh/TileData.h"
#include "engine/math3d/AABB.h"

#include <Recast.h>

// From triangles to one tile. Nothing here has a state, so any thread may build.

namespace kivo::detour {

struct NavBuildInput {
    const NavGeometry &geometry;
    const ChunkyTriMesh &chunks;
};

// The steps of a build. Only the last two outlast it, unless all are to be kept.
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

// Plain ground has the area 0. Flags have 16 bits, so the areas from 16 to 31 have none.
constexpr uint16_t GetAreaFlag(uint8_t area) { return uint16_t(1u << (area & 31)); }

// False, with an error line, for settings that would take the library out of its ranges.
bool CanBuildWith(const RecastConfig &config);
float GetTileBorder(const RecastConfig &config);
// All that bears on a tile: its square with that border, at any height.
AABB GetTileColumn(Cell cell, const RecastConfig &config);

// Stands for all in the input that bears on that tile: see BuiltTiles. In whatever order its triangles come.
uint64_t GetTileSource(const NavBuildInput &input, Cell cell, const RecastConfig &config);
// With settings that CanBuildWith takes. Nothing where there is no ground to walk on, and after an error line.
std::optional<TileData> buildNavigation(const NavBuildInput &input, NavBuildResults &results, Cell cell,
                                        const RecastConfig &config);

} // namespace kivo::detour
