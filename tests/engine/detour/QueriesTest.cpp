/*
 * Checks paths, rays, heights and polygon lookups on small maps whose expected results can be
 * worked out by hand. A map is drawn as rows of squares 2 units wide, with x along a row and z
 * from row to row; "#" is a gap, and a digit is a square of that area. Most tests load such a map
 * into "main" and then query it directly or through the navigation scene. One builds its mesh from
 * blocks instead and compares many random rays with Detour's own query.
 */
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/NavStage.h"

#include <random>

namespace kivo::detour {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using tests::NavFiles;

class NavQueries : public tests::NavStage {
protected:
    // Returns the corners of the path, for example "1,1 4,6".
    std::string Walk(const Vector3 &start, const Vector3 &end, int budget = 0) {
        // The stream position is 0 until the first corner is written, which keeps a space from
        // leading the text. An empty result means that no path was found.
        std::ostringstream text;
        for (const Vector3 &corner : navigation.FindPath("main", start, end, budget))
            text << (text.tellp() ? " " : "") << corner.x << ',' << corner.z;
        return text.str();
    }
    // Searches a column from height -1 to 99 with all flags set. Use points inside a square, since
    // a point on an edge may match several; where there is none, at() throws and the test fails.
    dtPolyRef PolyAt(float x, float z) { return mesh.QueryPolys({x, -1, z}, {x, 99, z}, 0xFFFF, 1).at(0); }
};

TEST_F(NavQueries, FindPathGoesAroundCornersOrToTheNearestPoint) {
    // The first gap covers x 4 to 8 and z 0 to 4, so paths turn at 4,4 and 8,4. The second covers
    // x 12 to 14 in all rows and cuts off the last column, so a path to x 15 ends at 12.
    ASSERT_TRUE(LoadNav({.rows = {"..##..#.", "..##..#.", "......#."}}));
    EXPECT_EQ(Walk({3, 0, 1}, {11, 0, 1}), "3,1 4,4 8,4 11,1");
    EXPECT_EQ(Walk({1, 0, 1}, {1.5f, 0, 1}), "1,1 1.5,1");
    EXPECT_EQ(Walk({3, 0, 1}, {15, 0, 1}), "3,1 4,4 8,4 12,1");
    // The end is less than 0.0001 away from the start on both axes, so the two merge into one
    // corner.
    EXPECT_EQ(Walk({1, 0, 1}, {1.00009f, 0, 1.00009f}), "1,1");
    // A point in a gap, one that is not a number, one far away and one too high above the mesh
    // give no path, as start or as end.
    for (const Vector3 &nowhere : {Vector3{6, 0, 1}, {NAN, 0, 1}, {1e30f, 0, 1}, {1, 9, 1}})
        EXPECT_EQ(Walk(nowhere, {1, 0, 1}) + Walk({1, 0, 1}, nowhere), "");

    // A limited search may stop early but must still return a path from the start. With a budget
    // of 1 it gets no further than x 4.
    for (int budget = 1; budget < 20; ++budget)
        EXPECT_THAT(Walk({1, 0, 1}, {11, 0, 1}, budget), testing::StartsWith("1,1 "));
    EXPECT_LE(mesh.FindPath({1, 0, 1}, {11, 0, 1}, 1).back().x, 4);
    const size_t before = tests::heapCalls;
    // Calls the mesh directly, because the text built by Walk could allocate memory itself.
    for (const int budget : {0, 1, 19}) mesh.FindPath({1, 0, 1}, {11, 0, 1}, budget);
    EXPECT_EQ(tests::heapCalls, before);
}

TEST_F(NavQueries, CostsFlagsAndAreasChangeThePath) {
    // The direct way crosses the square of area 3; the way round passes below the gap in the
    // middle.
    ASSERT_TRUE(LoadNav({.rows = {".3.", ".#.", "..."}}));
    const auto walkWith = [&](float cost, uint16_t flags) {
        DetourConfig config = mesh.GetDetourConfig();
        config.AreaCost[3] = cost, config.Flag = flags;
        mesh.SetDetourConfig(config);
        return Walk({1, 0, 1}, {5, 0, 1});
    };
    const std::string straight = "1,1 5,1", round = "1,1 2,4 4,4 5,1";
    // At cost 20, the 2 units across the gate count as 40, far more than the whole detour of about
    // 8.3.
    EXPECT_EQ(walkWith(20, 0xFFFF), round);
    // Flag 1 admits area 0 but not area 3, and flag 0 admits nothing.
    EXPECT_EQ(walkWith(1, 1), round);
    EXPECT_EQ(walkWith(1, 0), "");
    // A negative cost or one that is not a number must not upset the search, which still finds the
    // direct way.
    for (const float cost : {-50.f, NAN, 1.f}) EXPECT_EQ(walkWith(cost, 0xFFFF), straight);

    const dtPolyRef gate = PolyAt(3, 1);
    EXPECT_EQ(mesh.GetPolyArea(gate), 3);
    // Area 37 is admitted by bit 5, as 37 modulo 32 is 5. Area 17 would need bit 17, which 16 flag
    // bits cannot hold, so even 0xFFFF keeps the path out.
    EXPECT_TRUE(navigation.SetPolyArea("main", gate, 37));
    EXPECT_EQ(walkWith(1, 1 | 32), straight);
    EXPECT_TRUE(navigation.SetPolyArea("main", gate, 17));
    EXPECT_EQ(walkWith(1, 0xFFFF), round);
    EXPECT_FALSE(navigation.SetPolyArea("main", gate + 99, 1) || mesh.GetPolyArea(0) ||
                 navigation.SetPolyArea("none", gate, 1));
}

TEST_F(NavQueries, RaysStopAtWalls) {
    // The floor rises from 3 at x 0 to 8 at x 10, where the gap begins.
    ASSERT_TRUE(LoadNav({.rows = {".....#"}, .height = [](float x, float) { return 3 + x / 2; }}));
    for (float z = 0.1f; z < 2; z += 0.1f) {
        // The wall is 9 of 30 units along x, so the ray has covered 0.3 of its way in z. The
        // height comes from the floor, not from the ray.
        const NavQuery::RayHit hit = mesh.Raycast({1, 3, 1}, {31, 0, z}).value();
        EXPECT_TRUE(hit.point.IsEqual({10, 8, 1 + 0.3f * (z - 1)}, 1e-3f) && hit.normal == (Vector3{-1, 0, 0}));
    }
    // Without a wall, the result is the given end, including its height of 77.
    EXPECT_EQ(mesh.Raycast({1, 3, 1}, {9, 77, 1})->point, (Vector3{9, 77, 1}));
    EXPECT_FALSE(mesh.Raycast({15, 3, 1}, {1, 3, 1}) || mesh.Raycast({1, 3, 1}, {NAN, 0, 0}));

    // The ray enters the bounding box of the square (x from 4 to 6) at its top. The result is the nearest point
    // within 0.6 of that.
    EXPECT_TRUE(mesh.HitByRay({5, 50, 1}, {5, -50, 1}, 0.6f).value().IsEqual({5, 5.5f, 1}, 1e-3f));
    // The ray passes 0.5 beside the edge at z 2, within the 0.6 allowed. At 2.7 it is 0.7 away and
    // misses.
    EXPECT_NEAR(mesh.HitByRay({5, 50, 2.5f}, {5, -50, 2.5f}, 0.6f).value().z, 2, 1e-3f);
    // Coming from the far side, the ray meets the last square first, at its edge at x 10.
    EXPECT_NEAR(mesh.HitByRay({40, 7.5f, 1}, {0, 7.5f, 1}, 1).value().x, 10, 1e-3f);
    EXPECT_FALSE(mesh.HitByRay({5, 50, 2.7f}, {5, -50, 2.7f}, 0.6f) || mesh.HitByRay({5, 50, 1}, {5, 7, 1}, 0.6f) ||
                 mesh.HitByRay({NAN, 0, 0}, {}, 1));
}

TEST_F(NavQueries, RaycastMatchesTheLibrary) {
    // The default seed gives the same blocks and rays in each run.
    std::minstd_rand dice;
    const auto roll = [&] { return Vector3{float(dice() % 3000) / 101, 0.25f, float(dice() % 3000) / 101}; };
    // The ground reaches from -1 to 31 in x and z with its top at height 0, so all rolled points,
    // which stay below 30, lie above it.
    AddBlock({15, -1, 15}, {16, 1, 16});
    for (int i = 0; i < 12; ++i) AddBlock(roll(), {1, 1.5f, 0.5f});
    ASSERT_TRUE(Configure() && navigation.Rebuild("main"));
    dtNavMeshQuery library;
    library.init(&mesh.GetTiles()->GetMesh(), 64);
    const dtQueryFilter filter;
    int walls = 0;
    for (int i = 0; i < 1000; ++i) {
        const Vector3 start = roll(), end = roll();
        dtPolyRef first = 0;
        Vector3 nearest, normal;
        float t;
        // Uses the mesh's own search extents, so that both sides start on the same polygon or both
        // find none.
        library.findNearestPoly(&start.x, &mesh.GetDetourConfig().PickExtension.x, &filter, &first, &nearest.x);
        const std::optional<NavQuery::RayHit> hit = mesh.Raycast(start, end);
        ASSERT_EQ(bool(hit), first != 0);
        if (!hit) continue;
        library.raycast(first, &start.x, &end.x, &filter, &t, &normal.x, nullptr, nullptr, 0);
        // The library reports a very large t when the ray reaches its end, so it is limited to 1.
        const Vector3 point = start + (end - start) * std::min(t, 1.f);
        // Heights are left out by comparing the hit's y with itself; the library's ray gives only
        // a position along the line.
        ASSERT_TRUE(hit->point.IsEqual({point.x, hit->point.y, point.z}, 1e-3f) && hit->normal.IsEqual(normal, 1e-3f))
            << i;
        walls += t < 1;
    }
    // Ensures that both blocked and free rays occurred often enough for the comparison to mean
    // something.
    EXPECT_TRUE(walls > 200 && walls < 800) << walls;
}

TEST_F(NavQueries, FindsHeightsNearestPointsAndPolygons) {
    ASSERT_TRUE(LoadNav({.rows = {"......", "..#..."}, .height = [](float x, float) { return x / 2; }}));
    for (const float x : {0.f, 1.f, 2.f, 7.3f, 8.f, 12.f}) EXPECT_NEAR(mesh.GetHeight(x, 1).value(), x / 2, 1e-4f);
    // The gap starts at x 4. A point 0.005 inside it still counts as on the mesh, but 0.02 is too
    // far.
    EXPECT_NEAR(mesh.GetHeight(4.005f, 3).value(), 2, 1e-4f);
    EXPECT_FALSE(mesh.GetHeight(4.02f, 3) || mesh.GetHeight(NAN, 1));
    EXPECT_EQ(mesh.FindNearestPoly({13, 6, 1}, {2, 2, 2}), (Vector3{12, 6, 1}));
    EXPECT_EQ(mesh.FindNearestPoly({200, 6, 1}, {1e30f, 1e30f, 1e30f}), (Vector3{12, 6, 1}));
    // The mesh ends at x 12, so a point at 15 is 3 away, beyond the extent of 2.
    EXPECT_FALSE(mesh.FindNearestPoly({15, 6, 1}, {2, 2, 2}));

    const std::vector<dtPolyRef> all = mesh.QueryPolys({-1e30f, -1e30f, -1e30f}, {1e30f, 1e30f, 1e30f}, 1, 99);
    // Twelve squares less one gap leave 11 polygons; the set shows that none is returned twice.
    EXPECT_EQ(std::pair(all.size(), std::set(all.begin(), all.end()).size()), std::pair(11ul, 11ul));
    EXPECT_EQ(mesh.QueryPolys({-1, -1, -1}, {1, 1, 1}, 1, 99).size(), 1);
    EXPECT_TRUE(mesh.QueryPolys({}, {9, 9, 9}, 2, 99).empty());
    // Corners start at the lowest x and z and go along z first. This order also decides which edge
    // comes first in the neighbor check below.
    EXPECT_THAT(mesh.GetPolyVerts(PolyAt(3, 1)),
                ElementsAre(Vector3{2, 1, 0}, Vector3{2, 1, 2}, Vector3{4, 2, 2}, Vector3{4, 2, 0}));
    // The result ends at the first edge without a neighbor, which is the second edge here.
    EXPECT_THAT(mesh.GetPolyNeighbours(PolyAt(5, 1)), ElementsAre(PolyAt(3, 1)));
}

TEST_F(NavQueries, HandlesHugeAndInvertedBoxes) {
    ASSERT_TRUE(LoadNav({.rows = {"......"}}));
    const Vector3 largest = Vector3{1, 1, 1} * std::numeric_limits<float>::max();
    EXPECT_EQ(mesh.QueryPolys(-largest, largest, 1, 99).size(), 6);
    EXPECT_EQ(mesh.FindNearestPoly({20, 0, 1}, largest), (Vector3{12, 0, 1}));
    // The index of the first tile overflows, but not that of the last tile.
    const float half = -0x1p31f * mesh.GetBuildConfig().GetTileWorldSize();
    EXPECT_FALSE(mesh.FindNearestPoly({1e9f, 0, 1e9f}, {half, 1, half}));
}

TEST_F(NavQueries, IslandsAreUnreachableAndCanBeClosed) {
    // Gaps leave three islands, and the jump joins the first two, from x 1 to x 13. The path from
    // 9 to 17 must therefore go back to 1 first.
    ASSERT_TRUE(LoadNav({.rows = {".....#...#.."}, .jump = {{1, 0, 1, 13, 0, 1}}}));
    EXPECT_EQ(Walk({9, 0, 1}, {17, 0, 1}), "9,1 1,1 13,1 17,1");
    std::set<int> squares;
    // Dividing by 2 gives the number of the square. With 300 draws over eight squares of equal
    // size, missing one by chance is practically impossible; squares 10 and 11 must never occur.
    for (int i = 0; i < 300; ++i) squares.insert(int(mesh.FindRandomReachablePoint({1, 0, 1}).value().x / 2));
    EXPECT_THAT(squares, ElementsAre(0, 1, 2, 3, 4, 6, 7, 8));

    // Without starting polygons nothing is closed. With one, whatever it cannot reach is closed,
    // while the island behind the jump stays open.
    navigation.MarkUnwalkable("main", {});
    EXPECT_TRUE(mesh.GetHeight(21, 1));
    navigation.MarkUnwalkable("main", std::array{PolyAt(9, 1)});
    EXPECT_TRUE(mesh.GetHeight(17, 1) && !mesh.GetHeight(21, 1));
}

TEST_F(NavQueries, MeshWithoutSettingsFindsNothingAndLogsItOnce) {
    EXPECT_EQ(Walk({}, {}), "");
    EXPECT_FALSE(mesh.GetHeight(0, 0) || mesh.FindNearestPoly({}, {}) || mesh.GetPolyArea(1) || mesh.Save("/none.nav"));
    EXPECT_FALSE(navigation.Rebuild("main"));
    EXPECT_THAT(TakeWarnings(), testing::AllOf(HasSubstr("DetourMesh::main QueryPolys before init mesh"),
                                               HasSubstr("mesh main is not initialized!"),
                                               HasSubstr("Getheight() failed! Detour mesh main is not inited!")));
    // Characters query the mesh in every frame, so the message must not be repeated.
    EXPECT_FALSE(mesh.GetHeight(0, 0) || mesh.FindNearestPoly({}, {}));
    EXPECT_EQ(Walk({}, {}) + TakeWarnings(), "");
}

TEST_F(NavQueries, MovingNodesFollowTheHeightOfTheMesh) {
    ASSERT_TRUE(LoadNav({.rows = {"..#."}, .height = [](float x, float) { return x; }}));
    world::ISpaceNode &node = *Add("red.gim", {1, 0, 1}).GetSpaceNode();
    node.MoveTo({7, 0, 1}, {.speed = 1, .options = world::ISpaceNode::Move::kDetourHeight});
    for (const Vector3 &position : {Vector3{3, 3, 1}, {5, 3, 1}, {7, 7, 1}}) {
        // Each step covers 2 units. At x 5 the node is over the gap and keeps height 3 from the
        // step before, then takes height 7 on the last square.
        scene->StepMovingNodes(2);
        EXPECT_TRUE(node.GetWorldPosition().IsEqual(position, 1e-4f));
    }
}

} // namespace
} // namespace kivo::detour
