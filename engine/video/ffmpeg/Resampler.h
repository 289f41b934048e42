#pragma once

#include "engine/video/ffmpeg/FFmpeg.h"

#include <span>
#include <vector>

extern "C" {
#include <libswresample/swresample.h>
}

namespace kivo::media {

// Any decoded sound into 16-bit stereo at 48 kHz. What it answers lasts until the next call; nothing after a failure.
class Resampler {
public:
    static constexpr int kRate = 48000, kChannels = 2, kBytesPerSample = 2;
    static constexpr size_t kFrameBytes = kChannels * kBytesPerSample;

    Resampler() = default;
    ~Resampler() { av_channel_layout_uninit(&layout_); }
    Resampler(const Resampler &) = delete;
    Resampler &operator=(const Resampler &) = delete;

    std::span<const std::byte> Convert(const AVFrame &frame);
    // What it has held back.
    std::span<const std::byte> Flush() { return Run(nullptr, 0); }

private:
    void Prepare(const AVFrame &frame);
    std::span<const std::byte> Run(uint8_t **planes, int count);

    Owned<SwrContext, swr_free> context_;
    // What it was built for.
    AVChannelLayout layout_{};
    int format_ = AV_SAMPLE_FMT_NONE, rate_ = 0;
    std::vector<std::byte> buffer_; // only grows
};

} // namespace kivo::media
