// What the module world has for the ground of scenes.

#include "engine/detour/IDetourSystem.h"
#include "engine/script/Extend.h"
#include "engine/script/Module.h"
#include "engine/terrain/ITerrainSystem.h"
#include "engine/world/GroundModules.h"
#include "engine/world/WorldController.h"
#include "engine/world/script/PyScene.h"

namespace kivo::world {

using namespace python;

namespace {

Ref GetTerrain(IScene &self) {
    terrain::IPyTerrainSys *wrapping = g_groundModules.pyTerrain;
    return wrapping && self.GetTerrain() ? Checked(wrapping->WrapTerrain(self.GetTerrain())) : Ref();
}

Ref GetSceneDetour(IScene &self) {
    detour::ISceneDetour *navigation = self.GetDetourScene(true);
    if (!navigation) return {};
    PyObject *wrapper = g_groundModules.pyDetour ? g_groundModules.pyDetour->CreateScriptObject(*navigation) : nullptr;
    if (!wrapper) Raise(PyExc_RuntimeError, "call game3d.load_plugin(detour.dll) first!");
    return Checked(wrapper);
}

constexpr PyMethodDef kFunctions[] = {
    Function<[](uint32_t kind) { WorldController::Instance().SetWaterTechnique(kind); }>(
        "set_water_technique", "set_water_technique(tech_type); 14 is plain water, 15 mirrors"),
};
constexpr Methods<PyScene> kMethods = {
    Method<&IScene::SetTerrainVisible>("set_terrain_visible", "set_terrain_visible(visible)"),
};
constexpr Attributes<PyScene> kAttributes = {
    ReadOnly<GetTerrain>("terrain", "its terrain.land, or None"),
    ReadOnly<GetSceneDetour>("scene_detour", "its detour.scene_detour, made on first use"),
};

} // namespace

bool AddGroundBindings(PyObject *module) {
    return AddFunctions(module, kFunctions) && AddMethods<PyScene>(kMethods) && AddAttributes<PyScene>(kAttributes);
}

} // namespace kivo::world
