#pragma once

#include "engine/framework/Clock.h"

namespace kivo::toolkit {

// The time since the last input of the player. Only for the thread that runs the game's frames.
class InputClock {
public:
    static InputClock &Instance() {
        static InputClock clock;
        return clock;
    }

    void Touch() { lastInput_ = sys::GetTimeMs(); }
    double GetIdleMs() const { return sys::GetTimeMs() - lastInput_; }

private:
    double lastInput_ = sys::GetTimeMs();
};

} // namespace kivo::toolkit
