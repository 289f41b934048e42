// world.camera, and a scene's cameras.

#include "engine/math3d/Line.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/render/target/IRenderTarget.h"
#include "engine/script/Extend.h"
#include "engine/world/objects/Camera.h"
#include "engine/world/objects/CameraMgr.h"
#include "engine/world/script/PyCamera.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/space/GraphOperation.h"

#include <cmath>
#include <limits>

namespace kivo::world {

using namespace python;
using math3d::Vector3;

namespace {

using TargetArg = Opt<int, int(render::kBackBuffer)>;

void Create(PyCamera &self, Opt<bool> makeActive, Opt<PyObject *> place) {
    RequireWorld();
    IScene *scene = PyScene::ReadIfScene(place);
    GraphOperation operation;
    ICamera &camera = *CameraFactory::Instance().CreateCamera();
    if (scene && scene->AddObject(&camera) && makeActive) scene->SetActiveCamera(&camera);
    self.Bind(camera);
}

// --- Projection

float RequireAspect(float aspect) {
    if (!(aspect < std::numeric_limits<float>::infinity())) Raise(PyExc_ValueError, "aspect is invalid!");
    return aspect;
}

void SetPerspect(ICamera &self, float fov, float aspect, Opt<float> zNear, Opt<float> zFar) {
    self.SetPerspect(fov, RequireAspect(aspect), zNear, zFar);
}
void SetAspect(ICamera &self, Loose<float> aspect) { self.SetAspect(RequireAspect(aspect)); }
void SetFov(ICamera &self, Loose<float> fov) { self.SetPerspect(fov, self.GetAspect(), 0, 0); }

std::pair<float, float> GetZRange(const ICamera &self) {
    float zNear = 0, zFar = 0;
    self.GetNearFar(zNear, zFar);
    return {zNear, zFar};
}
void SetZRange(ICamera &self, ZRange range) { self.SetNearFar(range.zNear, range.zFar); }

void RefuseMatrix(const ICamera &) { Raise(PyExc_TypeError, "use camera.transformation instead please!"); }

// --- Conversion between world, camera and screen space

template <auto convert>
Vector3 Convert(const ICamera &self, const Vector3 &point) {
    Vector3 result;
    (self.*convert)(point, result);
    return result;
}

// Cuts off the fraction. A position slightly below a whole number counts as that pixel, because floats are not exact.
int ToPixel(float place) {
    constexpr float kBlur = 0.01f;
    const float nearest = std::round(place);
    return CutToInt(std::abs(place - nearest) < kBlur ? nearest : place);
}

std::pair<int, int> WorldToScreen(ICamera &self, const Vector3 &point, TargetArg target) {
    constexpr int kNowhere = -99999;
    math3d::Vector2 pixel;
    if (!self.WorldToScreen(point, pixel, uint8_t(target))) return {kNowhere, kNowhere};
    return {ToPixel(pixel.x), ToPixel(pixel.y)};
}

std::pair<Vector3, Vector3> ScreenToWorld(const ICamera &self, float x, float y, TargetArg target) {
    PyCamera::RequireNode(self);
    math3d::Line3 ray;
    self.ScreenToWorld({x, y}, ray, uint8_t(target));
    return {ray.start, ray.vector};
}

bool IsInside(const ICamera &self, VectorArg<"arg supposed to be math3d.vector"> point) {
    return !self.GetFrustum().IsPointOutside(point, 0);
}

constexpr Methods<PyCamera> kMethods = {
    Method<&ICamera::RotateX, float, Opt<float>>("rotate_x",
                                                 "rotate_x(radians, dist = 0); about a point that far ahead"),
    Method<&ICamera::RotateY, float, Opt<float>>("rotate_y",
                                                 "rotate_y(radians, dist = 0); about a point that far ahead"),
    Method<SetPerspect>("set_perspect", "set_perspect(fov, aspect, min_z = 0, max_z = 0); vertical degrees"),
    Method<&ICamera::SetOrtho>("set_ortho", "set_ortho(width, height, min_z, max_z)"),
    Method<Convert<&ICamera::WorldToCamera>>("world_to_camera", "world_to_camera(pos) -> vector"),
    Method<Convert<&ICamera::CameraToWorld>>("camera_to_world", "camera_to_world(pos) -> vector"),
    Method<WorldToScreen>("world_to_screen", "world_to_screen(pos, rt_id = 255) -> (x, y); -99999 behind the camera"),
    Method<ScreenToWorld>("screen_to_world", "screen_to_world(x, y, rt_id = 255) -> (near point, way to the far one)"),
    Method<IsInside>("is_inside", "is_inside(point) -> bool; whether it lies in the view"),
};

constexpr Attributes<PyCamera> kAttributes = {
    Property<&ICamera::GetAspect, SetAspect>("aspect"),
    Property<&ICamera::GetFov, SetFov>("fov"),
    Property<GetZRange, SetZRange>("z_range"),
    Property<RefuseMatrix, [](Self<PyCamera> self, PyObject *) { RefuseMatrix(*self); }>("transform_matrix"),
    Property<&ICamera::GetProjectionMatrix, &ICamera::SetProjectionMatrix>("projection_matrix",
                                                                           "project_matrix is a math3d.matrix!"),
    Property<&ICamera::GetLookAt, &ICamera::SetLookAt>("look_at", "lookat is a math3d.vector!"),
};

void SetActiveCamera(IScene &scene, ICamera &camera) { scene.SetActiveCamera(&camera); }

constexpr Methods<PyScene> kSceneMethods = {
    Method<&IScene::CreateCamera, Opt<bool>>("create_camera", "create_camera(active = False) -> camera"),
};
constexpr Attributes<PyScene> kSceneAttributes = {
    Property<&IScene::GetActiveCamera, SetActiveCamera>("active_camera", "a render.camera is required!"),
};

} // namespace

bool AddCameraType(PyObject *module) {
    return AddKindType<PyCamera>(module, TypeId::kCamera,
                                 {.name = "world.camera",
                                  .doc = "camera(active = False, scn = None); it looks along its z axis",
                                  .methods = kMethods,
                                  .attributes = kAttributes,
                                  .init = Init<Create, "active", "scn">,
                                  .text = Repr<GetNameOrRaise<PyCamera, "Invalid camera which has been destroyed!">>,
                                  .hasWeakReferences = true}) &&
           AddMethods<PyScene>(kSceneMethods) && AddAttributes<PyScene>(kSceneAttributes);
}

} // namespace kivo::world
