#pragma once

namespace kivo::utils {

// A stopwatch that runs from the moment it is made.
class ITimer {
public:
    virtual ~ITimer() = default;
    virtual void Reset() = 0;
    virtual double GetElapsed() const = 0; // milliseconds
    double GetElapsedSeconds() const { return GetElapsed() / 1000; }
    // True, and begun anew, once so many milliseconds have passed.
    bool CheckElapsed(float milliseconds) {
        if (GetElapsed() < milliseconds) return false;
        Reset();
        return true;
    }
};

} // namespace kivo::utils
