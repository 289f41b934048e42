#pragma once

namespace kivo {

class IFrameTimeControl;

// The time of the game, which stands still within a frame. Main thread only.
class IFrameClock {
public:
    virtual double GetFrameClock() const = 0; // milliseconds
    // Is told the length of each frame from now on. Borrowed for good.
    virtual void AddFrameTimeControl(IFrameTimeControl *control) = 0;

protected:
    ~IFrameClock() = default;
};

} // namespace kivo
