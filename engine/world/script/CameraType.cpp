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
int ToPixel(float position) {
    constexpr float kBlur = 0.01f;
    const float nearest = std::round(position);
    return TruncateToInt(std::abs(position - nearest) < kBlur ? nearest : position);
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
    Method<&ICamera::RotateX, float, Opt<float>>(
        "rotate_x", "rotate_x(radians, dist = 0)\n"
                    "Tilts the camera about a point this far ahead. A positive angle looks down."),
    Method<&ICamera::RotateY, float, Opt<float>>(
        "rotate_y", "rotate_y(radians, dist = 0)\n"
                    "Turns the camera about a point this far ahead. A positive angle looks to the right."),
    Method<SetPerspect>(
        "set_perspect",
        "set_perspect(fov, aspect, min_z = 0, max_z = 0)\n"
        "Makes the camera a perspective one. fov is the vertical angle in degrees, aspect is width / "
        "height, and the other two are the nearest and the furthest visible depth. With 0, they stay as they are."),
    Method<&ICamera::SetOrtho>("set_ortho",
                               "set_ortho(width, height, min_z, max_z)\n"
                               "Makes the camera an orthographic one, which shows this many units of the world."),
    Method<Convert<&ICamera::WorldToCamera>>(
        "world_to_camera", "world_to_camera(pos) -> vector\n"
                           "Converts a point of the world to the space of the camera, where z is the depth."),
    Method<Convert<&ICamera::CameraToWorld>>("camera_to_world",
                                             "camera_to_world(pos) -> vector\n"
                                             "Converts a point from the space of the camera to the world."),
    Method<WorldToScreen>("world_to_screen",
                          "world_to_screen(pos, rt_id = 255) -> (x, y)\n"
                          "Returns the pixel where a point of the world appears, or (-99999, -99999) if it is behind "
                          "the camera. rt_id is a render target; 255 is the window."),
    Method<ScreenToWorld>("screen_to_world", "screen_to_world(x, y, rt_id = 255) -> (start, direction)\n"
                                             "Returns the line of points that appear at a pixel. start + direction is "
                                             "its far end. Use it for scene.pick_ray and scene_col.hit_by_ray."),
    Method<IsInside>("is_inside", "is_inside(point) -> bool\n"
                                  "Returns whether the camera can see a point, if nothing hides it."),
};

constexpr Attributes<PyCamera> kAttributes = {
    Property<&ICamera::GetAspect, SetAspect>(
        "aspect", nullptr, "float: Width / height of the view. Setting it makes the camera a perspective one."),
    Property<&ICamera::GetFov, SetFov>("fov", nullptr, "float: The vertical angle of view, in degrees."),
    Property<GetZRange, SetZRange>("z_range", nullptr,
                                   "tuple: (nearest, furthest) visible depth. At first, nearest is 1 for a camera of "
                                   "scene.create_camera, and 0.1 for one of world.camera."),
    Property<RefuseMatrix, [](Self<PyCamera> self, PyObject *) { RefuseMatrix(*self); }>(
        "transform_matrix", nullptr, "matrix: Raises TypeError. Use transformation."),
    Property<&ICamera::GetProjectionMatrix, &ICamera::SetProjectionMatrix>(
        "projection_matrix", "project_matrix is a math3d.matrix!",
        "matrix: The projection. When a perspective camera moves, only its fov, aspect, and z_range remain."),
    Property<&ICamera::GetLookAt, &ICamera::SetLookAt>(
        "look_at", "lookat is a math3d.vector!",
        "vector: Stores a point, and has no other effect. To turn the camera, use set_placement."),
};

void SetActiveCamera(IScene &scene, ICamera &camera) { scene.SetActiveCamera(&camera); }

constexpr Methods<PyScene> kSceneMethods = {
    Method<&IScene::CreateCamera, Opt<bool>>(
        "create_camera", "create_camera(active = False) -> camera\n"
                         "Creates a camera in the scene. If active is True, the scene is seen through it."),
};
constexpr Attributes<PyScene> kSceneAttributes = {
    Property<&IScene::GetActiveCamera, SetActiveCamera>("active_camera", "a render.camera is required!",
                                                        "camera: The camera through which the scene is seen, or None."),
};

} // namespace

bool AddCameraType(PyObject *module) {
    return AddKindType<PyCamera>(
               module, TypeId::kCamera,
               {.name = "world.camera",
                .doc = "camera(active = False, scn = None)\n"
                       "A camera. It looks along its z axis. If active is True, the scene is seen through it.",
                .methods = kMethods,
                .attributes = kAttributes,
                .init = Init<Create, "active", "scn">,
                .text = Repr<GetNameOrRaise<PyCamera, "Invalid camera which has been destroyed!">>,
                .hasWeakReferences = true}) &&
           AddMethods<PyScene>(kSceneMethods) && AddAttributes<PyScene>(kSceneAttributes);
}

} // namespace kivo::world
