/*
 * Creates the terrain and the navigation that a scene file asks for. Both functions are reached
 * through g_sceneSections, and log an error and return false if the module they need is missing.
 */
#include "engine/world/scenefile/SceneSections.h"

#include "engine/terrain/ITerrain.h"
#include "engine/terrain/ITerrainSystem.h"
#include "engine/world/GroundModules.h"
#include "engine/world/scene/Scene.h"

namespace kivo::world {

namespace {

// A terrain whose file is refused is an empty one, and fails nothing.
bool MakeTerrain(Scene &scene, const TerrainRecord &record) {
    if (!g_groundModules.terrain)
        return common::LogError("No terrain module was loaded, unable to load terrain!"), false;
    // A terrain that the scene already has is kept, and takes over just the colour and the
    // distances of the record.
    if (!scene.GetTerrain()) g_groundModules.terrain->CreateTerrain(record.file.c_str(), &scene);
    terrain::ITerrain *terrain = scene.GetTerrain();
    if (!terrain) return common::LogError("Failed to load terrain file %s!", record.file.c_str()), false;
    scene.SetDetourColor(record.detourColor);
    // The position in the list is the level: distances of 200 and 600 go to levels 0 and 1.
    for (uint32_t level = 0; const float distance : record.lodDistances) terrain->SetLodDistance(level++, distance);
    return true;
}

// "TerrainDetour" alone asks for nothing.
bool MakeNavigation(Scene &scene, const SceneSettings &settings) {
    if (!settings.hasDetour) return true;
    if (!common::g_interfaces.detour) return common::LogError("Detour module is required!"), false;
    return scene.GetDetourScene(true);
}

} // namespace

// Initialised as a constant, so the functions are in place before any dynamic initialiser runs.
constinit SceneSections g_sceneSections = [] {
    SceneSections sections;
    sections.terrain.make = MakeTerrain;
    sections.navigation.make = MakeNavigation;
    return sections;
}();

} // namespace kivo::world
