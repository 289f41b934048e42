#pragma once

#include "engine/video/ffmpeg/FFmpeg.h"

#include <span>
#include <vector>

extern "C" {
#include <libswresample/swresample.h>
}

namespace kivo::media {

// Converts decoded sound to 16-bit stereo at 48 kHz. Results are valid until the next call, and empty after an error.
class Resampler {
public:
    static constexpr int kRate = 48000, kChannels = 2, kBytesPerSample = 2;
    static constexpr size_t kFrameBytes = kChannels * kBytesPerSample; // one sample of each channel

    Resampler() = default;
    ~Resampler() { av_channel_layout_uninit(&layout_); }
    Resampler(const Resampler &) = delete;
    Resampler &operator=(const Resampler &) = delete;

    std::span<const std::byte> Convert(const AVFrame &frame);
    // Returns the remaining samples.
    std::span<const std::byte> Flush() { return Run(nullptr, 0); }

private:
    void Prepare(const AVFrame &frame);
    std::span<const std::byte> Run(uint8_t **planes, int count);

    Owned<SwrContext, swr_free> context_;
    // The input format for which context_ was created.
    AVChannelLayout layout_{};
    int format_ = AV_SAMPLE_FMT_NONE, rate_ = 0;
    std::vector<std::byte> buffer_; // never shrinks
};

} // namespace kivo::media
