#pragma once

#include <LinearMath/btTransform.h>

#include <memory>
#include <span>
#include <vector>

namespace kivo::collision {

class RagdollPart;

// Records a ragdoll's pose in each update in which it is active and time passes, and plays the poses backwards at the
// same speed.
class RagdollRecorder {
public:
    void StartRecord(float seconds);
    void Rewind() { mode_ = Mode::Replaying; }
    void Stop() { mode_ = Mode::Idle; }
    void Move(const btVector3 &step) {
        for (btTransform &pose : poses_) pose.getOrigin() += step;
    }
    // Returns true when there is nothing more to do.
    bool Run(std::span<const std::unique_ptr<RagdollPart>> parts, float seconds, bool isOn);

private:
    enum class Mode { Idle, Recording, Replaying };

    void Show(std::span<const std::unique_ptr<RagdollPart>> parts);

    Mode mode_ = Mode::Idle;
    float timeLeft_ = 0;
    double now_ = 0;                 // seconds: length of the recording, later how much of it is left
    std::vector<double> times_;      // seconds, one for each snapshot
    std::vector<btTransform> poses_; // one for each part, snapshot after snapshot
};

} // namespace kivo::collision
