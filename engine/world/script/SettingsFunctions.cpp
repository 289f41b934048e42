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

template <auto setting>
void Set(std::remove_reference_t<decltype(g_worldSettings.*setting)> value) {
    g_worldSettings.*setting = value;
}

// --- Drawing and models

void EnableGpuSkin(Flag enable) { World::Instance().EnableGpuSkin(enable); }

void EnableShadowMap(Flag enable) { World::Instance().EnableShadowMap(enable); }

template <auto setting>
void SetSort(uint32_t way) {
    g_worldSettings.*setting = TransparentSort(way);
}

template <bool show>
void ShowSceneDetail() {
    World::Instance().ShowSceneDetail(show);
}

bool SetReplacements(const char *modelPath, const char *sfxPath) {
    World::Instance().SetResourceReplacement(TypeId::kSfx, sfxPath);
    World::Instance().SetResourceReplacement(TypeId::kModel, modelPath);
    return true;
}

std::string OutputDebugStatus(Opt<uint32_t, 1u> flags) {
    utils::XmlDoc document;
    document.CreateRoot("root");
    Service<IWorld>::Get().OutputDebugStatus(document, int(flags));
    return document->GetXmlText();
}

// --- Effects

void SetShakeWorkDist(double distance) {
    if (distance < 0) Raise(PyExc_ValueError, "Invalid shake work distance");
    WorldController::Instance().SetShakeWorkDist(float(distance));
}

void EnableGpuParticles(Flag enable) { g_worldSettings.gpuParticles = enable; }
void EnableGpuPolyTubes(Flag enable) { g_worldSettings.gpuPolyTubes = enable; }
void SetSfxLevel(int level, Opt<PyObject *>) { WorldController::Instance().SetSfxLevel(level); }

Ref TakePlayedPaths() {
    std::vector<std::string> paths;
    for (SfxPathRecord::Entry &entry : g_sfxPathRecord.Take()) paths.push_back(std::move(entry.path));
    return TupleOf(paths);
}

void SetSfxCache(uint32_t capacity) {
    if (int32_t(capacity) <= 0) return;
    SfxCache::Instance().SetCapacity(capacity);
    ModelCache::Instance().capacity = capacity;
}

void ClearCache() {
    ModelCache::Instance().Clear();
    SfxCache::Instance().Clear();
}

// --- Animations

void SetSkeletonDistances(double nearDistance, Opt<double> farDistance) {
    if (nearDistance < 0 || (farDistance > 0 && farDistance < nearDistance))
        Raise(PyExc_ValueError, "Invalid skeleton distances");
    WorldController::Instance().SetSkeletonDistances(float(nearDistance), float(farDistance));
}

void SetHighPriorityNames(PyObject *tuple) {
    constexpr size_t kLongestName = 31; // of an animation in its file
    constexpr char kError[] = "invalid name tuple";
    if (!PyTuple_Check(tuple)) Raise(PyExc_TypeError, kError);
    std::vector<std::string> names = ReadValue<std::vector<std::string>>(tuple, kError);
    for (std::string &name : names) name.resize(std::min(name.size(), kLongestName));
    g_worldSettings.highPriorityAnimNames = std::move(names);
}
Ref GetHighPriorityNames() { return TupleOf(std::vector(g_worldSettings.highPriorityAnimNames)); }

constexpr PyMethodDef kFunctions[] = {
    Function<EnableGpuSkin>("enable_gpu_skin", "enable_gpu_skin(enable); where the device can"),
    Function<[] { return g_worldSettings.gpuSkin; }>("is_gpu_skin_enable", "is_gpu_skin_enable() -> bool"),
    Function<EnableShadowMap>("enable_shadowmap", "enable_shadowmap(enable)"),
    Function<Set<&Settings::shadowMapShader>, Flag>("enable_shadowmap_shader",
                                                    "enable_shadowmap_shader(enable); for terrain"),
    Function<Set<&Settings::updateNormals>, Unreadable, Opt<bool, true>>("enable_update_normal",
                                                                         "enable_update_normal(flag = True)"),
    Function<SetSort<&Settings::perspectCameraSort>, Unreadable>("set_perspect_camera_sort",
                                                                 "set_perspect_camera_sort(SORT_CAMERA_*)"),
    Function<SetSort<&Settings::orthoCameraSort>, Unreadable>("set_ortho_camera_sort",
                                                              "set_ortho_camera_sort(SORT_CAMERA_*)"),
    Function<Set<&Settings::modelClone>>("enable_model_clone", "enable_model_clone(enable)"),
    Function<ShowSceneDetail<true>>("show_scene_detail", "show_scene_detail()"),
    Function<ShowSceneDetail<false>>("hide_scene_detail", "hide_scene_detail(); for what enters a scene from now on"),
    Function<&Controller::GetProgressHidingTime>("get_progress_hiding_time", "get_progress_hiding_time() -> int"),
    Function<&Controller::SetProgressHidingTime>("set_progress_hiding_time", "set_progress_hiding_time(milliseconds)"),
    Function<SetReplacements>("set_invalid_resource_replacement",
                              "set_invalid_resource_replacement(model_path, sfx_path) -> True; '' changes nothing"),
    Function<Set<&Settings::explodeLowerLimit>, Unreadable>("set_scene_explode_lower_limit",
                                                            "set_scene_explode_lower_limit(impulse)"),
    Function<OutputDebugStatus>("output_debug_status", "output_debug_status(flags = 1) -> XML text"),

    Function<[] { return g_worldCounters.totalParticles; }>("get_total_particle_num",
                                                            "get_total_particle_num() -> int; of this frame"),
    Function<EnableGpuParticles>("enable_gpu_particle",
                                 "enable_gpu_particle(enable); for the effects that are made from now on"),
    Function<EnableGpuPolyTubes>("enable_gpu_polytube", "enable_gpu_polytube(enable); trails are the same either way"),
    Function<&Controller::IsSfxMergeRender>("get_is_sfx_merge_render", "get_is_sfx_merge_render() -> bool"),
    Function<&Controller::SetSfxMergeRender>("set_is_sfx_merge_render", "set_is_sfx_merge_render(enable)"),
    Function<&Controller::GetSpritesPercent>("get_sprites_percent", "get_sprites_percent() -> float"),
    Function<&Controller::SetSpritesPercent>("set_sprites_percent", "set_sprites_percent(share); 0 to 1"),
    Function<Set<&Settings::spritesUseRealWorldBias>>("set_sprites_use_real_world_bias",
                                                      "set_sprites_use_real_world_bias(value)"),
    Function<&Controller::GetShakeRecvPos>("get_sfx_shake_recv_pos", "get_sfx_shake_recv_pos() -> vector"),
    Function<&Controller::SetShakeRecvPos>("set_sfx_shake_recv_pos", "set_sfx_shake_recv_pos(pos)"),
    Function<SetShakeWorkDist>("set_sfx_shake_work_dist", "set_sfx_shake_work_dist(distance)"),
    Function<[](float base) { CameraShakeSet::s_attenuationBase = base; }>(
        "set_sfx_shake_atte_base", "set_sfx_shake_atte_base(base); shake i weighs base ** -i"),
    Function<&Controller::GetSfxLevel>("get_sfx_level", "get_sfx_level() -> int"),
    Function<SetSfxLevel>("set_sfx_level", "set_sfx_level(level, immediate = True); 0 to 4"),
    Function<[](Flag enable) { g_sfxPathRecord.Enable(enable); }>("record_sfx_path", "record_sfx_path(enable)"),
    Function<TakePlayedPaths>("get_sfx_path_played", "get_sfx_path_played() -> tuple; since the last call"),
    Function<SetSfxCache>("set_sfx_cache",
                          "set_sfx_cache(capacity); how many used effects and socket objects are kept"),
    Function<ClearCache>("clear_cache", "clear_cache(); destroys those"),

    Function<Set<&Settings::autoAnim>, Flag>("enable_auto_anim", "enable_auto_anim(enable)"),
    Function<Set<&Settings::inheritSpeedRate>>("enable_inherit_speed_rate", "enable_inherit_speed_rate(value)"),
    Function<SetSkeletonDistances>("set_skeleton_distances", "set_skeleton_distances(near, far = 2 * near)"),
    Function<Set<&Settings::asyncAnimationLoading>, Opt<bool, true>>("enable_async_animation_loading",
                                                                     "enable_async_animation_loading(enable = True)"),
    Function<Set<&Settings::asyncSocketLoading>, Opt<bool, true>>("enable_async_socket_loading",
                                                                  "enable_async_socket_loading(enable = True)"),
    Function<SetHighPriorityNames>("set_high_priority_anim_names",
                                   "set_high_priority_anim_names(tuple); what their names begin with"),
    Function<GetHighPriorityNames>("get_high_priority_anim_names", "get_high_priority_anim_names() -> tuple"),
};

} // namespace

bool AddSettingsFunctions(PyObject *module) { return AddFunctions(module, kFunctions); }

} // namespace kivo::world
