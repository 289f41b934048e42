#pragma once

#include <cstdint>

namespace kivo::game {

// Calculates when logic frames are due. All times are in milliseconds. The frames have whole lengths: a table
// distributes the 1000 ms of each second, so that rounding errors do not add up. The clock wraps around after 49 days,
// but differences stay correct.
class FramePace {
public:
    static constexpr int kMaxRate = 240;

    void SetRate(int framesPerSecond) {
        rate_ = framesPerSecond;
        for (int i = 0; i < kMaxRate; ++i) lengths_[i] = 1000 * (i + 1) / rate_ - 1000 * i / rate_;
    }
    double GetLength() const { return 1000.0 / rate_; } // of a frame on average

    // Makes the next frame due now.
    void Start(double now) { clock_ = ToWhole(now) - lengths_[index_]; }
    void BeginFrame() {
        clock_ += lengths_[index_];
        index_ = (index_ + 1) % rate_;
    }
    uint32_t GetClock() const { return clock_; } // when the current frame was due
    // Returns how late the next frame is. Negative if it is not due yet.
    int GetLateness(double now) const { return static_cast<int>(ToWhole(now) - lengths_[index_] - clock_); }
    // Makes the game give up all lateness beyond `longest`.
    void LimitLateness(double now, double longest) {
        if (GetLateness(now) > longest) Start(now - longest);
    }

private:
    static uint32_t ToWhole(double time) { return static_cast<uint32_t>(static_cast<int64_t>(time)); }

    int rate_ = 1;
    uint32_t lengths_[kMaxRate] = {};
    int index_ = 0; // of the next frame
    uint32_t clock_ = 0;
};

} // namespace kivo::game
