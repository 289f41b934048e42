// render.technique.
#include "engine/scriptmodules/render/Shared.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::python::render_module {

namespace {

using Technique = Counted<ITechnique>;

// Both the default of the constructor's first argument and the value of TECH_TYPE_SIMPLE. As a
// result, technique() without arguments asks for the simple kind, and raises.
constexpr int kSimpleKind = 0;

// Runs when a script calls technique(...). It fills `self` only at the very end, so after an error
// the object does not hold a half-made technique.
void Create(Technique &self, Opt<int, kSimpleKind> kind, Opt<const char *> file, Opt<const char *> name) {
    utils::ScopedMemMonitor monitor("Create technique");
    if (kind == kSimpleKind) Raise(PyExc_ValueError, "SimpleTechnique is deprecated!");
    // Another unknown kind is not an error. The object is created, but holds no technique.
    if (kind != ITechnique::kEffectKind) return;
    // Arguments that are left out arrive as null pointers. Both names are needed from here on, so
    // they are checked before the renderer sees them.
    if (!file.value || !name.value) Raise(PyExc_ValueError, "Effect Technique arguments error!");
    TechniquePtr technique = Renderer().CreateTechniqueByFile(file.value, name.value);
    // Arguments of the wrong form raise ValueError above. A file or a name with which the renderer
    // cannot make a technique raises RuntimeError, so scripts can tell the two cases apart.
    if (!technique) Raise(PyExc_RuntimeError, "Effect Technique create error!");
    // release() empties `technique`, so its destructor does not give up the reference that `self`
    // takes over here.
    self = Technique::Take(technique.release());
}

// States belong to effects and materials. Old scripts still set them here.
template <class... Ignored>
void Ignore(PyObject *, Ignored...) {}

// All entries share the empty body of Ignore. Its types only state which arguments each method
// accepts, so that old calls still match: set_sampler_filter takes two numbers, set_z_enable a
// bool, and commit nothing. The methods do not touch the technique, so they also work on an object
// that holds none.
constexpr Methods<Technique> kMethods = {
    Method<Ignore<int>>("set_z_buffer_mode", "set_z_buffer_mode(mode)\n"
                                             "Has no effect."),
    Method<Ignore<bool>>("set_z_enable", "set_z_enable(enable)\n"
                                         "Has no effect."),
    Method<Ignore<bool>>("set_z_write_enable", "set_z_write_enable(enable)\n"
                                               "Has no effect."),
    Method<Ignore<int>>("set_alpha_test_mode", "set_alpha_test_mode(mode)\n"
                                               "Has no effect."),
    Method<Ignore<int>>("set_alpha_ref", "set_alpha_ref(reference)\n"
                                         "Has no effect."),
    Method<Ignore<int>>("set_fill_mode", "set_fill_mode(mode)\n"
                                         "Has no effect."),
    Method<Ignore<int>>("set_cull_mode", "set_cull_mode(mode)\n"
                                         "Has no effect."),
    Method<Ignore<int>>("set_filter_mode", "set_filter_mode(mode)\n"
                                           "Has no effect."),
    Method<Ignore<bool>>("enable_alpha_blend", "enable_alpha_blend(enable)\n"
                                               "Has no effect."),
    Method<Ignore<int>>("set_src_blend", "set_src_blend(factor)\n"
                                         "Has no effect."),
    Method<Ignore<int>>("set_dest_blend", "set_dest_blend(factor)\n"
                                          "Has no effect."),
    Method<Ignore<bool>>("enable_separate_alpha_blend", "enable_separate_alpha_blend(enable)\n"
                                                        "Has no effect."),
    Method<Ignore<int>>("set_src_blend_alpha", "set_src_blend_alpha(factor)\n"
                                               "Has no effect."),
    Method<Ignore<int>>("set_dest_blend_alpha", "set_dest_blend_alpha(factor)\n"
                                                "Has no effect."),
    Method<Ignore<uint32_t, uint32_t>>("set_sampler_filter", "set_sampler_filter(stage, filter)\n"
                                                             "Has no effect."),
    Method<Ignore<>>("commit", "commit()\n"
                               "Has no effect."),
};

// The numbers are unique only within a group: RS_BLEND_ZERO, RS_NO_Z and RS_FILL_WIREFRAME are all
// 1. Some names in a group mean the same, such as RS_CULL_CW and RS_CULL_FRONT, which are both 1.
// The methods above ignore the RS_ values, but scripts still read the names, and a missing one
// would raise an AttributeError.
constexpr Constant kConstants[] = {
    {"TECH_TYPE_SIMPLE", kSimpleKind},
    {"TECH_TYPE_EFFECT", ITechnique::kEffectKind},

    {"RS_BLEND_ZERO", 1},
    {"RS_BLEND_ONE", 2},
    {"RS_BLEND_SRCCOLOR", 3},
    {"RS_BLEND_INVSRCCOLOR", 4},
    {"RS_BLEND_SRCALPHA", 5},
    {"RS_BLEND_INVSRCALPHA", 6},
    {"RS_BLEND_DESTALPHA", 7},
    {"RS_BLEND_INVDESTALPHA", 8},
    {"RS_BLEND_DESTCOLOR", 9},
    {"RS_BLEND_INVDESTCOLOR", 10},

    {"RS_NO_Z", 1},
    {"RS_Z_READWRITE", 2},
    {"RS_Z_READONLY", 3},

    {"RS_CMP_NEVER", 0},
    {"RS_CMP_LESS", 1},
    {"RS_CMP_EQUAL", 2},
    {"RS_CMP_LESSEQUAL", 3},
    {"RS_CMP_GREATER", 4},
    {"RS_CMP_NOTEQUAL", 5},
    {"RS_CMP_GREATEREQUAL", 6},
    {"RS_CMP_ALWAYS", 7},

    {"RS_FILL_WIREFRAME", 1},
    {"RS_FILL_SOLID", 2},
    {"RS_NO_CULL", 0},
    {"RS_CULL_NONE", 0},
    {"RS_CULL_CW", 1},
    {"RS_CULL_FRONT", 1},
    {"RS_CULL_CCW", 2},
    {"RS_CULL_BACK", 2},

    {"RS_FOG_NONE", 1},
    {"RS_FOG_EXP", 2},
    {"RS_FOG_EXP2", 3},
    {"RS_FOG_LINEAR", 4},
    {"RS_NO_FOG", 1},
    {"RS_FOG_PIXEL", 2},
    {"RS_FOG_VERTEX", 3},
};

} // namespace

// Makes the type and its constants known to scripts. Init<Create> connects the constructor of the
// script type with Create, and kMethods supplies the methods.
void AddTechniqueType(PyObject *module) {
    AddType<Technique>(module,
                       {.name = "render.technique",
                        .doc = "technique(TECH_TYPE_EFFECT, file_name, tech_name)\n"
                               "A way to draw: a technique of a shader effect file. Its states are set in that file.",
                        .methods = kMethods,
                        .init = Init<Create>,
                        .text = "technique"});
    // The constants are added to the module and not to the type, so scripts write
    // render.TECH_TYPE_EFFECT and not render.technique.TECH_TYPE_EFFECT. They share the module
    // with all its other names, so a new constant needs a name that is not taken there.
    AddConstants(module, kConstants);
}

} // namespace kivo::python::render_module
