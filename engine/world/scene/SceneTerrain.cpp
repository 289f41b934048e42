// A scene's terrain.

#include "engine/common/log/LogPrint.h"
#include "engine/terrain/ITerrain.h"
#include "engine/world/scene/Scene.h"

namespace kivo::world {

void Scene::SetTerrain(terrain::ITerrain *terrain) {
    if (terrain && terrain_ && terrain != terrain_) return common::LogError("Scene already has terrain in it!");
    terrain_ = terrain;
    if (terrain_) terrain_->SetMacros(macros_);
}

void Scene::SetTerrainVisible(bool visible) {
    if (terrain_) terrain_->SetVisible(visible);
}

} // namespace kivo::world
