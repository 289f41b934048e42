#pragma once

#include <algorithm>

namespace kivo::game {

// Chooses which logic frames are drawn. If the game is on time, all are. All times are in milliseconds.
class FrameSkipper {
public:
    void AddTick(double taken, double frameLength) {
        ++ticks_;
        tickTime_ += taken;
        isSlow_ = taken > frameLength;
    }
    // `taken` is how long drawing took, and `worked` the processor time that all threads of the process have used
    // in it. `lateness` is how late the next frame is.
    void AddDrawnFrame(double taken, double worked, double lateness, int frameRate) {
        // Drawing needs processor time, even on a busy machine. Waiting for the screen needs hardly any.
        longWaits_ = taken > kLongWait && worked < taken / 4 ? longWaits_ + 1 : 0;
        // Some desktops refresh a covered window only once per second. The game then plays all frames of that second at
        // once.
        const bool isCovered = longWaits_ > 1; // the first frame of a scene may wait for files
        longestGap_ = isCovered ? std::max(frameRate, kUsualLongestGap) : kUsualLongestGap;
        // Skip as many frames as are due, and one more each time that frames are due again. If drawing is slow, the
        // game soon only draws when it has caught up, and so moves evenly. A game that waits for the screen begins each
        // frame a little late, but skips none.
        // The times at which frames are due are rounded to whole milliseconds. Once frames are skipped, allow for that,
        // or the game would change back and forth.
        const int rounding = gap_ > 1 ? 1 : 0;
        const int dueFrames = int((lateness + rounding) * frameRate / 1000);
        gap_ = dueFrames > 0 ? std::max(gap_, dueFrames) + 1 : 1;
        drawTime_ = taken;
        tickTime_ = 0;
        ticks_ = 0;
        drawsNext_ = false;
    }
    // Call when the game has caught up.
    void DrawNext() { drawsNext_ = true; }

    // `isOverloaded`: the logic alone is too slow for the frame rate.
    bool IsDue(bool isOverloaded) const {
        constexpr int logicShare = 9; // an overloaded game spends 9 parts of its time on logic, and 1 on drawing
        if (IsOverdue() || (isOverloaded && tickTime_ >= logicShare * drawTime_)) return true;
        const bool catchesUp = !isOverloaded || !isSlow_; // after a fast tick, a heavy scene may be over
        return catchesUp && (ticks_ >= gap_ || drawsNext_);
    }
    // If this is true, the game is drawn however late it is, and even if its window cannot be seen.
    bool IsOverdue() const { return ticks_ >= longestGap_; }
    int GetLongestGap() const { return longestGap_; }

private:
    static constexpr int kUsualLongestGap = 16;
    static constexpr double kLongWait = 500; // for the screen: the window is covered

    // Distance between two drawn frames, in ticks.
    int gap_ = 1;
    int longestGap_ = kUsualLongestGap;
    bool drawsNext_ = false;

    int ticks_ = 0;       // since the last drawn frame
    double tickTime_ = 0; // of all these ticks
    bool isSlow_ = false; // whether the latest tick took too long
    double drawTime_ = 0; // of the last drawn frame
    int longWaits_ = 0;   // number of drawn frames in a row that waited long
};

} // namespace kivo::game
