/*
 * Builds the files of a tiled navigation mesh in memory from rows of letters. Files walks the map
 * tile by tile, lets Tile turn the letters into a Detour tile, and adds a header that ends with
 * the XML from Config. The field `version` decides whether the tiles go into the header or into
 * files of their own. Nothing is cached: a call works from the fields as they are at that moment,
 * so a test can change one between calls. Recast itself does not run, as the polygons come
 * straight from the letters.
 */
#pragma once

#include "engine/common/ByteWriter.h"

#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>

#include <functional>
#include <map>
#include <optional>
#include <vector>

namespace kivo::tests {

// Writes navigation meshes (.nav and .tile) from a map, for tests. Link recast.
//
//     NavFiles{.rows = {"..#.", "...."}}.Files("maps/town")
//
// Each letter is a square polygon of 2 x 2: '.' has area 0, a digit has that area, and '#' is a hole. Row n begins at
// z = 2 n.
struct NavFiles {
    // A square is kSquare / kVoxel = 2 / 0.25 = 8 voxels wide. The 8 in TileSize and in the
    // vertices of Tile is this quotient and must change along with it.
    static constexpr float kSquare = 2, kVoxel = 0.25f;

    std::vector<std::string> rows;
    int squares = 4;                                                                  // per side of a tile
    std::function<float(float x, float z)> height = [](float, float) { return 0.f; }; // multiple of kVoxel, at least 0
    // Start x, y, z, then end x, y, z, in world units. Every tile is built with it, but Detour
    // stores it just in the tile that contains the start.
    std::optional<std::array<float, 6>> jump;                                         // an off-mesh connection
    int32_t version = 6, maxTiles = 1024, maxPolys = 4096;
    std::map<std::string, std::string> recast, detour; // they win over the builder's own

    std::string Config() const {
        // insert skips names that are already there, so the caller's value stays: a TileSize of 16
        // in `recast` survives the default of 8 * 4 = 32.
        const auto join = [](std::map<std::string, std::string> attributes,
                             const std::map<std::string, std::string> &own) {
            attributes.insert(own.begin(), own.end());
            std::string text;
            for (const auto &[name, value] : attributes) text += ' ' + name + "='" + value + "'";
            return text;
        };
        return "<Kivo><Config Version='6'><Recast" +
               join(recast, {{"CellSize", "0.25"},
                             {"CellHeight", "0.25"},
                             {"AgentHeight", "2"},
                             {"AgentRadius", "0.5"},
                             {"AgentMaxClimb", "0.5"},
                             {"AgentMaxSlope", "45"},
                             {"RegionMinSize", "2"},
                             {"RegionMergeSize", "20"},
                             {"EdgeMaxLen", "12"},
                             {"EdgeMaxError", "1.3"},
                             {"VertsPerPoly", "6"},
                             {"DetailSampleDist", "6"},
                             {"DetailSampleMaxError", "1"},
                             {"TileSize", std::to_string(8 * squares)},
                             {"MaxTile", std::to_string(maxTiles)}}) +
               "/><Detour" + join(detour, {{"PickExtension", "0.5,4,0.5"}}) + "><AreaCost/></Detour></Config></Kivo>";
    }

    // Returns the tile in the library's format. Empty if the tile has no polygons.
    std::string Tile(int tileX, int tileY) const {
        // The order must match `corners` below: edge 0 runs from (x, y) to (x, y + 1) and so
        // borders on x - 1. The edge number is also Detour's code for the side of a portal.
        constexpr int kSteps[4][2] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}}; // offsets to the neighbor behind each edge
        const int firstX = tileX * squares, firstY = tileY * squares;
        std::vector<uint16_t> vertices, polys, flags;
        std::vector<uint8_t> areas;
        std::map<std::pair<int, int>, uint16_t> indices;
        for (int y = 0; y <= squares; ++y)
            for (int x = 0; x <= squares; ++x) {
                // The height is sampled at the world position, so two tiles get equal heights
                // along their common border. A height of 0.5 becomes 2 voxels.
                const float up = height(float(firstX + x) * kSquare, float(firstY + y) * kSquare) / kVoxel;
                vertices.insert(vertices.end(), {uint16_t(8 * x), uint16_t(up), uint16_t(8 * y)});
                // Polygons are numbered as this loop meets them, row by row: "..#." gives columns
                // 0, 1 and 3 the numbers 0, 1 and 2. The map iterates by x first, so the loop
                // below has to write by `index`, not in its own order.
                if (x < squares && y < squares && At(firstX + x, firstY + y) != '#')
                    indices.emplace(std::pair(x, y), indices.size());
            }
        polys.resize(8 * indices.size()), flags.resize(indices.size()), areas.resize(indices.size());
        for (const auto &[place, index] : indices) {
            const auto [x, y] = place;
            // Vertices lie in rows of squares + 1. With 4 squares, the square at x = 1, y = 2
            // starts at 2 * 5 + 1 = 11 and has the corners 11, 16, 17 and 12.
            const int corner = y * (squares + 1) + x,
                      corners[] = {corner, corner + squares + 1, corner + squares + 2, corner + 1};
            for (size_t edge = 0; edge < 4; ++edge) {
                const int nextX = x + kSteps[edge][0], nextY = y + kSteps[edge][1];
                // On the rim, 0x8000 with the edge number marks a portal, which Detour links to
                // the tile on that side if there is one. Inside the tile, a hole makes the edge a
                // wall, 0xFFFF.
                const bool isRim = std::min(nextX, nextY) < 0 || std::max(nextX, nextY) == squares;
                const auto next = indices.find({nextX, nextY});
                polys[8u * index + edge] = uint16_t(corners[edge]);
                polys[8u * index + 4 + edge] =
                    next != indices.end() ? next->second : uint16_t(isRim ? 0x8000 | edge : 0xFFFF);
            }
            // '.' is two below '0' in ASCII, so max lifts its -2 to area 0. Each digit gets its
            // own flag bit, so that a query filter can tell areas apart: '3' becomes area 3 with
            // flag 8.
            areas[index] = uint8_t(std::max(At(firstX + x, firstY + y) - '0', 0));
            flags[index] = uint16_t(1 << areas[index]);
        }
        const float size = kSquare * float(squares), radius = 1;
        // Area 0 and flag 1 are what a '.' square gets, so a filter that admits those squares
        // admits the connection too.
        const uint16_t jumpFlags = 1;
        const uint8_t jumpArea = 0, isTwoWay = 1;
        dtNavMeshCreateParams params = {.verts = vertices.data(),
                                        .vertCount = int(vertices.size() / 3),
                                        .polys = polys.data(),
                                        .polyFlags = flags.data(),
                                        .polyAreas = areas.data(),
                                        .polyCount = int(indices.size()),
                                        .nvp = 4,
                                        .offMeshConVerts = jump ? jump->data() : nullptr,
                                        .offMeshConRad = &radius,
                                        .offMeshConFlags = &jumpFlags,
                                        .offMeshConAreas = &jumpArea,
                                        .offMeshConDir = &isTwoWay,
                                        .offMeshConCount = bool(jump),
                                        .tileX = tileX,
                                        .tileY = tileY,
                                        .bmin = {float(tileX) * size, 0, float(tileY) * size},
                                        .bmax = {float(tileX + 1) * size, 100, float(tileY + 1) * size},
                                        .walkableHeight = 2,
                                        .walkableRadius = 0.5f,
                                        .walkableClimb = 0.5f,
                                        .cs = kVoxel,
                                        .ch = kVoxel,
                                        .buildBvTree = true};
        uint8_t *data = nullptr;
        int count = 0;
        // Detour refuses a tile without polygons, so a tile of holes alone yields the empty string
        // that Files skips. The data belongs to Detour's allocator and has to go back through
        // dtFree once copied.
        if (!dtCreateNavMeshData(&params, &data, &count)) return {};
        std::string bytes(reinterpret_cast<const char *>(data), size_t(count));
        dtFree(data);
        return bytes;
    }

    // Returns the files' contents by path. The header is `stem`.nav.
    std::map<std::string, std::string> Files(const std::string &stem) const {
        std::map<std::string, std::string> files;
        common::ByteWriter head, list;
        int32_t count = 0;
        // Sizes round up: 5 rows with 4 squares per tile give two rows of tiles, and At fills the
        // rest with holes. The first row sets the number of tile columns. Without rows, the inner
        // loop does not run and rows[0] is not touched.
        for (int y = 0; y * squares < std::ssize(rows); ++y)
            for (int x = 0; x * squares < std::ssize(rows[0]); ++x) {
                const std::string tile = Tile(x, y), name = std::to_string(x) + '_' + std::to_string(y) + "_0.tile";
                if (tile.empty()) continue;
                // This is Detour's reference to the tile: salt 1 above the tile index, above a
                // polygon index of 0. The product equals those shifted bits only if both maxima
                // are powers of two. The second tile gets (1024 + 1) * 4096 = 4198400.
                if (version == 3)
                    list.Write<uint32_t>(uint32_t(maxTiles + count) * uint32_t(maxPolys)), WriteSized(list, tile);
                if (version >= 4) files[stem + '/' + name] = TileFile(tile);
                if (version >= 5) WriteSized(list, name);
                // Empty tiles never get here, so the count in the header matches the tiles
                // written.
                ++count;
            }
        head.WriteText("TESM");
        // After version and count, the three zeros are the origin in dtNavMeshParams. The tile's
        // two side lengths, maxTiles and maxPolys follow in the order of that struct.
        for (const int32_t word : {version, count, 0, 0, 0}) head.Write<int32_t>(word);
        for (int side = 0; side < 2; ++side) head.Write<float>(kSquare * float(squares));
        head.Write<int32_t>(maxTiles), head.Write<int32_t>(maxPolys);
        if (version >= 6) head.WriteZeros(16);
        if (version >= 5) head.Write<int32_t>(count);
        head.WriteText(list.Bytes());
        WriteSized(head, Config());
        files[stem + ".nav"] = head.Take();
        return files;
    }

    // Public and static, so that a test can also wrap bytes that do not come from Tile.
    static std::string TileFile(const std::string &tile) {
        common::ByteWriter out;
        out.Write<int32_t>(-1);
        WriteSized(out, tile);
        return out.Take();
    }

private:
    // A negative index becomes a huge size_t and fails the comparison, so whatever lies outside
    // the map, or past the end of a short row, is a hole.
    char At(int x, int y) const {
        return size_t(y) < rows.size() && size_t(x) < rows[size_t(y)].size() ? rows[size_t(y)][size_t(x)] : '#';
    }
    static void WriteSized(common::ByteWriter &out, const std::string &bytes) {
        out.Write<uint32_t>(uint32_t(bytes.size())), out.WriteText(bytes);
    }
};

} // namespace kivo::tests
