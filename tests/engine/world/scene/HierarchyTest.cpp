/*
 * Checks the store of bounding spheres that a scene uses for culling and casts. Spheres live in
 * blocks of 1024 and are addressed by handles, which are reused after removal, and searches report
 * the object and the value given to AddSphere. Two tests compare the hierarchy with slow but
 * simple calculations on random spheres, while the others check block counts, exact touching and
 * visitors that delete objects. One shared object stands behind the spheres here, so the values
 * tell them apart.
 */
#include "engine/math3d/Components.h"
#include "engine/math3d/Line.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/objects/IObjectMgr.h"
#include "tests/support/world/WorldFixture.h"

#include <limits>
#include <random>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

class HierarchyTest : public WorldTest {
protected:
    ~HierarchyTest() override { object->Release(); }

    SphereHandle Add(int value, const Vector3 &center = {}, float radius = 1) {
        return store.AddSphere(object, value, center, radius);
    }
    template <class Shape>
    std::vector<int> Find(void (BSHierarchy::*search)(const Shape &, IObjectQuery &), const Shape &shape) {
        std::vector<int> values;
        ObjectQuery collect([&](ISpaceObject &, int value) { values.push_back(value); });
        (store.*search)(shape, collect);
        return values;
    }

    Probe *object = new Probe;
    BSHierarchy store;
};

TEST_F(HierarchyTest, FreesEmptyBlocksExceptTheFirst) {
    std::vector<SphereHandle> spheres;
    // Two full blocks and one sphere in a third: 2 * 1024 + 1 = 2049. Removing 1024 to 2047
    // empties the middle block, which is freed without changing the handles of the third.
    for (int i = 0; i < 2049; ++i) spheres.push_back(Add(i));
    EXPECT_EQ(store.GetBlockCount(), 3);
    for (int i = 1024; i < 2048; ++i) store.RemoveSphere(spheres[i]);
    EXPECT_EQ(store.GetBlockCount(), 2);

    store.RemoveSphere(spheres[9]);
    store.RemoveSphere(spheres[5]);
    // Free places are reused last in, first out: 9 was freed before 5, so 5 is handed out first.
    EXPECT_EQ(Add(5), spheres[5]);
    EXPECT_EQ(Add(9), spheres[9]);
    for (int i = 1; i < 1024; ++i) store.RemoveSphere(spheres[i]);
    EXPECT_THAT(Find(&BSHierarchy::QueryBox, CubeAround({}, 1)), testing::ElementsAre(0, 2048));
    store.RemoveSphere(spheres[2048]);
    store.RemoveSphere(spheres[0]);
    EXPECT_EQ(store.GetBlockCount(), 1);
    EXPECT_TRUE(log.Lines().empty());

    store.RemoveSphere(SphereHandle::None);
    EXPECT_TRUE(log.Has("Fatal Error: failed to remove culling sphere! node is null"));
    // The block of this handle has been freed, which gives a different message from an empty
    // handle.
    store.RemoveSphere(spheres[2048]);
    EXPECT_TRUE(log.Has("Fatal Error: failed to remove culling sphere! block is null"));
}

TEST_F(HierarchyTest, FindsTheSameSpheresAsASimpleTest) {
    // A constant seed repeats the same spheres and views in each run, so a failing round can be
    // reproduced.
    std::mt19937 random(3);
    std::uniform_real_distribution<float> unit(-1, 1);
    const auto within = [&](float reach) { return Vector3{unit(random), unit(random), unit(random)} * reach; };
    struct Sphere {
        Vector3 center;
        float radius;
        SphereHandle handle;
    };
    // The spheres are in clusters, so that whole boxes of the hierarchy are outside.
    std::vector<Sphere> spheres;
    for (Vector3 heap; spheres.size() < 5000;) {
        if (spheres.size() % 100 == 0) heap = within(300);
        Sphere sphere = {heap + within(30), 5 + 5 * unit(random)};
        sphere.handle = Add(int(spheres.size()), sphere.center, sphere.radius);
        spheres.push_back(sphere);
    }
    ICamera &camera = AddCamera();
    for (int round = 0; round < 40; ++round) {
        camera.GetSpaceNode()->SetWorldOrientation(within(100), within(1), {0, 1, 0});
        std::vector<int> expected;
        for (size_t i = 0; i < spheres.size(); ++i) {
            Sphere &sphere = spheres[i];
            if (sphere.handle == SphereHandle::None) continue;
            if (random() % 200 == 0) {
                store.RemoveSphere(std::exchange(sphere.handle, SphereHandle::None));
                continue;
            }
            // The centre is assigned within the call, so that the simple test below sees the same
            // position as the hierarchy.
            if (random() % 500 == 0) store.MoveSphere(sphere.handle, sphere.center = within(300), sphere.radius);
            if (!camera.GetFrustum().TestSphere(sphere.center, sphere.radius)) expected.push_back(int(i));
        }
        ASSERT_FALSE(expected.empty());
        // The order must match too. Handles are given out in the order of the indices and none is
        // reused here, so results in handle order have ascending indices.
        ASSERT_EQ(Find(&BSHierarchy::QueryFrustum, camera.GetFrustum()), expected) << round;
    }
}

// Compares the result with small steps along the way.
TEST_F(HierarchyTest, FindsSpheresThatWouldEnterTheView) {
    std::mt19937 random(4);
    std::uniform_real_distribution<float> unit(-1, 1);
    const auto within = [&](float reach) { return Vector3{unit(random), unit(random), unit(random)} * reach; };
    constexpr float kStep = 0.5f, kFarthest = 400;
    ICamera &camera = AddCamera();
    int found = 0;
    for (int round = 0; round < 20; ++round) {
        BSHierarchy fresh;
        std::vector<Vector3> centers;
        for (Vector3 heap; centers.size() < 300; centers.push_back(heap + within(30))) {
            if (centers.size() % 50 == 0) heap = within(100);
            fresh.AddSphere(object, int(centers.size()), heap, 0);
        }
        // The spheres were added at the heap's centre with radius 0. Moving them makes the
        // hierarchy grow boxes that were too small, and the handles of a fresh store count up from
        // 0.
        for (int i = 0; i < 300; ++i) fresh.MoveSphere(SphereHandle(i), centers[i], 5);
        camera.GetSpaceNode()->SetWorldOrientation(within(100), within(1), {0, 1, 0});
        const ViewFrustum &view = camera.GetFrustum();
        const AABB area = CubeAround(within(50), 40);
        const Vector3 direction = within(1).Normalized();

        BSHierarchy::Hits hits;
        fresh.TestSwept(view, area, direction, hits);
        found += int(hits.size());
        for (int i = 0; i < 300; ++i) {
            const auto comes = [&](float radius) {
                for (float gone = 0; gone < kFarthest; gone += kStep) {
                    const Vector3 at = centers[i] + direction * gone;
                    // This is how far the centre lies outside the area on each axis. A largest
                    // value of at most the radius means that the sphere's box touches the area.
                    const Vector3 over = Max(at - area.max, area.min - at);
                    if (std::max({over.x, over.y, over.z}) <= radius && !view.TestSphere(at, radius)) return true;
                }
                return false;
            };
            // Exactly one entry counts as a hit, so a sphere that is reported twice is treated as
            // missing.
            const bool isHit = std::ranges::count(hits, SphereHandle(i)) == 1, isSeen = !view.TestSphere(centers[i], 5);
            // Steps of 0.5 can miss a short contact, so the radius has a margin. A hit must be
            // confirmed with 5.5, and a miss is wrong only if 4.5 would also come into view.
            // Spheres already in view must not be reported.
            EXPECT_FALSE(isHit && (isSeen || !comes(5 + kStep))) << round << ' ' << i;
            EXPECT_FALSE(!isHit && !isSeen && comes(5 - kStep)) << round << ' ' << i;
        }
    }
    // Without enough hits over all rounds, the comparisons above would prove little.
    EXPECT_GT(found, 50);
}

TEST_F(HierarchyTest, BoxesAndSegmentsFindTouchingSpheres) {
    constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
    const Vector3 centers[] = {{3, 0, 0},     {3.01f, 0, 0}, {-0.5f, 0, 0}, {2, 1, 0},
                               {2, 1.01f, 0}, {10.5f, 0, 0}, {0, kNan, 0}};
    for (const Vector3 &center : centers) Add(int(&center - centers), center);
    // Touching counts: the sphere at x = 3 reaches 3 - 1 = 2, the side of the box, and the one at
    // 3.01 does not. A centre that is not a number is never found.
    EXPECT_THAT(Find(&BSHierarchy::QueryBox, CubeAround({}, 2)), testing::ElementsAre(0, 2, 3, 4));
    // A sphere is found only if its centre projects onto the segment. Those at x = -0.5 and 10.5
    // overlap its ends with radius 1, but are left out.
    EXPECT_THAT(Find(&BSHierarchy::QuerySegment, math3d::Line3{{}, {10, 0, 0}}), testing::ElementsAre(0, 1, 3));
}

TEST_F(HierarchyTest, VisitorsMayDeleteLaterObjects) {
    std::vector<Probe *> probes;
    for (const char *name : {"a", "b", "c"}) probes.push_back(&Place(*scene, new Probe(name), {}));
    ObjectQuery destroy([&](ISpaceObject &found, int) {
        journal.Write(found.GetName().View(), "found");
        if (&found == probes[0]) SafeReleaseWithChildren(*probes[1]);
        return false; // the result has no effect on casts
    });
    // Deleting b during the visit to a must keep the cast from reporting it, although all three
    // were within the box at the start.
    scene->AABBCast(CubeAround({}, 1), destroy);
    EXPECT_EQ(journal.Take(), "a.found c.found");
}

} // namespace
} // namespace kivo::world
