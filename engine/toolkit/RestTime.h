#pragma once

namespace kivo::toolkit {

// For how long the game has rested on the thread that asks, in milliseconds: while a message box was open, while a
// level was loaded, while it was paused. None of this time is played, so whoever measures the game's leaves it out.
class RestTime {
public:
    static void Add(double milliseconds) { t_total += milliseconds; }
    static double GetTotal() { return t_total; }

private:
    static inline thread_local double t_total = 0;
};

} // namespace kivo::toolkit
