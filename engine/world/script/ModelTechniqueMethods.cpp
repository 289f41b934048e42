// The methods of world.model for outlines, glow and the other extended techniques.

#include "engine/render/IRenderer.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/script/Extend.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/world/script/PyModel.h"

namespace kivo::world {

using namespace python;

namespace {

// Older games ask for it. It shows nothing until a renderer has that technique.
constexpr uint32_t kCpuGlow = 6;

// The renderer lookup serves the warning alone: whatever it finds, the request is still passed to
// the model. Kind 6, kCpuGlow, skips the lookup and so never warns.
void ShowTechnique(IModel &self, uint32_t kind, bool show) {
    if (kind != kCpuGlow && !common::g_interfaces.renderer->GetExtTechnique(int32_t(kind), render::CapsCheck::Allow))
        WarnAuthor("there is no technique %u: see render.EXT_TECH_...", kind);
    self.ShowExtTechnique(int32_t(kind), show);
}

// The variable table is fetched twice. The first fetch only tests that the technique has one; the
// second, inside the lambda, supplies the table that is written to.
void SetTechniqueVar(PyModel &self, uint32_t kind, const char *name, PyObject *value) {
    if (!NativeOf(self, Use::Method).SetExtTechniqueVar(int32_t(kind))) {
        if (kind != kCpuGlow)
            WarnAuthor("technique %u has no variable %s: it is not shown yet, or takes none", kind, name);
        return;
    }
    // This comes after the test for a table, so a texture raises TypeError only when the technique
    // takes variables. For other techniques the call ends above, with a warning at most.
    if (Instance<Texture>::Check(value)) Raise(PyExc_TypeError, "Materail var type unsupported!");
    // Reading the value may destroy the model.
    SetTableParam([&] { return self.Get() ? self.Get()->SetExtTechniqueVar(int32_t(kind)) : nullptr; }, name, value);
}

// Turns the glow on for the model as a whole: the submesh is resolved, but not passed on.
void SetSubmeshGlowIndex(IModel &self, PyObject *submesh, uint8_t) {
    ResolveSubmeshArg(self, submesh);
    self.ShowExtTechnique(kCpuGlow, true);
}

constexpr Methods<PyModel> kMethods = {
    Method<ShowTechnique>("show_ext_technique", "show_ext_technique(tech_type, show); one of render.EXT_TECH_..."),
    Method<SetTechniqueVar>("set_ext_technique_var",
                            "set_ext_technique_var(tech_type, var_name, var_value); once it has been shown"),
    Method<SetSubmeshGlowIndex>("set_submesh_glow_index",
                                "set_submesh_glow_index(submesh, index); shows EXT_TECH_CPU_GLOW, where there is one"),
};

} // namespace

bool AddModelTechniqueMethods(PyObject *) { return AddMethods<PyModel>(kMethods); }

} // namespace kivo::world
