/*
 * Keeps the scaled frame time up to date whenever the measured time or one of the rates changes.
 */
#include "engine/common/FrameTimeControl.h"

#include "engine/common/IFrameClock.h"
#include "engine/common/module/GlobalInterfaces.h"

namespace kivo {

FrameTimeControl &FrameTimeControl::Instance() {
    static FrameTimeControl control;
    static bool joined = false;
    // The clock may not exist yet at the first call, so each call tries again until the
    // registration has happened once.
    if (!joined && common::g_interfaces.frameClock) {
        joined = true;
        common::g_interfaces.frameClock->AddFrameTimeControl(&control);
    }
    return control;
}

void FrameTimeControl::SetFrameTime(float milliseconds) {
    frameTime_ = milliseconds;
    Scale();
}

void FrameTimeControl::SetSpeedRate(float rate, int index) {
    rates_[index] = rate;
    rateProduct_ = rates_[1] * rates_[0] * rates_[2];
    Scale();
}

} // namespace kivo
