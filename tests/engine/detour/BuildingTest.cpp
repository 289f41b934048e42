#include "engine/detour/build/DetourSegment.h"
#include "engine/detour/build/DetourTriQuery.h"
#include "engine/math3d/BoxMaking.h"
#include "tests/support/world/NavStage.h"

#include <random>
#include <thread>

namespace kivo::detour {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using tests::Rgb;
using tests::SceneFile;

TEST(ConvexHull, IsSortedAndLimitedInSize) {
    std::vector<Vector3> cube = {{0.5f, 0, 0}, {0.5f, 0, 0.5f}}, ring;
    for (int bits = 7; bits >= 0; --bits) cube.push_back({float(bits & 1), float(bits >> 1 & 1), float(bits >> 2)});
    EXPECT_THAT(FindConvexHull(cube),
                ElementsAre(Vector3{0, 0, 0}, Vector3{1, 0, 0}, Vector3{1, 0, 1}, Vector3{0, 0, 1}));
    for (float angle = 0; angle < 6.28f; angle += 0.004f)
        ring.push_back({100 * std::cos(angle), 0, 100 * std::sin(angle)});
    const std::vector<Vector3> hull = FindConvexHull(ring);
    ASSERT_EQ(hull.size(), 256);
    for (size_t i = 0; i < hull.size(); ++i) EXPECT_LT((hull[i] - hull[(i + 1) % hull.size()]).Length(), 4);
}

TEST(ChunkyTriMesh, FindsTheTrianglesInABox) {
    NavGeometry strip;
    for (int i = 0; i < 200000; ++i) {
        strip.AddVertex({float(i * 7919 % 200000), 0, 0});
        strip.triangles.push_back({i, i, i});
    }
    const ChunkyTriMesh tree(strip);
    for (const float width : {10.f, 150000.f}) {
        size_t inside = 0, all = 0;
        for (const auto chunk : tree.GetChunks({1000, 0, 0}, {999 + width, 0, 0}))
            for (const TriangleIndices &triangle : chunk)
                ++all, inside += std::abs(strip.vertices[size_t(triangle[0])].x - 999.5f - width / 2) < width / 2;
        EXPECT_EQ(inside, width);
        EXPECT_LE(all, inside + 512);
    }
}

// Tiles and chunks are 8 wide. The center of a chunk is at the corner of a tile.
class NavBuilding : public tests::NavStage {
protected:
    NavBuilding() { EXPECT_TRUE(Configure()); }

    // Returns the tiles that the rebuild has created.
    std::string Rebuild() {
        std::set<std::pair<const dtMeshTile *, unsigned>> before;
        for (const auto &[min, max, tile] : mesh.GetTiles()->GetTiles()) before.emplace(tile, tile->salt);
        EXPECT_TRUE(navigation.Rebuild("main"));
        std::set<detour::Cell> made;
        for (const TileSet::Entry &entry : mesh.GetTiles()->GetTiles())
            if (!before.contains({entry.tile, entry.tile->salt})) made.insert(entry.GetCell());
        return NameCells(made);
    }

    // Creates terrain with this many chunks in a row. It is streamed around the viewer.
    void StreamHills(int columns) {
        land.height = [](float x, float z) { return std::sin(x / 3) + z / 9; };
        for (int column = 0; column < columns; ++column) land.chunks.insert({column, 0});
        scene->SetDetourAutoBuild(true);
        files.SetCacheSize(4);
        WriteLand(land);
        OpenLand();
        files.SetTerrainRange(0, 9);
    }

    tests::TerrainFiles land = {.chunks = {{0, 0}, {1, 0}}};
};

TEST_F(NavBuilding, BuildsTilesFromTerrainAndMarkedModels) {
    land.height = [](float x, float) { return x / 4; };
    land.mask = [](float x, float) { return x < -2 ? 1u : 6u; };
    LoadLand(land, {{"DetourColor", 2}});
    AddBlock({4, 1, -1}, {0.5f, 1.5f, 3});
    AddBlock({9, 2, 0}, {1, 3, 9}, 1, 5);
    AddBlock({1, 0, 0}, {1, 3, 9}).GetSpaceNode()->SetFlag(0);
    AddBlock({1, 0, 0}, {1, 3, 9}).GetSpaceNode()->SetFlag(world::NodeFlag::kDetour | world::NodeFlag::kFixedLod);
    Add(tests::ModelFile::Of(tests::Shape::Box({1, 3, 9})), {1, 0, 0})
        .GetSpaceNode()
        ->SetFlag(world::NodeFlag::kDetour);
    ASSERT_TRUE(navigation.Rebuild("main"));
    EXPECT_THAT(TakeWarnings(), HasSubstr("has no shape for collisions"));
    EXPECT_EQ(ListTiles(), "-1,-1 -1,0 0,-1 0,0 1,-1 1,0");
    EXPECT_FALSE(mesh.GetHeight(-3, 0));
    EXPECT_NEAR(mesh.GetHeight(6, 1).value(), 1.5f, 0.6f);

    const std::span<const Vector3> path = navigation.FindPath("main", {-1, 0, -2}, {11, 3, -2}, 0);
    ASSERT_GE(path.size(), 4);
    EXPECT_EQ(path.back().x, 11);
    EXPECT_NEAR(std::ranges::max(path, {}, &Vector3::z).z, 2.7f, 0.4f);
    const std::vector<dtPolyRef> marked = mesh.QueryPolys({-99, -99, -99}, {99, 99, 99}, 32, 99);
    ASSERT_FALSE(marked.empty());
    for (const dtPolyRef poly : marked) {
        EXPECT_EQ(mesh.GetPolyArea(poly), 5);
        for (const Vector3 &corner : mesh.GetPolyVerts(poly)) EXPECT_NEAR(corner.x, 9, 1);
    }

    ASSERT_TRUE(Configure({.maxTiles = 4}) && navigation.Rebuild("main"));
    EXPECT_THAT(TakeWarnings(), HasSubstr("MaxTile"));
}

TEST_F(NavBuilding, RebuildRemovesOldTilesAndHandlesFarModels) {
    ASSERT_TRUE(Configure({.recast = {{"CellHeight", "0.5"}, {"DetailSampleDist", "0.5"}}}));
    world::Model &island = AddBlock({12, 0, 4}, {3, 0, 3});
    AddBlock({4, 0, 4}, {3, 0, 3}).GetSpaceNode()->SetScale({-1, 1, 1});
    ASSERT_TRUE(navigation.Rebuild("main"));
    EXPECT_EQ(ListTiles(), "0,0 1,0");
    island.GetSpaceNode()->SetPosition({400004, 0, 400004});
    ASSERT_TRUE(navigation.Rebuild("main"));
    EXPECT_EQ(ListTiles(), "0,0 50000,50000");
    // On level ground, the mesh is above all triangles that it was built from.
    EXPECT_TRUE(mesh.FindNearestPoly({4, 0, 4}, {1, 2, 1}));

    island.GetSpaceNode()->SetScale({1e4f, 1, 1e4f});
    EXPECT_FALSE(navigation.Rebuild("main"));
    EXPECT_THAT(TakeWarnings(), HasSubstr("more than 65536 tiles"));
    island.GetSpaceNode()->SetScale({1, 1, 1});
    ASSERT_TRUE(Configure({.recast = {{"VertsPerPoly", "7"}}}) && navigation.Rebuild("main"));
    EXPECT_EQ(ListTiles(), "");
    ASSERT_TRUE(Configure({.recast = {{"AgentRadius", "1e8"}}}));
    EXPECT_FALSE(navigation.Rebuild("main"));
    EXPECT_THAT(TakeWarnings(), HasSubstr("AgentRadius is missing or out of range"));
    EXPECT_FALSE(navigation.Rebuild("main"));
    EXPECT_EQ(TakeWarnings(), "") << "land that comes has it built again and again";
}

TEST_F(NavBuilding, RebuildRemovesTilesWithoutGround) {
    world::Model &shore = AddBlock({4, 0, 4}, {3, 0, 3}), &bridge = AddBlock({68, 0, 4}, {3, 0, 3});
    const auto rebuild = [&] { return navigation.Rebuild("main") ? ListTiles() : "refused"; };
    EXPECT_EQ(rebuild(), "0,0 8,0");
    world::SafeReleaseWithChildren(bridge);
    EXPECT_EQ(rebuild(), "0,0");
    world::SafeReleaseWithChildren(shore);
    EXPECT_EQ(rebuild(), "");
}

TEST_F(NavBuilding, TilesDoNotDependOnFarObjects) {
    AddBlock({4, 0.07f, 4}, {3, 0, 3});
    ASSERT_TRUE(navigation.Rebuild("main"));
    const float height = mesh.GetHeight(4, 4).value();
    for (const float depth : {0.13f, 3000.f}) {
        AddBlock({68, -depth, 4}, {3, 0, 3});
        navigation.Clear();
        ASSERT_TRUE(navigation.Rebuild("main"));
        EXPECT_EQ(mesh.GetHeight(4, 4), height) << depth;
    }
}

TEST_F(NavBuilding, RebuildsOnlyTilesThatHaveChanged) {
    LoadLand(land);
    AddBlock({12, 0, -1}, {0.5f, 2, 0.5f});
    world::Model &meadow = AddBlock({11, 0, 3}, {0.5f, 1, 0.5f}, 1, 5);
    const auto getReach = [&] { return navigation.FindPath("main", {-3, 0, 0.5f}, {11, 0, 0.5f}, 0).back().x; };
    const auto findPoly = [&] { return mesh.QueryPolys({5, -2, 1}, {6, 2, 2}, 0xFFFF, 9).at(0); };
    EXPECT_EQ(Rebuild(), "-1,-1 -1,0 0,-1 0,0 1,-1 1,0");
    EXPECT_EQ(Rebuild(), "");
    EXPECT_EQ(getReach(), 11);

    world::Model &wall = AddBlock({4, 0, 0}, {0.5f, 3, 9});
    EXPECT_EQ(Rebuild(), "0,-1 0,0");
    EXPECT_LT(getReach(), 4);
    navigation.MarkUnwalkable("main", mesh.QueryPolys({-3, -2, 0}, {-2, 2, 1}, 0xFFFF, 9));
    world::SafeReleaseWithChildren(wall);
    EXPECT_EQ(Rebuild(), "0,-1 0,0 1,-1 1,0") << "also what was closed behind it";
    EXPECT_EQ(getReach(), 11);

    ASSERT_TRUE(navigation.SetPolyArea("main", findPoly(), 3));
    EXPECT_EQ(Rebuild(), "0,0");
    EXPECT_EQ(mesh.GetPolyArea(findPoly()), 0);
    meadow.SetDetourFlag(6);
    EXPECT_EQ(Rebuild(), "1,0");
    scene->GetTerrain()->UnloadAll();
    EXPECT_EQ(Rebuild(), "");
    EXPECT_EQ(ListTiles(), "");
}

TEST_F(NavBuilding, OldLoaderTasksDoNotUndoARebuild) {
    scene->SetDetourAutoBuild(true);
    LoadLand(land);
    const auto getReach = [&] { return navigation.FindPath("main", {-3, 0, 0.5f}, {11, 0, 0.5f}, 0).back().x; };
    files.RebuildDetourArea({{9, 9, 9}, {-9, -9, -9}});
    world::Model &wall = AddBlock({4, 0, 0}, {0.5f, 3, 9});
    ASSERT_TRUE(navigation.Rebuild("main"));
    Settle();
    EXPECT_LT(getReach(), 4);

    files.RebuildDetourArea({{9, 9, 9}, {-9, -9, -9}});
    world::SafeReleaseWithChildren(wall);
    navigation.BuildTileAt("main", {4, 0, 1});
    Settle();
    EXPECT_EQ(getReach(), 11);
    files.RebuildDetourArea({{9, 9, 9}, {-9, -9, -9}});
    scene->GetTerrain()->UnloadAll();
    ASSERT_TRUE(navigation.Rebuild("main"));
    Settle();
    EXPECT_EQ(ListTiles(), "") << "what is empty stays empty";
}

// Builds and removes tiles in random order, while terrain is loaded and released.
TEST_F(NavBuilding, IncrementalBuildsMatchAFullRebuild) {
    StreamHills(6);
    const auto getHeights = [&] {
        std::vector<std::optional<float>> heights;
        for (float x = -4; x < 44; x += 0.7f)
            for (float z = -4; z < 4; z += 0.7f) heights.push_back(mesh.GetHeight(x, z));
        return heights;
    };
    std::minstd_rand dice;
    const auto roll = [&](int sides) { return int(dice() / 7 % unsigned(sides)); };
    std::vector<world::Model *> walls;
    for (int game = 0; game < 12; ++game) {
        for (int step = 0; step < 12; ++step) {
            const Vector3 position = {float(roll(44)), 0, float(roll(7) - 3)};
            switch (roll(6)) {
            case 0:
                walls.push_back(&AddBlock(position, {0.5f, 3, 1 + float(roll(3))}, roll(4) == 0, 5));
                break;
            case 1:
                if (!walls.empty()) world::SafeReleaseWithChildren(*walls.back()), walls.pop_back();
                break;
            case 2:
                files.SetViewerPosition(0, position);
                break;
            case 3:
                navigation.BuildTileAt("main", position);
                break;
            case 4:
                scene->Update(0);
                break;
            default:
                ASSERT_TRUE(navigation.Rebuild("main"));
            }
        }
        ASSERT_TRUE(navigation.Rebuild("main"));
        Settle();
        ASSERT_TRUE(navigation.Rebuild("main"));
        const auto heights = getHeights();
        navigation.Clear();
        ASSERT_TRUE(navigation.Rebuild("main"));
        EXPECT_EQ(heights, getHeights()) << game;
    }
    TakeWarnings();
}

TEST_F(NavBuilding, TilesAreTheSameWhenTheirTerrainReturns) {
    StreamHills(12);
    std::vector<std::optional<float>> before;
    for (const float x : {0.f, 80.f, 0.f}) {
        files.SetViewerPosition(0, {x, 0, 0});
        Settle();
        std::vector<std::optional<float>> heights;
        for (float way = -3; way < 9; way += 0.5f) heights.push_back(mesh.GetHeight(way, 1));
        if (before.empty()) before = heights;
        EXPECT_EQ(heights == before, x == 0) << x;
        EXPECT_EQ(Rebuild(), "") << x;
    }
}

TEST_F(NavBuilding, KeepsTilesWhenAWorldWithAnotherOriginIsAdded) {
    scene->SetDetourAutoBuild(true);
    land.height = [](float x, float) { return x / 9; };
    LoadLand(land);
    AddBlock({4, 1, 0}, {0.5f, 3, 9});
    ASSERT_TRUE(navigation.Rebuild("main"));
    const auto getReach = [&] { return navigation.FindPath("main", {-3, 0, 0.5f}, {11, 1, 0.5f}, 0).back().x; };
    EXPECT_LT(getReach(), 4);
    math3d::Matrix placement;
    placement.MakeTranslation(53.3f, 3, 7);
    Write("bare.scn", "<Kivo><SceneHeader ContentPath='bare'/></Kivo>");
    int32_t id = -1;
    ASSERT_TRUE(files.AddSceneFile("bare.scn", &id, &placement));
    EXPECT_EQ(mesh.GetOrigin().x, 53.3f);
    for (int time = 0; time < 2; ++time) {
        Settle();
        EXPECT_LT(getReach(), 4);
        EXPECT_NEAR(mesh.GetHeight(1, 1).value(), 0.1f, 0.5f);
        files.Unload(id);
    }
}

TEST_F(NavBuilding, WarnsOnceAboutMarkedModelsWithoutAShape) {
    const tests::ModelFile bare = tests::ModelFile::Of(tests::Shape::Box({1, 3, 9}));
    for (const int32_t role : {0, 1, 1, 7}) {
        world::Model &model = Add(bare, {});
        model.GetSpaceNode()->SetFlag(world::NodeFlag::kDetour);
        model.SetDetourAttr(role);
        EXPECT_TRUE(navigation.Rebuild("main"));
        EXPECT_EQ(std::ranges::count(TakeWarnings(), '\n'), role < 2) << role;
    }
}

TEST_F(NavBuilding, GetHeightReturnsTheUpperFloor) {
    Save("floor", MakeBlock({3, 0.1f, 3}));
    SceneFile file;
    for (const float y : {0.f, 10.f, 5.f})
        file.AddModel("floor.gim", {4, y, 4}, {{"Flag", SceneFile::kModel | world::NodeFlag::kDetour}});
    Load(file);
    ASSERT_TRUE(navigation.Rebuild("main"));
    EXPECT_NEAR(mesh.GetHeight(4, 4).value(), 10.3f, 0.3f);
    EXPECT_EQ(mesh.QueryPolys({4, -99, 4}, {4, 99, 4}, 1, 99).size(), 3);
}

TEST_F(NavBuilding, BuildsTilesOfStreamedChunksOnTheLoaderThread) {
    scene->SetDetourAutoBuild(true);
    WriteLand(land);
    OpenLand();
    files.SetTerrainRange(0, 1);
    files.SetViewerPosition(0, {});
    Settle();
    EXPECT_EQ(ListTiles(), "-1,-1 -1,0 0,-1 0,0");
    files.SetTerrainRange(0, 9);
    Settle();
    EXPECT_EQ(navigation.FindPath("main", {-3, 0, 0}, {11, 0, 2}, 0).back().x, 11);

    // Creates the mesh again, and then ends the scene, while the loader builds a segment.
    files.RebuildDetourArea({{1, 1, 1}, {-1, -1, -1}});
    ASSERT_TRUE(Configure({.squares = 2}));
    Settle();
    EXPECT_THAT(TakeWarnings(), HasSubstr("Add detour segment failed: invalid nav mesh"));
    files.RebuildDetourArea({{1, 1, 1}, {-1, -1, -1}});
}

TEST_F(NavBuilding, SegmentsUseTheTerrainAsOfTheirStart) {
    land.height = [](float x, float z) { return std::sin(x) / 4 + z / 9; };
    LoadLand(land);
    AddBlock({4, 1, 2}, {1, 2, 1});
    const auto listCorners = [&] {
        std::vector<Vector3> corners;
        for (const TileSet::Entry &entry : mesh.GetTiles()->GetTiles()) {
            const auto *vertices = reinterpret_cast<const Vector3 *>(entry.tile->verts);
            corners.insert(corners.end(), vertices, vertices + entry.tile->header->vertCount);
        }
        return corners;
    };
    ASSERT_TRUE(navigation.Rebuild("main"));
    const std::vector<Vector3> before = listCorners();
    ASSERT_GT(before.size(), 30);

    DetourSegment segment;
    segment.CollectTriangles(kEverywhere, *scene, -1);
    std::thread builder([&] { segment.BuildTiles("main", mesh.GetBuildConfig()); });
    scene->GetTerrain()->UnloadAll();
    builder.join();
    navigation.AddSegment(segment);
    EXPECT_EQ(listCorners(), before);
    ASSERT_TRUE(navigation.Rebuild("main"));
    EXPECT_EQ(ListTiles(), "0,0");
}

TEST_F(NavBuilding, TilesAreRemovedWithTheirTerrain) {
    ASSERT_TRUE(Configure({.maxTiles = 16}));
    scene->SetDetourAutoBuild(true);
    for (int column = 0; column < 12; ++column) land.chunks.insert({column, 0});
    WriteLand(land);
    OpenLand();
    files.SetTerrainRange(0, 1);
    // On the way back some chunks come from the cache.
    for (int step = 0; step < 24; ++step) {
        const float x = 8 * float(std::min(step, 23 - step));
        files.SetViewerPosition(0, {x, 0, 0});
        Settle();
        EXPECT_TRUE(mesh.GetHeight(x, 1)) << step;
        EXPECT_EQ(mesh.GetTiles()->GetTiles().size(), 4) << ListTiles();
    }
    scene->GetTerrain()->UnloadAll();
    Settle();
    EXPECT_EQ(ListTiles(), "");
}

TEST_F(NavBuilding, TilesAreRemovedWhileTheLoaderIsBusy) {
    scene->SetDetourAutoBuild(true);
    land.height = [](float x, float z) { return std::sin(x / 3) + z / 9; };
    LoadLand(land);
    ASSERT_TRUE(navigation.Rebuild("main"));
    files.SetTerrainRange(0, 9);
    for (float x = 0; x < 40; ++x) files.RebuildDetourArea(CubeAround({x, 0, 0}, 9)); // keeps the loader busy
    scene->GetTerrain()->UnloadAll();
    files.SetViewerPosition(0, {5000, 0, 0});
    Settle();
    EXPECT_EQ(ListTiles(), "");
}

TEST_F(NavBuilding, MovingTheWorldKeepsTheTiles) {
    const Vector3 displacement = {100.3f, 5, -77.7f};
    land.height = [](float x, float z) { return std::sin(x + z) / 9; };
    scene->SetDetourAutoBuild(true);
    WriteLand(land);
    OpenLand();
    files.SetTerrainRange(0, 1);
    files.SetViewerPosition(0, {});
    Settle();
    const std::vector<dtPolyRef> polys = mesh.QueryPolys({-4, -1, -4}, {4, 1, 4}, 1, 99);
    const Vector3 corner = mesh.GetPolyVerts(polys.at(0))[0];

    scene->TranslateAll(displacement);
    EXPECT_EQ(mesh.QueryPolys(displacement - Vector3{4, 1, 4}, displacement + Vector3{4, 1, 4}, 1, 99), polys);
    EXPECT_EQ(mesh.GetPolyVerts(polys[0])[0], corner + displacement);
    files.SetTerrainRange(0, 9);
    Settle();
    const std::span<const Vector3> path =
        navigation.FindPath("main", displacement + Vector3{-3, 0, 0}, displacement + Vector3{11, 0, 2}, 0);
    ASSERT_FALSE(path.empty());
    EXPECT_NEAR(path.back().x, displacement.x + 11, 1e-3f);
    EXPECT_NEAR(mesh.GetHeight(displacement.x, displacement.z + 1).value(), displacement.y, 0.5f);
    EXPECT_FALSE(mesh.GetHeight(0, 1));
    EXPECT_EQ(mesh.FindNearestPoly(displacement, {1, 1, 1}).value().x, displacement.x);
    EXPECT_NEAR(mesh.HitByRay(displacement + Vector3{0, 3, 0}, displacement - Vector3{0, 3, 0}, 0).value().y,
                displacement.y, 0.5f);
    EXPECT_NEAR(mesh.Raycast(displacement, displacement + Vector3{0, 0, 99}).value().point.z, displacement.z + 3.5f,
                0.5f);
    EXPECT_EQ(Rebuild(), "");

    // The mesh of the next scene file starts at the origin again.
    files.Unload(0);
    Write("next.scn", "<Kivo><Scene/></Kivo>");
    int32_t id = -1;
    ASSERT_TRUE(files.LoadFile("next.scn", &id, nullptr));
    EXPECT_EQ(mesh.GetOrigin(), Vector3());
    EXPECT_EQ(ListTiles(), "");
}

TEST_F(NavBuilding, ConnectsTilesThatEndAtChunkBorders) {
    ASSERT_TRUE(Configure({.squares = 2}));
    scene->SetDetourAutoBuild(true);
    LoadLand(land);
    EXPECT_EQ(navigation.FindPath("main", {-3, 0, 0}, {11, 0, 2}, 0).back().x, 11);
}

TEST_F(NavBuilding, SceneFilesCanRequireNavigation) {
    Write("asks.scn", "<Kivo><Scene><Detour/></Scene></Kivo>");
    for (IDetourSystem *system : {static_cast<IDetourSystem *>(nullptr), common::g_interfaces.detour}) {
        common::g_interfaces.detour = system;
        const common::Held<world::Scene> other(NewScene());
        other->GetFiles().LoadFile("asks.scn", nullptr, nullptr);
        EXPECT_EQ(bool(other->GetDetourScene(false)), bool(system));
        EXPECT_EQ(TakeWarnings(), system ? "" : "[ERROR] Detour module is required!\n");
    }
    common::g_interfaces.detour->CreateSceneDetour(nullptr);
    std::exchange(scene, nullptr)->Release();
    common::g_interfaces.detour->ReleaseAll();
    EXPECT_THAT(TakeWarnings(), HasSubstr("When release,There're 1 scns in detour !"));
}

TEST_F(NavBuilding, DrawsMeshVoxelsAndPath) {
    AddBlock({0, -1, 0}, {40, 1, 20});
    LookDown({0, 24, 0});
    ASSERT_TRUE(Configure({.squares = 16}) && navigation.Rebuild("main"));
    const auto at = [&](float x, float z) { return Show().At(uint32_t(64 + x * 4 / 3), uint32_t(32 - z * 4 / 3)); };
    const Rgb black = 0;
    EXPECT_EQ(at(20, 10), black);

    navigation.SetDrawMode("main", DrawKind::Mesh, true);
    const tests::Picture outlined = Show();
    navigation.SetHideLinesAndPoints(true);
    EXPECT_EQ(at(20, 10), Rgb(0x008060, 2));
    EXPECT_GT(Show().Count({0x008060, 2}), outlined.Count({0x008060, 2}));
    EXPECT_EQ(at(44, 10), black);
    navigation.DrawTiles("main", std::array{detour::Cell{-1, 0}});
    EXPECT_EQ(std::pair(at(-20, 10), at(20, 10)), std::pair(Rgb(0x000080, 2), Rgb(0x006080, 2)));
    navigation.SetDrawMode("main", DrawKind::Mesh, false);

    navigation.FindPath("main", {-30, 0.5f, -10}, {30, 0.5f, -10}, 0);
    EXPECT_EQ(std::pair(at(0, -12), at(33.5f, -13.5f)), std::pair(Rgb(kBlue), Rgb(kGreen)));
    navigation.BuildTileAt("main", {20, 0, 10});
    for (const DrawKind kind : {DrawKind::Voxels, DrawKind::DetailMesh}) {
        navigation.SetDrawMode("main", kind, true);
        EXPECT_TRUE(at(20, 10) != black && at(-20, 10) == black);
        navigation.SetDrawMode("main", kind, false);
    }
    navigation.SetDrawing(false);
    EXPECT_EQ(Show().Count(black), 128 * 64);
}

} // namespace
} // namespace kivo::detour
