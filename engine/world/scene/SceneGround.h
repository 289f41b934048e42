#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/scene/OpenModels.h"

#include <cstdint>

namespace kivo::collision {
class ISceneCol;
}
namespace kivo::detour {
class ISceneDetour;
}
namespace kivo::python {
class Visitor;
}
namespace kivo::terrain {
class ITerrain;
}

namespace kivo::world {

class Scene;

// Terrain, navigation, and collisions of a scene, each from its own module.
class SceneGround {
public:
    explicit SceneGround(Scene &scene) : scene_(scene) {}

    bool collisionAutoBuild = true;
    bool detourAutoBuild = false;
    int32_t detourColor = -1;
    OpenModels openModels;

    terrain::ITerrain *GetTerrain() const { return terrain_; }
    void SetTerrain(terrain::ITerrain *terrain);
    void SetTerrainVisible(bool visible);

    detour::ISceneDetour *GetDetourScene(bool create);

    collision::ISceneCol *GetColScene(bool create);
    bool BuildColScene();
    void ReleaseColScene();
    void TriggerOpenModels(const AABB &box);

    void Update(float milliseconds);
    void DrawDebug();
    void MoveWithScene(const math3d::Vector3 &offset);
    void VisitScripts(python::Visitor &visit) const;
    // Releases everything except the collision scene, which must outlive the scene's objects.
    void End();

private:
    Scene &scene_;
    terrain::ITerrain *terrain_ = nullptr;
    detour::ISceneDetour *detourScene_ = nullptr;
    collision::ISceneCol *colScene_ = nullptr;
};

} // namespace kivo::world
