/*
 * Tests the queries a terrain answers about its ground, water and textures, over land of 3 * 3
 * chunks that is 48 units wide. The fixture describes the land in memory, and a test adjusts that
 * description before it writes and loads it, because later changes would not reach the loaded
 * terrain. Expected values come from the height function, or from comparing independent queries at
 * the same spot, such as a height lookup, a ray and the collision scene. Rays are a start and a
 * displacement, and t is the fraction of that displacement.
 */
#include "engine/collision/ColSystem.h"
#include "engine/collision/IColResult.h"
#include "engine/collision/ISceneCol.h"
#include "tests/support/world/TerrainStage.h"

namespace kivo::terrain {
namespace {

using math3d::Vector3;
using tests::TerrainFiles;

// The frequencies differ in x and z, so swapped axes would give other heights. Results stay within
// -2 to 2, which the rays below rely on to start above the ground.
float Bumps(float x, float z) { return 2 * std::sin(x * 1.3f) * std::cos(z * 0.9f); }

class TerrainQueries : public tests::TerrainStage {
protected:
    TerrainQueries() { land.AddChunks(-1, 1); }
    // The scene goes first, while the collision interface that some tests set is still there. The
    // exchange leaves a null pointer behind, so the base class finds no released scene.
    ~TerrainQueries() override {
        std::exchange(scene, nullptr)->Release();
        common::g_interfaces.collision = nullptr;
    }

    TerrainFiles land = {.unitSize = 2, .height = Bumps};
};

// Keeps the triangles it is given and checks that each corner carries its own mask value, which
// the test's mask function derives from the x of that corner.
struct Collector final : ITerrain::IntersectCallback {
    bool OnTriangle(const float v[9], const uint32_t userData[3]) override {
        triangles.push_back({{{v[0], v[1], v[2]}, {v[3], v[4], v[5]}, {v[6], v[7], v[8]}}});
        for (int i = 0; i < 3; ++i) EXPECT_EQ(userData[i], uint32_t(v[3 * i] + 100));
        return continues;
    }
    std::vector<std::array<Vector3, 3>> triangles;
    // Returned to the cast after each triangle; false asks it to stop.
    bool continues = true;
};

TEST_F(TerrainQueries, AllQueriesSeeTheSameTriangles) {
    land.mask = [](float x, float) { return uint32_t(x + 100); };
    // Holes do not affect these queries: the cast still counts all 9 * 8 * 8 * 2 triangles, and
    // heights and rays are found there too. Only the collision scene leaves them out.
    land.isHole = [](float x, float) { return x > 12; };
    const ITerrain &terrain = LoadLand(land);
    Collector all;
    // A box is given as its maximum, then its minimum.
    terrain.AABBCast({{99, 99, 99}, {-99, -99, -99}}, all);
    ASSERT_EQ(all.triangles.size(), 9 * 128);
    for (const auto &[a, b, c] : all.triangles) {
        EXPECT_EQ(a.y, Bumps(a.x, a.z));
        // The weights add up to 1 and none is 0, so the point lies inside the triangle and no
        // neighbour can answer for it.
        const Vector3 point = a * 0.6f + b * 0.3f + c * 0.1f, face = (b - a).Cross(c - a).Normalized();
        float height, t;
        Vector3 normal;
        uint32_t mask;
        ASSERT_TRUE(terrain.GetHeight({point.x, point.z}, &height, &normal, &mask));
        ASSERT_NEAR(height, point.y, 1e-4f);
        ASSERT_TRUE(normal.IsEqual(face, 1e-4f));
        // The mask at a point is that of its cell, taken from the corner with the lowest x, not
        // interpolated.
        ASSERT_EQ(mask, uint32_t(std::min({a.x, b.x, c.x}) + 100));
        // The ray starts 0.01 above the face and is 0.04 long, so it hits at 0.01 / 0.04 = 0.25.
        ASSERT_TRUE(terrain.HitByRay({point + face * 0.01f, face * -0.04f}, &t));
        ASSERT_NEAR(t, 0.25f, 1e-3f);
        // Straight down onto a corner, where boxes and chunks meet.
        ASSERT_TRUE(terrain.HitByRay({a + Vector3{0, 5, 0}, {0, -10, 0}}, &t));
        ASSERT_NEAR(t, 0.5f, 1e-4f);
    }

    Collector some, first;
    first.continues = false;
    // The box touches two cells, one on each side of the chunk border at x = 8, which makes 4
    // triangles. Refusing at the first one still yields 2, so a false return does not end the
    // whole cast.
    for (Collector *collector : {&some, &first}) terrain.AABBCast({{9, 9, 1.5f}, {7, -9, 0.5f}}, *collector);
    EXPECT_EQ(some.triangles.size(), 4);
    EXPECT_EQ(first.triangles.size(), 2);
}

TEST_F(TerrainQueries, QueriesFollowAMovedTerrain) {
    common::g_interfaces.collision = &collision::GetColSystem();
    land.layers = {{"g.png"}};
    land.water = {.height = 1, .texture = "b.png"};
    WriteLand(land);
    const ITerrain &terrain = OpenLand();
    // The small range brings in only part of the land before the move and the huge one the rest
    // after it. Chunks that were shifted and chunks that were placed later must then agree.
    files.SetTerrainRange(0, 1);
    files.SetViewerPosition(0, {});
    Settle();
    const Vector3 displacement = {100.3f, 8, -77.7f};
    scene->TranslateAll(displacement);
    files.SetTerrainRange(0, 1e9f);
    Settle();
    EXPECT_EQ(terrain.GetObjectCount(), 9);
    // Over the borders between the chunks.
    for (float x = -23; x < 24; x += 1.5f) {
        for (float z = -23.75f; z < 24; z += 0.75f) {
            const Vector3 above = Vector3{x, 9, z} + displacement;
            float height = 0, water = 0, t = 0;
            ASSERT_TRUE(terrain.GetHeight({above.x, above.z}, &height) &&
                        terrain.GetWaterHeight({above.x, above.z}, &water))
                << x << ' ' << z;
            ASSERT_EQ(water, 1 + displacement.y);
            ASSERT_TRUE(terrain.HitByRay({above, {0, -20, 0}}, &t)) << x << ' ' << z;
            // The ray is 20 long, so 20 * t is the drop from its start to the ground.
            ASSERT_NEAR(above.y - 20 * t, height, 1e-3f);
            const collision::IColResult *solid =
                scene->GetColScene(false)->HitByRay(above, above - Vector3{0, 20, 0}, {});
            ASSERT_TRUE(solid->IsHit()) << x << ' ' << z;
            ASSERT_NEAR(solid->GetPoint().y, height, 1e-2f);
        }
    }
    // Chunks are 16 wide and centred on multiples of 16, so an offset of 15 already belongs to
    // column 1.
    EXPECT_EQ(terrain.InWhichChunk({displacement.x + 15, displacement.z - 15}), (ChunkId{1, -1}));
    EXPECT_EQ(FindChunk(1, 0)->GetSpaceNode()->GetWorldPosition(), displacement + (Vector3{16, 0, 0}));
}

TEST_F(TerrainQueries, RaysFindTheNearestFrontFaceAndRefuseInvalidNumbers) {
    // Makes a ridge at x = 12 and another at x = -12, each falling to 0 within one cell of 2
    // units.
    land.height = [](float x, float) { return std::abs(x) == 12 ? 4.f : 0.f; };
    const ITerrain &terrain = LoadLand(land);
    for (const float side : {-1.f, 1.f}) {
        float t = 0;
        // At height 2 the ray meets the outer slope at x = 13, so t = (23 - 13) / 50 = 0.2. It
        // would also cross the other slopes, which must not win.
        EXPECT_TRUE(terrain.HitByRay({{23 * side, 2, 1}, {-50 * side, 0, 0}}, &t));
        EXPECT_FLOAT_EQ(t, 0.2f);
    }
    // In order: a ray from below, one that ends exactly on the ground, one beside the land, one
    // without length, and three with numbers that are not finite or far too large.
    const math3d::Line3 misses[] = {
        {{1, -1, 1}, {0, 2, 0}},   {{1, 2, 1}, {0, -2, 0}},     {{25, 1, 0}, {0, -2, 0}},      {{1, 1, 1}, {}},
        {{NAN, 1, 0}, {0, -2, 0}}, {{1e30f, 1, 0}, {0, -2, 0}}, {{0, 1, 0}, {0, -INFINITY, 0}}};
    for (const math3d::Line3 &miss : misses)
        EXPECT_FALSE(terrain.HitByRay(miss, nullptr) || terrain.PickTexture(miss, nullptr));
    for (const float x : {24.1f, 1e30f, NAN})
        EXPECT_FALSE(terrain.GetHeight({x, 0}, nullptr) || terrain.GetWaterHeight({0, x}, nullptr));
    // The nearest chunk centre counts: -0.6 rounds to -1 and -0.4 to 0.
    EXPECT_EQ(terrain.InWhichChunk({-0.6f * 16, -0.4f * 16}), (ChunkId{-1, 0}));
    // Chunk 1 begins at x = 8, so the third height is the one at x = 8 + 2 * 2 = 12, on the ridge.
    EXPECT_EQ(terrain.GetChunkHeights({1, 0})[2], 4);
    EXPECT_TRUE(terrain.GetChunkHeights({2, 0}).empty());
}

TEST_F(TerrainQueries, FindsWaterOnlyAboveItsCellsAndDownwards) {
    land.height = [](float, float z) { return z / 4; };
    land.layers = {{"g.png"}};
    land.water = {.height = 1, .texture = "b.png", .covers = [](float x, float) { return x > 2; }};
    const ITerrain &terrain = LoadLand(land);
    float found = 0;
    EXPECT_TRUE(terrain.GetWaterHeight({3, 0}, &found) && found == 1);
    EXPECT_FALSE(terrain.GetWaterHeight({1, 0}, &found) || terrain.GetWaterHeight({-12, 0}, &found));
    // The ray starts over dry cells. It falls from 3 to 1 at t = 2 / 8 = 0.25, where x = -1 + 10 =
    // 9 is covered.
    EXPECT_TRUE(terrain.HitWaterByRay({{-1, 3, 0}, {40, -8, 0}}, &found) && found == 0.25f);
    // A downward ray that starts under the surface still finds it, behind its start: (1 - 0) / -2
    // = -0.5.
    EXPECT_TRUE(terrain.HitWaterByRay({{3, 0, 0}, {0, -2, 0}}, &found) && found == -0.5f);
    EXPECT_FALSE(terrain.HitWaterByRay({{3, 0, 0}, {0, 2, 0}}, &found) ||
                 terrain.HitWaterByRay({{1, 3, 0}, {0, -8, 0}}, &found));
    // The ground at z = 7 is 7 / 4 = 1.75 and rises above the water at 1; at x = 1 there is no
    // water.
    for (const auto &[x, z, isBelow] : {std::tuple(3.f, 0.f, true), {3, 7, false}, {1, 0, false}}) {
        // Starts with the wrong answer, so the call has to write the flag in both cases.
        bool below = !isBelow;
        EXPECT_STREQ(terrain.PickTexture({{x, 9, z}, {0, -20, 0}}, &below), "g.png");
        EXPECT_EQ(below, isBelow);
    }
    bool below = false;
    // The ray ends at 0.5, past the water but short of the ground, so the flag is set although no
    // texture is found.
    EXPECT_TRUE(!terrain.PickTexture({{3, 1.5f, 0}, {0, -1, 0}}, &below) && below);
}

TEST_F(TerrainQueries, ChunksAreSortedByDepth) {
    LoadLand(land);
    ChunkLod &chunk = *FindChunk(1, 0);
    chunk.SetSortBias(2);
    // The chunk centre is at x = 16: 16 - 6 = 10, plus the bias of 2. In the opposite direction
    // the -10 counts as 0, which leaves the bias.
    EXPECT_EQ(chunk.GetSortDistanceAlong({6, 3, 0}, {1, 0, 0}), 12);
    EXPECT_EQ(chunk.GetSortDistanceAlong({6, 3, 0}, {-1, 0, 0}), 2);
    // This distance is squared before the bias is added: 10 * 10 + 3 * 3 + 2 = 111.
    EXPECT_EQ(chunk.GetSortDistance({6, 3, 0}), 111);
}

TEST_F(TerrainQueries, ActiveChunksAreInTheCollisionScene) {
    common::g_interfaces.collision = &collision::GetColSystem();
    land.isHole = [](float x, float z) { return x > 12 && z > 12; };
    const ITerrain &terrain = LoadLand(land);
    collision::ISceneCol &solid = *scene->GetColScene(false);
    // Returns 99 for no hit, a height the ground cannot have.
    const auto drop = [&](float x, float z) {
        const collision::IColResult *result = solid.HitByRay({x, 5, z}, {x, -5, z}, {});
        return result && result->IsHit() ? result->GetPoint().y : 99;
    };
    // The last two positions share a chunk with the hole, so they would show a hole that displaces
    // other cells.
    for (const math3d::Vector2 position : {math3d::Vector2{0.3f, 1.1f}, {-17.5f, 3}, {9.2f, 10.7f}, {8.4f, 9.1f}}) {
        float height = 0;
        terrain.GetHeight(position, &height);
        EXPECT_NEAR(drop(position.x, position.y), height, 1e-3f);
    }
    EXPECT_EQ(drop(15, 15), 99);
    EXPECT_EQ(solid.GetColObjectCount(), 9);
    // Chunks out of range leave the collision scene at once, without a scene update.
    files.SetTerrainRange(0, 1);
    EXPECT_EQ(solid.GetColObjectCount(), 1);
    EXPECT_EQ(drop(-17.5f, 3), 99);
}

} // namespace
} // namespace kivo::terrain
