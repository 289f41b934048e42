#include "engine/scriptmodules/RenderModule.h"

#include "engine/script/Module.h"
#include "engine/scriptmodules/render/Contents.h"

namespace kivo::python {

namespace {

using namespace render_module;

constexpr void (*kTypes[])(PyObject *module) = {
    AddTextureType, AddMaterialTypes, AddTextureShaderType, AddTextureGroupType, AddTechniqueType, AddTextTypes,
};

constexpr FunctionTable (*kTables[])() = {
    ShadingFunctions,  TargetFunctions, CaptureFunctions,    PostProcessFunctions,
    ResourceFunctions, FontFunctions,   DiagnosticFunctions,
};

constexpr Constant kConstants[] = {
    {"CLEAR_TARGET", 1},
    {"CLEAR_ZBUFFER", 2},
    {"CLEAR_STENCIL", 4},
    {"CLEAR_ALL", 7},

    {"IFF_BMP", 1},
    {"IFF_JPG", 2},
    {"IFF_TGA", 4},
    {"IFF_PNG", 3},
    {"IFF_DDS", 7},

    {"TRANSPARENT_MODE_UNSET", 0},
    {"TRANSPARENT_MODE_OPAQUE", 1},
    {"TRANSPARENT_MODE_ALPHA_R_Z", 2},
    {"TRANSPARENT_MODE_ALPHA_RW_Z", 4},
    {"TRANSPARENT_MODE_ALPHA_TEST", 3},
    {"TRANSPARENT_MODE_BLEND_ADD", 5},
    {"TRANSPARENT_MODE_ALPHA_RW_Z_TEST", 6},

    {"PGC_ENGINE_DISPLAY", 0}, // curves of the performance graph
    {"PGC_SCRIPT_DISPLAY", 1},
    {"PGC_ENGINE_LOGIC", 9},
    {"PGC_SCRIPT_LOGIC", 10},
    {"PGC_HARDWARE_RENDER", 2},
    {"PGC_VERTEX_COMMIT", 4},
    {"PGC_SKIN_UPDATE", 3},
    {"PGC_SKELETAL_LOGIC", 11},
    {"PGC_FX_COMMIT", 5},
    {"PGC_CEGUI", 6},
    {"PGC_SCRIPT_PLUGIN", 12},
    {"PGC_TRISORT", 7},
    {"PGC_SHADOWMAP", 8},

    {"CT_FPS", 0}, // charts
    {"CT_TRIANGLE", 1},
    {"CT_DP", 2},
    {"CT_SPRITE", 3},
    {"CT_VRAM", 4},
    {"CT_ASYNC_TASK", 5},

    {"SI_FPS_RENDER", 0}, // series of the charts
    {"SI_FPS_LOGIC", 1},
    {"SI_TRIANGLE_COUNT", 2},
    {"SI_DP_COUNT", 3},
    {"SI_SPRITE_UPDATE", 4},
    {"SI_SPRITE_RENDER", 5},
    {"SI_POLYTUBE_RENDER", 6},
    {"SI_TEXTURE_SIZE", 7},
    {"SI_RENDER_TARGET_SIZE", 8},
    {"SI_DEPTH_BUFFER_SIZE", 9},
    {"SI_VERTEX_BUFFER_SIZE", 10},
    {"SI_INDEX_BUFFER_SIZE", 11},
    {"SI_TOTAL_VERTEX_BUFFER_SIZE", 12},

    {"EXT_TECH_GLOW", 1},
    {"EXT_TECH_HALO", 2},
    {"EXT_TECH_OUTLINE", 3},
    {"EXT_TECH_EMPHASIZE", 4},
    {"EXT_TECH_XRAY", 5},
    {"EXT_TECH_PLANE_SHADOW_SHADER", 8},
    {"EXT_TECH_REFLECT", 13},
    {"EXT_TECH_CPU_GLOW", 6},
    {"EXT_TECH_PLANE_SHADOW", 7},
    {"EXT_TECH_SIMPLE_WATER", 14},
    {"EXT_TECH_ADVANCED_WATER", 15},
    {"EXT_TECH_SMOOTH_OUTLINE", 19},

    {"STAR_TYPE", 0}, // layers of the weather
    {"HIGH_CLOUD_TYPE", 1},
    {"LOW_CLOUD_TYPE", 3},
    {"BLACK_CLOUD_TYPE", 4},
    {"SUN_TYPE", 5},
    {"MOON_TYPE", 6},
    {"SUN_SHAFT_TYPE", 7},

    {"CURRENT_RT_ID", 0},
    {"BACKBUFFER_ID", 255},

    {"GeometrySource_UNDEFINED", 0},
    {"GeometrySource_MODEL", 1},
    {"GeometrySource_SFX", 2},
    {"GeometrySource_UI", 3},
};

} // namespace

void CreateRenderModule() {
    PyObject *module = CreateModule({.name = "render", .doc = "Module render.", .constants = kConstants});
    if (!module) return;
    for (auto addTypes : kTypes) addTypes(module);
    for (auto table : kTables) AddFunctions(module, table());
}

} // namespace kivo::python
