/*
 * Loads arbitrary bytes as one tile, adds a known neighbour and runs searches, rays, a flood and
 * debug drawing over both. The results are not compared with anything, so a problem shows up as a
 * crash, a hang or a sanitizer report.
 */
#include "engine/detour/debug/DebugDrawKivo.h"
#include "engine/detour/mesh/NavQuery.h"
#include "tests/support/Fuzz.h"
#include "tests/support/NavFiles.h"

#include <DetourDebugDraw.h>

using namespace kivo;
using namespace kivo::detour;

namespace {

const tests::NavFiles kMap = {.rows = {"......", ".#....", "......"}, .squares = 3, .jump = {{1, 0, 1, 9, 0, 5}}};

void Add(TileSet &tiles, std::span<const uint8_t> file) {
    if (std::optional<TileData> tile = TileData::FromFile(file, "a.tile")) tiles.Add(std::move(*tile));
}

} // namespace

std::vector<std::string> FuzzSeeds() {
    return {kMap.TileFile(kMap.Tile(0, 0)),
            kMap.TileFile(tests::NavFiles{.rows = {"..", ".#"}, .squares = 3}.Tile(0, 0))};
}

void FuzzOne(std::span<const uint8_t> input) {
    // Static, so the neighbour is built once per process and not again for each input.
    static const std::string neighbour = kMap.TileFile(kMap.Tile(1, 0));
    const auto tiles = TileSet::Create({{}, 6, 6, 4, 64});
    Add(*tiles, input);
    // Without the tile from the input, the queries would run over the neighbour alone and learn
    // nothing new.
    if (tiles->GetTiles().empty()) return;
    Add(*tiles, {reinterpret_cast<const uint8_t *>(neighbour.data()), neighbour.size()});

    const auto query = NavQuery::Create(*tiles, 64);
    std::array<Vector3, NavQuery::kMaxCorners> corners;
    constexpr Vector3 kPlaces[] = {{1, 0, 1}, {5, 0, 5}, {3, 0, 3}, {11, 0, 1}, {-1, 0, 4}};
    for (const Vector3 &from : kPlaces) {
        // The comma joins both calls into one loop body. Start and end may coincide, and the last
        // argument of FindPath ranges from -1 to 11.
        for (const Vector3 &to : kPlaces) query->FindPath(from, to, corners, int(to.x)), query->Raycast(from, to);
        query->HitByRay(from + Vector3{0, 5, 0}, {4, -5, 1}, 0.5f);
        query->GetHeight(from.x, from.z);
        query->FindRandomReachablePoint(from);
        query->FindNearestPoly(from, {1e6, 1e6, 1e6});
    }
    tiles->Flood(query->QueryPolys({-1e6, -1e6, -1e6}, {1e6, 1e6, 1e6}, 0xFFFF, 99),
                 [](const dtPoly &) { return true; });
    DebugDrawKivo draw;
    duDebugDrawNavMesh(&draw, tiles->GetMesh(), DU_DRAWNAVMESH_OFFMESHCONS);
    tiles->Clear({{0, 0}, {0, 0}});
}
