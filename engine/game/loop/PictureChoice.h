#pragma once

#include <algorithm>

namespace kivo::game {

// Chooses the logic frames that are shown: all of a game that is on time. All times are in milliseconds.
class PictureChoice {
public:
    void AddTick(double taken, double frameLength) {
        ++ticks_;
        tickTime_ += taken;
        isSlow_ = taken > frameLength;
    }
    // `worked`: for how long all threads of the process have. `lateness`: of the next frame.
    void AddPicture(double taken, double worked, double lateness, int frameRate) {
        // Drawing takes processor time, also on a busy machine, and waiting for the screen hardly any.
        longWaits_ = taken > kLongWait && worked < taken / 4 ? longWaits_ + 1 : 0;
        // Some desktops refresh a covered window once a second: its game plays all of that second's frames at once.
        const bool isCovered = longWaits_ > 1; // a scene's first picture may wait for files
        longestGap_ = isCovered ? std::max(frameRate, kUsualLongestGap) : kUsualLongestGap;
        // As many frames are left out as are due, and one more each time that some are due again: with slow pictures
        // the game soon shows a frame whenever it has caught up, and so moves evenly. One that waits for the screen
        // begins each frame a little late, and leaves out none.
        const int rounding = gap_ > 1 ? 1 : 0; // of due times: who has begun to catch up does not waver
        const int dueFrames = int((lateness + rounding) * frameRate / 1000);
        gap_ = dueFrames > 0 ? std::max(gap_, dueFrames) + 1 : 1;
        pictureTime_ = taken;
        tickTime_ = 0;
        ticks_ = 0;
        showsNext_ = false;
    }
    // The game has caught up.
    void ShowNext() { showsNext_ = true; }

    // `isOverloaded`: the logic alone has not kept its rate.
    bool IsDue(bool isOverloaded) const {
        constexpr int logicShare = 9; // of ten parts of an overloaded game's time; the pictures have the tenth
        if (IsLongDue() || (isOverloaded && tickTime_ >= logicShare * pictureTime_)) return true;
        const bool catchesUp = !isOverloaded || !isSlow_; // a heavy scene may be over
        return catchesUp && (ticks_ >= gap_ || showsNext_);
    }
    // However late the game is, and also when nobody sees it.
    bool IsLongDue() const { return ticks_ >= longestGap_; }
    int GetLongestGap() const { return longestGap_; }

private:
    static constexpr int kUsualLongestGap = 16;
    static constexpr double kLongWait = 500; // for the screen: nobody sees the window

    // From the last picture to the next, in ticks.
    int gap_ = 1;
    int longestGap_ = kUsualLongestGap;
    bool showsNext_ = false;

    int ticks_ = 0;          // since the last picture
    double tickTime_ = 0;    // of them all
    bool isSlow_ = false;    // the newest of them
    double pictureTime_ = 0; // of the last one
    int longWaits_ = 0;      // by the last ones in a row
};

} // namespace kivo::game
