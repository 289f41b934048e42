/*
 * Builds the script module `collision` and gives the rest of the engine a way to its Python
 * objects. CreateScriptModule makes the module with its functions and constants, and then adds the
 * scene, object and vehicle types in turn. After that, engine code goes through GetPyCollision to
 * get the script object for a scene, or the native object behind a script object.
 * ReleaseScriptObjects ends the wrappers while the native system still exists.
 */
#include "engine/collision/script/ScriptModule.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/IPyCollision.h"
#include "engine/collision/script/ScriptTypes.h"
#include "engine/common/log/LogPrint.h"

namespace kivo::collision {

using namespace python;

namespace {

// The group comes before the mask here, while the constructor of col_object takes the mask first.
// The color is 0 if the script leaves it out.
void SetDefaults(uint16_t group, uint16_t mask, Opt<uint32_t> color) {
    GetColSystem().SetDefaultGroupAndFilter(group, mask, color);
}

void SetDefaultMargin(float margin) {
    RequireWithinLimits(margin);
    GetColSystem().SetDefaultMargin(margin);
}

constexpr PyMethodDef kFunctions[] = {
    Function<SetDefaults>("set_default_group_and_filter",
                          "set_default_group_and_filter(group, filter, color = 0)\n"
                          "Sets the group and mask of the objects that the engine creates from now on, and the color "
                          "of their triangles. All are 0 at first."),
    Function<SetDefaultMargin>(
        "set_default_margin",
        "set_default_margin(margin)\n"
        "Sets the margin around shapes, in units. Use 0.04 if a unit is a meter. At first it is 1."),
    Function<[](uint32_t color) { GetColSystem().SetRemoveTriangleColor(color); }>(
        "remove_triangles_by_color", "remove_triangles_by_color(color)\n"
                                     "Leaves out the triangles of meshes whose color shares a bit with this one."),
};

constexpr Constant kConstants[] = {
    {"INCLUDE_FILTER", ISceneCol::FilterType::Include},
    {"EXCLUDE_FILTER", ISceneCol::FilterType::Exclude},
    {"INEQUAL_FILTER", ISceneCol::FilterType::Inequal},
    {"EQUAL_FILTER", ISceneCol::FilterType::Equal},
    {"STATIC_OBJECT", ColFlag::kStatic},
    {"KINEMATIC_OBJECT", ColFlag::kKinematic},
};

// Has no state of its own. What it needs is kept in the type objects and in each scene's script
// link, so one shared instance is enough.
class PyCollision final : public IPyCollision {
public:
    PyObject *CreatePySceneCol(ISceneCol &scene) override {
        // The type only exists once CreateScriptModule has added it. PyErr_Format sets the Python
        // error and returns null, so the caller gets both.
        if (!g_type<PySceneCol>) return PyErr_Format(PyExc_RuntimeError, "collision.dll has not been loaded");
        // A scene has one wrapper at a time, so scripts that ask twice get the same object.
        if (PyObject *known = scene.GetScriptLink().Share()) return known;
        PyObject *wrapper = NewObject("collision.scene_col");
        if (!wrapper) return nullptr;
        // Attach and not Own: the scene belongs to the engine, so the wrapper takes no reference,
        // and its end does not release the scene. Once attached, the wrapper counts as alive, so a
        // script that calls __init__ on it gets an error from RequireFresh.
        Instance<PySceneCol>::Of(wrapper).Attach(scene, &scene.GetScriptLink());
        scene.GetScriptLink().SetRetained(true);
        return wrapper;
    }
    bool IsColObject(PyObject *object) const override { return As<PyColObject>(object); }
    // Ask IsColObject first. Of gives a reference, and so cannot answer with null for an object of
    // another type as As does.
    IColObject *GetColObject(PyObject *object) const override { return Instance<PyColObject>::Of(object).Get(); }
};

bool Refuse(const char *error) {
    common::LogError("%s", error);
    return false;
}

} // namespace

bool CreateScriptModule() {
    // The vehicle type is added last, so finding it means that all earlier steps have succeeded. A
    // repeated call then changes nothing.
    if (FindType("collision.vehicle")) return true;
    PyObject *module = CreateModule(
        {.name = "collision", .doc = "collision manager.", .functions = kFunctions, .constants = kConstants});
    if (!module) return false;
    if (!AddSceneColType(module)) return Refuse("Unable registered scene_col to collision");
    if (!AddColObjectType(module)) return Refuse("Unable registered col_object to collision!");
    return AddVehicleType(module);
}

IPyCollision &GetPyCollision() {
    static PyCollision instance;
    return instance;
}

// Ending a wrapper drops its native reference, but the Python object may live on in a script and
// raises an error when used. Vehicles need no such step, because their script objects hold only
// weak links.
void ReleaseScriptObjects() {
    Wrapper::EndAll(g_type<PyColObject>);
    Wrapper::EndAll(g_type<PySceneCol>);
}

} // namespace kivo::collision
