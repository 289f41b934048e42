#pragma once

#include "engine/toolkit/InputEvent.h"

#include <chrono>
#include <map>
#include <utility>

namespace kivo::toolkit {

// Detects clicks and double clicks: the presses and releases must be at the same point, within a short time.
class ClickTimer {
public:
    // Nothing counts as a click before this is called.
    void Enable() {
        if (!std::exchange(enabled_, true)) lastPress_.clear();
    }
    // True when the press is the second of a double click.
    bool Press(int button, const Point &point) {
        const bool isDouble = Follows(button, point, 2 * kClickTime);
        lastPress_[button] = {point, Clock::now()};
        return isDouble;
    }
    // True when the release ends a click.
    bool Release(int button, const Point &point) const { return Follows(button, point, kClickTime); }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds kClickTime{200};

    struct LastPress {
        Point point;
        Clock::time_point time;
    };

    bool Follows(int button, const Point &point, Clock::duration limit) const {
        auto last = lastPress_.find(button);
        return enabled_ && last != lastPress_.end() && last->second.point == point &&
               Clock::now() - last->second.time < limit;
    }

    bool enabled_ = false;
    std::map<int, LastPress> lastPress_; // by button
};

} // namespace kivo::toolkit
