#pragma once

#include "platform/Worker.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <semaphore>
#include <span>

union SDL_Event;

namespace platform::sound {

class RecordBuffer;

// Outputs the sound to SDL's default device, with the mixer's rate and channels. If there is no sound card, a thread
// takes its place, so that sounds still end when they should. But if SDL_AUDIODRIVER names a driver, that one must
// work.
class Output {
public:
    static constexpr int kBufferCount = 2; // blocks that are buffered between the mixer and the loudspeaker

    // Runs on the audio thread, and fills all the samples.
    using Source = std::function<void(std::span<int16_t>)>;

    explicit Output(Source source) : source_(std::move(source)) {}
    // Fades out the sound first, which takes a block.
    ~Output();
    Output(const Output &) = delete;
    Output &operator=(const Output &) = delete;

    // Opens the driver. False if SDL_AUDIODRIVER names one that does not work.
    bool Open();
    // Opens the device on a separate thread, and returns immediately. The device calls the source about a hundred times
    // per second. If it takes long to open, or if there is none, the source is called just as often, and nothing is
    // heard. Any thread.
    void Start();
    // Call once per frame. If devices were added or removed, switches to the default one.
    void UpdateDevice();

    // Recording with the same driver, from its default microphone. These functions wait until the output device is
    // open.
    bool HasMicrophone();
    bool OpenMicrophone(RecordBuffer &buffer);
    void CloseMicrophone();
    bool IsMicrophoneOpen() const { return microphone_ != 0; } // does not wait

private:
    bool OpenDriver();
    bool OpenDevice();
    void CloseDriver();
    void BeginOpening();
    void SwitchToDefaultDevice();
    void RunWithoutDevice(std::stop_token stop);
    void Play(std::span<int16_t> samples);
    void WaitForDevice();
    static int Watch(void *self, SDL_Event *event);

    const Source source_;
    uint32_t device_ = 0;
    std::atomic<uint32_t> microphone_ = 0;
    bool hasDriver_ = false;
    const char *driver_ = nullptr; // name of a driver that has worked before
    std::atomic<bool> haveDevicesChanged_ = false;
    std::atomic<bool> isEnding_ = false;
    std::binary_semaphore hasFaded_{0};
    bool hasEnded_ = false; // for the audio thread

    std::mutex openerMutex_; // protects opener_, which never takes it; while that runs, only it uses the members above
    bool hasStarted_ = false;
    std::atomic<bool> isOpening_ = false;
    Worker silentOutput_; // calls the source if there is no device
    Worker opener_;
};

} // namespace platform::sound
