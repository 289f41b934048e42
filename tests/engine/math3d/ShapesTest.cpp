#include "engine/math3d/BoxSphere.h"
#include "engine/math3d/CameraMatrices.h"
#include "engine/math3d/GeoObject.h"
#include "engine/math3d/RayTests.h"
#include "engine/math3d/ViewFrustum.h"
#include "tests/engine/math3d/Near.h"

namespace kivo {
namespace {

using math3d::BoxSphere;
using math3d::Line3;
using math3d::Matrix;
using math3d::Near;
using math3d::Vector3;

TEST(GeoObject, ContainsPointsOfItsPlacedShape) {
    GeoSphere sphere;
    GeoCylinder cylinder;
    GeoCuboid cuboid;
    struct {
        GeoObject &shape;
        Vector3 extents, inside, outside;
        float radius;
    } const cases[] = {
        {sphere, {1, 1, 1}, {0, 1, 0}, {0, 1.001f, 0}, 1},
        {cylinder, {1, 0.5f, 1}, {0.99f, 0.5f, 0}, {0, 0.51f, 0}, std::sqrt(1.25f)},
        {cuboid, {0.5f, 0.5f, 0.5f}, {0.5f, -0.5f, 0.5f}, {0, 0, 0.51f}, 0.5f},
    };
    for (const auto &[shape, extents, inside, outside, radius] : cases) {
        SCOPED_TRACE(int(shape.GetType()));
        Vector3 max, min;
        shape.GetExtents(max, min);
        EXPECT_EQ(max, extents);
        EXPECT_EQ(min, -extents);
        EXPECT_FLOAT_EQ(shape.GetBoundingRadius(), radius);
        EXPECT_TRUE(shape.Contains(inside));
        EXPECT_FALSE(shape.Contains(outside));

        Matrix placement = {{{2, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 2, 0}, {10, 0, 0, 1}}}; // twice as large
        shape.SetTransform(placement);
        EXPECT_TRUE(shape.Contains(inside * 1.999f + Vector3{10, 0, 0}));
        EXPECT_FALSE(shape.Contains(outside * 2 + Vector3{10, 0, 0}));
    }
}

// A view along Z from 1 to 101, with a right angle between the side planes.
Matrix Projection() { return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1.01f, 1}, {0, 0, -1.01f, 0}}}; }

ViewFrustum MakeFrustum(float cameraX = 0) {
    Matrix camera;
    camera.MakeTranslation(cameraX, 0, 0);
    ViewFrustum frustum;
    frustum.Build(camera, Projection());
    return frustum;
}

TEST(ViewFrustum, HasTheCornersOfTheView) {
    const ViewFrustum frustum = MakeFrustum(5);
    EXPECT_THAT(frustum.corners[0], Near(Vector3{4, -1, 1}));
    EXPECT_THAT(frustum.corners[1], Near(Vector3{6, -1, 1}));
    EXPECT_THAT(frustum.corners[2], Near(Vector3{4, 1, 1}));
    EXPECT_THAT(frustum.corners[7], Near(Vector3{106, 101, 101}, 0.02f));
    for (int i = 0; i < ViewFrustum::PlaneCount; ++i) { // all normals point inwards
        EXPECT_GT(frustum.GetPlane(ViewFrustum::PlaneIndex(i)).DistanceTo({5, 0, 50}), 0) << i;
    }
}

TEST(ViewFrustum, TestsSpheresPointsAndBoxes) {
    const ViewFrustum frustum = MakeFrustum();
    struct {
        Vector3 center;
        bool outside, inside; // for a sphere of radius 1
    } const cases[] = {
        {{0, 0, 50}, false, true},     {{0, 0, 1}, false, false},   {{0, 0, -0.1f}, true, false},
        {{0, 0, 102.5f}, true, false}, {{50, 0, 50}, false, false}, {{52, 0, 50}, true, false},
        {{-52, 0, 50}, true, false},   {{0, 52, 50}, true, false},  {{0, -52, 50}, true, false},
        {{0, -48, 50}, false, true},
    };
    for (const auto &[center, outside, inside] : cases) {
        SCOPED_TRACE(testing::PrintToString(math3d::Elements(center)));
        bool isInside = false;
        EXPECT_EQ(frustum.TestSphere(center, 1, &isInside), outside);
        EXPECT_EQ(isInside, inside);
        EXPECT_EQ(frustum.IsPointOutside(center, 1), outside);
        EXPECT_EQ(frustum.CullBox(center, {0.7f, 0.7f, 0.7f}, false), outside);
    }
}

TEST(ViewFrustum, ThePreciseTestCullsBoxesBesideTheFrustum) {
    const ViewFrustum frustum = MakeFrustum();
    // A huge box below the camera. It is outside the frustum, but partly on the inner side of each plane.
    const Vector3 center = {0, -300, 0}, half = {500, 190, 500};
    EXPECT_FALSE(frustum.CullBox(center, half, false));
    EXPECT_TRUE(frustum.CullBox(center, half, true));
    EXPECT_FALSE(frustum.CullBox({0, 0, 0}, half, true));
}

TEST(ViewFrustum, TheFarPlaneCanBeAtAnyDistance) {
    for (const auto &[near, far] : {std::pair(0.1f, 1e3f), {0.1f, 5e5f}, {0.1f, 1e8f}, {1.f, 1e12f}, {0.01f, 1e30f}}) {
        for (const float cameraX : {0.f, 3000.f}) {
            Matrix camera;
            camera.MakeTranslation(cameraX, 0, 0);
            ViewFrustum frustum;
            frustum.Build(camera, math3d::MakePerspective(1, 1, near, far));
            for (float z = 10; z < std::min(far, 1e14f); z *= 10) {
                SCOPED_TRACE(testing::Message() << near << " to " << far << " from " << cameraX << ": " << z);
                EXPECT_FALSE(frustum.TestSphere({cameraX + 0.9f * z, 0, z}, 0));
                EXPECT_FALSE(frustum.TestSphere({cameraX, -0.9f * z, z}, 0));
                for (const Vector3 &outside :
                     {Vector3{1.1f, 0, 1}, {-1.1f, 0, 1}, {0, 1.1f, 1}, {0, -1.1f, 1}, {0, 0, -1}})
                    EXPECT_TRUE(frustum.TestSphere(outside * z + Vector3{cameraX, 0, 0}, 0));
            }
            EXPECT_TRUE(far > 1e6f || frustum.TestSphere({cameraX, 0, far * 1.1f}, 0));
        }
    }
}

// Such triangles exist between the corners of a frustum whose far plane is a million times as far away as the near one.
TEST(Plane, LongThinTrianglesKeepTheirNormal) {
    const Vector3 across = {0.8f, 0, 0.6f}, normal = {-0.6f, 0, 0.8f};
    const Vector3 a, b = across * 1e-3f, c = across * 3e3f + Vector3{0, 4e3f, 0};
    const Vector3 orders[][3] = {{a, b, c}, {b, c, a}, {c, a, b}};
    for (const auto &[first, second, third] : orders) {
        math3d::Plane plane;
        ASSERT_TRUE(PlaneFromPoints(first, second, third, plane));
        EXPECT_THAT(plane.normal, Near(normal));
        EXPECT_FALSE(PlaneFromPoints(first, second, second + (second - first) * 3, plane));
        EXPECT_THAT(plane.normal, Near(normal));
    }
}

TEST(ViewFrustum, FlipInvertsThePlanes) {
    ViewFrustum frustum = MakeFrustum();
    frustum.flip = true;
    frustum.UpdatePlanes();
    EXPECT_TRUE(frustum.TestSphere({0, 0, 50}, 1));
}

TEST(BoxSphere, TestsPointsAndSegments) {
    const BoxSphere bounds = {{1, 0, 0}, {1, 2, 3}, 4};
    EXPECT_TRUE(bounds.ContainsPoint({2, 2, 3}));
    EXPECT_FALSE(bounds.ContainsPoint({2, 2.01f, 3}));
    struct {
        Line3 segment;
        bool crosses, isNear;
    } const cases[] = {
        {{{-1, 0, 0}, {4, 0, 0}}, true, true},      // through two faces
        {{{1, 0, 0}, {0.5f, 0, 0}}, false, true},   // wholly inside
        {{{-1, 0, 0}, {0.9f, 0, 0}}, false, true},  // ends before the box
        {{{1, 5, 0}, {0, -4, 0}}, true, true},      // from above
        {{{1, 5, 0}, {0, 9, 0}}, false, false},     // away
        {{{-9, 4, 0}, {18, 0, 0}}, false, false},   // touches the sphere
        {{{-9, 3.9f, 0}, {18, 0, 0}}, false, true}, // passes above the box
        {{{1, 1, 1}, {0, 0, 0}}, false, true},      // a point
    };
    for (const auto &[segment, crosses, isNear] : cases) {
        SCOPED_TRACE(testing::PrintToString(math3d::Elements(segment.start)));
        EXPECT_EQ(bounds.IntersectsSegment(segment), crosses);
        EXPECT_EQ(bounds.SphereNearSegment(segment), isNear);
    }
}

TEST(BoxSphere, MergesBoxes) {
    BoxSphere bounds = {{0, 0, 0}, {1, 1, 1}, 9};
    bounds.Merge({{5, 0, 0}, {1, 2, 0.5f}, 1});
    EXPECT_EQ(bounds.center, (Vector3{2.5f, 0, 0}));
    EXPECT_EQ(bounds.half, (Vector3{3.5f, 2, 1}));
    EXPECT_EQ(bounds.radius, 9);
}

TEST(BoxSphere, ParsesItsText) {
    BoxSphere bounds;
    EXPECT_TRUE(bounds.Parse("(1,2,3),(4,5,6),7"));
    EXPECT_EQ(bounds.center, (Vector3{1, 2, 3}));
    EXPECT_EQ(bounds.half, (Vector3{4, 5, 6}));
    EXPECT_EQ(bounds.radius, 7);
    const std::string longNumber = "(" + std::string(99, ' ') + "1,2,3),(4,5,6),7";
    for (const std::string &text : {std::string(), std::string("("), std::string("(9,9,9)"),
                                    std::string("(9,9,9),(9,9,9)"), std::string("(9,9),(9,9,9),9"), longNumber}) {
        EXPECT_FALSE(bounds.Parse(text)) << text;
        EXPECT_EQ(bounds.radius, 7);
    }
}

// A ray from z = 0 to z = 10.
constexpr Line3 Ahead(float x, float y) { return {{x, y, 0}, {0, 0, 10}}; }

TEST(RayTests, HitTriangles) {
    const struct {
        Line3 ray;
        bool frontOnly;
        float best, expected;
    } cases[] = {
        {Ahead(0.2f, 0.2f), true, 1, 0.5f},
        {Ahead(0.5f, 0.5f), true, 1, 0.5f}, // on an edge
        {Ahead(0.51f, 0.5f), true, 1, 1},
        {Ahead(0.2f, 0.2f), true, 0.4f, 0.4f},
        {{{0.2f, 0.2f, 0}, {0, 0, 5}}, true, 1, 1}, // ends in its plane
        {{{0.2f, 0.2f, 6}, {0, 0, -4}}, true, 1, 1},
        {{{0.2f, 0.2f, 6}, {0, 0, -4}}, false, 1, 0.25f},
        {Ahead(NAN, 0), false, 1, 1},
    };
    for (const auto &row : cases) {
        float best = row.best;
        EXPECT_EQ(RayHitTriangle(row.ray, {0, 0, 5}, {0, 1, 5}, {1, 0, 5}, best, row.frontOnly),
                  row.expected != row.best)
            << &row - cases;
        EXPECT_EQ(best, row.expected) << &row - cases;
    }
}

TEST(RayTests, HitTheBoxesOfDistantTriangles) {
    int hits = 0;
    for (int i = 0; i < 20000; ++i) {
        // A small triangle somewhere 8 km away, and a ray through a corner of it.
        const Vector3 corner = {7000 + float(i) * 0.37f, 2000 + float(i % 97) * 3.1f, 3000 - float(i % 89) * 5.3f};
        const Vector3 corners[] = {corner, corner + Vector3{0, 0.02f, 0}, corner + Vector3{0, 0, 0.02f}};
        const Line3 ray = {{0, 5, 0}, (corner - Vector3{0, 5, 0}) * 1.1f};
        float best = 1;
        if (!RayHitTriangle(ray, corners[0], corners[1], corners[2], best, false)) continue;
        ++hits;
        const Vector3 highest = Max(corners[1], corners[2]);
        ASSERT_TRUE(math3d::BoxProbe(ray).MayHitIn((corner + highest) * 0.5f, (highest - corner) * 0.5f)) << i;
    }
    EXPECT_GT(hits, 1000);
}

TEST(RayTests, HitBoxes) {
    const std::pair<Line3, float> cases[] = {
        {Ahead(0, 0), 0.4f},          {Ahead(1.1f, 0), 1},         {{{0, 0, 5}, {0, 0, -10}}, -0.1f},
        {{{0, 0, 0}, {0, 0, 3}}, 1},  {{{0, 0, 7}, {0, 0, 1}}, 1}, {{{-3, 0, 5}, {8, 1, 0}}, 0.25f},
        {{{-3, 0, 5}, {8, 8, 0}}, 1}, {Ahead(NAN, 0), 1},
    };
    for (const auto &row : cases) {
        float best = 1;
        RayHitBox(row.first, {-1, -1, 4}, {1, 1, 6}, best);
        EXPECT_FLOAT_EQ(best, row.second) << &row - cases;
    }
    EXPECT_EQ(DistanceToSegment(Ahead(0, 0), {3, 0, 14}, false), 3);
    EXPECT_EQ(DistanceToSegment(Ahead(0, 0), {3, 0, 14}, true), 5);
}

} // namespace
} // namespace kivo
