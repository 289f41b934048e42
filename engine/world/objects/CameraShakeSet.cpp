#include "engine/world/objects/CameraShakeSet.h"

#include <algorithm>
#include <cmath>

namespace kivo::world {

bool CameraShakeSet::AddShake(ICameraShake &shake) {
    if (std::ranges::count(shakes_, &shake)) return true;
    if (s_attenuationBase < 0 && !shakes_.empty()) {
        if (!(shake.GetShakeStrength() > shakes_.front()->GetShakeStrength())) return false;
        StopFirst();
    }
    shakes_.push_back(&shake);
    return true;
}

void CameraShakeSet::RemoveShake(ICameraShake &shake) { std::erase(shakes_, &shake); }

void CameraShakeSet::StopFirst() {
    ICameraShake &first = *shakes_.front();
    RemoveShake(first);
    first.Stop();
}

void CameraShakeSet::StopAllShakes() {
    while (!shakes_.empty()) StopFirst();
}

void CameraShakeSet::AccumulateShakes() {
    state_ = {};
    for (size_t i = 0; i < shakes_.size(); ++i) {
        state_.fovFactor *= shakes_[i]->GetFovFactor();
        // With a base of 0, all weights but the first are infinite.
        const auto weight = float(std::pow(double(s_attenuationBase), -double(i)));
        if (std::isfinite(weight)) state_.offset += shakes_[i]->GetShakeOffset() * weight;
    }
}

bool CameraShakeSet::IsShaking() const {
    return !(std::abs(state_.fovFactor - 1) < math3d::kTolerance && state_.offset.IsZero());
}

bool CameraShakeSet::IsShakeNeutral() const { return !wasShaken_ && !IsShaking(); }

} // namespace kivo::world
