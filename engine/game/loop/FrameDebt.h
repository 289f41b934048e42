#pragma once

#include <algorithm>

namespace kivo::game {

// What frames have taken beyond their length and not yet given back. A game makes up for hiccups, but for no lack that
// lasts: all of it would be played at once when it ends. All times are in milliseconds.
class FrameDebt {
public:
    static constexpr double kLongest = 500; // more is not made up for

    void AddTick(double taken, double frameLength) {
        Owe(logic_, taken - frameLength);
        Owe(whole_, taken - frameLength);
    }
    // A scene's first picture may take seconds, and what has begun with it sounds already: the game makes up for one
    // such picture, but not for others like it.
    void AddPicture(double taken) {
        Owe(whole_, std::min(taken, longestPicture_));
        longestPicture_ = std::max(longestPicture_, taken);
    }
    // The game has caught up.
    void Settle() { whole_ = longestPicture_ = 0; }

    // The logic alone has not kept its rate.
    bool IsOverloaded() const { return logic_ > kHiccup; }
    // It can't make up for what it has missed.
    bool IsLogicHopeless() const { return logic_ == kLongest; }
    // The same with its pictures.
    bool IsHopeless() const { return whole_ == kLongest; }

private:
    static constexpr double kHiccup = 30; // and no overload

    static void Owe(double &debt, double milliseconds) { debt = std::clamp(debt + milliseconds, 0.0, kLongest); }

    double logic_ = 0; // by ticks alone
    double whole_ = 0; // by ticks and pictures, since the game was last on time
    double longestPicture_ = 0;
};

} // namespace kivo::game
