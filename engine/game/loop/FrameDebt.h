#pragma once

#include <algorithm>

namespace kivo::game {

// The time that frames have taken beyond their length, and that the game has not caught up yet. A game catches up after
// short delays, but not if it is too slow for long: it would play all of the missed time at once as soon as it can. All
// times are in milliseconds.
class FrameDebt {
public:
    static constexpr double kLongest = 500; // the game does not catch up for more

    void AddTick(double taken, double frameLength) {
        Owe(logic_, taken - frameLength);
        Owe(whole_, taken - frameLength);
    }
    // The first picture of a scene may take seconds, while its sounds already play. The game has to catch up after one
    // such picture, but not after others like it. So a picture only counts up to the length of the longest one before
    // it.
    void AddPicture(double taken) {
        Owe(whole_, std::min(taken, longestPicture_));
        longestPicture_ = std::max(longestPicture_, taken);
    }
    // Call when the game has caught up.
    void Settle() { whole_ = longestPicture_ = 0; }

    // Whether the logic alone is too slow for the frame rate.
    bool IsOverloaded() const { return logic_ > kHiccup; }
    // Whether the logic alone is so late that the game cannot catch up.
    bool IsLogicHopeless() const { return logic_ == kLongest; }
    // The same for logic and pictures together.
    bool IsHopeless() const { return whole_ == kLongest; }

private:
    static constexpr double kHiccup = 30; // shorter delays are no overload

    static void Owe(double &debt, double milliseconds) { debt = std::clamp(debt + milliseconds, 0.0, kLongest); }

    double logic_ = 0; // due to ticks alone
    double whole_ = 0; // due to ticks and pictures, since the game was last on time
    double longestPicture_ = 0;
};

} // namespace kivo::game
