#pragma once

namespace kivo::utils {

// A stopwatch that starts when it is created.
class ITimer {
public:
    virtual ~ITimer() = default;
    virtual void Reset() = 0;
    virtual double GetElapsed() const = 0; // milliseconds
    double GetElapsedSeconds() const { return GetElapsed() / 1000; }
    // If at least `milliseconds` have passed, restarts the timer and returns true.
    bool CheckElapsed(float milliseconds) {
        if (GetElapsed() < milliseconds) return false;
        Reset();
        return true;
    }
};

} // namespace kivo::utils
