#include "tests/engine/collision/CollisionFixture.h"

#include "tests/support/heap/HeapCalls.h"
#include <numbers>

namespace kivo::collision {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;
using Queries = CollisionTest;

TEST_F(Queries, ARayReturnsItsHitWithoutAllocations) {
    IColObject &wall = AddMesh(Shape::Square(5).Colored(0xFF123456), {0, 0, 10});
    IColObject &box = AddBox({3, 0, 5});
    const IColResult &result = *scene->HitByRay({1, 2, 0}, {1, 2, 40}, {});
    EXPECT_THAT(ObjectsOf(&result), ElementsAre(&wall));
    EXPECT_THAT(result.GetPoint(), IsNear({1, 2, 10}));
    EXPECT_THAT(result.GetNormal(), IsNear({0, 0, -1}));
    EXPECT_FLOAT_EQ(result.GetFraction(), 0.25f);
    EXPECT_EQ(result.GetColor(), 0x123456u);

    const size_t before = tests::heapCalls;
    scene->HitByRay({3, 0, 0}, {3, 0, 40}, {});
    EXPECT_EQ(tests::heapCalls, before);
    EXPECT_TRUE(result.GetObject(0) == &box && result.GetColor() == 0);

    for (const Vector3 &end : {Vector3{9, 0, 40}, Vector3{9, 0, 0}, Vector3{NAN, 0, 0}})
        EXPECT_TRUE(!scene->HitByRay({9, 0, 0}, end, {})->IsHit() && result.GetObjectCount() == 0);
}

TEST_F(Queries, ARayIsExactForLargeBoxes) {
    IColObject &ground = Add(system.CreateBox({1000, 25, 1000}), {0, -25, 0});
    for (float x = -990; x < 1000; x += 90)
        for (float z = -990; z < 1000; z += 90) { // this ray is as short as that of a wheel
            const IColResult &hit = *scene->HitByRay({x, 0.3f, z}, {x + 0.1f, -0.3f, z}, {});
            ASSERT_THAT(hit.GetPoint(), IsNear({x + 0.05f, 0, z}, 1e-4f));
            ASSERT_THAT(hit.GetNormal(), IsNear({0, 1, 0}));
        }

    Matrix3 turn;
    turn.MakeRotationY(std::numbers::pi_v<float> / 4);
    ground.SetRotation(turn);
    const float corner = 1000 * std::numbers::sqrt2_v<float>;
    const IColResult &side = *scene->HitByRay({corner, -9, corner}, {0, -9, 0}, {});
    EXPECT_THAT(side.GetPoint(), IsNear({corner / 2, -9, corner / 2}, 0.01f));
    EXPECT_THAT(side.GetNormal(), IsNear({std::numbers::sqrt2_v<float> / 2, 0, std::numbers::sqrt2_v<float> / 2}));
    EXPECT_FALSE(scene->HitByRay({0, -9, 0}, {0, 9, 0}, {})->IsHit()) << "from within";
    EXPECT_FALSE(scene->HitByRay({corner, 0, 0.1f}, {corner, -9, 9}, {})->IsHit()) << "past a corner";
}

TEST_F(Queries, FilterByMaskGroupAndColor) {
    // Floors at the heights 4 to 1: mask, group, color.
    const uint16_t floors[][3] = {{3, 5, 7}, {3, 5, 5}, {4, 5, 8}, {4, 2, 8}};
    for (float height = 4; const auto &[mask, group, color] : floors) {
        IColObject &floor = AddMesh(Floor(5, color), {0, height--, 0});
        floor.SetMask(mask);
        floor.SetGroup(group);
    }
    const std::pair<Filter, int> cases[] = {
        {{}, 4},
        {{0, 0, 2}, 3},
        {{1, 0, 0}, 2},
        {{0, 4, 0}, 1},
        {{0, 0, 0, FilterType::Include}, 0},
        {{0xFFFF, 0xFFFF, 8, FilterType::Include}, 2},
        {{0xFFFF, 2, ~0u, FilterType::Include}, 1},
        {{3, 5, 5, FilterType::Equal}, 3},
        {{3, 2, 5, FilterType::Equal}, 0},
        {{0, 0, 7, FilterType::Inequal}, 3},
        {{3, 5, 0, FilterType::Inequal}, 1},
    };
    const Held<IColObject> ball(system.CreateSphere(0.1f));
    for (int row = 0; const auto &[filter, height] : cases) {
        const auto heightOf = [](const IColResult &hit) { return hit.IsHit() ? std::lround(hit.GetPoint().y) : 0; };
        EXPECT_EQ(heightOf(CastDown(1, 2, filter)), height) << row;
        EXPECT_EQ(heightOf(*scene->SweepTest(*ball, {1, 9, 2}, {1, -9, 2}, filter)), height) << row++;
    }
}

TEST_F(Queries, FilteredTrianglesHideNoOthers) {
    AddMesh(Floor(5, 1).Moved({0, 2, 0}).Add(Floor(5, 2)).Add(Floor(5, 1).Moved({0, -2, 0})));
    EXPECT_THAT(CastDown(1, 2, {.color = 1}).GetPoint(), IsNear({1, 0, 2}));
}

TEST_F(Queries, ASweepKeepsTheRotationAndIgnoresItsObject) {
    IColObject &plank = Add(system.CreateBox({3, 1, 1}), {5, 0, 0});
    Matrix3 turn;
    turn.MakeRotationY(1.57f);
    plank.SetRotation(turn);
    IColObject &box = AddBox({14, 0, 0});
    IColObject &mesh = AddMesh(Shape::Box({1, 1, 1}).Colored(9), {20, 0, 0});
    const IColResult *result = scene->SweepTest(plank, {}, {20, 0, 0}, {});
    EXPECT_THAT(ObjectsOf(result), ElementsAre(&box));
    EXPECT_NEAR(result->GetFraction(), 0.5, 0.01);
    EXPECT_EQ(result->GetColor(), 0u);
    EXPECT_FALSE(scene->SweepTest(plank, {}, {0, 20, 0}, {})->IsHit());
    EXPECT_FALSE(scene->SweepTest(plank, {}, {}, {})->IsHit());
    EXPECT_FALSE(scene->SweepTest(mesh, {}, {1, 0, 0}, {}) || scene->SweepIntersect(mesh, {}, {1, 0, 0}, {}));
    EXPECT_TRUE(log.Has("sweep test only support convex shape"));
}

TEST_F(Queries, ASweepReturnsAllHitsInOrder) {
    IColObject &far = AddBox({0, -8, 0}), &near = AddBox({0, 8, 0}), &floor = AddMesh(Floor(5, 4));
    const Held<IColObject> ball(system.CreateSphere(0.5f));
    const auto sweep = [&] { return ObjectsOf(scene->SweepIntersect(*ball, {0, 20, 0}, {0, -20, 0}, {})); };
    CastDown(0, 0);
    EXPECT_THAT(sweep(), ElementsAre(&near, &floor, &floor, &far)); // both triangles
    CastDown(0, 0, {.color = 4});
    EXPECT_THAT(sweep(), ElementsAre(&near, &far));
}

TEST_F(Queries, AStaticTestFindsEachObjectOnce) {
    IColObject &box = AddBox({0, 0.9f, 0}), &floor = AddMesh(Floor(5, 0, 4));
    IColObject &ball = Add(system.CreateSphere(1), {1.9f, 1.5f, 0});
    Add(system.CreateSphere(1), {-1.9f, 2.8f, 1.9f}); // only their boxes meet
    EXPECT_THAT(ObjectsOf(scene->StaticTest(box, {})), UnorderedElementsAre(&floor, &ball));
    ball.SetGroup(1);
    EXPECT_THAT(ObjectsOf(scene->StaticTest(box, {.group = 1})), ElementsAre(&floor));
    EXPECT_THAT(ObjectsOf(scene->StaticTest(AddMesh(Shape::Square(0.5f)), {})), ElementsAre(&box));
}

TEST_F(Queries, AStaticTestOfALargeBallIsExact) {
    IColObject &ball = Add(system.CreateSphere(5), {});
    for (const auto &[position, isNear] : {std::pair{4.6f, false}, {4.1f, false}, {3.9f, true}}) {
        const Held<IColObject> box = common::Hold(&Add(system.CreateBox({0.5f, 0.5f, 0.5f}), {position, 0, position}));
        EXPECT_EQ(scene->StaticTest(ball, {})->IsHit(), isNear) << position;
        scene->RemoveColObject(box.get());
    }
}

TEST_F(Queries, FindMovedObjectsWithoutASimulationStep) {
    Matrix3 turn;
    turn.MakeRotationY(std::numbers::pi_v<float> / 2);
    for (const int flags : {0, ColFlag::kStatic, ColFlag::kKinematic}) {
        IColObject &plank = Add(system.CreateBox({3, 1, 1}), {}, 1);
        plank.SetFlags(flags);
        plank.SetPosition({10, 0, 0});
        EXPECT_TRUE(CastDown(12, 0).IsHit() && !CastDown(0, 0).IsHit()) << flags;
        plank.SetRotation(turn);
        scene->Update(0);
        EXPECT_TRUE(CastDown(10, 2).IsHit() && !CastDown(12, 0).IsHit()) << flags;
        scene->RemoveAllColObjects();
    }
}

} // namespace
} // namespace kivo::collision
