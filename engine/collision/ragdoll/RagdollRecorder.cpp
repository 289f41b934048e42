#include "engine/collision/ragdoll/RagdollRecorder.h"

#include "engine/collision/ragdoll/RagdollPart.h"

namespace kivo::collision {

void RagdollRecorder::StartRecord(float seconds) {
    mode_ = Mode::Recording;
    timeLeft_ = seconds;
    poses_.clear();
}

bool RagdollRecorder::Run(std::span<const std::unique_ptr<RagdollPart>> parts, float seconds) {
    if (mode_ == Mode::Recording) {
        for (const auto &part : parts) poses_.push_back(part->GetShownPose());
        if ((timeLeft_ -= seconds) > 0) return false;
    } else if (mode_ == Mode::Replaying && !poses_.empty()) {
        const size_t first = poses_.size() - parts.size();
        for (size_t i = 0; i < parts.size(); ++i) {
            parts[i]->Place(poses_[first + i]);
            parts[i]->Wake(); // or one that had come to rest would stay where the record ends
        }
        poses_.resize(first);
        return false;
    }
    Stop();
    return true;
}

} // namespace kivo::collision
