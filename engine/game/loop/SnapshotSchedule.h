#pragma once

#include <cstdint>
#include <cstdio>
#include <string>

namespace kivo::game {

// Which logic frames a picture is saved of, and under which name: `count` of them, one every `interval` frames from
// `start` on. An interval below 1 saves none.
class SnapshotSchedule {
public:
    SnapshotSchedule() = default;
    SnapshotSchedule(int start, int interval, int count) : start_(start), interval_(interval), count_(count) {}

    bool IsDue(int frame) const {
        return interval_ >= 1 && frame >= start_ && (int64_t(frame) - start_) % interval_ == 0 && taken_ < count_;
    }
    // Counts a picture as taken.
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
