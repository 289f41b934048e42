// world.scene: what older games and the editor's scripts still call.

#include "engine/script/Extend.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"

namespace kivo::world {

using namespace python;
using common::LogDeprecated, common::LogError, common::LogWarning;

namespace {

template <Literal text, auto log = LogWarning<>>
void Tell(Self<PyScene>, Arguments) {
    log("%s", text.text);
}
template <Literal text, auto log = LogWarning<>>
consteval auto Retired(const char *name) {
    return Method<Tell<text, log>>(name, text.text);
}

// A game has no gizmos: none shows, none is hit, none moves anything.
template <class... Parameters>
void NoGizmo(const IScene &, Parameters...) {}
template <class... Parameters>
bool AskNoGizmo(const IScene &, Parameters...) {
    return false;
}
math3d::Matrix DragNoGizmo(const IScene &, int, float, float) {
    math3d::Matrix offset;
    offset.SetIdentity();
    return offset;
}

constexpr Methods<PyScene> kMethods = {
    Retired<"call scene.add_object(object) instead!">("append_object"),
    Retired<"scene.move_object() is removed, call scene.add_object(), scene.remove_object()">("move_object"),
    Retired<"scene.clear() has been removed!">("clear"),
    Retired<"scene.release_decal() has been removed, a decal goes with its last reference!">("release_decal"),
    Retired<"scene.get_lod_group() was deprecated", LogDeprecated<>>("get_lod_group"),
    Retired<"scene.add_model_to_group() is abandoned, call scene.add_to_group(obj, group_name) instead!">(
        "add_model_to_group"),
    Retired<"scene.remove_model_from_group() is abondoned, call scene.remove_from_group(obj, group_name) instead!">(
        "remove_model_from_group"),
    Retired<"scene.hit_wall_by_ray() has been removed! use collision module instead!">("hit_wall_by_ray"),
    Retired<"set_weather() has been removed, call set_macros() instread", LogError<>>("set_weather"),

    Method<NoGizmo<int, bool>>("gizmo_set_visible", "gizmo_set_visible(i, visible)"),
    Method<AskNoGizmo<int>>("gizmo_is_visible", "gizmo_is_visible(i) -> bool"),
    Method<AskNoGizmo<int, float, float>>("gizmo_snap_test", "gizmo_snap_test(i, x, y) -> bool"),
    Method<NoGizmo<int, float>>("gizmo_update", "gizmo_update(i, viewport_height)"),
    Method<NoGizmo<int, float, float>>("gizmo_start_dragging", "gizmo_start_dragging(i, x, y)"),
    Method<DragNoGizmo>("gizmo_do_dragging", "gizmo_do_dragging(i, x, y) -> matrix"),
    Method<NoGizmo<int>>("gizmo_end_dragging", "gizmo_end_dragging(i)"),
    Method<AskNoGizmo<int>>("gizmo_is_dragging", "gizmo_is_dragging(i) -> bool"),
    Method<NoGizmo<float>>("gizmo_set_scale", "gizmo_set_scale(scale)"),
    Method<NoGizmo<int, float, float, float>>("gizmo_set_position", "gizmo_set_position(i, x, y, z)"),
};

void GetBspTree(const IScene &) { LogWarning("bsp_tree has been removed, use collision module instead!"); }

bool GetUpdateExpansion(const IScene &) {
    LogWarning("scene.update_expansion is removed!");
    return false;
}

constexpr Attributes<PyScene> kAttributes = {
    ReadOnly<GetBspTree>("bsp_tree"),
    Property<GetUpdateExpansion, [](const IScene &self, IsTrue) { GetUpdateExpansion(self); }>("update_expansion"),
    Property<[](const IScene &) { return false; }, [](const IScene &, IsTrue) {}>("frame_perf"),
};

} // namespace

bool AddRetiredSceneMembers(PyObject *) { return AddMethods<PyScene>(kMethods) && AddAttributes<PyScene>(kAttributes); }

} // namespace kivo::world
