#pragma once

namespace kivo {

class IFrameTimeControl;

// The clock of the game, which does not change within a frame. Main thread only.
class IFrameClock {
public:
    virtual double GetFrameClock() const = 0; // milliseconds
    // Passes the duration of each frame to `control` from now on. It must exist until the process ends.
    virtual void AddFrameTimeControl(IFrameTimeControl *control) = 0;

protected:
    ~IFrameClock() = default;
};

} // namespace kivo
