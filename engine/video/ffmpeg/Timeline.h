#pragma once

#include "engine/video/IFrameDecoder.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>

namespace kivo::media {

struct DecodedPicture {
    FrameRecord frame;
    double time = 0; // seconds of the stream
    int64_t pts = 0;
};

// Which second of the stream is due on the screen, and the two pictures that wait for theirs. It runs with the clock
// from the first picture on, stands still in a pause, and follows the sound. Any thread.
class Timeline {
public:
    explicit Timeline(std::function<double()> clock) : clock_(std::move(clock)) {}

    // No pictures, and no time until the next Start. A pause stays.
    void Clear();
    void Start(double time);
    void SetPaused(bool isPaused);
    // One step towards the sound, when they are too far apart.
    void Follow(double soundTime);
    // How far the pictures are ahead of the sound; 0 before the first.
    double GetLead(double soundTime) const;
    void FallBack(double seconds);
    double GetTime() const;

    // The video thread's. Waits for room, but no longer than until that time has come.
    bool WaitForRoom(double limit, std::stop_token stop);
    void Push(DecodedPicture picture);
    void CountDropped() { ++droppedCount_; }
    // Until that time has come and no picture waits.
    bool WaitForEnd(double time, std::stop_token stop);

    // The owner's. A picture whose successor is due as well is passed over.
    std::optional<DecodedPicture> Peek();
    bool IsDue(const DecodedPicture &picture) const;
    void Release(const DecodedPicture &picture);
    int GetDroppedCount() const { return droppedCount_; }

private:
    double ReadClock() const { return pauseStart_ ? *pauseStart_ : clock_(); }
    double Now() const { return ReadClock() - origin_.value_or(ReadClock()); }
    template <class Predicate>
    void WaitUntil(std::unique_lock<std::mutex> &lock, double time, std::stop_token stop, Predicate isOver);

    const std::function<double()> clock_;
    mutable std::mutex mutex_;
    std::condition_variable_any changed_;
    std::optional<double> origin_;     // the clock's reading at which second 0 is due
    std::optional<double> pauseStart_; // by the clock
    std::deque<DecodedPicture> pictures_;
    std::atomic<int> droppedCount_ = 0;
};

} // namespace kivo::media
