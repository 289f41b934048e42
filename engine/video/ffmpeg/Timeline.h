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
    double time = 0; // position in the stream, in seconds
    int64_t pts = 0;
};

// Controls when images are shown, and stores the next two. The timeline starts with the first image and then follows
// the clock. It stops during a pause, and is adjusted to the sound. Thread-safe.
class Timeline {
public:
    explicit Timeline(std::function<double()> clock) : clock_(std::move(clock)) {}

    // Removes all images, and stops the time until the next Start. Does not change whether it is paused.
    void Clear();
    void Start(double time);
    void SetPaused(bool isPaused);
    // If the images and the sound are too far apart, moves the timeline one step towards the sound.
    void SyncToAudio(double soundTime);
    // Returns how far the images are ahead of the sound, in seconds; 0 before the first image.
    double GetLead(double soundTime) const;
    // Moves the timeline back, so that the next images are shown later.
    void Delay(double seconds);
    double GetTime() const; // in seconds, as DecodedPicture::time

    // Called by the video thread. Waits until there is room for an image, but only until the timeline reaches `limit`.
    // Returns whether there is room.
    bool WaitForRoom(double limit, std::stop_token stop);
    void Push(DecodedPicture picture);
    void CountDropped() { ++droppedCount_; }
    // Waits until the timeline reaches `time` and all images have been shown. Returns false if it was stopped.
    bool WaitForEnd(double time, std::stop_token stop);

    // Called by the owner of the decoder. Peek returns the next image, but skips it if the one after it is already due.
    // Release removes it, unless a seek has removed it in the meantime.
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
    std::optional<double> origin_;     // reading of the clock at stream time 0
    std::optional<double> pauseStart_; // reading of the clock
    std::deque<DecodedPicture> pictures_;
    std::atomic<int> droppedCount_ = 0;
};

} // namespace kivo::media
