// The methods of world.model for how it is drawn: its light, its extended techniques and its debug shapes.

#include "engine/render/IRenderer.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/script/Extend.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/world/model/Model.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneFactory.h"
#include "engine/world/script/PyModel.h"

namespace kivo::world {

using namespace python;

namespace {

Long GetLightChannel(const IModel &self) { return {uint32_t(self.GetLightChannel())}; }
void SetLightChannel(IModel &self, uint32_t channels) { self.SetLightChannel(int32_t(channels)); }

void EnablePostProcess(IModel &self, bool enable, Opt<bool> inherit) {
    Model::Of(&self)->EnablePostProcess(enable, inherit);
}

void Render(IModel &self, Opt<bool> alphaBlend) {
    const Scene *scene = SceneFactory::Instance().GetActiveScene();
    render::ISceneContext *context = scene ? scene->GetSceneContext() : nullptr;
    if (!context) return;
    if (!Model::Of(&self)->GetScene()) self.UpdateLights(&context->GetLightUsage());
    self.Render(*context, alphaBlend ? RenderPass::Transparent : RenderPass::Opaque);
}

// --- Outlines, glow and the other extended techniques

// Used by older games. Has no effect until a renderer has this technique.
constexpr uint32_t kCpuGlow = 6;

void ShowTechnique(IModel &self, uint32_t kind, bool show) {
    if (kind != kCpuGlow && !common::g_interfaces.renderer->GetExtTechnique(int32_t(kind), render::CapsCheck::Allow))
        WarnAuthor("unknown technique %u: use a render.EXT_TECH_... constant", kind);
    self.ShowExtTechnique(int32_t(kind), show);
}

void SetTechniqueVar(PyModel &self, uint32_t kind, const char *name, PyObject *value) {
    if (!NativeOf(self, Use::Method).SetExtTechniqueVar(int32_t(kind))) {
        if (kind != kCpuGlow)
            WarnAuthor("cannot set %s: technique %u is not shown yet, or has no variables", name, kind);
        return;
    }
    if (Instance<Texture>::Check(value)) Raise(PyExc_TypeError, "Materail var type unsupported!");
    // Reading the value may destroy the model.
    SetTableParam([&] { return self.Get() ? self.Get()->SetExtTechniqueVar(int32_t(kind)) : nullptr; }, name, value);
}

void SetSubmeshGlowIndex(IModel &self, PyObject *submesh, uint8_t) {
    ResolveSubmeshArg(self, submesh);
    self.ShowExtTechnique(kCpuGlow, true);
}

constexpr Methods<PyModel> kMethods = {
    Method<EnablePostProcess>(
        "enable_post_process",
        "enable_post_process(enable, inherit = False)\n"
        "Sets whether the post-processing changes the model. If inherit is True, this also applies to its children."),
    Method<Render>(
        "render",
        "render(alpha_blend = False)\n"
        "Draws the model once more, into the picture of the active scene. Call it from render.post_world_render."),
    Method<&IModel::UseNearestLight>("use_nearest_light",
                                     "use_nearest_light(on)\n"
                                     "Lets the model take the lights that are nearest to itself, not to the camera."),
    Method<&IModel::IsUseNearestLight>("is_use_nearest_light",
                                       "is_use_nearest_light() -> bool\n"
                                       "Returns whether the model takes the lights that are nearest to itself."),
    Method<SetLightChannel>("set_light_channel",
                            "set_light_channel(mask)\n"
                            "Lets only lights reach the model whose light_channel shares a bit with the mask."),
    Method<GetLightChannel>("get_light_channel", "get_light_channel() -> mask\n"
                                                 "Returns the mask of set_light_channel."),
    Method<ShowTechnique>(
        "show_ext_technique",
        "show_ext_technique(tech_type, show)\n"
        "Shows or hides an outline, a glow, or another extra technique. The type is a render.EXT_TECH_ constant."),
    Method<SetTechniqueVar>("set_ext_technique_var",
                            "set_ext_technique_var(tech_type, var_name, var_value)\n"
                            "Sets a variable of a technique, for example its color. Call show_ext_technique first."),
    Method<SetSubmeshGlowIndex>("set_submesh_glow_index", "set_submesh_glow_index(submesh, index)\n"
                                                          "For older games. Shows nothing in this renderer."),
    Method<&IModel::EnableDebugDraw, bool, int32_t>(
        "enable_debugdraw",
        "enable_debugdraw(enable, type)\n"
        "Shows shapes of the model: 1 for picking, 2 its box, 4 for collisions. Add the numbers to show several."),
};

} // namespace

bool AddModelLookMethods(PyObject *) { return AddMethods<PyModel>(kMethods); }

} // namespace kivo::world
