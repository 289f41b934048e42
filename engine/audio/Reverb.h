#pragma once

#include "engine/audio/FModResult.h"
#include "engine/audio/IReverb.h"
#include "platform/sound/Room.h"

namespace kivo::audio {

class Reverb final : public IReverb {
public:
    explicit Reverb(std::shared_ptr<sound::PlacedReverb> reverb) : reverb_(std::move(reverb)) {}

    int Set3DAttributes(const math3d::Vector3 &position, float minDistance, float maxDistance) override {
        if (!IsNumber(ToLayer(position)) || !(minDistance >= 0 && maxDistance >= 0))
            return int(CheckFModResult("Reverb::Set3DAttributes", sound::Result::InvalidParameter));
        reverb_->position = ToLayer(position);
        reverb_->distances = {minDistance, maxDistance};
        return 0;
    }
    int SetActive(bool active) override {
        reverb_->isActive = active;
        return 0;
    }
    bool IsActive() const override { return reverb_->isActive; }
    void Release() override { delete this; }

private:
    const std::shared_ptr<sound::PlacedReverb> reverb_;
};

} // namespace kivo::audio
