#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <stop_token>

namespace kivo::media {

class IAudioPlayerCallback {
public:
    // Called on the audio device's thread after another `seconds` of sound have been played.
    virtual void AppendPlayedTime(double seconds) = 0;

protected:
    ~IAudioPlayerCallback() = default;
};

// The audio output of a decoder. It has a small buffer, so that the thread that writes to it keeps pace with the
// playback.
class IAudioPlayer {
public:
    virtual ~IAudioPlayer() = default;

    // Only call while no thread writes.
    virtual void SetCallback(IAudioPlayerCallback *callback) = 0;
    // Returns false if there is no device for this format.
    virtual bool Open(int bytesPerSample, int samplesPerSecond, int channels) = 0;
    virtual void Close() = 0; // afterwards there are no more callbacks
    // Discards the buffered samples, but reports them to the callback as played.
    virtual void Reset() = 0;
    // Fades in the next samples. Call it after Reset if they are from the middle of a sound, which would click.
    virtual void FadeIn() {}

    // Can be called on any thread, at any time.
    virtual void SetVolume(double volume) = 0; // 0 to 1; kept after Close
    virtual double GetVolume() const = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;

    // Only call these on the thread that writes. A stop request ends every wait. Call the first two when that thread
    // starts and ends.
    virtual void InitializeThread() {}
    virtual void DeinitializeThread() {}
    // Writes interleaved samples, and waits until there is room. Returns false if there is no device; the decoder then
    // measures the time itself.
    virtual bool WriteAudio(std::span<const std::byte> samples, std::stop_token stop) = 0;
    // Waits until everything that was written has been played.
    virtual void Drain(std::stop_token stop) = 0;
};

// Plays through its own stream in the sound layer's mixer. If the process has no sound layer, uses the default device.
std::unique_ptr<IAudioPlayer> CreateAudioPlayer();

} // namespace kivo::media
