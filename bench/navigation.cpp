// Paths, builds and loading of navigation meshes, each compared with the same work in the library that the engine uses.

#include "bench/Compare.h"
#include "engine/detour/build/DetourSegment.h"
#include "engine/detour/build/DetourTriQuery.h"
#include "tests/support/world/NavStage.h"

#include <DetourNavMeshBuilder.h>

#include <random>

namespace {

using namespace kivo;
using namespace kivo::detour;
using bench::Compare;
using benchmark::DoNotOptimize;

// Hills with 300 pillars, 160 units wide, in tiles of 64 x 64 voxels.
struct Town : tests::NavStage {
    Town() {
        tests::TerrainFiles land = {.dimension = 32,
                                    .height = [](float x, float z) { return 2 * std::sin(x / 9) * std::cos(z / 7); }};
        land.AddChunks(-2, 2);
        LoadLand(land);
        Save("pillar", MakeBlock({1, 4, 1}));
        // The flag makes a pillar count for the navigation mesh; Wall switches the same flag on
        // and off.
        for (int i = 0; i < 300; ++i) Add("pillar.gim", Roll()).GetSpaceNode()->SetFlag(world::NodeFlag::kDetour);
        // Stops the program if there is no mesh, because the benchmarks would then time empty
        // work.
        if (!Configure({.squares = 8}) || !navigation.Rebuild("main")) std::abort();
    }
    // A googletest fixture cannot be created without this function, and here it is created outside
    // a test.
    void TestBody() override {}
    using NavStage::Add, NavStage::mesh, NavStage::navigation, NavStage::scene;

    Vector3 Roll() { return {along(dice), 0, along(dice)}; }

    // Has the default seed, so every Town has the same pillars and the same points follow them.
    std::minstd_rand dice;
    std::uniform_real_distribution<float> along{-75, 75};
};

void FindPath(benchmark::State &state) {
    Town town;
    std::vector<std::pair<Vector3, Vector3>> ways(200);
    // The argument sets how far the way goes towards a second random point. With 10, a way from x
    // = -40 towards x = 60 ends at x = -30.
    for (auto &[from, to] : ways) from = town.Roll(), to = from + (town.Roll() - from) * (float(state.range(0)) / 100);
    dtNavMeshQuery query;
    // The query keeps using the mesh of town, so town is declared before it and outlives it.
    query.init(&town.mesh.GetTiles()->GetMesh(), 256);
    const dtQueryFilter filter;
    const Vector3 half = town.mesh.GetDetourConfig().PickExtension;
    Compare(
        state,
        [&] {
            for (const auto &[from, to] : ways) DoNotOptimize(town.navigation.FindPath("main", from, to, 256));
        },
        [&] {
            for (const auto &[from, to] : ways) {
                dtPolyRef first = 0, last = 0, corridor[2048];
                float nearest[3], corners[3 * 256];
                int length = 0, count = 0;
                // If there is no polygon within the box, the reference stays 0. findPath then
                // fails and leaves length at 0, and the last step is skipped.
                query.findNearestPoly(&from.x, &half.x, &filter, &first, nearest);
                // Overwrites nearest, which is not needed: the searches below start from the
                // original points.
                query.findNearestPoly(&to.x, &half.x, &filter, &last, nearest);
                query.findPath(first, last, &from.x, &to.x, &filter, corridor, &length, 2048);
                if (length > 0)
                    query.findStraightPath(&from.x, &to.x, corridor, length, corners, nullptr, nullptr, &count, 256);
            }
        });
}
BENCHMARK(FindPath)->ArgName("percent")->Arg(10)->Arg(100);

// Uses the same settings as NavFiles.
void BuildBare(const NavGeometry &geometry, const std::vector<TriangleIndices> &triangles, const AABB &column) {
    rcContext context(false);
    NavBuildResults steps;
    steps.solid.reset(rcAllocHeightfield()), steps.compact.reset(rcAllocCompactHeightfield());
    steps.contours.reset(rcAllocContourSet()), steps.polys.reset(rcAllocPolyMesh()),
        steps.details.reset(rcAllocPolyMeshDetail());
    const float *vertices = &geometry.vertices[0].x;
    const int vertexCount = int(geometry.vertices.size()), count = int(triangles.size());
    // Starts with zeros, which mean "not walkable". The next step but one marks only the triangles
    // that are no steeper than 45 degrees.
    std::vector<uint8_t> areas(triangles.size());
    // The 74 voxels are the 64 of a tile and a border of 5 on each side, the same 5 that
    // rcBuildRegions gets. A voxel is 0.25 units wide, so the tile itself measures 16 units.
    rcCreateHeightfield(&context, *steps.solid, 74, 74, &column.min.x, &column.max.x, 0.25f, 0.25f);
    rcMarkWalkableTriangles(&context, 45, vertices, vertexCount, triangles[0].data(), count, areas.data());
    rcRasterizeTriangles(&context, vertices, vertexCount, triangles[0].data(), areas.data(), count, *steps.solid, 2);
    // The filters correct the marks on the solid spans, so they run before the compact field is
    // built from them. The height of 8 voxels is 2 units, and the climb of 2 voxels is 0.5.
    rcFilterLowHangingWalkableObstacles(&context, 2, *steps.solid);
    rcFilterLedgeSpans(&context, 8, 2, *steps.solid);
    rcFilterWalkableLowHeightSpans(&context, 8, *steps.solid);
    rcBuildCompactHeightfield(&context, 8, 2, *steps.solid, *steps.compact);
    // Takes 2 voxels, or 0.5 units, from the edges of the walkable area. This has to happen before
    // the regions are formed.
    rcErodeWalkableArea(&context, 2, *steps.compact);
    // rcBuildRegions grows its regions from these distances and fails without them.
    rcBuildDistanceField(&context, *steps.compact);
    rcBuildRegions(&context, *steps.compact, 5, 4, 400);
    rcBuildContours(&context, *steps.compact, 1.3f, 48, *steps.contours);
    // Six is also the largest number of corners that a Detour polygon can have.
    rcBuildPolyMesh(&context, *steps.contours, 6, *steps.polys);
    rcBuildPolyMeshDetail(&context, *steps.polys, *steps.compact, 1.5f, 0.25f, *steps.details);
}

// The peer gets only the triangles of each tile, and does not make a tile from the resulting polygons.
void Rebuild(benchmark::State &state) {
    Town town;
    NavGeometry geometry;
    // Collects the triangles of the whole scene once, before the timing.
    DetourTriQuery(geometry, kEverywhere, -1).Collect(*town.scene);
    std::vector<std::pair<AABB, std::vector<TriangleIndices>>> tiles;
    for (const TileSet::Entry &entry : town.mesh.GetTiles()->GetTiles()) {
        auto &[column, triangles] = tiles.emplace_back(GetTileColumn(entry.GetCell(), town.mesh.GetBuildConfig()), 0);
        // Stretches the column over the height of all the geometry, so that the test below decides
        // only by x and z.
        column.min.y = geometry.min.y, column.max.y = geometry.max.y;
        // Compares boxes, so a triangle on a border goes to every tile that its box touches.
        for (const TriangleIndices &triangle : geometry.triangles)
            if (const auto [min, max] = geometry.GetBox(triangle); column.Intersects({max, min}))
                triangles.push_back(triangle);
    }
    Compare(
        state, [&] { town.navigation.Clear(), town.navigation.Rebuild("main"); },
        [&] {
            for (const auto &[column, triangles] : tiles) BuildBare(geometry, triangles, column);
        });
}
BENCHMARK(Rebuild)->Iterations(6)->Unit(benchmark::kMillisecond);

// Adds or removes a wall within one tile. The peer rebuilds all tiles.
void Wall(benchmark::State &state) {
    Town town;
    world::Model &wall = town.Add("pillar.gim", {8, 0, 8});
    Compare(
        state,
        [&] {
            // Flips the flag, so the wall comes and goes in turn and each round has a change to
            // work on.
            wall.GetSpaceNode()->SetFlag(wall.GetSpaceNode()->GetFlag() ^ world::NodeFlag::kDetour);
            town.navigation.Rebuild("main");
        },
        [&] { town.navigation.Clear(), town.navigation.Rebuild("main"); });
}
BENCHMARK(Wall)->Iterations(6)->Unit(benchmark::kMillisecond);

// The work of the main thread for one chunk and its surroundings, compared with reading all triangles there.
void Gather(benchmark::State &state) {
    Town town;
    AABB area;
    // A square of 42 by 42 units. The range of y is far larger than the height of the hills and
    // pillars, so nothing is left out above or below.
    area.SetMinMax({-21, -99, -21}, {21, 99, 21});
    Compare(
        state, [&] { DetourSegment().CollectTriangles(area, *town.scene, -1); },
        [&] {
            NavGeometry geometry;
            DetourTriQuery(geometry, area, -1).Collect(*town.scene);
        });
}
BENCHMARK(Gather);

void LoadTiles(benchmark::State &state) {
    Town town;
    const TileSet &built = *town.mesh.GetTiles();
    dtNavMeshParams params = *built.GetMesh().getParams();
    // The town is 160 units wide and a tile 16, which makes up to 100 tiles. All of them fit.
    params.maxTiles = 128;
    const std::string source = "tile";
    Compare(
        state,
        [&] {
            // This side checks each tile before adding it; the peer adds the bytes as they are.
            const auto tiles = TileSet::Create(params);
            for (const TileSet::Entry &entry : built.GetTiles())
                tiles->Add(*TileData::Check({entry.tile->data, size_t(entry.tile->dataSize)}, source));
        },
        [&] {
            dtNavMesh mesh;
            mesh.init(&params);
            for (const auto &[min, max, tile] : built.GetTiles()) {
                // Each tile needs its own copy from dtAlloc: addTile writes links into the data,
                // and with DT_TILE_FREE_DATA the mesh frees it in its destructor.
                void *copy =
                    std::memcpy(dtAlloc(size_t(tile->dataSize), DT_ALLOC_PERM), tile->data, size_t(tile->dataSize));
                mesh.addTile(static_cast<uint8_t *>(copy), tile->dataSize, DT_TILE_FREE_DATA, 0, nullptr);
            }
        });
}
BENCHMARK(LoadTiles);

// A ray over 1,000 tiles, compared with one over 10.
void HitByRay(benchmark::State &state) {
    const auto make = [](int columns, int rows) {
        // Each tile covers 4 by 4 characters of the map, which are all the same, so the two maps
        // differ only in size.
        const tests::NavFiles map = {.rows = std::vector(size_t(4 * rows), std::string(size_t(4 * columns), '.'))};
        // Tiles of 8 by 8 units, with room for 1,024 of them, enough for the larger map of 1,000.
        auto tiles = TileSet::Create({{}, 8, 8, 1024, 4096});
        for (int i = 0; i < columns * rows; ++i) {
            // Goes through the map row by row: with 40 columns, number 83 is the tile in column 3
            // of row 2.
            const std::string bytes = map.Tile(i % columns, i / columns);
            tiles->Add(*TileData::Check({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()}, ""));
        }
        return tiles;
    };
    const auto many = make(40, 25), few = make(5, 2);
    // The queries work on the two tile sets, which are declared first and so are destroyed last.
    const auto overMany = NavQuery::Create(*many, 64), overFew = NavQuery::Create(*few, 64);
    const auto cast = [](const NavQuery &query) {
        // About 290 rays fall from 20 units above the ground to 20 below it. They stay below x =
        // 39 and z = 14, inside the 40 by 16 units of the small map, so both maps get the same
        // rays over the same ground.
        for (float x = 1; x < 30; x += 0.1f) DoNotOptimize(query.HitByRay({x, 20, 1}, {x + 9, -20, 14}, 0.5f));
    };
    Compare(
        state, [&] { cast(*overMany); }, [&] { cast(*overFew); });
}
BENCHMARK(HitByRay);

} // namespace
