#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <optional>

namespace kivo::world {

class IDecalObject;

// Scripts know the bits. No mesh file has a shape for the last two.
struct DebugShape {
    static constexpr uint32_t kPicker = 1, kBox = 2, kCollision = 4, kOccludee = 8, kOccluder = 16;
};

// What is drawn beside a model to mark it. Each is an object on a child of its node, which it therefore needs.
class IModelMarks {
public:
    // A dark blot below it, of this width and depth or of its box's. Nothing when it has one.
    virtual void AddShadowRound(std::optional<math3d::Vector2> size) = 0;
    virtual IDecalObject *GetShadowRound() const = 0;
    // Shows or hides these of its shapes, as they are now.
    virtual void EnableDebugDraw(bool on, uint32_t shapes) = 0;

protected:
    ~IModelMarks() = default;
};

} // namespace kivo::world
