#pragma once

namespace kivo::toolkit {

// The total time for which the game has stopped on the calling thread, in milliseconds: while a message box was open,
// while a level was loaded, and while it was paused. Code that measures the time of the game must leave this time out.
class PausedTime {
public:
    static void Add(double milliseconds) { t_total += milliseconds; }
    static double GetTotal() { return t_total; }

private:
    static inline thread_local double t_total = 0;
};

} // namespace kivo::toolkit
