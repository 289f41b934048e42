#pragma once

#include "engine/math3d/Vector.h"

#include <array>
#include <cstdint>
#include <string>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::detour {

// Settings for building a mesh. Lengths are in world units, unless stated otherwise. The names are those in the files.
struct RecastConfig {
    float CellSize = 0, CellHeight = 0; // of a voxel
    float AgentHeight = 0, AgentRadius = 0, AgentMaxClimb = 0;
    float AgentMaxSlope = 0;                      // degrees
    float RegionMinSize = 0, RegionMergeSize = 0; // edge length, in voxels, of a square of that size
    float EdgeMaxLen = 0;
    float EdgeMaxError = 0; // voxels
    int32_t VertsPerPoly = 0;
    float DetailSampleDist = 0, DetailSampleMaxError = 0; // voxels
    int32_t TileSize = 0;                                 // voxels
    int32_t MaxTile = 0;

    float GetTileWorldSize() const { return float(TileSize) * CellSize; }
    // Whether voxels and tiles have a valid size.
    bool IsUsable() const;
};

// Settings for searching a mesh.
struct DetourConfig {
    math3d::Vector3 PickExtension = {2, 4, 2}; // half size of the box in which a point's polygon is searched
    std::array<float, 16> AreaCost = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
    uint16_t Flag = 0xFFFF; // polygons without a bit in common with it are closed
};

struct NavConfig {
    RecastConfig recast;
    DetourConfig detour;
};

// Reads the element "Config" of the document. Missing entries keep their value. Returns false if "Recast" or "Detour"
// is missing.
bool ReadNavConfig(const utils::XmlDoc &document, NavConfig &config);
std::string WriteNavConfig(const NavConfig &config);

// Whether the tiles of one mesh fit into the other. Logs the first difference.
bool RecastConfigsMatch(const RecastConfig &a, const RecastConfig &b);
bool DetourConfigsMatch(const DetourConfig &a, const DetourConfig &b);

} // namespace kivo::detour
