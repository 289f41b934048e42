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

// Builds new tiles for one region, independently of any mesh. Collect the geometry on the main thread, call BuildTiles
// on any one thread, and then pass the segment to the navigation of a scene.
class IDetourSegment {
public:
    virtual void Release() = 0;
    // Builds all tiles that the box touches, and removes those for which there is no geometry. Without a box, tiles are
    // built for all collected geometry.
    virtual void SetBuildBox(const AABB &box) = 0;
    // Both add to the collected geometry. A triangle of the terrain is only taken if the user mask of each corner has a
    // bit in common with `mask`.
    virtual void CollectFromObject(world::ISpaceObject &object) = 0;
    virtual void CollectTriangles(const AABB &box, world::IScene &scene, int32_t mask) = 0;
    // Returns false if the settings are unusable, or if there would be more tiles than a mesh can hold.
    virtual bool BuildTiles(const std::string &meshName, const RecastConfig &config) = 0;

protected:
    ~IDetourSegment() = default;
};

} // namespace kivo::detour
