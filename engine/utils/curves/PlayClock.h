#pragma once

#include <cmath>
#include <cstdint>

namespace kivo::utils {

// The position of something that plays: an animation, a track, a sprite. Each Update moves it by the frame's time step
// (FrameTimeControl) times its speed, inside a range, once or in a loop, forwards or backwards. In a long frame it
// moves by half its length at most. Times are milliseconds. It never leaves the range, and ignores numbers that are not
// finite. Main thread only; hot.
class PlayClock {
public:
    enum class Event : int16_t {
        None,
        RangeStart, // it wrapped, or was put at the start of the range
        RangeEnd,   // it has reached the end, or will wrap in the next step
    };

    static constexpr double kShortestRange = 1000.0 / 15;

    bool loop = true;
    bool reverse = false;

    // From where it stands, or anew when it has finished. False without a length.
    bool Play();
    void Stop() { playing_ = false; }
    // False when it did not move: it or the time stands still, or it has no length.
    bool Update();
    // The usual case of that without a call, for a clock that plays: a step that leaves room for another like it.
    // False, with nothing changed, in any other case.
    bool StepWithinRange(double frameTime) {
        constexpr double kMargin = 0.001;
        const double step = (reverse ? -frameTime : frameTime) * speed_, afterNext = position_ + 2 * step;
        if (!(afterNext > rangeStart_ + kMargin && afterNext < rangeEnd_ - kMargin)) return false;
        position_ += step;
        previousEvent_ = event_;
        event_ = Event::None;
        return true;
    }
    // A position behind the range wraps into it.
    Event SetPosition(double position);

    // Sets the range to the whole length. Lengths of nearly 0 are ignored.
    void SetLength(float length);
    // Ignored without a length. Cut to fit it, and never shorter than kShortestRange.
    void SetRange(float start, float end);
    void SetSpeed(float speed) {
        if (std::isfinite(speed)) speed_ = speed;
    }

    void ResetUnbounded(); // runs on for ever
    void Clear();          // nothing to play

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
