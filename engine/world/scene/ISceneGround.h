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

// What a scene's objects stand on, find their way over and bump into.
class ISceneGround {
public:
    // --- The terrain, which is one of its object managers. Null when there is none

    virtual terrain::ITerrain *GetTerrain() const = 0;
    // A second one is refused; null forgets the old one.
    virtual void SetTerrain(terrain::ITerrain *terrain) = 0;
    virtual void SetTerrainVisible(bool visible) = 0;

    // --- Navigation

    // The scene ends it. Null when there is none yet, and without the navigation module.
    virtual detour::ISceneDetour *GetDetourScene(bool create) = 0;

    // --- Collisions and physics

    // The scene steps it, and ends it. Null when there is none yet, and without the collision module.
    virtual collision::ISceneCol *GetColScene(bool create) = 0;
    // Adds one mesh of all models whose nodes ask for collision.
    virtual bool BuildColScene() = 0;
    // Takes all objects out of it.
    virtual void ReleaseColScene() = 0;
    // Sets the models with IModel::kEnablePhysics loose whose boxes meet this one.
    virtual void TriggerOpenModels(const AABB &box) = 0;

    // --- Kept for whoever loads and builds the scene's content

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
