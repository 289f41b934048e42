#include "engine/video/ffmpeg/Resampler.h"

#include "engine/video/VideoLog.h"

namespace kivo::media {

namespace {

// With other sample rates, a damaged header could request gigabytes of samples or filter data.
constexpr int kMinRate = 1000, kMaxRate = 3'072'000;

} // namespace

std::span<const std::byte> Resampler::Convert(const AVFrame &frame) {
    if (frame.format != format_ || frame.sample_rate != rate_ || av_channel_layout_compare(&frame.ch_layout, &layout_))
        Prepare(frame);
    return Run(frame.extended_data, frame.nb_samples);
}

void Resampler::Prepare(const AVFrame &frame) {
    format_ = frame.format;
    rate_ = frame.sample_rate;
    av_channel_layout_copy(&layout_, &frame.ch_layout);

    AVChannelLayout usual{}, stereo{};
    av_channel_layout_default(&usual, layout_.nb_channels);
    av_channel_layout_default(&stereo, kChannels);
    AVChannelLayout *from = layout_.order == AV_CHANNEL_ORDER_UNSPEC ? &usual : &layout_;
    SwrContext *made = nullptr;
    if (rate_ >= kMinRate && rate_ <= kMaxRate)
        swr_alloc_set_opts2(&made, &stereo, AV_SAMPLE_FMT_S16, kRate, from, AVSampleFormat(format_), rate_, 0, nullptr);
    context_.reset(made);
    if (made && swr_init(made) >= 0) return;
    context_.reset();
    LogError("unable to initialize swr convert context");
}

std::span<const std::byte> Resampler::Run(uint8_t **planes, int count) {
    if (!context_) return {};
    const int room = std::max(swr_get_out_samples(context_.get(), count), 0) + 256;
    buffer_.resize(std::max(buffer_.size(), size_t(room) * kFrameBytes));
    auto *out = reinterpret_cast<uint8_t *>(buffer_.data());
    const int made = swr_convert(context_.get(), &out, room, const_cast<const uint8_t **>(planes), count);
    if (made < 0) {
        LogError("swr_convert() failed");
        return {};
    }
    if (made == room) {
        LogWarning("audio buffer is probably too small");
        swr_init(context_.get());
    }
    return {buffer_.data(), size_t(made) * kFrameBytes};
}

} // namespace kivo::media
