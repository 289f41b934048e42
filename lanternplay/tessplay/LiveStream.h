#pragma once

#include "engine/video/IFrameDecoder.h"
#include "lanternplay/tessplay/StallWatch.h"
#include "lanternplay/tessplay/tessplay.h"

#include <atomic>
#include <optional>
#include <vector>

namespace kivo::lanternplay {

// A live stream that is playing. One thread runs it, uses its decoder, and makes all callbacks.
class LiveStream final : private media::IFrameListener, private media::FrameDecoderListener {
public:
    using Time = StallWatch::Time;

    explicit LiveStream(const PlayerOpenParams &params);
    // Returns if a stop is requested, or after it has reported an error.
    void Run(std::stop_token stop);

    // Thread-safe.
    void SetVolume(double volume) { volume_ = volume; }
    int GetBufferedTime() const { return bufferedTime_; } // in milliseconds

private:
    struct Counts {
        Time time{};
        int64_t bytes = 0;
        int frames = 0;
    };

    Time Now() const; // time since the object was created
    bool Open();
    void Play();
    void CatchUp(const StallWatch &watch);
    void ReportStart(int width, int height);
    void ReportStatistics(const StallWatch &watch);
    void Notify(const char *type, std::initializer_list<std::pair<const char *, double>> members = {});

    void OnFrameReady() override {}
    void OnFrameDone() override;
    void OnProgress(int64_t start, int64_t current, int64_t end) override;
    void OnEndOfStream() override { hasEnded_ = true; }

    const std::string url_;
    TessNotifyFn *const notify_;
    TessFrameFn *const showFrame_;
    void *const user_;
    const bool canSkip_;
    const std::chrono::steady_clock::time_point birth_ = std::chrono::steady_clock::now();
    std::atomic<double> volume_ = 1;
    std::atomic<int> bufferedTime_ = 0;

    // Only used by the thread that calls Run.
    std::stop_token stop_;
    std::unique_ptr<media::IFrameDecoder> decoder_;
    Time openTime_{};
    std::optional<Time> startTime_;
    double position_ = 0; // position in the stream, in seconds
    int frameCount_ = 0;
    Time skippedStallTime_{}; // part of the stalled time that was skipped to catch up
    int skipCount_ = 0;
    Counts reported_; // at the time of the last statistics
    bool hasMoved_ = false, hasEnded_ = false;
    std::vector<uint8_t> packed_;
};

} // namespace kivo::lanternplay
