#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <optional>

namespace kivo::world {

class IDecalObject;

// Scripts use these bits. Mesh files have no shapes for the last two.
struct DebugShape {
    static constexpr uint32_t kPicker = 1, kBox = 2, kCollision = 4, kOccludee = 8, kOccluder = 16;
};

// Objects that are drawn in addition to a model to mark it. They are attached to the model's node, so it must have one.
class IModelMarks {
public:
    // Adds a round dark spot below the model. `size` is its width and depth; the default for both is the average of
    // those of the model's box. For a character, the spot gets the size of the skeleton when the pose changes. Does
    // nothing if the model already has one.
    virtual void AddShadowRound(std::optional<math3d::Vector2> size) = 0;
    virtual IDecalObject *GetShadowRound() const = 0;
    // Shows or hides these debug shapes. They do not follow later changes of the model's shape.
    virtual void EnableDebugDraw(bool on, uint32_t shapes) = 0;

protected:
    ~IModelMarks() = default;
};

} // namespace kivo::world
