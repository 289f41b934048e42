#pragma once

#include <LinearMath/btTransform.h>

#include <memory>
#include <span>
#include <vector>

namespace kivo::collision {

class RagdollPart;

// Keeps a ragdoll's poses, one for each update in which it is on and time passes, and shows them again in reverse, as
// fast as time passes then.
class RagdollRecorder {
public:
    void StartRecord(float seconds);
    void Rewind() { mode_ = Mode::Replaying; }
    void Stop() { mode_ = Mode::Idle; }
    void Move(const btVector3 &step) {
        for (btTransform &pose : poses_) pose.getOrigin() += step;
    }
    // True when it has nothing more to do.
    bool Run(std::span<const std::unique_ptr<RagdollPart>> parts, float seconds, bool isOn);

private:
    enum class Mode { Idle, Recording, Replaying };

    void Show(std::span<const std::unique_ptr<RagdollPart>> parts);

    Mode mode_ = Mode::Idle;
    float timeLeft_ = 0;
    double now_ = 0;                 // seconds of the record: how long it is, then how much of it is left
    std::vector<double> times_;      // of the snapshots
    std::vector<btTransform> poses_; // snapshot after snapshot
};

} // namespace kivo::collision
