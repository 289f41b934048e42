#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <string>

namespace kivo::world {
class IScene;
class ISpaceObject;
} // namespace kivo::world

namespace kivo::detour {

struct RecastConfig;

// New tiles for one region, made apart from any mesh: gathered on the main thread, built on any one thread, and then
// handed to a scene's navigation.
class IDetourSegment {
public:
    virtual void Release() = 0;
    // The tiles that it touches are built, or go where nothing has been gathered; without one, those around all that
    // is gathered.
    virtual void SetBuildBox(const AABB &box) = 0;
    // Both add to what it has. Of the terrain it takes the triangles whose three user masks each share a bit with
    // `mask`.
    virtual void CollectFromObject(world::ISpaceObject &object) = 0;
    virtual void CollectTriangles(const AABB &box, world::IScene &scene, int32_t mask) = 0;
    // False for settings that nothing can be built with, and for more tiles than any mesh holds.
    virtual bool BuildTiles(const std::string &meshName, const RecastConfig &config) = 0;

protected:
    ~IDetourSegment() = default;
};

} // namespace kivo::detour
