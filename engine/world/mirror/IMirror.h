#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/ISpaceObject.h"

#include <array>

namespace kivo::render {
class IMaterialGroup;
}

namespace kivo::world {

// The plane through its node, facing along the node's y axis. It draws nothing itself: the materials that it is given
// get its picture as "TexReflection". One that was made as a reflection only gives them its background instead, and its
// node's place and scale as "MirrorPosition" and "MirrorSize".
class IMirror : public ISpaceObject {
public:
    using Four = std::array<float, 4>;

    static constexpr math3d::Vector3 GetLocalNormal() { return {0, 1, 0}; }

    // It holds them. False for null, and for one that it has already, or has not.
    virtual bool AddMaterialGroup(render::IMaterialGroup *group) = 0;
    virtual bool RemoveMaterialGroup(render::IMaterialGroup *group) = 0;
    virtual void SetBackground(const char *path) = 0;

    // --- As IPlanarMirror has them. A mirror without one keeps none, and answers zeros

    virtual void SetQuality(int quality) = 0;
    virtual int GetQuality() const = 0;
    virtual void SetBackgroundProp(const Four &values) = 0;
    virtual Four GetBackgroundProp() const = 0;
    virtual void SetBackgroundMove(const Four &values) = 0;
    virtual Four GetBackgroundMove() const = 0;
};

} // namespace kivo::world
