#pragma once

#include "engine/video/IFrameDecoder.h"
#include "lanternplay/clipdeck/clipdeck.h"

#include <mutex>
#include <optional>
#include <vector>

namespace kivo::lanternplay {

// One clip that plays. A single thread runs it, drives its decoder and makes all callbacks; the others only leave
// wishes.
class Deck final : private media::IFrameListener, private media::FrameDecoderListener {
public:
    struct Callbacks {
        ClipdeckFrameFn *onFrame;
        ClipdeckProgressFn *onProgress;
        ClipdeckCompletionFn *onCompletion;
        void *user;
    };

    Deck(std::string url, Callbacks callbacks) : url_(std::move(url)), callbacks_(callbacks) {}
    // Until it is told to stop, or cannot open the clip.
    void Run(std::stop_token stop);

    void SetVolume(double volume);
    void Seek(double fraction);
    void TogglePause();
    bool IsPaused() const;

private:
    struct Wishes {
        bool isPaused = false;
        std::optional<double> volume, seek; // until they are granted
    };

    bool Open();
    void GrantWishes();
    void TellProgress();
    void TellCompletion(bool hasFailed);

    void OnFrameReady() override {}
    void OnFrameDone() override;
    void OnProgress(int64_t start, int64_t current, int64_t end) override;
    void OnEndOfStream() override;

    const std::string url_;
    const Callbacks callbacks_;
    mutable std::mutex mutex_;
    Wishes wishes_;

    // The thread's own.
    std::stop_token stop_;
    std::unique_ptr<media::IFrameDecoder> decoder_;
    double position_ = 0, duration_ = 0; // seconds
    bool hasCompleted_ = false;
    std::vector<uint8_t> packed_; // for a picture whose rows have gaps
};

} // namespace kivo::lanternplay
