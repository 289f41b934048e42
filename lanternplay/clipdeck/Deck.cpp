#include "lanternplay/clipdeck/Deck.h"

#include <utility>

namespace kivo::lanternplay {

using namespace std::chrono;

// Frames may be shown up to 5 ms early, so this pause does not make them late.
static constexpr auto kRefreshPause = 4ms, kProgressPause = 200ms;
// In seconds. A read error this close to the end is ignored.
static constexpr double kNearTheEnd = 0.5;

void Deck::SetVolume(double volume) {
    std::lock_guard lock(mutex_);
    requests_.volume = volume;
}

void Deck::Seek(double fraction) {
    std::lock_guard lock(mutex_);
    requests_.seek = fraction > 0 ? std::min(fraction, 1.0) : 0;
}

void Deck::TogglePause() {
    std::lock_guard lock(mutex_);
    requests_.isPaused = !requests_.isPaused;
}

bool Deck::IsPaused() const {
    std::lock_guard lock(mutex_);
    return requests_.isPaused;
}

void Deck::Run(std::stop_token stop) {
    stop_ = stop;
    if (Open()) {
        for (auto progressDue = steady_clock::now(); !stop.stop_requested();
             std::this_thread::sleep_for(kRefreshPause)) {
            ApplyRequests();
            if (const auto now = steady_clock::now(); now >= progressDue) {
                progressDue += (1 + (now - progressDue) / kProgressPause) * kProgressPause;
                NotifyProgress();
            }
            decoder_->Refresh();
        }
    } else {
        NotifyCompletion(true);
    }
    decoder_.reset();
}

// Only allows network protocols, so that the contents of a URL cannot refer to local files.
bool Deck::Open() {
    decoder_ = CreateFrameDecoder(media::CreateAudioPlayer(),
                                  {.cancel = stop_, .protocols = "http,https,tcp,tls,crypto", .needsDevice = false});
    if (!decoder_) return false;
    decoder_->SetFrameListener(this);
    decoder_->SetDecoderListener(this);
    const bool isAddress = url_.starts_with("http://") || url_.starts_with("https://");
    return isAddress ? decoder_->OpenUrl(url_) : decoder_->Open(url_);
}

void Deck::ApplyRequests() {
    std::unique_lock lock(mutex_);
    const Requests requests = std::exchange(requests_, {.isPaused = requests_.isPaused});
    lock.unlock();
    if (requests.volume) decoder_->SetVolume(*requests.volume);
    if (requests.seek) {
        decoder_->SeekToFraction(*requests.seek);
        position_ = *requests.seek * duration_;
        hasCompleted_ = false;
    }
    if (!decoder_->IsStarted()) decoder_->StartPlaying(requests.isPaused);
    if (decoder_->IsPaused() != requests.isPaused) decoder_->TogglePause();
}

void Deck::NotifyProgress() {
    if (callbacks_.onProgress && !stop_.stop_requested())
        callbacks_.onProgress(callbacks_.user, 0, decoder_->IsPaused(), std::min(position_, duration_), duration_);
}

void Deck::NotifyCompletion(bool hasFailed) {
    if (callbacks_.onCompletion && !stop_.stop_requested()) callbacks_.onCompletion(callbacks_.user, hasFailed);
}

void Deck::OnFrameDone() {
    media::FrameRecord frame;
    const bool isThere = decoder_->GetFrame(&frame);
    decoder_->ReleaseFrame();
    if (!isThere || !callbacks_.onFrame || stop_.stop_requested()) return;
    callbacks_.onFrame(callbacks_.user, frame.PackRows(packed_), frame.width, frame.height);
}

void Deck::OnProgress(int64_t start, int64_t current, int64_t end) {
    duration_ = decoder_->TimestampToSeconds(end - start);
    position_ = std::max(decoder_->TimestampToSeconds(current - start), 0.0);
}

void Deck::OnEndOfStream() {
    if (std::exchange(hasCompleted_, true)) return;
    const bool isNearTheEnd = duration_ > 0 && position_ >= duration_ - kNearTheEnd;
    if (decoder_->GetReadProgress().hasFailed && !isNearTheEnd) return NotifyCompletion(true);
    position_ = duration_;
    NotifyProgress();
    NotifyCompletion(false);
}

} // namespace kivo::lanternplay
