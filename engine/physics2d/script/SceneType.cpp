// physics2d.scene

#include "engine/common/memory/Held.h"
#include "engine/physics2d/script/ScriptTypes.h"
#include "engine/script/Errors.h"
#include "engine/script/ScriptCall.h"

#include <algorithm>

namespace kivo::physics2d {

using namespace python;

namespace {

using Scene = PyPhyScene2D;

// --- callbacks

// Returns an empty reference if there is no function, or if the call fails. The function that steps the scene keeps it
// alive.
Ref Call(const Ref &function, IPhyObject2D &a, IPhyObject2D &b) {
    PyObject *first = a.GetScriptLink().Get(), *second = b.GetScriptLink().Get();
    if (!function || !first || !second) return {};
    Ref result = CallScript(function, Ref::Take(PyTuple_Pack(2, first, second)).Get());
    if (!result) CheckScriptError();
    return result;
}

template <Ref Scene::*slot>
Ref GetCallback(Scene &self) {
    self.GetScene();
    return self.*slot ? self.*slot : Ref::Share(Py_None);
}

template <Ref Scene::*slot>
void SetCallback(Scene &self, Callable function) {
    IPhyScene2D &scene = self.GetScene();
    const Ref old = std::exchange(self.*slot, Ref::Share(function));
    scene.SetContactFilterCallback(self.filter ? &self : nullptr);
    scene.SetContactListenerCallback(self.collided || self.first || self.last ? &self : nullptr);
}

// --- members

using Member = Arg<PyPhyObject2D, "physics2d.object is needed">;

void Construct(Scene &self, Opt<PyObject *> gravity) {
    const Vector2 pull = gravity ? Value<Vector2>::Read(gravity, "math3d.vector2 is needed!") : Vector2{};
    if (self.IsAlive()) Raise(PyExc_RuntimeError, "physics2d.scene.__init__ has run before");
    common::Held<IPhyScene2D> scene(GetSystem().CreateScene());
    Require(scene->SetGravity(pull));
    self.Attach(*scene.release());
}

bool AddObject(Scene &self, Member member) {
    if (!self.GetScene().AddObject(member.value.Get())) return false;
    self.members[*member.value.id] = Ref::Share(member.value.GetObject());
    return true;
}

bool RemoveObject(Scene &self, Member member) {
    if (!self.GetScene().RemoveObject(member.value.Get())) return false;
    // A callback may have put it back.
    if (const IPhyObject2D *object = member.value.Get(); object && !self.GetScene().Contains(*object))
        self.members.erase(object->GetId());
    return true;
}

Ref GetObjects(Scene &self) {
    self.GetScene();
    std::vector<Ref> members;
    for (const auto &[id, member] : self.members) members.push_back(member);
    return TupleOf(members);
}

void Update(Scene &self, float seconds) {
    if (self.GetScene().IsStepping()) Raise(PyExc_RuntimeError, "You can not update a scene during its callbacks!");
    Require(self.GetScene().Step(seconds));
}

// --- queries

// A copy of the result, because creating the returned tuple may start a garbage collection, which may delete objects
// and run other queries.
struct Found {
    explicit Found(IColResult2D *result) {
        Require(result);
        isHit = result->IsHit();
        fraction = result->GetFraction();
        point = result->GetHitPoint();
        normal = result->GetNormal();
        for (size_t i = result->objects.size(); i-- > 0;) {
            PyObject *object = result->GetObject(i)->GetScriptLink().Get();
            if (std::ranges::find(objects, object, &Ref::Get) == objects.end()) objects.push_back(Ref::Share(object));
        }
    }
    Ref Objects(bool all) const { return all ? TupleOf(objects) : objects.front(); }

    bool isHit;
    float fraction;
    Vector2 point, normal;
    std::vector<Ref> objects; // each once, however many shapes it has; the nearest first
};

using RayEnd = Arg<Vector2, "to math3d.vector2 is needed!">;
template <class T>
using SweepArg = Arg<T, "Invalid parameters!">;

template <bool all>
Ref HitByRay(Scene &self, RayEnd from, RayEnd to, Opt<uint16_t, 0> filter, Opt<uint16_t, 0> /*group*/) {
    const Found found(self.GetScene().HitByRay(from, to, filter));
    return found.isHit ? MakeTuple(true, found.point, found.normal, found.Objects(all))
                       : MakeTuple(false, Ref(), Ref(), Ref());
}

template <bool all>
Ref SweepTest(Scene &self, SweepArg<PyPhyObject2D> swept, SweepArg<Vector2> from, SweepArg<Vector2> to,
              Opt<uint16_t, 0> filter, Opt<uint16_t, 0xFFFF> group) {
    if (!swept.value.IsAlive()) swept.value.RaiseDestroyed();
    const Found found(self.GetScene().SweepTest(*swept.value.Get(), from, to, filter, group));
    return found.isHit ? MakeTuple(true, found.fraction, found.point, found.normal, found.Objects(all))
                       : MakeTuple(false, Ref(), Ref(), Ref(), Ref());
}

constexpr Methods<Scene> kMethods = {
    Method<AddObject>("add_object", "add_object(obj) -> bool\n"
                                    "Adds an object to the scene, which keeps it until you remove it."),
    Method<RemoveObject>("remove_object", "remove_object(obj) -> bool\n"
                                          "Removes an object. Do not call it in a callback of update."),
    Method<GetObjects>("get_objects", "get_objects() -> tuple\n"
                                      "Returns all objects of the scene."),
    Method<SweepTest<false>>(
        "sweep_test",
        "sweep_test(obj, from, to, filter = 0, group = 0xFFFF) -> (hit, fraction, point, normal, object)\n"
        "Moves an object from one point to another as a test, and returns the first hit. The filter is the categories "
        "to hit: 0xFFFF is all. Objects whose collide_mask has no bit in common with the group are left out."),
    Method<SweepTest<true>>(
        "sweep_test_more",
        "sweep_test_more(obj, from, to, filter = 0, group = 0xFFFF) -> (hit, fraction, point, normal, objects)\n"
        "Like sweep_test, with a tuple of objects, the nearest first. Only the nearest one is always in it, and those "
        "behind it can be missing."),
    Method<HitByRay<false>>("hit_by_ray",
                            "hit_by_ray(from, to, filter = 0, group = 0) -> (hit, point, normal, object)\n"
                            "Returns the first object on a line, except one in which the line begins. The filter is "
                            "the categories to hit: 0xFFFF is all. The group has no effect."),
    Method<HitByRay<true>>("hit_by_ray_more",
                           "hit_by_ray_more(from, to, filter = 0, group = 0) -> (hit, point, normal, objects)\n"
                           "Like hit_by_ray, with a tuple of all objects that are hit, the nearest first."),
    Method<[](Scene &self) { self.GetScene().DrawDebug(); }>(
        "draw", "draw()\n"
                "Draws the outlines of all objects. Call it from render.post_world_render."),
    Method<Update>("update",
                   "update(time_step)\n"
                   "Moves the objects. The step is in seconds: use the same one in every frame, for example 1.0 / 60."),
};

constexpr char kCallable[] = "callable function or None is needed!";

constexpr Attributes<Scene> kAttributes = {
    Property<[](Scene &self) { return self.GetScene().GetGravity(); },
             [](Scene &self, const Vector2 &gravity) { Require(self.GetScene().SetGravity(gravity)); }>(
        "gravity", "math3d.vector2 is needed!", "vector2: The acceleration in units per second squared."),
    Property<GetCallback<&Scene::collided>, SetCallback<&Scene::collided>>(
        "collided_callback", kCallable,
        "callable: Called as f(a, b) in each step in which two objects touch, but not for sensors."),
    Property<GetCallback<&Scene::filter>, SetCallback<&Scene::filter>>(
        "contact_filter", kCallable,
        "callable: Called as f(a, b) when two objects come near each other. If it returns False, they pass through "
        "each other."),
    Property<GetCallback<&Scene::first>, SetCallback<&Scene::first>>(
        "first_collided", kCallable, "callable: Called as f(a, b) when two objects begin to touch."),
    Property<GetCallback<&Scene::last>, SetCallback<&Scene::last>>(
        "last_collided", kCallable, "callable: Called as f(a, b) when two objects no longer touch."),
};

} // namespace

// Objects without another reference are deleted here, the others with the scene.
void PyPhyScene2D::End() {
    if (!IsAlive()) return;
    PyObject *type, *value, *traceback; // callbacks may run while an exception is pending
    PyErr_Fetch(&type, &value, &traceback);
    while (!members.empty()) members.extract(members.begin());
    Detach()->Release();
    PyErr_Restore(type, value, traceback);
}

IPhyScene2D &PyPhyScene2D::GetScene() const {
    if (!IsAlive()) Raise(PyExc_RuntimeError, "physics2d.scene.__init__ has not run");
    return *Get();
}

bool PyPhyScene2D::ShouldCollide(IPhyObject2D &a, IPhyObject2D &b) { return Call(filter, a, b).Get() != Py_False; }
void PyPhyScene2D::OnBeginContact(IPhyObject2D &a, IPhyObject2D &b) { Call(first, a, b); }
void PyPhyScene2D::OnContact(IPhyObject2D &a, IPhyObject2D &b) { Call(collided, a, b); }
void PyPhyScene2D::OnEndContact(IPhyObject2D &a, IPhyObject2D &b) { Call(last, a, b); }

bool AddSceneType(PyObject *module) {
    return AddType<Scene>(module, {.name = "physics2d.scene",
                                   .doc = "scene(gravity = (0, 0))\n"
                                          "A world of objects, which moves when you call update.",
                                   .methods = {kMethods, JointMethods()},
                                   .attributes = kAttributes,
                                   .init = Init<Construct>,
                                   .text = "physics2d.scene",
                                   .hasWeakReferences = true});
}

} // namespace kivo::physics2d
