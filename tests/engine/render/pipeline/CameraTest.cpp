/*
 * Checks the camera's planes, its projection and view matrices, its frustum and the conversions
 * between world and screen. Most tests use CameraBase alone; the last one needs a renderer,
 * because the pixels depend on the viewport of a render target. Two tests share a placement that
 * looks along +x, where up is +y and right is -z, so a mixed-up axis shows in the results.
 */
#include "engine/math3d/Line.h"
#include "engine/render/pipeline/CameraBase.h"
#include "tests/engine/render/RendererRig.h"

#include <cmath>

namespace kivo::render {
namespace {

using math3d::Matrix;
using math3d::Vector2;
using math3d::Vector3;

std::pair<float, float> GetPlanes(const ICameraBase &camera) {
    std::pair<float, float> planes;
    camera.GetZRange(planes.first, planes.second);
    return planes;
}

// The camera is at 1, 2, 3 and looks along +x.
Matrix GetRotatedMatrix() {
    Matrix placement;
    placement.MakeOrient({1, 0, 0}, {0, 1, 0});
    placement.SetRow(3, {1, 2, 3});
    return placement;
}

TEST(Camera, MissingPlanesKeepTheirValue) {
    CameraBase camera;
    // Planes of 0 are ignored here and the defaults stay. SetOrtho likewise ignores a near plane
    // of 0.00005 but takes the far plane of 500.
    camera.SetPerspective(60, 1.5f, 0, 0);
    EXPECT_EQ(GetPlanes(camera), std::pair(1.f, 10000.f));
    camera.SetOrtho(8, 6, 0.00005f, 500);
    EXPECT_EQ(GetPlanes(camera), std::pair(1.f, 500.f));
    // SetZRange does accept a near plane of 0. A far plane that is too large or not a number
    // becomes 1e6.
    for (float tooFar : {2e6f, NAN}) {
        camera.SetZRange(0, tooFar);
        EXPECT_EQ(GetPlanes(camera), std::pair(0.f, 1e6f));
    }
    EXPECT_TRUE(camera.IsOrtho());
    // Setting an aspect switches back to perspective, with the angle of 60 from the first call.
    camera.SetAspect(2);
    EXPECT_FALSE(camera.IsOrtho());
    EXPECT_EQ(camera.GetFov(), 60);
}

TEST(Camera, ReadsValuesFromAProjectionMatrix) {
    for (bool ortho : {false, true}) {
        CameraBase source, camera;
        ortho ? source.SetOrtho(8, 4, 2, 50) : source.SetPerspective(70, 2, 2, 50);
        camera.SetProjectionMatrix(source.GetProjectionMatrix());
        EXPECT_EQ(camera.IsOrtho(), ortho);
        EXPECT_FLOAT_EQ(camera.GetAspect(), 2);
        // Without this step the matrix that was set would only be compared with itself. Now it is
        // built from the angle or size, the aspect and the planes read out of it.
        camera.SetZRange(GetPlanes(camera).first, GetPlanes(camera).second); // computes the matrix again from values
        EXPECT_TRUE(camera.GetProjectionMatrix().NearlyEquals(source.GetProjectionMatrix())) << ortho;
    }
}

TEST(Camera, ZoomAndShakingDoNotAffectCulling) {
    CameraBase camera;
    camera.SetPerspective(60, 1, 1, 100);
    camera.SetWorldMatrix(GetRotatedMatrix());
    Matrix shake;
    shake.MakeTranslation(0, 500, 0);
    camera.SetPreViewMatrix(shake);
    camera.SetZoom(2);
    CameraBase copy = camera;
    for (ICameraBase *looked : {&camera, &copy}) {
        // Zoom 2 halves the angle of 60 degrees: 1 / tan(15°) = 3.73205, while the plain
        // projection keeps 1 / tan(30°) = 1.73205. The shake turns the view offset of -2 into 498.
        EXPECT_NEAR(looked->GetFinalProjectionMatrix().m[1][1], 3.73205f, 1e-4);
        EXPECT_NEAR(looked->GetProjectionMatrix().m[1][1], 1.73205f, 1e-4);
        EXPECT_NEAR(looked->GetFinalViewMatrix().m[3][1], 498, 1e-3);
        // TestSphere returns true for a sphere outside. 27 degrees lie within the half angle of
        // 30, but would be outside the zoomed 15.
        EXPECT_FALSE(looked->GetFrustum().TestSphere({11, 7, 3}, 0)); // 27 degrees above the center
        EXPECT_TRUE(looked->GetFrustum().TestSphere({11, 9, 3}, 0));
        EXPECT_TRUE(looked->GetFrustum().TestSphere({1, 2, 13}, 0));
    }
}

TEST(Camera, ConvertsBetweenWorldAndScreen) {
    RendererRig rig(64, 32);
    rig.renderer.GetRenderTarget(kBackBuffer)->SetViewport({8, 4, 40, 20});
    const Vector3 point{11, 7, -2}; // 10 ahead, 5 up, and 5 to the right
    const struct {
        bool ortho;
        // The viewport starts at 8, 4 and is 40 by 20. In perspective the point is at 5 / 20 =
        // 0.25 and 5 / 10 = 0.5 of the half view, so x is 8 + 1.25 / 2 * 40 = 33 and y is 4 + 0.5
        // / 2 * 20 = 9.
        Vector2 pixel;
    } cases[] = {{false, {33, 9}}, {true, {38, 4}}};
    for (const auto &[ortho, expected] : cases) {
        CameraBase camera;
        ortho ? camera.SetOrtho(20, 10, 1, 100) : camera.SetPerspective(90, 2, 1, 100);
        camera.SetWorldMatrix(GetRotatedMatrix());
        EXPECT_TRUE(camera.WorldToCamera(point).IsEqual({5, 5, 10}, 1e-4f));

        Vector2 pixel;
        EXPECT_TRUE(camera.WorldToTargetScreen(point, pixel, kNoTarget));
        EXPECT_LT((pixel - expected).Length(), 1e-3f) << ortho;
        math3d::Line3 ray;
        camera.ScreenToRay(pixel, ray, kBackBuffer);
        // The ray runs from the near plane to the far plane, a depth of 99, and the point at depth
        // 10 is 9 beyond its start.
        EXPECT_TRUE((ray.start + ray.vector * (9.f / 99)).IsEqual(point, 1e-3f)) << ortho;
        EXPECT_NEAR(ray.start.x, 2, 1e-4);

        // A point straight behind the camera gives false and the negated middle of the viewport,
        // (-28, -14).
        EXPECT_FALSE(camera.WorldToScreen({-9, 2, 3}, pixel, {8, 4, 40, 20}));
        EXPECT_LT((pixel + Vector2{28, 14}).Length(), 1e-3f);

        // The target does not exist.
        const Vector2 pixelBefore = pixel;
        const Vector3 startBefore = ray.start;
        // The result is true even though no pixel was written, so it does not tell whether the
        // target exists.
        EXPECT_TRUE(camera.WorldToTargetScreen(point, pixel, 7));
        camera.ScreenToRay({}, ray, 7);
        EXPECT_EQ(pixel, pixelBefore);
        EXPECT_EQ(ray.start, startBefore);
    }
}

} // namespace
} // namespace kivo::render
