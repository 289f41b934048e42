#pragma once

#include <chrono>
#include <utility>

namespace kivo::lanternplay {

// Detects when a stream stalls, recovers, or is lost. Call Step regularly, and pass whether the stream has moved on.
class StallWatch {
public:
    using Time = std::chrono::milliseconds;
    static constexpr Time kStall{1000}, kLoss{10000};
    enum class Change { None, Stalled, Recovered, Lost };

    explicit StallWatch(Time start) : lastMove_(start) {}

    Change Step(Time now, bool hasMoved) {
        if (hasMoved) {
            const Time pause = now - std::exchange(lastMove_, now);
            if (!std::exchange(isStalled_, false)) return Change::None;
            stalledTime_ += pause;
            return Change::Recovered;
        }
        if (now - lastMove_ >= kLoss) return Change::Lost;
        if (now - lastMove_ < kStall || std::exchange(isStalled_, true)) return Change::None;
        ++stallCount_;
        return Change::Stalled;
    }

    bool IsStalled() const { return isStalled_; }
    int GetStallCount() const { return stallCount_; }
    Time GetStalledTime() const { return stalledTime_; } // does not include the current stall

private:
    Time lastMove_, stalledTime_{};
    int stallCount_ = 0;
    bool isStalled_ = false;
};

} // namespace kivo::lanternplay
