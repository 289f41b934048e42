// Mirrors, vegetation and planar shadows: the functions of the module, and the members of world.scene and world.model.

#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/script/Mistakes.h"
#include "engine/world/World.h"
#include "engine/world/script/PyLight.h"
#include "engine/world/script/PyModel.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"

namespace kivo::world {

using namespace python;
using math3d::Vector3;

namespace {

// Both functions act on the World singleton, so this is one switch for the whole world. The
// veg_hitter_enable attribute further down is a separate setting, kept per model.
constexpr PyMethodDef kFunctions[] = {
    Function<[](Flag enable) { World::Instance().SetVegHitterEnable(enable); }>(
        "set_veg_hitter_enable", "set_veg_hitter_enable(enable)\n"
                                 "Sets whether models push the plants of the active scene."),
    Function<[] { return World::Instance().GetVegHitterEnable(); }>(
        "get_veg_hitter_enable", "get_veg_hitter_enable() -> bool\n"
                                 "Returns whether models push the plants of the active scene."),
};

// --- Scenes

constexpr Attributes<PyScene> kSceneAttributes = {
    Property<&IScene::IsMirrorReflectEnabled, &IScene::EnableMirrorReflect, Loose<int>>(
        "mirror_reflect", nullptr, "int: What mirrors show: a MIRROR_REFLECT_ constant."),
    Property<&IScene::GetMirrorCullCenter, &IScene::SetMirrorCullCenter,
             Arg<Vector3, "math3d.vector is needed!", &PyExc_RuntimeError>>(
        "mirror_cull_center", nullptr, "vector: Where mirrors are drawn, if mirror_cull_radius is not 0."),
    Property<&IScene::GetMirrorCullRadius, &IScene::SetMirrorCullRadius, Loose<float>>(
        "mirror_cull_radius", nullptr, "float: How far from mirror_cull_center mirrors are drawn."),
    Property<&IScene::IsVegetationEnabled, &IScene::EnableVegetation, Flag>("vegetation_enable", nullptr,
                                                                            "bool: Whether plants are shown."),
    Property<&IScene::GetVegetationDensity, &IScene::SetVegetationDensity, Loose<float>>("vegetation_density", nullptr,
                                                                                         "float: Has no effect."),
};

// --- Models

math3d::Plane ReadPlane(PyObject *pair) {
    // PyTuple_GET_ITEM checks neither the type nor the bounds, so this may run only after the
    // tuple and its size have been tested. The order of the || terms below ensures that.
    const auto isVector = [&](Py_ssize_t index) { return Instance<Vector3>::Check(PyTuple_GET_ITEM(pair, index)); };
    if (!PyTuple_Check(pair) || PyTuple_GET_SIZE(pair) != 2 || !isVector(0) || !isVector(1))
        Raise(PyExc_TypeError, "a plane tuple with size 2 is required!");
    const Vector3 &normal = Instance<Vector3>::Of(PyTuple_GET_ITEM(pair, 0));
    // The second member is the plane's offset along the normal. A normal of (0, 1, 0) and a point
    // of (3, 5, 2) give 5, and every point with y = 5 has the same product. The normal is not
    // scaled to length 1 here: (0, 2, 0) gives 10.
    return {normal, normal.Dot(Instance<Vector3>::Of(PyTuple_GET_ITEM(pair, 1)))};
}

// All arguments are checked before the model is touched, so a call that raises stores nothing. The
// plane is read first, so its error wins if the light is wrong too.
void AddShadow(IModel &self, PyObject *pair, PyObject *wrapper, Opt<int> space) {
    const math3d::Plane plane = ReadPlane(pair);
    if (!Instance<PyLight>::Check(wrapper)) Raise(PyExc_TypeError, "a world.light is required!");
    // A wrapper of the right type can still have no native light behind it, hence the second check
    // with an error of its own.
    const ILight *light = Instance<PyLight>::Of(wrapper).Get();
    if (!light) Raise(PyExc_RuntimeError, "invalid light!");
    // Opt<int> is turned into an int first and then into an unsigned value, so -1 would arrive as
    // 4294967295.
    self.AddShadow(plane, *light, uint32_t(int(space)));
}

void SetShadowType(IModel &self, Loose<int> type) {
    // An unknown type only causes a warning. The value is still handed to the model, so a script
    // that passes 2 keeps running.
    if (type != 0 && type != 1) WarnAuthor("unknown shadow_type %d (0: round, 1: planar)", type.value);
    self.SetShadowType(type);
}
// The cast keeps the low eight bits: 255 stays 255, 256 becomes 0 and -1 becomes 255.
void SetShadowAlpha(IModel &self, int light, int alpha) { self.SetShadowAlpha(light, uint8_t(alpha)); }

constexpr Methods<PyModel> kModelMethods = {
    Method<AddShadow>("add_shadow", "add_shadow((normal, point), light, plane_space = 0)\n"
                                    "Stores a plane for shadows, and has no visible effect."),
    Method<&IModel::ClearShadows>("clear_shadows", "clear_shadows()\n"
                                                   "Removes the planes of add_shadow."),
    Method<SetShadowAlpha>("set_shadow_alpha", "set_shadow_alpha(light_idx, alpha)\n"
                                               "Stores the value, and has no visible effect."),
};

// Only shadow_type can be read back. Its setter is the function above rather than the member of
// IModel, so that assignments get the warning.
constexpr Attributes<PyModel> kModelAttributes = {
    WriteOnly<&IModel::SetShadowVisible, Flag>("shadow_visible", nullptr,
                                               "bool, write-only: Has no visible effect. Use cast_shadow."),
    Property<&IModel::GetShadowType, SetShadowType>("shadow_type", nullptr,
                                                    "int: 0 is round and 1 is planar. Has no visible effect."),
    WriteOnly<&IModel::SetVegHitterEnable>("veg_hitter_enable", "a bool is required!",
                                           "bool, write-only: Whether the model pushes plants out of its way."),
    WriteOnly<&IModel::SetVegHitterRadius, Loose<float>>("veg_hitter_radius", nullptr,
                                                         "float, write-only: How far from the model it pushes plants."),
};

} // namespace

// PyScene and PyModel must already be registered, which is why kParts lists this part after
// AddSceneType and AddModelType. The chain stops at the first failure, and what was added before
// it stays.
bool AddSurroundingsBindings(PyObject *module) {
    return AddFunctions(module, kFunctions) && AddAttributes<PyScene>(kSceneAttributes) &&
           AddMethods<PyModel>(kModelMethods) && AddAttributes<PyModel>(kModelAttributes);
}

} // namespace kivo::world
