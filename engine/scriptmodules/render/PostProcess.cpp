// Post-processing, the resolution that scenes are drawn at, and the extended techniques.
#include "engine/render/extended/IExtTechnique.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/world/IWorld.h"
#include "engine/world/scene/IScene.h"

namespace kivo::python::render_module {

namespace {

// A stage counts as known when it has at least one material. For an unknown name this only warns
// and returns, so SetActive and GetMaterial still pass the name on to the renderer.
void ExpectStage(const char *stage) {
    if (!Renderer().GetPostProcessMaterialCount(stage)) WarnAuthor("post-process stage %s not found", stage);
}

// Checks the name only when a stage is switched on, so scripts can switch off a stage that does
// not exist without a warning. Without a flag, the call changes switch 1, the one for the scene,
// and leaves switch 0 as it is.
void SetActive(const char *stage, bool on, Opt<int, 1> flag) {
    if (on) ExpectStage(stage);
    Renderer().SetPostProcessActive(stage, on, flag);
}

// The warning does not end the call: the renderer is asked for the material even if the stage is
// unknown. The result can be null, which scripts get as None, so they must test it before they set
// variables.
IMaterial *GetMaterial(const char *stage, int command) {
    ExpectStage(stage);
    return Renderer().GetPostProcessMaterial(stage, command);
}

// Asks the renderer directly and not through ExpectStage, so a script can probe for a stage
// without causing a warning. The result is an int because scripts are promised 1 or 0.
int IsSupported(const char *stage) { return Renderer().IsSupportPostProcess(stage); }

bool InsertTarget(const char *name, int id) {
    // ToTargetId turns an id below 0 or above kBackBuffer into kNoTarget. An id that is changed by
    // this is refused here, and the renderer is not called. Without the comparison, a wrong id
    // would reach the renderer as kNoTarget.
    return ToTargetId(id) == id && Renderer().InsertPostProcessTarget(name, ToTargetId(id));
}

// The renderer reloads first, so that the scene refreshes itself with the new stages and not with
// the old ones.
void Reload() {
    Renderer().ReloadPostProcess();
    // Both the world and its active scene can be null. Then reloading the renderer is all that
    // happens, and the script gets no error.
    const world::IWorld *world = common::g_interfaces.world;
    if (world::IScene *scene = world ? world->GetActiveScene() : nullptr) scene->RefreshPostProcess();
}
void Enable(bool on) { Renderer().EnablePostProcess(on); }
void SetRenderRate(float rate) { Renderer().SetRenderRate(rate); }

void SetDynamicResolution(float scale) {
    // A scale outside the range is dropped without an error, and the previous scale stays in use:
    // 0.5 and 1 are passed on, while 0, -1 and 1.5 are not. NaN is dropped too, because each
    // comparison with it is false.
    if (scale > 0 && scale <= 1) Renderer().SetResolutionScale(scale);
}

// Finds the technique by its number and sets one variable in its table of parameters. An unknown
// technique is an error for the script, but a technique without a table is not.
void SetExtTechniqueParam(uint32_t kind, const char *name, PyObject *value) {
    const IExtTechnique *technique = Renderer().GetExtTechnique(int32_t(kind), CapsCheck::Refuse);
    // This must leave the function, because the next line uses the pointer. The number is printed
    // as a signed int, so 0xFFFFFFFF appears as -1.
    if (!technique) Raise(PyExc_TypeError, "ExtTechnique [%d] not exist!", int(kind));
    // Without a table, the call ends here and changes nothing. SetTableParam receives a function
    // that returns the table, not the pointer itself, so the table is looked up at the moment when
    // it is asked for.
    if (technique->GetParamTable()) SetTableParam([&] { return technique->GetParamTable(); }, name, value);
}

// The names and the order of the parameters are what scripts depend on, so a change here breaks
// their calls. Members of IRenderer are bound directly where the arguments need no checks, and the
// functions above are for the other cases. Unlike a plain PyMethodDef table, this one has no null
// entry at its end, so code that walks it needs its size.
constexpr PyMethodDef kFunctions[] = {
    Function<SetActive>(
        "set_post_process_active",
        "set_post_process_active(name, active, flag = 1)\n"
        "Switches a stage of the post-processing on or off, for example \"bloom\". Each stage has two switches, and "
        "runs while both are on: flag 0 is for the player's setting, and 1 for the scene."),
    Function<IsSupported>("is_support_post_process", "is_support_post_process(name) -> 1 or 0\n"
                                                     "Returns whether there is a stage with this name."),
    Function<GetMaterial>("get_post_process_material",
                          "get_post_process_material(name, cmd_idx) -> material or None\n"
                          "Returns the material of a step of a stage, to set its variables."),
    Function<InsertTarget>("insert_postprocess_target", "insert_postprocess_target(name, id) -> bool\n"
                                                        "Gives a render target a name in the post-processing."),
    Function<&IRenderer::RemovePostProcessTarget, const char *>("remove_postprocess_target",
                                                                "remove_postprocess_target(name) -> bool\n"
                                                                "Removes a name of insert_postprocess_target."),
    Function<&IRenderer::SetDrawPostPPStageWithSceneDepth>(
        "set_draw_post_pp_stage_with_scene_depth",
        "set_draw_post_pp_stage_with_scene_depth(useSceneDepth)\n"
        "Sets whether the scene hides what is drawn after the post-processing."),
    Function<&IRenderer::AddBlurArea>(
        "add_blur_area", "add_blur_area(left, right, top, bottom)\n"
                         "Adds a part of the window, in pixels, that the stage \"area_blur\" blurs. There can be 50."),
    Function<&IRenderer::ClearBlurArea>("clear_blur_area", "clear_blur_area()\n"
                                                           "Removes the parts of add_blur_area."),
    Function<Reload>("reload_post_process", "reload_post_process()\n"
                                            "Reads the post-processing again, after you have edited its files."),
    Function<Enable>("enable_postprocess", "enable_postprocess(enable)\n"
                                           "Switches all post-processing on or off."),
    Function<SetDynamicResolution>("set_dynamic_resolution_rendering",
                                   "set_dynamic_resolution_rendering(scale)\n"
                                   "Draws the world at a part of the resolution, above 0 and up to 1. You can change "
                                   "it in every frame. Call enable_dynamic_resolution_rendering first."),
    Function<&IRenderer::EnableDynamicResolution>("enable_dynamic_resolution_rendering",
                                                  "enable_dynamic_resolution_rendering(enable)\n"
                                                  "Allows set_dynamic_resolution_rendering to change the resolution."),
    Function<SetRenderRate>("set_render_rate", "set_render_rate(rate)\n"
                                               "Draws the world at a part of the resolution, for example 0.5. The UI "
                                               "stays sharp. Any value but 1 ends the dynamic resolution."),
    Function<&IRenderer::SetCaptureScreenOpaqueMap>("set_capture_screen_opaque_map",
                                                    "set_capture_screen_opaque_map(enable)\n"
                                                    "Copies the picture in each frame before transparent objects are "
                                                    "drawn. set_active_screen_opaque_map gives the copy to shaders."),
    Function<&IRenderer::SetActiveScreenOpaqueMap>(
        "set_active_screen_opaque_map", "set_active_screen_opaque_map(enable)\n"
                                        "Gives the copy of set_capture_screen_opaque_map to your own shaders."),
    Function<&IRenderer::SetEnableSmoothOutlineDepthTest>(
        "set_enable_smooth_outline_depth_test",
        "set_enable_smooth_outline_depth_test(enable)\n"
        "Sets whether smooth outlines surround only what can be seen of an object. They do at first."),
    Function<SetExtTechniqueParam>("set_ext_technique_param",
                                   "set_ext_technique_param(tech_type, name, value)\n"
                                   "Sets a variable of an extra technique, for all models that show it for the first "
                                   "time from now on. The type is an EXT_TECH_ constant."),
};

} // namespace

// The only name that this file offers to others. The table has static storage, so it stays valid
// for as long as the program runs.
FunctionTable PostProcessFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
