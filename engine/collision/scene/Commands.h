#pragma once

#include "engine/math3d/Vector.h"

#include <variant>

// What waits for the start of a scene's next step: plain values, which the main thread queues and the step runs.
namespace kivo::collision {

class Ragdoll;
class SceneCol;

// Run answers whether the command is finished; else it runs again in the next step.
struct ImpulseCommand {
    bool Run(SceneCol &scene, float seconds) const;

    math3d::Vector3 center, half, impulse;
};

struct ExplodeCommand {
    bool Run(SceneCol &scene, float seconds) const;

    math3d::Vector3 center;
    float radius, impulse;
};

struct ExplodeRagdollCommand {
    bool Run(SceneCol &scene, float seconds) const;

    Ragdoll *ragdoll;
    ExplodeCommand explosion;
};

struct RecorderCommand {
    bool Run(SceneCol &scene, float seconds) const;

    Ragdoll *ragdoll;
};

using Command = std::variant<ImpulseCommand, ExplodeCommand, ExplodeRagdollCommand, RecorderCommand>;

} // namespace kivo::collision
