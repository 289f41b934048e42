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
    constexpr Vector3 kDefaultHalfSize = {10000, 10000, 10000};
    World &world = RequireWorld();
    GraphOperation operation;
    IScene &scene = *world.CreateScene(halfSize ? halfSize->value : kDefaultHalfSize);
    if (source.value && !PyScene::LoadSource(scene, source.value.Get(), nullptr, nullptr)) {
        scene.Release();
        Raise(PyExc_TypeError, "Invalid scene source!");
    }
    IScene *earlier = self.Detach();
    self.Attach(scene, &scene.GetScriptLink());
    if (earlier) earlier->Release();
}

std::string Print(const IScene &self) { return "scene " + std::to_string(self.GetSerial()); }

void SetActiveScene(Arg<IScene *, "a world.scene is required!"> scene) {
    if (!World::Instance().SetActiveScene(scene))
        Raise(PyExc_TypeError, "Try to activate a loading or an error scene!");
}
IScene *GetActiveScene() { return World::Instance().GetActiveScene(); }

// --- Objects

ISpaceObject *ReadObject(PyObject *value, const char *method) {
    if (!Instance<PySpaceObject>::Check(value))
        Raise(PyExc_TypeError, "scene.%s(object) failed! %s is not a space_object", method, Py_TYPE(value)->tp_name);
    ISpaceObject *object = Instance<PySpaceObject>::Of(value).Get();
    if (!object) Raise(PyExc_TypeError, "Invalid space object!");
    return object;
}
bool AddObject(IScene &self, PyObject *object) { return self.AddObject(ReadObject(object, "add_object")); }
bool RemoveObject(IScene &self, PyObject *object) { return self.RemoveObject(ReadObject(object, "remove_object")); }

template <uint32_t typeId>
int CountObjects(Self<PyScene> self, Arguments) {
    const IObjectMgr *manager = self->GetObjectMgr(typeId);
    return manager ? manager->GetObjectCount() : 0;
}

template <uint32_t typeId>
ISpaceObject *FindByName(IScene &self, const char *name) {
    const IObjectMgr *manager = self.GetObjectMgr(typeId);
    return manager ? manager->FindObject(name) : nullptr;
}

template <uint32_t typeId, Literal method>
ISpaceObject *FindByNameOrIndex(Self<PyScene> self, PyObject *key) {
    if (!PyInt_Check(key)) {
        return FindByName<typeId>(*self, ReadValue<const char *>(key, "an int or string is required!"));
    }
    common::LogWarning("scene.%s(idx) is very slow! scene.%s(name) is better!", method.text, method.text);
    long index = PyInt_AS_LONG(key);
    ISpaceObject *found = nullptr;
    ObjectQuery count([&](ISpaceObject &object, int) {
        if (index-- == 0) found = &object;
        return !found;
    });
    if (IObjectMgr *manager = self->GetObjectMgr(typeId); manager && index >= 0) manager->QueryObjects(count);
    return found;
}

// Lists the objects that are not attached to another object.
template <uint32_t typeId>
Ref ListTopObjects(IScene &self) {
    ObjectList objects([](ISpaceObject &object) {
        const ISpaceNode *parent = object.GetSpaceNode() ? object.GetSpaceNode()->GetParent() : nullptr;
        return parent && parent->GetNodeType() == NodeType::SceneNode;
    });
    if (IObjectMgr *manager = self.GetObjectMgr(typeId)) manager->QueryObjects(objects);
    return objects.ToList();
}

// --- Groups

std::vector<std::string> ListGroups(const IScene &self) {
    std::vector<std::string> names;
    for (uint32_t index = 0; index < GroupMask::kGroupCount; ++index)
        if (const IObjectGroup *group = self.GetObjectGroupAt(index)) names.push_back(group->GetName());
    return names;
}

bool HasGroup(IScene &self, const char *name) { return self.GetObjectGroup(name, false); }

using MemberArg = Arg<PySpaceObject, "space object is needed!">;

ISpaceObject *RequireMember(MemberArg member) {
    if (!member.value.IsAlive()) Raise(PyExc_RuntimeError, "invalid space object!");
    return member.value.Get();
}
bool AddToGroup(IScene &self, MemberArg member, const char *name) {
    ISpaceObject *object = RequireMember(member);
    IObjectGroup *group = self.GetObjectGroup(name, true);
    return group && group->AddObject(object);
}
void RemoveFromGroup(IScene &self, MemberArg member, const char *name) {
    ISpaceObject *object = RequireMember(member);
    if (IObjectGroup *group = self.GetObjectGroup(name, true)) group->RemoveObject(object);
}

template <uint32_t... typeIds>
Ref ListMembers(IScene &self, const char *name) {
    ObjectList members(IsOfKind<typeIds...>);
    if (IObjectGroup *group = self.GetObjectGroup(name, false)) group->ForEach(members);
    return members.ToList();
}

void SetGroupVisible(IScene &self, const char *name, bool visible) {
    if (IObjectGroup *group = self.GetObjectGroup(name, false)) group->SetProperty(IObjectGroup::kVisibility, visible);
}

// --- The scene as a whole

template <auto measure>
std::pair<Vector3, Vector3> GetCorners(const IScene &self) {
    Vector3 max, min;
    (self.*measure)(max, min);
    return {max, min};
}

void TranslateAll(IScene &self, VectorArg<"Invalid offset type, which should be a math3d.vector3!"> offset, Opt<bool>) {
    self.TranslateAll(Vector3(offset));
}

void HideModels(IScene &self, VectorArg<"Invalid type for paramter dest!"> target, Opt<float, 0.1f> fovFactor,
                Opt<float, 0.7f> distanceFactor, Opt<int, 100> minAlpha, Opt<float, 1.0f> speed,
                Opt<bool, true> restore) {
    self.HideModes(target, {fovFactor, distanceFactor, minAlpha, speed, restore});
}

constexpr Methods<PyScene> kMethods = {
    Method<&IScene::Release>("destroy", "destroy(); with all that is in it"),
    Method<&IScene::PrintStatistics>("print_statistics", "print_statistics(); to the log"),

    Method<AddObject>("add_object", "add_object(obj) -> bool"),
    Method<RemoveObject>("remove_object", "remove_object(obj) -> bool"),
    Method<CountObjects<TypeId::kModel>>("get_model_count", "get_model_count() -> int"),
    Method<CountObjects<TypeId::kSfx>>("get_sfx_count", "get_sfx_count() -> int"),
    Method<CountObjects<TypeId::kLight>>("get_light_count", "get_light_count() -> int"),
    Method<FindByNameOrIndex<TypeId::kModel, "get_model">>("get_model", "get_model(name or index) -> model or None"),
    Method<FindByNameOrIndex<TypeId::kSfx, "get_sfx">>("get_sfx", "get_sfx(name or index) -> sfx or None"),
    Method<FindByName<TypeId::kLight>>("get_light", "get_light(name) -> light or None"),
    Method<ListTopObjects<TypeId::kModel>>("get_models", "get_models() -> list; those that hang on no other object"),
    Method<ListTopObjects<TypeId::kSfx>>("get_sfxes", "get_sfxes() -> list; those that hang on no other object"),

    Method<ListGroups>("get_object_groups", "get_object_groups() -> list of names"),
    Method<HasGroup>("has_group", "has_group(name) -> bool"),
    Method<AddToGroup>("add_to_group", "add_to_group(obj, group_name) -> bool"),
    Method<RemoveFromGroup>("remove_from_group", "remove_from_group(obj, group_name)"),
    Method<ListMembers<TypeId::kModel>>("get_models_in_group", "get_models_in_group(group_name) -> list"),
    Method<ListMembers<TypeId::kSfx>>("get_sfxes_in_group", "get_sfxes_in_group(group_name) -> list"),
    Method<ListMembers<TypeId::kLight, TypeId::kSfx, TypeId::kModel>>(
        "get_objs_in_group", "get_objs_in_group(group_name) -> list of lights, effects and models"),
    Method<SetGroupVisible>("set_group_visible", "set_group_visible(group_name, visible); also for later members"),

    Method<GetCorners<&IScene::GetSize>>("get_size",
                                         "get_size() -> (max, min); of a streamed land, else get_bounding()"),
    Method<GetCorners<&IScene::GetBounding>>("get_bounding",
                                             "get_bounding() -> (max, min); of the Bounding of its files"),
    Method<TranslateAll>("translate_all", "translate_all(offset, updated = False)"),
    Method<HideModels>("hide_models", "hide_models(dest, frustum_scale = 0.1, z_far_scale = 0.7, min_alpha = 100, "
                                      "hide_speed = 1.0, enable = True)\n"
                                      "Fades the models of the 'autohide' groups between the camera and dest."),
};

constexpr Attributes<PyScene> kAttributes = {
    Property<&IScene::IsCollisionAutoBuild, &IScene::SetCollisionAutoBuild>("collision_auto_build",
                                                                            "value is not a bool!"),
    Property<&IScene::GetDetourAutoBuild, &IScene::SetDetourAutoBuild>("detour_auto_build", "value is not a bool!"),
};

constexpr PyMethodDef kFunctions[] = {
    Function<SetActiveScene>("set_active_scene", "set_active_scene(scene or None); the one that is updated and drawn"),
    Function<GetActiveScene>("get_active_scene", "get_active_scene() -> scene or None"),
};

constexpr Constant kConstants[] = {{"SCENE_FLAG_DISABLE_CAMERA_SHAKE", 0x100000}};

} // namespace

bool AddSceneType(PyObject *module) {
    if (!AddType<PyScene>(module, {.name = "world.scene",
                                   .doc = "scene(scene_source = None, half_size = vector(10000, 10000, 10000))",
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
