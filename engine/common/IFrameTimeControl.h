#pragma once

namespace kivo {

// Keeps a clock of its own and learns from the game how fast time runs (IGame::AddFrameTimeControl).
class IFrameTimeControl {
public:
    // The length of a frame, told whenever it changes.
    virtual void SetFrameTime(float milliseconds) = 0;
    // One of three factors (index 0 to 2) whose product scales the time.
    virtual void SetSpeedRate(float rate, int index) = 0;
    // Takes the place of every measured time; 0 ends that.
    virtual void SetFixedFrameTime(float milliseconds) = 0;

protected:
    ~IFrameTimeControl() = default;
};

} // namespace kivo
