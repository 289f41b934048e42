// world.scene: obsolete methods, which older games and the editor's scripts still call.

#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/world/script/PyScene.h"

namespace kivo::world {

using namespace python;
using common::LogDeprecated, common::LogError, common::LogWarning;

namespace {

// Since the text is a template argument, each retired method gets a function of its own with its
// message built in. The call's arguments are never read, so an old script may pass whatever it
// used to; it gets the message and no result.
template <Literal text, auto log = LogWarning<>>
void LogRetired(Self<PyScene>, Arguments) {
    // The text goes in as an argument rather than as the format, so a percent sign in it would be
    // printed as it is.
    log("%s", text.text);
}
// Uses one text twice, as the logged message and as the method's documentation. An entry logs a
// warning unless it names another log.
template <Literal text, auto log = LogWarning<>>
consteval auto Retired(const char *name) {
    return Method<LogRetired<text, log>>(name, text.text);
}

constexpr Methods<PyScene> kMethods = {
    Retired<"call scene.add_object(object) instead!">("append_object"),
    Retired<"scene.move_object() is removed, call scene.add_object(), scene.remove_object()">("move_object"),
    Retired<"scene.clear() has been removed!">("clear"),
    Retired<"scene.release_decal() has been removed, call decal.destroy() instead!">("release_decal"),
    Retired<"scene.get_lod_group() was deprecated", LogDeprecated<>>("get_lod_group"),
    Retired<"scene.add_model_to_group() is abandoned, call scene.add_to_group(obj, group_name) instead!">(
        "add_model_to_group"),
    Retired<"scene.remove_model_from_group() is abondoned, call scene.remove_from_group(obj, group_name) instead!">(
        "remove_model_from_group"),
    Retired<"scene.hit_wall_by_ray() has been removed! use collision module instead!">("hit_wall_by_ray"),
    Retired<"set_weather() has been removed, call set_macros() instread", LogError<>>("set_weather"),

};

// Returns nothing, so scripts read None after the warning.
void GetBspTree(const IScene &) { LogWarning("bsp_tree has been removed, use collision module instead!"); }

bool GetUpdateExpansion(const IScene &) {
    LogWarning("scene.update_expansion is removed!");
    return false;
}

// Setting update_expansion calls the getter just for its warning and drops the value. frame_perf
// takes part in neither: it reads as False and ignores values silently.
constexpr Attributes<PyScene> kAttributes = {
    ReadOnly<GetBspTree>("bsp_tree", "None, read-only: Has no effect. Use scene_col."),
    Property<GetUpdateExpansion, [](const IScene &self, Flag) { GetUpdateExpansion(self); }>(
        "update_expansion", nullptr, "bool: Has no effect."),
    Property<[](const IScene &) { return false; }, [](const IScene &, Flag) {}>("frame_perf", nullptr,
                                                                                "bool: Has no effect."),
};

} // namespace

// Attributes are added only if the methods succeeded. The module is not needed, because both
// tables extend the type PyScene.
bool AddRetiredSceneMembers(PyObject *) { return AddMethods<PyScene>(kMethods) && AddAttributes<PyScene>(kAttributes); }

} // namespace kivo::world
