#pragma once

namespace kivo::toolkit {

// For how long message boxes have kept the game from its frames, in milliseconds. It rests meanwhile, and has nothing
// to make up for. For the thread that runs the frames.
class BoxTime {
public:
    static void Add(double milliseconds) { s_total += milliseconds; }
    static double GetTotal() { return s_total; }

private:
    static inline double s_total = 0;
};

} // namespace kivo::toolkit
