// world.scene: its creation, the active scene, and the objects in it.

#include "engine/world/World.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/script/ObjectList.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"

namespace kivo::world {

using namespace python;
using math3d::Vector3;

namespace {

// --- Creation and activation

void Create(PyScene &self, Opt<Ref> source,
            std::optional<VectorArg<"math3d.vector3 is needed for scene half size!">> halfSize) {
    // Used when the script gives no half_size. It has to agree with the default that the type's
    // documentation states below.
    constexpr Vector3 kDefaultHalfSize = {10000, 10000, 10000};
    World &world = RequireWorld();
    GraphOperation operation;
    IScene &scene = *world.CreateScene(halfSize ? halfSize->value : kDefaultHalfSize);
    // Without a source the new scene simply skips loading. If loading fails, the scene must be
    // released here: self has not taken it yet, so nobody else would do it.
    if (source.value && !PyScene::LoadSource(scene, source.value.Get(), nullptr, nullptr)) {
        scene.Release();
        Raise(PyExc_TypeError, "Invalid scene source!");
    }
    // The new scene is complete before self gives up its earlier one, so a second __init__ that
    // fails leaves self with the scene it had. On a first call there is no earlier scene, and the
    // pointer is null.
    IScene *earlier = self.Detach();
    self.Attach(scene, &scene.GetScriptLink());
    // Comes last, so that self already refers to the new scene while the earlier one is released.
    if (earlier) earlier->Release();
}

// The serial number tells scenes apart in logs: the scene with serial 3 prints as "scene 3".
std::string Print(const IScene &self) { return "scene " + std::to_string(self.GetSerial()); }

// Scripts may pass None, which arrives as a null pointer and means that no scene is active. The
// world can refuse a scene; that becomes a TypeError instead of a result that a script might
// overlook.
void SetActiveScene(Arg<IScene *, "a world.scene is required!"> scene) {
    if (!World::Instance().SetActiveScene(scene))
        Raise(PyExc_TypeError, "Try to activate a loading or an error scene!");
}
IScene *GetActiveScene() { return World::Instance().GetActiveScene(); }

// --- Objects

ISpaceObject *ReadObject(PyObject *value, const char *method) {
    // The type must be checked before Of treats the value as a space object. `method` only serves
    // the message: add_object(5) reports "scene.add_object(object) failed! int is not a
    // space_object".
    if (!Instance<PySpaceObject>::Check(value))
        Raise(PyExc_TypeError, "scene.%s(object) failed! %s is not a space_object", method, Py_TYPE(value)->tp_name);
    ISpaceObject *object = Instance<PySpaceObject>::Of(value).Get();
    // A Python object of the right type can still have no engine object behind it, so callers of
    // ReadObject rely on this test to get a pointer that is not null.
    if (!object) Raise(PyExc_TypeError, "Invalid space object!");
    return object;
}
bool AddObject(IScene &self, PyObject *object) { return self.AddObject(ReadObject(object, "add_object")); }
bool RemoveObject(IScene &self, PyObject *object) { return self.RemoveObject(ReadObject(object, "remove_object")); }

// Counts whatever the manager of this type holds, attached or not, so the number can be higher
// than the length of the list from ListTopObjects. A scene without such a manager counts 0.
template <uint32_t typeId>
int CountObjects(Self<PyScene> self, Arguments) {
    const IObjectMgr *manager = self->GetObjectMgr(typeId);
    return manager ? manager->GetObjectCount() : 0;
}

// A missing manager and an unknown name both give null, which scripts see as None.
template <uint32_t typeId>
ISpaceObject *FindByName(IScene &self, const char *name) {
    const IObjectMgr *manager = self.GetObjectMgr(typeId);
    return manager ? manager->FindObject(name) : nullptr;
}

// Takes two kinds of keys: an int is a position in the order in which the manager visits its
// objects, and anything else must be a name. `method` is the script's name for the function, for
// the warning.
template <uint32_t typeId, Literal method>
ISpaceObject *FindByNameOrIndex(Self<PyScene> self, PyObject *key) {
    // A Python 2 long is not an int for this check. It goes on to the name path and is refused
    // there with the message for wrong types.
    if (!PyInt_Check(key)) {
        return FindByName<typeId>(*self, ReadValue<const char *>(key, "an int or string is required!"));
    }
    common::LogWarning("scene.%s(idx) is very slow! scene.%s(name) is better!", method.text, method.text);
    long index = PyInt_AS_LONG(key);
    ISpaceObject *found = nullptr;
    // Counts down while the manager visits its objects. With index 2, the first two visits lower
    // it to 1 and then 0, and the third finds 0 and keeps its object. The result false then asks
    // the query to stop. By that time index is -1, so a further visit could not replace what was
    // found.
    ObjectQuery count([&](ISpaceObject &object, int) {
        if (index-- == 0) found = &object;
        return !found;
    });
    // A negative index would never come down to 0, so the walk is skipped and the result is None,
    // as for an index past the end. Python's counting from the end does not apply.
    if (IObjectMgr *manager = self->GetObjectMgr(typeId); manager && index >= 0) manager->QueryObjects(count);
    return found;
}

// Lists the objects that are not attached to another object.
template <uint32_t typeId>
Ref ListTopObjects(IScene &self) {
    // An object is at the top if its node hangs directly under a scene node. A model that is
    // attached to another object has a parent node of another type and is left out, as is an
    // object that has no node or whose node has no parent.
    ObjectList objects([](ISpaceObject &object) {
        const ISpaceNode *parent = object.GetSpaceNode() ? object.GetSpaceNode()->GetParent() : nullptr;
        return parent && parent->GetNodeType() == NodeType::SceneNode;
    });
    // Without a manager the list stays empty; scripts get a list in either case and can loop over
    // it without a test for None.
    if (IObjectMgr *manager = self.GetObjectMgr(typeId)) manager->QueryObjects(objects);
    return objects.ToList();
}

// --- Groups

std::vector<std::string> ListGroups(const IScene &self) {
    std::vector<std::string> names;
    // Groups sit in a fixed number of slots, and unused ones are skipped. A name's position in the
    // list is therefore not its slot: with slots 0 and 2 in use, the second name belongs to slot
    // 2.
    for (uint32_t index = 0; index < GroupMask::kGroupCount; ++index)
        if (const IObjectGroup *group = self.GetObjectGroupAt(index)) names.push_back(group->GetName());
    return names;
}

// The false keeps GetObjectGroup from creating the group, which would make the answer true for
// every name that is asked for.
bool HasGroup(IScene &self, const char *name) { return self.GetObjectGroup(name, false); }

using MemberArg = Arg<PySpaceObject, "space object is needed!">;

// The argument's type has been checked by now, but a Python object can outlive the engine object
// it stands for. This raises RuntimeError then, so the group functions never pass on a dead
// object.
ISpaceObject *RequireMember(MemberArg member) {
    if (!member.value.IsAlive()) Raise(PyExc_RuntimeError, "invalid space object!");
    return member.value.Get();
}
// The object is checked before the group is looked up. As the lookup creates a missing group, the
// other order would leave a new, empty group behind whenever the object is invalid.
bool AddToGroup(IScene &self, MemberArg member, const char *name) {
    ISpaceObject *object = RequireMember(member);
    IObjectGroup *group = self.GetObjectGroup(name, true);
    // The group can be null even though its creation was asked for; the script then gets False, as
    // it does when the group refuses the object.
    return group && group->AddObject(object);
}
void RemoveFromGroup(IScene &self, MemberArg member, const char *name) {
    ISpaceObject *object = RequireMember(member);
    if (IObjectGroup *group = self.GetObjectGroup(name, true)) group->RemoveObject(object);
}

// Lists the members that are of one of the given types, so that one template serves both the
// functions for a single type and get_objs_in_group. An unknown group gives an empty list and is
// not created by the question.
template <uint32_t... typeIds>
Ref ListMembers(IScene &self, const char *name) {
    ObjectList members(IsOfKind<typeIds...>);
    if (IObjectGroup *group = self.GetObjectGroup(name, false)) group->ForEach(members);
    return members.ToList();
}

// An unknown name is ignored without an error, and no group is created for it. Visibility is
// stored as a property of the group rather than set on each member here.
void SetGroupVisible(IScene &self, const char *name, bool visible) {
    if (IObjectGroup *group = self.GetObjectGroup(name, false)) group->SetProperty(IObjectGroup::kVisibility, visible);
}

// --- The scene as a whole

template <auto measure>
std::pair<Vector3, Vector3> GetCorners(const IScene &self) {
    // `measure` is a member function of IScene that fills in the maximum first and the minimum
    // second. The pair keeps this order, so scripts must unpack it as (max, min).
    Vector3 max, min;
    (self.*measure)(max, min);
    return {max, min};
}

// The unnamed last parameter accepts the script's `updated` and ignores it, so that calls with one
// or two arguments both work.
void TranslateAll(IScene &self, VectorArg<"Invalid offset type, which should be a math3d.vector3!"> offset, Opt<bool>) {
    self.TranslateAll(Vector3(offset));
}

// The defaults here are what a script gets when it leaves arguments out, and the documentation in
// kMethods repeats them. Change both together.
void HideModels(IScene &self, VectorArg<"Invalid type for paramter dest!"> target, Opt<float, 0.1f> fovFactor,
                Opt<float, 0.7f> distanceFactor, Opt<int, 100> minAlpha, Opt<float, 1.0f> speed,
                Opt<bool, true> restore) {
    // The braces fill the options by position, so their order must follow the members of the
    // options type. In the script's terms they are frustum_scale, z_far_scale, min_alpha,
    // hide_speed, and enable.
    self.HideModes(target, {fovFactor, distanceFactor, minAlpha, speed, restore});
}

// Most variants for models, effects, and lights are one template with another TypeId, so a change
// to a template reaches all of its entries. The entries that begin with &IScene:: call the scene
// directly; destroy is simply Release. get_light takes names only, unlike get_model and get_sfx,
// which also accept an index.
constexpr Methods<PyScene> kMethods = {
    Method<&IScene::Release>("destroy", "destroy()\n"
                                        "Destroys the scene with everything in it."),
    Method<&IScene::PrintStatistics>("print_statistics", "print_statistics()\n"
                                                         "Logs what is in the scene."),

    Method<AddObject>("add_object", "add_object(obj) -> bool\n"
                                    "Adds an object to the scene."),
    Method<RemoveObject>("remove_object",
                         "remove_object(obj) -> bool\n"
                         "Removes an object from the scene. It still exists as long as you refer to it."),
    Method<CountObjects<TypeId::kModel>>(
        "get_model_count", "get_model_count() -> int\n"
                           "Returns the number of models, including those that other objects carry and the sky."),
    Method<CountObjects<TypeId::kSfx>>("get_sfx_count",
                                       "get_sfx_count() -> int\n"
                                       "Returns the number of effects. An effect and each of its parts count."),
    Method<CountObjects<TypeId::kLight>>("get_light_count", "get_light_count() -> int\n"
                                                            "Returns the number of lights."),
    Method<FindByNameOrIndex<TypeId::kModel, "get_model">>("get_model", "get_model(name) -> model or None\n"
                                                                        "Finds a model by its name. An index is slow."),
    Method<FindByNameOrIndex<TypeId::kSfx, "get_sfx">>("get_sfx", "get_sfx(name) -> sfx or None\n"
                                                                  "Finds an effect by its name. An index is slow."),
    Method<FindByName<TypeId::kLight>>("get_light", "get_light(name) -> light or None\n"
                                                    "Finds a light by its name."),
    Method<ListTopObjects<TypeId::kModel>>("get_models", "get_models() -> list\n"
                                                         "Returns all models that no other object carries."),
    Method<ListTopObjects<TypeId::kSfx>>("get_sfxes", "get_sfxes() -> list\n"
                                                      "Returns all effects that no other object carries."),

    Method<ListGroups>("get_object_groups", "get_object_groups() -> list\n"
                                            "Returns the names of all groups."),
    Method<HasGroup>("has_group", "has_group(name) -> bool\n"
                                  "Returns whether there is a group with this name."),
    Method<AddToGroup>("add_to_group", "add_to_group(obj, group_name) -> bool\n"
                                       "Adds an object to a group, which is created if necessary."),
    Method<RemoveFromGroup>("remove_from_group", "remove_from_group(obj, group_name)\n"
                                                 "Removes an object from a group."),
    Method<ListMembers<TypeId::kModel>>("get_models_in_group", "get_models_in_group(group_name) -> list\n"
                                                               "Returns the models of a group."),
    Method<ListMembers<TypeId::kSfx>>("get_sfxes_in_group", "get_sfxes_in_group(group_name) -> list\n"
                                                            "Returns the effects of a group."),
    Method<ListMembers<TypeId::kLight, TypeId::kSfx, TypeId::kModel>>(
        "get_objs_in_group", "get_objs_in_group(group_name) -> list\n"
                             "Returns the lights, effects, and models of a group."),
    Method<SetGroupVisible>("set_group_visible", "set_group_visible(group_name, visible)\n"
                                                 "Shows or hides a group, including objects that are added later."),

    Method<GetCorners<&IScene::GetSize>>("get_size",
                                         "get_size() -> (max, min)\n"
                                         "Returns the corners of the land that is streamed, or those of get_bounding."),
    Method<GetCorners<&IScene::GetBounding>>("get_bounding", "get_bounding() -> (max, min)\n"
                                                             "Returns the corners that the scene's files define."),
    Method<TranslateAll>(
        "translate_all",
        "translate_all(offset, updated = False)\n"
        "Moves everything in a large world, to bring it back near the origin, where numbers are exact."),
    Method<HideModels>(
        "hide_models",
        "hide_models(dest, frustum_scale = 0.1, z_far_scale = 0.7, min_alpha = 100, hide_speed = 1.0, enable = True)\n"
        "Fades models that are between the camera and a point, so that the player sees the character. Call it in every "
        "frame. This applies to groups whose names begin with \"autohide\". frustum_scale and z_far_scale are the "
        "shares of the view and of the way to the point that are kept free. min_alpha, from 0 to 255, is what remains "
        "of a model. If enable is False, models do not fade in again."),
};

// These bind the getters and setters of IScene without a function in between. The second text is
// the error for a value of the wrong type.
constexpr Attributes<PyScene> kAttributes = {
    Property<&IScene::IsCollisionAutoBuild, &IScene::SetCollisionAutoBuild>(
        "collision_auto_build", "value is not a bool!",
        "bool: Whether the models of scene files get collision shapes."),
    Property<&IScene::GetDetourAutoBuild, &IScene::SetDetourAutoBuild>(
        "detour_auto_build", "value is not a bool!", "bool: Whether the navigation meshes are built from the scene."),
};

// These belong to the module and not to a scene, because the world has one active scene at a time.
constexpr PyMethodDef kFunctions[] = {
    Function<SetActiveScene>("set_active_scene",
                             "set_active_scene(scene)\n"
                             "Sets the scene that is updated and drawn in every frame. None shows no scene."),
    Function<GetActiveScene>("get_active_scene", "get_active_scene() -> scene or None\n"
                                                 "Returns the scene that is updated and drawn in every frame."),
};

constexpr Constant kConstants[] = {{"SCENE_FLAG_DISABLE_CAMERA_SHAKE", 0x100000}};

} // namespace

// Registers the type first, then the module's functions and constants, and stops at the first
// failure. The caller learns of any failure from the result.
bool AddSceneType(PyObject *module) {
    // The names given to Init are the keywords of the constructor, in the order of Create's
    // parameters after self. Weak references let scripts refer to a scene without keeping its
    // Python object alive.
    if (!AddType<PyScene>(module,
                          {.name = "world.scene",
                           .doc = "scene(scene_source = None, half_size = vector(10000, 10000, 10000))\n"
                                  "A world of its own, with models, cameras, lights, and effects. The source is a "
                                  "scene file. half_size has no effect.",
                           .methods = kMethods,
                           .attributes = kAttributes,
                           .init = Init<Create, "scene_source", "half_size">,
                           .text = Repr<Print>,
                           .hasWeakReferences = true})) {
        common::LogError("Unable to register world.scene module!");
        return false;
    }
    return AddFunctions(module, kFunctions) && AddConstants(module, kConstants);
}

} // namespace kivo::world
