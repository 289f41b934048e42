#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/ISpaceObject.h"

#include <array>

namespace kivo::render {
class IMaterialGroup;
}

namespace kivo::world {

// A mirror plane through its node, facing along the node's y axis. Draws nothing itself: the materials that it is given
// get the reflection as "TexReflection". If it was created with `asReflection`, they get its background image instead,
// and the node's position and scale as "MirrorPosition" and "MirrorSize".
class IMirror : public ISpaceObject {
public:
    using Four = std::array<float, 4>;

    static constexpr math3d::Vector3 GetLocalNormal() { return {0, 1, 0}; }

    // The mirror keeps a reference to each group. False if `group` is null, or if there is nothing to add or remove.
    virtual bool AddMaterialGroup(render::IMaterialGroup *group) = 0;
    virtual bool RemoveMaterialGroup(render::IMaterialGroup *group) = 0;
    virtual void SetBackground(const char *path) = 0;

    // --- See IPlanarMirror. A mirror without one ignores the values and returns zeros

    virtual void SetQuality(int quality) = 0;
    virtual int GetQuality() const = 0;
    virtual void SetBackgroundProp(const Four &values) = 0;
    virtual Four GetBackgroundProp() const = 0;
    virtual void SetBackgroundMove(const Four &values) = 0;
    virtual Four GetBackgroundMove() const = 0;
};

} // namespace kivo::world
