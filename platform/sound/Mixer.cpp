#include "platform/sound/Mixer.h"

#include "platform/sound/OpenAl.h"
#include "platform/sound/PcmStream.h"
#include "platform/sound/Samples.h"

#include <dlfcn.h>

#include <array>
#include <cstdlib>
#include <utility>

namespace platform::sound {

static constexpr float kSpeedOfSound = 343.3f; // meters per second
static std::atomic<size_t> s_bufferBytes = 0;
static std::atomic<bool> s_isOpen = false;
// OpenAL Soft fills and frees samples under a lock that its functions for sources need, too. For a long sound, that
// takes a tenth of a second. This mutex makes sure that no thread waits for it while holding the mixer.
static std::mutex s_samples;
// The library has this function, but does not list its extension. So another version may not have it.
static const auto s_fillPart =
    reinterpret_cast<decltype(&alBufferSubDataSOFT)>(dlsym(RTLD_DEFAULT, "alBufferSubDataSOFT"));

Mixer::~Mixer() {
    if (!device_) return;
    if (context_) {
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(context_);
    }
    alcCloseDevice(device_);
    s_isOpen = false;
}

bool Mixer::Open() {
    if (s_isOpen.exchange(true)) return false;
    // The sound is output by SDL. Without this variable, the library would look for a sound server itself, and complain
    // if there is none. Programs that the game starts must not inherit the variable.
    constexpr char drivers[] = "ALSOFT_DRIVERS";
    const bool isChosen = std::getenv(drivers);
    setenv(drivers, "null", false);
    device_ = alcLoopbackOpenDeviceSOFT(nullptr);
    if (!isChosen) unsetenv(drivers);
    return s_isOpen = device_ != nullptr;
}

bool Mixer::Start(int sourceCount) {
    // Floats and no limiter, so that levels stay as they are set, and silence gets no dither.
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
    if (!context_) context_ = alcCreateContext(device_, attributes);
    if (!context_ || !alcMakeContextCurrent(context_)) return false;
    alDistanceModel(AL_INVERSE_DISTANCE_CLAMPED);
    std::lock_guard lock(settingsMutex_);
    ApplyListener();
    ApplySpace();
    return isStarted_ = true;
}

void Mixer::SetListener(const Listener &listener) {
    std::lock_guard lock(settingsMutex_);
    listener_ = listener;
    if (isStarted_) ApplyListener();
}

void Mixer::SetSpace(const SpaceSettings &settings) {
    std::lock_guard lock(settingsMutex_);
    space_ = settings;
    if (isStarted_) ApplySpace();
}

void Mixer::ApplyListener() const {
    const Vector position = ToMixer(listener_.position), velocity = ToMixer(listener_.velocity);
    const Vector forward = ToMixer(listener_.forward), up = ToMixer(listener_.up);
    const float orientation[] = {forward.x, forward.y, forward.z, up.x, up.y, up.z};
    alListener3f(AL_POSITION, position.x, position.y, position.z);
    alListener3f(AL_VELOCITY, velocity.x, velocity.y, velocity.z);
    alListenerfv(AL_ORIENTATION, orientation);
}

void Mixer::ApplySpace() const {
    alDopplerFactor(Bound(space_.dopplerScale, 0, 1e6f));
    alSpeedOfSound(kSpeedOfSound * Bound(space_.distanceFactor, 1e-6f, 1e6f));
}

Mixer::Held Mixer::Hold() { return {std::unique_lock(s_samples), std::unique_lock(mixing_)}; }

void Mixer::Render(std::span<int16_t> samples) {
    std::array<float, kBlockFrames * kChannels> mixed;
    for (size_t at = 0; at < samples.size(); at += mixed.size()) {
        const size_t count = std::min(mixed.size(), samples.size() - at);
        if (isStarted_)
            MixSources(std::span(mixed).first(count));
        else
            mixed.fill(0);
        PcmStream::MixAll(std::span(mixed).first(count));
        Limit(std::span(mixed).first(count));
        std::transform(mixed.begin(), mixed.begin() + count, &samples[at], ToSample);
    }
}

// Lowers the volume where the sum exceeds full scale, because clipping single samples would crackle. Changes nothing
// below full scale.
void Mixer::Limit(std::span<float> mixed) {
    constexpr float kRelease = 1 - 1 / (0.1f * kRate), kLargest = 1000, kLeast = 1e-9f;
    for (size_t at = 0; at < mixed.size(); at += kChannels) {
        const float peak = std::max(std::abs(mixed[at]), std::abs(mixed[at + 1]));
        excess_ = std::max(excess_ * kRelease - kLeast, Bound(peak - 1, 0, kLargest));
        for (float &sample : mixed.subspan(at, kChannels)) sample /= 1 + excess_;
    }
}

void Mixer::MixSources(std::span<float> mixed) {
    std::lock_guard lock(mixing_);
    alcRenderSamplesSOFT(device_, mixed.data(), ALCsizei(mixed.size() / kChannels));
    if (const std::unique_lock samples(s_samples, std::try_to_lock); samples && !pausing_.empty()) {
        alSourcePausev(ALsizei(pausing_.size()), pausing_.data());
        pausing_.clear();
    }
    const int count = int(mixed.size() / kChannels);
    mixedFrames_ += count;
    const bool isQuiet = std::ranges::all_of(mixed, [](float sample) { return ToSample(sample) == 0; });
    quietFrames_ = isQuiet ? std::min(quietFrames_ + count, kRate) : 0;
}

SampleBuffer::~SampleBuffer() {
    std::lock_guard lock(s_samples);
    alDeleteBuffers(1, &id_);
    s_bufferBytes -= size_;
}

void SampleBuffer::Fill(std::span<const int16_t> samples, int channels, int rate) {
    s_bufferBytes += samples.size_bytes() - size_;
    size_ = samples.size_bytes();
    channels_ = channels;
    rate_ = rate;
    if (alcGetCurrentContext())
        HandOver(samples);
    else
        waiting_.assign(samples.begin(), samples.end());
}

void SampleBuffer::Silence() {
    if (!s_fillPart) return; // the channel then fades a frame later
    const std::vector<std::byte> silence(size_);
    s_fillPart(id_, GetFormat(), silence.data(), 0, ALsizei(size_));
}

uint32_t SampleBuffer::GetId() const {
    if (!waiting_.empty()) HandOver(std::exchange(waiting_, {}));
    return id_;
}

int SampleBuffer::GetFormat() const { return channels_ == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16; }

void SampleBuffer::HandOver(std::span<const int16_t> samples) const {
    std::lock_guard lock(s_samples);
    if (!id_) alGenBuffers(1, &id_);
    alBufferData(id_, GetFormat(), samples.data(), ALsizei(samples.size_bytes()), rate_);
}

size_t SampleBuffer::GetTotalSize() { return s_bufferBytes; }

} // namespace platform::sound
