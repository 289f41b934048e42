#include "platform/sound/Sound.h"

#include "platform/sound/Decoder.h"
#include "platform/sound/Stream.h"

#include <cstring>
#include <vector>

namespace platform::sound {

static Result Keep(std::span<const int16_t> samples, Sound &sound) {
    if (samples.empty()) return Result::Format;
    const int channels = MixedChannels(sound.mode.is3D);
    sound.frameCount = samples.size() / channels;
    sound.samples.emplace().Fill(samples, channels, sound.rate);
    return Result::Ok;
}

// Allocates memory as the samples arrive, because the header may state a wrong length.
static Result DecodeWhole(Decoder &decoder, Sound &sound) {
    constexpr size_t kStep = 1 << 16;
    std::vector<int16_t> samples;
    for (size_t came = kStep; came == kStep;) {
        const size_t had = samples.size();
        if (had * sizeof(int16_t) >= Sound::kLargest) return Result::Memory;
        samples.resize(had + kStep);
        came = decoder.Read({&samples[had], kStep});
        samples.resize(had + came);
    }
    return Keep(samples, sound);
}

uint32_t Sound::GetLength() const { return uint32_t(std::min(double(frameCount) * 1000 / rate, double(UINT32_MAX))); }

Result LoadSound(const FileCallbacks &callbacks, const FileSlice &file, SoundMode mode, SoundPtr &sound) {
    Decoder decoder(callbacks, mode.is3D, mode.isLooped);
    if (Result result = decoder.Open(file, std::isfinite(mode.longestKept)); result != Result::Ok) return result;
    auto made = std::make_shared<Sound>();
    made->mode = mode;
    made->rate = decoder.GetFormat().rate;
    made->frameCount = decoder.GetFrameCount();
    made->file = file;
    // A sound that fits into a stream's queue gains nothing from being streamed.
    const double longest = std::max(double(mode.longestKept) * made->rate, double(Stream::kQueueFrames));
    if (!decoder.IsMidi() && double(made->frameCount) <= longest)
        if (Result result = DecodeWhole(decoder, *made); result != Result::Ok) return result;
    sound = std::move(made);
    return Result::Ok;
}

Result MakeSound(std::span<const std::byte> bytes, Format format, SoundPtr &sound) {
    if (!format.IsValid()) return Result::InvalidParameter;
    const size_t channels = format.channels, mixed = MixedChannels(false);
    const size_t frameSize = channels * sizeof(int16_t), frameCount = bytes.size() / frameSize;
    if (frameCount * mixed * sizeof(int16_t) > Sound::kLargest) return Result::Memory;

    std::vector<int16_t> samples(frameCount * mixed);
    for (size_t i = 0; i < frameCount; ++i) {
        int16_t frame[8];
        float scaled[8];
        std::memcpy(frame, &bytes[i * frameSize], frameSize);
        std::transform(frame, frame + channels, scaled, [](int16_t sample) { return sample / 32768.0f; });
        ConvertChannels({scaled, channels}, format.channels, false, &samples[i * mixed]);
    }
    auto made = std::make_shared<Sound>();
    made->rate = format.rate;
    if (Result result = Keep(samples, *made); result != Result::Ok) return result;
    sound = std::move(made);
    return Result::Ok;
}

} // namespace platform::sound
