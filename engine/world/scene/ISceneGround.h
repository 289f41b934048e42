#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::collision {
class ISceneCol;
}
namespace kivo::detour {
class ISceneDetour;
}
namespace kivo::terrain {
class ITerrain;
}

namespace kivo::world {

// Terrain, navigation, and collisions of a scene.
class ISceneGround {
public:
    // --- The terrain, which is one of the scene's object managers. Null if there is none

    virtual terrain::ITerrain *GetTerrain() const = 0;
    // A second terrain is refused. Null removes the old one.
    virtual void SetTerrain(terrain::ITerrain *terrain) = 0;
    virtual void SetTerrainVisible(bool visible) = 0;

    // --- Navigation

    // The scene owns the result. Null if it has not been created yet, or if the navigation module is missing.
    virtual detour::ISceneDetour *GetDetourScene(bool create) = 0;

    // --- Collisions and physics

    // The scene owns the result, and updates it. Null if it has not been created yet, or if the collision module is
    // missing.
    virtual collision::ISceneCol *GetColScene(bool create) = 0;
    // Adds one mesh that contains all models whose nodes request collisions.
    virtual bool BuildColScene() = 0;
    // Removes all objects from the collision scene.
    virtual void ReleaseColScene() = 0;
    // Enables the physics of all models with IModel::kEnablePhysics whose boxes intersect this one. See OpenModels.
    virtual void TriggerOpenModels(const AABB &box) = 0;

    // --- Only stored, for loading and building the scene

    virtual void SetCollisionAutoBuild(bool build) = 0;
    virtual bool IsCollisionAutoBuild() const = 0;
    virtual void SetDetourAutoBuild(bool build) = 0;
    virtual bool GetDetourAutoBuild() const = 0;
    virtual void SetDetourColor(int32_t color) = 0;
    virtual int32_t GetDetourColor() const = 0;

protected:
    ~ISceneGround() = default;
};

} // namespace kivo::world
