#pragma once

#include "engine/math3d/Vector.h"

#include <variant>
#include <vector>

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

class CommandQueue {
public:
    // The main thread's, also while a step runs.
    void Add(const Command &command) { queued_.push_back(command); }
    void Remove(const Ragdoll &ragdoll);
    void MoveWithScene(const math3d::Vector3 &offset);
    // Between two steps: hands them over.
    void BeginStep();
    // The step's.
    void Run(SceneCol &scene, float seconds);

private:
    std::vector<Command> queued_, running_;
};

} // namespace kivo::collision
