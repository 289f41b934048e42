#pragma once

#include "engine/math3d/Vector.h"

#include <array>
#include <cstdint>
#include <string>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::detour {

// How a mesh is built. Lengths are the world's, unless they say otherwise; the names are those of the files.
struct RecastConfig {
    float CellSize = 0, CellHeight = 0; // of a voxel
    float AgentHeight = 0, AgentRadius = 0, AgentMaxClimb = 0;
    float AgentMaxSlope = 0;                      // degrees
    float RegionMinSize = 0, RegionMergeSize = 0; // voxels along the edge of such a square
    float EdgeMaxLen = 0;
    float EdgeMaxError = 0; // voxels
    int32_t VertsPerPoly = 0;
    float DetailSampleDist = 0, DetailSampleMaxError = 0; // voxels
    int32_t TileSize = 0;                                 // voxels
    int32_t MaxTile = 0;

    float GetTileWorldSize() const { return float(TileSize) * CellSize; }
    // Its voxels and tiles have a size.
    bool IsUsable() const;
};

// How a mesh is searched.
struct DetourConfig {
    math3d::Vector3 PickExtension = {2, 4, 2}; // half the box in which a point's polygon is looked for
    std::array<float, 16> AreaCost = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
    uint16_t Flag = 0xFFFF; // polygons that share no bit with it are closed
};

struct NavConfig {
    RecastConfig recast;
    DetourConfig detour;
};

// From the document's element "Config"; what is missing keeps its value. False without "Recast" or "Detour".
bool ReadNavConfig(const utils::XmlDoc &document, NavConfig &config);
std::string WriteNavConfig(const NavConfig &config);

// Whether the tiles of one fit into a mesh of the other. The first difference is logged.
bool RecastConfigsMatch(const RecastConfig &a, const RecastConfig &b);
bool DetourConfigsMatch(const DetourConfig &a, const DetourConfig &b);

} // namespace kivo::detour
