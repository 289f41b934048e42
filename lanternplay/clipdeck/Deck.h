#pragma once

#include "engine/video/IFrameDecoder.h"
#include "lanternplay/clipdeck/clipdeck.h"

#include <mutex>
#include <optional>
#include <vector>

namespace kivo::lanternplay {

// A clip that is playing. One thread runs it, uses its decoder, and makes all callbacks. Other threads only set
// requests.
class Deck final : private media::IFrameListener, private media::FrameDecoderListener {
public:
    struct Callbacks {
        ClipdeckFrameFn *onFrame;
        ClipdeckProgressFn *onProgress;
        ClipdeckCompletionFn *onCompletion;
        void *user;
    };

    Deck(std::string url, Callbacks callbacks) : url_(std::move(url)), callbacks_(callbacks) {}
    // Returns if a stop is requested, or if the clip cannot be opened.
    void Run(std::stop_token stop);

    void SetVolume(double volume);
    void Seek(double fraction);
    void TogglePause();
    bool IsPaused() const;

private:
    struct Requests {
        bool isPaused = false;
        std::optional<double> volume, seek; // set until they are handled
    };

    bool Open();
    void ApplyRequests();
    void NotifyProgress();
    void NotifyCompletion(bool hasFailed);

    void OnFrameReady() override {}
    void OnFrameDone() override;
    void OnProgress(int64_t start, int64_t current, int64_t end) override;
    void OnEndOfStream() override;

    const std::string url_;
    const Callbacks callbacks_;
    mutable std::mutex mutex_;
    Requests requests_;

    // Only used by the thread that calls Run.
    std::stop_token stop_;
    std::unique_ptr<media::IFrameDecoder> decoder_;
    double position_ = 0, duration_ = 0; // seconds
    bool hasCompleted_ = false;
    std::vector<uint8_t> packed_; // for frames whose rows have padding
};

} // namespace kivo::lanternplay
