// collision.scene_col

#include "engine/collision/ColSystem.h"
#include "engine/collision/script/ScriptTypes.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/Held.h"
#include "engine/script/Mistakes.h"

namespace kivo::collision {

using namespace python;
using math3d::Vector3;
using FilterType = ISceneCol::FilterType;

namespace {

// Accepts any arguments and ignores them. The wrapper owns the scene made here, unlike one made by
// CreatePySceneCol, which stands for a scene of the engine.
void Construct(PySceneCol &self, Arguments) {
    self.RequireFresh();
    self.Own(*GetColSystem().CreateSceneCol());
}

// --- Arguments and results

template <Literal error>
using ObjectArg = Arg<PyColObject, error>;
// Turns into a plain vector where a native call expects one. RequireWithinLimits deduces its
// parameter types and so would see the argument wrapper itself, which is why the checks below pass
// .value explicitly.
template <Literal error>
using VectorArg = Arg<Vector3, error>;
using Bits = Opt<uint16_t>;
using TypeArg = Opt<int, int(FilterType::Exclude)>;

// A script can keep a wrapper after its native object has ended. The queries need a reference, so
// this raises the wrapper's own error before they reach the scene.
IColObject &Require(const PyColObject &wrapper) {
    if (!wrapper.IsAlive()) wrapper.RaiseDestroyed(Use::Method);
    return *wrapper.Get();
}

// All queries build their filter here, because their scripts' parameters come in different orders:
// hit_by_ray takes the color first, and sweep_test takes it after mask and group. The order here
// is that of the Filter fields.
ISceneCol::Filter MakeFilter(uint16_t mask, uint16_t group, uint32_t color, int type) {
    // The type arrives as a plain int, so the range must be checked before the cast. This relies
    // on Include being the lowest FilterType and Equal the highest.
    if (type < int(FilterType::Include) || type > int(FilterType::Equal))
        Raise(PyExc_ValueError, "unknown filter type %d", type);
    return {mask, group, color, FilterType(type)};
}

// Creating a script object may start a garbage collection, which may run any script code. So copy everything out of the
// result first.
Ref ListObjects(const IColResult *result) {
    // Holds a reference to each object, so that they all survive if script code that runs while
    // the wrappers are made removes them from the scene.
    std::vector<common::Held<IColObject>> found;
    // A null result ends the loop at once and gives an empty list. The order of the result is
    // kept, which sweep_intersect needs for its promise that the nearest comes first.
    for (unsigned i = 0; result && i < result->GetObjectCount(); ++i)
        found.push_back(common::Hold(result->GetObject(i)));
    // From here on the result is not touched again, because script code that runs during Wrap may
    // start another query.
    std::vector<Ref> wrappers;
    for (const auto &object : found) wrappers.push_back(PyColObject::Wrap(*object));
    return ListOf(wrappers);
}

// Three outcomes: no result at all gives an empty reference, a miss gives a tuple that starts with
// false, and a hit gives a full tuple. Both tuples have six items, so scripts can unpack them
// without looking at the first one.
Ref MakeHit(const IColResult *result) {
    if (!result) return {};
    if (!result->IsHit()) return MakeTuple(false, Ref(), Ref(), Ref(), Ref(), Ref());
    // Copies the numbers before Wrap can run script code, for the same reason as in ListObjects.
    const Vector3 point = result->GetPoint(), normal = result->GetNormal();
    const float fraction = result->GetFraction();
    const uint32_t color = result->GetColor();
    // The temporary holder lives until the end of the whole statement, so the object stays alive
    // while its wrapper and the tuple are made.
    return MakeTuple(true, point, normal, fraction, color, PyColObject::Wrap(*common::Hold(result->GetObject(0))));
}

// --- Queries

constexpr Literal kBadRay = "Check hit_by_ray input parameters, please!";
// Both ends of the ray are checked before the scene sees them. Leaving out all filter arguments
// gives a color, mask and group of 0 with the type Exclude.
Ref HitByRay(ISceneCol &self, VectorArg<kBadRay> start, VectorArg<kBadRay> end, Opt<uint32_t> color, Bits mask,
             Bits group, TypeArg type) {
    RequireWithinLimits(start.value, end.value);
    return MakeHit(self.HitByRay(start, end, MakeFilter(mask, group, color, type)));
}

constexpr Literal kBadSweep = "Check sweep_test input parameters, please!";
// Returns its result through MakeHit, so scripts read it just like that of hit_by_ray. The
// object's own position plays no part in the arguments: the path is given by start and end alone.
Ref SweepTest(ISceneCol &self, ObjectArg<kBadSweep> object, VectorArg<kBadSweep> start, VectorArg<kBadSweep> end,
              Bits mask, Bits group, Opt<uint32_t> color, TypeArg type) {
    RequireWithinLimits(start.value, end.value);
    return MakeHit(self.SweepTest(Require(object.value), start, end, MakeFilter(mask, group, color, type)));
}

constexpr Literal kBadIntersect = "Check sweep_intersect input parameters, please!";
// Takes no color from the script and passes 0 for it, so only mask, group and type are left to
// choose by. When nothing is found the script gets an empty list, not None.
Ref SweepIntersect(ISceneCol &self, ObjectArg<kBadIntersect> object, VectorArg<kBadIntersect> start,
                   VectorArg<kBadIntersect> end, Bits mask, Bits group, TypeArg type) {
    RequireWithinLimits(start.value, end.value);
    return ListObjects(self.SweepIntersect(Require(object.value), start, end, MakeFilter(mask, group, 0, type)));
}

// Needs no check of numbers, since no vectors come from the script: the object is tested where it
// is.
Ref StaticTest(ISceneCol &self, ObjectArg<"Type of first parameter must be collision.col_object"> object, Bits mask,
               Bits group, TypeArg type) {
    const IColResult *result = self.StaticTest(Require(object.value), MakeFilter(mask, group, 0, type));
    // Touching nothing gives None here, while sweep_intersect gives an empty list. Scripts that
    // loop over the result must test it first.
    return result->IsHit() ? ListObjects(result) : Ref();
}

// --- Content and pushes

bool AddObject(ISceneCol &self, ObjectArg<"Check add_object input parameters, please!"> object) {
    return self.AddColObject(object.value.Get());
}

bool RemoveObject(ISceneCol &self, ObjectArg<"Check remove_object input parameters, please!"> object) {
    return self.RemoveColObject(object.value.Get());
}

bool Load(ISceneCol &self, const char *path, Opt<PyObject *> offset) {
    // The offset is optional in two ways: it may be left out, and anything that is not a vector is
    // treated as if it had been left out, without an error. The meshes then stay where the file
    // places them.
    const Vector3 *given = offset ? As<Vector3>(offset) : nullptr;
    if (given) RequireWithinLimits(*given);
    const bool isLoaded = self.Load(path, given ? *given : Vector3{});
    // A missing or broken file is no script error. The author gets a warning with the path, and
    // the script can react to the returned false.
    if (!isLoaded) WarnAuthor("cannot load collision file %s", path);
    return isLoaded;
}

using PushArg = VectorArg<"Invalid parameter!">;

// Center, half and impulse share one message for a wrong type, and are checked together, so one
// bad number stops the whole push before any body is moved.
void ApplyImpulse(ISceneCol &self, PushArg center, PushArg half, PushArg impulse) {
    RequireWithinLimits(center.value, half.value, impulse.value);
    self.ApplyImpulse(center, half, impulse);
}

void Explode(ISceneCol &self, PushArg center, float radius, float impulse) {
    RequireWithinLimits(center.value, radius, impulse);
    self.Explode(center, radius, impulse);
}

// Takes any arguments and does nothing but log, so that scripts which still call these methods
// keep running. For "apply_force" the log reads "scene_col.apply_force() is deprecated".
template <Literal name>
void Deprecated(Self<PySceneCol>, Arguments) {
    common::LogDeprecated("scene_col.%s() is deprecated", name.text);
}

// --- Attributes

std::pair<Vector3, float> GetDrawingRange(const ISceneCol &self) {
    // The scene gives center and radius in one call through two output parameters. The getters of
    // drawing_center and drawing_radius each take their half of this pair.
    std::pair<Vector3, float> range;
    self.GetDrawingRange(range.first, range.second);
    return range;
}

// Wrapped only for the check of the numbers. The getter needs none and is bound directly to the
// native method.
void SetGravity(ISceneCol &self, const Vector3 &gravity) {
    RequireWithinLimits(gravity);
    self.SetGravity(gravity);
}

constexpr Methods<PySceneCol> kMethods = {
    Method<HitByRay>(
        "hit_by_ray",
        "hit_by_ray(start, end, face_filter = 0, obj_filter = 0, group_filter = 0, filter_type = "
        "collision.EXCLUDE_FILTER):\n"
        "Returns (hit, point, normal, fraction, color, col_object) for the first object on the line from start to end. "
        "The filters choose by the color of triangles, and by the mask and group of objects: EXCLUDE_FILTER leaves out "
        "those that share a bit with them, and INCLUDE_FILTER finds no others."),
    Method<SweepTest>("sweep_test", "sweep_test(obj, start, end, filter = 0, group = 0, triangle_filter = 0, "
                                    "filter_type = collision.EXCLUDE_FILTER):\n"
                                    "Moves an object from start to end as a test, and returns the first hit as "
                                    "hit_by_ray does. Returns None if the object is a mesh."),
    Method<SweepIntersect>(
        "sweep_intersect",
        "sweep_intersect(obj, start, end, filter = 0, group = 0, filter_type = collision.EXCLUDE_FILTER):\n"
        "Moves an object from start to end as a test, and returns a list of the objects that it hits, with the nearest "
        "first."),
    Method<StaticTest>("static_test",
                       "static_test(obj, filter = 0, group = 0, filter_type = collision.EXCLUDE_FILTER):\n"
                       "Returns a list of the objects that an object touches where it is, or None."),
    Method<AddObject>(
        "add_object",
        "add_object(obj):\n"
        "Adds a collision object to the scene, which keeps it until you remove it. Returns whether this was possible."),
    Method<RemoveObject>("remove_object", "remove_object(obj):\n"
                                          "Removes a collision object from the scene. Returns whether it was there."),
    Method<[](ISceneCol &) { return true; }>("update",
                                             "update():\n"
                                             "Has no effect, and returns True. The engine moves the bodies by itself."),
    Method<Load>("load",
                 "load(filename, ofs),\n"
                 "Adds the meshes of a collision file, moved by a vector. Returns whether the file was loaded."),
    Method<ApplyImpulse>("apply_impulse",
                         "apply_impulse(center, half, impulse)\n"
                         "Pushes all bodies in a box in one direction. half is half the size of the box."),
    Method<Explode>("explode", "explode(center, radius, impulse)\n"
                               "Pushes all bodies within the radius away from the center."),
    Method<Deprecated<"apply_spheric_force">>("apply_spheric_force",
                                              "apply_spheric_force(center, radius, force, time)\n"
                                              "Deprecated. Use explode."),
    Method<Deprecated<"apply_force">>("apply_force", "apply_force(center, half, force, time)\n"
                                                     "Deprecated. Use apply_impulse."),
    Method<&ISceneCol::GetRigidBodyCount>("get_rigid_body_count",
                                          "get_rigid_body_count()\n"
                                          "Returns the number of bodies, including those of ragdolls and vehicles."),
};

constexpr Attributes<PySceneCol> kAttributes = {
    Property<&ISceneCol::IsDrawing, &ISceneCol::SetDrawing>("drawing", "a bool is required!",
                                                            "bool: Whether the outlines of shapes are shown."),
    Property<[](ISceneCol &self) { return GetDrawingRange(self).first; }, &ISceneCol::SetDrawingCenter>(
        "drawing_center", "math3d.vector required!",
        "math3d.vector: Where outlines are shown. Set it after drawing, which resets it to the origin."),
    Property<[](ISceneCol &self) { return GetDrawingRange(self).second; }, &ISceneCol::SetDrawingRadius, Loose<float>>(
        "drawing_radius", nullptr,
        "float: How far from drawing_center outlines are shown. Set it after drawing, which resets it to 200."),
    Property<&ISceneCol::GetGravity, SetGravity>(
        "gravity", "scene_col.gravity is a math3d.vector!",
        "math3d.vector: The acceleration in units per second squared. At first it is (0, -10, 0)."),
};

} // namespace

// The name must stay the same as the one that CreatePySceneCol passes to NewObject, because the
// type is looked up there by this string.
bool AddSceneColType(PyObject *module) {
    return AddType<PySceneCol>(module,
                               {.name = "collision.scene_col",
                                .doc = "collision.scene_col 单个场景碰撞系统n\n可以通过world.scene.scene_col获取。\n",
                                .methods = kMethods,
                                .attributes = kAttributes,
                                .init = Init<Construct>,
                                .text = "scene_col",
                                .hasWeakReferences = true});
}

} // namespace kivo::collision
