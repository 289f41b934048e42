#include "platform/sound/PcmStream.h"

#include "platform/sound/Mixer.h"
#include "platform/sound/Output.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

namespace platform::sound {

namespace {

struct OpenStreams {
    std::mutex deviceMutex; // lock this one first; the audio thread never takes it
    std::unique_ptr<Output> ownDevice;
    std::function<void()> startMixer;
    std::atomic<bool> hasMixer = false; // for the audio thread

    std::mutex listMutex; // held while the streams are mixed
    std::vector<PcmStream *> list;
    std::vector<float> fading; // the next samples of sounds that were cut off
};

// Never destroyed: an audio thread may run during exit.
OpenStreams &Streams() {
    static auto &streams = *new OpenStreams;
    return streams;
}

void RenderWithoutMixer(std::span<int16_t> samples) {
    std::array<float, Mixer::kBlockFrames * Mixer::kChannels> block;
    for (size_t at = 0; at < samples.size(); at += block.size()) {
        const std::span mixed = std::span(block).first(std::min(block.size(), samples.size() - at));
        block.fill(0);
        if (!Streams().hasMixer) PcmStream::MixAll(mixed);
        std::ranges::transform(mixed, &samples[at], ToSample);
    }
}

} // namespace

// Call with deviceMutex locked.
static bool StartOutput(OpenStreams &streams) {
    if (streams.startMixer) {
        streams.startMixer();
    } else if (!streams.ownDevice) {
        auto device = std::make_unique<Output>(RenderWithoutMixer);
        if (!device->Open()) return false;
        device->Start();
        streams.ownDevice = std::move(device);
    }
    return true;
}

bool PcmStream::Open(Format format, std::function<void()> onBufferDone) {
    Close();
    if (format.rate != Mixer::kRate || format.channels != Mixer::kChannels) return false;
    OpenStreams &streams = Streams();
    std::lock_guard deviceLock(streams.deviceMutex);
    if (!StartOutput(streams)) return false;
    onBufferDone_ = std::move(onBufferDone);
    writtenBytes_ = playedSamples_ = 0;
    isPaused_ = false;
    std::lock_guard listLock(streams.listMutex);
    lastGain_.reset();
    streams.list.push_back(this);
    return isOpen_ = true;
}

void PcmStream::Close() {
    if (!std::exchange(isOpen_, false)) return;
    OpenStreams &streams = Streams();
    std::lock_guard deviceLock(streams.deviceMutex);
    std::unique_lock listLock(streams.listMutex);
    FadeOut();
    std::erase(streams.list, this);
    const bool wasLast = streams.list.empty();
    listLock.unlock();
    if (wasLast) streams.ownDevice.reset();
}

bool PcmStream::Write(std::span<const std::byte> bytes, std::stop_token stop) {
    if (!isOpen_) return false;
    const auto hasRoom = [this] {
        return writtenBytes_ / kBufferBytes - playedSamples_ / kBufferSamples < kBufferCount;
    };
    std::unique_lock lock(mutex_);
    while (!bytes.empty() && bufferDone_.wait(lock, stop, hasRoom)) {
        const size_t count = std::min(bytes.size(), kBufferBytes - writtenBytes_ % kBufferBytes);
        std::memcpy(reinterpret_cast<std::byte *>(ring_.data()) + writtenBytes_ % sizeof ring_, bytes.data(), count);
        writtenBytes_ += count;
        bytes = bytes.subspan(count);
    }
    return true;
}

void PcmStream::Drain(std::stop_token stop) {
    static constexpr std::array<std::byte, kBufferBytes> silence{};
    if (!Write(std::span(silence).first((kBufferBytes - writtenBytes_ % kBufferBytes) % kBufferBytes), stop)) return;
    std::unique_lock lock(mutex_);
    bufferDone_.wait(lock, stop, [this] { return playedSamples_ * sizeof(int16_t) == writtenBytes_; });
}

void PcmStream::Reset() {
    if (!isOpen_) return;
    std::lock_guard listLock(Streams().listMutex); // after this call, there are no more reports about the old sound
    FadeOut();
    std::unique_lock lock(mutex_);
    size_t dropped = writtenBytes_ / kBufferBytes - playedSamples_ / kBufferSamples;
    writtenBytes_ = playedSamples_ = 0;
    lock.unlock();
    while (dropped--) onBufferDone_();
}

void PcmStream::FadeIn() {
    std::lock_guard listLock(Streams().listMutex);
    lastGain_ = 0;
}

// Fades out the current sound. The stream itself may be closed at once. Call with listMutex locked.
void PcmStream::FadeOut() {
    const float gain = std::exchange(lastGain_, std::nullopt).value_or(0);
    OpenStreams &streams = Streams();
    if (gain == 0) return;
    streams.fading.resize(Mixer::kBlockFrames * Mixer::kChannels);
    std::lock_guard lock(mutex_);
    Add(streams.fading, gain, 0);
}

void PcmStream::SetMixer(std::function<void()> startOutput) {
    OpenStreams &streams = Streams();
    std::lock_guard lock(streams.deviceMutex);
    streams.startMixer = std::move(startOutput);
    if (streams.startMixer && !streams.list.empty()) streams.startMixer();
    streams.hasMixer = bool(streams.startMixer);
}

void PcmStream::MixAll(std::span<float> mixed) {
    OpenStreams &streams = Streams();
    std::lock_guard lock(streams.listMutex);
    for (PcmStream *stream : streams.list) stream->Mix(mixed);
    const size_t count = std::min(mixed.size(), streams.fading.size());
    for (size_t i = 0; i < count; ++i) mixed[i] += streams.fading[i];
    streams.fading.erase(streams.fading.begin(), streams.fading.begin() + ptrdiff_t(count));
}

void PcmStream::Mix(std::span<float> mixed) {
    const bool isPaused = isPaused_;
    const float gain = isPaused ? 0 : float(level_) / kFullLevel / 32768;
    const float before = lastGain_.value_or(gain);
    if (isPaused && before == 0) return;
    std::unique_lock lock(mutex_);
    const size_t first = playedSamples_, count = Add(mixed, before, gain);
    playedSamples_ += count;
    lock.unlock();
    if (count > 0) lastGain_ = gain;
    for (size_t done = (first + count) / kBufferSamples - first / kBufferSamples; done > 0; --done) {
        onBufferDone_();
        bufferDone_.notify_all();
    }
}

// Adds the next samples, as far as there are any, while the gain changes from `from` to `to`. Call with both listMutex
// and mutex_ locked.
size_t PcmStream::Add(std::span<float> mixed, float from, float to) {
    const size_t first = playedSamples_;
    const size_t count = std::min(mixed.size(), writtenBytes_ / kBufferBytes * kBufferSamples - first);
    const float step = (to - from) / float(mixed.size());
    for (size_t i = 0; i < count; ++i) mixed[i] += (from + step * float(i + 1)) * ring_[(first + i) % ring_.size()];
    return count;
}

} // namespace platform::sound
