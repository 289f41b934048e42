#include "engine/collision/ragdoll/RagdollRecorder.h"

#include "engine/collision/ragdoll/RagdollPart.h"

#include <algorithm>

namespace kivo::collision {

static btTransform Mix(const btTransform &from, const btTransform &to, float share) {
    return btTransform(from.getRotation().slerp(to.getRotation(), share), from.getOrigin().lerp(to.getOrigin(), share));
}

void RagdollRecorder::StartRecord(float seconds) {
    mode_ = Mode::Recording;
    timeLeft_ = seconds;
    now_ = 0;
    times_.clear();
    poses_.clear();
}

bool RagdollRecorder::Run(std::span<const std::unique_ptr<RagdollPart>> parts, float seconds, bool isOn) {
    if (mode_ == Mode::Recording) {
        if (seconds > 0 && isOn) {
            times_.push_back(now_);
            for (const auto &part : parts) poses_.push_back(part->GetShownPose());
        }
        if (!times_.empty()) now_ += seconds; // the recording starts when the ragdoll begins to fall
        if ((timeLeft_ -= seconds) > 0) return false;
    } else if (mode_ == Mode::Replaying && !times_.empty()) {
        now_ = std::max(now_ - seconds, 0.0);
        Show(parts);
        return false;
    }
    Stop();
    return true;
}

// Interpolates between the last snapshot before `now_` and the first one after it. Deletes the snapshots after that,
// and all of them at the start of the recording.
void RagdollRecorder::Show(std::span<const std::unique_ptr<RagdollPart>> parts) {
    while (times_.size() > 1 && times_[times_.size() - 2] >= now_) times_.pop_back();
    const size_t last = times_.size() - 1, first = last * parts.size();
    poses_.resize(first + parts.size());
    const bool isBetween = last > 0 && now_ < times_[last];
    const float share = isBetween ? float((now_ - times_[last - 1]) / (times_[last] - times_[last - 1])) : 1;
    for (size_t i = 0; i < parts.size(); ++i) {
        const btTransform &pose = poses_[first + i];
        parts[i]->Place(isBetween ? Mix(poses_[first + i - parts.size()], pose, share) : pose);
        parts[i]->Wake(); // otherwise a sleeping body would stay where the recording ends
    }
    if (now_ == 0) times_.clear();
}

} // namespace kivo::collision
