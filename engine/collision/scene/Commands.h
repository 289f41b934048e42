#pragma once

#include "engine/math3d/Vector.h"

#include <variant>
#include <vector>

// Commands that wait for the start of a scene's next physics step. They are plain values: the main thread queues them,
// and the step runs them.
namespace kivo::collision {

class Ragdoll;
class SceneCol;

// Run returns true if the command is finished. Otherwise it runs again in the next step.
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
    // Main thread only, even while a step is running.
    void Add(const Command &command) { queued_.push_back(command); }
    void Remove(const Ragdoll &ragdoll);
    void MoveWithScene(const math3d::Vector3 &offset);
    // Hands the queued commands over. Called between two steps.
    void BeginStep();
    // Called by the step.
    void Run(SceneCol &scene, float seconds);

private:
    std::vector<Command> queued_, running_;
};

} // namespace kivo::collision
