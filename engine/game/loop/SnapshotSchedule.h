#pragma once

#include <cstdint>
#include <cstdio>
#include <string>

namespace kivo::game {

// Determines which logic frames are saved as images, and their file names: `count` images, one every `interval` frames,
// beginning at `start`. If the interval is below 1, none are saved.
class SnapshotSchedule {
public:
    SnapshotSchedule() = default;
    SnapshotSchedule(int start, int interval, int count) : start_(start), interval_(interval), count_(count) {}

    bool IsDue(int frame) const {
        return interval_ >= 1 && frame >= start_ && (int64_t(frame) - start_) % interval_ == 0 && taken_ < count_;
    }
    // Also counts the image as taken.
    std::string TakeFileName() {
        char name[32];
        std::snprintf(name, sizeof name, "snap%04d.bmp", taken_++);
        return name;
    }
    bool IsFinished() const { return taken_ == count_; }

private:
    int start_ = 0;
    int interval_ = 0;
    int count_ = 0;
    int taken_ = 0;
};

} // namespace kivo::game
