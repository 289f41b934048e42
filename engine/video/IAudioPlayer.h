#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <stop_token>

namespace kivo::media {

class IAudioPlayerCallback {
public:
    // So much more has been heard. On the device's thread.
    virtual void AppendPlayedTime(double seconds) = 0;

protected:
    ~IAudioPlayerCallback() = default;
};

// Where a decoder's sound goes. It holds little, so that it paces the one thread that writes.
class IAudioPlayer {
public:
    virtual ~IAudioPlayer() = default;

    // While nobody writes.
    virtual void SetCallback(IAudioPlayerCallback *callback) = 0;
    virtual bool Open(int bytesPerSample, int samplesPerSecond, int channels) = 0;
    virtual void Close() = 0; // no callback comes after it
    virtual void Reset() = 0; // what waits counts as played; then comes a new beginning
    virtual void FadeIn() {}  // instead, it goes on in mid-sound

    // Any thread, at any time.
    virtual void SetVolume(double volume) = 0; // 0 to 1; outlasts Close
    virtual double GetVolume() const = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;

    // The writer's. The stop request ends every wait.
    virtual void InitializeThread() {}
    virtual void DeinitializeThread() {}
    // Interleaved samples; waits for room. False without a device: the decoder then keeps the time itself.
    virtual bool WriteAudio(std::span<const std::byte> samples, std::stop_token stop) = 0;
    // Waits until all that was written has been heard.
    virtual void Drain(std::stop_token stop) = 0;
};

// A stream of its own in the sound layer's mixer; in a program without one, on the default device.
std::unique_ptr<IAudioPlayer> CreateAudioPlayer();

} // namespace kivo::media
