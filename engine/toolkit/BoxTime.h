#pragma once

namespace kivo::toolkit {

// For how long message boxes have held up the thread that asks, in milliseconds. The one that runs the frames rests
// meanwhile, and has nothing to make up for.
class BoxTime {
public:
    static void Add(double milliseconds) { t_total += milliseconds; }
    static double GetTotal() { return t_total; }

private:
    static inline thread_local double t_total = 0;
};

} // namespace kivo::toolkit
