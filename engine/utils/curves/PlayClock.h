#pragma once

#include <cmath>
#include <cstdint>

namespace kivo::utils {

// The playback position of an animation, a track, or a sprite. Each Update moves it by the frame time
// (FrameTimeControl) times the speed, but at most by half the length. It plays a range, once or in a loop, forwards or
// backwards, and never leaves the range. Times are in milliseconds. Values that are not finite are ignored. Main thread
// only. Hot path.
class PlayClock {
public:
    enum class Event : int16_t {
        None,
        RangeStart, // wrapped around, or moved to the start of the range
        RangeEnd,   // reached the end, or will wrap around in the next update
    };

    static constexpr double kMinRange = 1000.0 / 15;

    bool loop = true;
    bool reverse = false;

    // Continues from the current position, or starts again if playback had finished. False if the length is 0.
    bool Play();
    void Stop() { playing_ = false; }
    // Returns false if the position did not change, because the clock or the game is paused or the length is 0.
    bool Update();
    // A shortcut for Update that can be inlined, for a clock that is playing. It handles steps after which another one
    // of the same size still fits into the range. In all other cases it changes nothing and returns false.
    bool StepWithinRange(double frameTime) {
        constexpr double kMargin = 0.001;
        const double step = (reverse ? -frameTime : frameTime) * speed_, afterNext = position_ + 2 * step;
        if (!(afterNext > rangeStart_ + kMargin && afterNext < rangeEnd_ - kMargin)) return false;
        position_ += step;
        previousEvent_ = event_;
        event_ = Event::None;
        return true;
    }
    // A position after the end of the range wraps around.
    Event SetPosition(double position);

    // Also sets the range to the whole length. Lengths near 0 are ignored.
    void SetLength(float length);
    // The range is limited to the length, and is at least kMinRange long. Ignored if there is no length.
    void SetRange(float start, float end);
    void SetSpeed(float speed) {
        if (std::isfinite(speed)) speed_ = speed;
    }

    void ResetUnbounded(); // plays without an end
    void Clear();          // sets the length to 0 and stops

    double GetPosition() const { return position_; }
    double GetLength() const { return length_; } // 0: none; negative: unbounded
    double GetRangeStart() const { return rangeStart_; }
    double GetRangeEnd() const { return rangeEnd_; }
    float GetSpeed() const { return speed_; }
    bool IsPlaying() const { return playing_; }
    int32_t GetLoopCount() const { return loopCount_; }
    Event GetEvent() const { return event_; }
    Event GetPreviousEvent() const { return previousEvent_; }

private:
    void BeginStep();

    double position_ = 0;
    double length_ = 0;
    double rangeStart_ = 0;
    double rangeEnd_ = 0;
    float speed_ = 1;
    bool playing_ = true;
    int32_t loopCount_ = 0;
    Event event_ = Event::None;
    Event previousEvent_ = Event::None;
};

} // namespace kivo::utils
