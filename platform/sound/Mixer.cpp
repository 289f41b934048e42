#include "platform/sound/Mixer.h"

#include "platform/sound/OpenAl.h"
#include "platform/sound/PcmStream.h"
#include "platform/sound/Samples.h"

#include <array>

namespace platform::sound {

static constexpr float kSpeedOfSound = 343.3f; // metres a second
static std::atomic<size_t> s_bufferBytes = 0;

Mixer::~Mixer() {
    if (context_) {
        PcmStream::SetMixerPresent(false);
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(context_);
    }
    if (device_) alcCloseDevice(device_);
}

bool Mixer::Open(int sourceCount) {
    if (alcGetCurrentContext()) return false;
    // Floats and no limiter: levels stay as they are set, and silence gets no dither.
    // clang-format off
    const ALCint attributes[] = {
        ALC_FREQUENCY, kRate,
        ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT,
        ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT,
        ALC_HRTF_SOFT, ALC_FALSE,
        ALC_OUTPUT_LIMITER_SOFT, ALC_FALSE,
        ALC_MONO_SOURCES, sourceCount,
        ALC_MAX_AUXILIARY_SENDS, 1,
        0,
    };
    // clang-format on
    device_ = alcLoopbackOpenDeviceSOFT(nullptr);
    context_ = device_ ? alcCreateContext(device_, attributes) : nullptr;
    if (!context_ || !alcMakeContextCurrent(context_)) return false;
    alDistanceModel(AL_INVERSE_DISTANCE_CLAMPED);
    SetListener({});
    SetSpace({});
    PcmStream::SetMixerPresent(true);
    return true;
}

void Mixer::SetListener(const Listener &listener) {
    const Vector position = ToMixer(listener.position), velocity = ToMixer(listener.velocity);
    const Vector forward = ToMixer(listener.forward), up = ToMixer(listener.up);
    const float orientation[] = {forward.x, forward.y, forward.z, up.x, up.y, up.z};
    alListener3f(AL_POSITION, position.x, position.y, position.z);
    alListener3f(AL_VELOCITY, velocity.x, velocity.y, velocity.z);
    alListenerfv(AL_ORIENTATION, orientation);
}

void Mixer::SetSpace(const SpaceSettings &settings) {
    alDopplerFactor(Bound(settings.dopplerScale, 0, 1e6f));
    alSpeedOfSound(kSpeedOfSound * Bound(settings.distanceFactor, 1e-6f, 1e6f));
}

void Mixer::Render(std::span<int16_t> samples) {
    std::array<float, kBlockFrames * kChannels> mixed;
    for (size_t at = 0; at < samples.size(); at += mixed.size()) {
        const size_t count = std::min(mixed.size(), samples.size() - at);
        if (isSuspended_)
            mixed.fill(0);
        else
            alcRenderSamplesSOFT(device_, mixed.data(), ALCsizei(count / kChannels));
        PcmStream::MixAll(std::span(mixed).first(count));
        std::transform(mixed.begin(), mixed.begin() + count, &samples[at], ToSample);
    }
}

SampleBuffer::SampleBuffer() { alGenBuffers(1, &id_); }

SampleBuffer::~SampleBuffer() {
    alDeleteBuffers(1, &id_);
    s_bufferBytes -= size_;
}

void SampleBuffer::Fill(std::span<const int16_t> samples, int channels, int rate) {
    const ALenum format = channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16;
    alBufferData(id_, format, samples.data(), ALsizei(samples.size_bytes()), rate);
    s_bufferBytes += samples.size_bytes() - size_;
    size_ = samples.size_bytes();
}

size_t SampleBuffer::GetTotalSize() { return s_bufferBytes; }

} // namespace platform::sound
