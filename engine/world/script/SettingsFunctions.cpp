// The functions of the module world for settings that apply to all scenes.

#include "engine/render/IRenderer.h"
#include "engine/script/Flag.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/World.h"
#include "engine/world/WorldController.h"
#include "engine/world/WorldState.h"
#include "engine/world/model/ModelCache.h"
#include "engine/world/objects/CameraShakeSet.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/sfx/SfxCache.h"
#include "engine/world/sfx/SfxPathRecord.h"
#include "engine/world/space/ISpaceObject.h"

// Tells the bindings which object to use for member functions of IWorldController, so that the
// table below can name &Controller::GetSfxLevel and the like without a wrapper for each. It has to
// stand before the table, because a specialization must be declared before its first use.
template <>
struct kivo::python::Service<kivo::world::IWorldController> {
    static world::IWorldController &Get() { return world::WorldController::Instance(); }
};

namespace kivo::world {

using namespace python;

namespace {

using Settings = WorldSettings;
using Controller = IWorldController;
using Unreadable = BadArguments<"invalid parameter!">;

// `setting` is a pointer to a member of the settings, and the parameter takes that member's type,
// so that one template serves switches and numbers alike. decltype yields a reference for such an
// expression, which has to be removed to take the value by copy. The value is stored as it is,
// without a check of its range or a notice to other parts of the engine; settings that need either
// have functions of their own.
template <auto setting>
void Set(std::remove_reference_t<decltype(g_worldSettings.*setting)> value) {
    g_worldSettings.*setting = value;
}

// --- Drawing and models

void EnableGpuSkin(Flag enable) { World::Instance().EnableGpuSkin(enable); }

// Goes through World instead of storing a value with Set, as EnableGpuSkin does, so the world can
// act on the change.
void EnableShadowMap(Flag enable) { World::Instance().EnableShadowMap(enable); }

// Works like Set, but turns a plain number into the enumeration, since scripts pass the SORT_
// constants as integers. The number is not checked: one that matches no constant is stored too.
template <auto setting>
void SetSort(uint32_t order) {
    g_worldSettings.*setting = TransparentSort(order);
}

// The choice is a template argument, so that show_scene_detail and hide_scene_detail can share
// this body while neither takes an argument.
template <bool show>
void ShowSceneDetail() {
    World::Instance().ShowSceneDetail(show);
}

// Scripts give the model first and the effect second; each path has to go with its own TypeId. The
// result is True in every case and does not tell whether the files can be loaded.
bool SetReplacements(const char *modelPath, const char *sfxPath) {
    World::Instance().SetResourceReplacement(TypeId::kSfx, sfxPath);
    World::Instance().SetResourceReplacement(TypeId::kModel, modelPath);
    return true;
}

// Builds a new document for each call, so nothing is left over from an earlier one. The root is
// created first, and the world then writes its state into the document. Without an argument, flags
// is 1.
std::string OutputDebugStatus(Opt<uint32_t, 1u> flags) {
    utils::XmlDoc document;
    document.CreateRoot("root");
    Service<IWorld>::Get().OutputDebugStatus(document, int(flags));
    return document->GetXmlText();
}

// --- Effects

void SetShakeWorkDist(double distance) {
    // Zero is allowed; only distances below it are refused. The error is raised before anything is
    // stored, so the earlier distance stays in force.
    if (distance < 0) Raise(PyExc_ValueError, "Invalid shake work distance");
    WorldController::Instance().SetShakeWorkDist(float(distance));
}

void EnableGpuParticles(Flag enable) { g_worldSettings.gpuParticles = enable; }
void EnableGpuPolyTubes(Flag enable) { g_worldSettings.gpuPolyTubes = enable; }
// The second parameter accepts the script's `immediate`, whatever its type, and ignores it. Old
// calls with two arguments keep working, but cannot change when the level takes effect.
void SetSfxLevel(int level, Opt<PyObject *>) { WorldController::Instance().SetSfxLevel(level); }

// Take hands the recorded entries over, so this function owns them and can move each path out
// instead of copying it. A second call right after the first returns an empty tuple unless an
// effect has played in between.
Ref TakePlayedPaths() {
    std::vector<std::string> paths;
    // The entry is a reference that is not const, as moving its path requires. Anything else in
    // the entry is dropped.
    for (SfxPathRecord::Entry &entry : g_sfxPathRecord.Take()) paths.push_back(std::move(entry.path));
    return TupleOf(paths);
}

// Looks at the number as a signed one, which rules out both 0 and values from 2147483648 up:
// 4294967295 counts as -1. Such calls do nothing, without an error, and both caches keep their
// capacity. To empty the caches, scripts use clear_cache instead.
void SetSfxCache(uint32_t capacity) {
    if (int32_t(capacity) <= 0) return;
    // Each cache gets the whole number, and they do not share it: a capacity of 50 allows 50
    // effects and also 50 models.
    SfxCache::Instance().SetCapacity(capacity);
    ModelCache::Instance().capacity = capacity;
}

// Empties both caches but leaves their capacities alone, so they can fill again afterwards without
// another call of set_sfx_cache.
void ClearCache() {
    ModelCache::Instance().Clear();
    SfxCache::Instance().Clear();
}

// --- Animations

void SetSkeletonDistances(double nearDistance, Opt<double> farDistance) {
    // The far distance is only compared if it is above 0, because it is optional. For example,
    // (100, 50) raises the error, (100, 100) is accepted, and (100, 0) reaches the controller with
    // the 0 unchanged. The near distance must not be negative in any case.
    if (nearDistance < 0 || (farDistance > 0 && farDistance < nearDistance))
        Raise(PyExc_ValueError, "Invalid skeleton distances");
    WorldController::Instance().SetSkeletonDistances(float(nearDistance), float(farDistance));
}

// Replaces the whole list and does not add to it, so an empty tuple removes all names. The names
// are read and shortened in a local vector first; if one of them cannot be read, the error leaves
// the earlier list untouched.
void SetHighPriorityNames(PyObject *tuple) {
    constexpr size_t kMaxNameLength = 31; // of an animation in its file
    constexpr char kError[] = "invalid name tuple";
    // Lists and other sequences are refused here. The check also keeps out a plain string, which
    // is a sequence of characters in Python.
    if (!PyTuple_Check(tuple)) Raise(PyExc_TypeError, kError);
    std::vector<std::string> names = ReadValue<std::vector<std::string>>(tuple, kError);
    // Names in animation files have at most 31 characters, so a longer text could never be the
    // beginning of one. A text of 40 characters is cut to its first 31 and can match again;
    // shorter ones stay as they are. The length is counted in bytes.
    for (std::string &name : names) name.resize(std::min(name.size(), kMaxNameLength));
    g_worldSettings.highPriorityAnimNames = std::move(names);
}
// Makes the tuple from a copy, so that the stored names stay intact whatever happens to the vector
// that is handed over. Names that were too long come back in their shortened form.
Ref GetHighPriorityNames() { return TupleOf(std::vector(g_worldSettings.highPriorityAnimNames)); }

// The types after a function change how its arguments are read. Opt<bool, true> makes the argument
// optional, so that enable_update_normal() means True; Flag replaces the setting's own type for
// reading; and Unreadable supplies the error message for arguments that do not fit. The entries
// with &Controller:: run on the object that the Service above returns. Short lambdas serve where a
// value is only read from, or written to, a global. The texts are what scripts see as
// documentation, so they have to change with the behavior.
constexpr PyMethodDef kFunctions[] = {
    Function<EnableGpuSkin>("enable_gpu_skin", "enable_gpu_skin(enable)\n"
                                               "Lets the graphics card move the vertices of characters, if it can."),
    Function<[] { return g_worldSettings.gpuSkin; }>(
        "is_gpu_skin_enable", "is_gpu_skin_enable() -> bool\n"
                              "Returns whether the graphics card moves the vertices of characters."),
    Function<EnableShadowMap>("enable_shadowmap",
                              "enable_shadowmap(enable)\n"
                              "Shows or hides the shadows of all lights, for example as an option for the player."),
    Function<Set<&Settings::shadowMapShader>, Flag>("enable_shadowmap_shader",
                                                    "enable_shadowmap_shader(enable)\n"
                                                    "Sets whether terrain shows shadows. It does at first."),
    Function<Set<&Settings::updateNormals>, Unreadable, Opt<bool, true>>(
        "enable_update_normal",
        "enable_update_normal(flag = True)\n"
        "Sets whether normals follow the deformation of a model, so that light falls on it correctly."),
    Function<SetSort<&Settings::perspectCameraSort>, Unreadable>(
        "set_perspect_camera_sort", "set_perspect_camera_sort(way)\n"
                                    "Sets how perspective cameras sort transparent objects: SORT_CAMERA_DISTANCE by "
                                    "distance, or SORT_CAMERA_Z_RANGE by depth along the view."),
    Function<SetSort<&Settings::orthoCameraSort>, Unreadable>(
        "set_ortho_camera_sort",
        "set_ortho_camera_sort(way)\n"
        "Sets how orthographic cameras sort transparent objects, as set_perspect_camera_sort."),
    Function<Set<&Settings::modelClone>>(
        "enable_model_clone", "enable_model_clone(enable)\n"
                              "Sets whether equal models of scene files share their data. They do at first."),
    Function<ShowSceneDetail<true>>(
        "show_scene_detail", "show_scene_detail()\n"
                             "Shows the details of scenes again, in everything that enters a scene from now on."),
    Function<ShowSceneDetail<false>>(
        "hide_scene_detail", "hide_scene_detail()\n"
                             "Leaves out the details of scenes, in everything that enters a scene from now on."),
    Function<&Controller::GetProgressHidingTime>("get_progress_hiding_time",
                                                 "get_progress_hiding_time() -> int\n"
                                                 "Returns the value of set_progress_hiding_time."),
    Function<&Controller::SetProgressHidingTime>("set_progress_hiding_time",
                                                 "set_progress_hiding_time(milliseconds)\n"
                                                 "Stores the value, and has no other effect."),
    Function<SetReplacements>(
        "set_invalid_resource_replacement",
        "set_invalid_resource_replacement(model_path, sfx_path) -> True\n"
        "Sets the model and the effect that appear instead of files that cannot be loaded. At first the engine shows "
        "placeholders of its own. An empty string leaves the current one."),
    Function<Set<&Settings::explodeLowerLimit>, Unreadable>("set_scene_explode_lower_limit",
                                                            "set_scene_explode_lower_limit(impulse)\n"
                                                            "Sets how strong an impulse must be to break models loose "
                                                            "that have the flag ENABLE_PHYSICS. At first it is 1000."),
    Function<OutputDebugStatus>("output_debug_status",
                                "output_debug_status(flags = 1) -> str\n"
                                "Returns the state of the world as XML, for example the files in use."),

    Function<[] { return g_worldCounters.totalParticles; }>("get_total_particle_num",
                                                            "get_total_particle_num() -> int\n"
                                                            "Returns the number of particles in this frame."),
    Function<EnableGpuParticles>("enable_gpu_particle", "enable_gpu_particle(enable)\n"
                                                        "Sets whether the graphics card makes the quads of particles, "
                                                        "for effects that are created from now on. It does at first."),
    Function<EnableGpuPolyTubes>("enable_gpu_polytube", "enable_gpu_polytube(enable)\n"
                                                        "Stores the value, and has no other effect."),
    Function<&Controller::IsSfxMergeRender>("get_is_sfx_merge_render",
                                            "get_is_sfx_merge_render() -> bool\n"
                                            "Returns whether equal effects are drawn together."),
    Function<&Controller::SetSfxMergeRender>("set_is_sfx_merge_render",
                                             "set_is_sfx_merge_render(enable)\n"
                                             "Sets whether equal effects are drawn together, which is faster."),
    Function<&Controller::GetSpritesPercent>("get_sprites_percent",
                                             "get_sprites_percent() -> float\n"
                                             "Returns the share of particles that effects emit."),
    Function<&Controller::SetSpritesPercent>(
        "set_sprites_percent", "set_sprites_percent(share)\n"
                               "Sets the share of particles that effects emit, from 0 to 1. Lower values are faster."),
    Function<Set<&Settings::spritesUseRealWorldBias>>(
        "set_sprites_use_real_world_bias",
        "set_sprites_use_real_world_bias(value)\n"
        "Sets whether effects with the BlendMode 5 are sorted by distance. They are not at first."),
    Function<&Controller::GetShakeRecvPos>("get_sfx_shake_recv_pos",
                                           "get_sfx_shake_recv_pos() -> vector\n"
                                           "Returns the point that set_sfx_shake_recv_pos has set."),
    Function<&Controller::SetShakeRecvPos>("set_sfx_shake_recv_pos",
                                           "set_sfx_shake_recv_pos(pos)\n"
                                           "Sets the point where camera shakes are felt, usually the position of the "
                                           "player's character. Shakes further away are weaker."),
    Function<SetShakeWorkDist>(
        "set_sfx_shake_work_dist",
        "set_sfx_shake_work_dist(distance)\n"
        "Sets how far away a camera shake is still felt. Raises ValueError for a negative distance."),
    Function<[](float base) { CameraShakeSet::s_attenuationBase = base; }>(
        "set_sfx_shake_atte_base", "set_sfx_shake_atte_base(base)\n"
                                   "Sets how several shakes of one camera add up: shake i counts base ** -i. With a "
                                   "negative base, only the strongest one counts."),
    Function<&Controller::GetSfxLevel>("get_sfx_level", "get_sfx_level() -> int\n"
                                                        "Returns the quality of effects."),
    Function<SetSfxLevel>(
        "set_sfx_level",
        "set_sfx_level(level, immediate = True)\n"
        "Sets the quality of the effects that are created from now on, from 0 (SFX_LEVEL_LOW) to 4 (SFX_LEVEL_HIGH)."),
    Function<[](Flag enable) { g_sfxPathRecord.Enable(enable); }>(
        "record_sfx_path", "record_sfx_path(enable)\n"
                           "Starts or stops a list of the effects that play. get_sfx_path_played returns it."),
    Function<TakePlayedPaths>("get_sfx_path_played",
                              "get_sfx_path_played() -> tuple\n"
                              "Returns the paths of the effects that have played since the last call, up to 100 "
                              "different ones, and clears the list. Call record_sfx_path(True) first."),
    Function<SetSfxCache>("set_sfx_cache",
                          "set_sfx_cache(capacity)\n"
                          "Sets how many effects and models that animations have started are kept for the next time."),
    Function<ClearCache>("clear_cache", "clear_cache()\n"
                                        "Destroys the effects and models that are kept for the next time."),

    Function<Set<&Settings::autoAnim>, Flag>("enable_auto_anim",
                                             "enable_auto_anim(enable)\n"
                                             "Sets whether models that enter a scene play the start animation that "
                                             "their .ags file names. They do at first."),
    Function<Set<&Settings::inheritSpeedRate>>(
        "enable_inherit_speed_rate",
        "enable_inherit_speed_rate(value)\n"
        "Sets whether the speed of a model's animation also applies to what the model carries."),
    Function<SetSkeletonDistances>(
        "set_skeleton_distances",
        "set_skeleton_distances(near, far = 2 * near)\n"
        "Stores the values, and has no other effect. Raises ValueError if far is below near."),
    Function<Set<&Settings::asyncAnimationLoading>, Opt<bool, true>>(
        "enable_async_animation_loading", "enable_async_animation_loading(enable = True)\n"
                                          "Sets whether animations are loaded beside the game. They are at first."),
    Function<Set<&Settings::asyncSocketLoading>, Opt<bool, true>>(
        "enable_async_socket_loading", "enable_async_socket_loading(enable = True)\n"
                                       "Sets whether the effects and models that animations start are loaded beside "
                                       "the game. What is not ready in time does not appear."),
    Function<SetHighPriorityNames>(
        "set_high_priority_anim_names",
        "set_high_priority_anim_names(names)\n"
        "Loads the animations whose names begin with one of these texts first, and never unloads them. Takes a tuple."),
    Function<GetHighPriorityNames>("get_high_priority_anim_names",
                                   "get_high_priority_anim_names() -> tuple\n"
                                   "Returns the texts that set_high_priority_anim_names has set."),
};

} // namespace

// Only adds functions; the SORT_ and SFX_LEVEL_ constants that their documentation mentions are
// not registered by this call. The result is false if the functions cannot be added.
bool AddSettingsFunctions(PyObject *module) { return AddFunctions(module, kFunctions); }

} // namespace kivo::world
