/*
 * Checks that a camera's view, projection and eye position stay in step with its space node, its
 * owning scene and its shakes. The tests change the node, the camera or the whole scene, and read
 * the result back through the render camera or the frustum. Node changes are visible at once,
 * while the shake test calls scene->Update before it reads. A camera's scene is the one its node
 * is in, which decides whether another scene may activate it.
 */
#include "engine/world/objects/Camera.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/objects/CameraMgr.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;
using CameraTest = WorldTest;

Vector3 EyeOf(const ICamera &camera) { return camera.GetRenderCamera().GetWorldMatrix().GetRow(3); }

TEST_F(CameraTest, TheViewFollowsTheNode) {
    ICamera &camera = AddCamera();
    ISpaceNode &node = *camera.GetSpaceNode();
    // TestSphere returns true for a sphere that is outside. The sphere at z = 10 is in view from
    // the origin, and is behind the camera once everything has moved to z = 20.
    EXPECT_FALSE(camera.GetFrustum().TestSphere({0, 0, 10}, 1));
    scene->TranslateAll({0, 0, 20});
    EXPECT_THAT(camera.GetRenderCamera().WorldToCamera({0, 0, 25}), IsNear({0, 0, 5}));
    EXPECT_TRUE(camera.GetFrustum().TestSphere({0, 0, 10}, 1));

    math3d::Matrix view;
    view.MakeTranslation(1, 2, 3);
    camera.SetViewMatrix(view);
    // A view matrix maps world to camera space, so a translation of (1, 2, 3) puts the eye at its
    // inverse, (-1, -2, -3).
    EXPECT_THAT(node.GetWorldPosition(), IsNear({-1, -2, -3}));
    EXPECT_TRUE(camera.GetRenderCamera().GetViewMatrix().NearlyEquals(view));
    EXPECT_FLOAT_EQ(camera.GetFov(), 90);

    camera.SetOrtho(10, 10, 1, 50);
    node.SetPosition({});
    EXPECT_TRUE(camera.IsOrtho());
}

TEST_F(CameraTest, RotatesAroundThePointAhead) {
    ICamera &camera = AddCamera();
    camera.GetSpaceNode()->SetPosition({1, 2, 3});
    camera.RotateY(0.8f, 10);
    camera.RotateX(0.5f, 10);
    Vector3 ahead;
    camera.CameraToWorld({0, 0, 10}, ahead);
    EXPECT_THAT(ahead, IsNear({1, 2, 13}));
    // The pivot is 10 units ahead of (1, 2, 3), at (1, 2, 13). It stays fixed while the eye moves
    // on a sphere of radius 10 around it.
    EXPECT_THAT(EyeOf(camera), IsNear({1 - 10 * std::sin(0.8f) * std::cos(0.5f), 2 + 10 * std::sin(0.5f),
                                       13 - 10 * std::cos(0.8f) * std::cos(0.5f)}));
}

TEST_F(CameraTest, IsActiveOnlyInItsOwnScene) {
    Camera *camera = CameraFactory::Instance().CreateCamera();
    float zNear, zFar;
    camera->GetNearFar(zNear, zFar);
    EXPECT_EQ(std::tuple(camera->GetFov(), zNear, zFar), std::tuple(45.f, 0.1f, 10000.f));
    camera->RotateY(1, 0);
    EXPECT_TRUE(log.Has("Camera::RotateX failed: camera has no space node!"));

    // A camera without a scene is added to the one that activates it. Below, the other scene
    // refuses it because it already has an owner.
    EXPECT_TRUE(scene->SetActiveCamera(camera));
    EXPECT_EQ(camera->GetSpaceNode()->GetScene(), scene);
    Scene *other = NewScene();
    ICamera *own = other->CreateCamera(true);
    own->GetNearFar(zNear, zFar);
    EXPECT_EQ(zNear, 1);
    EXPECT_FALSE(other->SetActiveCamera(camera));
    EXPECT_TRUE(log.Has("Scene::SetActiveCamera failed: camera is not in the scene!"));
    EXPECT_EQ(other->GetActiveCamera(), own);
    other->Release();

    scene->RemoveObject(camera);
    EXPECT_EQ(scene->GetActiveCamera(), nullptr);
}

struct Shake : ICameraShake {
    Shake(Vector3 offset, float fov) : offset(offset), fov(fov) {}
    Vector3 GetShakeOffset() const override { return offset; }
    float GetFovFactor() const override { return fov; }
    float GetShakeStrength() const override { return offset.Length(); }
    void Stop() override { ++stops; }
    Vector3 offset;
    float fov;
    int stops = 0;
};

TEST_F(CameraTest, ShakesMoveTheViewUntilTheyEnd) {
    Shake first({1, 0, 0}, 0.5f), second({0, 4, 0}, 0.8f), strong({9, 0, 0}, 1);
    Camera &camera = *Camera::Of(&AddCamera());
    CameraShakeSet &shakes = camera.GetShakes();
    // Adding first twice counts once: the field of view is 90 * 0.5 * 0.8 = 36, where a second
    // factor of 0.5 would give 18.
    for (Shake *shake : {&first, &second, &first}) shakes.AddShake(*shake);
    scene->Update(1);
    EXPECT_THAT(EyeOf(camera), IsNear({1, 2, 0}));
    EXPECT_FLOAT_EQ(camera.GetFov(), 36);
    for (Shake *shake : {&first, &second}) shakes.RemoveShake(*shake);
    scene->Update(1);
    EXPECT_THAT(EyeOf(camera), IsNear({}));
    EXPECT_FLOAT_EQ(camera.GetFov(), 90);

    const float base = std::exchange(CameraShakeSet::s_attenuationBase, -1);
    for (Shake *shake : {&second, &first, &strong}) shakes.AddShake(*shake);
    scene->Update(1);
    CameraShakeSet::s_attenuationBase = base;
    // With a base of -1, the offset of strong, the longest of the three, applies alone.
    EXPECT_THAT(EyeOf(camera), IsNear({9, 0, 0}));
    SafeReleaseWithChildren(camera);
    EXPECT_EQ(std::tuple(first.stops, second.stops, strong.stops), std::tuple(0, 1, 1));
}

} // namespace
} // namespace kivo::world
