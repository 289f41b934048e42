#pragma once

namespace kivo {

// A separate clock that gets the frame time and the speed from the game, see IFrameClock::AddFrameTimeControl.
class IFrameTimeControl {
public:
    // Called when the duration of the frame changes.
    virtual void SetFrameTime(float milliseconds) = 0;
    // Sets one of three factors (index 0 to 2). The time is multiplied by all of them.
    virtual void SetSpeedRate(float rate, int index) = 0;
    // Replaces the measured time. 0 switches back to it.
    virtual void SetFixedFrameTime(float milliseconds) = 0;

protected:
    ~IFrameTimeControl() = default;
};

} // namespace kivo
