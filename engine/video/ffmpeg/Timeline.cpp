#include "engine/video/ffmpeg/Timeline.h"

#include <cmath>

namespace kivo::media {

namespace {

constexpr size_t kPictureCount = 2;
// The following values are in seconds.
constexpr double kEarliest = 0.005; // an image is shown up to this long before its time
// People notice sound that is 45 ms early or 65 ms late. Corrections are small, so that the images do not jump.
constexpr double kMaxDrift = 0.03, kDriftStep = 0.02;
constexpr double kFarDrift = 0.1, kFarStep = 0.05;
constexpr double kMaxWait = 0.05; // the sound may adjust the timeline in between

} // namespace

void Timeline::Clear() {
    std::lock_guard lock(mutex_);
    pictures_.clear();
    origin_.reset();
}

void Timeline::Start(double time) {
    std::lock_guard lock(mutex_);
    origin_ = ReadClock() - time;
}

void Timeline::SetPaused(bool isPaused) {
    std::lock_guard lock(mutex_);
    if (isPaused) {
        pauseStart_ = ReadClock();
    } else if (pauseStart_) {
        if (origin_) *origin_ += clock_() - *pauseStart_;
        pauseStart_.reset();
        changed_.notify_all();
    }
}

void Timeline::SyncToAudio(double soundTime) {
    std::lock_guard lock(mutex_);
    if (!origin_ || pauseStart_) return;
    const double drift = soundTime - Now();
    const double step = std::abs(drift) > kFarDrift ? kFarStep : std::abs(drift) > kMaxDrift ? kDriftStep : 0;
    *origin_ -= std::copysign(step, drift);
}

double Timeline::GetLead(double soundTime) const {
    std::lock_guard lock(mutex_);
    return origin_ ? Now() - soundTime : 0;
}

void Timeline::Delay(double seconds) {
    std::lock_guard lock(mutex_);
    if (origin_) *origin_ += seconds;
}

double Timeline::GetTime() const {
    std::lock_guard lock(mutex_);
    return Now();
}

template <class Predicate>
void Timeline::WaitUntil(std::unique_lock<std::mutex> &lock, double time, std::stop_token stop, Predicate isOver) {
    while (!isOver() && !stop.stop_requested() && Now() < time) {
        if (pauseStart_)
            changed_.wait(lock, stop, [&] { return isOver() || !pauseStart_; });
        else
            changed_.wait_for(lock, stop, std::chrono::duration<double>(std::min(time - Now(), kMaxWait)), isOver);
    }
}

bool Timeline::WaitForRoom(double limit, std::stop_token stop) {
    const auto hasRoom = [this] { return pictures_.size() < kPictureCount; };
    std::unique_lock lock(mutex_);
    WaitUntil(lock, limit, stop, hasRoom);
    return hasRoom();
}

void Timeline::Push(DecodedPicture picture) {
    std::lock_guard lock(mutex_);
    pictures_.push_back(std::move(picture));
}

bool Timeline::WaitForEnd(double time, std::stop_token stop) {
    std::unique_lock lock(mutex_);
    WaitUntil(lock, time - kEarliest, stop, [this] { return !origin_; });
    changed_.wait(lock, stop, [this] { return pictures_.empty(); });
    return !stop.stop_requested();
}

std::optional<DecodedPicture> Timeline::Peek() {
    std::lock_guard lock(mutex_);
    if (pictures_.empty()) return std::nullopt;
    if (pictures_.size() > 1 && pictures_[1].time <= Now()) {
        pictures_.pop_front();
        CountDropped();
        changed_.notify_all();
    }
    return pictures_.front();
}

bool Timeline::IsDue(const DecodedPicture &picture) const { return picture.time - GetTime() < kEarliest; }

void Timeline::Release(const DecodedPicture &picture) {
    std::lock_guard lock(mutex_);
    if (pictures_.empty() || pictures_.front().frame.storage != picture.frame.storage) return; // a seek has removed it
    pictures_.pop_front();
    changed_.notify_all();
}

} // namespace kivo::media
