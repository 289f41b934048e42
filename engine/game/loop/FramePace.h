#pragma once

#include <cstdint>

namespace kivo::game {

// Tells when logic frames are due. All times are in milliseconds, and whole ones here: a table spreads each second's
// 1000 over its frames, so that no rounding error adds up. The clock wraps after 49 days; differences hold.
class FramePace {
public:
    static constexpr int kMaxRate = 240;

    void SetRate(int framesPerSecond) {
        rate_ = framesPerSecond;
        for (int i = 0; i < kMaxRate; ++i) lengths_[i] = 1000 * (i + 1) / rate_ - 1000 * i / rate_;
    }
    double GetLength() const { return 1000.0 / rate_; } // of a frame on average

    // The next frame is due now.
    void Start(double now) { clock_ = ToWhole(now) - lengths_[index_]; }
    void BeginFrame() {
        clock_ += lengths_[index_];
        index_ = (index_ + 1) % rate_;
    }
    uint32_t GetClock() const { return clock_; } // when the current frame was due
    // Of the next frame. Below 0 it has to wait.
    int GetLateness(double now) const { return static_cast<int>(ToWhole(now) - lengths_[index_] - clock_); }
    // What goes beyond `longest` is not made up for.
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
