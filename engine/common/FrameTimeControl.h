#pragma once

#include "engine/common/IFrameTimeControl.h"

namespace kivo {

// The duration of the current frame, for everything that is animated. This is the measured time multiplied by the
// game's three speed rates, or a fixed time. Main thread only.
class FrameTimeControl final : public IFrameTimeControl {
public:
    // The instance that the game updates. It registers with the game at the first call.
    static FrameTimeControl &Instance();
    static double GetFrameTime() { return Instance().Get(); } // milliseconds

    double Get() const { return fixedTime_ != 0 ? fixedTime_ : scaledTime_; }
    // Ignores one of the rates, for the code that controls this rate.
    double GetWithoutRate(int index) const {
        return fixedTime_ != 0 ? fixedTime_ : frameTime_ * rates_[(index + 1) % 3] * rates_[(index + 2) % 3];
    }

    void SetFrameTime(float milliseconds) override;
    void SetSpeedRate(float rate, int index) override;
    void SetFixedFrameTime(float milliseconds) override { fixedTime_ = milliseconds; }

private:
    void Scale() { scaledTime_ = frameTime_ * rateProduct_; }

    float fixedTime_ = 0; // 0 if there is none
    float frameTime_ = 1000.0f / 60;
    float rateProduct_ = 0; // 0 until the game has set a rate
    float rates_[3] = {1, 1, 1};
    double scaledTime_ = 0;
};

} // namespace kivo
