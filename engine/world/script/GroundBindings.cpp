// Terrain and navigation: the functions of the module, and the members of world.scene and world.model.

#include "engine/detour/IDetourSystem.h"
#include "engine/script/Extend.h"
#include "engine/script/Module.h"
#include "engine/terrain/ITerrainSystem.h"
#include "engine/world/GroundModules.h"
#include "engine/world/WorldController.h"
#include "engine/world/script/PyModel.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using namespace python;

namespace {

// --- Scenes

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

// --- Models

constexpr int kNoDetour = 2; // other values: 0 for geometry, 1 for an area

ISpaceNode &RequireNode(const IModel &self) {
    if (!self.GetSpaceNode()) Raise(PyExc_RuntimeError, "model is not in scene!");
    return *self.GetSpaceNode();
}

std::pair<Long, Long> GetDetourAttr(const IModel &self) {
    if (!(RequireNode(self).GetFlag() & NodeFlag::kDetour)) return {{kNoDetour}, {0}};
    return {{uint32_t(self.GetDetourAttr())}, {uint32_t(self.GetDetourFlag())}};
}

bool SetDetourAttr(Self<PyModel> self, Arguments arguments) {
    RequireNode(*self);
    int type, area;
    arguments.Parse("ii", &type, &area);
    ISpaceNode &node = RequireNode(*self);
    if (type < 0 || type > kNoDetour)
        Raise(PyExc_TypeError, "invalid detour type, use world.DETOUR_MODEL_GEOM / world.DETOUR_MODEL_AREA / "
                               "world.DETOUR_MODEL_NONE please!");
    node.SetFlag((node.GetFlag() & ~NodeFlag::kDetour) | (type == kNoDetour ? 0 : NodeFlag::kDetour));
    if (type == kNoDetour) return true;
    self->SetDetourAttr(type);
    self->SetDetourFlag(area);
    return true;
}

constexpr PyMethodDef kFunctions[] = {
    Function<[](uint32_t kind) { WorldController::Instance().SetWaterTechnique(kind); }>(
        "set_water_technique", "set_water_technique(tech_type)\n"
                               "Sets how the water of terrains looks: 14 is plain water, 15 reflects."),
};
constexpr Methods<PyScene> kSceneMethods = {
    Method<&IScene::SetTerrainVisible>("set_terrain_visible", "set_terrain_visible(visible)\n"
                                                              "Shows or hides the terrain."),
};
constexpr Attributes<PyScene> kSceneAttributes = {
    ReadOnly<GetTerrain>("terrain", "terrain.land, read-only: The terrain of the scene, or None."),
    ReadOnly<GetSceneDetour>("scene_detour", "detour.scene_detour, read-only: The navigation meshes of the scene."),
};
constexpr Methods<PyModel> kModelMethods = {
    Method<GetDetourAttr>("get_detour_attr", "get_detour_attr() -> (type, area)\n"
                                             "Returns what set_detour_attr has set."),
    Method<SetDetourAttr>("set_detour_attr",
                          "set_detour_attr(type, area) -> True\n"
                          "Sets what the model is for the navigation: DETOUR_MODEL_GEOM for ground and obstacles, "
                          "DETOUR_MODEL_AREA for an area with this number, or DETOUR_MODEL_NONE."),
};

} // namespace

bool AddGroundBindings(PyObject *module) {
    return AddFunctions(module, kFunctions) && AddMethods<PyScene>(kSceneMethods) &&
           AddAttributes<PyScene>(kSceneAttributes) && AddMethods<PyModel>(kModelMethods);
}

} // namespace kivo::world
