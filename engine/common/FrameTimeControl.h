#pragma once

#include "engine/common/IFrameTimeControl.h"

namespace kivo {

// The time step of the current frame, for everything that animates: what the game measured, scaled by its three speed
// rates, or a fixed step. Main thread only.
class FrameTimeControl final : public IFrameTimeControl {
public:
    // The one that the game feeds; it joins the game when it is first asked for.
    static FrameTimeControl &Instance();
    static double GetFrameTime() { return Instance().Get(); } // milliseconds

    double Get() const { return fixedTime_ != 0 ? fixedTime_ : scaledTime_; }
    // For whoever sets that rate, and cannot run by it.
    double GetWithoutRate(int index) const {
        return fixedTime_ != 0 ? fixedTime_ : frameTime_ * rates_[(index + 1) % 3] * rates_[(index + 2) % 3];
    }

    void SetFrameTime(float milliseconds) override;
    void SetSpeedRate(float rate, int index) override;
    void SetFixedFrameTime(float milliseconds) override { fixedTime_ = milliseconds; }

private:
    void Scale() { scaledTime_ = frameTime_ * rateProduct_; }

    float fixedTime_ = 0; // 0: none
    float frameTime_ = 1000.0f / 60;
    float rateProduct_ = 0; // until the game has told a rate
    float rates_[3] = {1, 1, 1};
    double scaledTime_ = 0;
};

} // namespace kivo
