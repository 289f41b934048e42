#pragma once

#include <algorithm>

namespace kivo::game {

// The time that frames have taken beyond their length, and that the game has not caught up yet. A game catches up after
// short delays, but not if it is too slow for long: it would play all of the missed time at once as soon as it can. All
// times are in milliseconds.
class FrameLag {
public:
    static constexpr double kLongest = 500; // the limit: the game does not catch up for more

    void AddTick(double taken, double frameLength) {
        Add(logic_, taken - frameLength);
        Add(whole_, taken - frameLength);
    }
    // The first drawn frame of a scene may take seconds, while its sounds already play. The game has to catch up after
    // one such frame, but not after others like it. So a drawn frame only counts up to the length of the longest one
    // before it.
    void AddDrawnFrame(double taken) {
        Add(whole_, std::min(taken, longestDraw_));
        longestDraw_ = std::max(longestDraw_, taken);
    }
    void OnCaughtUp() { whole_ = longestDraw_ = 0; }

    // Whether the logic alone is too slow for the frame rate.
    bool IsOverloaded() const { return logic_ > kHiccup; }
    // Whether the logic alone is so late that the game cannot catch up.
    bool IsLogicAtLimit() const { return logic_ == kLongest; }
    // The same for logic and drawing together.
    bool IsAtLimit() const { return whole_ == kLongest; }

private:
    static constexpr double kHiccup = 30; // shorter delays are no overload

    static void Add(double &lag, double milliseconds) { lag = std::clamp(lag + milliseconds, 0.0, kLongest); }

    double logic_ = 0; // due to ticks alone
    double whole_ = 0; // due to ticks and drawing, since the game was last on time
    double longestDraw_ = 0;
};

} // namespace kivo::game
